// The rarer plays: over the fence, with the bare hand, out of the glove, with a foot on the bag. Skeleton frame unless
// said.
#include "scripts/ball/ball_physics.h"
#include "scripts/characters/bone_ik.h"
#include "scripts/characters/fp_arms.h"
#include "scripts/characters/player.h"

using namespace engine;

static constexpr double TOSS_LENGTH = 0.86, TOSS_RELEASE = 0.36;  // s
static constexpr float STRIDE = 1.22f;                            // m from the bag to the reaching foot
static constexpr double TURN = 6;                                 // rad/s of that leg

static float level_distance(const Vec3& a, const Vec3& b) { return glm::length(Vec2(a.x - b.x, a.z - b.z)); }

void Player::clear_special_actions() {
    if (!special_throw.empty()) throw_active = false;  // nothing is left of it that could go on
    barehand_held = holding_barehand = wall_jump = throw_release_pending = false;
    special_throw.clear();
}

// --- over the fence

bool Player::near_outfield_wall() const {
    const Vec3 feet = world_position();
    if (feet.z >= -45 || std::abs(std::atan2(feet.x, -feet.z)) >= PI / 4) return false;
    return ball_physics::wall_radius(feet.x, feet.z) - glm::length(Vec2(feet.x, feet.z)) < 2.4;
}

void Player::_pose_wall_reach() {
    if (!wall_jump || !action_active) return;
    double weight = smoothstep(0, 0.18, action_time);
    if (jump_landed_time >= 0) weight *= 1 - smoothstep(0, 0.22, action_time - jump_landed_time);
    const Vec3 now = normalized_or(_at(bones.arm.left.upper) - _at(bones.clavicle.left), {1, 0, 0});
    bone_ik::turn(*avatar_skeleton, bones.clavicle.left, shortest_arc(now, slerp(now, {0, 1, 0}, 0.48 * weight)));
}

// --- with the bare hand

bool Player::begin_barehand() {
    if (paused || loading || holding_ball || throw_active || is_diving()) return false;
    hold_catch(CatchKind::plain);
    barehand_held = action_active && catch_hold;
    return barehand_held;
}

void Player::_pose_barehand() {
    const bool holding = holding_barehand && holding_ball;
    if (throw_active || !(barehand_held || holding)) return;
    const auto local = [this](const Vec3& in_body) { return avatar_skeleton->to_local(to_world(in_body)); };
    Vec3 target = local({0.18f, 1.16f, -0.34f});
    // Before the chest, also while he still stoops.
    target.y = std::min(target.y, _at(bones.arm.right.upper).y - 0.25f);
    double weight = 1;
    if (holding) {
        const Vec3 taken = barehand_capture_point ? avatar_skeleton->to_local(*barehand_capture_point) : target;
        target = lerp(taken, target, smoothstep(0, 0.22, hold_time));
    } else {
        target = avatar_skeleton->to_local(fp_receive.value_or(manual_receive_reference()));
        weight = smoothstep(0, 0.16, catch_hold_elapsed);
    }
    _place_hand(Side::R, target, weight);
    // The glove is out of the way and hangs, however low he is.
    Vec3 aside = local({-0.42f, 1.0f, -0.2f});
    aside.y = std::min(aside.y, _at(bones.arm.left.upper).y - 0.4f);
    _place_hand(Side::L, aside, weight);
}

// --- out of the glove

bool Player::play_glove_toss(const Vec3& target) {
    if (loading || paused || throw_active || !holding_ball || holding_barehand) return false;
    _start_throw(target);
    special_throw = "glove_toss";
    throw_name = "GloveToss";
    _throw_motion = nullptr;
    throw_length = TOSS_LENGTH;
    throw_release = TOSS_RELEASE;
    throw_rate = THROW_RATE;
    throw_auto_turn = false;
    return true;
}

void Player::_pose_glove_toss() {
    const double out = 1 - smoothstep(TOSS_LENGTH - 0.16, TOSS_LENGTH, throw_time);
    const double weight = smoothstep(0, 0.12, throw_time) * out;
    const auto local = [this](const Vec3& in_body) { return avatar_skeleton->to_local(to_world(in_body)); };
    const Vec3 pocket = local(FpArms::toss_path(throw_time - throw_release) + Vec3(0, 1.48f, 0));
    _place_hand(Side::L, pocket - (_at(bones.pocket) - _at(bones.arm.left.end)), weight);
    _place_hand(Side::R, local({0.25f, 1.1f, -0.24f}), weight);
}

// --- with a foot on the bag

void Player::set_base_stretch(std::optional<Vec3> base, std::optional<Vec3> receive) {
    const bool busy = is_diving() || throw_active || ground_speed() > 1.6;
    if (!base || busy || level_distance(*base, world_position()) > 0.85f) {
        clear_base_stretch();
        return;
    }
    if (!_stretch_anchor || glm::distance(*_stretch_anchor, *base) > 0.1f) {
        const auto from_bag = [&](Side side) {
            return level_distance(avatar_skeleton->world_pose(bones.leg[side].end).origin, *base);
        };
        _stretch_foot = from_bag(Side::L) <= from_bag(Side::R) ? Side::L : Side::R;
    }
    _stretch_anchor = base;
    _stretch_receive = receive;
}

void Player::clear_base_stretch() {
    _stretch_anchor.reset();
    _stretch_receive.reset();
}

bool Player::_stretches() const {
    return _stretch_anchor && action_active && !is_diving() && !throw_active && ground_speed() < 1.6;
}

// Before anything is posed: he gets up from where he is.
void Player::_end_base_stretch() {
    if (_stretch_weight == 0 || _stretches()) return;
    _taken_over.begin(*avatar_skeleton, 0.3);
    _stretch_weight = 0;
}

void Player::_pose_base_stretch(double dt) {
    if (!_stretches()) return;
    _stretch_weight = move_toward(_stretch_weight, 1, 4 * dt);
    const float weight = float(smoothstep(0, 1, _stretch_weight));
    const Limb &planted = bones.leg[_stretch_foot], &reaching = bones.leg[other(_stretch_foot)];
    const Vec3 anchor = avatar_skeleton->to_local(*_stretch_anchor + Vec3(0, 0.065f, 0));
    if (level_distance(_at(planted.end), anchor) > 0.75f) return;

    std::optional<Vec3> receive;
    if (_stretch_receive) receive = avatar_skeleton->to_local(*_stretch_receive);
    Vec3 wanted = avatar_skeleton->to_local(to_world({0, 0, -1}));
    if (receive && level_distance(*receive, anchor) >= 0.05f) wanted = *receive - anchor;
    // The ball's place may change at once, his leg not.
    const double direction = std::atan2(wanted.x, wanted.z), most = TURN * dt;
    if (_stretch_weight <= 4 * dt) _stretch_way = direction;
    _stretch_way += clamp(wrap_angle(direction - _stretch_way), -most, most);
    const Vec3 way(float(std::sin(_stretch_way)), 0, float(std::cos(_stretch_way)));

    const Feet feet = _feet();
    const Transform &stays = feet[_stretch_foot].place, &goes = feet[other(_stretch_foot)].place;
    const Vec3 goal = Vec3(anchor.x, goes.origin.y, anchor.z) + way * STRIDE;
    const Vec3 hip = _at(bones.pelvis);
    const float deep = receive ? clamp((1.45f - receive->y) * 0.55f, 0.1f, 0.4f) : 0.38f;
    const float drop = _stretch_drop =
        _stretch_weight <= 4 * dt ? deep : move_toward(_stretch_drop, deep, float(2 * dt));
    _move_pelvis((Vec3(anchor.x, hip.y - drop, anchor.z) + way * (0.52f * STRIDE) - hip) * weight);
    const auto step = [&](const Limb& leg, const Transform& from, const Vec3& to, float knee) {
        const Vec3 foot = lerp(from.origin, to, weight);
        const Vec3 pole = lerp(_at(leg.lower), foot + Vec3(0, 0.4f, 0) + way * knee, weight);
        bone_ik::solve(*avatar_skeleton, leg, foot, pole);
        bone_ik::set_rotation(*avatar_skeleton, leg.end, from.basis);
    };
    step(planted, stays, anchor, -0.25f);
    step(reaching, goes, goal, 0.45f);

    const Vec3 across = glm::cross(Vec3(0, 1, 0), way);
    const double lean = 0.34 * weight;
    _bend(bones.spine, across, 0.55 * lean);
    _bend(bones.chest, across, 0.45 * lean);
    _bend(bones.neck, across, -0.45 * lean);
}
