/*
 * Walks a body over ground, a mound and a turned wall, and checks where it comes to rest. Each
 * test places the body in a fresh field, then moves it in steps through walk() or by a single
 * call. The ground's top and the mound's rim both lie at -0.02, so no step stands between them.
 */
#include "engine/physics/character_body.h"

#include <gtest/gtest.h>

#include "engine/scene/tree.h"

using namespace engine;

namespace {

struct Field : testing::Test {
    Tree tree;
    CharacterBody* body = nullptr;
    void SetUp() override {
        tree.root().make<BoxShape>("Ground", Vec3(200, 1, 200)).set_position({0, -0.52f, 0});  // top at -0.02
        auto& mound = tree.root().make<MoundShape>("Mound");
        mound.set_position({0, 0, -18});
        mound.top_radius = 0.79f;
        mound.rim_radius = 2.74f;
        mound.top = 0.266f;
        mound.rim = -0.02f;
        auto& wall = tree.root().make<BoxShape>("Wall", Vec3(10, 3, 0.28f));
        wall.set_position({20, 1.5f, 0});
        wall.set_rotation({0, float(PI / 4), 0});
        body = &tree.root().make<CharacterBody>("Body");
    }
    // Walks with gravity as a fielder does.
    void walk(Vec3 speed, double seconds) {
        for (double t = 0; t < seconds; t += 1.0 / 60) {
            // On the floor a slight pull downwards keeps the contact; in the air each step adds
            // 20/60 to the fall.
            const float fall = body->on_floor() ? -0.1f : body->velocity.y - 20.0f / 60;
            body->velocity = {speed.x, fall, speed.z};
            body->move_and_slide(1.0 / 60);
        }
    }
};

}  // namespace

TEST_F(Field, FallsToTheGroundAndStandsStill) {
    body->set_position({3, 2, 3});
    walk({}, 2);
    EXPECT_TRUE(body->on_floor());
    EXPECT_NEAR(body->position().y, -0.02, 0.003);
    EXPECT_NEAR(body->position().x, 3, 1e-3);
}

TEST_F(Field, WalksOverTheMoundWithItsFeetOnIt) {
    body->set_position({0, 0.05f, -13});
    walk({}, 0.5);
    float highest = 0;
    for (int i = 0; i < 200; ++i) {
        walk({0, 0, -3}, 1.0 / 60);
        EXPECT_TRUE(body->on_floor()) << body->position().z;
        highest = std::max(highest, body->position().y);
    }
    EXPECT_NEAR(highest, 0.266, 0.01);
    EXPECT_NEAR(body->position().z, -23, 0.1);
    // 1.5 m from the mound's middle, between its top radius of 0.79 and its rim of 2.74: on the
    // slope.
    body->set_position({0, 0.4f, -16.5f});
    walk({}, 1);
    EXPECT_NEAR(body->position().z, -16.5, 0.01);  // no creeping down the slope
}

TEST_F(Field, SlidesAlongATurnedWallAndNeverThroughIt) {
    body->set_position({14, 0, 0});
    walk({8, 0, 0}, 3);
    const Vec3 at = body->position();
    // The wall's near face runs at 45 degrees through (20, 0): stay on the near side of it, and slide along.
    EXPECT_GT(std::abs(at.z), 2.5);
    // One step of 6 m would end at x = 23, far behind the wall.
    body->set_position({17, 0, 0});
    body->velocity = {60, 0, 0};
    body->move_and_slide(0.1);
    EXPECT_LT(body->position().x + body->position().z, 20.0);
}

TEST_F(Field, AFloatingBodyStopsAtTheHitAndTellsItsNormal) {
    body->set_position({16, 0.5f, 0});
    const auto normal = body->move_until_hit({8, 0, 0});
    ASSERT_TRUE(normal);
    EXPECT_NEAR(std::abs(normal->x), std::sqrt(0.5), 0.01);
    // It starts where the hit left it: moving away from a wall it touches is no hit.
    EXPECT_FALSE(body->move_until_hit({-5, 0, 0}));
}
