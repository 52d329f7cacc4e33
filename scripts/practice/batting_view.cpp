// What is seen of the plate: through the batter's eye, over the umpire's shoulder, or from around him.
#include "engine/scene/tree.h"
#include "engine/visual/view.h"
#include "scripts/practice/batting.h"

using namespace engine;

Vec3 Batting::_raw_eye() const { return body->head_world() + Vec3(0, 0.055f, -0.035f); }

bool Batting::prediction_visible() const {
    return active && _timed() && view == View::own_eye && pitch.guess_hit && !pitch.crossing && !pitch.contact &&
           (phase == Phase::windup || phase == Phase::incoming);
}

void Batting::drag_view(const Vec2& delta) {
    if (frozen) return;
    if (view == View::orbit) {
        _orbit = wrap_angle(_orbit - 0.004 * delta.x);
        _orbit_height = clamp(_orbit_height + 0.0025 * delta.y, 0.05, 0.7);
    } else {
        // Beyond the limit he can only turn back.
        const double yaw = wrap_angle(look_yaw - 0.003 * delta.x);
        const double off = std::abs(wrap_angle(yaw - sight_yaw));
        if (off <= look_limit || off <= std::abs(wrap_angle(look_yaw - sight_yaw))) look_yaw = yaw;
        look_pitch = clamp(look_pitch - 0.003 * delta.y, glm::radians(-60.0), glm::radians(65.0));
        if (view == View::own_eye)
            return camera->set_basis(basis_from_euler({look_pitch, look_yaw, 0}));  // he stands still
    }
    update_camera(0);
}

void Batting::update_camera(double dt) {
    body->set_award_fp_culling(award->active && view != View::orbit);
    const float side = stroke.batter.right ? -0.36f : 0.36f;
    camera->sees = layers::world | (view == View::own_eye ? layers::first_person : layers::third_person);
    if (view == View::umpire) {
        camera->fov = 58;
        camera->set_world_position({side, 1.6f, 2.62f});
        return camera->look_at({0.25f * side, 0.92f, -7});
    }
    if (view == View::orbit) {
        camera->fov = 55;
        const Vec3 middle = body->world_position() + Vec3(0, 1, 0);
        camera->set_world_position(middle +
                                   Vec3(3.7 * std::sin(_orbit), 1 + 2 * _orbit_height, 3.7 * std::cos(_orbit)));
        return camera->look_at(middle + Vec3(0, 0.05f, -0.3f));
    }
    // His head goes with the swing; the eye hardly does.
    const Vec3 raw = _raw_eye(), eye = award->active ? raw : _eye_home + limit_length(raw - _eye_home, 0.08f);
    const double share = dt > 0 ? ease_fraction(1 / 0.055, dt) : 1;
    camera->fov = 72;
    camera->set_world_transform(
        {basis_from_euler({look_pitch, look_yaw, 0}), lerp(camera->world_position(), eye, share)});
}

Task<void> Batting::warmup_battery() {
    const Camera* eye = engine::View::of(*this) ? engine::View::of(*this)->camera() : nullptr;
    if (!eye) co_return;
    const Transform place = eye->world_transform(), rubber = pitcher->transform(), box = catcher->transform();
    const std::array shown{visible, body->visible};
    visible = true;
    body->visible = false;
    const Vec3 ahead = place.origin - place.basis[2] * 2.2f - Vec3(0, 0.6f, 0);
    pitcher->set_world_position(ahead - place.basis[0] * 0.5f);
    catcher->set_world_position(ahead + place.basis[0] * 0.5f);
    for (int i = 0; i < 3; ++i) co_await tree()->next_frame();
    visible = shown[0];
    body->visible = shown[1];
    pitcher->set_transform(rubber);
    catcher->set_transform(box);
}

Task<void> Batting::warmup() {
    const Camera* eye = engine::View::of(*this) ? engine::View::of(*this)->camera() : nullptr;
    if (!eye) co_return;
    const Transform place = eye->world_transform();
    const std::array shown{visible, pitcher->visible, catcher->visible};
    visible = true;
    pitcher->visible = catcher->visible = false;
    body->set_world_position(place.origin - place.basis[2] * 2.3f - Vec3(0, 1, 0));
    for (const double time : {0.0, 0.62, 1.0}) {
        body->pose(time, true, Vec3(0.0f));
        body->fit_fp();
        co_await tree()->next_frame();
    }
    visible = shown[0];
    pitcher->visible = shown[1];
    catcher->visible = shown[2];
    body->set_transform(_box);
}
