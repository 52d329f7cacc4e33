// The runner's own eye: goes with his head, but calmer, and never into the ground.
#include "scripts/ball/ball_physics.h"
#include "scripts/characters/fp_runner.h"

using namespace engine;

static constexpr float MIN_SLIDE_EYE_HEIGHT = 0.27f;  // m above the ground
static constexpr float ABOVE_STANDING = 0.12f;        // m, that the eye may rise
static constexpr double MAX_SLIDE_ROLL = 0.105;       // rad
static constexpr double SLIDE_ROLL_SHARE = 0.28;      // of the head's
static constexpr double SEES_HANDS = -0.42;           // rad, the view's pitch as he reaches for the plate
static constexpr double TOUCH_DIP = 0.014;            // m

double FpRunner::_head_roll() const {
    // Once the axis has length one, its height is the sine of the roll; the clamp keeps rounding
    // from pushing it out of asin's range.
    return std::asin(clamp(glm::normalize(skeleton->world_pose(bones.head).basis[0]).y, -1.0f, 1.0f));
}

void FpRunner::_keep_in_band(Vec3& eye) const {
    const Vec3 at = world_position() + eye;
    // The eye is measured from the node, so the ground is brought to the same origin. Where it
    // rises so far that the two limits below would cross, the inner max lifts the upper one to the
    // lower.
    const float ground = float(ball_physics::ground_height(at.x, at.z)) - world_position().y;
    eye.y = clamp(eye.y, ground + MIN_SLIDE_EYE_HEIGHT,
                  std::max(ground + MIN_SLIDE_EYE_HEIGHT, float(eye_height) + ABOVE_STANDING));
}

Vec3 FpRunner::_eye_point() const {
    const Vec3 head = skeleton->world_pose(bones.head).origin - world_position();
    const Vec3 ahead = turn_y(look_yaw) * Vec3(0, 0, -1);
    if (sliding) {
        Vec3 eye = head + Vec3(0, 0.085f, 0) + ahead * 0.15f;
        _keep_in_band(eye);
        return eye;
    }
    // Nothing for a level or raised look; at 1.05 rad down it is 0.15 * (cos(0.79) - 1), about 4
    // cm lower.
    const double bow = 0.15 * (std::cos(0.75 * clamp(-look_pitch, 0.0, 1.05)) - 1);  // the neck's, looking down
    const double gait = TAU * locomotion.phase, bob = smoothstep(0.15, top_speed, speed) * camera_bob;
    const Vec2 lean = limit_length(Vec2(head.x, head.z), MOST_LEAN);
    return Vec3(lean.x, eye_height + bow + _body.raised, lean.y) + ahead * BEFORE_HEAD +
           turn_y(look_yaw) * Vec3(0.013 * std::sin(gait), 0.026 * std::cos(2 * gait), 0) * float(bob);
}

void FpRunner::frame_step(double dt) {
    if (_awake() && camera->current()) update_camera(std::min(dt, 0.1));
}

void FpRunner::update_camera(double dt) {
    if (!skeleton) return;
    // A dt of zero gives a share of 1, so eye, roll and nod jump straight to their goals.
    const auto share = [dt](double seconds) { return dt > 0 ? ease_fraction(1 / seconds, dt) : 1.0; };
    // The node carries the eye along: only its way against the body is smoothed.
    if (_into_run < 1) _view_offset = turn_y(look_yaw - _swung_at) * _swing_offset * float(1 - _into_run);
    else _view_offset *= dt > 0 ? float(std::exp(-dt / 0.12)) : 1.0f;
    _eye = lerp(_eye, _eye_point() + _view_offset, share(sliding ? 0.1 : 0.055));
    _keep_in_band(_eye);

    const double fov = 80 + 10 * smoothstep(glm::radians(20.0), glm::radians(60.0), -look_pitch);
    camera->fov = float(lerp(camera->fov, fov, dt > 0 ? ease_fraction(6, dt) : 1));
    double roll = 0.006 * std::sin(TAU * locomotion.phase) * smoothstep(0.2, top_speed, speed) * camera_bob;
    if (sliding) {
        // Only the roll beyond that of his stand counts, and from 0.375 rad of it the limit holds.
        // A camera_bob above 1 does not enlarge it.
        roll = clamp(SLIDE_ROLL_SHARE * (_head_roll() - _standing_roll), -MAX_SLIDE_ROLL, MAX_SLIDE_ROLL) *
               std::min(1.0, camera_bob);
    }
    _roll = lerp(_roll, roll, share(0.1));

    const double reaches = home_sliding ? 1 - smoothstep(1.3, 2.2, slide_age) : 0;
    // Bows only downwards: from a level look by 0.42 rad, from one 0.6 rad down not at all.
    // look_pitch itself stays as it is.
    _nod = lerp(_nod, reaches * std::min(SEES_HANDS - look_pitch, 0.0), share(0.12));

    const double aside = std::abs(wrap_angle(look_yaw - body_yaw));
    // Two thresholds keep the body from flickering at the edge: it goes at 1.45 rad and comes back
    // only at 1.2.
    if (const bool back = aside > (_looks_back ? 1.2 : 1.45); back != _looks_back)
        _show_own_body(!(_looks_back = back));

    Vec3 shown = _eye - Vec3(0, feedback_strength * TOUCH_DIP * camera_bob, 0);
    _keep_in_band(shown);
    camera->set_transform({basis_from_euler({float(look_pitch + _nod), float(look_yaw), float(_roll)}), shown});
}

void FpRunner::inherit_view(const Transform& eye, double fov) {
    if (!active || !skeleton) return;
    const Vec3 turned = euler_from_basis(orthonormalized(eye.basis));
    look_pitch = clamp(double(turned.x), glm::radians(-60.0), glm::radians(65.0));
    look_yaw = turned.y;
    _roll = turned.z;
    _nod = 0;
    _eye = eye.origin - world_position();
    // Comes after the angles, because _eye_point() reads them. Goal and offset then add up to the
    // inherited eye, so the next update starts without a jump.
    _view_offset = _swing_offset = _eye - _eye_point();
    _swung_at = look_yaw;
    camera->fov = float(fov);
    camera->set_transform({eye.basis, _eye});
}
