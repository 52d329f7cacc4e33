#include "scripts/runtime/drill_course.h"

#include <memory>

#include "scripts/ball/bags.h"
#include "scripts/characters/fp_runner.h"
#include "scripts/hud/controls_card.h"
#include "scripts/players/character_shape.h"
#include "scripts/practice/batting_practice.h"
#include "scripts/practice/catching_practice.h"
#include "scripts/practice/field_practice.h"
#include "scripts/runtime/stadium.h"

using namespace engine;
using Kind = destination::SkillPractice::Kind;

namespace {

std::function<void(float)> room_on(Stadium& stadium, SkillPractice& practice) {
    return [&stadium, &practice](float share) {
        practice.leave_room_above(share);
        if (auto* card = stadium.find_first<StrikeZoneGuide>()) card->leave_room_above(share);
    };
}

CourseDrill field(Stadium& stadium) {
    return {
        .key = "drill_field",
        .title = "수비 · 잡고 1루 송구",
        .instruction = "공을 따라가며 포구를 누르고 계세요. 잡으면 송구를 눌렀다 놓아 1루로 던지세요.",
        .begin =
            [&stadium] {
                stadium.routes.go(destination::FieldDrill{"SS", "grounder"});
                stadium.controls_card->stop();     // one guide at a time
            },
        .done = [&practice = *stadium.field_practice](double) { return practice.run.delivered > 0; },
        .make_room = room_on(stadium, *stadium.field_practice),
    };
}

constexpr double BETWEEN_PITCHES = 4;              // s
constexpr DVec2 MIDDLE(0, 0.875);                  // of the zone, m

// Asks for a pitch whenever he has been ready for long enough.
struct PitchClock {
    double waited = 0;                             // s
    template <class Pitch> void step(double dt, bool ready, const Pitch& pitch) {
        waited = ready ? waited + dt : 0;
        if (waited >= BETWEEN_PITCHES && pitch()) waited = 0;
    }
};

CourseDrill bat(Stadium& stadium) {
    auto& practice = static_cast<BattingPractice&>(*stadium.practices[size_t(Kind::batting)]);
    const auto clock = std::make_shared<PitchClock>();
    const auto ready = [&practice] {
        return practice.rig.phase == Batting::Phase::ready || practice.rig.phase == Batting::Phase::result;
    };
    return {
        .key = "drill_bat",
        .title = "타격 · 공을 맞혀 보기",
        .instruction = "타석에 서면 4초 뒤에 공이 옵니다. 구종을 보고 스윙하세요.",
        .begin =
            [&stadium, clock] {
                *clock = {};
                stadium.routes.go(destination::SkillPractice{Kind::batting});
            },
        .done =
            [&practice, clock, ready](double dt) {
                if (practice.frozen()) return false;
                clock->step(dt, ready(), [&] { return practice.next_pitch(MIDDLE); });
                return practice.rig.phase == Batting::Phase::batted;
            },
        .countdown = [clock, ready] { return ready() ? BETWEEN_PITCHES - clock->waited : 0; },
        .make_room = room_on(stadium, practice),
    };
}

CourseDrill receive(Stadium& stadium) {
    auto& practice = static_cast<CatchingPractice&>(*stadium.practices[size_t(Kind::catching)]);
    const auto clock = std::make_shared<PitchClock>();
    return {
        .key = "drill_catcher",
        .title = "포수 · 미트로 공 받기",
        .instruction = "날아오는 공을 오른쪽 미트 패드로 따라가세요. 실제로 잡아야 완료됩니다.",
        .begin =
            [&stadium, &practice, clock] {
                *clock = {};
                practice.drill = CatchingPractice::Drill::receive;
                stadium.routes.go(destination::SkillPractice{Kind::catching});
            },
        .done =
            [&practice, clock](double dt) {
                if (practice.frozen()) return false;
                clock->step(dt, practice.ready(), [&] { return practice.next_pitch(); });
                return practice.rig.phase == Catching::Phase::held;
            },
        .make_room = room_on(stadium, practice),
    };
}

// From ahead of second base to it, feet first, and there he stays for a moment.
CourseDrill run(Stadium& stadium) {
    constexpr double RUN_UP = 10, HELD = 0.6;      // m, s
    struct Run {
        Handle<FpRunner> body;
        double held = 0;                           // s on the bag, sliding
    };
    const auto run = std::make_shared<Run>();
    const auto reset = [&stadium, run] {
        const DemoProfile& profile = *stadium.demo_profile;
        if (!run->body) run->body = stadium.make<FpRunner>("CourseRunner");
        RunnerStats stats = profile.stats();
        stats.body_kind = character_shape::own(stats.body_kind);
        run->held = 0;
        run->body->start(Vec3(BAGS[2]) + Vec3(0, 0, RUN_UP), 0, stats);
        run->body->camera->make_current();
    };
    return {
        .key = "drill_run",
        .title = "주루 · 슬라이딩 유지",
        .instruction = "앞으로 달리다 2루 4m 앞에서 슬라이딩을 누르고, 베이스에 닿을 때까지 놓지 마세요.",
        .begin =
            [&stadium, reset] {
                stadium.routes.empty_field();
                reset();
            },
        .end = [run] { run->body->stop(); },
        .done =
            [run](double dt) {
                const FpRunner& body = *run->body;
                const bool stays = body.sliding && body.slide_hold && body.active_base == 2;
                run->held = stays ? run->held + dt : 0;
                return run->held >= HELD;
            },
        .hands = {.move = [run](const Vec2& stick) { run->body->set_move(stick); },
                  .look = [run](const Vec2& by) { run->body->drag_look(by); },
                  .slide =
                      [run](bool held) {
                          run->body->slide_hold = held;
                          if (held) run->body->start_slide();
                      },
                  .again = reset},
    };
}

}  // namespace

std::vector<CourseDrill> drill_course(Stadium& stadium) { return {field(stadium), bat(stadium), run(stadium), receive(stadium)}; }
