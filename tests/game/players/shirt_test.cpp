// Mending a shirt by a table, on a small sheet of cloth; and the shirt and shoes of the game's own model.
#include "game/characters/player_body.h"
#include "scripts/players/player_materials.h"
#include "scripts/players/player_mesh_repair.h"

using namespace engine;
using player_mesh_repair::Patch;
using player_mesh_repair::repaired;

namespace {

// Two squares side by side, each with corners of its own, facing +z.
std::shared_ptr<Mesh> sheet(bool flipped) {
    // Corners 0 to 3 are the left square, 4 to 7 the right. Along x = 1 they coincide in pairs, 1
    // with 4 and 2 with 7, so a position alone does not name one vertex.
    Surface cloth;
    for (const float x : {0.0f, 1.0f}) {
        for (const Vec2 corner : {Vec2(0, 0), Vec2(1, 0), Vec2(1, 1), Vec2(0, 1)})
            cloth.positions.emplace_back(x + corner.x, corner.y, 0);
    }
    // Flipping turns only the normals; the triangles below keep their winding towards +z. The two
    // then contradict each other.
    cloth.normals.assign(8, {0, 0, flipped ? -1.0f : 1.0f});
    cloth.uvs.assign(8, Vec2(0.5f));
    cloth.weights_per_vertex = 4;
    // Each vertex has a bone of its own at 0.5 and shares bones 8 and 9 with the others, so that a
    // blend of several corners favours bone 8.
    for (uint16_t i = 0; i < 8; ++i) {
        cloth.bones.insert(cloth.bones.end(), {i, 8, 9, 0});
        cloth.weights.insert(cloth.weights.end(), {0.5f, 0.3f, 0.2f, 0});
    }
    cloth.indices = {0, 1, 2, 0, 2, 3, 4, 5, 6, 4, 6, 7};
    return Mesh::of(std::move(cloth));
}

// Takes a triangle of the right square away and closes the gap around a new middle.
Patch patch() {
    Patch table;
    table.vertex_count = 8;
    table.index_count = 12;
    table.points = {{1, 0, 0}, {2, 0, 0}, {2, 1, 0}};
    // The triangle 4, 5, 6 of the sheet, but begun at another corner: it must be found whichever
    // corner comes first.
    table.remove = {{2, 0, 1}};
    // The new middle is numbered after the three points, so the triangles below call it 3.
    table.centers = {{0, 1, 2}};
    // The first triangle winds towards +z, the other two the opposite way. The repair has to turn
    // those round.
    table.add = {{0, 1, 3}, {2, 1, 3}, {2, 3, 0}};
    return table;
}

}  // namespace

TEST(ShirtRepair, ClosesAGapOutwards) {
    for (const bool flipped : {false, true}) {
        const auto source = sheet(flipped), closed = repaired(source, patch());
        // A refused table gives back the source itself, so another pointer shows that the patch
        // was taken.
        ASSERT_NE(closed, source);
        const Surface& cloth = closed->surfaces[0];
        EXPECT_EQ(cloth.positions.size(), 9u);
        EXPECT_EQ(cloth.indices.size(), 12u - 3 + 9);
        // The mean of the three corners: x is (1 + 2 + 2) / 3, y is (0 + 0 + 1) / 3.
        EXPECT_LT(glm::distance(cloth.positions[8], Vec3(5 / 3.0f, 1 / 3.0f, 0)), 1e-5f);
        // An even mean would hold the middle by five bones: 8 with 0.3, 9 with 0.2 and three with
        // 0.5 / 3 each. Only four slots exist, so the weights that stay must be brought back to a
        // sum of 1.
        float held = 0;
        for (int slot = 0; slot < 4; ++slot) held += cloth.weights[size_t(32 + slot)];
        EXPECT_NEAR(held, 1, 1e-5f);
        EXPECT_EQ(cloth.bones[32], 8);  // holds all three corners
        for (size_t i = 0; i < cloth.indices.size(); i += 3) {
            const Vec3 &a = cloth.positions[cloth.indices[i]], &b = cloth.positions[cloth.indices[i + 1]],
                       &c = cloth.positions[cloth.indices[i + 2]];
            // Holds for the flipped sheet too, so a repair that turned its new triangles by the
            // normals would fail here.
            EXPECT_GT(glm::cross(b - a, c - a).z, 0) << i << (flipped ? " flipped" : "");
        }
    }
}

TEST(ShirtRepair, LeavesAnotherShirtAlone) {
    const auto source = sheet(false);
    // Each fault spoils one thing: a count that does not match the sheet, a corner 1 mm off, a
    // triangle naming point 4 where 3 is the last, and a middle that would be made from itself.
    const std::function<void(Patch&)> faults[] = {
        [](Patch& table) { table.vertex_count = 9; },        [](Patch& table) { table.index_count = 9; },
        [](Patch& table) { table.points[1].x += 0.001f; },   [](Patch& table) { table.add[0][0] = 4; },
        [](Patch& table) { table.centers[0].push_back(3); },
    };
    for (const auto& fault : faults) {
        // A fresh table each time, so that one fault cannot hide behind the one before.
        Patch table = patch();
        fault(table);
        EXPECT_EQ(repaired(source, table), source);
    }
}

// Where neighbours under an arm are held too differently, the cloth crumples as the arm goes up.
TEST(ShirtRepair, EasesTheHoldUnderTheArms) {
    PlayerBody body;
    const MeshInstance& shirt = *body.model->find_first<MeshInstance>("Uniform_Shirt");
    const auto& binds = shirt.skin->binds;
    // If the bone were missing this would be the number of binds, an index no slot should hold;
    // both steps would be 0 and the last check would fail.
    const auto arm = size_t(std::ranges::find(binds, "UpperArm.L", &Skin::Bind::bone) - binds.begin());
    const auto greatest_step = [&](const Surface& cloth) {
        const auto held = [&](uint32_t vertex) {
            float by_arm = 0;
            for (size_t slot = vertex * 4; slot < vertex * 4 + 4; ++slot)
                if (cloth.bones[slot] == arm) by_arm += cloth.weights[slot];
            return by_arm;
        };
        float most = 0;
        for (size_t i = 0; i < cloth.indices.size(); ++i) {
            // The next corner of the same triangle, going back to its first after the third: 3
            // leads to 4, 4 to 5, and 5 to 3.
            const uint32_t one = cloth.indices[i], other = cloth.indices[i % 3 == 2 ? i - 2 : i + 1];
            if (glm::distance(cloth.positions[one], {0.22f, 1.29f, 0}) < 0.06f)
                most = std::max(most, std::abs(held(one) - held(other)));
        }
        return most;
    };
    // The sums above step through the weights four at a time, so this must hold before they are
    // used.
    ASSERT_EQ(shirt.mesh->surfaces[0].weights_per_vertex, 4);
    const auto eased = player_mesh_repair::eased(shirt.mesh);
    EXPECT_LT(greatest_step(eased->surfaces[0]), 0.5f * greatest_step(shirt.mesh->surfaces[0]));
}

TEST(SurfaceDetail, HangsOnTheClothBeneath) {
    PlayerBody body;
    player_materials::apply(*body.model);
    // Applied a second time on purpose: the count below must stay at one, not grow with each call.
    player_materials::apply(*body.model);
    for (const auto& [source, name] :
         {std::pair("Uniform_Shirt", "Uniform_ShirtDetail"), {"Cleat_Pair", "Cleat_Detail"}}) {
        int count = 0;
        for (const MeshInstance* detail : body.model->all<MeshInstance>()) count += detail->name == name;
        ASSERT_EQ(count, 1) << name;
        const auto* cloth = body.model->find_first<MeshInstance>(source);
        const auto* detail = body.model->find_first<MeshInstance>(name);
        // The very same skin object, so the detail is bound to the same bones as its cloth.
        EXPECT_EQ(detail->skin, cloth->skin);
        for (const Surface& surface : detail->mesh->surfaces) {
            EXPECT_EQ(surface.bones.size(), surface.positions.size() * 4);
            // Thread and laces lie on their cloth: neither buried nor floating.
            for (const Vec3& vertex : surface.positions) {
                // Measured to the nearest vertex of the cloth, not to its surface, so the 3 cm
                // also have to cover the spacing between vertices.
                float nearest = INFINITY;
                for (const Vec3& below : cloth->mesh->surfaces[0].positions)
                    nearest = std::min(nearest, glm::distance(below, vertex));
                ASSERT_LT(nearest, 0.03f) << name;
            }
        }
    }
}
