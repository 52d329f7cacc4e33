/*
 * Moves a runner along a path of world points and poses his body to match. Outside a slide,
 * frame_step advances the run and lets the locomotion animate the legs from its speed; once a
 * slide has begun, the slide takes over both place and pose until the next reset. The two share
 * clock, speed, travelled and reached_bag, with travelled measured along the path and turned into
 * a place by point_at. Entering the tree has to succeed first, for that makes the slide motion and
 * sets up the locomotion.
 */
#include "scripts/characters/batter_runner.h"

#include <algorithm>

#include "scripts/players/shirt_number.h"

using namespace engine;

namespace {

constexpr double BRAKE = 6.5;           // m/s^2
constexpr double REACTION = 0.22;       // s before the first step
constexpr double JOG = 2.0;             // m/s after the run
constexpr double OVERRUN = 4.5;         // m of lane behind the bag
constexpr double SLIDE_FROM = 4.4;      // m before the bag
constexpr double TURN_RATE = 10;        // rad/s
constexpr double GROUND_TIME = 1.0;     // s lying on the bag

Vec2 ground(const Vec3& v) { return {v.x, v.z}; }

}  // namespace

BatterRunner::BatterRunner() : ComputerBody("BatterRunner") {
    set_frame_priority(52);
    set_frame_steps(true);
}

void BatterRunner::on_enter_tree() {
    if (!_take_model(PI)) return;
    shirt_number::wear(model, shirt_number::of(false, 4));
    for (MeshInstance* mesh : model->all<MeshInstance>()) {
        if (mesh->name.starts_with("Glove")) mesh->visible = false;
        if (mesh->name == "Hand_Left") mesh->visible = true;
    }
    animation->stop();
    animation->set_active(false);
    loco.setup(*skeleton, *animation);
    slide_motion = std::make_unique<ActionMotion>(*skeleton);
    reset();
}

// The default path bows out a little at the start: its second point lies 1.4 m along the line plus
// a small offset. With the default bag the legs are about 1.53 and 26.32 m, so bag_distance is
// about 27.85 m and path_length 4.5 m more. slide_enabled and the top speed stay as they were.
void BatterRunner::reset() {
    running = threatened = sliding = reached_bag = false;
    slide_age = slide_stop = clock = speed = travelled = 0;
    touched_bone = -1;
    bag_time = std::numeric_limits<double>::infinity();
    stop_mode = Stop::none;
    const Vec3 line = normalized_or(first_base - START, {0, 0, -1});
    path = {START, START + line * 1.4f + Vec3(0.25f, 0, 0.1f), first_base, first_base + line * float(OVERRUN)};
    bag_distance = glm::distance(path[0], path[1]) + glm::distance(path[1], path[2]);
    path_length = bag_distance + glm::distance(path[2], path[3]);
    set_world_position(START);
    face(first_base);
}

// The reset puts back the default path, so an owner who wants another one has to set it, and both
// its lengths, after this call.
void BatterRunner::go() {
    reset();
    visible = running = true;
}

void BatterRunner::ease_off() {
    if (running && stop_mode == Stop::none) stop_mode = Stop::out;
}

std::array<Vec3, 12> BatterRunner::tag_points() const {
    const BodyPoints at = body_points(*skeleton, bones);
    return {at[PELVIS],    at[CHEST],     at[THIGH_L], at[THIGH_R], at[SHIN_L], at[SHIN_R],
            at[FOREARM_L], at[FOREARM_R], at[HAND_L],  at[HAND_R],  at[FOOT_L], at[FOOT_R]};
}

Vec3 BatterRunner::tag_point(const Vec3& glove) const {
    const std::array<Vec3, 12> points = tag_points();
    return *std::min_element(points.begin(), points.end(), [&](const Vec3& a, const Vec3& b) {
        return glm::distance(a, glove) < glm::distance(b, glove);
    });
}

// Takes the length of each leg off the distance until the rest fits into one: 10 m on the default
// path is 8.47 m into the second leg. The last leg takes whatever is left and clamps it, so a
// distance past the end gives the end point. A leg without length keeps the direction before it.
BatterRunner::Place BatterRunner::point_at(double distance) const {
    if (path.size() < 2) return {path.empty() ? world_position() : path[0], {0, 0, -1}};
    Vec3 direction(0, 0, -1);
    for (size_t i = 0; i + 1 < path.size(); ++i) {
        const Vec3 way = path[i + 1] - path[i];
        const double length = glm::length(way);
        direction = normalized_or(way, direction);
        if (distance <= length || i + 2 == path.size()) {
            return {path[i] + way * float(clamp(distance / std::max(length, 0.001), 0.0, 1.0)), direction};
        }
        distance -= length;
    }
    return {path.back(), direction};
}

void BatterRunner::face(const Vec3& world_point, double dt) {
    const Vec3 way = world_point - world_position();
    // A point almost underfoot gives no dependable direction, so he keeps the yaw he has.
    if (glm::length(ground(way)) < 0.3f) return;
    const double wanted = yaw_of(way.x, way.z), now = rotation().y;
    set_rotation({0, dt > 0 ? move_toward_angle(now, wanted, TURN_RATE * dt) : wanted, 0});
}

std::array<int, 4> BatterRunner::_contact_bones() const {
    return {bones.arm.left.end, bones.arm.right.end, bones.leg.left.end, bones.leg.right.end};
}

void BatterRunner::begin_slide() {
    sliding = true;
    slide_age = 0;
    slide_start_speed = speed;
    slide_pose = skeleton->poses();
    const std::array<int, 4> touching = _contact_bones();
    // The first sweep in _touch_bag needs a place to start from.
    for (size_t i = 0; i < touching.size(); ++i) previous_contact[i] = skeleton->world_pose(touching[i]).origin;
}

void BatterRunner::frame_step(double dt) {
    if (!skeleton) return;
    // With 4.4 m left he goes down, on the default path at about 23.45 m. A runner who is out and
    // easing off does not slide.
    if (!sliding && slide_enabled && threatened && running && !reached_bag && stop_mode != Stop::out &&
        bag_distance - travelled <= SLIDE_FROM) {
        begin_slide();
    }
    if (sliding) {
        _slide(dt);
        return;
    }
    if (running) _run(dt);
    loco.update(dt, {0, 0, -speed}, !running && stop_mode == Stop::none, 0);
    model->set_rotation({0, PI + loco.body_yaw, 0});
}

void BatterRunner::_run(double dt) {
    clock += dt;
    // After the reaction time, 7.7 m/s at 5.6 m/s^2 takes 1.375 s to reach.
    double wanted = clock < REACTION ? 0 : top_speed;
    // Past the bag he runs on for 1 m before he brakes to a jog; the last half metre of the path
    // is for stopping.
    if (stop_mode == Stop::out || travelled > bag_distance + 1) wanted = path_length - travelled > 0.5 ? JOG : 0;
    speed = move_toward(speed, wanted, (wanted > speed ? accel : BRAKE) * dt);
    travelled = std::min(travelled + speed * dt, path_length);
    const Place place = point_at(travelled);
    set_world_position(place.point);
    face(place.point + place.direction, dt);
    if (!reached_bag && travelled >= bag_distance) {
        reached_bag = true;
        bag_time = clock;
        if (slide_enabled) speed = 0;
    }
    // Without the wait of 1 s, the standstill during the reaction time would end the run before it
    // began.
    if ((reached_bag && slide_enabled) || (speed <= 0.01 && clock > 1)) {
        running = false;
        speed = 0;
        stop_mode = Stop::done;
    }
}

void BatterRunner::pose_slide(double recovery) {
    skeleton->reset_poses();
    // The motion starts 0.18 s in, runs 1.75 times as fast, and holds at 1.6 s from a slide_age of
    // about 0.81 s on.
    slide_motion->apply("RunnerSlide", std::min(0.18 + 1.75 * slide_age, 1.6), 1, false);
    const double taken = smoothstep(0, 0.14, slide_age);
    if (taken < 1) {
        skeleton->edit_poses([&](std::vector<BonePose>& poses) { blend_from(slide_pose, poses, taken); });
    }
    if (recovery > 0) {
        slide_motion->apply("RunnerStand", std::min(recovery, 3.9666667), smoothstep(0, 0.28, recovery), false);
    }
}

void BatterRunner::_slide(double dt) {
    clock += dt;
    slide_age += dt;
    if (!reached_bag) {
        // From 7.7 m/s this loses all speed in 1.54 s and carries 5.9 m, more than the 4.4 m at
        // which a slide begins.
        speed = std::max(0.0, slide_start_speed - 5 * slide_age);
        travelled = std::min(bag_distance, travelled + speed * dt);
        set_world_position(point_at(travelled).point);
    }
    // After a touch at 0.5 s the getting up starts at a slide_age of 1.5 s. Place and pose both
    // come before _touch_bag, which reads the bones in the world.
    pose_slide(reached_bag ? slide_age - slide_stop - GROUND_TIME : -1);
    _touch_bag();
    if (touched_bone >= 0) {  // the bone that touched stays on the bag
        const Vec3 off = first_base - skeleton->world_pose(touched_bone).origin;
        set_world_position(world_position() + Vec3(off.x, 0, off.z));
        running = false;
        stop_mode = Stop::done;
    } else if (slide_age > 1.6 && travelled >= bag_distance) {
        speed = 0;
    }
}

// Tests the whole way of each hand and foot since the last step, not just where it is now. One
// that goes from 0.3 m before the bag to 0.3 m behind it is outside at both ends, yet its nearest
// point, halfway, lies on the bag. The first to touch counts, hands before feet.
void BatterRunner::_touch_bag() {
    const std::array<int, 4> touching = _contact_bones();
    for (size_t i = 0; i < touching.size(); ++i) {
        const Vec3 now = skeleton->world_pose(touching[i]).origin, before = previous_contact[i];
        // Kept up even when no test follows, so that a later sweep covers one step and not the
        // time since the slide began.
        previous_contact[i] = now;
        if (reached_bag || slide_age <= 0.15) continue;
        const Vec3 way = now - before;
        const float length2 = glm::dot(way, way);
        const float nearest = length2 > 0 ? clamp(glm::dot(first_base - before, way) / length2, 0.0f, 1.0f) : 0.0f;
        const Vec3 point = before + way * nearest;
        if (point.y >= 0.25f || glm::distance(ground(point), ground(first_base)) > 0.24f) continue;
        reached_bag = true;
        bag_time = clock;
        touched_bone = touching[i];
        slide_stop = slide_age;
        speed = 0;
    }
}
