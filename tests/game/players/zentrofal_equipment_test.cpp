/*
 * Checks gloves and bats by measuring the meshes that the equipment code hands out. Gloves are put
 * on the fielder and the first-person arms by role, then their visible bounds are captured in the
 * frame of the hand and compared with where the ball is received. Bats are built between two
 * points and measured by their bounding box. Several checks compare mesh pointers, since equal
 * requests must share one mesh. The fixture sets the resource root before a test loads its models.
 */
#include "scripts/players/zentrofal_equipment.h"

#include <gtest/gtest.h>

#include "engine/io/files.h"
#include "engine/visual/model.h"
#include "scripts/players/glove_fit.h"
#include "scripts/players/glove_visual_bounds.h"
#include "support/checkout.h"

using namespace engine;

namespace {

struct Equipment : testing::Test {
    Equipment() { files::set_resource_root(checkout::folder()); }
};

}  // namespace

TEST_F(Equipment, RoleGlovesFitEveryBodyOnce) {
    const auto fielder = models::instance("assets/player/fielder.glb"),
               arms = models::instance("assets/player/fp_arms.glb");
    std::shared_ptr<Mesh> last;
    // The flag says whether the mesh differs from that of the role before. SS and C keep the mesh
    // of 2B, while the second P must change it again.
    for (const auto& [role, changes] :
         {std::pair("P", true), {"1B", true}, {"2B", true}, {"SS", false}, {"C", false}, {"P", true}}) {
        SCOPED_TRACE(role);
        for (Node3D* body : {fielder.get(), arms.get()}) zentrofal_equipment::set_glove(body, role);
        const auto *worn = fielder->find_first<MeshInstance>("Glove_Left"),
                   *seen = arms->find_first<MeshInstance>("Glove_Left");
        EXPECT_EQ(worn->mesh != last, changes);
        EXPECT_EQ(worn->mesh, seen->mesh);  // nothing is made twice
        last = worn->mesh;
        // Fitting a glove that already fits must leave its mesh in place.
        glove_fit::native(*fielder->find_first<MeshInstance>("Glove_Left"), *fielder->find_first<Skeleton>());
        EXPECT_EQ(worn->mesh, last);
        // The pocket lies behind the place where the hand receives the ball.
        const auto rows = glove_visual_bounds::capture(*fielder);
        ASSERT_EQ(rows.size(), 1u);
        // The six points come in pairs, lowest and highest along x, then y, then z; one coordinate
        // of each gives the corners of the box.
        const Vec3 low(rows[0].points[0].x, rows[0].points[2].y, rows[0].points[4].z),
            high(rows[0].points[1].x, rows[0].points[3].y, rows[0].points[5].z);
        const Vec3 ball(-0.012f, 0.135f, 0.04f);
        EXPECT_TRUE(glm::all(glm::lessThan(low, ball)) && glm::all(glm::greaterThan(high, ball)));
        EXPECT_NEAR(high.y - low.y, 0.3, 0.06);
    }
}

TEST_F(Equipment, GloveBoundsLeaveOutWhatDoesNotShow) {
    const auto fielder = models::instance("assets/player/fielder.glb");
    auto* glove = fielder->find_first<MeshInstance>("Glove_Left");
    glove->layers = 0;
    EXPECT_TRUE(glove_visual_bounds::capture(*fielder).empty());
    // Shown again by its layer before it is hidden by its flag, so that each way of hiding is
    // tested alone.
    glove->layers = layers::world;
    glove->visible = false;
    // One that hangs rigidly on the hand; another on the wrong bone.
    auto* skeleton = fielder->find_first<Skeleton>();
    for (const char* bone : {"Hand.L", "Hand.R"}) {
        skeleton->make<BoneAttachment>("Holder", bone)
            .make<MeshInstance>("MyGlove", Mesh::of(shapes::box(Vec3(0.2f))))
            .set_position({0, 0.1f, 0});
    }
    const auto rows = glove_visual_bounds::capture(*fielder);
    ASSERT_EQ(rows.size(), 1u);
    // The box is 0.2 high and centred at 0.1, so its top lies at 0.1 + 0.1 = 0.2 above the hand.
    EXPECT_NEAR(rows[0].points[3].y, 0.2f, 1e-5f);
    const Vec3 top = skeleton->world_pose(skeleton->find_bone("Hand.L")) * rows[0].points[3];
    EXPECT_LT(glm::distance(glove_visual_bounds::world_points(rows)[3], top), 1e-5f);
}

TEST_F(Equipment, BatsReachFromKnobToTipWithoutGrowingThick) {
    const Vec3 knob(1, 1, 1);
    for (const Vec3& way : {Vec3(0, 0.86f, 0), Vec3(0.43f, 0, 0), Vec3(0, 0, -0.43f)}) {
        const Aabb size = zentrofal_equipment::bat_mesh(knob, knob + way, "Orange")->bounds();
        // Each way runs along one axis, so its absolute direction picks the length out of the box;
        // what remains is the thickness.
        const Vec3 along = glm::normalize(glm::abs(way)), extent = size.size();
        EXPECT_NEAR(glm::dot(extent, along), glm::length(way), 0.01);
        // The diagonal of a square 0.064 wide, about 0.09. It is the same for 0.86 and 0.43, so a
        // bat must not be scaled evenly to its length.
        EXPECT_NEAR(glm::length(extent - along * glm::dot(extent, along)), 0.064 * std::sqrt(2), 0.01);
    }
    EXPECT_EQ(zentrofal_equipment::bat_mesh(knob, {0, 0, 0}, "chrome"), zentrofal_equipment::bat_mesh(knob, {0, 0, 0}));
    Skin skin;
    // The hand comes second, so that a bat bound to the first bind by default would be found out.
    skin.binds = {{"Chest"}, {"Hand.R"}};
    const auto held = zentrofal_equipment::skinned_bat(knob, {0, 0, 0}, "Brown", skin);
    ASSERT_FALSE(held->surfaces.empty());
    // With four slots to a vertex, entry 4 is the first slot of the second vertex: held by the
    // hand alone, with its full weight.
    EXPECT_EQ(held->surfaces[0].bones[4], 1);
    EXPECT_EQ(held->surfaces[0].weights[4], 1);
}
