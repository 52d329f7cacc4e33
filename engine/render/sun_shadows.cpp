/*
 * Cuts the view from the near plane to the shadow distance into two or four ranges of depth and
 * works out, for each, orthographic views from the sun that cover it. The corners of the whole
 * view go to world space once; each range takes its eight corners from them and begins where the
 * one before ended. All is measured in axes turned to the sun about the world's origin, so that
 * the texel grid stays put while the eye moves.
 */
#include "engine/render/sun_shadows.h"

#include <glm/gtc/matrix_transform.hpp>

namespace engine {

namespace {
// How far towards the sun something may stand and still throw its shadow into the view: over the highest roof.
constexpr float CASTER_REACH = 160;
}  // namespace

std::vector<ShadowSplit> sun_shadow_splits(const ShadowSettings& settings, const Camera& camera, float aspect,
                                           const Vec3& towards_sun) {
    const int count = settings.splits >= 4 ? 4 : 2;
    const Transform eye = camera.eye();
    const glm::mat4 back = eye.matrix() * glm::inverse(camera.projection(aspect));
    // Corners of the view at its near and far plane; splits lie between.
    Vec3 near[4], far[4];
    for (int i = 0; i < 4; ++i) {
        const Vec2 corner(i % 2 ? 1.0f : -1.0f, i / 2 ? 1.0f : -1.0f);
        const Vec4 a = back * Vec4(corner, -1, 1), b = back * Vec4(corner, 1, 1);
        near[i] = Vec3(a) / a.w, far[i] = Vec3(b) / b.w;
    }
    const float depth = camera.far_plane - camera.near_plane;
    const Transform sun = Transform::looking_at(Vec3(0.0f), -towards_sun);
    const Basis to_sun = glm::transpose(sun.basis);

    std::vector<ShadowSplit> splits;
    float from = camera.near_plane;
    for (int i = 0; i < count; ++i) {
        // Two splits meet at the middle mark.
        const float share = i == count - 1 ? 1.0f : settings.split_at[size_t(count == 2 ? 1 : i)];
        // At least 1 cm deep, so that marks out of order give no empty split: after an end at 10,
        // a mark at 5 gives 10.01.
        const float end = std::max(settings.distance * share, from + 0.01f);
        Vec3 middle(0.0f), corners[8];
        for (int k = 0; k < 4; ++k) {
            corners[k] = lerp(near[k], far[k], (from - camera.near_plane) / depth);
            corners[k + 4] = lerp(near[k], far[k], (end - camera.near_plane) / depth);
            middle += (corners[k] + corners[k + 4]) * 0.125f;
        }
        float radius = 0;
        for (const Vec3& corner : corners) radius = std::max(radius, glm::length(corner - middle));
        // Rounded up to sixteenths, 10.01 to 10.0625, so that small errors while the eye turns do
        // not change the texel and with it the grid.
        radius = std::ceil(radius * 16) / 16;
        const float texel = radius * 2 / float(settings.map_size);
        Vec3 centre = to_sun * middle;
        centre.x = std::floor(centre.x / texel) * texel;
        centre.y = std::floor(centre.y / texel) * texel;
        const glm::mat4 lens = glm::ortho(centre.x - radius, centre.x + radius, centre.y - radius, centre.y + radius,
                                          -centre.z - radius - CASTER_REACH, -centre.z + radius);
        Aabb part = Aabb::empty();
        for (const Vec3& corner : corners) part.add(to_sun * corner);
        // The near plane is the part's own side towards the sun, without CASTER_REACH: what stands
        // nearer the sun lies before it.
        const glm::mat4 narrow =
            glm::ortho(part.low.x, part.high.x, part.low.y, part.high.y, -part.high.z, -part.low.z);
        const glm::mat4 from_sun = Transform(to_sun, Vec3(0.0f)).matrix();
        splits.push_back({lens * from_sun, narrow * from_sun, end, texel});
        from = end;
    }
    return splits;
}

}  // namespace engine
