/*
 * Dresses a character model as the coach, with a bat of its own, and times his swing by a clock
 * that runs beside the animation. Entering the tree settles the model first, then the clips, and
 * takes the swing's length from its clip. A call to swing() resets the clock; frame_step() then
 * counts it up, sends contact once with the place of the barrel, and goes back to the stance. The
 * left hand is led to the bat in every frame, also between swings.
 */
#include "scripts/fielding/fungo_coach.h"

#include "scripts/characters/bone_ik.h"
#include "scripts/fielding/practice_uniform.h"
#include "scripts/players/zentrofal_equipment.h"

using namespace engine;

// The bat as the right hand holds it, the body at rest; m, skeleton space.
static constexpr Vec3 KNOB{-0.6707f, 0.9991f, 0.1787f}, TIP{-0.0543f, 1.2528f, 0.6369f};
static constexpr Color NAVY{0.13f, 0.17f, 0.3f};  // of his shirt
static constexpr float HAND_GAP = 0.1f;  // m between the hands along the bat

FungoCoach::FungoCoach() : ComputerBody("FungoCoach") {
    set_frame_priority(50);
    set_frame_steps(true);
}

void FungoCoach::on_enter_tree() {
    if (!_take_model(0)) return;
    _dress();

    _swing_clip = animation->full_name("FungoSwing");
    const auto swing = animation->clip(_swing_clip);
    if (!swing) return;
    _swing_length = swing->length;
    // Copies, because name, length and loop are changed here and the loaded clip has to stay as it
    // was.
    const auto add_copy = [&](const char* name, double length, bool loop) {
        const std::shared_ptr<Clip> copy = swing->copy();
        copy->name = name;
        copy->length = length;
        copy->loop = loop;
        animation->add_clip(copy, "coach");
        return animation->full_name(std::string("coach/") + name);
    };
    _swing_clip = add_copy("FungoSwing", swing->length, false);
    _stance_clip = add_copy("FungoStance", 0.05, true);  // the swing's first pose
    animation->play(_stance_clip);
}

void FungoCoach::_dress() {
    for (MeshInstance* mesh : model->all<MeshInstance>()) {
        const std::string& name = mesh->name;
        if (name.starts_with("Glove")) mesh->visible = false;
        if (name == "Hand_Left" || name == "FungoBat") mesh->visible = true;
        if (name == "FungoBat" && mesh->skin) {
            for (const Skin::Bind& bind : mesh->skin->binds) {
                const bool on_hand =
                    bind.bone == "Hand.R" || (bind.bone.empty() && bind.bone_index == bones.arm.right.end);
                // KNOB and TIP are given for the body at rest. This matrix brings them into the
                // hand bone's own space, so that bat_point() can carry them along with the hand's
                // present pose.
                if (on_hand) _bat_bind = bind.inverse_rest;
            }
            mesh->mesh = zentrofal_equipment::skinned_bat(KNOB, TIP, "Orange", *mesh->skin);
            mesh->clear_overrides();
        }
    }
    practice_uniform::wear(*model, NAVY);
}

Vec3 FungoCoach::bat_point(double share) const {
    if (!skeleton) return world_position();
    const Transform hand = skeleton->world_pose(bones.arm.right.end);
    return _bat_bind ? hand * (*_bat_bind * lerp(KNOB, TIP, share)) : hand.origin;
}

void FungoCoach::swing(double) {
    swinging = true;
    contact_sent = false;
    swing_time = 0;
    if (animation) animation->play(_swing_clip, 0.12, true);
}

void FungoCoach::frame_step(double dt) {
    _grip();
    if (!swinging) return;
    swing_time += dt;
    if (!contact_sent && swing_time >= CONTACT_TIME) {
        contact_sent = true;
        contact.emit(barrel_point());
    }
    // The last pose is held for 0.4 s after the clip. The contact check stands above this one, so
    // a long frame that passes both moments still sends contact.
    if (swing_time >= _swing_length + 0.4) {
        swinging = false;
        if (animation) animation->play(_stance_clip, 0.7);
    }
}

// The right hand carries the bat; the left one is led to it.
void FungoCoach::_grip() {
    if (!_bat_bind || !bones.arm.left.complete()) return;
    const Vec3 knob = skeleton->to_local(bat_point(0)), tip = skeleton->to_local(bat_point(1)), bat = tip - knob;
    const float length = glm::length(bat);
    if (length < 0.1f) return;
    const Vec3 along = bat / length;
    const float right =
        clamp(glm::dot(skeleton->global_pose(bones.arm.right.end).origin - knob, along) / length, 0.0f, 1.0f);
    // The left hand goes 0.1 m towards the knob, or towards the tip if the right one sits too low
    // for that. With a bat of 0.81 m the limit of 0.14 lies 0.113 m from the knob, so the left
    // hand never slides off its end.
    const Vec3 place = knob + along * (right * length + (right > 0.14f ? -HAND_GAP : HAND_GAP));
    const Vec3 shoulder = skeleton->global_pose(bones.arm.left.upper).origin;
    bone_ik::solve(*skeleton, bones.arm.left, place, shoulder + Vec3(0.35f, -0.45f, 0.1f));
}
