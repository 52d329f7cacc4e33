/*
 * Builds the four drills of the course, each as a bundle of small functions for the instructions,
 * the start and the test for being done, with extras such as a countdown or steering where a drill
 * has them. These functions hold the stadium by reference, so the stadium must outlive the drills.
 * What a drill remembers between calls, a pitch clock or a runner, sits in a shared object that
 * its functions hold together. Begin has to come first: it resets that object and opens the
 * practice or clears the field. For batting, catching and running, done also moves the clocks
 * forward by the time it is given, so it belongs once in each step.
 */
#include "scripts/runtime/drill_course.h"

#include <cmath>
#include <memory>

#include "scripts/ball/bags.h"
#include "scripts/ball/ball_rules.h"
#include "scripts/characters/fp_runner.h"
#include "scripts/hud/controls_card.h"
#include "scripts/players/character_shape.h"
#include "scripts/practice/batting_practice.h"
#include "scripts/practice/catching_practice.h"
#include "scripts/practice/field_drill_hud.h"
#include "scripts/practice/field_practice.h"
#include "scripts/runtime/stadium.h"

using namespace engine;
using Kind = destination::SkillPractice::Kind;
using game_keys::fill;

namespace {

// The drill's own, for as long as it has the field: nothing of it is kept beyond.
template <class Practice> Practice& practice_of(Stadium& stadium, Kind kind) {
    // The cast is unchecked, so Practice must fit the kind, and the slot must be filled by then.
    // Callers ask anew at each use instead of keeping the reference.
    return static_cast<Practice&>(*stadium.practices[size_t(kind)]);
}

// Both the practice and the guide have to give way to what lies above them. The guide is looked up
// on each call and may be absent.
std::function<void(float)> room_on(Stadium& stadium, Kind kind) {
    return [&stadium, kind](float share) {
        practice_of<SkillPractice>(stadium, kind).leave_room_above(share);
        if (auto* card = stadium.find_first<StrikeZoneGuide>()) card->leave_room_above(share);
    };
}

std::function<void(bool)> mouse_on(Stadium& stadium, Kind kind) {
    return [&stadium, kind](bool on) { practice_of<SkillPractice>(stadium, kind).leave_mouse(on); };
}

std::string how_to_field(const FieldPractice& practice, bool keys) {
    using enum FieldPractice::Phase;
    // Prepare and complete share their text, since in both the player himself asks for the next
    // ball. With keys, the HUD must exist by then, because its hold on the mouse decides which
    // sentence is shown.
    switch (practice.phase) {
        case prepare:
        case complete:
            if (!keys) return "다음 공을 누르면 땅볼이 나에게 옵니다.";
            return fill(practice.find_first<FieldDrillHud>()->captured()
                            ? "{} 키를 누르면 땅볼이 나에게 옵니다. Esc를 누르면 마우스가 풀립니다."
                            : "화면을 클릭하면 마우스로 둘러볼 수 있습니다. 그다음 {} 키를 누르면 땅볼이 나에게 옵니다.",
                        {GameKey::catch_ball});
        case throwing:
            if (!practice.throws()) return "던졌습니다. 공을 지켜보세요.";
            return keys ? fill("잡았습니다! 마우스로 화살표 쪽 1루를 보고, {} 키를 눌렀다가 노란 구간에서 놓으세요.",
                               {GameKey::throw_ball})
                        : "잡았습니다! 화면을 끌어 화살표 쪽 1루를 보고, 송구를 눌렀다가 노란 구간에서 놓으세요.";
        default:
            return keys ? fill("공을 보며 {} 키를 누르고 계세요. 공이 옆으로 가면 {} 키로 따라갑니다.",
                               {GameKey::catch_ball, GameKey::walk})
                        : "공을 보며 포구를 누르고 계세요. 공이 옆으로 가면 왼쪽 스틱으로 따라갑니다.";
    }
}

std::string how_to_bat(const Batting& rig, bool waits, bool keys) {
    // About 29 degrees.
    constexpr double AWAY = 0.5;                   // rad, from where the pitcher is out of the picture
    // Wrapping keeps a full turn from counting as looking away: yaws of 3.1 and -3.1 differ by
    // 6.2, but by only 0.08 once wrapped. Yaw and pitch count together, so 0.3 of each gives 0.42
    // and passes, while 0.4 of each gives 0.57 and brings the hint to look at the pitcher.
    if (std::hypot(wrap_angle(rig.look_yaw - rig.sight_yaw), rig.look_pitch) > AWAY) {
        return keys ? "마우스를 누른 채 끌어 투수를 보세요." : "화면을 끌어 투수를 보세요.";
    }
    if (!waits) {
        return keys ? fill("공이 옵니다! 내 앞에 올 때 {} 키를 누르세요.", {GameKey::act})
                    : "공이 옵니다! 내 앞에 올 때 스윙을 누르세요.";
    }
    return keys ? fill("공이 곧 옵니다. {} 키로 스윙하세요. 오른쪽 아래 막대를 강타로 밀면 멀리 가지만 맞히기 어렵습니다.",
                       {GameKey::act})
                : "공이 곧 옵니다. 보고 스윙하세요. 오른쪽 아래 막대를 강타로 밀면 멀리 가지만 맞히기 어렵습니다.";
}

std::string how_to_catch(const CatchingPractice& practice, bool keys) {
    using enum Catching::Phase;
    if (practice.ready()) {
        return keys ? "공이 곧 옵니다. 마우스를 누른 채 끌어 미트를 공에 맞추세요."
                    : "공이 곧 옵니다. 화면 오른쪽을 끌어 미트를 공에 맞추세요.";
    }
    const Catching::Phase phase = practice.rig.phase;
    if (phase != windup && phase != incoming) return "공이 빠졌습니다. 곧 다음 공이 옵니다.";
    return keys ? "공이 옵니다! 마우스를 누른 채 끌어 미트를 공에 맞추세요."
                : "공이 옵니다! 화면 오른쪽을 끌어 미트를 공에 맞추세요.";
}

// Needs no clock of its own: done ignores the time and is met by the first delivered throw.
CourseDrill field(Stadium& stadium) {
    return {
        .key = "drill_field",
        .title = "수비 · 잡고 1루 송구",
        .told = [&stadium](bool keys) { return how_to_field(*stadium.field_practice, keys); },
        .begin =
            [&stadium] {
                // The route is opened first, so that the two settings after it have the last word
                // over anything that opening it sets.
                stadium.routes.go(destination::FieldDrill{.kind = DrillKind::grounder});
                stadium.fungo->difficulty = 0;     // straight at him
                stadium.controls_card->stop();     // one guide at a time
            },
        .done = [&stadium](double) { return stadium.field_practice->run.delivered > 0; },
        .make_room = room_on(stadium, Kind::fielding),
        .leave_mouse = mouse_on(stadium, Kind::fielding),
    };
}

constexpr double BETWEEN_PITCHES = 4;              // s

// Asks for a pitch whenever he has been ready for long enough.
struct PitchClock {
    double waited = 0;                             // s
    // Empty while he is not ready, so that there is nothing to count down. After 1.5 s of waiting
    // it gives 2.5. It can fall below zero while a due pitch is being refused.
    std::optional<double> left(bool ready) const {
        if (!ready) return {};
        return BETWEEN_PITCHES - waited;
    }
    // The wait must be unbroken: one step without readiness starts it from zero again. With steps
    // of 0.5 s the eighth ready one reaches 4 s and asks for the pitch. If pitch() returns false,
    // the time is kept and the next ready step asks again.
    template <class Pitch> void step(double dt, bool ready, const Pitch& pitch) {
        waited = ready ? waited + dt : 0;
        if (waited >= BETWEEN_PITCHES && pitch()) waited = 0;
    }
};

CourseDrill bat(Stadium& stadium) {
    const auto practice = [&stadium]() -> BattingPractice& {
        return practice_of<BattingPractice>(stadium, Kind::batting);
    };
    // Shared, because the functions below live on after this one returns. Begin empties the clock
    // in place, so that every copy of the pointer still sees the same one.
    const auto clock = std::make_shared<PitchClock>();
    // The result phase counts as ready too, so after a miss the next pitch comes without the
    // player asking.
    const auto ready = [practice] {
        const Batting::Phase phase = practice().rig.phase;
        return phase == Batting::Phase::ready || phase == Batting::Phase::result;
    };
    return {
        .key = "drill_bat",
        .title = "타격 · 공을 맞혀 보기",
        .told = [ready, practice](bool keys) { return how_to_bat(practice().rig, ready(), keys); },
        .begin =
            [&stadium, clock] {
                *clock = {};
                stadium.routes.go(destination::SkillPractice{Kind::batting});
            },
        .done =
            [practice, clock, ready](double dt) {
                // While the practice is frozen the clock stands still as well, and no pitch is
                // asked for.
                if (practice().frozen()) return false;
                clock->step(dt, ready(), [&] { return practice().next_pitch(ball_rules::ZONE_MIDDLE); });
                // Read after the clock's step. Only a hit ball ends the drill; a swing and a miss
                // lets it go on.
                return practice().rig.phase == Batting::Phase::batted;
            },
        .countdown = [clock, ready] { return clock->left(ready()); },
        .make_room = room_on(stadium, Kind::batting),
        .leave_mouse = mouse_on(stadium, Kind::batting),
    };
}

CourseDrill receive(Stadium& stadium) {
    const auto practice = [&stadium]() -> CatchingPractice& {
        return practice_of<CatchingPractice>(stadium, Kind::catching);
    };
    const auto clock = std::make_shared<PitchClock>();
    return {
        .key = "drill_catcher",
        .title = "포수 · 미트로 공 받기",
        .told = [practice](bool keys) { return how_to_catch(practice(), keys); },
        .begin =
            [&stadium, clock] {
                *clock = {};
                // Chosen before the route is opened, so that it is already in place when the
                // practice starts.
                stadium.memory.catching.drill = CatchingDrill::receive;
                stadium.routes.go(destination::SkillPractice{Kind::catching});
            },
        .done =
            [practice, clock](double dt) {
                CatchingPractice& drill = practice();
                if (drill.frozen()) return false;
                // A little beside the mitt, to one side and the other.
                const DVec2 aside(drill.rig.missed % 2 ? -0.2 : 0.2, 0);
                // The side follows the count of misses: 0.2 with none, -0.2 after one, 0.2 again
                // after two. A refused pitch is therefore tried again on the same side.
                clock->step(dt, drill.ready(), [&] { return drill.next_pitch(ball_rules::ZONE_MIDDLE + aside); });
                return drill.rig.phase == Catching::Phase::held;
            },
        .countdown = [clock, practice] { return clock->left(practice().ready()); },
        .watched = [practice] { return practice().rig.phase == Catching::Phase::incoming; },
        .make_room = room_on(stadium, Kind::catching),
        .leave_mouse = mouse_on(stadium, Kind::catching),
    };
}

// From ahead of second base to it, feet first, and there he stays for a moment.
CourseDrill run(Stadium& stadium) {
    constexpr double RUN_UP = 10, PAST = 1.5, HELD = 0.6;  // m, m, s
    struct Run {
        Handle<FpRunner> body;                     // while the drill is on
        double held = 0;                           // s on the bag, sliding
        FeelSettings feel;
    };
    const auto run = std::make_shared<Run>();
    // Serves both the start and the player's wish to try again. A runner is made only if there is
    // none, as end frees him; otherwise the same one goes back to the start, with the feel that
    // begin loaded.
    const auto reset = [&stadium, run] {
        const DemoProfile& profile = *stadium.demo_profile;
        if (!run->body) run->body = stadium.make<FpRunner>("CourseRunner");
        RunnerStats stats(profile.stats(), run->feel);
        stats.body_kind = character_shape::own(stats.body_kind);
        run->held = 0;
        // He starts 10 m from the bag on its +z side, so the way to it leads towards smaller z.
        run->body->start(Vec3(BAGS[2]) + Vec3(0, 0, RUN_UP), 0, stats);
        run->body->camera->make_current();
    };
    return {
        .key = "drill_run",
        .title = "주루 · 슬라이딩 유지",
        .told =
            [run](bool keys) -> std::string {
                // The text may be asked for before there is a runner, hence the first test. Past
                // means more than 1.5 m beyond the bag, where the player is told to start over.
                const bool past = run->body && run->body->world_position().z < BAGS[2].z - PAST;
                if (past) return "2루를 지나쳤습니다. 주루 다시를 누르세요.";
                return keys ? fill("{} 키로 달리다 2루 4m 앞에서 {} 키를 누르고, 베이스에 닿을 때까지 놓지 마세요.",
                                   {GameKey::forward, GameKey::slide})
                            : "앞으로 달리다 2루 4m 앞에서 슬라이딩을 누르고, 베이스에 닿을 때까지 놓지 마세요.";
            },
        .begin =
            [&stadium, run, reset] {
                stadium.routes.empty_field();
                // Loaded before reset(), which builds the runner's stats from it.
                run->feel = FeelSettings::load();
                reset();
            },
        .end = [run] { run->body->free(); },
        .done =
            [run](double dt) {
                const FpRunner& body = *run->body;
                // All three must hold without a break. Letting go after 0.5 s puts the time back
                // to zero, and the full 0.6 s is needed again.
                const bool stays = body.sliding && body.slide_hold && body.active_base == 2;
                run->held = stays ? run->held + dt : 0;
                return run->held >= HELD;
            },
        .goal = [] { return Vec3(BAGS[2]); },
        .hands = {.move = [run](const Vec2& stick) { run->body->set_move(stick); },
                  .look = [run](const Vec2& by) { run->body->drag_look(by); },
                  .slide =
                      [run](bool held) {
                          // Letting go only clears the hold, which is enough to stop the count in
                          // done. A slide is started on the press alone.
                          run->body->slide_hold = held;
                          if (held) run->body->start_slide();
                      },
                  .again = reset},
    };
}

}  // namespace

// This is the order of the course: running comes before catching.
std::vector<CourseDrill> drill_course(Stadium& stadium) {
    return {field(stadium), bat(stadium), run(stadium), receive(stadium)};
}
