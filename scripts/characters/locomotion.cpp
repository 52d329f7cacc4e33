/*
 * Builds the walking, running and standing pose of a body from recorded motions. Setup loads the
 * motions and notes where the feet are in each of their rows. Afterwards update turns velocity
 * into target weights, eases the real weights towards them, moves one shared stride on and writes
 * the mixed pose. The mix goes through sums that _write_pose clears, _add fills and _place_feet
 * reads, so that order must stay. Relaxed shoulders and the transition come last, on top of the
 * finished mix.
 */
#include "scripts/characters/locomotion.h"

#include <algorithm>

#include "scripts/characters/bone_ik.h"
#include "scripts/characters/motion_facts.h"
#include "scripts/characters/natural_posture.h"

using namespace engine;

namespace {

constexpr std::array<const char*, Locomotion::GAITS> NAMES = {"Walk",     "Jog",        "Run",      "Sprint",
                                                              "BackWalk", "BackPedal", "ShuffleL", "ShuffleR"};
constexpr double SPRINT_SPEED = 7.2;  // m/s
constexpr double LEAST_WEIGHT = 0.0001;

}  // namespace

void Locomotion::setup(Skeleton& skeleton, const AnimationPlayer& player) {
    _skeleton = skeleton;
    _bones = PlayerBones(skeleton);
    _turn_sum.resize(size_t(skeleton.bone_count()));
    _move_sum.resize(size_t(skeleton.bone_count()));
    // A clip that is missing or has no length gives an empty Motion, which is tested for before a
    // gait or the stance is used.
    const auto take = [&](const char* name) {
        const auto clip = player.clip(name);
        if (!clip || clip->length <= 0) return Motion();
        return _with_feet(BodyMotion(MotionFrames::of(clip), skeleton), skeleton, _bones);
    };
    for (size_t i = 0; i < GAITS; ++i) {
        // Backward and sideways clips count as two strides in one length: a clip of 2 s then has a
        // stride time of 1 s, and one phase serves all gaits.
        _gaits[i] = {take(NAMES[i]), motion_facts(NAMES[i]).speed.value_or(0), i >= BACK_WALK ? 2 : 1};
    }
    _idle = take("Idle");
    _stance = take("FieldStance");
    const MotionLibrary& library = motion_library("assets/player/motions/zentrofal_run");
    // A sprint from the library takes the place of the model's own clip; the speed is set
    // afterwards in either case.
    if (const auto sprint = library.find("Sprint"); sprint != library.end()) {
        _gaits[SPRINT].motion = _with_feet(BodyMotion(sprint->second, skeleton), skeleton, _bones);
    }
    _gaits[SPRINT].speed = SPRINT_SPEED;
}

Locomotion::Motion Locomotion::_with_feet(BodyMotion motion, Skeleton& skeleton, const PlayerBones& bones) {
    Motion known{std::move(motion), {}};
    // With incomplete bones feet stays empty, and _add then leaves out its part about the feet.
    if (!bones.complete()) return known;
    // The skeleton itself is posed row by row to find out where the feet come to be, so its
    // present pose is kept here and put back at the end.
    const std::vector<BonePose> before = skeleton.poses();
    for (int row = 0; row < known.frames->rows; ++row) {
        skeleton.edit_poses([&](std::vector<BonePose>& poses) {
            known.sample(
                row / known.frames->rate, [&](int bone, const Quat& turned) { poses[size_t(bone)].rotation = turned; },
                [&](int bone, const Vec3& place) { poses[size_t(bone)].position = place; });
        });
        Sided<Foot>& feet = known.feet.emplace_back();
        for (const Side side : BOTH_SIDES) {
            const Transform& foot = skeleton.global_pose(bones.leg[side].end);
            feet[side] = {foot.origin, quat_of(foot.basis)};
        }
    }
    skeleton.set_poses(before);
    return known;
}

bool Locomotion::has_clips() const { return _idle && _gaits[WALK].motion && _gaits[RUN].motion; }

void Locomotion::resume_from_current_pose(double seconds) {
    if (_skeleton) transition.begin(*_skeleton, seconds);
}

void Locomotion::stand_still() {
    weights = {};
    move_weight = 0;
}

void Locomotion::begin_anew() {
    stand_still();
    phase = idle_time = ready_weight = run_weight = body_yaw = turn_amount = 0;
    cycle = 0;
    last_rate = 1;
    transition.clear();
}

template <size_t count>
void Locomotion::_share(const std::array<Gait, count>& gaits, double speed, double weight, Targets& targets) const {
    // A gait that the model lacks leaves its share to its neighbours.
    std::array<Gait, count> known;
    size_t size = 0;
    for (const Gait gait : gaits) {
        if (_gaits[gait].motion) known[size++] = gait;
    }
    if (size == 0) return;
    const auto pace = [&](size_t i) { return _gaits[known[i]].speed; };
    // Finds the first gait that is at least as fast as the speed. Before the first and beyond the
    // last, the gait at that end takes the whole weight. In between two share it: with paces of 2
    // and 4 m/s, a speed of 3 gives each a half.
    size_t next = 0;
    while (next < size && speed > pace(next)) ++next;
    if (next == 0 || next == size) {
        targets[known[next == 0 ? 0 : size - 1]] += weight;
        return;
    }
    const double slower = pace(next - 1);
    const double share = smoothstep(0, 1, (speed - slower) / std::max(pace(next) - slower, 0.01));
    targets[known[next - 1]] += weight * (1 - share);
    targets[known[next]] += weight * share;
}

Locomotion::Targets Locomotion::_targets(const Vec2& flat, double speed) const {
    Targets targets{};
    if (speed < 0.02) return targets;
    const double travel = std::atan2(flat.x, flat.y);
    // A direction counts by the squared cosine of its angle to the travel. The directions lie a
    // quarter turn apart, so the squares add up to one: going 30 degrees to the right of forward
    // gives 0.75 to walk and jog and 0.25 to the right shuffle.
    const auto spoke = [&](double angle, const auto& gaits) {
        const double apart = std::abs(wrap_angle(travel - angle));
        if (apart < PI / 2) _share(gaits, speed, std::cos(apart) * std::cos(apart), targets);
    };
    spoke(0, std::array{WALK, JOG});
    spoke(PI / 2, std::array{SHUFFLE_R});
    spoke(PI, std::array{BACK_WALK, BACK_PEDAL});
    spoke(-PI / 2, std::array{SHUFFLE_L});
    double sum = 0;
    for (const double weight : targets) sum += weight;
    const double run = smoothstep(2.6, 3.5, speed);
    // Dividing by the sum makes up for a direction whose gaits the model lacks. Between 2.6 and
    // 3.5 m/s this mix gives way to the forward gaits, half and half at 3.05, whatever the
    // direction; body_yaw has to turn the model to match.
    for (double& weight : targets) weight *= (1 - run) / std::max(sum, LEAST_WEIGHT);
    if (run > 0) _share(std::array{JOG, RUN, SPRINT}, speed, run, targets);
    return targets;
}

void Locomotion::update(double dt, const Vec3& local_velocity, bool ready_stance, double yaw_rate, bool frozen) {
    if (!has_clips() || !_skeleton) return;
    const auto approach = [dt](double& value, double target, double seconds) {
        value = lerp(value, target, ease_fraction(1 / seconds, dt));
    };
    const Vec2 flat(local_velocity.x, -local_velocity.z);
    const double speed = glm::length(flat);
    Targets targets = _targets(flat, speed);

    // Turning on the spot asks for steps from 0.9 rad/s on and fully at 3.4, so 2.15 gives a half
    // while standing. They fade out between 0.3 and 0.8 m/s, where the gaits step anyway.
    const double turning = clamp((std::abs(yaw_rate) - 0.9) / 2.5, 0.0, 1.0) * (1 - smoothstep(0.3, 0.8, speed));
    turn_amount = move_toward(turn_amount, turning, 4 * dt);
    if (turn_amount > 0.01) {
        const Gait wanted = yaw_rate > 0 ? SHUFFLE_L : SHUFFLE_R, twin = yaw_rate > 0 ? SHUFFLE_R : SHUFFLE_L;
        if (const Gait gait = _gaits[wanted].motion ? wanted : twin; _gaits[gait].motion) targets[gait] += turn_amount;
    }

    double sum = 0, pace = 0, stride_time = 0;
    for (size_t i = 0; i < GAITS; ++i) {
        approach(weights[i], targets[i], 0.085);
        // Easing comes near to zero without quite getting there, so a gait that is no longer
        // wanted is cut off once its weight is negligible.
        if (targets[i] == 0 && weights[i] <= LEAST_WEIGHT) weights[i] = 0;
        if (weights[i] == 0 || !_gaits[i].motion) continue;
        sum += weights[i];
        pace += weights[i] * _gaits[i].speed;
        stride_time += weights[i] * _gaits[i].stride_time();
    }

    const double moving = smoothstep(0.1, 0.55, speed + 0.8 * turn_amount);
    approach(move_weight, moving, moving > move_weight ? 0.095 : 0.14);
    approach(run_weight, smoothstep(2.6, 3.5, speed), 0.12);
    // Below 0.3 m/s the direction is too unsteady to follow, and the body eases back to straight
    // ahead. The sign is turned round because travel counts to the right and body_yaw to the left.
    const double travel = speed > 0.3 ? std::atan2(flat.x, flat.y) : 0.0;
    body_yaw = wrap_angle(lerp_angle(body_yaw, -travel * run_weight, ease_fraction(7, dt)));

    // Frozen holds only the stride and its rate; the weights, the idle clock and the pose go on.
    if (sum > LEAST_WEIGHT && !frozen) {
        // The stride is played faster or slower than recorded to suit the ground speed: 3 m/s at a
        // mean pace of 2.5 tends to a rate of 1.2, and with a stride time of 0.8 s the phase then
        // gains 1.5 a second.
        approach(last_rate, clamp((speed + 1.2 * turn_amount) / std::max(pace / sum, 0.05), 0.45, 1.9), 0.065);
        phase += dt * last_rate / std::max(stride_time / sum, 0.05);
        // Whole strides move over into cycle, several at once if the step was long, and the phase
        // stays below one.
        const double whole = std::floor(phase);
        phase -= whole;
        cycle += int(whole);
    }
    idle_time += dt;
    ready_weight = move_toward(ready_weight, ready_stance ? 1 : 0, 3.2 * dt);

    _write_pose();
    natural_posture::relax_shoulders(*_skeleton, _bones, 0.9);
    transition.apply(*_skeleton, dt);
}

void Locomotion::_write_pose() {
    // A zero quaternion, like a zero w in _move_sum, marks a bone that no motion has touched; such
    // a bone keeps the pose it has.
    std::fill(_turn_sum.begin(), _turn_sum.end(), Quat(0, 0, 0, 0));
    std::fill(_move_sum.begin(), _move_sum.end(), Vec4(0.0f));
    _feet_sum = {};
    _weight_sum = _added = 0;

    // Steps made on the spot are short ones.
    const double moving = move_weight * (1 - 0.6 * turn_amount), standing = 1 - moving;
    _add(_idle, positive_mod(idle_time, _idle.length()), (1 - ready_weight) * standing);
    if (_stance) _add(_stance, positive_mod(idle_time, _stance.length()), ready_weight * standing);
    double sum = 0;
    for (const double weight : weights) sum += weight;
    for (size_t i = 0; i < GAITS && sum > LEAST_WEIGHT; ++i) {
        const Loop& gait = _gaits[i];
        if (!gait.motion) continue;
        // The cycle picks the stride inside the clip: with two strides of 1 s, cycle 3 and phase
        // 0.25 read it at 1.25 s.
        const double time = (cycle % gait.strides + phase) * gait.stride_time();
        // Divided by their sum, the gaits share out just the moving part, however far their own
        // weights have eased.
        _add(gait.motion, std::min(time, gait.motion.length() - 0.0001), weights[i] / sum * moving);
    }

    _skeleton->edit_poses([this](std::vector<BonePose>& poses) {
        for (size_t bone = 0; bone < std::min(poses.size(), _turn_sum.size()); ++bone) {
            if (_turn_sum[bone] != Quat(0, 0, 0, 0)) poses[bone].rotation = glm::normalize(_turn_sum[bone]);
            const Vec4& moved = _move_sum[bone];
            if (moved.w > 0) poses[bone].position = Vec3(moved) / std::max(moved.w, float(LEAST_WEIGHT));
        }
    });
    // A single motion needs no correction, since its legs already end where its own steps do.
    if (_added > 1) _place_feet();
}

// Legs that are mixed bone by bone end elsewhere than their steps do, also in the ground.
void Locomotion::_place_feet() {
    for (const Side side : BOTH_SIDES) {
        const Foot& foot = _feet_sum[side];
        if (foot.turned == Quat(0, 0, 0, 0)) continue;
        // The place is a weighted sum and has to be divided by the weights; for the rotation
        // normalizing is enough.
        bone_ik::step(*_skeleton, _bones.leg[side],
                      {basis_of(glm::normalize(foot.turned)), foot.place / float(_weight_sum)});
    }
}

void Locomotion::_add(const Motion& motion, double time, double weight) {
    if (weight <= LEAST_WEIGHT) return;
    const auto [low, high, way] = motion.frames->place(time);
    // Neighbouring rows are a few degrees apart: a straight mix is as good as an arc there.
    const float first = float(weight) * (1 - way), second = float(weight) * way;
    const Quat *from = motion.frames->rotation_row(low), *to = motion.frames->rotation_row(high);
    for (size_t i = 0; i < motion.turned.size(); ++i) {
        if (motion.turned[i] < 0) continue;
        Quat& sum = _turn_sum[size_t(motion.turned[i])];
        const Quat part = from[i] * first + to[i] * second;
        // A quaternion and its negative are the same rotation, so a part that points away from the
        // sum is subtracted. Added, the two would cancel out instead of mixing.
        sum = glm::dot(sum, part) < 0 ? sum - part : sum + part;
    }
    const Vec3 *start = motion.frames->position_row(low), *end = motion.frames->position_row(high);
    for (size_t i = 0; i < motion.moved.size(); ++i) {
        if (motion.moved[i] >= 0)
            _move_sum[size_t(motion.moved[i])] += Vec4(start[i] * first + end[i] * second, float(weight));
    }
    _weight_sum += weight;
    ++_added;
    if (motion.feet.empty()) return;
    for (const Side side : BOTH_SIDES) {
        // There is one entry for each row of the motion, so the row numbers found for the bones
        // fit here too.
        const Foot &before = motion.feet[size_t(low)][side], &after = motion.feet[size_t(high)][side];
        Foot& sum = _feet_sum[side];
        sum.place += before.place * first + after.place * second;
        const Quat part = slerp(before.turned, after.turned, way) * float(weight);
        sum.turned = glm::dot(sum.turned, part) < 0 ? sum.turned - part : sum.turned + part;
    }
}
