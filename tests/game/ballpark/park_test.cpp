// The four parks as built: what stands where, and how much of it. Without a picture.
#include <gtest/gtest.h>

#include "engine/io/files.h"
#include "engine/physics/static_shapes.h"
#include "scripts/ballpark/ballpark.h"
#include "scripts/ballpark/stadium_asset_pack.h"
#include "scripts/ballpark/venue_architecture.h"
#include "support/checkout.h"

using namespace engine;

namespace {

// One row of figures for each park. Seats and crowd are compared with a margin (60 and 150), the
// two distances to the centimetre.
struct Expected {
    const char* park;
    int seats, crowd;            // about
    double centre, foul_line;    // m, as painted on the wall
    const char* own;             // a mesh that only this park has
    int wing_boards;
};
const Expected PARKS[] = {{"classic", 19100, 2100, 122, 100, "Architecture_navy", 2},
                          {"community", 0, 0, 110, 92, "Architecture_park_river", 0},
                          {"dome", 12900, 1400, 120, 100, "Architecture_dome_ceiling", 2},
                          {"urban_night", 19100, 2100, 122, 100, "Architecture_city_light", 2}};

// GoogleTest finds this by argument-dependent lookup, so it has to stay in the namespace of
// Expected. A failing case then shows the park's name instead of raw bytes.
void PrintTo(const Expected& expected, std::ostream* out) { *out << expected.park; }

class Parks : public testing::TestWithParam<Expected> {
protected:
    // Each park is built once per run and shared by the tests, which is why they get it const. The
    // selection is global state, so it is made on each call, even when the park comes from the
    // map.
    static const Ballpark& park(const char* id) {
        static std::map<std::string, std::unique_ptr<Ballpark>> built;
        stadium_definitions::select(id);
        auto& made = built[id];
        if (!made) {
            files::set_resource_root(checkout::folder());
            made = std::make_unique<Ballpark>("Stadium");
            made->build_field(id);
            made->build_venue();
        }
        return *made;
    }
    // Looks at direct children only. The underscore in a prefix such as "Ad_" matters: it keeps
    // the "AdWingPost" nodes out of the count of boards.
    static int count(const Node& parent, std::string_view start) {
        return int(std::count_if(parent.children().begin(), parent.children().end(),
                                 [&](const auto& child) { return child->name.starts_with(start); }));
    }
};

INSTANTIATE_TEST_SUITE_P(All, Parks, testing::ValuesIn(PARKS),
                         [](const auto& one) { return std::string(one.param.park); });

}  // namespace

TEST_P(Parks, HaveTheirSeatsTheirWallsAndTheirOwnSurroundings) {
    const Expected& expected = GetParam();
    const Ballpark& root = park(expected.park);
    EXPECT_NEAR(root.seat_count, expected.seats, 60);
    EXPECT_NEAR(root.crowd_count, expected.crowd, 150);
    EXPECT_NEAR(glm::length(root.at_edge(0, 0)), expected.centre, 0.01);
    EXPECT_NEAR(glm::length(root.at_edge(45, 0)), expected.foul_line, 0.01);
    for (const Expected& other : PARKS) {
        // The mesh named for classic is never looked up. Classic itself must lack the meshes of
        // the other three, and each of those must have its own and no other.
        if (std::string_view(other.park) == "classic") continue;
        EXPECT_EQ(root.find_child(other.own) != nullptr, other.park == expected.park) << other.own;
    }
    const Node& boards = *root.find_child("AdBoards");
    // With two wing boards this makes 16 boards and 4 posts, without them 14 and none.
    EXPECT_EQ(count(boards, "Ad_"), 14 + expected.wing_boards);
    EXPECT_EQ(count(boards, "AdWingPost"), 2 * expected.wing_boards);
    EXPECT_EQ(count(root, "Backstop_Module"), 8);
    EXPECT_TRUE(root.find("PracticeScoreboard"));
    EXPECT_LT(root.static_triangles, 120000);
}

TEST_P(Parks, HaveAWallAllRoundButForTwoFurnishedDugouts) {
    const Ballpark& root = park(GetParam().park);
    // Any box that hangs directly under the park counts as wall here; boxes deeper in the tree are
    // not seen.
    std::vector<const BoxShape*> walls;
    for (const auto& child : root.children()) {
        if (const auto* box = dynamic_cast<const BoxShape*>(child.get())) walls.push_back(box);
    }
    // One full turn in whole degrees, where 0 is centre field and 45 a foul line.
    for (int angle = -45; angle < 315; ++angle) {
        if (angle == 107 || angle == 117 || angle == 243 || angle == 253) continue;  // the ends of the openings
        const Vec3 at = root.at_edge(angle, 0, 0.5);
        const bool stopped = std::any_of(walls.begin(), walls.end(), [&](const BoxShape* box) {
            // In the box's own frame this is how far the point lies outside on each axis, negative
            // when inside. The largest of the three decides: 2.1 m from the middle of a box 4 m
            // long gives 0.1, which still counts as wall.
            const Vec3 beyond = glm::abs(box->to_local(at)) - box->size * 0.5f;
            return std::max({beyond.x, beyond.y, beyond.z}) <= 0.15f;  // the wall follows the line in straight pieces
        });
        // The openings are therefore 108 to 116 and 244 to 252 degrees, where no box may stand.
        const bool dugout = (angle > 107 && angle < 117) || (angle > 243 && angle < 253);
        EXPECT_EQ(stopped, !dugout) << angle;
    }
    // An assertion that ends the test, because the next lines index both screens.
    ASSERT_EQ(root.dugout_tv_screens.size(), 2u);
    EXPECT_TRUE(root.dugout_tv_screens[0]->is_below(*root.find_child("DugoutAway")));
    EXPECT_TRUE(root.dugout_tv_screens[1]->is_below(*root.find_child("DugoutHome")));
    for (const char* crew : {"AwayDugoutCrew", "HomeDugoutCrew"}) {
        const Node* waiting = root.find_child(crew);
        ASSERT_TRUE(waiting);
        EXPECT_EQ(count(*waiting, "WaitingPlayer"), 2);
    }
}

// The picture's left edge lies on the left of who looks at it.
TEST_P(Parks, AdvertsReadFromTheField) {
    const Ballpark& root = park(GetParam().park);
    for (const MeshInstance* strip : root.find_child("AdBoards")->all<MeshInstance>()) {
        if (!strip->name.starts_with("Ad_")) continue;
        const Surface& surface = strip->mesh->surfaces[0];
        for (size_t i = 0; i + 2 < surface.indices.size(); i += 3) {
            // Up cross facing is the right hand of someone who looks at the board: for a board
            // facing +z it gives +x.
            const Vec3 facing = strip->world_transform().basis * surface.normals[surface.indices[i]],
                       right = glm::cross(Vec3(0, 1, 0), facing);
            float same_way = 0;
            for (size_t k = 0; k < 3; ++k) {
                const uint32_t from = surface.indices[i + k], to = surface.indices[i + (k + 1) % 3];
                const Vec3 along = strip->to_world(surface.positions[to]) - strip->to_world(surface.positions[from]);
                // An edge that runs 2 m to the right while u rises from 0 to 1 adds 2, and so does
                // the same edge walked backwards. A mirrored picture makes the sum negative, and
                // upright edges add nothing.
                same_way += glm::dot(along, right) * (surface.uvs[to].x - surface.uvs[from].x);
            }
            EXPECT_GT(same_way, 0) << strip->name;
        }
    }
}

TEST(MeshBuilder, CountsAndWedges) {
    const MaterialTable none;
    MeshBuilder build(&none);
    build.ellipsoid("ball", {0, 0, 0}, {1, 1, 1}, {}, 2, 4);
    EXPECT_EQ(build.triangle_count, 8);
    build.sector_keys = {"steel"};
    build.sectors = 10;
    build.beam("steel", {-10, 0, 0}, {-10, 3, 0}, 0.1, 4);
    build.beam("steel", {10, 0, 0}, {10, 3, 0}, 0.1, 4);
    Node3D parent;
    build.commit_to(parent, "Part");
    // The ball is one mesh. Steel is split by sector, and the beams stand on opposite sides of the
    // origin, so it yields two.
    EXPECT_EQ(parent.children().size(), 3u);
    EXPECT_TRUE(parent.find_child("Part_ball"));
}

TEST(Dome, TheCeilingIsWhereABallMeetsIt) {
    stadium_definitions::select("dome");
    for (const double radial : {0.0, 0.4, 0.8, 0.99}) {
        for (const double angle : {0.3, 2.0, 4.4}) {
            const Vec3 at = venue_architecture::roof_point(radial, angle);
            EXPECT_NEAR(stadium_definitions::roof_height(at.x, at.z), at.y, 0.01);
        }
    }
    // The selection outlives this test, so classic is put back for whatever runs next.
    stadium_definitions::select("classic");
}

TEST(AssetPack, ABatchOfNothingIsNothing) {
    Node3D parent;
    stadium_asset_pack::batch(parent, "Fence_Frame", {});
    EXPECT_TRUE(parent.children().empty());
}
