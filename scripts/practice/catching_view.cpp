// The catcher's body from the crouch to his feet and back, and what he sees of the game and of himself.
#include "engine/scene/tree.h"
#include "engine/visual/view.h"
#include "scripts/ball/baseball.h"
#include "scripts/characters/bone_ik.h"
#include "scripts/characters/catcher_actions.h"
#include "scripts/characters/fp_arms.h"
#include "scripts/platform/sfx.h"
#include "scripts/players/catcher_mitt.h"
#include "scripts/practice/catching.h"

using namespace engine;

namespace {

constexpr double RISING = 3, TURNING = 9;              // 1/s, rad/s
constexpr Vec3 HEAD_TO_EYE{0, 0.065f, 0.12f};          // the body's frame
constexpr double EYE_TIME = 0.045, RUNNING_EYE_TIME = 0.1;  // s
constexpr float SHOWS_MITT = -0.36f;                   // half heights that his view lies lower, for the mitt
constexpr double IN_VIEW = 0.5;                        // rad below his look that he still sees
constexpr double ABOVE_LOOK = 0.32;                    // rad above it: the same, of a pitch that comes
constexpr double DEEPEST_NOD = 0.9;                    // rad
constexpr double NOD_SPEED = 3.5;                      // rad/s
constexpr double NOD_TIME = 0.08, RAISES_HEAD = 0.16;  // s: a pitch is fast; nothing calls him up again
constexpr float SEES_OVER = 0.7f, SHOWS_AIM = 0.15f;   // m: a mitt held higher hides the pitcher; share of the rest
constexpr double OVER_MITT = 0.2, RISES = 1.2;        // m that his eye is above its pocket then, m/s
constexpr double PITCH_NEAR = -8;                      // z from which he follows a pitch
constexpr float THROW_NEAR = 4;                        // m: until then he watches a throw, not his mitt

// Upright, skeleton space.
constexpr Vec3 CARRIED{0.07f, 1.36f, 0.54f};           // the mitt with the ball in it: he sees it
constexpr float HELD_OUT = 0.62f;                      // m before him
constexpr double MITT_SPEED = 4.8;                     // m/s

}  // namespace

Catching::Catching() : Node3D("Catching") { visible = false; }

void Catching::on_enter_tree() {
    if (body) return;
    body = &make<PracticeCatcher>("Body");
    _make_eye();
    body->setup(fp_arms->hand_frames);
    body->manual_control = true;
    body->mask.attach_first_person(*camera);
    _skeleton = body->skeleton;
    _gait.setup(*body->skeleton, *body->animation);
    for (MeshInstance* mesh : body->all<MeshInstance>()) {
        if (mesh->layers == layers::first_person) continue;
        const bool below = mesh->name.find("Pants") != std::string::npos || mesh->name == "Cleat_Pair";
        _parts.push_back({mesh, below});
    }
    _show_body();

    const auto sound = [this](const char* sound_name, std::shared_ptr<Sound> made) {
        auto& player = make<SoundPlayer3D>(sound_name);
        player.unit_size = 8;
        player.sound = std::move(made);
        return &player;
    };
    _pop = sound("MittPop", sfx::mitt_pop());
    _thud = sound("Block", sfx::bounce());
    _pop_in_ear = &make<SoundPlayer>("MittPopInEar");
    _pop_in_ear->sound = sfx::mitt_pop();
}

void Catching::_make_eye() {
    camera = &make<Camera>("CatcherEye");
    camera->fov = 74;
    camera->near_plane = 0.03f;
    camera->sees = layers::world | layers::first_person;
    camera->set_position({0, 1.1f, 0.95f});
    fp_arms = &camera->add(std::make_unique<FpArms>());
    for (MeshInstance* mesh : fp_arms->all<MeshInstance>()) {
        if (mesh->name.starts_with("Glove")) mesh->visible = false;
    }
    _mitt = &catcher_mitt::build(*fp_arms->skeleton, fp_arms->hand_frames.left);
    _mitt->layers = layers::first_person;
    _mitt->shadows = ShadowMode::off;
}

// Once before the eye of whoever waits, so that nothing has to be made ready in a play.
Task<void> Catching::warmup() {
    const Camera* eye = engine::View::of(*this) ? engine::View::of(*this)->camera() : nullptr;
    if (!eye) co_return;
    const Transform place = eye->world_transform(), before = body->transform(), own_eye = camera->transform();
    const bool shown = visible;
    visible = _whole = true;
    _show_body();
    camera->set_world_transform(place);  // with his arms, mitt and mask
    body->set_world_position(place.origin - place.basis[2] * 2.3f - Vec3(0, 0.5f, 0));
    for (int i = 0; i < 3; ++i) co_await tree()->next_frame();
    visible = shown;
    _whole = false;
    _show_body();
    camera->set_transform(own_eye);
    body->set_transform(before);
}

// --- the body

// Up to a high pitch it goes once the ball has left the hand: until then he watches the pitcher.
Catching::Vec3 Catching::_mitt_target() const {
    if (body->manual_block) return body->to_world(Vec3(-0.45f * aim.x, 0.14f, 0.42f));
    Vec2 at = aim + drawn;
    const bool watches = phase == Phase::ready || phase == Phase::windup;
    if (watches && at.y > SEES_OVER) at.y = SEES_OVER + SHOWS_AIM * (at.y - SEES_OVER);
    return body->to_world(Vec3(-at.x, at.y, MITT_AHEAD));
}

// Squatting he faces the pitcher, up he faces what he looks at, unless there is a ball to pick up or a man to throw to.
void Catching::_turn(double dt) {
    const auto towards = [this](const Vec3& point) {
        const Vec3 way = point - body->world_position();
        return std::atan2(way.x, way.z);
    };
    double wanted = PI + (up > 0 ? view.x : 0.0f);
    if (throws()) wanted = towards(snap.target);
    else if (phase == Phase::recover) wanted = towards(_ball->world_position());
    const double now = body->rotation().y, apart = std::abs(wrap_angle(wanted - now));
    body->set_rotation({0, move_toward_angle(now, wanted, std::min(TURNING, 0.4 + 12 * apart) * dt), 0});
}

void Catching::_pose(double dt) {
    const bool bends = phase == Phase::recover, threw = _threw;
    _threw = throws();
    if ((_threw || bends) && body->throw_pose_time < 0) {  // the action takes him from where he is
        _fade.clear();
        home_tag.reset();
    }
    if (_threw) {
        catcher_actions::throw_pose(*body, snap.sample, snap.from);
    } else if (bends) {
        catcher_actions::recover_pose(*body, _ball->world_position(), phase_time);
    } else {
        if (threw && standing) {  // he goes on from where the throw leaves him
            up = 1;
            _fade.begin(*body->skeleton, 0.35);
        }
        const bool pitched = phase == Phase::windup || phase == Phase::incoming || phase == Phase::loose;
        body->manual_block = block_pressed && pitched;
        body->sidles = standing ? Vec3(0.0f) : glm::transpose(body->transform().basis) * velocity;
        body->pose(_mitt_target(), return_time, dt, phase == Phase::incoming);
    }
    _stand_up(dt);
    _lead_mitt(dt);
    _fade.apply(*body->skeleton, dt);
    home_tag.apply(*body->skeleton, fp_arms->hand_frames, dt);
    if (_threw || bends) body->advance_mask(dt, false);
    else body->apply_mask_pose();
    for (const Side side : BOTH_SIDES) {
        const bool hurls = side == Side::R && _threw;
        _arm_pace[side].follow(*body->skeleton, body->bones.arm[side], dt,
                               hurls ? LimbPace::THROWING : LimbPace::FASTEST);
    }
    _show_body();
    update_camera(dt);
}

// From the crouch into the gait and back. In a throw only the legs run on.
void Catching::_stand_up(double dt) {
    if (phase == Phase::recover) up = 0;
    else if (!throws()) up = move_toward(up, standing && !block_pressed ? 1 : 0, RISING * dt);
    const double share = throws() ? smoothstep(0.15, 1, glm::length(velocity)) : smoothstep(0, 1, up);
    const double yaw = body->rotation().y, rate = dt > 0 ? wrap_angle(yaw - _last_yaw) / dt : 0;
    _last_yaw = yaw;
    const double model_yaw = throws() ? 0 : share * _gait.body_yaw;  // he gets up before he turns into his run
    body->model->set_rotation({0, lerp_angle(body->model->rotation().y, model_yaw, ease_fraction(12, dt)), 0});
    if (share <= 0) return _gait.stand_still();

    Skeleton& skeleton = *body->skeleton;
    const PlayerBones& bones = body->bones;
    const auto feet = [&] {
        return Sided<Transform>{skeleton.global_pose(bones.leg.left.end), skeleton.global_pose(bones.leg.right.end)};
    };
    const std::vector<BonePose> own = skeleton.poses();
    const Sided<Transform> squatting = feet();
    const Vec3 seen = glm::transpose(body->transform().basis) * velocity;
    _gait.update(dt, {-seen.x, 0, -seen.z}, false, rate);
    const Sided<Transform> walking = feet();
    skeleton.edit_poses([&](std::vector<BonePose>& poses) {
        if (!throws()) return blend_from(own, poses, share);
        std::vector<BonePose> legs = own;
        for (const Side side : BOTH_SIDES) {
            const Limb& leg = bones.leg[side];
            for (const int bone : {leg.upper, leg.lower, leg.end})
                legs[size_t(bone)].rotation = slerp(own[size_t(bone)].rotation, poses[size_t(bone)].rotation, share);
        }
        poses = std::move(legs);
    });
    if (throws() || share >= 1) return;
    for (const Side side : BOTH_SIDES)
        bone_ik::step(skeleton, bones.leg[side], interpolate(squatting[side], walking[side], share));
}

// On his feet he holds the mitt out for the ball, and carries it before his chest.
void Catching::_lead_mitt(double dt) {
    const bool free = up > 0 && !throws() && phase != Phase::recover;
    const bool wanted = phase == Phase::held || coming || glm::length(velocity) < 2;
    _reach = free ? move_toward(_reach, wanted ? 1 : 0, 5 * dt) : 0;
    const Vec3 pocket = body->rig->origin(body->bones.pocket);
    if (_reach <= 0) {
        _reach_to = pocket;
        return;
    }
    Vec3 to(-aim.x, 0.65f + 0.8f * aim.y, HELD_OUT);
    if (phase == Phase::held) to = CARRIED;
    else if (coming) to = body->skeleton->to_local(*coming);
    _reach_to = move_toward(_reach_to, to, MITT_SPEED * dt);
    body->reach_out(_reach_to, smoothstep(0, 1, _reach) * smoothstep(0, 1, up));
}

// --- the view

void Catching::show_whole(bool on) {
    _whole = on;
    camera->visible = !on;
    _show_body();
}

void Catching::_show_body() {
    const bool sees_legs = up < 0.25;
    for (const Part& part : _parts)
        part.mesh->layers = _whole || (part.below && sees_legs) ? layers::world : layers::third_person;
}

// His head goes down with a low ball and with a tag, as far as it must for him to see them.
double Catching::_nod() const {
    if (_whole) return 0;  // nobody looks through his eyes
    const Vec3 ahead = turn_y(view.x) * Vec3(0, 0, -1), mitt = body->pocket_world() - _raw_eye;
    if (home_tag.held) return home_tag.nod(glm::dot(mitt, ahead), mitt.y, view.y);
    std::optional<Vec3> seen;
    const Vec3 ball = _ball->world_position();
    const bool meets = (phase == Phase::incoming && ball.z > PITCH_NEAR) ||
                       (phase == Phase::held && phase_time < 0.3) ||
                       (coming && glm::distance(ball, _raw_eye) < THROW_NEAR);
    const bool near = (phase == Phase::loose || phase == Phase::recover) && up < 0.5 && loose_ball_gap() < 3;
    if (meets) seen = body->pocket_world();
    else if (near) seen = ball;
    if (!seen) return 0;
    const Vec3 way = *seen - _raw_eye;
    const auto rise = [&](const Vec3& to) { return std::atan2(to.y, std::max(glm::dot(to, ahead), 0.1f)) - view.y; };
    const double nod = clamp(1.3 * (rise(way) + IN_VIEW), -DEEPEST_NOD, 0.0);
    return phase == Phase::incoming ? std::max(nod, std::min(rise(ball - _raw_eye) - ABOVE_LOOK, 0.0)) : nod;
}

void Catching::update_camera(double dt) {
    const Vec3 at = body->world_position();
    Vec3 eye = body->skeleton->world_pose(body->bones.head).origin + body->transform().basis * HEAD_TO_EYE - at;
    const Vec3 ahead = turn_y(view.x) * Vec3(0, 0, -1);
    eye -= ahead * float(home_tag.eye_back(glm::dot(body->pocket_world() - at - eye, ahead)));
    const double lacks = phase == Phase::incoming ? body->pocket_world().y - at.y + OVER_MITT - eye.y : 0;
    _risen = move_toward(_risen, std::max(lacks, 0.0), RISES * dt);
    eye.y += float(_risen);
    _eye = dt > 0 ? lerp(_eye, eye, ease_fraction(1 / lerp(EYE_TIME, RUNNING_EYE_TIME, up), dt)) : eye;
    _raw_eye = at + eye;
    camera->set_position(at + _eye);
    const double nod = _nod(), pace = 1 / (nod < _nodded ? NOD_TIME : RAISES_HEAD);
    _nodded = dt > 0 ? move_toward(_nodded, lerp(_nodded, nod, ease_fraction(pace, dt)), NOD_SPEED * dt) : nod;
    camera->set_rotation({view.y + float(_nodded), view.x, 0});
    camera->lens_shift.y = SHOWS_MITT;
    if (_whole) return;
    body->mask.fit_first_person(*camera);
    hand_at_face = hand_at_face || throws();  // the ball passes close by
    fp_arms->pose_delta = dt;
    fp_arms->update_pose(CatchKind::none, 0, 0);
    fp_arms->follow_body(1);
    _mitt->set_shape_weight(0, body->mitt->shape_weight(0));
}
