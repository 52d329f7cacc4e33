#include "scripts/practice/waiting_focus.h"

using namespace engine;

namespace {

constexpr Vec3 OVER_PLATE{0, 0.85f, 0};
constexpr double SETTLE = 0.4, LET_GO = 0.18;     // s
constexpr double CONE = 24, WIDER_CONE = 32;      // degrees round home in which he looks at it; once he sees it near
constexpr float TOUCH = 0.08f, STANDING = 0.2f;   // of a stick; m/s

}  // namespace

void WaitingFocus::reset() {
    if (camera) camera->fov = float(base_fov);
    *this = {};
}

bool WaitingFocus::_watches_home() const {
    const Transform& eye = camera->world_transform();
    const double off = glm::dot(glm::normalize(OVER_PLATE - eye.origin), -glm::normalize(eye.basis[2]));
    return off >= std::cos((focused ? WIDER_CONE : CONE) * PI / 180);
}

void WaitingFocus::advance(const Pitcher& pitcher, double dt) {
    if (!pitcher.camera) return reset();
    if (pitcher.camera != camera.get()) {
        reset();
        camera = pitcher.camera;
        base_fov = camera->fov;
    }
    const bool waits = pitcher.ready && pitcher.wanted && glm::length(pitcher.stick) < TOUCH &&
                       glm::length(pitcher.move_input) < TOUCH && pitcher.speed < STANDING && _watches_home();
    still_time = waits ? still_time + dt : 0;
    exit_time = waits ? 0 : exit_time + dt;
    if (still_time > SETTLE) focused = true;
    if (!pitcher.ready || exit_time > LET_GO) focused = false;

    const double wanted = focused ? std::min(base_fov, LENS) : base_fov;
    camera->fov = float(lerp(camera->fov, wanted, ease_fraction(focused ? 4 : 4.5, dt)));
    if (!focused && std::abs(camera->fov - base_fov) < 0.01) camera->fov = float(base_fov);
}
