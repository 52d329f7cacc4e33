#include "scripts/practice/umpire_mode.h"

#include <cmath>

#include "scripts/ball/pitch_physics.h"
#include "scripts/platform/haptics.h"
#include "scripts/platform/play_memory.h"
#include "scripts/practice/umpire_hud.h"
#include "scripts/profile/demo_profile.h"

using namespace engine;
using namespace pitch_physics;

namespace {

constexpr double REVEAL_STANDS = 1.7;                 // s
constexpr int AT_BAT = 3;                             // pitches until another batter may come
constexpr double RIGHT_HANDED = 0.65, AT_THE_EDGE = 0.7;  // shares
// The catcher's seat: m from a pitch down the middle, away from the batter; his share of the way to any other; m/s.
constexpr double SEAT = 0.2, FOLLOWS = 0.55, SIDLES = 0.6;
constexpr float BEHIND = 1.4f;                        // z
constexpr int RIGHT_PULSE = 18, WRONG_PULSE = 45;     // ms

}  // namespace

UmpireMode::UmpireMode(const PracticeStage& stage)
    : SkillPractice("UmpireMode"), rig(stage.batting), _profile(stage.profile), _memory(stage.memory) {
    random.seed_from_system();
    add_screen(std::make_unique<UmpireHud>(*this));
}

// --- in and out

void UmpireMode::open() {
    haptics::refresh_settings();
    rig.start();
    rig.view = Batting::View::umpire;
    rig.catcher->only_reaches = true;
    rig.catcher->set_position({SEAT, 0, BEHIND});
    _next_batter(true);
    rig.camera->make_current();
    round = {};
    best = _memory.umpire_best;
    _next_pitch();
}

void UmpireMode::close() {
    _memory.umpire_best = best;
    rig.view = Batting::View::own_eye;
    rig.catcher->only_reaches = false;
    rig.catcher->sidles = Vec3(0.0f);
    rig.next_batter({});
    rig.stop();
}

// --- pitches

void UmpireMode::_enter(State next) {
    state = next;
    state_time = 0;
}

void UmpireMode::_next_batter(bool right) { rig.next_batter({.right = right, .timed = false}); }

// Between him and the batter the umpire sees the ball all the way: he sits beside it while the pitcher winds up.
void UmpireMode::_seat_catcher(double dt) {
    PracticeCatcher& catcher = *rig.catcher;
    const Vec3 at = catcher.position();
    const double aside = rig.stroke.batter.right ? SEAT : -SEAT;
    const double seat = rig.phase == Batting::Phase::windup ? aside + FOLLOWS * rig.pitch.release.target.x : at.x;
    const Vec3 next(move_toward(at.x, seat, SIDLES * dt), 0, BEHIND);
    catcher.set_position(next);
    catcher.sidles = (at - next) / float(dt);  // he faces the pitcher: his left is at -x
}

void UmpireMode::_next_pitch() {
    if (round.pitches > 0 && round.pitches % AT_BAT == 0) _next_batter(random.uniform() < RIGHT_HANDED);
    rig.ready();
    called.reset();
    const std::vector<int> known = _profile.available_pitch_types();
    rig.throw_pitch({.kind = known[size_t(random.integer(0, int64_t(known.size()) - 1))], .target = _target()});
    _enter(State::pitch);
}

// Most are hard to tell: near one edge of the zone, wherever they are along it.
DVec2 UmpireMode::_target() {
    DVec2 target{random.range(-0.34, 0.34), random.range(0.42, 1.32)};
    if (random.uniform() >= AT_THE_EDGE) return target;
    const bool aside = random.uniform() < 0.5, far_edge = random.uniform() < 0.5;
    if (aside) target.x = (far_edge ? 1 : -1) * (ZONE_HALF_WIDTH + random.range(-0.09, 0.09));
    else target.y = (far_edge ? ZONE_HIGH : ZONE_LOW) + random.range(-0.1, 0.1);
    return target;
}

void UmpireMode::advance(double dt) {
    _seat_catcher(dt);
    rig.advance(dt);
    state_time += dt;
    if (state == State::pitch && rig.phase == Batting::Phase::result) return _enter(State::call);
    if (state == State::call && state_time > CALL_TIME) return _judge({});
    if (state != State::reveal || state_time <= REVEAL_STANDS) return;
    if (round.pitches < ROUND) _next_pitch();
    else _enter(State::summary);
}

// --- calls

bool UmpireMode::can_call() const {
    return active() && !frozen() && (state == State::pitch || state == State::call) && rig.pitch.crossing;
}

void UmpireMode::call_pitch(bool strike) {
    if (!can_call()) return;
    _judge(strike);
    haptics::pulse(last_right ? RIGHT_PULSE : WRONG_PULSE);
}

void UmpireMode::_judge(std::optional<bool> call) {
    called = call;
    last_right = call == rig.pitch.strike;
    ++round.pitches;
    round.correct += last_right;
    round.streak = last_right ? round.streak + 1 : 0;
    best = std::max(best, round.streak);
    _enter(State::reveal);
}

void UmpireMode::again() {
    if (!active() || frozen() || state != State::summary) return;
    round = {};
    _next_pitch();
}

int UmpireMode::accuracy() const { return int(std::lround(100.0 * round.correct / std::max(1, round.pitches))); }

const char* UmpireMode::grade() const {
    const int right = accuracy();
    return right >= 90 ? "명심판" : right >= 70 ? "주심 합격" : right >= 50 ? "루심부터" : "다시 도전";
}

StrikeZoneGuide::Show UmpireMode::zone_guide() const {
    return state == State::reveal ? StrikeZoneGuide::Show::reveal : StrikeZoneGuide::Show::nothing;
}
