/*
 * Poses an umpire from the age of his last call. setup gives him his voice and the soft foot
 * shadows and leaves the body to _wear_body; until that has made the rig, _pose returns at once
 * and a call changes only state and voice. judge merely notes the call and sets its age to 0.
 * advance then lets the age grow, moves the crouch and has _pose place trunk and legs, ask
 * _gesture where the hands belong at that age, and let the shown hands follow. A gesture needs no
 * ending of its own, as its weights fall back to 0 with age.
 */
#include "scripts/characters/umpire.h"

#include "engine/os/arrival.h"
#include "engine/visual/model.h"
#include "scripts/characters/bone_ik.h"
#include "scripts/players/player_materials.h"
#include "scripts/players/zentrofal_equipment.h"

using namespace engine;

namespace {

constexpr double SAME_CALL = 2.4;                      // s in which a call without an event is not repeated
// The longest gestures are over at 2.4 s, so he sinks again only when his arms are down. For
// play_ball he begins at 1.2 s, while the pointing arm is on its way back until 1.5 s.
constexpr double CALL_LENGTH = 2.45, PLAY_LENGTH = 1.2;  // s that he stands upright for it

// 0, up to 1 between the first two ages, back to 0 between the last two; s.
double pulse(double age, double from, double full, double until, double gone) {
    return smoothstep(from, full, age) * (1 - smoothstep(until, gone, age));
}

constexpr double UPRIGHT = 0.985, CROUCHED = 0.785;      // m, the hips; upright the knees are all but straight

double outwards(Side side) { return side == Side::L ? 1 : -1; }

}  // namespace

void Umpire::setup(const HandFrames& hand_frames, bool behind_plate) {
    plate_umpire = behind_plate;
    voice = &add(std::make_unique<UmpireVoice>());
    voice->set_position({0, 1.65f, 0});
    visible = false;
    join_group("umpires");

    const auto shade = std::make_shared<ShaderMaterial>("ball_shadow");
    shade->blend = Blend::alpha;
    Surface spot = shapes::flat_quad(1, 1);
    spot.material = shade;
    const auto mesh = Mesh::of(std::move(spot));
    for (const Side side : BOTH_SIDES) {
        _foot_shadows[side] = &make<MeshInstance>(side == Side::L ? "FootContactL" : "FootContactR", mesh);
        _foot_shadows[side]->shadows = ShadowMode::off;
        _foot_shadows[side]->set_scale({0.26f, 1, 0.38f});
    }
    crouch = plate_umpire ? 0.75 : 0.28;
    // The lambda keeps a copy of hand_frames, so the caller's need not live until the body is put
    // on.
    arrival::then(*this, [this, hand_frames] { _wear_body(hand_frames); });
}

void Umpire::_wear_body(const HandFrames& hand_frames) {
    auto body = models::instance("assets/zentrofal/Umpire_Game.glb");
    auto* skeleton = body ? body->find_first<Skeleton>() : nullptr;
    // Without a model or skeleton, rig stays null: he can still judge and shout, but has no body.
    if (!skeleton) return;
    body->marks.set("is_umpire", true);
    player_materials::apply(*body);
    model = &add(std::move(body));
    rig = std::make_unique<PitchPose>(*skeleton, hand_frames);
    if (plate_umpire) {
        zentrofal_equipment::attach_prop(*skeleton, "Head", "Umpire_Mask", {Basis(0.9f), {0, 1.68f, 0.055f}},
                                         "UmpireMask");
        zentrofal_equipment::attach_prop(*skeleton, "Pelvis", "Ball_Pouch", Transform(Vec3(-0.24f, 1.01f, 0.015f)),
                                         "UmpireBallPouch");
    }
    // Collected once, after mask and pouch are attached; set_close_shadows reaches only the meshes
    // in this list.
    _meshes = model->all<MeshInstance>();
    for (MeshInstance* mesh : _meshes) {
        mesh->layers = layers::world;
        // set_close_shadows may have been called before there were meshes; then it only stored the
        // wish, which is met here.
        mesh->shadows = _close_shadows ? ShadowMode::on : ShadowMode::off;
    }
    _pose(0);
}

void Umpire::set_active(bool on) {
    visible = on;
    set_frame_steps(on);
    // Hiding him ends the watching and the shout but keeps call_kind and call_age; reset_call is
    // what forgets the call.
    if (on) return;
    observing = false;
    voice->stop();
}

void Umpire::set_close_shadows(bool on) {
    if (on == std::exchange(_close_shadows, on)) return;
    for (MeshInstance* mesh : _meshes) mesh->shadows = on ? ShadowMode::on : ShadowMode::off;
}

void Umpire::face(const Vec3& world_point) {
    const Vec3 way = world_point - world_position();
    // Only the yaw changes, whatever the point's height. With z ahead, a point straight along x
    // gives atan2(1, 0), a quarter turn. Very near points are left out because their direction
    // means little.
    if (std::hypot(way.x, way.z) >= 0.1f) set_rotation({0, std::atan2(way.x, way.z), 0});
}

bool Umpire::judge(Verdict call, int64_t event_id, bool play_voice) {
    if (call == Verdict::none) return false;
    // With an event id only the id counts: a new event may bring the same call at once, and event
    // 7 told twice shows once. Without one, a strike 1 s after a strike is dropped, but an out is
    // taken, and so is a strike after 2.4 s.
    if (event_id >= 0 ? event_id == last_event : call == call_kind && call_age < SAME_CALL) return false;
    last_event = event_id;
    call_kind = call;
    call_age = 0;
    observing = false;
    // Hidden or outside the tree he stays silent, yet the call counts as made and its gesture
    // runs.
    if (play_voice && is_inside_tree() && visible_in_tree()) voice->say(call);
    return true;
}

void Umpire::reset_call() {
    call_kind = Verdict::none;
    // Beyond the end of the gestures and of CALL_LENGTH, so nothing is left to play out.
    call_age = 10;
    last_event = -1;
}

void Umpire::advance(double dt) {
    dt = clamp(dt, 0.0, 0.1);
    _clock += dt;
    call_age += dt;
    const bool calling = call_age < (call_kind == Verdict::play_ball ? PLAY_LENGTH : CALL_LENGTH);
    const double watching = plate_umpire ? 0.9 : 0.32, waiting = plate_umpire ? 0.45 : 0.08;
    // A call goes before watching, and watching before waiting. At 2.4 per second the plate umpire
    // gets from 0.9 up to 0.1 in a third of a second, before the main gesture is full at 0.42 s.
    crouch = move_toward(crouch, calling ? 0.1 : observing ? watching : waiting, 2.4 * dt);
    _pose(dt);
}

// Trunk and legs.
void Umpire::_stand() {
    // At crouch 0.9 the hips are at 0.985 - 0.9 * 0.2 = 0.805 m; the sine adds 2 mm of breath
    // either way. The root has to be placed before the legs, which reach from it to the fixed
    // feet.
    const double height = lerp(UPRIGHT, CROUCHED, crouch) + 0.002 * std::sin(1.65 * _clock);
    rig->root_at({0, height, -0.055 * crouch}, {0.3 * crouch, 0, 0});  // the back's lean begins in the hips
    rig->orient(rig->bones.spine, {0.06 + 0.14 * crouch, 0, 0});
    rig->orient(rig->bones.chest, {0.03 + 0.06 * crouch, 0, 0});
    // The neck bends against the lean of hips, spine and chest, so that he still looks ahead from
    // the crouch.
    rig->orient(rig->bones.neck, {-0.06 - 0.37 * crouch, 0, 0});
    for (const Side side : BOTH_SIDES) {
        const double out = outwards(side);
        rig->leg(side, FEET[side], {0.35 * out, 0.35, 0.48}, 0.12 * out);
        // Read back after the leg is posed, so the spot lies under the ankle as the rig has it: a
        // little ahead, towards the middle of the foot, and 8 mm up to stay clear of the ground's
        // surface.
        const Vec3 foot = rig->origin(rig->bones.leg[side].end);
        _foot_shadows[side]->set_position({foot.x, 0.008f, foot.z + 0.06f});
    }
}

// Where the hands belong at this moment.
Umpire::Gesture Umpire::_gesture() const {
    using enum Verdict;
    Gesture gesture;
    Sided<Hand>& hands = gesture.hands;
    for (const Side side : BOTH_SIDES) {
        const double out = outwards(side);
        // The resting hands, from which the gestures below start and to which they return. They
        // sink and move ahead with the crouch: at 0.9 the wrists are at 0.661 m height and 0.23 m
        // ahead.
        hands[side] = {{0.245 * out, 0.85 - 0.21 * crouch, 0.05 + 0.2 * crouch},
                       {0.42 * out, 1.07, 0.13},
                       glm::normalize(Vec3(0.05 * out, -0.97, 0.24)),
                       glm::normalize(Vec3(-0.2 * out, 0.12, -0.97))};
    }
    const auto turn = [](Vec3& axis, const Vec3& to, double weight) { axis = slerp(axis, glm::normalize(to), weight); };
    // Above the shoulder, round before the body: on the straight way the elbow would fly about as the wrist passes it.
    const auto raise = [](Hand& hand, const Vec3& to, double weight) {
        // The detour is 0 at both ends and greatest halfway: 1.2 * 0.5 * 0.5 = 0.3 m ahead.
        hand.place = lerp(hand.place, to, weight) + Vec3(0, 0, 1.2 * weight * (1 - weight));
    };
    Hand &left = hands.left, &right = hands.right;
    const Vec3 punch{-0.49f, 1.61f, 0.12f}, punch_along{-0.1f, 0.98f, 0.08f};
    const auto point_aside = [&](double weight) {
        right.place = lerp(right.place, Vec3(-0.6f, 1.27f, 0.43f), weight);
        turn(right.along, {-0.68f, -0.1f, 0.72f}, weight);
        turn(right.normal, {0, -1, 0}, weight);
    };
    // Half raised at 0.27 s, full from 0.42 to 1.8, half lowered at 2.1 and gone at 2.4.
    const double main = pulse(call_age, 0.12, 0.42, 1.8, 2.4);

    switch (call_kind) {
        case safe:
            for (const Side side : BOTH_SIDES) {
                // This out hides Verdict::out inside the loop only; the case labels and the
                // comparison with call_kind below mean the verdict.
                const float out = float(outwards(side));
                Hand& hand = hands[side];
                hand.place = lerp(hand.place, Vec3(0.76f * out, 1.29f, 0.06f), main);
                hand.pole = lerp(hand.pole, Vec3(0.48f * out, 1.18f, 0.19f), main);
                turn(hand.along, {0.97f * out, -0.12f, 0.05f}, main);
                turn(hand.normal, {0, -1, 0.02f}, main);
            }
            break;
        case out:
        case strike:
        case strikeout:
            raise(right, call_kind == out ? Vec3(-0.43f, 1.79f, 0.06f) : punch, main);
            right.pole = lerp(right.pole, Vec3(-0.48f, 1.25f, 0.03f), main);
            turn(right.along, punch_along, main);
            turn(right.normal, {0, 0, 1}, main);
            left.place = lerp(left.place, Vec3(0.25f, 0.93f, 0.1f), main);
            gesture.fist = main;
            break;
        case hit_by_pitch:
        case dead_ball_strike:
        case dead_ball_ball:
        case dead_ball_walk:
        case foul: {
            // Two gestures in a row: both arms up, then for some calls a second sign by the right
            // arm. The second is blended onto what the first left, and they overlap from 0.92 to 1
            // s, so the arm does not drop to rest between them.
            const double time = pulse(call_age, 0.08, 0.26, 0.74, 1), then = pulse(call_age, 0.92, 1.15, 1.65, 1.95);
            for (const Side side : BOTH_SIDES) {
                const float out = float(outwards(side));
                Hand& hand = hands[side];
                raise(hand, {0.38f * out, 1.73f, 0.18f}, time);
                turn(hand.along, {0.05f * out, 0.98f, 0.12f}, time);
                turn(hand.normal, {0, 0, 1}, time);
            }
            if (call_kind == dead_ball_strike) {
                raise(right, punch, then);
                turn(right.along, punch_along, then);
                gesture.fist = then;
            }
            if (call_kind == hit_by_pitch || call_kind == dead_ball_walk) point_aside(then);
            break;
        }
        case walk:
        case fair: point_aside(main); break;
        case play_ball: {
            const double point = pulse(call_age, 0.05, 0.3, 1.1, 1.5);
            right.place = lerp(right.place, Vec3(-0.3f, 1.42f, 0.62f), point);
            right.pole = lerp(right.pole, Vec3(-0.55f, 1.2f, 0.1f), point);
            turn(right.along, {-0.05f, 0.08f, 1}, point);
            turn(right.normal, {1, 0, 0}, point);
            break;
        }
        // A ball has no arm signal, but he still stands up for CALL_LENGTH.
        case none:
        case ball: break;
    }
    return gesture;
}

void Umpire::_pose(double dt) {
    if (!rig) return;
    _stand();
    const Gesture wanted = _gesture();
    const double share = ease_fraction(1 / 0.065, dt);
    // The first pose takes the wanted gesture as it is; there is nothing yet to ease from.
    if (!_shown) _shown = wanted;
    for (const Side side : BOTH_SIDES) {
        Hand& hand = _shown->hands[side];
        const Hand& to = wanted.hands[side];
        hand.place = lerp(hand.place, to.place, share);
        hand.along = slerp(hand.along, to.along, share);
        hand.normal = slerp(hand.normal, to.normal, share);
        // The elbow's pole comes straight from the wanted gesture; wrist, fingers and palm are the
        // eased ones. The arms follow _stand because they hang on the trunk it has just posed.
        rig->arm(side, hand.place, to.pole, hand.along, hand.normal);
    }
    _shown->fist = lerp(_shown->fist, wanted.fist, share);
    // Easing only comes near 0, so a tiny rest counts as an open hand. The arm must be posed
    // first, since _clench reads palm and wrist from the rig.
    if (_shown->fist > 0.0001) _clench(_shown->fist);
}

// The fingertips into the palm, the thumb across them.
void Umpire::_clench(double amount) {
    // The palm's axes serve as a frame: x across the hand, y along the fingers, z out of the palm.
    const Basis palm = rig->palm(Side::R);
    const Vec3 middle = rig->origin(rig->bones.arm.right.end) + palm * Vec3(0, 0.067f, 0.014f);
    for (size_t i = 1; i < 5; ++i) {
        const Limb& finger = rig->bones.fingers.right[i];
        if (!finger.complete()) continue;
        // Each finger closes in its own lane, the sideways place of its root, so the tips lie side
        // by side. A root 35 mm from the middle is drawn in to 28.
        const float across = clamp(glm::dot(rig->origin(finger.upper) - middle, palm[0]), -0.028f, 0.028f);
        rig->curl(i, middle + palm * Vec3(across, 0.012f, 0.022f), amount);
    }
    if (rig->bones.fingers.right[0].complete()) {
        // The thumb ends 43 mm out of the palm, the fingertips 22, so it lies over them.
        rig->curl(0, middle + palm * Vec3(0.024f, 0.021f, 0.043f), amount, {-0.95f, 0.1f, -0.2f});
    }
}
