#include "scripts/practice/catching_practice.h"

#include "scripts/ball/pitch_physics.h"
#include "scripts/platform/haptics.h"
#include "scripts/players/character_shape.h"
#include "scripts/practice/batting.h"
#include "scripts/practice/catcher_hud.h"
#include "scripts/profile/demo_profile.h"

using namespace engine;
using Phase = Catching::Phase;

namespace {

constexpr double PACE = 0.9, EASY = 0.7;               // of the kind's own speed
constexpr double RUNNER_GOES = 0.5;                    // s into the windup
constexpr double RUN = 8.0, SIDLES = 1.25;             // m/s, after a loose ball; in the crouch
constexpr double SHOWN_HOLD = 0.85;                    // s that the gauge spans
constexpr double WEAKEST = 0.4;                        // of his force, in a throw that was not loaded at all
constexpr OutsideView::From FROM{
    .focus = {0, 0.85f, 0}, .offset = {2.8f, 0, -3.4f}, .height = 4.4, .lowest = -0.02, .start = 0.17};

// Where pitches go: x across the plate, y above it.
struct Targets {
    double width, low, high;
};
constexpr std::array<Targets, 3> TARGETS = {{{0.34, 0.61, 1.16}, {0.38, 0.11, 0.11}, {0.22, 0.7, 0.98}}};

}  // namespace

CatchingPractice::CatchingPractice(const PracticeStage& stage)
    : SkillPractice("CatchingPractice"), rig(stage.catching), _plate(stage.batting), _profile(stage.profile),
      _memory(stage.memory), _steal(make<StealDrill>("StealDrill")), _outside(*this, FROM) {
    add_screen(std::make_unique<CatcherHud>(*this, stage.preferences, stage.quality));
}

// --- in and out

void CatchingPractice::open() {
    haptics::refresh_settings();
    _random.seed_from_system();
    _take_choices();
    _plate.start();
    _plate.body->visible = _plate.catcher->visible = false;
    _plate.pitcher->visible = true;
    character_shape::apply(rig.body, character_shape::own(_profile.stats().body_kind));
    rig.ground = {{-2.2f, -1.8f}, {2.2f, 3.0f}};
    rig.recovery = {};
    _from_outside = false;
    rig.start(*_plate.ball, Catching::HOME_SPOT);  // his mitt before his eye; each pitch finds it where he has led it
    _reset();
    rig.hint = "오른쪽 화면을 드래그해 미트를 움직이세요";
}

void CatchingPractice::close() {
    if (_from_outside) toggle_view();
    rig.stop();
    _keep_choices();
    rig.ground = {};
    _steal.visible = false;
    _plate.stop();
}

void CatchingPractice::_take_choices() {
    const auto& mine = _memory.catching;
    drill = mine.drill;
    _steal.base = mine.base;
    _plate.pitcher->delivery_style = mine.delivery_style;
    static_cast<CatchingTally&>(rig) = mine.tally;
    outs = mine.outs;
}

void CatchingPractice::_keep_choices() {
    _memory.catching = {.drill = drill, .base = _steal.base, .delivery_style = _plate.pitcher->delivery_style,
                        .tally = rig, .outs = outs};
    _plate.pitcher->delivery_style = 0;
    _plate.pitcher->makes_way = false;
}

void CatchingPractice::freeze(bool on) {
    if (on) {
        move_input = Vec2(0.0f);
        rig.block_pressed = false;
        rig.cancel_throw();
    }
    rig.frozen = on;
}

void CatchingPractice::_reset() {
    const Vec2 aim = rig.aim;
    const bool blocks = rig.block_pressed;
    rig.start(*_plate.ball, Catching::HOME_SPOT);
    rig.aim = aim;
    rig.block_pressed = blocks;
    if (_from_outside) _outside.follow(rig.body->world_position());
    _plate.ball->hide_ball();
    _plate.pitcher->settle();
    _plate.pitcher->pose(0);
    _steal.visible = drill == Drill::steal;
    _plate.pitcher->makes_way = _steal.visible && _steal.base == 2;
    _steal.reset();
    result = PlayResult::none;
    _strike.reset();
}

// --- choices

bool CatchingPractice::ready() const {
    if (!active() || frozen()) return false;
    return rig.phase == Phase::ready || over() || (rig.phase == Phase::held && drill != Drill::steal);
}

bool CatchingPractice::underhand() const { return _plate.pitcher->delivery_style == 1; }

void CatchingPractice::cycle_drill() {
    if (!ready()) return;
    drill = Drill((int(drill) + 1) % 3);
    _reset();
}

void CatchingPractice::cycle_style() {
    if (!ready()) return;
    _plate.pitcher->delivery_style = underhand() ? 0 : 1;
    _plate.pitcher->settle();
}

void CatchingPractice::cycle_base() {
    if (!ready()) return;
    _steal.base = _steal.base == 2 ? 3 : 2;
    _reset();
}

void CatchingPractice::toggle_view() {
    _from_outside = !_from_outside;
    rig.show_whole(_from_outside);
    if (_from_outside) {
        _outside.begin();
        _outside.follow(rig.body->world_position());
    } else {
        rig.camera->make_current();
    }
}

void CatchingPractice::drag(const Vec2& delta) { _from_outside ? _outside.look(delta) : rig.drag_mitt(delta); }

bool CatchingPractice::next_pitch(std::optional<DVec2> easy) {
    if (!ready()) return false;
    _reset();
    const Targets& where = TARGETS[size_t(drill)];
    const double x = _random.range(-where.width, where.width), y = _random.range(where.low, where.high);
    const std::vector<int> kinds = _profile.available_pitch_types();
    const bool straight = easy || drill == Drill::steal;
    const int kind = straight ? 0 : kinds[size_t(_random.range(0, double(kinds.size()) - 1e-6))];
    _plate.pitcher->prepare({.kind = kind, .target = easy.value_or(DVec2(x, y)), .pace = easy ? EASY : PACE});
    _plate.pitcher->pose(0);
    Baseball& ball = *_plate.ball;
    ball.hold([this] { return _plate.pitcher->ball_point(); });
    ball.capture_t = 1;
    ball.advance(0);
    ball.visible = true;
    rig.new_pitch();
    rig.enter_phase(Phase::windup);
    rig.hint = "공을 보고 미트를 맞추세요";
    return true;
}

// --- one step

void CatchingPractice::advance(double dt) {
    _walk(dt);
    const bool winds_up = rig.phase == Phase::windup;
    const Vec3 before = _plate.ball->world_position();
    const std::optional<Vec3> thrown = rig.advance(dt);
    _plate.pitcher->pose(rig.phase == Phase::ready ? 0 : rig.clock, dt);
    _move_ball(dt, winds_up, thrown);
    _meet(before);
    if (drill == Drill::steal) _follow_runner(dt);
    if (!over() && rig.lost()) _end(PlayResult::missed);
    if (_from_outside) _outside.follow(rig.body->world_position());
}

void CatchingPractice::_walk(double dt) {
    const bool loose = rig.phase == Phase::loose;
    rig.standing = loose && (rig.standing || glm::length(move_input) > 0.1f);
    if (loose || rig.phase <= Phase::incoming)
        rig.walk(Vec3(move_input.x, 0, move_input.y) * float(loose ? RUN : SIDLES), dt);
}

void CatchingPractice::_move_ball(double dt, bool winds_up, const std::optional<Vec3>& thrown) {
    Baseball& ball = *_plate.ball;
    if (thrown) return _throw_to_base(*thrown);
    if (winds_up && rig.clock >= PitchPose::RELEASE) {
        const PitchRelease& pitch = _plate.pitcher->planned();
        ball.launch(pitch.origin, pitch.velocity);
        ball.state = pitch_physics::state(pitch.origin, pitch.velocity, pitch.kind);
        rig.enter_phase(Phase::incoming);
        ball.advance(rig.clock - PitchPose::RELEASE);
    } else {
        ball.advance(ball.live ? dt : 0);
    }
}

void CatchingPractice::_meet(const Vec3& before) {
    const Baseball& ball = *_plate.ball;
    const Vec3 now = ball.world_position();
    if (rig.phase == Phase::incoming && !_strike && before.z < 0 && now.z >= 0)
        _strike = pitch_physics::strike(DVec3(lerp(before, now, -before.z / (now.z - before.z))), ball.state.bounces);
    if (rig.meet(before) != Catching::Meeting::caught) return;
    if (drill == Drill::steal) rig.hint = "포구! 송구 버튼을 누른 뒤 표시 구간에서 떼세요";
    else result = PlayResult::caught;
}

void CatchingPractice::_end(PlayResult how, const char* why) {
    result = how;
    rig.hint = why;
}

// --- the runner

bool CatchingPractice::begin_throw() { return can_throw() && rig.begin_throw(_steal.target()); }

std::optional<double> CatchingPractice::gauge() const {
    if (drill != Drill::steal || !(rig.throws() || std::isfinite(rig.snap.timing))) return {};
    const double held = rig.snap.hold ? rig.snap.clock : rig.snap.timing + Catching::IDEAL_HOLD;
    return clamp(held / SHOWN_HOLD, 0.0, 1.0);
}

const char* CatchingPractice::_throw_fault() const {
    const double held = (rig.snap.timing + Catching::IDEAL_HOLD) / SHOWN_HOLD;
    if (!std::isfinite(held) || (held >= GOOD_FROM && held <= GOOD_TO)) return "";
    return held < GOOD_FROM ? "너무 일찍 놓았어요  노란 구간에서 떼세요" : "너무 늦게 놓았어요  노란 구간에서 떼세요";
}

// Let go too early it pulls to one side, too late to the other; and either way it is high and slow. An arm that was not
// back yet has no force.
void CatchingPractice::_throw_to_base(const Vec3& hand) {
    const double error = clamp(rig.snap.timing, -0.55, 1.0), held = Catching::IDEAL_HOLD + rig.snap.timing;
    const double force = std::min(1.0, lerp(WEAKEST, 1, held / (GOOD_FROM * SHOWN_HOLD)));
    const Vec3 target = _steal.target() + Vec3(0.65 * error, 0.55 * std::abs(error), 0);
    const double time = glm::distance(target, hand) / (force * (29 - 6 * std::abs(error)));
    _plate.ball->launch(DVec3(hand), ball_physics::solve_launch(DVec3(hand), DVec3(target), time));
    _steal.expect(target, time);
    const char* const fault = _throw_fault();
    rig.hint = *fault ? fault : "송구!";
}

void CatchingPractice::_follow_runner(double dt) {
    const bool runs = rig.phase != Phase::ready && rig.clock > RUNNER_GOES;
    const char* const fault = _throw_fault();
    switch (_steal.advance(dt, runs, *_plate.ball)) {
        case StealDrill::Play::open: break;
        case StealDrill::Play::out:
            ++outs;
            _end(PlayResult::thrown_out);
            break;
        case StealDrill::Play::safe: _end(PlayResult::safe, *fault ? fault : "주자가 베이스에 먼저 도착했어요"); break;
        case StealDrill::Play::wild: _end(PlayResult::safe, *fault ? fault : "송구가 빗나갔어요"); break;
    }
}

std::optional<UmpireDirector::Practice> CatchingPractice::seen_by_umpires() const {
    using Stage = UmpireDirector::Stage;
    const bool steals = drill == Drill::steal;
    const Stage stage = steals && over()      ? Stage::result
                        : rig.phase == Phase::windup   ? Stage::windup
                        : rig.phase == Phase::incoming ? Stage::pitch
                        : _strike                      ? Stage::play
                                                       : Stage::rest;
    UmpireDirector::Practice seen{.kind = UmpireDirector::Practice::Kind::catching,
                                  .stage = stage,
                                  .clock = rig.clock,
                                  .frozen = frozen(),
                                  .steal_throw = steals};
    if (_strike && stage != Stage::rest) seen.at_plate = *_strike ? Verdict::strike : Verdict::ball;
    if (result == PlayResult::thrown_out) seen.at_bases = Verdict::out;
    if (result == PlayResult::safe) seen.at_bases = Verdict::safe;
    return seen;
}

StrikeZoneGuide::Show CatchingPractice::zone_guide() const {
    const bool waits = rig.phase <= Phase::incoming && !rig.body->blocking;
    return _from_outside || !waits ? StrikeZoneGuide::Show::nothing : StrikeZoneGuide::Show::outline;
}
