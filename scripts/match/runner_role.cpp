#include "scripts/match/runner_role.h"

#include <algorithm>
#include <utility>

#include "scripts/ball/bags.h"
#include "scripts/ball/flat.h"
#include "scripts/match/base_awards.h"
#include "scripts/match/bench.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/elbow_room.h"
#include "scripts/match/match_controls.h"
#include "scripts/practice/batting.h"

using namespace engine;

namespace {

constexpr double PUSHED = 0.05;                      // of the stick
constexpr double STANDS = 0.35;                      // m/s
constexpr double GETS_ON = 1;                        // m/s: slower creeps along a wall who pushes against it
constexpr double STARTS = 0.5;                       // s from the stick to his first step; later a wall is in his way
constexpr float ON_THE_BAG = 0.12f;                  // m from its middle
constexpr double AT_HOME = 0.9;                      // s
constexpr double STANDS_ABOUT = 5, STROLLS = 40;     // s
constexpr float EASY = 0.45f;                        // of the stick: back to the bag between the plays
constexpr double STOPPED = 2;                        // s on his way
constexpr double ON_FIRST = 0.44, ELSEWHERE = 0.335; // s of the windup until he can leave his bag,
constexpr double IF_FAST = 2.4;                      // and so much later were he twice as fast as others

// Until the pitcher is bound to pitch nobody leaves his bag; and a fast man is watched longer.
bool held(const DemoMatch& match, const FpRunner& runner) {
    const double faster = std::max(0.0, runner.top_speed / FpRunner::BASE_MOVE_SPEED - 1);
    const double until = (runner.active_base == 1 ? ON_FIRST : ELSEWHERE) + IF_FAST * faster;
    return runner.active_base >= 1 && match.stage.batting.clock < until;
}

}  // namespace

RunnerRole::RunnerRole(DemoMatch& match) : _match(match), _body(*match.runners->runner) {
    _body.set_frame_steps(false);  // the match steps him, and his eye
    _body.base_touched.connect(*this, [this](int base) { _touched(base); });
    _body.base_left.connect(*this, [this](int base) { _left(base); });
}

// --- on the bases

void RunnerRole::run() {
    const int id = _match.plate.batter;
    _leave_box();
    _match.runners->remove(id);
    _match.runners->human_runner_id = id;
    _match.runners->physical_bases[id] = 0;
    _match.take_role(UserMode::running);
}

void RunnerRole::_leave_box() {
    Batting& rig = _match.stage.batting;
    const Transform eye = rig.camera->world_transform();
    _body.start(rig.body->world_position(), rig.look_yaw, _match.runners->stats);
    _body.set_physics_steps(false);
    _body.inherit_view(eye, rig.camera->fov);
    rig.body->visible = false;
}

void RunnerRole::swing_out() {
    _hit_at = _match.age;
    _follow_swing();
    _body.inherit_view(_body.camera->world_transform(), _body.camera->fov);  // his head is the batter's again
}

void RunnerRole::_follow_swing() {
    if (!_hit_at) return;
    const double into_run = _body.sliding ? 1 : BatterActor::into_run(_match.age - *_hit_at);
    if (into_run >= 1) _hit_at.reset();
    _body.follow_swing(*_match.stage.batting.body, into_run);
}

void RunnerRole::advance(double dt) {
    _body.local_keys = can_walk();
    if (!_is_contested()) _body.slide_hold = false;  // nothing keeps him down: the others wait for him
    if (!can_walk() || _is_led()) _go_on(dt);
    _body.advance(dt);
    _follow_swing();
    const bool on_his_feet = !_body.sliding || returning_to_dugout || !can_walk();
    if (on_his_feet || _body.home_sliding) {  // feet first, a slide ends on the bag, whoever stands there
        const Vec3 at = _body.world_position(), eye = _body.camera->world_position();
        _body.move_until_hit(elbow_room(*_match.field, on_his_feet ? at : eye, eye, _body.velocity, dt));
    }
    _body.update_camera(dt);
    if (returning_to_dugout) _walk_on(dt);
    else if (_home_at) _enjoy();
    else if (_is_contested()) _report();
}

void RunnerRole::_touched(int base) {
    const int id = _match.runners->human_runner_id;
    if (id < 0) return;
    if (_match.phase == MatchPhase::award) return _match.awards->touch(id, base);
    if (!_is_contested()) return;
    _match.facts.report({.kind = FieldFact::Kind::touch,
                         .time = _match.instant(_body.base_event_fraction),
                         .runner = id,
                         .base = base,
                         .is_protected = _body.first_base_overrun_protected});
}

void RunnerRole::_left(int) {
    const int id = _match.runners->human_runner_id;
    if (id < 0 || !_is_contested()) return;
    _match.facts.report(
        {.kind = FieldFact::Kind::leave, .time = _match.instant(_body.base_event_fraction), .runner = id});
}

void RunnerRole::come_home() { _home_at = _match.age; }

void RunnerRole::_enjoy() {
    const RunnerRecord* man = _match.rules.runner(_match.runners->human_runner_id);
    if (man && !man->scored) _home_at.reset();           // the ball was foul
    else if (_match.age - *_home_at >= AT_HOME) _match.take_role(UserMode::bench);
}

// What his feet do not say by themselves.
void RunnerRole::_report() {
    const RunnerRecord* man = _match.rules.runner(_match.runners->human_runner_id);
    if (!man || !man->running()) return;
    _match.facts.report({.kind = FieldFact::Kind::protection, .time = _match.age, .runner = man->id,
                         .is_protected = _body.first_base_overrun_protected});
    if (!man->on_base || _body.active_base >= 0 || _match.facts.leaving(man->id)) return;
    _match.facts.report({.kind = FieldFact::Kind::leave, .time = _match.age, .runner = man->id});
}

bool RunnerRole::_is_contested() const {
    return _match.phase == MatchPhase::pitch || _match.phase == MatchPhase::live;
}

// Everybody waits for him, and he does nothing, or strolls about without end.
bool RunnerRole::_is_led() const {
    const bool awaited = _match.phase == MatchPhase::award || returning_to_dugout;
    const double since = returning_to_dugout ? _walked : _match.phase_age;
    const bool idle = since > STANDS_ABOUT && _match.age - _pushed_at > STANDS_ABOUT;
    return awaited && !_home_at && (idle || since > STROLLS);
}

// His bag: he may have run a few steps past it when the play ended.
Vec3 RunnerRole::_goal() const {
    if (returning_to_dugout) return dugout_navigation_target();
    const int id = _match.runners->human_runner_id;
    const RunnerRecord* man = _match.rules.runner(id);
    const auto route = _match.awards->routes.find(id);
    const bool sent = _match.phase == MatchPhase::award && route != _match.awards->routes.end();
    const int base = sent ? route->second.front() : man && man->running() ? man->base : 0;
    return base > 0 ? Vec3(BAGS[size_t(base)]) : _body.world_position();
}

void RunnerRole::_go_on(double dt) {
    const Vec3 goal = _goal(), way = flat(goal - _body.world_position());
    const float distance = glm::length(way);
    const bool stands = distance > 1 && _body.speed < STANDS && !_body.sliding;  // who lies is getting up
    _stopped = stands ? _stopped + dt : 0;
    if (_stopped > STOPPED) return _body.set_world_position(goal);  // out of a dugout's corner no way leads straight
    const Vec3 wish = distance > ON_THE_BAG ? way / distance * std::min(EASY, 0.25f * distance) : Vec3(0.0f);
    const Vec3 stick = turn_y(-_body.look_yaw) * wish;
    _body.set_move({stick.x, stick.z});
}

bool RunnerRole::on_his_bag() const {
    const int id = _match.runners->human_runner_id;
    const RunnerRecord* man = _match.rules.runner(id);
    return !man || !man->running() || _match.runners->on_bag(id, man->base);
}

bool RunnerRole::in_motion() const {
    const bool pushes = glm::length(_body.move_input) > PUSHED, starts = pushes && _match.age - _pushed_at < STARTS;
    return !_home_at && (starts || _body.speed > (pushes ? GETS_ON : STANDS));
}

BatFlip::Runner RunnerRole::carrier() const {
    BatFlip::Runner carrier{.skeleton = _body.skeleton, .position = _body.world_position(), .velocity = _body.velocity,
                            .yaw = _body.body_yaw, .active = _body.active, .sliding = _body.sliding};
    if (_hit_at) {
        const BatterActor& batter = *_match.stage.batting.body;
        carrier.grip = batter.skeleton->global_pose(batter.bones.arm.right.end).inverse() * batter.bat_local *
                       Transform(BatFlip::MIDDLE);
    }
    return carrier;
}

void RunnerRole::slide_press() {
    _body.slide_hold = true;
    _body.start_slide();
}

// --- out

void RunnerRole::walk_back() {
    if (returning_to_dugout || (_match.mode != UserMode::running && _match.mode != UserMode::batting)) return;
    if (!_body.active) _leave_box();
    _begin_walk();
}

void RunnerRole::walk_back_from(const Vec3& place, const Vec3& view) {
    if (!is_finite(place) || !is_finite(view)) return;
    _body.start(place, view.y, _match.runners->stats);
    _body.set_physics_steps(false);
    set_view(view);
    _begin_walk();
}

void RunnerRole::_begin_walk() {
    returning_to_dugout = true;
    _walked = 0;
    _match.runners->human_runner_id = -1;
    _match.take_role(UserMode::dugout);
    _match.controls->clear(true);
    _match.bench->entry_guide->visible = true;
    _match.say("덕아웃으로!", 999);
}

void RunnerRole::_walk_on(double dt) {
    _walked += dt;
    const bool there = _match.bench->in_entry(_body.world_position());
    const bool cut = _match.bench->auto_skip && _walked >= DUGOUT_CUT_AFTER;
    if (!there && !cut) return;
    if (there) _match.bench->keep_view(*_body.camera);
    _match.take_role(UserMode::bench, there);
    _match.say("덕아웃", there ? 1.2 : 1.0);
}

double RunnerRole::dugout_distance() const {
    if (!returning_to_dugout) return 0;
    const Vec3 way = _match.bench->world_position() - _body.world_position();
    return glm::length(Vec2(way.x, way.z));
}

Vec3 RunnerRole::dugout_navigation_target() const { return _match.bench->entry_for(_body.world_position()); }

// --- the body

void RunnerRole::move(const Vec2& stick) {
    const bool pushes = glm::length(stick) > PUSHED, anew = !std::exchange(_pushes, pushes) && pushes;
    if (anew || (pushes && !_is_led() && _body.speed > GETS_ON)) _pushed_at = _match.age;  // not against a wall
    if (can_walk() && !_is_led()) _body.set_move(stick);
}

bool RunnerRole::can_walk() const {
    if (_match.mode == UserMode::dugout) return returning_to_dugout;
    if (_match.phase == MatchPhase::pitch && held(_match, _body)) return false;
    return _is_contested() || _match.phase == MatchPhase::award;
}

void RunnerRole::set_view(const Vec3& rotation) {
    _body.look_yaw = wrap_angle(rotation.y);
    _body.look_pitch = clamp(double(rotation.x), glm::radians(-60.0), glm::radians(65.0));
    _body.update_camera(0);
}

void RunnerRole::clear_input() {
    _body.release_input();
    _body.slide_hold = false;
    _body.home_hands.held = false;
}

void RunnerRole::stop() {
    returning_to_dugout = false;
    _home_at.reset();
    _hit_at.reset();
    _match.bench->entry_guide->visible = false;
    _match.runners->human_runner_id = -1;
    _body.stop();
}
