#include "scripts/ballpark/stadium_foliage.h"

using namespace engine;

namespace stadium_foliage {

void crown(MeshBuilder& build, const Vec3& base, double height, const Color& tint) {
    constexpr int BANDS = 7, SEGMENTS = 11;
    const float h = float(height);
    const Vec3 size = Vec3(0.52f, 0.61f, 0.52f) * h;
    for (int lobe = 0; lobe < 3; ++lobe) {
        const Vec3 centre =
            base + Vec3(0.15f * float(lobe - 1), 0.67f + 0.09f * float(lobe % 2), lobe == 1 ? 0.07f : -0.06f) * h;
        const Color shade = tint * Color(0.95f + 0.035f * float(lobe), 1, 0.95f);
        const auto corner = [&](int band, int segment) -> MeshBuilder::Corner {
            const double up = PI * band / BANDS, around = TAU * segment / SEGMENTS;
            const Vec3 out(DVec3(std::sin(up) * std::cos(around), std::cos(up), std::sin(up) * std::sin(around)));
            const float ripple = float(1 + 0.045 * std::sin(3 * around + lobe) * std::sin(4 * up));
            return {centre + out * size * (0.5f * ripple), glm::normalize(out / size)};
        };
        for (int band = 0; band < BANDS; ++band) {
            for (int segment = 0; segment < SEGMENTS; ++segment) {
                build.round_quad("tree", corner(band, segment), corner(band, segment + 1),
                                 corner(band + 1, segment + 1), corner(band + 1, segment), shade);
            }
        }
    }
}

void leaves(StandardMaterial& tree) {
    constexpr float TILE = 3;  // m
    tree.albedo_texture = Texture::load("assets/surfaces/foliage.png");
    tree.uv_scale = Vec2(1 / TILE);
    tree.blend = Blend::cut_out;
    tree.cut_at = 0.35f;
}

}  // namespace stadium_foliage
