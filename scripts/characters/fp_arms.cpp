/*
 * Poses the arms skeleton that hangs below the camera, by solving each arm to targets in camera
 * space. A still pose runs in a fixed order: _begin notes what was shown, _restore puts the base
 * pose back and hangs the shoulders, the solving methods bring hands and elbows to their places,
 * and _end fades, slows the elbows and keeps them off the ground. follow_body comes after that,
 * since it mixes the finished pose with the whole body's. _restore leaves _pitch, _tilt and _view
 * for the solving that follows, while fit_ready supplies idle_y and the two transforms between
 * skeleton and camera space.
 */
#include "scripts/characters/fp_arms.h"

#include <algorithm>
#include <utility>

#include "engine/visual/model.h"
#include "scripts/characters/bone_ik.h"
#include "scripts/platform/mesh_lod.h"
#include "scripts/players/player_materials.h"
#include "scripts/players/zentrofal_equipment.h"

using namespace engine;

namespace {

constexpr Vec3 PLACE{0, -1.67f, 0.12f};  // of the model's feet below the eye
constexpr float READY_POCKET_X = -0.15f, READY_POCKET_Z = -0.52f;

constexpr double READY_TOP = 0.76;           // of the picture's height, from its upper edge
// Short of a straight arm, so that the elbow keeps a side to bend to.
constexpr float MOST_REACH = 0.95f;          // of an arm's length
constexpr double FASTEST_ELBOW = 10;         // m/s
constexpr double SHOULDER_LAG = 0.18;        // s
constexpr float GLOVE_LYING = 0.06f, GLOVE_UPRIGHT = 0.2f;  // m from the ground to the pocket
constexpr float SHOULDER_IN = 0.16f, SHOULDER_OUT = 0.28f, SHOULDER_BACK = 0.075f;  // m from the eye
constexpr Vec3 SAFE_SHOULDER{0.24f, -0.14f, 0.045f}, LOW_SHOULDER{0.19f, -0.36f, 0.08f};
constexpr double HAND_TOO_NEAR = 0.12, HAND_CLEAR = 0.22, HAND_GONE = 0.4;  // m from the eye, when it follows the body
constexpr double TAKEN_TIME = 0.12, SPARED_TIME = 0.3;  // s until it is gone, and is back

constexpr float out(Side side) { return side == Side::L ? -1.0f : 1.0f; }

// What hands over from the whole body to the arms, parents first; the hand and what is on it from FOLLOWING_HAND on.
constexpr size_t FOLLOWING_HAND = 3;
// The order matters twice: follow_body writes the bones in it, and FOLLOWING_HAND is an index into
// it. A bone put in before "Hand" has to move that index, too.
std::vector<std::string> follow_bones(Side side) {
    std::vector<std::string> names = {"Clavicle", "UpperArm", "Forearm", "Hand"};
    for (std::string& name : names) name += side == Side::L ? ".L" : ".R";
    if (side == Side::L) {
        names.insert(names.end(), {"Glove_Fingers", "Glove_Thumb", "ReceivePocket"});
        return names;
    }
    for (const char finger : {'1', '2', '3', '4', '5'}) {
        for (const char joint : {'1', '2', '3'}) names.push_back(std::string("Finger") + finger + '_' + joint + ".R");
    }
    return names;
}

}  // namespace

// --- setting up

void FpArms::on_enter_tree() {
    // A second entry into the tree changes nothing. Without a camera above, an FpArmsOwner above
    // that, and the model file, model stays null and nothing is set up.
    if (model) return;
    camera = dynamic_cast<Camera*>(parent());
    _body = camera ? dynamic_cast<Node3D*>(camera->parent()) : nullptr;
    _owner = dynamic_cast<FpArmsOwner*>(_body);
    auto loaded = _owner ? models::instance("assets/player/fp_arms.glb") : nullptr;
    if (!loaded) return;
    model = _owner->arms_model = &add(std::move(loaded));
    model->set_rotation({0, PI, 0});
    skeleton = model->find_first<Skeleton>();
    animation = model->find_first<AnimationPlayer>();
    bones = PlayerBones(*skeleton);
    player_materials::apply(*model, true);
    for (MeshInstance* mesh : model->all<MeshInstance>()) {
        mesh->layers = FP_LAYER;
        mesh->shadows = ShadowMode::off;
        mesh->fixed_bounds = Aabb{{-1.5f, -0.5f, -1.5f}, {1.5f, 3, 1.5f}};  // never culled, however the arms reach
    }
    zentrofal_equipment::set_glove(model, "");

    animation->set_manual(true);
    // The ready clip is played just to bring its first moment onto the skeleton, where _base_poses
    // picks it up below. A catch kind whose clip is not found gets no entry in _grips, and _close
    // then leaves the hands as they are.
    for (const std::string& name : animation->clip_names()) {
        if (name.find("Ready") != std::string::npos && animation->play(name)) animation->seek(0);
        for (const CatchKind kind : {CatchKind::plain, CatchKind::low, CatchKind::jump}) {
            if (animation->full_name(catch_facts(kind).clip) == name) _grips[kind].clip = animation->clip(name);
        }
    }
    animation->pause();
    animation->set_active(false);
    _base_poses = skeleton->poses();
    for (auto& [kind, grip] : _grips) {
        // Of each catch clip just the rotations of fingers and glove are kept; the arms themselves
        // are solved. The parts point into the clip's tracks, which stay alive because the grip
        // shares ownership of the clip.
        for (const Track& track : grip.clip->tracks) {
            const bool finger = track.bone.starts_with("Finger");
            const int bone = skeleton->find_bone(track.bone);
            if (bone < 0 || track.kind != Track::Kind::rotation || !(finger || track.bone.starts_with("Glove_")))
                continue;
            grip.parts.push_back({bone, &track, finger});
        }
    }
    // The fit solves the ready pose, so it needs the base poses, the grips and these frames before
    // it.
    _learn_frames();
    fit_ready();
}

void FpArms::_learn_frames() {
    hand_frames = ::hand_frames(*skeleton);
    for (const Side side : BOTH_SIDES) {
        const Limb& arm = bones.arm[side];
        const Transform &upper = skeleton->global_rest(arm.upper), &fore = skeleton->global_rest(arm.lower),
                        &hand = skeleton->global_rest(arm.end);
        // Each frame is the rest pose's palm frame as seen from its bone. _solve_arm multiplies a
        // new palm frame by the inverse of it: for the rest pose's own direction and palm that
        // gives back the rest rotation, and for others it turns the bone along, with its roll.
        const Vec3 palm = hand.basis * hand_frames[side][2];
        _upper_frames[side] = glm::inverse(upper.basis) * palm_frame(fore.origin - upper.origin, palm);
        _fore_frames[side] = glm::inverse(fore.basis) * palm_frame(hand.origin - fore.origin, palm);
    }
}

// Where the whole body has the same bones; once for each body.
void FpArms::_learn_body() {
    // The avatar must exist: both callers test for it first. The indices are kept until a skeleton
    // with another id comes.
    const Skeleton& avatar = *_owner->avatar_skeleton();
    if (_known_body == avatar.id()) return;
    _known_body = avatar.id();
    _body_shoulders = {avatar.find_bone("UpperArm.L"), avatar.find_bone("UpperArm.R")};
    _body_pocket = avatar.find_bone("ReceivePocket");
    for (const Side side : BOTH_SIDES) {
        _follow[side].clear();
        for (const std::string& name : follow_bones(side)) {
            // A bone that one of the two skeletons lacks is left out, and the rest keep their
            // order.
            const int here = skeleton->find_bone(name), there = avatar.find_bone(name);
            if (here >= 0 && there >= 0) _follow[side].push_back({here, there, {}});
        }
    }
}

// --- the fit

FpArms::Fit FpArms::_present_fit() const {
    const auto* glove = model->find_first<MeshInstance>("Glove_Left");
    const auto worn = glove ? mesh_lod::full_mesh(*glove) : nullptr;
    return {camera->screen_units(), camera->fov, worn ? worn->id() : 0};
}

void FpArms::refit_if_due() {
    // Compared exactly, so any change of screen, lens or glove costs a whole fit of several solved
    // poses; fit_ready then stores the new values, and the next call is quiet.
    if (_fit != _present_fit()) fit_ready();
}

// Solves the ready pose again and again, each time moving idle_y by what the glove's highest point
// misses on the screen. With a lens of 60 degrees focal is 0.866: a top at y -0.2 and 0.5 m away
// stands at 0.846 of the height, 0.086 too low, so idle_y rises by 0.05 m. One step is not enough,
// because the glove turns as it rises and another point may become the highest.
void FpArms::fit_ready() {
    set_position(PLACE);
    // Everything solved in camera space goes through these two, so they have to be taken after the
    // model is put in its place.
    _to_camera = transform_below(*skeleton, *camera);
    _from_camera = _to_camera.inverse();
    const std::vector<BonePose> shown = skeleton->poses();
    idle_y = -0.43;
    _fitting = true;
    _glove = glove_visual_bounds::capture(*model);
    const double focal = 0.5 / std::tan(glm::radians(double(camera->fov)) / 2);
    for (int pass = 0; pass < 8; ++pass) {
        _pose_ready();
        double top = INFINITY, depth = 0;
        for (const Vec3& point : glove_visual_bounds::world_points(_glove)) {
            const Vec3 seen = _to_view(point);
            // Heights count downwards from the picture's upper edge, so the smallest is the top.
            // Points nearer than 5 cm, or behind the eye, count as 5 cm away, which keeps the
            // division sound.
            const double away = std::max(-seen.z, 0.05f), height = 0.5 - seen.y / away * focal;
            if (height < top) top = height, depth = away;
        }
        if (top < INFINITY) idle_y = clamp(idle_y + (top - READY_TOP) * depth / focal, -0.66, -0.28);
    }
    _pose_ready();
    _fitting = false;
    _fit = _present_fit();
    if (!_presentation.empty()) skeleton->set_poses(shown);  // in the middle of something: only measured
}

// --- one pose: begin, restore, solve, end

void FpArms::_begin(std::string_view presentation, double fade, CatchKind catching, bool low) {
    // Called in every frame, but a fade begins just when presentation, catch or low changes. It
    // has to come before _restore, while the skeleton still holds the pose last shown. After
    // begin_anew the presentation is empty, so the new pose stands at once. A time given to ease
    // serves one fade: with 0.5 set, a fade of 0.22 s takes 0.5 s, the next 0.22 s again.
    if (presentation == _presentation && catching == _catching && low == _low) return;
    if (!_presentation.empty()) {
        _transition.begin(*skeleton, std::max(fade, std::exchange(_least_fade, 0)));
        _fading = _bent();
        _elbows = {_fading.left.elbow, _fading.right.elbow};
    }
    _presentation = presentation;
    _catching = catching;
    _low = low;
}

// Each of these holds something of the last pose: the empty presentation keeps _begin from fading,
// and without old elbows and shoulder offsets neither _calm_elbow nor _restore has anything to
// glide from.
void FpArms::begin_anew() {
    _presentation.clear();
    _transition.clear();
    _elbows = shoulder_offset = {};
}

void FpArms::forget() {
    begin_anew();
    _catching = CatchKind::none;
    _low = false;
    _least_fade = _breath_time = _low_wrist = 0;
    _view_target.reset();
    _carried_target.reset();
    _spared = {};
    _following_elbows = {};
}

void FpArms::_end() {
    _fade();
    const Transform world = skeleton->world_transform();
    // A vector times a rotation matrix is multiplied by its inverse: this is the world's up in
    // skeleton space, and floor is the height of the body's feet along it.
    const Vec3 up = Vec3(0, 1, 0) * orthonormalized(world.basis);
    const float floor = glm::dot(up, skeleton->to_local(_body->world_position()));
    for (const Side side : BOTH_SIDES) {
        // First the speed limit, then the ground, which has the last word. The elbow is remembered
        // after both, so that the next pose measures from what was really shown.
        _calm_elbow(bones.arm[side], _elbows[side]);
        bone_ik::lift_elbow(*skeleton, bones.arm[side], floor, up);
        _elbows[side] = skeleton->global_pose(bones.arm[side].lower).origin;
    }
}

// An elbow may stand anywhere round the line from shoulder to hand: it goes round, and does not leap across.
void FpArms::_calm_elbow(const Limb& arm, const std::optional<Vec3>& last) {
    // At 60 poses a second that is 0.167 m. Without a last elbow, or with no time passed, the
    // solved elbow stays.
    const float most = float(FASTEST_ELBOW * pose_delta);
    const Vec3 shoulder = skeleton->global_pose(arm.upper).origin, hand = skeleton->global_pose(arm.end).origin;
    const Vec3 elbow = skeleton->global_pose(arm.lower).origin, line = normalized_or(hand - shoulder, {0, 0, 1});
    if (!last || most <= 0 || glm::distance(elbow, *last) <= most) return;
    // The elbow's circle round the line has the length of aside as its radius; from and to are the
    // directions of the last and the wanted elbow on it.
    const Vec3 aside = slide(elbow - shoulder, line), to = normalized_or(aside, {0, -1, 0});
    const Vec3 from = normalized_or(slide(*last - shoulder, line), to);
    const Vec3 nearest = elbow - aside + from * glm::length(aside);  // so far the rest of the arm takes it
    // What it takes to get onto the circle is paid first, and the rest goes into turning. With
    // 0.167 m allowed and 0.05 m to the nearest point, 0.117 m are left; if the wanted elbow is
    // 0.3 m from there, it turns 0.39 of the way. The hand is asked to stay where it was.
    const float left = std::max(most - glm::distance(nearest, *last), 0.0f);
    const Vec3 way = slerp(from, to, std::min(left / std::max(glm::distance(elbow, nearest), 0.001f), 1.0f));
    bone_ik::reach(*skeleton, arm, hand, shoulder + way);
}

void FpArms::_fade() {
    if (!_transition.running()) return;
    // Read before the transition mixes the old joints in; afterwards the solved hands and elbows
    // would be gone from the skeleton.
    const Sided<Bent> wanted = _bent();
    _transition.apply(*skeleton, pose_delta);
    if (!_transition.running()) return;
    // Joints that fade each for itself swing the hand aside: it goes straight.
    const double share = _transition.share();
    for (const Side side : BOTH_SIDES) {
        const Bent &from = _fading[side], &to = wanted[side];
        bone_ik::reach(*skeleton, bones.arm[side], lerp(from.hand, to.hand, share), lerp(from.elbow, to.elbow, share));
    }
}

Sided<FpArms::Bent> FpArms::_bent() const {
    const auto bent = [this](const Limb& arm) {
        return Bent{skeleton->global_pose(arm.lower).origin, skeleton->global_pose(arm.end).origin};
    };
    return {bent(bones.arm.left), bent(bones.arm.right)};
}

// The ready clip's pose, hung on the shoulders of the whole body. For the fit he always looks level.
void FpArms::_restore() {
    // The transpose of a rotation is its inverse: it takes the body's directions into camera
    // space.
    const Basis to_eye = _fitting ? Basis(1.0f) : glm::transpose(camera->transform().basis);
    _pitch = _fitting ? 0 : camera->rotation().x;
    // Turns against the camera: with the eye 0.5 rad up, level ahead (0, 0, -1) becomes (0, -0.48,
    // -0.88), below the middle of the picture.
    _tilt = turn_x(-_pitch);
    _view = _half_view();
    skeleton->set_poses(_base_poses);
    // In a dive, or without a whole body, the shoulders stay where the base pose has them.
    if ((_owner->is_diving() && !_fitting) || !_owner->avatar_skeleton()) return;
    const Skeleton& avatar = *_owner->avatar_skeleton();
    _learn_body();
    const Basis unturned = turn_y(-_owner->body_offset());
    for (const Side side : BOTH_SIDES) {
        const int shoulder = _body_shoulders[side];
        if (shoulder < 0) continue;
        Vec3 offset = unturned * (_body->to_local(avatar.world_pose(shoulder).origin) - _owner->raw_eye());
        if (!_fitting) {
            // The lag is laid on the offset before to_eye turns it, so it smooths the body's
            // movement but does not hold the shoulders back when the eye tilts. A missing or
            // broken last value is replaced by the present one instead of being carried on.
            std::optional<Vec3>& last = shoulder_offset[side];
            if (last && is_finite(*last) && pose_delta > 0)
                offset = lerp(*last, offset, ease_fraction(1 / SHOULDER_LAG, pose_delta));
            last = offset;
        }
        Vec3 anchor = to_eye * offset;
        // The shoulder keeps to its own side and behind the eye: a left one measured at x -0.05
        // goes to -0.16, and one that has crossed over to 0.2 goes to -0.2.
        anchor.x = out(side) * clamp(std::abs(anchor.x), SHOULDER_IN, SHOULDER_OUT);
        anchor.z = std::max(anchor.z, SHOULDER_BACK);
        const Vec3 safe = SAFE_SHOULDER * Vec3(out(side), 1, 1);
        _move_shoulder(side, lerp(anchor, safe, std::max(_up(), _wall_weight())));
    }
}

double FpArms::_wall_weight() const {
    const Catch& now = _owner->catching();
    if (!now.jump.over_wall) return 0;
    // Comes in within the first 0.16 s of the catch and goes within 0.28 s of the landing; a
    // negative landed means that he is still in the air. Landed at 0.9 s, the weight at 1.04 s is
    // a half.
    const double up = smoothstep(0, 0.16, now.time);
    return now.jump.landed < 0 ? up : up * (1 - smoothstep(0, 0.28, now.time - now.jump.landed));
}

void FpArms::_move_shoulder(Side side, const Vec3& to) {
    // Moves the upper arm's origin and keeps its rotation. The bones below go along, so the hand
    // has to be solved or put back afterwards.
    const int bone = bones.arm[side].upper;
    bone_ik::set_pose(*skeleton, bone, {skeleton->global_pose(bone).basis, _from_camera * to});
}

// --- the view

Vec2 FpArms::_half_view() const {
    const Vec2 size = camera->screen_units();
    // Half the picture at 1 m from the eye: with 60 degrees and a 16:9 screen 0.577 up and 1.026
    // across.
    const float up = std::tan(glm::radians(camera->fov) / 2);
    return {up * size.x / std::max(size.y, 1.0f), up};
}

Vec3 FpArms::_to_view(const Vec3& world) const { return camera->to_local(world); }

Vec3 FpArms::clamp_to_view(const Vec3& point) const {
    const Vec2 half = _half_view();
    // Works on tangents, x and y divided by depth, so the limits hold at any distance. With half.x
    // at 1.026 a point (1, 0, -0.5) has tangent 2, is held to 0.739 and comes to x 0.369. Nearer
    // than 5 cm or behind the eye the division means nothing: there the sideways direction is
    // pushed far out, to land on that edge of the picture, or on the lower one if it has no
    // direction.
    const float depth = -point.z;
    Vec2 seen = Vec2(point) / std::max(depth, 0.05f);
    if (depth < 0.05f) {
        const Vec2 way(point);
        seen = 10.0f * (glm::length(way) < 0.001f ? Vec2(0, -1) : glm::normalize(way));
    }
    const float away = clamp(depth, 0.36f, 0.62f), shift = camera->lens_shift.y;
    return {clamp(seen.x, -0.72f * half.x, 0.72f * half.x) * away,
            clamp(seen.y, (shift - 0.74f) * half.y, (shift + 0.66f) * half.y) * away, -away};
}

// Looking up, the glove stays in the picture; looking level, it is where it was asked to be.
Vec3 FpArms::_visible_pocket(const Vec3& point, bool resting) const {
    Vec3 safe = clamp_to_view(point);
    // safe.z is negative, so aside is positive, and a resting pocket may stand from 0.78 of the
    // half height below the middle to 0.25 above it.
    const float aside = -0.72f * _view.x * safe.z;
    safe.x = clamp(point.x, -aside, aside);  // not along its sight line, which leads far aside
    if (resting) safe.y = clamp(point.y, 0.78f * _view.y * safe.z, -0.25f * _view.y * safe.z);
    // At pitch 0 nothing is changed, so these limits do not disturb the fit. A point less than 10
    // cm ahead, or behind the eye, is taken into the picture at any pitch.
    return lerp(point, safe, -point.z < 0.1f ? 1 : smoothstep(0.08, 0.3, _pitch));
}

Vec3 FpArms::_ready_pocket(const Vec3& sway) const {
    return _visible_pocket(_level(Vec3(READY_POCKET_X, idle_y, READY_POCKET_Z) + sway), true);
}

Vec3 FpArms::_above_ground(const Vec3& point, float least) const {
    if (_fitting) return point;
    Vec3 world = camera->to_world(point);
    world.y = std::max(world.y, _body->world_position().y + least);
    return _to_view(world);
}

// --- solving

Vec3 FpArms::_elbow_hint(Side side, double cover) {
    return {side == Side::L ? -0.19 : 0.24, lerp(-0.38, -0.12, cover), -0.08};
}

void FpArms::_solve_arm(Side side, const Vec3& point, const Vec3& along, const Vec3& normal, double cover,
                        std::optional<Vec3> elbow) {
    const Limb& arm = bones.arm[side];
    const bool left = side == Side::L;
    const Vec3 shoulder = bone_camera(arm.upper);
    // Measured on the rest pose, so it does not depend on how the arm is bent now. A target
    // farther off is drawn in along its line from the shoulder: an arm of 0.6 m reaches for at
    // most 0.57 m.
    const float length = glm::length(skeleton->rest(arm.lower).origin) + glm::length(skeleton->rest(arm.end).origin);
    const Vec3 target = shoulder + limit_length(point - shoulder, MOST_REACH * length);
    Vec3 hint = elbow.value_or(_elbow_hint(side, cover));
    if (!_fitting) {  // near the ground it goes aside
        const float room = camera->to_world(shoulder).y - _body->world_position().y;
        // With the shoulder 0.3 m above the ground the hint goes no lower than 0.2 m below it,
        // which is 0.1 m above the ground.
        hint.y = std::max(hint.y, 0.1f - room);
    }
    bone_ik::solve(*skeleton, arm, _from_camera * target, _from_camera * (shoulder + _level(hint)));

    // Read back from the solved arm, since the bones' directions are the solver's and not those
    // asked for.
    const Vec3 joint = bone_camera(arm.lower);
    const Vec3 upper = normalized_or(joint - shoulder, {0, -1, 0}),
               fore = normalized_or(bone_camera(arm.end) - joint, {0, 0, -1});
    Vec3 fingers = normalized_or(along, fore);
    // The bare hand turns from the forearm's own direction towards the asked one as cover grows;
    // the glove takes the asked one in full.
    if (!left) fingers = normalized_or(lerp(fore, fingers, cover), fore);
    const double limit = glm::radians(left ? 32 + 8 * std::max(_low_wrist, _ready_wrist) : 22 + 4 * _ready_wrist);
    const double bend = std::acos(clamp(glm::dot(fore, fingers), -1.0f, 1.0f));
    // Past the limit the fingers stop on the way: asked for 60 degrees where 40 are allowed, they
    // go two thirds of it.
    if (bend > limit) fingers = slerp(fore, fingers, limit / bend);

    // The solver leaves the roll of each bone open: the palm decides it for the whole arm.
    const auto roll = [&](int bone, const Vec3& way, const Basis& frame) {
        bone_ik::set_rotation(*skeleton, bone, _from_camera.basis * palm_frame(way, normal) * glm::inverse(frame));
    };
    // From the shoulder outwards, as turning a bone takes those after it along. Each keeps the
    // direction that the solver gave it, so the joints stay in place and just the roll changes.
    roll(arm.upper, upper, _upper_frames[side]);
    roll(arm.lower, fore, _fore_frames[side]);
    roll(arm.end, fingers, hand_frames[side]);
}

void FpArms::_solve_glove(const Vec3& pocket, const Vec3& along, const Vec3& normal, double elbow_up,
                          std::optional<Vec3> elbow) {
    const Vec3 place = _above_ground(pocket, GLOVE_LYING);
    for (int pass = 0; pass < 3; ++pass) {  // the way from the wrist to the pocket turns with the hand
        // Measured on the pose as it stands, so the skeleton must have been restored first; each
        // pass starts from the hand that the last one turned.
        const Vec3 offset = bone_camera(bones.pocket) - bone_camera(bones.arm.left.end);
        _solve_arm(Side::L, place - offset, along, normal, elbow_up, elbow);
    }
}

// The palm's seat for the ball comes to the point.
void FpArms::_solve_ball_hand(const Vec3& ball, const Vec3& along, const Vec3& normal, double cover) {
    for (int pass = 0; pass < 3; ++pass) {
        const Vec3 offset = _to_view(right_hand_world()) - bone_camera(bones.arm.right.end);
        _solve_arm(Side::R, ball - offset, along, normal, cover);
    }
}

void FpArms::_close(CatchKind kind, double share, double fingers, double glove) {
    const auto grip = _grips.find(kind);
    if (grip == _grips.end()) return;
    for (const Part& part : grip->second.parts) {
        // The share becomes a time in the clip: 0.62 of a clip of 0.5 s is 0.31 s. The weights
        // start from the present rotation, so they rely on _restore having opened the hand, or the
        // grip would tighten from pose to pose.
        const Quat closed = part.track->rotation_at(share * grip->second.clip->length);
        skeleton->set_pose_rotation(part.bone,
                                    slerp(skeleton->pose(part.bone).rotation, closed, part.finger ? fingers : glove));
    }
}

Vec3 FpArms::right_hand_world() const {
    const Transform hand = skeleton->world_pose(bones.arm.right.end);
    // From the wrist 0.1 m along the fingers and 0.045 m out of the palm.
    return hand.origin + hand.basis * (hand_frames.right[1] * 0.1f + hand_frames.right[2] * 0.045f);
}

// --- still poses

void FpArms::_pose_ready() {
    // During the fit no fade, breath or elbow limit takes part: the pose then depends on idle_y
    // and not on what was shown before.
    if (!_fitting) _begin("Idle", 0.22);
    _restore();
    if (!_fitting) _breath_time += pose_delta;
    _solve_ready();
    if (!_fitting) _end();
}

void FpArms::_solve_ready() {
    Vec3 sway(0.0f);
    if (!_fitting) {
        // At 3 m/s pace is a half, which sways the hands 6.5 mm to each side. The height goes with
        // twice the stride, so it bobs two times in one gait cycle.
        const double pace = clamp(_owner->ground_speed() / 6, 0.0, 1.0), stride = TAU * _owner->gait_phase();
        const double breath = std::sin(TAU * 0.24 * _breath_time);
        sway = {0.013 * pace * std::sin(stride), 0.004 * breath + 0.008 * pace * std::cos(2 * stride), 0};
    }
    const Vec3 pocket = _ready_pocket(sway);
    // Read by _solve_arm for more bend in both wrists, and taken back at once, or the other poses
    // would get it, too.
    _ready_wrist = 1;
    _solve_glove(pocket, _resting(READY_LONG), _resting(READY_NORMAL));
    _solve_arm(Side::R, pocket + _resting(READY_R_OFFSET), _resting(READY_R_LONG), _resting(READY_R_NORMAL), 0.25);
    _ready_wrist = 0;
    _close(CatchKind::plain, 0.62, 0.3);
}

void FpArms::pose_hold(double time) {
    _begin("Hold", 0.22);
    // Before _restore, because a fit works with a level eye and leaves its own pitch, tilt and
    // view behind.
    refit_if_due();
    _restore();
    const float bounce = float(0.004 * std::sin(5 * time));
    const Vec3 level = _visible_pocket(_level({-0.07f, -0.27f + bounce, -0.4f}));
    // A level place sinks out of the picture as he looks up, so it gives way to one fixed before
    // the eye.
    const Vec3 pocket = lerp(level, {-0.15f, -0.24f + bounce, -0.5f}, _up());
    _solve_glove(_above_ground(pocket, GLOVE_UPRIGHT), _resting({0.2f, 0.7f, -0.68f}), _resting({0.25f, 0.35f, 0.9f}));
    // The bare hand covers the ball once he has seen it there.
    const float aside = float(0.2 * (1 - smoothstep(0.6, 0.9, time)));
    _solve_arm(Side::R, bone_camera(bones.pocket) + Vec3(0.1f + aside, 0.03f, 0.05f), {-0.7f, -0.1f, -0.7f},
               {-0.3f, -0.4f, 0.85f}, 1);
    _close(CatchKind::plain, 0.55, 1, 1);
    _end();
}

void FpArms::pose_pitch_ready() {
    _begin("Pitch", 0.4);
    _restore();
    // Replaces the shoulders that _restore has hung. These places are not levelled, so the pose
    // goes with the eye when it tilts.
    for (const Side side : BOTH_SIDES) _move_shoulder(side, {0.22f * out(side), -0.23f, 0.12f});
    _solve_glove({-0.12f, -0.265f, -0.51f}, {0.12f, 0.78f, -0.61f}, {0.15f, 0.5f, 0.85f});
    _solve_arm(Side::R, bone_camera(bones.pocket) + Vec3(0.11f, -0.03f, 0.07f), {-0.65f, -0.1f, -0.75f},
               {-0.3f, 0.1f, 0.95f}, 0.18);
    _end();
}

// --- after the pose

void FpArms::follow_body(double weight) {
    const Skeleton* avatar = _owner->avatar_skeleton();
    if (weight <= 0.001 || !avatar) {
        _spared = {};
        _following_elbows = {};
        return;
    }
    _learn_body();
    // From the avatar's skeleton space, through the world, into that of the arms.
    const Transform from_avatar = skeleton->world_transform().inverse() * avatar->world_transform();
    for (const Side side : BOTH_SIDES) {
        // A lying man has his hands before his face: those the eye is spared until they are gone.
        float nearest = INFINITY;
        for (size_t i = 0; i < _follow[side].size(); ++i) {
            Follow& bone = _follow[side][i];
            bone.wanted = (from_avatar * avatar->global_pose(bone.there)).orthonormalized();
            if (i >= FOLLOWING_HAND) nearest = std::min(nearest, glm::length(_to_camera * bone.wanted.origin));
        }
        const bool wanted = _owner->hand_at_face;
        // The edges are given in falling order: 1 at 0.12 m and nearer, 0 from 0.22 m on.
        const double near = wanted ? 0 : smoothstep(HAND_CLEAR, HAND_TOO_NEAR, nearest);
        const double taken = pose_delta / TAKEN_TIME;
        // Between 0.22 and 0.4 m back is 0, so the hand neither goes nor returns, and one that
        // hovers there does not flicker. At 60 poses a second _spared rises by at most 0.139 and
        // falls by 0.056, or by 0.139 when the hand is wanted at the face.
        const double back = wanted ? taken : nearest > HAND_GONE ? pose_delta / SPARED_TIME : 0;
        _spared[side] = clamp(near, std::max(_spared[side] - back, 0.0), _spared[side] + taken);
        const double share = weight * (1 - smoothstep(0, 1, _spared[side]));
        std::optional<Vec3>& last = _following_elbows[side];
        // The arm keeps its solved pose, and the old elbow is dropped, so that a later return is
        // not measured from a stale place.
        if (share <= 0) {
            last.reset();
            continue;
        }
        // All before the first is written: they hang on one another.
        for (Follow& bone : _follow[side]) {
            bone.wanted = interpolate(skeleton->global_pose(bone.here).orthonormalized(), bone.wanted, share);
        }
        // Parents first: one written after its children would carry them off.
        for (const Follow& bone : _follow[side]) bone_ik::set_pose(*skeleton, bone.here, bone.wanted);
        _clear_eye(side);
        _calm_elbow(bones.arm[side], last);
        last = skeleton->global_pose(bones.arm[side].lower).origin;
    }
}

// An arm that passes the eye starts from farther below; the hand stays where it is.
void FpArms::_clear_eye(Side side) {
    const Limb& arm = bones.arm[side];
    const Vec3 shoulder = bone_camera(arm.upper), elbow = bone_camera(arm.lower), hand = bone_camera(arm.end);
    // From the eye, which is the origin of camera space, to the nearest point of a bone. The clamp
    // keeps that point between the two joints, and the small floor serves a bone without length.
    const auto distance = [](const Vec3& from, const Vec3& to) {
        const Vec3 way = to - from;
        return glm::length(from + way * clamp(-glm::dot(from, way) / std::max(glm::dot(way, way), 1e-6f), 0.0f, 1.0f));
    };
    // 1 at 0.08 m and nearer, 0 from 0.34 m on; the nearer of upper arm and forearm decides.
    const double close = 1 - smoothstep(0.08, 0.34, std::min(distance(shoulder, elbow), distance(elbow, hand)));
    if (close <= 0) return;
    const Vec3 from = Vec3(LOW_SHOULDER.x * out(side), LOW_SHOULDER.y, LOW_SHOULDER.z) - hand;
    const float length = glm::distance(shoulder, elbow) + glm::distance(elbow, hand);
    // Taken before the shoulder moves, which carries the hand along; the last line gives the hand
    // back both its place and its turn.
    const Transform held = skeleton->global_pose(arm.end);
    // The new shoulder stays within 0.95 of the arm's present length from the hand, so the arm can
    // still get there.
    _move_shoulder(side, lerp(shoulder, hand + limit_length(from, MOST_REACH * length), close));
    // The shoulder may be straight below the hand: the elbow goes aside, where it has a way to go.
    const Vec3 aside = lerp(shoulder, hand, 0.5) + Vec3(0.25f * out(side), -0.4f, 0);
    bone_ik::solve(*skeleton, arm, held.origin, _from_camera * lerp(elbow, aside, close));
    bone_ik::set_pose(*skeleton, arm.end, held);
}
