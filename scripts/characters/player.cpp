#include "scripts/characters/player.h"

#include "engine/scene/tree.h"
#include "scripts/characters/fp_arms.h"
#include "scripts/platform/settings_store.h"

using namespace engine;

static constexpr double LOOK_SPEED = 0.0026;        // rad a pixel
static constexpr double SPEED_UP = 17, BRAKE = 28;  // m/s²
static constexpr double AIR_CONTROL = 2;            // m/s²
static constexpr double DIVE_LOOK_LIMIT = 1.35;     // rad

Player::Player() : CharacterBody("Walker") {
    set_frame_priority(50);
    set_frame_steps(true);
    set_physics_steps(true);
}

void Player::on_enter_tree() {
    if (camera) return;
    camera = &make<Camera>("Eye");
    camera->set_position({0, 1.7f, 0});
    camera->fov = 76;
    camera->near_plane = 0.03f;
    camera->far_plane = 450;
    camera->sees = layers::world | layers::first_person;
    camera->make_current();
    _load_avatar();
    _make_arms();
    set_inspection(false);
}

void Player::look(const Vec2& delta) {
    if (paused || loading) return;
    const double turn = -LOOK_SPEED * delta.x;
    if (is_diving()) {
        dive_look_yaw = clamp(dive_look_yaw + turn, -DIVE_LOOK_LIMIT, DIVE_LOOK_LIMIT);
    } else {
        _set_yaw(yaw() + turn);
    }
    pitch = clamp(pitch - LOOK_SPEED * delta.y, MIN_PITCH, MAX_PITCH);
    assist_pitch = true;
    _turn_eye();
}

void Player::set_view(const Vec3& place, const Vec3& target) {
    _finish_action();
    clear_base_stretch();
    _stretch_weight = 0;
    set_world_position(place);
    velocity = Vec3(0.0f);
    const Vec3 way = target - place - Vec3(0, 1.7f, 0);
    const float level = glm::length(Vec2(way.x, way.z));
    if (level > 0.0001f) _set_yaw(yaw_of(way.x, way.z));
    _last_yaw = yaw();
    pitch = clamp(double(std::atan2(way.y, level)), MIN_PITCH, MAX_PITCH);
    _update_camera(1.0 / 60);
}

void Player::ease_from_pose(double seconds) {
    _taken_over.begin(*avatar_skeleton, seconds);
    fp_arms->ease(seconds);
    stable_eye = camera->position();
    _arm_pace = _leg_pace = {};
}

void Player::clear_input() {
    move_input = Vec2(0.0f);
    sprinting = false;
}

void Player::finish_loading() {
    loading = false;
    refresh_motion_settings();
    set_inspection(inspecting);
    _update_camera(0);
    fp_arms->fit_ready();
}

void Player::refresh_motion_settings() {
    SettingsFile settings;
    if (settings.load(settings_store::path()) != Error::ok) return;
    camera_bob = settings.boolean("controls", "runner_bob", true) ? 1 : 0;
    move_scale = clamp(settings.real("play_preferences", "move_speed", 0.88), 0.6, 1.2);
    ground_view_assist = settings.boolean("play_preferences", "ground_view", true);
}

Vec2 Player::own_input() const {
    Vec2 axis = move_input;
    if (tree()) {
        const auto held = [this](Key key) { return tree()->key_held(key) ? 1.0f : 0.0f; };
        axis += Vec2(held(Key::d) - held(Key::a), held(Key::s) - held(Key::w));
    }
    return limit_length(axis, 1.0f);
}

Vec2 Player::_input_axis() const {
    if (paused) return Vec2(0.0f);
    const Vec2 axis = own_input();
    return glm::length(axis) < 0.05f && glm::length(assist_input) > 0.01f ? limit_length(assist_input, 1.0f) : axis;
}

void Player::physics_step(double dt) {
    if (loading) return;
    _follow_prediction();

    const Vec2 axis = _input_axis();
    const double stick = glm::length(axis);
    const double speed = stick > 0.0001 ? walk_speed * move_scale * std::pow(stick, 1.6) / stick : 0.0;
    const Vec3 ahead = transform().basis * Vec3(axis.x, 0, axis.y);
    const Vec2 wanted = Vec2(ahead.x, ahead.z) * float(speed);
    Vec2 flat(velocity.x, velocity.z);
    if (_airborne()) {
        if (stick > 0.05 && !paused) {
            flat = {move_toward(flat.x, wanted.x, AIR_CONTROL * dt), move_toward(flat.y, wanted.y, AIR_CONTROL * dt)};
        }
    } else {
        flat = move_toward(flat, wanted, (glm::length(wanted) > glm::length(flat) + 0.05f ? SPEED_UP : BRAKE) * dt);
    }
    velocity = {flat.x, velocity.y, flat.y};

    if (throw_active) _throw_tick(dt);
    const double action_from = action_time;
    _advance_action(dt);
    if (is_diving()) _dive_tick(action_from, dt);
    const bool launched = _launch_jump(dt);
    if (!launched) velocity.y = on_floor() ? -0.1f : velocity.y - float(gravity * dt);
    move_and_slide(dt);
    _end_jump_or_action();
    _play_fallback_clip(ground_speed(), stick > 0.4);
    if (world_position().y < -8) set_view({-18, 0.2f, -32}, {0, 1.5f, 0});
}

void Player::frame_step(double dt) {
    set_pitch_view_culling(false);
    if (loading || !avatar_skeleton) {
        _update_camera(dt);
        return;
    }
    const bool stepped = stepped_by_physics();
    receive_hint_age += dt;
    hold_time += dt;
    _end_base_stretch();
    _update_adaptive_catch(dt);
    _drive_gait(dt);
    if (!stepped) {
        _play_fallback_clip(glm::length(move_input) * walk_speed, sprinting);
        _advance_action_on_frame_time(dt);
    }

    // Each layer lies over the ones before it.
    _update_split_step(dt);
    _update_stance_layers(dt);
    _pose_action(dt);
    _pose_wall_reach();
    _pose_barehand();
    _pose_throw(dt);
    _pose_base_stretch(dt);
    home_tag.apply(*avatar_skeleton, _hand_frames, dt);
    _taken_over.apply(*avatar_skeleton, dt);
    _keep_above_ground();
    _slow_limbs(dt);

    if (stepped) _update_camera(dt);
    _update_visibility();
    _pose_arms(dt);
    _emit_release();
}

void Player::_drive_gait(double dt) {
    const double now = yaw();
    _yaw_rate = lerp(_yaw_rate, wrap_angle(now - _last_yaw) / std::max(dt, 0.001), clamp(10 * dt, 0.0, 1.0));
    _last_yaw = now;
    if (!locomotion.has_clips()) return;

    const bool normal_throw = throw_active && special_throw.empty();
    const bool turns_itself = normal_throw && throw_auto_turn;
    Vec3 local = stepped_by_physics() ? Vec3(velocity.x, 0, velocity.z) * transform().basis
                                      : Vec3(move_input.x, 0, move_input.y) * float(walk_speed);
    if (turns_itself) local = Vec3(0.0f);
    const bool waits = ready_stance && !_acting() && !throw_active;  // nobody throws out of a crouch
    locomotion.update(dt, local, waits, turns_itself ? 0 : _yaw_rate, paused);

    double wanted = action_active ? (is_diving() ? _dive_offset : 0) : locomotion.body_yaw;
    if (normal_throw) {
        const double planted = 1 - smoothstep(0.2, 1.6, glm::length(local));
        wanted = lerp_angle(wanted, _throw_body_offset, _throw_body_weight() * planted);
    }
    const double rate = throw_active ? 9 : is_diving() ? 16 : 6;
    body_offset = wrap_angle(lerp_angle(body_offset, wanted, clamp(rate * dt, 0.0, 1.0)));
    avatar->set_rotation({0, float(PI + body_offset), 0});
}

void Player::_play_fallback_clip(double speed, bool running) {
    if (!avatar_animation || locomotion.has_clips()) return;
    const std::string* clip = ready_stance && !_stance_clip.empty() ? &_stance_clip : &_idle_clip;
    if (speed > 0.2) clip = running && speed > 3.2 && !_run_clip.empty() ? &_run_clip : &_walk_clip;
    if (!clip->empty() && avatar_animation->current() != *clip) avatar_animation->play(*clip, 0.22);
}
