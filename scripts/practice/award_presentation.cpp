/*
 * Plays the short scene in which a batter reacts, takes off his shin guard, lays down the bat and
 * is free to go. begin() stores the starting pose and places, and advance() moves one clock along
 * them, which _moment() splits into shares for reaction, guard and bat. Each step poses the body
 * first, since bat and guard follow its hands. What he lets go moves over to this node and falls
 * here. A completed scene stays active until finish() or reset(), and only reset() gives bat and
 * guard back.
 */
#include "scripts/practice/award_presentation.h"

#include "scripts/characters/pose_transition.h"

using namespace engine;

namespace {

constexpr double GUARD_TIME = 1.5, BAT_TIME = 1.2, SETTLE = 0.45;  // s
constexpr double GRAVITY = 9.81;
constexpr float REACH = 0.16f;                  // m at which the hand has the guard
constexpr float GUARD_LIES = 0.09f, BAT_LIES = 0.04f;  // m above the ground
constexpr float TOP_HAND = 0.195f, CARRIED = 0.11f;    // m up the handle
// The direction from knob to tip in the bat's own space; times the bat's basis it gives where the
// bat points.
const Vec3 AXIS = glm::normalize(BatterActor::TIP - BatterActor::KNOB);

void give(Node3D& thing, Node3D& owner) {
    // Read before the move and set again after it, so that the thing does not jump when its parent
    // changes.
    const Transform place = thing.world_transform();
    thing.move_to(owner);
    thing.set_world_transform(place);
}

}  // namespace

AwardPresentation::AwardPresentation(BatterActor& body) : Node3D("AwardPresentation"), _body(body) {}

double AwardPresentation::_reaction_time() const { return _scene.kind == Kind::walk ? 0.35 : 0.65; }

// A walk with a guard takes 0.35 + 1.5 + 1.2 = 3.05 s, one without it 1.55 s. For body_contact the
// scene is the reaction alone.
double AwardPresentation::duration() const {
    if (_scene.kind == Kind::body_contact) return _reaction_time();
    return _reaction_time() + (_scene.has_guard ? GUARD_TIME : 0) + BAT_TIME;
}

// Refused while a scene is active, even a completed one, and for a body without a skeleton. The
// touched point comes in world space and is kept in the skeleton's.
bool AwardPresentation::begin(Kind kind, std::optional<Vec3> touched) {
    if (active || !_body.skeleton) return false;
    // Comes before the scene is filled: it gives back what the last one took and then clears all
    // of its data.
    reset();
    if (!_rig) _rig = std::make_unique<PitchPose>(*_body.skeleton, _body.hand_frames);
    _scene.kind = kind;
    _scene.has_guard = kind != Kind::body_contact && _body.shin_guard && _body.shin_guard_equipped;
    _scene.touched = touched ? _body.skeleton->to_local(*touched) : Vec3(0, 1.05f, 0.12f);
    _scene.from = _body.skeleton->poses();
    _scene.pelvis = _rig->origin(_body.bones.pelvis);
    for (const Side side : BOTH_SIDES) _scene.feet[side] = _rig->origin(_body.bones.leg[side].end);
    if (_body.bat) _scene.bat_from = _body.bat->world_transform();
    return active = true;
}

// Leaves bat and guard where they lie; they still belong to this node until reset().
void AwardPresentation::finish() { active = false; }

void AwardPresentation::reset() {
    active = completed = false;
    if (_scene.bat.released) give(*_body.bat, _body);
    if (_scene.guard.taken) {
        give(*_body.shin_guard, _body);
        // Set before the update, which should find the guard on the leg again.
        _body.guard_attached = true;
        _body.update_batting_guard();
    }
    // Cleared last, because the flags above tell what has to be given back.
    _scene = {};
}

// The three shares run one after the other. In a walk with a guard, at age 2.45 s, 2.1 s have
// passed since the reaction: guard is 1 and bat is (2.1 - 1.5) / 1.2 = 0.5.
AwardPresentation::Moment AwardPresentation::_moment() const {
    const double reacted = _scene.age - _reaction_time(), bat = reacted - (_scene.has_guard ? GUARD_TIME : 0);
    Moment now{};
    now.reaction = clamp(_scene.age / _reaction_time(), 0.0, 1.0);
    if (_scene.has_guard) now.guard = clamp(reacted / GUARD_TIME, 0.0, 1.0);
    if (_scene.kind != Kind::body_contact) now.bat = clamp(bat / BAT_TIME, 0.0, 1.0);
    // He is fully down from 0.35 to 0.82 of the guard's time and upright again at its end, before
    // the bat's share begins.
    now.bend = smoothstep(0, 0.35, now.guard) * (1 - smoothstep(0.82, 1, now.guard));
    now.lower = smoothstep(0, 0.38, now.bat) * (1 - smoothstep(0.7, 1, now.bat));
    return now;
}

void AwardPresentation::advance(double dt) {
    if (!active || completed) return;
    // A negative dt counts as none, and the age stops at the duration, so a long last step still
    // ends in the final pose.
    _scene.age = std::min(_scene.age + std::max(dt, 0.0), duration());
    const Moment now = _moment();
    _pose(now);
    if (_body.bat && !_scene.bat.released) _carry_bat();
    if (_scene.has_guard) {
        _take_guard(now);
        if (_scene.guard.released) _drop_guard(dt);
    }
    // Checked after the bat was carried, so its fall starts from the place it had in the hand. The
    // remaining 0.42 of 1.2 s gives it about half a second to come down.
    if (_body.bat && now.bat >= 0.58 && !_scene.bat.released) {
        _scene.bat.released = true;
        give(*_body.bat, *this);
    }
    if (_scene.bat.released) _drop_bat(dt);
    completed = _scene.age >= duration();
}

// --- the body

void AwardPresentation::_pose(const Moment& now) {
    const double bend = now.bend, lower = now.lower;
    // Half a sine wave: nothing at both ends of the reaction and most in its middle, 5.5 cm back,
    // or 1.2 cm for a walk.
    const double recoil = std::sin(now.reaction * PI) * (_scene.kind == Kind::walk ? 0.012 : 0.055);
    // Mirrors the x offsets, so one set of numbers serves whichever hand is free.
    const float side = _free() == Side::L ? 1 : -1;
    const PlayerBones& bones = _body.bones;
    _rig->root_at(_scene.pelvis + Vec3(0, -0.56 * bend - 0.18 * lower, -recoil), {0, 0, 0.9 * recoil});
    for (const int bone : {bones.spine, bones.chest}) _rig->orient(bone, {0.18 * bend + 0.08 * lower, 0, 0});
    _rig->orient(bones.neck, {-0.16 * bend, 0, 0});
    for (const Side leg : BOTH_SIDES) {
        // The feet stay where they were at the start while the pelvis sinks, and so the knees have
        // to bend.
        const Vec3& foot = _scene.feet[leg];
        _rig->leg(leg, foot, foot + Vec3(leg == Side::L ? 0.2f : -0.2f, 0.3f, 0.35f));
    }
    _rig->arm(_free(), _free_hand(now, side), {0.48f * side, 1 - 0.35 * bend, 0.22f}, {0, -0.85f, 0.32f}, {0, 0, -1});
    _rig->arm(other(_free()), {-0.29f * side, 0.94 - 0.16 * bend - 0.31 * lower, 0.22f},
              {-0.49f * side, 0.94 - 0.2 * lower, 0.19f}, {0, -0.8f, 0.4f}, {0, 0, -1});
    // Blends from the stored pose into the one just built during the first 0.45 s, or he would
    // jump into it.
    _body.skeleton->edit_poses([&](auto& poses) { blend_from(_scene.from, poses, smoothstep(0, SETTLE, _scene.age)); });
    // Has to follow the blend, as the guard's place depends on the final leg.
    _body.update_batting_guard();
}

// To where it hurts, to the guard on the shin, and with it to the ground.
Vec3 AwardPresentation::_free_hand(const Moment& now, float side) const {
    Vec3 hand(0.27f * side, 1.04 - 0.15 * now.lower, 0.18f);
    if (_scene.kind != Kind::walk && now.reaction < 1) {
        // Keeps the target within a box in front of the body, so that the hand does not reach for
        // a point behind his back or at his feet.
        const Vec3 hurts = glm::clamp(_scene.touched, Vec3(-0.3f, 0.7f, -0.05f), Vec3(0.3f, 1.63f, 0.36f));
        hand = lerp(hand, hurts, 0.85 * std::sin(now.reaction * PI));
    }
    if (now.guard <= 0) return hand;
    const Limb& leg = _body.bones.leg[_free()];
    const Vec3 shin = lerp(_rig->origin(leg.lower), _rig->origin(leg.end), 0.45) + Vec3(0, 0, 0.09f);
    const double away = 1 - smoothstep(0.82, 1, now.guard);  // he comes up again
    const Vec3 beside = _scene.feet[_free()] + Vec3(0.12f * side, 0.2f, 0.34f);  // of his shoe
    // At the shin by 0.34, beside the shoe from 0.48 to 0.76, and back up from 0.82 on. The limits
    // in _take_guard are tuned to this: it is grasped from 0.4 and let go at 0.84, so a change
    // here needs one there.
    const Vec3 low = lerp(lerp(hand, shin, smoothstep(0, 0.34, now.guard)), beside, smoothstep(0.48, 0.76, now.guard));
    return lerp(hand, low, away);
}

// --- what he holds

// In the one hand it turns from where it was to his side.
void AwardPresentation::_carry_bat() {
    const Side hand = other(_free());
    const float side = _free() == Side::L ? 1 : -1;
    const double share = smoothstep(0, SETTLE, _scene.age);
    const Vec3 wanted =
        orthonormalized(_body.world_transform().basis) * glm::normalize(Vec3(-0.97f * side, -0.2f, 0.14f));
    const Quat turn = shortest_arc(glm::normalize(_scene.bat_from.basis * AXIS), wanted);
    // The turn is applied in world space on top of the starting basis: at share 0 the bat is as it
    // was, at share 1 it points to his side.
    const Basis basis = basis_of(slerp(Quat(1, 0, 0, 0), turn, share)) * _scene.bat_from.basis;
    const float up = float(lerp(TOP_HAND, CARRIED, share) + _body.grip_offset);
    const Vec3 grip = _body.skeleton->to_world(_body.handle_in(hand));
    // Chooses the origin so that the point "up" metres from the knob lies in the hand. That point
    // slides from 0.195 to 0.11 while he lets go with the other hand.
    _body.bat->set_world_transform({basis, grip - basis * (BatterActor::KNOB + AXIS * up)});
    const Vec3 knob = _body.skeleton->to_local(_body.bat->to_world(BatterActor::KNOB));
    const Vec3 tip = _body.skeleton->to_local(_body.bat->to_world(BatterActor::TIP));
    // Done last, as the fingers close around the bat where it now is.
    _body.close_fingers(hand, knob, glm::normalize(tip - knob));
}

void AwardPresentation::_drop_bat(double dt) {
    Node3D& bat = *_body.bat;
    Vec3& velocity = _scene.bat.velocity;
    velocity.y -= float(GRAVITY * dt);
    Transform place = bat.world_transform();
    place.origin += velocity * float(dt);
    // It turns about its middle until it lies flat.
    const Vec3 middle = (BatterActor::KNOB + BatterActor::TIP) * 0.5f, held = place * middle;
    const Vec3 axis = glm::normalize(place.basis * AXIS), flat = normalized_or(Vec3(axis.x, 0, axis.z), {1, 0, 0});
    // Takes 8 * dt of the remaining angle, about 13 percent in a step of 1/60 s. The clamp keeps a
    // step longer than 0.125 s from turning it past flat.
    place.basis = basis_of(slerp(Quat(1, 0, 0, 0), shortest_arc(axis, flat), clamp(8 * dt, 0.0, 1.0))) * place.basis;
    // Puts the middle back where it was, since turning the basis alone would swing the bat about
    // its origin.
    place.origin = held - place.basis * middle;
    // The lower of the two ends decides: one at 0.01 m lifts the whole bat by 0.03 m and ends its
    // fall.
    const float low = std::min((place * BatterActor::KNOB).y, (place * BatterActor::TIP).y);
    if (low < BAT_LIES) {
        place.origin.y += BAT_LIES - low;
        velocity = Vec3(0.0f);
    }
    bat.set_world_transform(place);
}

void AwardPresentation::_take_guard(const Moment& now) {
    Dropped& guard = _scene.guard;
    Node3D& node = *_body.shin_guard;
    const Vec3 hand = _body.skeleton->world_pose(_body.bones.arm[_free()].end).origin;
    // Both the time and the distance must fit. If the hand never comes within REACH, the guard is
    // not taken and stays on the leg.
    if (!guard.taken && now.guard >= 0.4 && now.guard < 0.84 && glm::distance(hand, node.world_position()) <= REACH) {
        guard.taken = true;
        // The gap at the moment of the grasp is kept, so that the guard does not snap into the
        // hand.
        guard.from_hand = node.world_position() - hand;
        // _pose updates the guard in every step and has to know that it is no longer on the leg.
        _body.guard_attached = false;
        give(node, *this);
    }
    if (!guard.taken || guard.released) return;
    node.set_world_position(hand + guard.from_hand);
    if (now.guard < 0.84) return;
    guard.released = true;  // with a push aside
    guard.velocity = _body.world_transform().basis * Vec3(_free() == Side::L ? 0.5f : -0.5f, 0, 0.9f);
}

void AwardPresentation::_drop_guard(double dt) {
    Node3D& node = *_body.shin_guard;
    Vec3& velocity = _scene.guard.velocity;
    velocity.y -= float(GRAVITY * dt);
    Vec3 at = node.world_position() + velocity * float(dt), turned = node.rotation();
    // At 4 radians per second a quarter turn takes about 0.4 s.
    turned.z = float(move_toward(turned.z, PI / 2, 4 * dt));  // onto its side
    node.set_rotation(turned);
    if (at.y < GUARD_LIES) {
        at.y = GUARD_LIES;
        velocity = Vec3(0.0f);
    }
    node.set_world_position(at);
}
