// What the arms do in time: reach and catch, throw, toss from the glove, pick up with the bare hand.
#include "scripts/characters/fp_arms.h"
#include "scripts/characters/key_table.h"

using namespace engine;
using key_table::window;

namespace {

struct ArmKey {
    double time;  // s from the release
    Vec3 hand, along, normal;
};
// The first and last keys are alike, here and in the two throw tables below, so the motion ends in
// the pose it began with; change both together.
constexpr ArmKey THROW_R[] = {
    {-1.1, {0.08f, -0.39f, -0.39f}, {-0.12f, -0.68f, -0.72f}, {-0.95f, 0.1f, -0.25f}},
    {-0.86, {0.015f, -0.31f, -0.36f}, {-0.62f, -0.22f, -0.75f}, {-0.18f, -0.74f, -0.4f}},
    {-0.69, {0.13f, -0.34f, -0.29f}, {-0.42f, -0.35f, -0.83f}, {-0.16f, -0.81f, -0.53f}},
    {-0.51, {0.3f, -0.41f, -0.1f}, {0.25f, -0.8f, -0.5f}, {0.68f, -0.13f, -0.53f}},
    {-0.34, {0.39f, -0.25f, 0.055f}, {0.4f, 0.16f, 0.84f}, {0.84f, 0.17f, -0.25f}},
    {-0.24, {0.36f, -0.08f, 0.1f}, {0.22f, 0.92f, 0.32f}, {0.86f, 0.03f, -0.21f}},
    {-0.1, {0.31f, 0.13f, -0.08f}, {0.07f, 0.86f, -0.44f}, {0.71f, -0.31f, -0.6f}},
    {0.0, {0.23f, 0.09f, -0.43f}, {-0.22f, 0.26f, -0.94f}, {0.38f, -0.68f, -0.56f}},
    {0.095, {0.04f, -0.13f, -0.51f}, {-0.49f, -0.4f, -0.77f}, {0.12f, -0.91f, 0.18f}},
    {0.22, {-0.22f, -0.33f, -0.39f}, {-0.68f, -0.69f, -0.23f}, {-0.37f, -0.2f, 0.87f}},
    {0.36, {-0.14f, -0.47f, -0.26f}, {-0.32f, -0.93f, -0.19f}, {-0.62f, 0.08f, 0.78f}},
    {0.64, {0.08f, -0.39f, -0.39f}, {-0.12f, -0.68f, -0.72f}, {-0.95f, 0.1f, -0.25f}},
};

struct PointKey {
    double time;  // s from the release
    Vec3 value;
};
constexpr PointKey THROW_L[] = {  // the glove's pocket
    {-1.1, {-0.2f, -0.37f, -0.42f}},    {-0.85, {-0.075f, -0.28f, -0.38f}}, {-0.7, {-0.12f, -0.27f, -0.41f}},
    {-0.43, {-0.24f, -0.15f, -0.51f}},  {-0.24, {-0.29f, -0.13f, -0.51f}},  {-0.05, {-0.29f, -0.25f, -0.38f}},
    {0.14, {-0.22f, -0.33f, -0.29f}},   {0.38, {-0.24f, -0.39f, -0.34f}},   {0.64, {-0.2f, -0.37f, -0.42f}},
};
// The yaw swings from -0.39 at 0.24 s before the release to 0.41 at 0.06 s after it: 0.8 rad in
// 0.3 s.
constexpr PointKey THROW_TORSO[] = {  // yaw in rad, tilt of the shoulders and lean in m
    {-1.1, {0, 0, 0}},                  {-0.78, {-0.08f, 0.01f, -0.015f}},  {-0.43, {-0.36f, 0.03f, -0.03f}},
    {-0.24, {-0.39f, 0.045f, -0.025f}}, {-0.07, {0.16f, 0.055f, 0.035f}},   {0.06, {0.41f, 0.025f, 0.065f}},
    {0.22, {0.31f, -0.025f, 0.043f}},   {0.42, {0.07f, -0.01f, 0.01f}},     {0.64, {0, 0, 0}},
};
constexpr PointKey TOSS_L[] = {  // the glove's pocket
    {-0.36, {-0.09f, -0.27f, -0.4f}}, {-0.24, {-0.17f, -0.45f, -0.36f}}, {-0.1, {-0.17f, -0.42f, -0.48f}},
    {0.0, {-0.12f, -0.22f, -0.67f}},  {0.12, {-0.1f, -0.08f, -0.67f}},   {0.32, {-0.15f, -0.18f, -0.51f}},
    {0.5, {-0.18f, -0.36f, -0.42f}},
};

constexpr float GLOVE_REACH = 0.62f;  // m from the shoulder to the pocket
// The two belong together: a smoothstep over 0.15 s is steepest in its middle, at 1.5 / 0.15 = 10
// per second, so the limit leaves an undisturbed raise alone and holds back only jumps.
constexpr double RAISE_TIME = 0.15, RAISING = 10;  // s until the glove is up; 1/s at most
constexpr Vec3 RAISED_SHOULDER{0.24f, -0.44f, -0.17f}, RAISED_ELBOW{0.2f, -0.05f, -0.3f};  // of the right arm
constexpr Vec3 TUCKED_HAND{0.24f, -0.4f, -0.3f};

// Eases to the point, never faster than an arm can.
Vec3 glide(const Vec3& from, const Vec3& to, double seconds, double dt) {
    // Bounds the step of one frame: at 60 frames a second it is at most 8 / 60, about 0.13 m,
    // however far the point has leapt.
    constexpr double FASTEST = 8;  // m/s
    return from + limit_length((to - from) * float(ease_fraction(1 / seconds, dt)), float(FASTEST * dt));
}

Vec3 at(std::span<const PointKey> keys, double time) { return key_table::steady(keys, time, &PointKey::value); }

}  // namespace

// --- catching

Vec3 FpArms::_default_target(CatchKind kind) {
    const bool adaptive = _owner->catching().follows;
    if (kind == CatchKind::low) {
        if (_owner->avatar_skeleton()) _learn_body();
        // The owner's reference serves an adaptive catch, or a body whose pocket bone is not
        // known; otherwise the glove goes by the drawn body's own pocket.
        if (adaptive || _body_pocket < 0) return _to_view(_owner->manual_receive_reference());
        return _to_view(_owner->avatar_skeleton()->world_pose(_body_pocket).origin +
                        _body->world_transform().basis * Vec3(0.07f, 0, -0.18f));
    }
    if (adaptive) {
        if (_owner->catching().kind == CatchKind::backhand) return _to_view(_owner->manual_receive_reference());
        // Looking up raises the glove: at a pitch of 0.51, midway, it is at y 0, halfway from
        // -0.055 to 0.055. With the hint lost it waits lower, but from a pitch of 0.8 on both
        // heights are the same.
        const double high = smoothstep(0.22, 0.8, _owner->pitch());
        const bool lost = _owner->tracks_receive_hints() && !_owner->receive_hint();
        if (lost) return {-0.15, lerp(-0.17, 0.055, high), -0.52};
        return {-0.1, lerp(-0.055, 0.055, high), -0.52};
    }
    if (kind != CatchKind::jump) return {-0.1f, -0.04f, -0.4f};
    if (!_owner->catching().jump.over_wall) return {-0.1f, 0.015f, -0.37f};
    return {std::max(-0.22f, -0.0972f * _view.x), 0.075f, -0.54f};
}

// Of a ball that passes beside the picture, or farther than the arm is long, the glove takes what it can be seen at.
Vec3 FpArms::_into_picture(const Vec3& ball) const {
    const Vec3 shoulder = bone_camera(bones.arm.left.upper);
    return clamp_to_view(shoulder + limit_length(ball - shoulder, GLOVE_REACH));
}

// Glides wherever it leads.
Vec3 FpArms::_catch_target(CatchKind kind, const std::optional<Vec3>& prediction) {
    const bool adaptive = _owner->catching().follows;
    if (prediction && adaptive) {
        // The followed target is carried along the world's axes, so a turn of the camera does not
        // drag it and the glide smooths the rest. It starts from the last target in view, if there
        // is one, to avoid a leap. The product with axes on the right applies the transpose, which
        // turns it back into the view.
        const Basis axes = camera->world_transform().basis;
        const Vec3 wanted = axes * _into_picture(_to_view(*prediction));
        if (!_carried_target) _carried_target = _view_target ? axes * *_view_target : wanted;
        _carried_target = glide(*_carried_target, wanted, 0.045, pose_delta);
        _view_target = *_carried_target * axes;
        return *_view_target;
    }
    // Dropped here, so that a ball foretold again later is followed from where the glove is by
    // then.
    _carried_target.reset();
    Vec3 target = _default_target(kind);
    if (prediction) {
        target = _to_view(*prediction);
        target.z = std::min(target.z, float(lerp(-0.4, -0.34, smoothstep(-0.03, -0.07, target.y))));  // off the lens
    }
    target = adaptive && kind == CatchKind::low ? _into_picture(target) : clamp_to_view(target);
    // What is foretold of a ball leaps when it passes.
    const double lag = adaptive ? 0.09 : 0.05;
    _view_target = _view_target ? glide(*_view_target, target, lag, pose_delta) : target;
    return *_view_target;
}

// Poses both arms for one frame of a catch. A few weights derived from elapsed blend between the
// ready pose, the meeting point and the place where the ball is held; the glove is solved first
// and the bare hand is placed by it. A kind without a grip gives the ready pose and forgets the
// targets, so the next catch takes its first target without a glide.
void FpArms::update_pose(CatchKind kind, double elapsed, double duration, std::optional<Vec3> prediction) {
    refit_if_due();
    if (_grips.find(kind) == _grips.end()) {
        _low_wrist = 0;
        _pose_ready();
        _view_target.reset();
        _carried_target.reset();
        return;
    }
    const bool low = kind == CatchKind::low, wall = kind == CatchKind::jump && _owner->catching().jump.over_wall;
    const bool adaptive = _owner->catching().follows;
    if (_presentation != "Catch") _raised = 0;
    if (elapsed < _elapsed) _catching = CatchKind::none;  // pressed again: back to the ball's moment
    _elapsed = elapsed;
    _begin("Catch", 0.1, _owner->catching().kind, low);  // a backhand may turn out to be one
    _restore();
    _low_wrist = low;

    const double contact = catch_facts(kind).arms_contact;
    const double recovery = smoothstep(0, 0.22, std::max(duration - elapsed, 0.0));
    double raised = smoothstep(0, RAISE_TIME, elapsed) * recovery;
    double absorb = 0, gather = 0, cover = 0, closed = 0;  // 0..1: the glove gives, comes in, is covered, is closed
    if (wall) {
        raised = window(elapsed, 0, 0.14, 1.0, 1.5);
    } else if (adaptive) {
        // Stays up whatever the duration; absorb, gather, cover and closed remain 0, so the glove
        // neither gives nor is covered.
        raised = 1;
    } else {
        // The steps overlap after the contact. At 0.2 s past it the glove is closed and has given
        // fully, the bare hand is a little over half across, and the gathering, due from 0.22 s,
        // has not begun. Only closed and cover need recovery, since raise already takes the other
        // two back to the ready pose.
        absorb = smoothstep(contact, contact + 0.16, elapsed);
        gather = smoothstep(contact + 0.22, contact + 0.52, elapsed);
        cover = smoothstep(contact + 0.1, contact + 0.28, elapsed) * recovery;
        closed = smoothstep(contact, contact + 0.09, elapsed) * recovery;
    }
    // Pressed again or let go, he goes on from where his arms are.
    const double raise = _raised = move_toward(_raised, raised, RAISING * pose_delta);

    // Arms that come from below leave the field in sight.
    const double below = low || wall || _owner->is_diving() ? 0 : raise * (1 - gather);
    const auto elbow = [&](Side side, double lift) {
        const Vec3 hanging = _elbow_hint(side, lift), ahead = glm::transpose(_tilt) * RAISED_ELBOW;
        return lerp(hanging, ahead * Vec3(side == Side::L ? -1 : 1, 1, 1), below);
    };
    // Must come before the catch target is worked out, because that may measure the arm's reach
    // from the left shoulder as it then stands. The left side mirrors the right in x.
    for (const Side side : BOTH_SIDES) {
        const Vec3 from = RAISED_SHOULDER * Vec3(side == Side::L ? -1 : 1, 1, 1);
        _move_shoulder(side, lerp(bone_camera(bones.arm[side].upper), from, below));
    }

    const Vec3 met = _catch_target(kind, prediction) + Vec3(0, -0.025f, 0.075f) * float(absorb);
    const Vec3 held = _visible_pocket(_level({-0.1f, -0.3f, -0.42f})), idle = _ready_pocket();
    Vec3 along(-0.06f, 0.86f, -0.51f), normal(0, 0, -1);
    if (low) along = glm::normalize(Vec3(0.1f, 0.55f, -0.83f)), normal = {0, 0.83f, 0.55f};
    if (adaptive && _owner->catching().kind == CatchKind::backhand) {
        along = glm::normalize(Vec3(-0.78f, 0.36f, -0.51f));
        normal = glm::normalize(Vec3(0.3f, 0.15f, -0.94f));
    }
    along = lerp(along, _level({0, -0.18f, -0.98f}), 0.55 * gather);
    Vec3 palm = lerp(_resting(READY_NORMAL), normal, raise);
    // The sine is 0 when the glove is down or fully up, so both end poses stay as given; halfway
    // it adds the whole 0.8.
    if (low) palm.x += 0.8f * std::sin(float(PI * raise));  // turns up past the thumb's side
    _solve_glove(lerp(idle, lerp(met, held, gather), raise), lerp(_resting(READY_LONG), along, raise), palm, 0,
                 elbow(Side::L, 0));

    // Read after the glove is solved, so the bare hand goes by where the pocket really ended and
    // not by where it was wanted.
    const Vec3 pocket = bone_camera(bones.pocket);
    // Beside the way of the ball, which he sees come from above a low glove.
    const Vec3 waiting = pocket + (low ? Vec3(0.42f, 0, 0.03f) : Vec3(0.22f, -0.1f, 0.03f)),
               covering = pocket + Vec3(0.15f, low ? 0.11f : 0.035f, 0.045f);
    Vec3 hand = lerp(lerp(idle + _resting(READY_R_OFFSET), waiting, 0.65 * raise), covering, cover);
    Vec3 hand_along = lerp(_level({-0.15f, -0.5f, -0.85f}), {-0.6f, -0.25f, -0.76f}, cover);
    Vec3 hand_normal = lerp(_level({-0.1f, -0.8f, -0.4f}), {-0.05f, -0.95f, -0.2f}, cover);
    if (wall) {
        hand = lerp(hand, {0.3f, -0.36f, -0.32f}, raise);
        hand_along = {0.15f, -0.45f, -0.88f};
        hand_normal = {-0.9f, 0.2f, -0.3f};
    }
    _solve_arm(Side::R, hand, hand_along, hand_normal, cover, elbow(Side::R, cover));
    _close(kind, lerp(0.18, 0.62, closed), raise * lerp(adaptive ? 0.08 : 0.28, 1, cover), raise);
    _end();
}

// --- throwing

void FpArms::_turn_shoulders(const Vec3& torso) {
    // Treats each shoulder as a point 0.22 m beside the spine and moves it by what the turn
    // changes: a yaw of 0.41 shifts one by about 0.22 * sin 0.41 = 0.09 m along the view and the
    // other as far the opposite way. Tilt lifts one and lowers the other; lean moves both alike.
    for (const Side side : BOTH_SIDES) {
        const float away = side == Side::L ? -1 : 1, tilt = torso.y, lean = torso.z;
        const Vec3 arm(0.22f * away, 0, 0);
        const Vec3 shift = turn_y(torso.x) * arm - arm + Vec3(-0.4f * lean, away * tilt, -lean);
        _move_shoulder(side, bone_camera(bones.arm[side].upper) + _level(shift));
    }
}

// Poses a throw from the key tables, with t at 0 on the release. The shoulders turn first, then
// the glove and the throwing arm are solved, and over the last 0.19 s of the duration the result
// fades into the ready pose.
void FpArms::update_throw(double elapsed, double duration, double release) {
    _begin("Throw", 0.22);
    refit_if_due();
    _restore();
    // Kept before the shoulders turn: the ready pose at the end is solved from these, free of the
    // throw's twist.
    _hung = skeleton->poses();
    const double t = elapsed - release, recovery = smoothstep(duration - 0.19, duration, elapsed);
    _turn_shoulders(at(THROW_TORSO, t));

    const double aim = window(t, -0.52, -0.25, -0.19, 0.15);  // the glove arm points to the target
    _solve_glove(lerp(_level(at(THROW_L, t)), _ready_pocket(), recovery),
                 _level(lerp(Vec3(-0.05f, -0.55f, -0.84f), Vec3(-0.1f, 0.55f, -0.83f), aim)),
                 _level(lerp(Vec3(0, 0.8f, -0.55f), Vec3(0.6f, 0.1f, -0.8f), aim)), 0.45 * aim);

    const auto arm = [&](Vec3 ArmKey::*column) {
        return _level(key_table::steady(std::span<const ArmKey>(THROW_R), t, column));
    };
    const Vec3 hand = arm(&ArmKey::hand), along = arm(&ArmKey::along), normal = arm(&ArmKey::normal);
    const double lead = window(t, -0.53, -0.16, 0.05, 0.39), across = smoothstep(-0.06, 0.19, t),
                 cover = lerp(0.42, 0.96, lead);
    const Vec3 elbow(lerp(0.3, 0.13, across), lerp(-0.31, 0.14, lead), lerp(0.09, -0.27, across));
    _solve_arm(Side::R, hand, along, normal, cover, elbow);
    const double take = window(t, -0.99, -0.88, -0.74, -0.58);  // the ball, out of the glove
    if (take > 0) {
        // Needs the arm solved just above: it measures how far the palm is from the wrist in that
        // pose, then solves again so that the palm, not the wrist, comes to the pocket.
        const Vec3 palm = _to_view(right_hand_world()) - bone_camera(bones.arm.right.end);
        _solve_arm(Side::R, lerp(hand, bone_camera(bones.pocket) - palm + Vec3(0.018f, 0.015f, 0.014f), take), along,
                   normal, cover, elbow);
    }
    _close(CatchKind::plain, 0.55, window(t, -0.94, -0.78, -0.025, 0.11));

    // Both poses are finished before they are mixed, so the throw is set aside, the ready pose
    // solved from the untwisted shoulders, and the two blended by recovery.
    if (recovery > 0) {
        _thrown = skeleton->poses();
        skeleton->set_poses(_hung);
        _solve_ready();
        skeleton->edit_poses([&](std::vector<BonePose>& poses) { blend_from(_thrown, poses, recovery); });
    }
    _end();
}

// One smooth curve through evenly counted keys, however far apart in time.
Vec3 FpArms::toss_path(double time) {
    // A Catmull-Rom curve: it goes through p1 at u 0 and p2 at u 1, and the outer keys only shape
    // the bend. Halfway it is (9 * (p1 + p2) - p0 - p3) / 16; between the keys at -0.1 and 0 that
    // puts y at about -0.327, where a straight line has -0.32.
    const auto now = key_table::segment(std::span<const PointKey>(TOSS_L), time);
    const Vec3 &p0 = now.previous.value, &p1 = now.from.value, &p2 = now.to.value, &p3 = now.following.value;
    const float u = float(now.way);
    return 0.5f * (2.0f * p1 + (p2 - p0) * u + (2.0f * p0 - 5.0f * p1 + 4.0f * p2 - p3) * u * u +
                   (3.0f * p1 - p0 - 3.0f * p2 + p3) * u * u * u);
}

void FpArms::update_glove_toss(double elapsed, double release) {
    _begin("GloveToss", 0.12);
    _restore();
    // Only the pocket's place follows the curve; the glove's directions stay fixed for the whole
    // toss, and the right hand is tucked out of its way.
    _solve_glove(_level(toss_path(elapsed - release)), _level({0.08f, 0.45f, -0.89f}), _level({0, 0.88f, 0.47f}));
    _solve_arm(Side::R, _level(TUCKED_HAND), _level(READY_R_LONG), _level(READY_R_NORMAL), 0.25);
    _low_wrist = 0.5;
    _end();
}

// --- the bare hand

void FpArms::update_barehand(const Vec3& target, bool held) {
    // Catching the ball changes the name, so receiving and holding are two presentations. While
    // receiving, the hand goes to the world target, converted anew in each call; once held, it
    // goes to a fixed place in front of him.
    _begin(held ? "BareHold" : "BareReceive", 0.16);
    _restore();
    _solve_glove(_level({-0.34f, -0.3f, -0.33f}), _level(READY_LONG), _level(READY_NORMAL));  // out of the way
    _solve_ball_hand(held ? _level({0.17f, -0.28f, -0.38f}) : _to_view(target), _level({-0.08f, -0.35f, -0.93f}),
                     _level({0, 1, 0}), 0.8);
    _close(CatchKind::plain, held ? 0.55 : 0.18, 1);
    _low_wrist = 0;
    _end();
}
