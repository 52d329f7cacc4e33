/*
 * Turns stick, keys and drag into a walking velocity and a view, and sets the order in which the
 * fielder's other parts run. The physics step works out the ground speed first, then lets throw,
 * catch, dive and jump act on it, moves the body, and last ends what has landed. The frame step
 * drives the gait, lays the pose layers over it and finishes with the camera, the arms and the
 * release of the ball. Until finish_loading has run, the physics step does nothing and the frame
 * step only updates the camera.
 */
#include "scripts/characters/player.h"

#include "engine/scene/tree.h"
#include "scripts/characters/fp_arms.h"
#include "scripts/platform/game_keys.h"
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
    // The camera marks that all is built: entering the tree again makes no second eye, body or
    // arms.
    if (_camera) return;
    _camera = &make<Camera>("Eye");
    _camera->set_position({0, 1.7f, 0});
    _camera->fov = 76;
    _camera->near_plane = 0.03f;
    _camera->far_plane = 450;
    _camera->sees = layers::world | layers::first_person;
    _camera->make_current();
    _load_avatar();
    _make_arms();
    set_inspection(false);
}

void Player::look(const Vec2& delta) {
    if (_paused || _loading) return;
    const double turn = -LOOK_SPEED * delta.x;
    // In a dive the drag turns only the view against the body, at most 1.35 rad to either side;
    // the node's own yaw stays as it is.
    if (is_diving()) {
        _dive.look_yaw = clamp(_dive.look_yaw + turn, -DIVE_LOOK_LIMIT, DIVE_LOOK_LIMIT);
    } else {
        _set_yaw(yaw() + turn);
    }
    _pitch = clamp(_pitch - LOOK_SPEED * delta.y, MIN_PITCH, MAX_PITCH);
    _eye.looked = true;
    _turn_eye();
}

void Player::set_view(const Vec3& place, const Vec3& target) {
    end_catch();
    clear_base_stretch();
    _stretch.weight = 0;
    set_world_position(place);
    velocity = Vec3(0.0f);
    // Measured from the eye, 1.7 m above the feet, so that the pitch fits the place the view has.
    const Vec3 way = target - place - Vec3(0, 1.7f, 0);
    const float level = glm::length(Vec2(way.x, way.z));
    // A target straight above or below gives no direction, so the old yaw stays.
    if (level > 0.0001f) _set_yaw(yaw_of(way.x, way.z));
    // Otherwise _drive_gait would take the jump in yaw for a very fast turn.
    _last_yaw = yaw();
    _pitch = clamp(double(std::atan2(way.y, level)), MIN_PITCH, MAX_PITCH);
    update_camera(1.0 / 60);
}

void Player::face_ahead() {
    _avatar->set_position(Vec3(0.0f));
    _avatar->set_rotation({0, float(PI), 0});
    _body_offset = 0;
}

void Player::ease_from_pose(double seconds) {
    _taken_over.begin(*_skeleton, seconds);
    _arms->ease(seconds);
    _eye.steady = _camera->position();
    _arm_pace = _leg_pace = {};
}

// With on, the node's own steps stop, but stepped_by_physics() stays true through the flag, so
// actions still run on physics time.
void Player::step_from_outside(bool on) {
    _stepped_from_outside = on;
    set_physics_steps(!on);
    set_frame_steps(!on);
}

void Player::finish_loading() {
    _loading = false;
    refresh_motion_settings();
    set_inspection(_inspecting);
    update_camera(0);
    _arms->fit_ready();
}

void Player::begin_anew() {
    velocity = Vec3(0.0f);
    leave_floor();
    clear_input();
    _guide = Vec2(0.0f);
    _gait.begin_anew();
    _yaw_rate = 0;
    _taken_over.clear();
    _arm_pace = _leg_pace = {};
    _eye = {};
    _stance = {};
    clear_ball_prediction();
    _glove_to.reset();
    _fly_ball_tick.reset();
    _hint.reset();
    // The frame step only adds to the age, so it stays infinite and the hint counts as long gone.
    _hint_age = INFINITY;
    _pitch = 0;
    _catch = {};
    _reach = {};
    _dive = {};
    _throw = {};
    _held = {};
    _stretch = {};
    _tag.reset();
    _skeleton->reset_poses();
    // Turning keeps a node's size, and with it what rounding has made of that.
    set_transform({});
    for (Node3D* turned : {_avatar, static_cast<Node3D*>(_camera)}) turned->set_basis(Basis(1.0f));
    face_ahead();
    update_camera(0);
    _arms->forget();
    _arms->fit_ready();
}

void Player::refresh_motion_settings() {
    SettingsFile settings;
    // If loading fails, the settings in force stay.
    if (settings.load(settings_store::path()) != Error::ok) return;
    _settings.bob = settings.boolean("controls", "runner_bob", true) ? 1 : 0;
    _settings.move_scale = clamp(settings.real("play_preferences", "move_speed", 0.88), 0.6, 1.2);
    _settings.ground_view = settings.boolean("play_preferences", "ground_view", true);
}

Vec2 Player::own_input() const {
    Vec2 axis = _stick;
    if (tree()) axis += game_keys::steering(*tree());
    // Stick and keys together give no more than full stick.
    return limit_length(axis, 1.0f);
}

Vec2 Player::_input_axis() const {
    if (_paused) return Vec2(0.0f);
    const Vec2 axis = own_input();
    // The guide steers only while the player's own input is below 0.05; a pause silences both.
    return glm::length(axis) < 0.05f && glm::length(_guide) > 0.01f ? limit_length(_guide, 1.0f) : axis;
}

void Player::physics_step(double dt) {
    if (_loading) return;
    _follow_prediction();

    const Vec2 axis = _input_axis();
    const double stick = glm::length(axis);
    // This is a factor for the axis, hence the division by its length. At scale 0.88 full stick
    // gives 5.28 m/s and half stick 5.28 * 0.5^1.6, about 1.74 m/s. The test keeps a resting stick
    // from dividing by zero.
    const double speed = stick > 0.0001 ? WALK_SPEED * _settings.move_scale * std::pow(stick, 1.6) / stick : 0.0;
    const Vec3 ahead = transform().basis * Vec3(axis.x, 0, axis.y);
    const Vec2 wanted = Vec2(ahead.x, ahead.z) * float(speed);
    Vec2 flat(velocity.x, velocity.z);
    // In the air he keeps his run when the stick rests, and bends it by only 2 m/s² on each axis.
    if (_catch.airborne()) {
        if (stick > 0.05 && !_paused) {
            flat = {move_toward(flat.x, wanted.x, AIR_CONTROL * dt), move_toward(flat.y, wanted.y, AIR_CONTROL * dt)};
        }
    } else {
        // Braking also covers a change of direction at equal speed. From rest to 5.28 m/s takes
        // about 0.31 s, the stop about 0.19 s.
        flat = move_toward(flat, wanted, (glm::length(wanted) > glm::length(flat) + 0.05f ? SPEED_UP : BRAKE) * dt);
    }
    velocity = {flat.x, velocity.y, flat.y};

    if (_throw) _throw_tick(dt);
    // Kept from before the catch advances: the dive needs both ends of the stretch of time it has
    // passed.
    const double from = _catch.time;
    _advance_catch(dt);
    if (is_diving()) _dive_tick(from, dt);
    const bool launched = _launch_jump(dt);
    // The slight downward speed keeps him pressed to the floor. The tick of a take-off gets no
    // gravity, so the jump keeps its full speed.
    if (!launched) velocity.y = on_floor() ? -0.1f : velocity.y - float(GRAVITY * dt);
    move_and_slide(dt);
    _end_jump_or_catch();
    // Fallen out of the field: he is put back on it, looking at the origin.
    if (world_position().y < -8) set_view({-18, 0.2f, -32}, {0, 1.5f, 0});
}

void Player::frame_step(double dt) {
    set_pitch_view_culling(false);
    if (_loading || !_skeleton) {
        update_camera(dt);
        return;
    }
    const bool stepped = stepped_by_physics();
    _hint_age += dt;
    _held.time += dt;
    _end_base_stretch();
    _update_adaptive_catch(dt);
    _drive_gait(dt);
    if (!stepped) _advance_catch_on_frame_time(dt);

    // Each layer lies over the ones before it.
    _update_split_step(dt);
    _update_stance_layers(dt);
    _pose_catch(dt);
    _pose_wall_reach();
    _pose_barehand();
    _pose_throw(dt);
    _pose_base_stretch(dt);
    _tag.apply(*_skeleton, _hand_frames, dt);
    _taken_over.apply(*_skeleton, dt);
    _keep_above_ground();
    _slow_limbs(dt);

    if (stepped) update_camera(dt);
    _update_visibility();
    _pose_arms(dt);
    // After all posing, so that the body stands in this frame's final pose when the ball leaves.
    _emit_release();
}

void Player::_drive_gait(double dt) {
    const double now = yaw();
    // Wrapped, so that crossing from pi to -pi is a small turn, and smoothed: at 60 frames a
    // second each frame closes a sixth of the gap.
    _yaw_rate = lerp(_yaw_rate, wrap_angle(now - _last_yaw) / std::max(dt, 0.001), clamp(10 * dt, 0.0, 1.0));
    _last_yaw = now;
    const bool normal_throw = _throw && !_throw.tosses();
    const bool turns_itself = normal_throw && _throw.style.turns;
    // Vector times basis applies the inverse rotation, from world to body.
    Vec3 local = stepped_by_physics() ? Vec3(velocity.x, 0, velocity.z) * transform().basis
                                      : Vec3(_stick.x, 0, _stick.y) * float(WALK_SPEED);
    if (turns_itself) local = Vec3(0.0f);
    const bool waits = _stance.now == Stance::ready && !_acting() && !_throw;  // nobody throws out of a crouch
    _gait.update(dt, local, waits, turns_itself ? 0 : _yaw_rate, _paused);

    double wanted = _catch ? (is_diving() ? _dive.offset : 0) : _gait.body_yaw;
    if (normal_throw) {
        // 1 up to 0.2 m/s, one half at 0.9, 0 from 1.6 on: the faster he walks, the less the throw
        // turns his body away from the gait.
        const double planted = 1 - smoothstep(0.2, 1.6, glm::length(local));
        wanted = lerp_angle(wanted, _throw.body_offset, _throw.weight(_throw.sample_time()) * planted);
    }
    // A throw's rate goes before a dive's. At 60 frames a second the body closes 15, 27 or 10
    // percent of the gap in a frame.
    const double rate = _throw ? 9 : is_diving() ? 16 : 6;
    _body_offset = wrap_angle(lerp_angle(_body_offset, wanted, clamp(rate * dt, 0.0, 1.0)));
    _avatar->set_rotation({0, float(PI + _body_offset), 0});
}
