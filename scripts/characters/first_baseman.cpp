/*
 * Times a catch backwards from the moment the ball arrives: receive works out when the clip must
 * start for its contact to fall on that moment, and frame_step starts it, slides the model towards
 * the ball and bends the left arm until the pocket meets the target. The node itself stays where
 * its owner put it; only the model lunges and returns. Each frame takes the clip's pose first,
 * then the reach, then the transition from the earlier pose.
 */
#include "scripts/characters/first_baseman.h"

#include "scripts/characters/bone_ik.h"
#include "scripts/players/shirt_number.h"
#include "scripts/players/zentrofal_equipment.h"

using namespace engine;

static constexpr double BLEND = 0.12;       // s into a catch, at least
static constexpr double LUNGE = 0.15;       // s that a lunge takes, at least: a late ball may be asked for
static constexpr float MOST_REACH = 0.62f;  // m that the glove goes beyond the clip

FirstBaseman::FirstBaseman() : ComputerBody("FirstBaseman") {
    set_frame_priority(55);
    set_frame_steps(true);
}

void FirstBaseman::on_enter_tree() {
    if (!_take_model(PI)) return;
    shirt_number::wear(model, shirt_number::of(false, 3));
    zentrofal_equipment::set_glove(model, "1B");
    _soles = base_contact::markers(*model, *skeleton);
    idle_name = animation->full_name("FieldStance");
    if (idle_name.empty()) idle_name = animation->full_name("Idle");
    choose_catch(CatchKind::plain);
    animation->play(idle_name);
}

void FirstBaseman::choose_catch(CatchKind kind) {
    const std::string_view clip = catch_facts(kind).clip;
    const auto found = animation->clip(clip);
    if (!found) return;
    catch_kind = kind;
    _catch_clip = animation->full_name(clip);
    catch_length = found->length;
}

void FirstBaseman::face(const Vec3& world_point) {
    const Vec3 way = world_point - world_position();
    if (glm::length(Vec2(way.x, way.z)) < 0.5f) return;
    look_at({world_point.x, world_position().y, world_point.z});
}

// Reckoned from the plain catch and the node, whatever kind is chosen and however far the model
// has lunged, so the aim of a throw does not shift.
Vec3 FirstBaseman::catch_point() const { return to_world(Vec3(catch_facts(CatchKind::plain).pocket)); }

Vec3 FirstBaseman::pocket_world() const { return skeleton->world_pose(bones.pocket).origin; }

std::vector<Vec3> FirstBaseman::sole_points() const {
    return base_contact::points(*skeleton, _soles);
}

void FirstBaseman::receive(const Vec3& world_point, double eta, bool allow_mesh_step, bool keep_ready) {
    target = world_point;
    model->set_position(Vec3(0.0f));
    Vec3 off = to_local(world_point) - to_local(catch_point());
    off.y = 0;
    // Less than 0.25 m off is left to the arm. From there the lunge grows in: 0.5 m off gives half
    // of it, 0.25 m; from 0.75 m on it is 0.75 m.
    step = allow_mesh_step ? limit_length(off, 0.75f) * float(clamp((glm::length(off) - 0.25) / 0.5, 0.0, 1.0))
                           : Vec3(0.0f);
    hold_contact = keep_ready;
    clock = 0;
    // Negative when the ball comes sooner than the clip's contact: with 0.3 s left and contact at
    // 0.4 s it is -0.1, and the clip begins 0.1 s in.
    start_at = eta - contact();
    receiving = true;
    holding = false;
    if (start_at <= 0) _start_catch(-start_at);
}

void FirstBaseman::_start_catch(double from) {
    // With time in hand the body rises or bends without haste; the glove is on time either way.
    pose_transition.begin(*skeleton, clamp(0.8 * (contact() - from), BLEND, 2 * BLEND));
    if (animation->play(_catch_clip, 0, true)) animation->seek(from);
}

void FirstBaseman::reset() {
    pose_transition.clear();
    receiving = holding = hold_contact = false;
    step = Vec3(0.0f);
    if (!model) return;
    model->set_position(Vec3(0.0f));
    if (animation->current() != idle_name || !animation->playing()) animation->play(idle_name, 0.35);
}

void FirstBaseman::frame_step(double dt) {
    if (!receiving || !skeleton) return;
    const bool waited = clock < start_at;
    clock += dt;
    double time = clock - start_at;
    if (waited && time >= 0) _start_catch(time);
    // The clock runs on while the clip is held at the contact, so once the hold is lifted the time
    // goes on from the clock and not from the contact.
    if (hold_contact && time > contact()) {
        time = contact();
        if (animation->current() == _catch_clip) animation->seek(time);
    }
    if (time >= catch_length) {
        receiving = false;
        model->set_position(Vec3(0.0f));
        animation->play(idle_name, 0.4);
        return;
    }
    // The lunge begins 0.25 s before the clip, is about 0.68 done at its start and full 0.15 s in,
    // then goes back over the last 30 percent. The factor on the clock keeps a late ball, whose
    // clip starts midway, from making the model leap.
    const double out = smoothstep(-0.25, 0.15, time) * (1 - smoothstep(0.7 * catch_length, catch_length, time));
    model->set_position(step * float(out * smoothstep(0, LUNGE, clock)));
    if (time < 0) return;
    _reach(time / catch_length);
    pose_transition.apply(*skeleton, dt);  // over the reach, too: a late catch begins with the arm far out
}

void FirstBaseman::_reach(double clip_share) {
    target_local = skeleton->to_local(target);
    // Full from 23.8 to 49 percent of the clip and gone at 84, so the arm is the clip's own again
    // before the clip ends.
    const double reach = smoothstep(0, 0.238, clip_share) * (1 - smoothstep(0.49, 0.84, clip_share));
    if (reach <= 0) return;
    const Limb& arm = bones.arm[Side::L];
    const Vec3 pocket = skeleton->global_pose(bones.pocket).origin;
    const Vec3 wanted = pocket + limit_length(target_local - pocket, MOST_REACH) * float(reach);
    const Vec3 aside = skeleton->global_pose(arm.upper).origin + Vec3(0.35f, -0.35f, -0.05f);
    const Vec3 pole = lerp(skeleton->global_pose(arm.lower).origin, aside, reach);  // leaves the clip as the hand does
    for (int pass = 0; pass < 2; ++pass) {  // the hand turns with its forearm, and the pocket with the hand
        const Vec3 off = wanted - skeleton->global_pose(bones.pocket).origin;
        bone_ik::solve(*skeleton, arm, skeleton->global_pose(arm.end).origin + off, pole);
    }
}
