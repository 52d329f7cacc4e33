/*
 * Steps the runner's body through a run: advance cuts a call into short steps, and each step turns
 * stick and keys into a wished direction, steers or slides, moves against obstacles, sets him on
 * the ground, poses him and lastly looks for touched bags. start resets a run and stop ends it;
 * both raise _run, by which the loop in advance notices that a signal handler has ended or
 * replaced its run. No step runs unless he is active, unfrozen, in focus and has a skeleton.
 */
#include "scripts/characters/fp_runner.h"

#include <algorithm>

#include "engine/scene/tree.h"
#include "engine/visual/view.h"
#include "scripts/ball/bags.h"
#include "scripts/ball/ball_physics.h"
#include "scripts/platform/game_keys.h"
#include "scripts/platform/sfx.h"
#include "scripts/players/character_shape.h"
#include "scripts/profile/character_appearance.h"

using namespace engine;

static constexpr double ACCEL = 10.8, BRAKE = 10;      // m/s²
static constexpr double LONGEST_CALL = 0.25, LONGEST_STEP = 1.0 / 60;  // s
static constexpr double LOOK_SPEED = 0.003;            // rad a pixel
static constexpr double MIN_PITCH = -60 * PI / 180, MAX_PITCH = 65 * PI / 180;
static constexpr double LEAST_SLIDE_SPEED = 2.4;       // m/s
static constexpr double FEEDBACK_FADE = 4.8;           // a second

FpRunner::FpRunner() : CharacterBody("FirstPersonRunner") {
    set_frame_priority(58);
    set_physics_priority(58);
    set_frame_steps(true);
    radius = 0.22f;
    floor_snap = 0;
    _set_low(false);
}

void FpRunner::on_enter_tree() {
    if (camera) return;
    _build();
    tree()->focus_lost.connect(*this, [this] {
        _away = true;
        release_input();
        velocity = Vec3(0.0f);
        speed = 0;
    });
    // set_move does not ask for _away, so a stick set while the window was out of focus is dropped
    // here.
    tree()->focus_gained.connect(*this, [this] {
        _away = false;
        release_input();
    });
    stop();
}

void FpRunner::configure_stats(const RunnerStats& stats) {
    const int revision = character_appearance::revision();
    const bool personal = stats.body_kind.starts_with("custom:");
    // The revision counts only for custom bodies. Without a model neither _body_kind nor
    // _look_revision is stored, so a later call still applies the shape.
    if (model && (stats.body_kind != _body_kind || (personal && revision != _look_revision))) {
        character_shape::apply(model, stats.body_kind);
        _body_kind = stats.body_kind;
        _look_revision = revision;
    }
    // Below 3, run is a factor; from 3 on it is a rating with 50 as the common speed. A rating of
    // 60 gives 1.2 and 9.6 m/s; one of 20 gives 0.4, which is raised to 0.65 and 5.2 m/s.
    const double factor = stats.run < 3 ? stats.run : stats.run / 50;
    top_speed = stats.run_speed ? clamp(*stats.run_speed, 4.0, 10.0) : BASE_MOVE_SPEED * clamp(factor, 0.65, 1.35);
    if (stats.camera_bob) camera_bob = clamp(*stats.camera_bob, 0.0, 1.5);
    if (stats.haptics) haptics = *stats.haptics;
    if (model) eye_height = clamp(_standing_eye * model->scale().y, 1.15, 2.2);
}

void FpRunner::warmup() { character_shape::warmup(model); }

void FpRunner::start(const Vec3& at, double yaw, const RunnerStats& stats) {
    configure_stats(stats);
    ++_run;
    active = true;
    frozen = sliding = home_sliding = slide_hold = moving = false;
    clock = speed = slide_age = feedback_strength = 0;
    velocity = Vec3(0.0f);
    release_input();
    look_yaw = body_yaw = wrap_angle(yaw);
    look_pitch = 0;
    set_world_position(at);
    _stand_on_ground();
    _set_low(false);

    active_base = slide_contact_base = -1;
    last_touched_base = 0;
    first_base_overrun_protected = false;
    _first_base_next = true;
    _home_ignored = glm::length(Vec2(at.x, at.z)) < 1.5f;
    _on_base = {};
    // -1 means not felt yet: the clock begins at 0, so a 0 here would silence a touch in the first
    // 0.3 s.
    _felt_at.fill(-1);

    locomotion.begin_anew();
    _last_step = 0;
    _body = {};
    _blend.clear();
    _into_run = 1;
    visible = true;
    set_first_person(true);
    if (skeleton) {
        // Posed first, as the contact points come from the skeleton: the first step then sweeps
        // from this pose, not from where the last run ended.
        _pose_running(0);
        _points_before = contact_points();
        _view_offset = Vec3(0.0f);
        _roll = _nod = 0;
        update_camera(0);
        camera->make_current();
    }
    set_physics_steps(true);
    if (stats.starting_base > 0) begin_on_base(stats.starting_base);
}

void FpRunner::begin_on_base(int base) {
    if (base < 1 || base > 4) return;
    last_touched_base = active_base = base;
    _on_base[size_t(base)] = true;
    _first_base_next = first_base_overrun_protected = false;
    _home_ignored = base == HOME;
}

void FpRunner::stop() {
    ++_run;
    active = sliding = home_sliding = moving = false;
    home_hands.held = false;
    release_input();
    velocity = Vec3(0.0f);
    speed = 0;
    set_physics_steps(false);
    visible = false;
    if (camera && camera->current()) View::of(*camera)->set_camera(nullptr);
    for (SoundPlayer* sound : {_steps, _bag_sound}) {
        if (sound) sound->stop();
    }
}

// --- input

void FpRunner::set_move(const Vec2& stick) {
    const bool heard = active && !frozen && is_finite(Vec3(stick, 0));
    move_input = heard ? limit_length(stick, 1.0f) : Vec2(0.0f);
}

void FpRunner::drag_look(const Vec2& pixels) {
    if (!active || frozen || !is_finite(Vec3(pixels, 0))) return;
    look_yaw = wrap_angle(look_yaw - LOOK_SPEED * pixels.x);
    look_pitch = clamp(look_pitch - LOOK_SPEED * pixels.y, MIN_PITCH, MAX_PITCH);
}

void FpRunner::set_home_hand(const Vec2& reach, bool held) {
    if (active && !frozen) home_hands.set_input(reach, held);
}

FpRunner::Vec3 FpRunner::_wish() const {
    Vec2 axis = move_input;
    if (local_keys && tree()) axis += game_keys::steering(*tree());
    axis = limit_length(axis, 1.0f);
    return turn_y(look_yaw) * Vec3(axis.x, 0, axis.y);
}

// --- one step

void FpRunner::advance(double dt) {
    if (!_awake() || dt <= 0) return;
    const double whole = std::min(dt, LONGEST_CALL);
    // The 1e-6 keeps a call of 1/60 s from becoming two steps by rounding. 0.02 s gives 1.2, so
    // two steps of 0.01 s; 0.25 s and more give 15.
    const int steps = std::max(1, int(std::ceil(whole / LONGEST_STEP - 1e-6)));
    const uint64_t run = _run;
    for (int i = 0; i < steps && _awake() && run == _run; ++i) {
        // Where in the call this step lies, for base_event_fraction: halfway through the second of
        // two steps is 0.5 + 0.5 * 0.5 = 0.75.
        _step_start = double(i) / steps;
        _step_span = 1.0 / steps;
        _step(whole / steps);
    }
    _step_start = 0;
    _step_span = 1;
}

void FpRunner::_step(double dt) {
    clock += dt;
    feedback_strength = std::max(0.0, feedback_strength - FEEDBACK_FADE * dt);
    const Vec3 wish = _wish();
    if (sliding) {
        slide_age += dt;
        _body.slide_clock += dt;
        _steer_slide();
    } else {
        _steer(wish, dt);
    }
    _move(dt);
    _stand_on_ground();
    speed = glm::length(velocity);
    moving = speed > 0.12;
    if (sliding) _pose_slide(dt);
    else _pose_running(dt);
    _footstep();
    _watch_first_base(wish);
    // Last in the step: it needs the new pose, and its handlers may stop or restart the run, after
    // which nothing here may write to it.
    _touch_bases();
}

void FpRunner::_steer(const Vec3& wish, double dt) {
    const bool brakes = glm::length(wish) < 0.1f || glm::dot(wish, velocity) < 0;
    velocity = move_toward(velocity, wish * float(std::max(BASE_MOVE_SPEED, top_speed)), (brakes ? BRAKE : ACCEL) * dt);
}

// What stops him lets him go on along it.
void FpRunner::_move(double dt) {
    const Vec3 start = world_position();
    Vec3 way = velocity * float(dt);
    for (int hits = 0; hits < 3; ++hits) {
        const Vec3 from = world_position();
        const auto hit = move_until_hit(way);
        if (!hit) break;
        // The rest of the way goes on along the obstacle. Only the level part of the hit counts,
        // and a hit without one is taken as a wall square to his way.
        way = slide(way - (world_position() - from), normalized_or({hit->x, 0, hit->z}, -glm::normalize(way)));
        velocity = (world_position() + way - start) / float(dt);
    }
}

void FpRunner::_stand_on_ground() {
    const Vec3 at = world_position();
    set_world_position({at.x, float(ball_physics::ground_height(at.x, at.z)), at.z});
}

void FpRunner::_set_low(bool low) {
    constexpr float CLEAR = 0.1f;  // m above his soles: the mound is no wall
    height = (low ? 0.58f : 1.665f) - CLEAR;
    foot = CLEAR;
}

void FpRunner::_footstep() {
    // Counts half cycles: cycle 3 at phase 0.6 gives 7. _last_step follows even when nothing is
    // heard, so a silent step does not sound later.
    const int step = 2 * locomotion.cycle + int(2 * locomotion.phase);
    if (step == _last_step) return;
    _last_step = step;
    if (!audio_enabled || sliding || speed <= 0.7) return;
    const Vec3 at = world_position();
    _steps->sound = sfx::footstep(ball_physics::is_dirt(at.x, at.z), step);
    _steps->set_pitch(lerp(0.92, 1.12, clamp(speed / top_speed, 0.0, 1.0)));
    _steps->play();
}

// --- slides

bool FpRunner::home_slide_available() const {
    const Vec3 at = world_position();
    const double away = glm::length(Vec2(at.x, at.z));
    // The lower limit also keeps the division below from zero. At 5 m, 6 m/s straight to the plate
    // gives 6; running across gives 0, and the slide goes feet first.
    if (!active || away < 1.2 || away > 7) return false;
    return -glm::dot(Vec2(velocity.x, velocity.z), Vec2(at.x, at.z)) / away > 2;
}

bool FpRunner::start_slide() {
    if (!_awake() || sliding || speed < LEAST_SLIDE_SPEED) return false;
    home_sliding = home_slide_available();
    sliding = true;
    slide_age = _body.slide_clock = 0;
    slide_start_speed = speed;
    slide_direction = glm::normalize(velocity);
    slide_contact_base = -1;
    if (home_sliding) home_hands.begin();
    else _blend.begin(*skeleton, 0.2);
    _set_low(true);
    return true;
}

void FpRunner::_steer_slide() {
    if (slide_contact_base > 0) {  // on the bag, as long as he wants to lie there
        velocity = Vec3(0.0f);
        // While held, the age is put back to that of the touch at every step; let go, it jumps to
        // GET_UP at once, however early he touched.
        slide_age = slide_hold ? slide_contact_age : std::max(slide_age, GET_UP);
        return;
    }
    double share = 0;
    // Both pieces meet at 1 - 0.25 * 0.22 = 0.945, so the speed does not jump. The second is
    // halfway down at 0.76 s, where 7 m/s have become 3.3, and reaches zero at 1.3 s, before
    // GET_UP.
    if (slide_age < 0.22) share = 1 - 0.25 * slide_age;
    else if (slide_age < GET_UP) share = 0.945 * (1 - smoothstep(0.22, 1.3, slide_age));
    velocity = slide_direction * float(slide_start_speed * share);
}

void FpRunner::_end_slide() {
    sliding = home_sliding = home_hands.held = false;
    _set_low(false);
    locomotion.stand_still();
    _blend.begin(*skeleton, 0.2);
}
