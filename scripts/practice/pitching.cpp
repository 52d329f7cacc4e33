#include "scripts/practice/pitching.h"

#include <algorithm>

#include "scripts/ball/baseball.h"
#include "scripts/ball/pitch_physics.h"
#include "scripts/characters/player.h"
#include "scripts/characters/practice_catcher.h"
#include "scripts/platform/haptics.h"
#include "scripts/platform/impact_feel.h"
#include "scripts/platform/sfx.h"

using namespace engine;

namespace {

constexpr double NEVER_LET_GO = Pitching::LATE_LAUNCH + 0.05;       // s of timing that it counts as
constexpr double TO_CATCHERS_HAND = Pitching::RETURN_START - 0.53;  // s of the clock
constexpr double RETURN_FLIGHT = PitchPose::RETURN_CONTACT - Pitching::RETURN_START;
constexpr double MITT = 0.43;          // z at which the catcher receives
constexpr double HINT_TIME = 1.4;      // s
constexpr double PREVIEW_EVERY = 0.1;  // s

}  // namespace

Pitching::Pitching() : Node3D("Pitching") {}

void Pitching::setup(Player& walker, Handle<ImpactFeel> feel) {
    _walker = &walker;
    _feel = feel;
    const auto sound = [this](const char* sound_name, double unit_size, std::shared_ptr<Sound> made) {
        auto& player = make<SoundPlayer3D>(sound_name);
        player.unit_size = unit_size;
        player.sound = std::move(made);
        return &player;
    };
    _whip = sound("Whip", 3, sfx::pitch_whip());
    _pop = sound("GlovePop", 12, sfx::glove_pop());
}

// --- hosts

void Pitching::start(Baseball& ball, PracticeCatcher& catcher, bool keep_view) {
    _ball = &ball;
    _catcher = &catcher;
    frozen = false;
    _take_body(keep_view);
    active = true;
    delivery = {};
    _stand_ready();
    _remember_preview_origin();
    _pose(0);
}

std::optional<PitchRelease> Pitching::advance(double dt) {
    if (!active || frozen) return {};
    _sway_clock += dt;
    input_hint = std::max(0.0, input_hint - dt);
    std::optional<PitchRelease> thrown;
    if (!_aims()) {
        clock += dt;
        if (phase == Phase::windup && clock >= _launch_time()) thrown = _launch();
        if (clock >= PitchPose::DURATION) _stand_ready();
    }
    _pose(dt);
    if (delivery.returned) _return_throw();
    if (!_ball->live && _ball->holder) _ball->advance(dt);
    return thrown;
}

void Pitching::received() {
    if (!released() || delivery.returned) return;
    delivery.returned = true;
    delivery.ball = BallAt::mitt;
}

void Pitching::_stand_ready() {
    phase = Phase::ready;
    clock = 0;
    delivery.returned = false;
    _give(BallAt::hand);
}

void Pitching::_give(BallAt where) {
    delivery.ball = where;
    if (where == BallAt::catchers_hand) {
        _ball->hold([this] { return _catcher->hand_world(); });
        return;
    }
    _ball->hold([this, where] { return where == BallAt::glove ? _pocket() : _hand(); });
    _ball->capture_t = 1;
    _ball->visible = true;
}

// The catcher takes it out of his mitt, throws it in an arc, and the pitcher takes it out of his glove.
void Pitching::_return_throw() {
    if (delivery.ball == BallAt::mitt && clock >= TO_CATCHERS_HAND) _give(BallAt::catchers_hand);
    if (delivery.ball == BallAt::catchers_hand && clock >= RETURN_START) {
        _return_from = _catcher->hand_world();
        const std::vector<BonePose> now = _rig->skeleton->poses();
        _rig->delivery(PitchPose::RETURN_CONTACT, true);
        _return_to = _rig->pocket_world();
        _rig->skeleton->set_poses(now);
        _ball->hide_ball();
        _ball->visible = true;
        delivery.ball = BallAt::returning;
    }
    if (delivery.ball == BallAt::returning) {
        const double way = clamp((clock - RETURN_START) / RETURN_FLIGHT, 0.0, 1.0);
        const double rise = 0.5 * ball_physics::GRAVITY * RETURN_FLIGHT * RETURN_FLIGHT * way * (1 - way);
        _ball->set_world_position(lerp(_return_from, _return_to, way) + Vec3(0, rise, 0));
        if (way < 1) return;
        _give(BallAt::glove);
        _pop->set_world_position(_pocket());
        _pop->play();
        haptics::pulse(10);
    }
    if (delivery.ball == BallAt::glove && clock >= PitchPose::TRANSFER_PICKUP) _give(BallAt::hand);
}

// --- choices

void Pitching::set_aim(const DVec2& course) {
    if (active && _aims()) aim = {clamp(course.x, -0.65, 0.65), clamp(course.y, 0.2, 1.55)};
}

void Pitching::select_kind(int pitch_kind) {
    if (!_aims() || !std::ranges::count(available_kinds, pitch_kind)) return;
    kind = pitch_kind;
    _remember_preview_origin();
}

void Pitching::select_effort(bool full_effort) {
    if (_aims()) full = full_effort;
}

void Pitching::cycle_style() {
    if (!_aims()) return;
    delivery_style = 1 - delivery_style;
    if (!active) return;
    _remember_preview_origin();
    _fade.begin(*_rig->skeleton, 0.3);
}

void Pitching::set_available_pitch_types(std::span<const int> kinds) {
    available_kinds.clear();
    for (const int known : kinds) {
        const bool new_here = !std::ranges::count(available_kinds, known);
        if (pitch_physics::exists(known) && new_here) available_kinds.push_back(known);
    }
    if (available_kinds.empty())
        available_kinds.assign(pitch_physics::BASE_KINDS.begin(), pitch_physics::BASE_KINDS.end());
    if (!std::ranges::count(available_kinds, kind)) kind = available_kinds.front();
    _remember_preview_origin();
}

// --- windup and release

bool Pitching::begin() {
    if (!active || frozen) return false;
    if (phase == Phase::windup) _time_release();
    if (!_aims()) return false;
    delivery = {};
    delivery.kind = kind;
    delivery.style = delivery_style;
    delivery.full = full;
    delivery.stamina = stamina;
    delivery.aim = effective_aim();
    phase = Phase::windup;
    clock = input_hint = 0;
    _catcher->reset_reaction();
    // From the set position he begins at once with what the others only come to.
    if (custom_form && custom_form->windup == 1) _fade.begin(*_rig->skeleton, 0.12);
    return true;
}

void Pitching::release_button() {
    if (clock >= TAP_TIME) _time_release();
}

void Pitching::_time_release() {
    if (phase != Phase::windup || _let_go() || frozen) return;
    if (clock < RELEASE - EARLY_GATE) {
        input_hint = HINT_TIME;
        return;
    }
    delivery.aim = effective_aim();
    delivery.timing = clock - RELEASE;
    delivery.release_at = clock;
    haptics::pulse(std::abs(delivery.timing) <= PERFECT ? 24 : 12);
}

void Pitching::cancel() {
    if (!active || phase != Phase::windup) return;
    _fade.begin(*_rig->skeleton, 0.4);
    delivery = {};
    _stand_ready();
}

double Pitching::_launch_time() const {
    return clamp(delivery.release_at, RELEASE - EARLY_LAUNCH, RELEASE + LATE_LAUNCH);
}

Timing Pitching::release_timing() const {
    if (delivery.automatic) return Timing::never_pressed;
    if (!_let_go()) return Timing::none;
    const double off = std::abs(delivery.timing);
    if (off <= PERFECT) return Timing::perfect;
    if (off <= pitch_physics::timing_window(delivery.full)) return Timing::accurate;
    return delivery.timing < 0 ? Timing::early : Timing::late;
}

bool Pitching::in_release_window() const {
    return std::abs(clock - RELEASE) <= pitch_physics::timing_window(delivery.full);
}

PitchFormEffects Pitching::_form() const {
    return custom_form ? PitchFormProfile::effects(*custom_form) : PitchFormEffects{};
}

double Pitching::_pace(int pitch_kind, bool full_effort, double left) const {
    return pitch_physics::speed(pitch_kind, full_effort, left) * arm * _form().speed;
}

PitchRelease Pitching::_launch() {
    Delivery& now = delivery;
    if (!_let_go()) {
        now.aim = effective_aim();
        now.timing = NEVER_LET_GO;
        now.automatic = true;
    }
    phase = Phase::flight;
    now.launch_clock = _launch_time();
    now.ball = BallAt::away;
    _rig->delivery(now.launch_clock);
    now.release = {DVec3(_rig->ball_point()), {}, now.kind, now.aim, clock - now.launch_clock};

    const bool perfect = std::abs(now.timing) <= PERFECT;
    const double late = std::max(now.timing - pitch_physics::timing_window(now.full), 0.0);
    DVec2 off = pitch_physics::miss(now.kind, now.full, now.stamina, now.timing, rng);
    off *= (perfect ? 0.5 : 1.0) * control_scale;
    const LaunchModifiers nerves =
        match_pitcher_state ? match_pitcher_state->launch_modifiers(now.kind, rng) : LaunchModifiers{};
    off = (off + nerves.extra_error) * _form().control;
    const double pace = _pace(now.kind, now.full, now.stamina) * nerves.speed_multiplier *
                        (perfect ? 1.015 : 1 - std::min(0.35 * late, 0.05));
    now.release.velocity =
        pitch_physics::aim_velocity(now.release.origin, DVec3(now.aim + off, 0), pace, now.kind);
    _crossing = DVec2(pitch_physics::crossing(now.release.origin, now.release.velocity, now.kind, MITT).point);
    stamina = std::max(0.0, stamina - (now.full ? 3.2 : 1.6));

    _whip->set_world_position(Vec3(now.release.origin));
    _whip->set_volume_db(perfect ? -5 : -12);
    _whip->set_pitch(perfect ? 1.08 : 1);
    _whip->play();
    if (_feel && !_walker->inspecting()) _feel->throw_kick(perfect ? 1 : 0.45);
    return now.release;
}

// --- what is known before

DVec2 Pitching::effective_aim() const {
    if (_aims()) return aim + pitch_physics::aim_sway(stamina, full, _sway_clock) * control_scale;
    if (phase == Phase::flight || _let_go()) return delivery.aim;
    return aim + pitch_physics::aim_sway(delivery.stamina, delivery.full, _sway_clock) * control_scale;
}

double Pitching::control_radius() const {
    const double spread = _aims() ? pitch_physics::control_spread(kind, full, stamina)
                                  : pitch_physics::control_spread(delivery.kind, delivery.full, delivery.stamina);
    return 1.6 * spread * control_scale * _form().control;
}

// Where the present choices would let go of the ball.
void Pitching::_remember_preview_origin() {
    if (!active) return;
    const std::vector<BonePose> now = _rig->skeleton->poses();
    _rig->delivery_style = delivery_style;
    _rig->pitch_kind = kind;
    _rig->custom_form = custom_form;
    _rig->delivery(RELEASE);
    _preview_origin = DVec3(_rig->ball_point());
    _rig->skeleton->set_poses(now);
    _previewed_at = -INFINITY;
}

const std::vector<DVec3>& Pitching::preview_trajectory() {
    constexpr int LONGEST = 240, APART = 4;  // steps
    if (_sway_clock - _previewed_at < PREVIEW_EVERY && active && !released()) return _preview;
    _preview.clear();
    _previewed_at = -INFINITY;
    if (!active || released()) return _preview;
    _previewed_at = _sway_clock;
    const int thrown = _aims() ? kind : delivery.kind;
    double pace = _aims() ? _pace(kind, full, stamina) : _pace(delivery.kind, delivery.full, delivery.stamina);
    if (match_pitcher_state) pace *= match_pitcher_state->speed_multiplier(thrown);
    const DVec3 velocity =
        pitch_physics::aim_velocity(_preview_origin, DVec3(effective_aim(), 0), pace, thrown, 2);
    BallState ball = pitch_physics::state(_preview_origin, velocity, thrown);
    _preview.push_back(ball.p);
    for (int i = 1; i <= LONGEST; ++i) {
        const DVec3 before = ball.p;
        ball_physics::step(ball, 1.0 / LONGEST);
        if (ball.p.z >= 0) {
            _preview.push_back(lerp(before, ball.p, -before.z / (ball.p.z - before.z)));
            break;
        }
        if (i % APART == 0) _preview.push_back(ball.p);
    }
    return _preview;
}
