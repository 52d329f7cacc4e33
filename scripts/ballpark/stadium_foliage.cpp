/*
 * Builds a tree's crown as a cluster of rippled ellipsoids, written as smooth quads into the
 * caller's mesh, and sets up the material for the leaves. The layout of the cluster is worked out
 * once and shared; the foot's position alone varies it, so a tree on the same spot comes out the
 * same at each build.
 */
#include "scripts/ballpark/stadium_foliage.h"

#include <array>

#include "engine/os/arrival.h"

using namespace engine;

namespace stadium_foliage {

void crown(MeshBuilder& build, const Vec3& base, double height, float wide, const Color& tint) {
    constexpr int BANDS = 4, SEGMENTS = 7, TUFTS = 15;
    struct Bough {
        Vec3 middle;  // shares of the height
        float wide;
    };
    // Made at the first call: one large bough, then tufts at golden-angle steps round it. up runs
    // from 0.94 for the first tuft to -0.69 for the last, which leaves the underside open round
    // the trunk.
    static const std::array<Bough, TUFTS + 1> BOUGHS = [] {
        std::array<Bough, TUFTS + 1> made{{{{0, 0.58f, 0}, 0.5f}}};
        for (int i = 0; i < TUFTS; ++i) {  // round the first, evenly over its head
            const double up = 1 - 1.75 * (i + 0.5) / TUFTS, out = std::sqrt(1 - up * up), around = 2.39996 * i;
            const DVec3 way(0.24 * out * std::cos(around), 0.33 * up, 0.24 * out * std::sin(around));
            made[size_t(i) + 1] = {Vec3(0, 0.56f, 0) + Vec3(way), 0.27f};
        }
        return made;
    }();
    const float h = float(height), grown = base.x * 1.7f + base.z * 2.3f;  // no two trees alike
    const Basis turn = turn_y(double(grown));
    for (size_t i = 0; i < BOUGHS.size(); ++i) {
        const float more = 1 + 0.22f * std::sin(grown * 3 + 2.1f * float(i));
        const Vec3 size = Vec3(wide, 0.9f, wide) * (BOUGHS[i].wide * more * h);
        const Vec3 centre = base + turn * (BOUGHS[i].middle * Vec3(more * wide, 1, more * wide)) * h;
        const auto corner = [&](int band, int segment) -> MeshBuilder::Corner {
            const double up = PI * band / BANDS, around = TAU * segment / SEGMENTS;
            const Vec3 out(DVec3(std::sin(up) * std::cos(around), std::cos(up), std::sin(up) * std::sin(around)));
            // Three whole waves a turn let the last segment close on the first; at both poles the
            // wave fades out, so a pole's corners still meet in one point.
            const float ripple = float(1 + 0.09 * std::sin(3 * around + double(i)) * std::sin(3 * up));
            // Dividing by size gives the normal of an ellipsoid, ripple left out. Height and wide
            // must therefore be above 0.
            return {centre + out * size * (0.5f * ripple), glm::normalize(out / size)};
        };
        for (int band = 0; band < BANDS; ++band) {
            // Boughs shade what hangs below them.
            const float up = centre.y - base.y + size.y * 0.5f * float(std::cos(PI * (band + 0.5) / BANDS));
            // Light is 0.5 up to 0.22 of the tree's height and 1.12 from 0.82 on.
            const float light = lerp(0.5f, 1.12f, clamp((up / h - 0.22f) / 0.6f, 0.0f, 1.0f));
            const Color shade = tint * Color(light, light, light);
            for (int segment = 0; segment < SEGMENTS; ++segment) {
                build.round_quad("tree", corner(band, segment), corner(band, segment + 1),
                                 corner(band + 1, segment + 1), corner(band + 1, segment), shade);
            }
        }
    }
}

void leaves(Object& park, const std::shared_ptr<StandardMaterial>& tree) {
    constexpr float TILE = 3;  // m
    arrival::then(park, [tree] { tree->albedo_texture = Texture::load("assets/surfaces/foliage.png"); });
    tree->uv_scale = Vec2(1 / TILE);
    tree->blend = Blend::cut_out;
    tree->cut_at = 0.35f;
}

}  // namespace stadium_foliage
