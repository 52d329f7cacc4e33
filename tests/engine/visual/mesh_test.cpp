/*
 * Surfaces are judged by numbers that follow from their form: the signed volume, the bounds and
 * the count of vertices. The signed volume serves several tests, as it reveals holes and triangles
 * turned the wrong way as well as a wrong size. The last test leaves geometry and checks which
 * material a MeshInstance draws with.
 */
#include "engine/visual/mesh.h"

#include <gtest/gtest.h>

#include "engine/visual/visual_nodes.h"

using namespace engine;

namespace {

// Volume inside a closed form; negative when its fronts look inwards.
double volume(const Surface& s) {
    // Each triangle spans a tetrahedron with the origin, and its signed volume is a · (b × c) / 6.
    // Over a closed form the parts outside cancel out, wherever the origin lies; for an open one
    // the sum means nothing.
    double sum = 0;
    for (size_t i = 0; i + 2 < s.indices.size(); i += 3) {
        sum += double(glm::dot(s.positions[s.indices[i]],
                               glm::cross(s.positions[s.indices[i + 1]], s.positions[s.indices[i + 2]]))) /
               6;
    }
    return sum;
}

TEST(Surface, SimpleFormsAreClosedAndLookOutwards) {
    EXPECT_NEAR(volume(shapes::box({1, 2, 3})), 6, 1e-5);
    // The flat faces lie inside the true ball of 4π / 3, so the tolerance has to allow for the
    // steps.
    EXPECT_NEAR(volume(shapes::sphere(1, 64, 32)), 4.19, 0.03);
    // A cone cut off between radii 1 and 2 at height 3: π * 3 / 3 * (1 + 2 + 4) = 7π.
    EXPECT_NEAR(volume(shapes::cylinder(1, 2, 3, 64)), PI * 7, 0.1);
    const Surface quad = shapes::flat_quad(2, 4);
    EXPECT_EQ(quad.normals[0], Vec3(0, 1, 0));
    EXPECT_EQ(quad.bounds().size(), Vec3(2, 0, 4));
}

TEST(Surface, AppendMovesMirrorsAndFillsUp) {
    Surface body = shapes::box({1, 1, 1});
    Surface added = shapes::box({1, 1, 1});
    // Only the added part has colours and weights, so append() must make up entries for the body's
    // own vertices: white, and weight 0.
    added.colors.assign(added.positions.size(), Vec4(2, 0, 0, 1));
    added.weights_per_vertex = 4;
    added.bones.assign(added.positions.size() * 4, 3);
    added.weights.assign(added.positions.size() * 4, 0.25f);
    // The negative x scale mirrors the box, so append() has to reverse its triangles. Volume 1
    // plus 2 gives 3; unreversed it would be 1 - 2 = -1.
    body.append(added, {Basis(Vec3(-2, 0, 0), Vec3(0, 1, 0), Vec3(0, 0, 1)), Vec3(5, 0, 0)});
    EXPECT_NEAR(volume(body), 3, 1e-5);  // fronts still look outwards
    EXPECT_NEAR(body.bounds().high.x, 6, 1e-5);
    ASSERT_EQ(body.colors.size(), body.positions.size());
    EXPECT_EQ(body.colors.front(), Vec4(1.0f));
    EXPECT_EQ(body.colors.back(), Vec4(2, 0, 0, 1));
    ASSERT_EQ(body.weights.size(), body.positions.size() * 4);
    EXPECT_EQ(body.weights.front(), 0);
    EXPECT_EQ(body.bones.back(), 3);
}

TEST(Surface, WeldJoinsOnlyWhatIsEqualInEveryPart) {
    Surface sheet;
    for (const Vec3& p : {Vec3(0, 0, 0), Vec3(1, 0, 0), Vec3(1, 1, 0), Vec3(0, 0, 0), Vec3(1, 1, 0), Vec3(0, 1, 0)})
        sheet.positions.push_back(p);
    sheet.uvs.assign(6, Vec2(0.0f));
    // Corners 2 and 4 are equal and join; 0 and 3 share a position but not a uv and stay apart.
    // Six become five.
    sheet.uvs[3] = Vec2(1.0f);  // a seam at this corner
    sheet.weld();
    EXPECT_EQ(sheet.positions.size(), 5u);
    EXPECT_EQ(sheet.uvs.size(), 5u);
    EXPECT_EQ(sheet.triangle_count(), 2u);
    sheet.generate_normals();
    for (const Vec3& normal : sheet.normals) EXPECT_EQ(normal, Vec3(0, 0, 1));
}

TEST(Surface, ReducedListsKeepTheForm) {
    Surface ball = shapes::sphere(1, 96, 48);
    ball.generate_lods();
    ASSERT_GE(ball.lods.size(), 3u);
    size_t last = ball.indices.size();
    float error = 0;
    const double full = volume(ball);
    for (const Surface::Lod& lod : ball.lods) {
        EXPECT_LT(lod.indices.size(), last);
        EXPECT_GE(lod.error, error);
        last = lod.indices.size(), error = lod.error;
        // The reduced lists index the full ball's vertices, so swapping the indices is enough.
        Surface reduced = ball;
        reduced.indices = lod.indices;
        EXPECT_NEAR(volume(reduced), full, full * 0.2);
    }
}

TEST(MeshInstance, TheNearestMaterialHolds) {
    const auto own = std::make_shared<StandardMaterial>(), surface = std::make_shared<StandardMaterial>(),
               whole = std::make_shared<StandardMaterial>();
    Surface box = shapes::box(Vec3(1.0f));
    box.material = own;
    // The box is moved away here; its material has to be set before.
    MeshInstance instance(Mesh::of(std::move(box)));
    EXPECT_EQ(instance.active_material(0), own);
    instance.set_surface_override(0, surface);
    EXPECT_EQ(instance.active_material(0), surface);
    instance.override_material = whole;
    EXPECT_EQ(instance.active_material(0), whole);
    // Clears both kinds, the override of the whole and that of the surface, so the mesh's own
    // material returns.
    instance.clear_overrides();
    EXPECT_EQ(instance.active_material(0), own);
    EXPECT_EQ(instance.active_material(7), nullptr);
}

}  // namespace
