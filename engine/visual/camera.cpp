/*
 * Turns world points into view units and back, and ties a camera to the view it stands in.
 * to_screen(), in_view() and ray() all build on eye() and projection(), so a change to either
 * reaches them together. The camera looks along its negative z axis.
 */
#include <glm/gtc/matrix_transform.hpp>

#include "engine/scene/tree.h"
#include "engine/visual/view.h"

namespace engine {

namespace {

struct Screen {
    Vec2 units{1.0f};
    float aspect = 1;
};

Screen screen_of(const Camera& camera) {
    // Without a view the tree's view_size serves, and without a tree a single unit. The bounds
    // keep a height of zero from dividing.
    if (const View* view = View::of(camera))
        return {view->view_units(), float(view->size.x) / float(std::max(view->size.y, 1))};
    const Vec2 units = camera.tree() ? camera.tree()->view_size : Vec2(1.0f);
    return {units, units.x / std::max(units.y, 1.0f)};
}

}  // namespace

void Camera::make_current() {
    if (View* view = View::of(*this)) view->set_camera(this);
}

bool Camera::current() const {
    const View* view = View::of(*this);
    return view && view->camera() == this;
}

Transform Camera::eye() const {
    // Scale inherited from parents is taken out, or it would distort distances. The offset goes
    // along the camera's own axes.
    Transform place = world_transform().orthonormalized();
    place.origin += place.basis * Vec3(offset, 0.0f);
    return place;
}

glm::mat4 Camera::projection(float aspect) const {
    if (orthographic) {
        const Vec2 half(height * 0.5f * aspect, height * 0.5f), middle = lens_shift * half.y;
        return glm::ortho(middle.x - half.x, middle.x + half.x, middle.y - half.y, middle.y + half.y, near_plane,
                          far_plane);
    }
    glm::mat4 lens = glm::perspective(glm::radians(clamp(fov, 1.0f, 170.0f)), aspect, near_plane, far_plane);
    // The shift counts in half heights for both kinds of lens: 1 at aspect 2 moves the picture by
    // half of its half width, as middle does above.
    lens[2][0] = lens_shift.x / aspect;
    lens[2][1] = lens_shift.y;
    return lens;
}

Vec2 Camera::screen_units() const { return screen_of(*this).units; }

Vec2 Camera::to_screen(const Vec3& world) const {
    const Screen screen = screen_of(*this);
    const Vec4 clip = projection(screen.aspect) * Vec4(eye().inverse() * world, 1.0f);
    // The depth keeps its sign: what is behind comes out mirrored.
    const float depth = std::abs(clip.w) > 1e-5f ? clip.w : 1e-5f;
    return Vec2(0.5f + clip.x / depth * 0.5f, 0.5f - clip.y / depth * 0.5f) * screen.units;
}

// What lies between the eye and the near plane counts as behind too.
bool Camera::is_behind(const Vec3& world) const { return (eye().inverse() * world).z > -near_plane; }

Camera::Ray Camera::ray(const Vec2& point) const {
    const Screen screen = screen_of(*this);
    const Vec2 at(point.x / screen.units.x * 2 - 1, 1 - point.y / screen.units.y * 2);
    const glm::mat4 back = glm::inverse(projection(screen.aspect));
    const auto unproject = [&](float depth) {
        const Vec4 found = back * Vec4(at, depth, 1.0f);
        return Vec3(found) / found.w;
    };
    const Vec3 near = unproject(-1);
    const Transform place = eye();
    // Orthographic rays run parallel from the near plane; the others all start at the eye.
    if (orthographic) return {place * near, -place.basis[2]};
    return {place.origin, glm::normalize(place.basis * near)};
}

bool Camera::in_view(const Vec3& world) const {
    const Vec4 clip = projection(screen_of(*this).aspect) * Vec4(eye().inverse() * world, 1.0f);
    return clip.w > 0 && std::abs(clip.x) <= clip.w && std::abs(clip.y) <= clip.w && std::abs(clip.z) <= clip.w;
}

}  // namespace engine
