/*
 * Picks the point of a throw from the camera: the candidate nearest to the look if it is inside
 * the cone, else a point straight ahead.
 */
#include "scripts/characters/manual_throw_aim.h"

using namespace engine;

namespace manual_throw_aim {

static const Vec2 CONE = glm::radians(Vec2(15, 11));  // aside, up

Aim solve(const Camera& camera, std::span<const ThrowCandidate> candidates, double power) {
    const Vec3 eye = camera.world_position(), look = -camera.world_transform().basis[2];
    const ThrowCandidate* best = ThrowLock::nearest(camera, candidates, CONE, false);
    Aim aim{.power = power};
    // Without a candidate the offset is infinite, so the cone test fails and best is not read
    // there.
    const Vec2 off = best ? ThrowLock::offset_to(camera, best->point) : Vec2(INFINITY);
    if (std::abs(off.x) < CONE.x && std::abs(off.y) < CONE.y) {
        const Vec3 right = normalized_or(glm::cross(best->point - eye, Vec3(0, 1, 0)), {1, 0, 0});
        aim.target = best->point + right * (0.6f * off.x) - Vec3(0, 0.5f * off.y, 0);
        aim.base = best->base;
        aim.receiver = best->receiver;
        aim.assisted = true;
        return aim;
    }
    // A candidate outside the cone still lends its distance; without one the power sets it, 34 m
    // at a half.
    const double distance = best ? glm::distance(best->point, eye) : lerp(8, 60, power);
    aim.target = eye + look * float(std::max(3.0, distance));
    return aim;
}

}  // namespace manual_throw_aim
