#include "scripts/match/pitcher_role.h"

#include "scripts/ball/bags.h"
#include "scripts/characters/player.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/fielder_role.h"
#include "scripts/match/match_pitchcom.h"
#include "scripts/match/pitcher_book.h"
#include "scripts/practice/batting.h"
#include "scripts/practice/catching.h"
#include "scripts/practice/pitching.h"
#include "scripts/profile/demo_profile.h"
#include "scripts/referee/slots.h"

using namespace engine;

namespace {

constexpr float STEERED = 0.05f;                       // of the stick
constexpr double LEFT_ALONE = 0.45;                    // s until he walks back by himself
constexpr double STROLLS = 12;                         // s off the rubber while everybody waits for his pitch
constexpr double WALK = 0.63, WALK_NEAR = 0.6;         // of the stick; the same for each m that is left
constexpr double LEVELS = 6;                           // 1/s
constexpr double THERE = 0.07, ON_RUBBER = 0.12;       // m
constexpr double STANDS = 0.15;                        // m/s

}  // namespace

PitcherRole::PitcherRole(DemoMatch& match) : _match(match), _rig(match.stage.pitching) {}

// --- on the rubber

void PitcherRole::begin(bool walked_there) {
    returning = false;
    Batting& batting = _match.stage.batting;
    if (batting.catcher_is == Batting::Catcher::own) batting.catcher_is = Batting::Catcher::lent;  // no friend catches
    if (_rig.active) return;  // he pitches on
    _rig.poses_catcher = !_match.coop;
    const std::vector<int> kinds = _match.stage.profile.available_pitch_types();
    _rig.set_available_pitch_types(kinds);
    _rig.custom_form = PitchFormProfile().active_form();
    _rig.delivery_style = _rig.custom_form->style;
    _rig.match_pitcher_state = &_match.pitcher_book->states[MatchScene::TEAM];
    _rig.arm = std::sqrt(clamp(_match.stats.arm, 0.75, 1.4));
    _rig.control_scale = balance_rules::control_miss_scale(_match.stats.control);
    _rig.stamina = _match.pitcher_book->stamina;
    _rig.fielders_eye = true;
    _rig.start(*_match.active_ball, _match.coop ? *_match.stage.catching.body : *batting.catcher, walked_there);
}

void PitcherRole::advance(double dt) {
    Batting& batting = _match.stage.batting;
    _match.pitchcom->advise();
    batting.catcher->sign_count = _match.pitchcom->shown_fingers();
    _rig.stamina = _match.pitcher_book->stamina;
    if (const auto thrown = _rig.advance(dt)) batting.incoming(*thrown);
    if (_match.coop) _match.stage.catching.return_time = _rig.return_time();
    _match.pitcher_book->stamina = _rig.stamina;
}

void PitcherRole::after_ball() {
    const Batting& batting = _match.stage.batting;
    const Baseball& ball = *_match.active_ball;
    const bool caught = !ball.live && ball.holder && ball.visible;
    if (_match.mode == UserMode::pitching && batting.phase == Batting::Phase::result && caught) _rig.received();
}

bool PitcherRole::gets_ball_back() const { return _match.mode == UserMode::pitching && _rig.delivery.returned; }

PitchFormEffects PitcherRole::effects() const {
    const bool pitches = _match.mode == UserMode::pitching && _rig.custom_form;
    return pitches ? PitchFormProfile::effects(*_rig.custom_form) : PitchFormEffects{};
}

bool PitcherRole::pitch_begin() {
    if (_rig.phase == Pitching::Phase::ready) _rig.rng.reseed(_match.rng.next());
    if (!_rig.begin()) return false;
    _match.stage.batting.await_pitch({.kind = _rig.delivery.kind, .target = _rig.delivery.aim});
    return true;
}

void PitcherRole::pitch_release() { _rig.release_button(); }

// Nobody has pitched.
void PitcherRole::clear_input() {
    if (!_rig.active || _rig.phase != Pitching::Phase::windup) return;
    _rig.cancel();
    _match.stage.batting.ready();
    if (_match.phase != MatchPhase::pitch) return;
    _match.rules.take_back_pitch();
    _match.enter(MatchPhase::ready);
}

void PitcherRole::stop() {
    clear_input();
    _rig.stop();
    _match.stage.walker.visible = false;
    _rig.poses_catcher = true;
    Batting& batting = _match.stage.batting;
    batting.catcher->sign_count = 0;
    if (batting.catcher_is == Batting::Catcher::lent) batting.catcher_is = Batting::Catcher::own;
}

// --- off it, and back

bool PitcherRole::can_walk() const {
    using enum MatchPhase;
    if (_match.phase == pitch) return _rig.released();
    return _match.phase == ready || _match.phase == live || _match.phase == between;
}

void PitcherRole::move(const Vec2& stick) {
    if (glm::length(stick) <= STEERED || _strolled > STROLLS) return;
    leave_rubber();
    _match.fielder->move(stick);
}

void PitcherRole::leave_rubber() {
    if (_match.mode != UserMode::pitching) return;
    _idle_since = _match.age;
    _sway = _rig.head_sway();
    _match.take_role(UserMode::fielding, true);
}

// His head still rocks from the delivery: that goes, and where he looks stays.
void PitcherRole::_level_view(double dt) {
    Player& body = _match.stage.walker;
    const Vec3 back = _sway * float(ease_fraction(LEVELS, dt));
    body.set_pitch(body.pitch() - back.x);
    body.set_basis(turn_y(body.yaw() - back.y));
    _sway -= back;
}

void PitcherRole::return_to_rubber(double dt) {
    returning = false;
    if (_match.phase != MatchPhase::ready) _strolled = 0;
    if (_match.mode != UserMode::fielding || !_match.is_user_defender(slots::PITCHER)) return;
    if (_match.phase == MatchPhase::ready && (_strolled += dt) > STROLLS) {
        _match.say("수비 위치로", 1.0);
        return _match.take_role(UserMode::pitching);
    }
    _level_view(dt);
    Player& body = _match.stage.walker;
    body.guide(Vec2(0.0f));
    const bool waits = _match.phase == MatchPhase::ready || _match.phase == MatchPhase::between;
    const bool steered = glm::length(body.own_input()) > STEERED, busy = body.throwing() || body.is_diving();
    if (!waits || steered || busy) _idle_since = _match.age;
    const Vec3 way = Vec3(RUBBER) - body.world_position();
    const double left = std::hypot(way.x, way.z);
    if (_match.phase == MatchPhase::ready && left <= ON_RUBBER && !steered && !busy && body.ground_speed() <= STANDS) {
        return _match.take_role(UserMode::pitching, true);
    }
    if (_match.age - _idle_since < LEFT_ALONE) return;
    returning = true;
    if (left <= THERE) return;
    const Vec3 ahead = normalized_or({way.x, 0, way.z}, Vec3(0.0f)) * body.transform().basis;
    body.guide(Vec2(ahead.x, ahead.z) * float(std::min(WALK, WALK_NEAR * left)));
}

// --- view

Camera* PitcherRole::camera() const { return _match.stage.walker.camera(); }
void PitcherRole::look(const Vec2& delta) { _rig.look(delta); }

void PitcherRole::set_view(const Vec3& rotation) {
    _rig.look_yaw = wrap_angle(rotation.y - _match.stage.walker.yaw());
    _rig.look_pitch = clamp(double(rotation.x), glm::radians(-60.0), glm::radians(65.0));
}
