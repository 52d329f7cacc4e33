// The ball in his hand, and the rarer plays: over the fence, with the bare hand, out of the glove, down to a runner,
// with a foot on the bag. Skeleton frame unless said.
#include "scripts/ball/ball_physics.h"
#include "scripts/characters/bone_ik.h"
#include "scripts/characters/fp_arms.h"
#include "scripts/characters/player.h"

using namespace engine;

// Poses the rarer plays on top of what the skeleton already holds, and keeps the state they start
// from. Starting methods such as begin_barehand, play_glove_toss and set_base_stretch only check
// conditions and fill _held, _catch, _throw or _stretch; the _pose methods read these later and
// return at once if their play is not on. Points given in the body's or the world's frame are
// brought into the skeleton's before a limb is solved. The glove toss shares the clock and the
// release of the other throws.
static constexpr double TOSS_LENGTH = 0.86, TOSS_RELEASE = 0.36;  // s
static constexpr float STRIDE = 1.22f;                            // m from the bag to the reaching foot
static constexpr double TURN = 6;                                 // rad/s of that leg

static float level_distance(const Vec3& a, const Vec3& b) { return glm::length(Vec2(a.x - b.x, a.z - b.z)); }

void Player::new_play() {
    if (_throw.tosses()) end_throw();  // nothing is left of it that could go on
    // A throw by hand may play on to its end, but with release_pending cleared a release not yet
    // emitted is dropped, and with held cleared its clock no longer waits.
    _throw.release_pending = _throw.style.held = false;
    _catch.bare = _catch.jump.over_wall = false;
    lose_ball();
}

void Player::take_ball(bool bare) {
    _held = {};
    _held.ball = true;
    _held.bare = bare;
    // The place in the world is kept so that _pose_barehand can lead the hand from there to the
    // chest without a jump.
    if (bare) _held.taken_at = throw_hand_world();
    release_catch();
    _reach.locked = true;
}

// --- over the fence

bool Player::near_outfield_wall() const {
    const Vec3 feet = world_position();
    // Only the quarter of the field around -z counts, beyond 45 m: feet at (30, -60) are 0.46 rad
    // off the axis and pass, as the bound is 0.785.
    if (feet.z >= -45 || std::abs(std::atan2(feet.x, -feet.z)) >= PI / 4) return false;
    // Wider than the 2 m at which _keep_eye_inside_fence begins to draw the eye in, so that fade
    // starts from nothing.
    return ball_physics::wall_radius(feet.x, feet.z) - glm::length(Vec2(feet.x, feet.z)) < 2.4;
}

void Player::_pose_wall_reach() {
    if (!_catch.jump.over_wall) return;
    double weight = smoothstep(0, 0.18, _catch.time);
    // A negative landed means he has not come down yet; after landing the reach fades within 0.22
    // s.
    if (_catch.jump.landed >= 0) weight *= 1 - smoothstep(0, 0.22, _catch.time - _catch.jump.landed);
    const Vec3 now = normalized_or(_at(_bones.arm.left.upper) - _at(_bones.clavicle.left), {1, 0, 0});
    // The collarbone goes 0.48 of the way to upright: a level one rises by about 43 degrees. The
    // arm is carried along with it.
    bone_ik::turn(*_skeleton, _bones.clavicle.left, shortest_arc(now, slerp(now, {0, 1, 0}, 0.48 * weight)));
}

// --- with the bare hand

bool Player::begin_barehand() {
    if (_paused || _loading || _held.ball || _throw || is_diving()) return false;
    hold_catch(CatchKind::plain);
    // Read back from _catch instead of taken for granted, so bare stays false if no held catch
    // came about.
    _catch.bare = _catch && _catch.held;
    return _catch.bare;
}

void Player::_pose_barehand() {
    if (_throw || !bare_handed()) return;
    const auto local = [this](const Vec3& in_body) { return _skeleton->to_local(to_world(in_body)); };
    Vec3 target = local({0.18f, 1.16f, -0.34f});
    // Before the chest, also while he still stoops.
    target.y = std::min(target.y, _at(_bones.arm.right.upper).y - 0.25f);
    double weight = 1;
    if (_held.bare) {
        // The ball is in his hand already, so the weight stays 1 and the target itself travels,
        // from where he took it to the chest, in 0.22 s.
        target = lerp(_skeleton->to_local(_held.taken_at), target, smoothstep(0, 0.22, _held.time));
    } else {
        target = _skeleton->to_local(_glove_to.value_or(manual_receive_reference()));
        weight = smoothstep(0, 0.16, _catch.held_for);
    }
    _place_hand(Side::R, target, weight);
    // The glove is out of the way and hangs, however low he is.
    Vec3 aside = local({-0.42f, 1.0f, -0.2f});
    aside.y = std::min(aside.y, _at(_bones.arm.left.upper).y - 0.4f);
    _place_hand(Side::L, aside, weight);
}

// --- out of the glove

bool Player::play_glove_toss(const Vec3& target) {
    if (_loading || _paused || _throw || !_held.ball || _held.bare) return false;
    Throw next;
    next.kind = Throw::Kind::toss;
    // Held makes the clock wait 0.24 s before the release, here at 0.12 s, until release_throw
    // lets it go on. Without turns his yaw and pitch are left alone.
    next.style = {.turns = false, .held = true};
    next.length = TOSS_LENGTH;
    next.release = TOSS_RELEASE;
    _begin_throw(std::move(next), target);
    return true;
}

void Player::_pose_glove_toss() {
    const double out = 1 - smoothstep(TOSS_LENGTH - 0.16, TOSS_LENGTH, _throw.time);
    // Full at 0.12 s, just where a held toss waits, and fading out from 0.70 s to 0.86 s.
    const double weight = smoothstep(0, 0.12, _throw.time) * out;
    const auto local = [this](const Vec3& in_body) { return _skeleton->to_local(to_world(in_body)); };
    const Vec3 pocket = local(FpArms::toss_path(_throw.time - _throw.release) + Vec3(0, 1.48f, 0));
    // _place_hand moves the wrist, so the present offset from wrist to pocket is taken off to
    // bring the pocket onto the path.
    _place_hand(Side::L, pocket - (_at(_bones.pocket) - _at(_bones.arm.left.end)), weight);
    _place_hand(Side::R, local({0.25f, 1.1f, -0.24f}), weight);
}

// --- down to a runner

void Player::reach_for_runner(std::optional<Vec3> place) {
    _tag.held = place.has_value();
    // Without a place only held is cleared; the last target stays.
    if (place) _tag.target = place;
}

void Player::reach_home(const Vec2& aim, bool held) {
    _tag.set_input(aim, held);
    const Basis& eye = _camera->world_transform().basis;
    if (held) _tag.command(world_position(), -eye[2], eye[0]);
}

// --- with a foot on the bag

void Player::set_base_stretch(std::optional<Vec3> base, std::optional<Vec3> receive) {
    const bool busy = is_diving() || _throw || ground_speed() > 1.6;
    if (!base || busy || level_distance(*base, world_position()) > 0.85f) {
        clear_base_stretch();
        return;
    }
    // The foot is chosen once for a bag, the nearer one, the left on a tie. Chosen anew in each
    // call, it could change while the legs move.
    if (!_stretch.anchor || glm::distance(*_stretch.anchor, *base) > 0.1f) {
        const auto from_bag = [&](Side side) {
            return level_distance(_skeleton->world_pose(_bones.leg[side].end).origin, *base);
        };
        _stretch.foot = from_bag(Side::L) <= from_bag(Side::R) ? Side::L : Side::R;
    }
    _stretch.anchor = base;
    _stretch.receive = receive;
}

void Player::clear_base_stretch() {
    _stretch.anchor.reset();
    _stretch.receive.reset();
}

bool Player::_stretches() const {
    return _stretch.anchor && _catch && !is_diving() && !_throw && ground_speed() < 1.6;
}

// Before anything is posed: he gets up from where he is.
void Player::_end_base_stretch() {
    if (_stretch.weight == 0 || _stretches()) return;
    // Must come before the new pose is written: begin copies the skeleton as it stands, still
    // stretched.
    _taken_over.begin(*_skeleton, 0.3);
    _stretch.weight = 0;
}

void Player::_pose_base_stretch(double dt) {
    if (!_stretches()) return;
    _stretch.weight = move_toward(_stretch.weight, 1, 4 * dt);
    const float weight = float(smoothstep(0, 1, _stretch.weight));
    const Limb &planted = _bones.leg[_stretch.foot], &reaching = _bones.leg[other(_stretch.foot)];
    const Vec3 anchor = _skeleton->to_local(*_stretch.anchor + Vec3(0, 0.065f, 0));
    if (level_distance(_at(planted.end), anchor) > 0.75f) return;

    std::optional<Vec3> receive;
    if (_stretch.receive) receive = _skeleton->to_local(*_stretch.receive);
    Vec3 wanted = _skeleton->to_local(to_world({0, 0, -1}));
    // With the ball less than 5 cm from the bag in plan there is no usable direction, so he
    // reaches the way he faces.
    if (receive && level_distance(*receive, anchor) >= 0.05f) wanted = *receive - anchor;
    // The ball's place may change at once, his leg not.
    const double direction = std::atan2(wanted.x, wanted.z), most = TURN * dt;
    // The weight is at most 4 * dt only in the first step, which takes the direction outright.
    // Later steps turn by up to 6 rad/s, 0.1 rad in 1/60 s, the shorter way round.
    if (_stretch.weight <= 4 * dt) _stretch.way = direction;
    _stretch.way += clamp(wrap_angle(direction - _stretch.way), -most, most);
    const Vec3 way(float(std::sin(_stretch.way)), 0, float(std::cos(_stretch.way)));

    // Taken before the pelvis moves, since the legs hang from it and would carry the feet along.
    const Feet feet = _feet();
    const Transform &stays = feet[_stretch.foot].place, &goes = feet[other(_stretch.foot)].place;
    const Vec3 goal = Vec3(anchor.x, goes.origin.y, anchor.z) + way * STRIDE;
    const Vec3 hip = _at(_bones.pelvis);
    // The lower the ball, the deeper he goes: a height of 1.0 gives 0.25 m. From about 1.27 up it
    // is 0.1 m, below about 0.72 it is 0.4 m.
    const float deep = receive ? clamp((1.45f - receive->y) * 0.55f, 0.1f, 0.4f) : 0.38f;
    const float drop = _stretch.drop =
        _stretch.weight <= 4 * dt ? deep : move_toward(_stretch.drop, deep, float(2 * dt));
    // The hips come to rest about 0.63 m from the bag, a little past the middle of the stride.
    _move_pelvis((Vec3(anchor.x, hip.y - drop, anchor.z) + way * (0.52f * STRIDE) - hip) * weight);
    const auto step = [&](const Limb& leg, const Transform& from, const Vec3& to, float knee) {
        const Vec3 foot = lerp(from.origin, to, weight);
        const Vec3 pole = lerp(_at(leg.lower), foot + Vec3(0, 0.4f, 0) + way * knee, weight);
        bone_ik::solve(*_skeleton, leg, foot, pole);
        // Solving the leg turns the foot too, so its old orientation is put back.
        bone_ik::set_rotation(*_skeleton, leg.end, from.basis);
    };
    step(planted, stays, anchor, -0.25f);
    step(reaching, goes, goal, 0.45f);

    const Vec3 across = glm::cross(Vec3(0, 1, 0), way);
    const double lean = 0.34 * weight;
    _bend(_bones.spine, across, 0.55 * lean);
    _bend(_bones.chest, across, 0.45 * lean);
    // Spine and chest together lean 0.34 rad towards the ball; the neck takes back 0.15 so that
    // the head stays up.
    _bend(_bones.neck, across, -0.45 * lean);
}
