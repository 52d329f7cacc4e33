// What the user can do about a ball, and what helps him: dives, bare hand, the stretch from a bag, marks and timing.
#include <algorithm>

#include "scripts/ball/bags.h"
#include "scripts/ball/ball_locator.h"
#include "scripts/ball/landing.h"
#include "scripts/characters/motion_facts.h"
#include "scripts/characters/player.h"
#include "scripts/defence/match_field.h"
#include "scripts/fielding/fielding_receive.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/fielder_role.h"
#include "scripts/match/match_controls.h"
#include "scripts/platform/control_preferences.h"

using namespace engine;

namespace {

constexpr double LOW_BALL = 0.38;  // m: lower ones are taken at a dive's low reach
constexpr double LEAST_FLY = 1;    // s that a ball must still fly for its landing to be marked
constexpr std::array DIVES = {CatchKind::dive_glove, CatchKind::dive_backhand, CatchKind::dive_forward};
constexpr std::array SLIDE = {CatchKind::slide};

float flat_distance(const Vec3& a, const Vec3& b) { return std::hypot(a.x - b.x, a.z - b.z); }
Vec2 flat(const Vec3& v) { return {v.x, v.z}; }
Vec2 direction(const Vec2& v) { return glm::length(v) > 0.0001f ? glm::normalize(v) : Vec2(0.0f); }
// About the vertical, from one direction into another.
double turn_between(const Vec2& from, const Vec2& to) {
    return wrap_angle(std::atan2(from.y, from.x) - std::atan2(to.y, to.x));
}

}  // namespace

// --- catching

void FielderRole::catch_press(CatchKind kind) {
    if (_match.mode != UserMode::fielding || _match.frozen) return;
    const bool asked = _match.controls->ball_request_pending();
    const bool low = kind == CatchKind::low || kind == CatchKind::slide;
    if (asked && low) kind = CatchKind::plain;
    if (kind == CatchKind::jump) _body.clear_ball_prediction();
    catch_timing.press();
    _body.hold_catch(kind, asked);
}

void FielderRole::catch_release() { _body.release_catch(); }

bool FielderRole::can_barehand() const {
    if (!_plays() || _has_ball() || _match.field->play.throwing) return false;
    if (_body.catching().bare) return true;
    const Baseball& ball = *_match.active_ball;
    const Vec3 at = ball.world_position();
    return ball.live && _match.play.ground_touched && glm::length(ball.velocity()) <= 8 && at.y < 0.6f &&
           glm::distance(at, position()) < 6 && !_body.is_diving() && !_body.throwing();
}

void FielderRole::barehand_begin() {
    if (can_barehand()) _body.begin_barehand();
}

bool FielderRole::wall_jump_available() const { return _plays() && !_has_ball() && _body.near_outfield_wall(); }

int FielderRole::nearest_toss_base() const {
    if (!_plays() || !_has_ball() || _body.holds_barehanded() || _body.dive_busy()) return 0;
    int nearest = 0;
    float best = 9;
    for (int base = 1; base <= HOME; ++base) {
        const float distance = glm::distance(pocket(), Vec3(BAGS[size_t(base)]) + Vec3(0, 1.3f, 0));
        if (distance < 1.6f || distance >= best || _match.field->throws.receiver_for(base) < 0) continue;
        nearest = base;
        best = distance;
    }
    return nearest;
}

// --- diving

FielderRole::DivePlan FielderRole::dive_plan(const Vec2& stick, std::span<const CatchKind> kinds) const {
    const Vec2 wish = direction(stick);
    DivePlan best;
    double least = 1.6;
    if (_chases()) {
        const BallState& ball = _match.active_ball->state;
        const std::vector<DVec3> path = ball_physics::simulate(ball.p, ball.v, 1.3);
        const Vec3 run = Vec3(_body.velocity.x, 0, _body.velocity.z) * _body.transform().basis;
        for (const CatchKind kind : kinds) {
            const MotionFacts& facts = motion_facts(kind);
            for (size_t i = 6; i < path.size(); ++i) {
                const Vec3 at = _body.to_local(Vec3(path[i]));
                const bool low = at.y < LOW_BALL && facts.reach_low;
                const Vec3 reach = low ? *facts.reach_low : facts.reach.value_or(Vec3(0, 0.6f, 0));
                const double contact = low ? LOW_DIVE_LEAD : catch_facts(kind).lead, time = double(i) / 60;
                // He runs on into the dive.
                const Vec2 off = flat(at) - flat(run) * float(dive_carry(contact));
                const double turn = turn_between(flat(reach), off);
                const double beyond = glm::length(off) - glm::length(flat(reach));
                if (std::abs(turn) > 0.6 || beyond > 0.75 || beyond < -1.4 || at.y > 1.5f) continue;
                if (glm::length(stick) > 0.4f && glm::dot(direction(off), wish) < 0.2f) continue;
                const double error = 2.2 * std::abs(time - contact) + 0.8 * std::abs(beyond) +
                                     0.6 * std::abs(at.y - reach.y) + 0.5 * std::abs(turn);
                if (error >= least) continue;
                least = error;
                best = {kind, turn, Vec3(path[i])};
            }
        }
    }
    if (best.point) return best;

    // No ball to be had: where the stick says.
    const bool aimed = glm::length(stick) > 0.1f;
    const Vec2 way = aimed ? wish : Vec2(0, -1);
    best.kind = kinds.size() > 1 ? dive_towards(way) : kinds.front();
    const Vec2 reach = flat(motion_facts(best.kind).reach.value_or(Vec3(0, 0, -1)));
    best.turn = clamp(turn_between(reach, way), aimed ? -1.8 : -0.6, aimed ? 1.8 : 0.6);
    return best;
}

void FielderRole::_start_dive(const Vec2& stick, std::span<const CatchKind> kinds) {
    if (!_plays() || _has_ball()) return;
    const DivePlan plan = dive_plan(stick, kinds);
    _body.clear_ball_prediction();  // he dives for what was planned, or for nothing
    if (_body.start_dive(plan.kind, plan.turn) && plan.point) _body.set_dive_target(*plan.point);
}

void FielderRole::dive(const Vec2& stick) { _start_dive(stick, DIVES); }
void FielderRole::slide_catch(const Vec2& stick) { _start_dive(stick, SLIDE); }

// --- what helps him in every step

void FielderRole::_stretch_to_base() {
    if (!_plays() || !_body.catching() || _body.is_diving()) return _body.clear_base_stretch();
    int nearest = 0;
    float best = 0.8f;
    for (int base = 1; base <= HOME; ++base) {
        const float distance = flat_distance(position(), Vec3(BAGS[size_t(base)]));
        if (distance >= best) continue;
        nearest = base;
        best = distance;
    }
    if (nearest == 0) return _body.clear_base_stretch();
    const Transform eye = _body.camera()->world_transform();
    Vec3 receive = eye.origin - eye.basis[2] * 3.0f;
    if (!_has_ball()) {
        const Baseball& ball = *_match.active_ball;
        receive = ball.world_position();
        if (ball.live) {
            const std::vector<DVec3> path = ball_physics::simulate(ball.state.p, ball.state.v, 1.2);
            receive = Vec3(*std::ranges::min_element(path, {}, [this](const DVec3& point) {
                return flat_distance(Vec3(point), position());
            }));
        }
    }
    _body.set_base_stretch(Vec3(BAGS[size_t(nearest)]), receive);
}

void FielderRole::_reach_for_ball() {
    const Baseball& ball = *_match.active_ball;
    const bool chases = _chases();
    _body.set_receive_hint(chases ? fielding_receive::approach_hint(_body, &ball) : std::nullopt);
    _body.lead_glove(chases ? fielding_receive::target(_body, ball) : std::nullopt);
    if (chases) _body.set_ball_flight(ball.world_position(), Vec3(ball.velocity()), ball_physics::GRAVITY, 0);
    else _body.clear_ball_prediction();
}

// Where a fly will come down; decided once a play, and only for those who still learn.
void FielderRole::_show_landing() {
    Baseball& ball = *_match.active_ball;
    if (!_chases() || _match.difficulty > 1 || !_match.batted() || _match.play.ground_touched)
        return ball.hide_marker();
    if (_marked_play == _match.rules.play_serial) return;
    _marked_play = _match.rules.play_serial;
    const auto landing = first_landing(ball.state);
    if (landing && landing->time >= LEAST_FLY) ball.show_marker(Vec3(landing->at));
}

void FielderRole::_time_catch(double dt) {
    const Baseball& ball = *_match.active_ball;
    const bool loose = _match.field->play.possession < 0;
    catch_timing.advance(dt, DVec3(ball.world_position()), ball.velocity(), DVec3(pocket()),
                         _chases() && loose && _match.stage.preferences.values.catch_ring);
    auto* locator = _match.active_ball->find_first<BallLocator>();
    if (locator && catch_timing.showing) locator->give_way();  // two rings would hide it
    if (!_body.throwing() && !(_plays() && _has_ball())) quick_throw = false;
}

// Once a play, when a ball that he could have had is past him.
void FielderRole::_tell_miss() {
    constexpr double HIS = 2.2, PAST = 2;  // m from the glove: near enough to blame him; farther than it came
    const FieldPlay& play = _match.field->play;
    if (!_chases() || play.possession >= 0 || play.throwing) return void(_missed = {});
    const Vec3 off = _match.active_ball->world_position() - pocket();
    _missed.watch(off, _body.catching().held);
    if (_missed.closest > HIS || glm::length(off) < _missed.closest + PAST) return;
    if (std::exchange(_told_play, _match.rules.play_serial) != _match.rules.play_serial)
        _match.say(_missed.reason(), 1.8);
}

double FielderRole::focus_scale(double dt) {
    const bool live = fields(), allowed = live && _match.stage.preferences.values.fielding_focus;
    const FieldPlay& defence = _match.field->play;
    const Baseball& ball = *_match.active_ball;
    const bool reaches = _body.catching().held || _body.catching();
    const bool candidate =
        allowed && !_match.coop && defence.possession < 0 && !defence.throwing && reaches && !ball.state.out_of_play &&
        _focus.difficult_approach(DVec3(ball.world_position()), ball.velocity(), DVec3(pocket()));
    return _focus.advance(dt, live, allowed, _match.coop != nullptr, candidate);
}
