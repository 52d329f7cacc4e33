#include "scripts/practice/batting_defense.h"

#include "scripts/ball/bags.h"
#include "scripts/ball/batting_physics.h"
#include "scripts/ball/field_boundary.h"
#include "scripts/ball/flat.h"
#include "scripts/characters/motion_facts.h"
#include "scripts/fielding/practice_uniform.h"
#include "scripts/platform/sfx.h"
#include "scripts/players/zentrofal_equipment.h"

using namespace engine;

namespace {

constexpr std::array<Vec3, 5> HOMES{{{-15, 0, -26}, {15, 0, -26}, {-31, 0, -62}, {0, 0, -74}, {31, 0, -62}}};
constexpr double TOP_SPEED = 6.7, ACCELERATION = 7.8, TURN_RATE = 9;  // m/s, m/s², rad/s
constexpr double ARRIVED = 0.4, REACH = 0.6, CATCHABLE = 2.0;         // m; the last: height
constexpr double LOOK = 1 / 30.0;                                     // s between two looks ahead
constexpr int LOOKS = 210;                                            // a high fly comes down within them
constexpr double EARLY = 0.1, REPLANS = 6;                            // s to spare; a second
constexpr float RECEIVES = 2.1f;                                      // m from the ball
constexpr double CAUGHT = 0.24;                                       // m between its path and the pocket
constexpr double GATHER = 0.65, THROW_BEGINS = 0.12, THROW_SPEED = 25;  // s, s, m/s
constexpr double RUNNER_SPEED = 7.3;                                  // m/s

}  // namespace

BattingDefense::BattingDefense(Baseball& ball) : Node3D("BattingDefense"), _ball(ball) {}

void BattingDefense::on_enter_tree() {
    if (runner) return;
    _pop = &make<SoundPlayer3D>("GlovePop");
    _pop->unit_size = 12;
    _pop->sound = sfx::glove_pop();
    const auto hire = [this](const Vec3& home) {
        FirstBaseman& body = add(std::make_unique<FirstBaseman>());
        body.set_frame_steps(false);
        body.animation->set_manual(true);
        body.set_position(home);
        return &body;
    };
    for (size_t i = 0; i < HOMES.size(); ++i) {
        FirstBaseman& body = *(_fielders[i].body = hire(HOMES[i]));
        zentrofal_equipment::set_glove(body.model, "SS");
        for (VisualNode* mesh : body.model->all<VisualNode>()) mesh->shadows = ShadowMode::off;
        _fielders[i].gait.setup(*body.skeleton, *body.animation);
        _fielders[i].gait.idle_time = 0.83 * double(i);
    }
    _first = hire(Vec3(BAGS[1]));
    runner = &add(std::make_unique<BatterRunner>());
    if (runner->model) practice_uniform::wear_as_runner(*runner->model);
    runner->set_frame_steps(false);
    runner->first_base = Vec3(BAGS[1]);
    runner->top_speed = RUNNER_SPEED;
    reset();
}

void BattingDefense::reset() {
    _play = {};
    for (size_t i = 0; i < HOMES.size(); ++i) {
        Fielder& fielder = _fielders[i];
        fielder.speed = 0;
        fielder.acted = false;
        fielder.body->reset();
        fielder.body->animation->set_active(false);
        fielder.body->set_world_position(HOMES[i]);
        fielder.body->face(Vec3(0.0f));
        fielder.gait.transition.clear();
        fielder.gait.stand_still();
        _walk(fielder, 0);
    }
    _first->reset();
    _first->face(Vec3(0.0f));
    runner->reset();
    runner->visible = false;
}

void BattingDefense::start() {
    _play = {};
    _play.active = true;
    runner->go();
    _plan();
}

// The first who gets to a place of its path with time to spare; else who comes least late.
void BattingDefense::_plan() {
    BallState ahead = _ball.state;
    double best = INFINITY;
    for (int look = 1; look <= LOOKS; ++look) {
        ball_physics::step(ahead, LOOK);
        if (ahead.p.y > CATCHABLE) continue;
        for (int i = 0; i < int(_fielders.size()); ++i) {
            const double way = flat_distance(_fielders[size_t(i)].body->world_position(), Vec3(ahead.p));
            const double late = std::max(0.0, way - REACH) / TOP_SPEED - look * LOOK;
            if (late >= best) continue;
            best = late;
            _play.chaser = i;
            _play.planned = Vec3(field_boundary::clamp_position({ahead.p.x, 0, ahead.p.z}));
        }
        if (best < -EARLY) return;
    }
}

// --- bodies

void BattingDefense::_walk(Fielder& fielder, double dt) {
    if (std::exchange(fielder.acted, false)) fielder.gait.resume_from_current_pose(0.28);
    fielder.gait.update(dt, {0, 0, float(-fielder.speed)}, fielder.speed < 0.1, 0);
    fielder.body->model->set_rotation({0, float(PI + fielder.gait.body_yaw), 0});
}

void BattingDefense::_run(Fielder& fielder, double dt, bool chases) {
    FirstBaseman& body = *fielder.body;
    const Vec3 at = body.world_position(), way = _play.planned - at;
    const double left = chases ? glm::length(Vec2(way.x, way.z)) : 0;
    fielder.speed = move_toward(fielder.speed, left > ARRIVED ? TOP_SPEED : 0, ACCELERATION * dt);
    const Vec3 ahead = left > 0.01 ? Vec3(way.x, 0, way.z) / float(left) : -body.transform().basis[2];
    const double moved = chases ? std::min(left, fielder.speed * dt) : fielder.speed * dt;
    body.set_world_position(Vec3(field_boundary::move_position(DVec3(at), DVec3(at + ahead * float(moved)))));
    const Vec3 seen = left > 1 ? way : _ball.world_position() - body.world_position();
    if (glm::length(Vec2(seen.x, seen.z)) > 0.5f)
        body.set_rotation({0, float(move_toward_angle(body.rotation().y, yaw_of(seen.x, seen.z), TURN_RATE * dt)), 0});
}

bool BattingDefense::_catch(FirstBaseman& body, const Vec3& ball_before) {
    const Vec3 pocket = body.pocket_world(), ball = _ball.world_position();
    if (glm::distance(Vec3(batting_physics::closest(DVec3(pocket), DVec3(ball_before), DVec3(ball)).p), pocket) >
        CAUGHT)
        return false;
    _pop->set_world_position(pocket);
    _pop->play();
    _ball.hold([&body] { return body.pocket_world(); });
    return true;
}

void BattingDefense::_receive(Fielder& fielder, double dt) {
    FirstBaseman& body = *fielder.body;
    const Vec3 ball = _ball.world_position();
    if (!body.receiving) {
        body.animation->set_active(true);
        body.choose_catch(ball.y < 0.65f ? CatchKind::low : CatchKind::plain);
        body.receive(ball, 0.15);
    }
    body.target = ball;
    body.animation->advance(dt);
    body.frame_step(dt);
    fielder.acted = true;
}

// The arm is at its release when he has gathered himself.
void BattingDefense::_throw_to_first(Fielder& fielder, double dt) {
    FirstBaseman& body = *fielder.body;
    const double before = std::exchange(_play.gather, _play.gather + dt);
    const Vec3 way = _first->world_position() - body.world_position();
    body.set_rotation({0, float(move_toward_angle(body.rotation().y, yaw_of(way.x, way.z), TURN_RATE * dt)), 0});
    if (before < THROW_BEGINS && _play.gather >= THROW_BEGINS) {
        body.receiving = false;
        body.model->set_position(Vec3(0.0f));
        body.pose_transition.begin(*body.skeleton, 0.2);
        body.animation->play("Throw", 0, true);
        body.animation->seek(std::max(0.0, motion_facts("Throw").release.value_or(1.1) - (GATHER - THROW_BEGINS)));
    }
    body.animation->advance(dt);
    if (_play.gather < THROW_BEGINS) body.frame_step(dt);
    else body.pose_transition.apply(*body.skeleton, dt);
    if (_play.gather < GATHER) return;
    const Vec3 hand = body.skeleton->world_pose(body.bones.arm.right.end).origin, target = _first->catch_point();
    const double flight = glm::distance(hand, target) / THROW_SPEED;
    _first->receive(target, flight);
    _ball.launch(DVec3(hand), ball_physics::solve_launch(DVec3(hand), DVec3(target), flight));
    _play.gather = -1;
    _play.throwing = true;
}

// --- one step

BattingDefense::Verdict BattingDefense::advance(double dt, const Vec3& ball_before, bool grounded) {
    const double before = std::exchange(_play.age, _play.age + dt);
    runner->frame_step(dt);
    _first->animation->advance(dt);
    _first->frame_step(dt);
    const bool looks = _play.active && _play.gather < 0 && !_play.throwing;
    if (looks && std::floor(before * REPLANS) != std::floor(_play.age * REPLANS)) _plan();
    for (int i = 0; i < int(_fielders.size()); ++i) {
        Fielder& fielder = _fielders[size_t(i)];
        const bool chases = looks && i == _play.chaser;
        if (_play.gather >= 0 && i == _play.chaser) {
            _throw_to_first(fielder, dt);
            continue;
        }
        _run(fielder, dt, chases);
        if (chases && glm::distance(fielder.body->world_position(), _ball.world_position()) < RECEIVES) {
            _receive(fielder, dt);
            if (!_catch(*fielder.body, ball_before)) continue;
            _play.touched = true;
            _play.gather = 0;
            if (grounded) continue;
            _play.active = false;
            runner->ease_off();
            return {true, "야수가 바운드 전에 포구"};
        }
        if (fielder.body->receiving) fielder.body->reset();
        if (_play.throwing && i == _play.chaser && fielder.body->animation->playing()) {
            fielder.body->animation->advance(dt);  // follows through
            fielder.acted = true;
            continue;
        }
        fielder.body->animation->set_active(false);
        _walk(fielder, dt);
    }
    if (!_play.active) return {};
    if (_play.throwing && _ball.live && _catch(*_first, ball_before)) {
        _play.active = false;
        if (runner->reached_bag) return {false, "주자가 먼저 1루에 도착"};
        runner->ease_off();
        return {true, "1루 포구가 주자보다 빨랐어요"};
    }
    if (!runner->reached_bag || !grounded) return {};
    _play.active = false;
    return {false, "주자가 먼저 1루에 도착"};
}
