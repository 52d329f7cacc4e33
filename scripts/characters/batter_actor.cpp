#include "scripts/characters/batter_actor.h"

#include "scripts/ball/flat.h"
#include "scripts/characters/bone_ik.h"
#include "scripts/characters/pose_transition.h"
#include "scripts/players/batter_equipment.h"
#include "scripts/players/character_shape.h"
#include "scripts/players/own_view.h"
#include "scripts/players/shirt_number.h"
#include "scripts/players/zentrofal_equipment.h"

using namespace engine;

namespace {

const Basis MIRROR{-1, 0, 0, 0, 1, 0, 0, 0, 1};
const Vec3 AXIS = glm::normalize(BatterActor::TIP - BatterActor::KNOB);

// Where the handle lies in the palms: under the first two fingers; palm frames, m. And how far up from the knob.
constexpr Sided<Vec3> PALM{{-0.015f, 0.096f, 0.029f}, {0.015f, 0.096f, 0.029f}};
constexpr float BOTTOM_PALM = 0.105f, TOP_PALM = 0.195f, SHORT_GRIP = 0.06f;
constexpr float TO_BARREL = 0.25f;  // m further up, where the upper hand holds it for a bunt
constexpr float HANDLE = 0.0135f;   // m, the bat's radius there

// m, so far up from the knob as a hand may hold it.
float bat_radius(float up) { return lerp(HANDLE, 0.02f, float(smoothstep(0.28, 0.45, up))); }

constexpr double LEVEL = 0.61;               // s into the swing: from here on the bat of a bunt lies across
constexpr float FAR = 0.545f, NEAR = 0.17f;  // m from the shoulder that an arm reaches with ease

constexpr bool is_arm(std::string_view mesh) {
    for (const std::string_view name : {"BatHand_Left", "Body", "Uniform_Shirt", "Sleeve_Trim"})
        if (mesh == name) return true;
    return false;
}

// What his own eye sees of the part.
MeshInstance* own_arm(MeshInstance& part, Skeleton& poses) {
    constexpr Aabb REACH{{-2, -1, -2}, {2, 3, 2}};  // m: arms are never culled, however they reach
    MeshInstance* arm = own_view::add_copy(part, "_BatFP");
    if (!arm) return nullptr;
    arm->set_skeleton(&poses);
    arm->layers = layers::first_person;
    arm->shadows = ShadowMode::off;
    arm->cull_margin = 2;
    arm->fixed_bounds = REACH;
    return arm;
}

}  // namespace

void BatterActor::on_enter_tree() {
    if (!_take_model(0, LeftHand::bare)) return;
    shirt_number::wear(model, shirt_number::of(false, 4));
    hand_frames = ::hand_frames(*skeleton);

    fp_skeleton = &make<Skeleton>("FirstPersonArms");
    for (int bone = 0; bone < skeleton->bone_count(); ++bone) {
        fp_skeleton->add_bone(skeleton->bone_name(bone), skeleton->bone_parent(bone), skeleton->rest(bone));
        std::string twin = skeleton->bone_name(bone);
        if (twin.ends_with(".L")) twin.back() = 'R';
        else if (twin.ends_with(".R")) twin.back() = 'L';
        _twins.push_back(skeleton->find_bone(twin));
    }
    animation->set_active(false);

    for (MeshInstance* mesh : model->all<MeshInstance>()) {
        if (mesh->name.starts_with("Glove")) mesh->visible = false;
        if (mesh->name == "FungoBat") _take_bat(*mesh);
        if (!is_arm(mesh->name)) continue;
        if (MeshInstance* arm = own_arm(*mesh, *fp_skeleton)) fp_meshes.push_back(arm);
    }
    set_first_person(first_person_enabled);

    _motion = std::make_unique<BatterMotion>(*skeleton);
    shin_guard = &add(batter_equipment::build());
    pose(0, false, Vec3(0.0f));
}

// The model's own bat says how one lies in the right hand.
void BatterActor::_take_bat(const MeshInstance& built_in) {
    if (!built_in.skin) return;
    for (const Skin::Bind& bind : built_in.skin->binds) {
        if (bind.bone == "Hand.R" || (bind.bone.empty() && bind.bone_index == bones.arm.right.end))
            _bat_bind = bind.inverse_rest;
    }
    bat = &make<MeshInstance>("Bat", zentrofal_equipment::bat_mesh(KNOB, TIP));
}

void BatterActor::set_batting_equipment(const BattingEquipment& options) {
    shin_guard_equipped = options.shin_guard;
    if (bat) bat->mesh = zentrofal_equipment::bat_mesh(KNOB, TIP, options.bat_color);
    update_batting_guard();
}

void BatterActor::set_grip_mode(std::string_view mode) { grip_offset = mode == "short" ? SHORT_GRIP : 0; }

Vec3 BatterActor::stand(bool right, const Vec3& feet) {
    right_handed = right;
    set_transform({turn_y(right ? PI / 2 : -PI / 2), Vec3(0.0f)});
    _swung = {};  // another man, or another side
    pose(0, false, Vec3(0.0f));
    const auto ankle = [&](Side side) { return skeleton->world_pose(bones.leg[side].end).origin; };
    const Vec3 middle = (ankle(Side::L) + ankle(Side::R)) * 0.5f;
    set_position({feet.x - middle.x, feet.y, feet.z - middle.z});
    _contact.reset();
    pose(CONTACT, true, Vec3(0.0f));
    _contact = _now;
    const Vec3 sweet_spot = point(SWEET_SPOT);
    _swung = {};  // that was no swing of his
    pose(0, false, Vec3(0.0f));
    return sweet_spot;
}

// --- the pose

void BatterActor::pose(double t, bool swinging, const Vec3& world_offset, double age) {
    if (!_motion) return;
    _sample(t, swinging, age);
    bat_local = skeleton->global_pose(bones.arm.right.end) * _bat_bind;
    if (right_handed) _mirror();
    const Vec3 offset =
        swinging ? _swung.offset = world_offset : lerp(_swung.offset, world_offset, _back_in_stance(age));
    Sided<Transform> hands = _hold(glm::transpose(orthonormalized(skeleton->world_transform().basis)) * offset, t);
    const Vec3 knob = bat_local * KNOB, axis = glm::normalize(bat_local * TIP - knob);
    if (bunts) {  // the upper hand slides to the barrel, and back as he stands again
        Transform& hand = hands[other(_bottom())];
        const double slid = (1 - let_go) * (swinging ? smoothstep(LEVEL, CONTACT, t) : 1 - _back_in_stance(age));
        const float up = TOP_PALM + TO_BARREL * float(slid);
        hand.origin += axis * (up - TOP_PALM) - hand.basis[2] * (bat_radius(up) - HANDLE);
    }
    _shift(hands, t);
    _lean(hands);
    bone_ik::set_rotation(*skeleton, bones.head, turn_y(PI - rotation().y) * skeleton->global_rest(bones.head).basis);
    for (const Side side : BOTH_SIDES) {
        const Limb& arm = bones.arm[side];
        bone_ik::solve(*skeleton, arm, hands[side].origin, skeleton->global_pose(arm.lower).origin);
        bone_ik::set_rotation(*skeleton, arm.end, hands[side].basis * glm::transpose(hand_frames[side]));
        close_fingers(side, knob, axis);
    }
    if (bat && bat->parent() == this) bat->set_world_transform(skeleton->world_transform() * bat_local);
    update_batting_guard();
}

void BatterActor::_sample(double t, bool swinging, double age) {
    constexpr double SWAY = 0.65, SHIFT = 0.35;  // of the idle motion that the stance takes over
    constexpr double INTO_SWING = 0.14;          // s of the swing
    skeleton->reset_poses();
    if (_idle.empty()) {
        _motion->apply("BatterIdle", 0);
        _idle = skeleton->poses();
    }
    if (swinging) {
        _motion->apply("BatterSwing", t);
        if (t < INTO_SWING && !_ready.empty())
            skeleton->edit_poses([&](auto& poses) { blend_from(_ready, poses, smoothstep(0, INTO_SWING, t)); });
        _swung.poses = skeleton->poses();
        _swung.until = -1;
        return;
    }
    _motion->apply("BatterIdle", positive_mod(age, _motion->length("BatterIdle")));
    const std::vector<BonePose> now = skeleton->poses();
    _motion->apply("BatterSwing", 0);
    skeleton->edit_poses([&](std::vector<BonePose>& poses) {
        for (size_t i = 0; i < poses.size(); ++i) {
            const Quat sway = glm::conjugate(_idle[i].rotation) * now[i].rotation;
            poses[i].rotation = glm::normalize(poses[i].rotation * slerp(Quat(1, 0, 0, 0), sway, SWAY));
            if (skeleton->bone_parent(int(i)) < 0)
                poses[i].position += (now[i].position - _idle[i].position) * float(SHIFT);
        }
    });
    _ready = skeleton->poses();
    if (_swung.poses.empty()) return;
    if (_swung.until < 0) _swung.until = age;
    if (const double share = _back_in_stance(age); share < 1)
        skeleton->edit_poses([&](auto& poses) { blend_from(_swung.poses, poses, share); });
    else _swung = {};
}

double BatterActor::_back_in_stance(double age) const {
    return _swung.poses.empty() ? 1 : smoothstep(0, 0.4, age - _swung.until);
}

// The body and what it holds become their own mirror image. The bat turns over too, so that its letters stay readable.
void BatterActor::_mirror() {
    std::vector<Transform> sides;
    for (int bone = 0; bone < skeleton->bone_count(); ++bone) sides.push_back(skeleton->global_pose(bone));
    std::vector<Transform> mirrored = sides;
    for (size_t i = 0; i < sides.size(); ++i) {
        if (_twins[i] < 0) continue;
        const Transform& twin = sides[size_t(_twins[i])];
        const Basis turned = twin.basis * glm::inverse(skeleton->global_rest(_twins[i]).basis);
        mirrored[i] = {MIRROR * turned * MIRROR * skeleton->global_rest(int(i)).basis, MIRROR * twin.origin};
    }
    skeleton->edit_poses([&](std::vector<BonePose>& poses) {
        for (size_t i = 0; i < poses.size(); ++i) {
            const int parent = skeleton->bone_parent(int(i));
            poses[i] = BonePose::of(parent < 0 ? mirrored[i] : mirrored[size_t(parent)].inverse() * mirrored[i]);
        }
    });
    const Vec3 across = any_perpendicular(AXIS);
    bat_local.basis = MIRROR * bat_local.basis * (Basis(1.0f) - 2.0f * glm::outerProduct(across, across));
}

// The bat lies across both palms and goes with them by the offset. Through the ball its barrel hangs below the hands,
// turns steadily and rises on a plane: who is early or late, misses by as much as he should. It hangs deeper for low
// pitches than for high ones; the sweet spot stays where it was asked to be.
Sided<Transform> BatterActor::_hold(const Vec3& offset, double t) {
    constexpr double HANGS = 0.58, DEEPER = 0.4;         // rad; and that much more a metre further down
    constexpr double RISE = 0.55, LOWEST = 0.2;          // m a metre; m before the ball, where it is lowest
    constexpr double BARREL_TURN = 13;                   // rad a second of the clip
    constexpr double CRACK = 0.01;                       // s of the clip: only so long is it faster or slower
    const float sweet_spot = float(SWEET_SPOT) * glm::distance(KNOB, TIP);
    const Side bottom = _bottom(), top = other(bottom);
    Sided<Transform> hands;
    for (const Side side : BOTH_SIDES) {
        const Transform& hand = skeleton->global_pose(bones.arm[side].end);
        hands[side] = {hand.basis * hand_frames[side], hand.origin};
    }
    const Vec3 low = hands[bottom] * PALM[bottom], recorded = normalized_or(hands[top] * PALM[top] - low, {0, 1, 0});
    const float reach = sweet_spot - BOTTOM_PALM - float(grip_offset);
    const float pitcher = right_handed ? 1.0f : -1.0f;  // is on that side
    const auto swept = [&](double yaw, double hangs) {
        return Vec3(std::sin(yaw) * std::cos(hangs) * pitcher, -std::sin(hangs), std::cos(yaw) * std::cos(hangs));
    };
    const double hangs = bunts ? 0 : HANGS, recorded_yaw = std::atan2(recorded.x * pitcher, recorded.z);
    _now = {low + flat(swept(recorded_yaw, hangs)) * reach, recorded_yaw};
    const Barrel contact = _contact.value_or(_now);
    const double to_ball = std::min(t, 0.69) - CONTACT;
    const double moment = to_ball < 0 ? CRACK : CRACK / 3;  // it lags, snaps, and goes on
    const double turned = to_ball + (barrel_speed - 1) * moment * std::tanh(to_ball / moment);
    const double yaw = contact.yaw + BARREL_TURN * turned;
    const double after = 1 - smoothstep(0.66, 0.79, t), through = smoothstep(0.49, 0.61, t) * after;
    const Vec3 level = swept(yaw, hangs) * reach;
    const double ahead = (low.x + level.x - contact.sweet_spot.x) * pitcher;
    const double plane = contact.sweet_spot.y + RISE * std::max(ahead, -LOWEST);
    Vec3 meets = low + slerp(recorded, swept(yaw, hangs), through) * reach;
    meets.y += float((plane - level.y - low.y) * smoothstep(0.44, 0.62, t) * after);
    meets += offset;
    const Vec3 axis = slerp(recorded, swept(yaw, hangs - DEEPER * offset.y), through), knob = meets - axis * sweet_spot;
    const Basis tilt = basis_of(shortest_arc(recorded, axis));
    bat_local.basis = basis_of(shortest_arc(glm::normalize(bat_local.basis * AXIS), axis)) * bat_local.basis;
    bat_local.origin = knob - bat_local.basis * KNOB;
    for (const Side side : BOTH_SIDES) {
        const Basis palm = tilt * hands[side].basis;
        hands[side].basis = basis_of(shortest_arc(palm[2], normalized_or(slide(palm[2], axis), palm[2]))) * palm;
        const float up = (side == bottom ? BOTTOM_PALM : TOP_PALM) + float(grip_offset);
        hands[side].origin = knob + axis * up - hands[side].basis * PALM[side];
    }
    return hands;
}

// The body on its planted feet goes a part of the way that the hands go: down as far as knees like to bend, up until
// the legs are straight.
void BatterActor::_shift(const Sided<Transform>& hands, double t) {
    constexpr float DEEPEST = 0.18f, STRAIGHT = 0.012f;  // m; short of the whole leg
    const Vec3 recorded = skeleton->global_pose(bones.arm[_bottom()].end).origin;
    const Vec3 moved = (hands[_bottom()].origin - recorded) * float(smoothstep(0.35, 0.6, t));
    Vec3 shift = moved * 0.6f;
    if (moved.y < 0) shift.y = DEEPEST * (std::exp(moved.y * 0.82f * float(drop_scale) / DEEPEST) - 1);
    for (const Side side : BOTH_SIDES) {
        const float far =
            glm::distance(skeleton->global_pose(bones.arm[side].upper).origin + shift, hands[side].origin) - FAR;
        shift.y = std::min(shift.y, std::max(shift.y - std::max(far, 0.0f), -DEEPEST));
    }
    const Sided<Transform> feet = {skeleton->global_pose(bones.leg.left.end),
                                   skeleton->global_pose(bones.leg.right.end)};
    for (const Side side : BOTH_SIDES) {
        const Limb& leg = bones.leg[side];
        const Vec3 hip = skeleton->global_pose(leg.upper).origin + shift, way = hip - feet[side].origin;
        const float length =
            glm::length(skeleton->rest(leg.lower).origin) + glm::length(skeleton->rest(leg.end).origin) - STRAIGHT;
        const float highest = std::sqrt(std::max(0.0f, length * length - way.x * way.x - way.z * way.z));
        shift.y -= std::max(0.0f, way.y - highest);
    }
    skeleton->set_pose_position(bones.pelvis, skeleton->pose(bones.pelvis).position + shift);
    for (const Side side : BOTH_SIDES) {
        const Limb& leg = bones.leg[side];
        bone_ik::solve(*skeleton, leg, feet[side].origin, skeleton->global_pose(leg.lower).origin);
        bone_ik::set_rotation(*skeleton, leg.end, feet[side].basis);
    }
}

// The trunk bends over as far as an arm is too short, and back from hands that come too near.
void BatterActor::_lean(const Sided<Transform>& hands) {
    for (int pass = 0; pass < 3; ++pass) {
        const Vec3 hips = skeleton->global_pose(bones.spine).origin;
        Vec3 shoulders(0.0f), pull(0.0f);
        for (const Side side : BOTH_SIDES) {
            const Vec3 shoulder = skeleton->global_pose(bones.arm[side].upper).origin,
                       way = hands[side].origin - shoulder;
            const float length = glm::length(way);
            shoulders += shoulder * 0.5f;
            pull += way * (1 - clamp(length, NEAR, FAR) / length);
        }
        if (pull == Vec3(0.0f)) return;
        const Vec3 up = shoulders - hips;
        bone_ik::turn(*skeleton, bones.spine, shortest_arc(glm::normalize(up), glm::normalize(up + pull)));
    }
}

Vec3 BatterActor::handle_in(Side side) const {
    const Transform& hand = skeleton->global_pose(bones.arm[side].end);
    return hand.origin + hand.basis * hand_frames[side] * PALM[side];
}

void BatterActor::close_fingers(Side side, const Vec3& knob, const Vec3& axis) {
    constexpr float FINGER = 0.0085f, THUMB = 0.0105f;          // m, radii
    static constexpr float MOST_BEND[] = {0.75f, 1.95f, 1.2f};  // rad, knuckle first
    const Basis palm = skeleton->global_pose(bones.arm[side].end).basis * hand_frames[side];
    const float bat = bat_radius(glm::dot(handle_in(side) - knob, axis));
    for (size_t i = 0; i < 5; ++i) {
        const Limb& finger = bones.fingers[side][i];
        if (!finger.complete()) continue;
        const bool thumb = i == 0;
        // A finger bends in its own plane, which the handle crosses at a slant; the thumb goes round the other way.
        const Vec3 hinge = thumb ? -axis : palm[0] * (side == Side::R ? 1.0f : -1.0f);
        const Vec3 way = side == Side::R ? hinge : -hinge;
        const float radius = bat + (thumb ? THUMB : FINGER);
        // Knuckles of a fist are bent, even where the handle lies right before them.
        Vec3 before =
            thumb ? glm::normalize(skeleton->global_pose(finger.upper).basis[1]) : turn_about(way, 0.6) * palm[1];
        const float* most = MOST_BEND;
        for (const int bone : {finger.upper, finger.lower, finger.end}) {
            // From each joint straight on until it touches the handle.
            const Transform now = skeleton->global_pose(bone);
            const Vec3 centre = knob + axis * (glm::dot(now.origin - knob, hinge) / glm::dot(axis, hinge));
            const float distance = std::max(glm::distance(now.origin, centre), 0.001f),
                        touch = std::min(radius / distance, 1.0f);
            const Vec3 radial = (now.origin - centre) / distance;
            Vec3 wanted = glm::cross(way, radial) * touch - radial * std::sqrt(1 - touch * touch);
            const float bend = std::acos(clamp(glm::dot(before, wanted), -1.0f, 1.0f));
            if (glm::dot(glm::cross(before, wanted), way) < 0) wanted = before;  // no finger bends back
            else if (bend > *most) wanted = slerp(before, wanted, *most / bend);
            bone_ik::turn(*skeleton, bone, shortest_arc(glm::normalize(now.basis[1]), wanted));
            before = wanted;
            ++most;
        }
    }
}

Vec3 BatterActor::point(double share) const {
    return skeleton ? skeleton->world_transform() * (bat_local * lerp(KNOB, TIP, share)) : world_position();
}

Vec3 BatterActor::head_world() const { return skeleton ? skeleton->world_pose(bones.head).origin : world_position(); }

void BatterActor::update_batting_guard() {
    if (!shin_guard || !guard_attached) return;
    shin_guard->visible = shin_guard_equipped;
    const Limb& leg = bones.leg[guard_side()];
    const Vec3 knee = skeleton->world_pose(leg.lower).origin, ankle = skeleton->world_pose(leg.end).origin;
    const Vec3 y = glm::normalize(knee - ankle), front = slide(world_transform().basis[2], y);
    const Vec3 x = glm::normalize(glm::cross(y, front));
    const float girth = 1 + 0.75f * float(character_shape::leg_girth(*model));
    shin_guard->set_world_transform({Basis(x * girth, y, glm::cross(x, y) * girth), lerp(ankle, knee, 0.55)});
}

// --- who sees what of him

void BatterActor::set_first_person(bool enabled) {
    first_person_enabled = enabled;
    _award_key.reset();
    if (!model) return;
    const uint32_t body = enabled ? layers::third_person : layers::world | layers::third_person;
    for (MeshInstance* mesh : model->all<MeshInstance>()) mesh->layers = body;
    for (MeshInstance* arm : fp_meshes) {
        arm->layers = layers::first_person;
        arm->visible = enabled;
    }
    if (bat) bat->layers = layers::world | layers::third_person | layers::first_person;
}

void BatterActor::set_award_fp_culling(bool enabled) {
    const std::pair key(enabled, first_person_enabled);
    if (!model || _award_key == key) return;
    _award_key = key;
    for (MeshInstance* arm : fp_meshes) {
        if (arm->name == "Uniform_Shirt_BatFP" || arm->name == "Sleeve_Trim_BatFP")
            arm->visible = first_person_enabled && !enabled;
    }
    const uint32_t inside = first_person_enabled ? (enabled ? layers::first_person : 0) : layers::world;
    for (const char* cloth : {"Uniform_Shirt", "Sleeve_Trim", "Uniform_Pants", "Cleat_Pair", "Belt", "Belt_Buckle"}) {
        if (auto* mesh = model->find_first<MeshInstance>(cloth)) mesh->layers = layers::third_person | inside;
    }
}

void BatterActor::fit_fp() {
    if (!first_person_enabled || !fp_skeleton) return;
    fp_skeleton->set_world_transform(skeleton->world_transform());
    fp_skeleton->set_poses(skeleton->poses());
}
