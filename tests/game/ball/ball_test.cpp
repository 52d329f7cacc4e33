// The ball that a mode plays with, and the mark that leads the eye to it.
#include <gtest/gtest.h>

#include "engine/scene/tree.h"
#include "engine/visual/view.h"
#include "scripts/ball/ball_locator.h"
#include "scripts/ball/baseball.h"

using namespace engine;

namespace {

// A window of 1600 by 900 with the eye 1.6 up at the origin, looking along -z, so a ball at height
// 1.6 and z = -20 is straight ahead.
class Ball : public testing::Test {
protected:
    Ball() : view(tree.root().make<View>("Window")) {
        view.size = {1600, 900};
        ball_physics::configure_stadium("classic");
        camera = &view.make<Camera>("Eye");
        camera->set_position({0, 1.6f, 0});  // towards centre field
        camera->make_current();
        ball = &view.make<Baseball>("Any");
        locator = ball->find_first<BallLocator>();
        locator->set_size({1600, 900});
    }
    bool trail() { return ball->find_first<MeshInstance>("Trail")->visible; }
    // The physics step comes first, so that the frame shows where the ball has just got to.
    void fly(int frames) {
        for (int i = 0; i < frames; ++i) {
            ball->advance(1 / 60.0);
            tree.frame(1 / 60.0);
        }
    }

    Tree tree;
    // Made from the tree in the initialiser list, so it must stay declared after it.
    View& view;
    Camera* camera;
    Baseball* ball;
    BallLocator* locator;
};

}  // namespace

TEST_F(Ball, TellsOfEachBounceAndOfTheWall) {
    std::vector<std::string> told;
    ball->bounced.connect(*ball, [&](Vec3, double speed, bool dirt) {
        EXPECT_GT(speed, 0);
        told.push_back(dirt ? "dirt" : "grass");
    });
    ball->hit_wall.connect(*ball, [&](Vec3 at) {
        // The length includes the height: a hit 8 up on a wall 122 out measures 122.26, still
        // within 0.3.
        EXPECT_NEAR(glm::length(at), 122, 0.3);
        told.push_back("wall");
    });
    // Falling from a height of 1, it lands within about 0.3 s, less than 20 out and so on the
    // infield's dirt.
    ball->launch({0, 1, -1}, {0, -2, -60});
    for (int i = 0; i < 60 * 12 && !ball->state.stopped; ++i) ball->advance(1 / 60.0);
    ASSERT_GT(told.size(), 2u);
    EXPECT_EQ(told.front(), "dirt");
    EXPECT_EQ(std::count(told.begin(), told.end(), "wall"), 1);
}

TEST_F(Ball, GlidesOntoTheGloveAndFollowsIt) {
    Vec3 pocket(0, 1, -5);
    ball->launch({0, 1.5, -5}, {0, 0, 20});
    ball->hold([&] { return pocket; });
    ball->advance(0);
    EXPECT_NEAR(ball->world_position().y, 1.16, 1e-4);
    ball->advance(0.03);
    EXPECT_NEAR(ball->world_position().y, 1.08, 1e-4);
    ball->advance(0.03);
    pocket.x = 2;
    // The pocket moved after the last advance(), so the frame itself has to ask for its place
    // again.
    tree.frame(1 / 60.0);  // between its owner's steps too
    EXPECT_NEAR(glm::distance(ball->world_position(), pocket), 0, 1e-5);
}

TEST_F(Ball, ADeflectedBallKeepsItsHistory) {
    ball->launch({0, 1, -5}, {0, 0, -30});
    ball->state.bounces = 2;
    ball->state.stopped = true;
    // Sets a stopped ball moving again without resetting its count of bounces. At 5 a second it
    // covers nearly 0.5 in 0.1 s; 0.4 leaves room for drag.
    ball->deflect({5, 1, 0});
    ball->advance(0.1);
    EXPECT_EQ(ball->state.bounces, 2);
    EXPECT_GT(ball->world_position().x, 0.4f);
}

// The last ball is faster than the first, so only nearness can hide its trail: four frames at 40 a
// second take it from 3 to about 0.33 in front of the eye.
TEST_F(Ball, LeavesATrailOnlyWhereItIsFastAndNotInTheViewersFace) {
    const struct {
        const char* what;
        DVec3 from, velocity;
        bool trail;
    } cases[] = {{"fast", {-3, 1.6, -15}, {30, 3, 0}, true},
                 {"slow", {0, 1.6, -15}, {8, 1, 0}, false},
                 {"past the eye", {0.2, 1.6, -3}, {0, 0, 40}, false}};
    for (const auto& [what, from, velocity, expected] : cases) {
        ball->launch(from, velocity);
        fly(4);
        EXPECT_EQ(trail(), expected) << what;
    }
}

TEST_F(Ball, IsEnlargedFarAwayAndMoreSoWhenAsked) {
    MeshInstance* leather = ball->find_first<MeshInstance>("Ball");
    // Launched without speed and never advanced, the ball stays at the exact distance for the one
    // frame that sets its scale.
    const auto size_at = [&](double distance) {
        ball->launch({0, 1.6, -distance}, {0, 0, 0});
        tree.frame(1 / 60.0);
        return leather->scale().x;
    };
    EXPECT_NEAR(size_at(2), 1, 1e-4);
    EXPECT_NEAR(size_at(100), 2.4, 1e-4);
    Baseball::highlight = true;
    EXPECT_NEAR(size_at(100), 2.4 * 1.6, 1e-4);
    EXPECT_NEAR(size_at(3), 1, 1e-4);
    // Shared by all baseballs, so it would enlarge those of later tests.
    Baseball::highlight = false;
}

TEST_F(Ball, TheLocatorRingsWhatIsSeenAndPointsToWhatIsNot) {
    using Shown = BallLocator::Shown;
    // Directions are in screen terms, with y downwards: high up is (0, -1). A ball behind and to
    // the left must still point left, where a plain projection would mirror it. The direction
    // counts only for arrows.
    const struct {
        const char* what;
        DVec3 at;
        Shown shown;
        Vec2 direction;
    } cases[] = {{"ahead", {0, 1.6, -20}, Shown::ring, {}},
                 {"at hand", {0, 1.6, -1.2}, Shown::nothing, {}},
                 {"to the right", {60, 1.6, -10}, Shown::arrow, {1, 0}},
                 {"behind, to the left", {-10, 1.6, 10}, Shown::arrow, {-1, 0}},
                 {"high up", {0, 60, -10}, Shown::arrow, {0, -1}}};
    for (const auto& [what, at, shown, direction] : cases) {
        ball->launch(at, {0, 0, 0});
        tree.frame(1 / 60.0);
        ASSERT_EQ(locator->shown(), shown) << what;
        if (shown == Shown::arrow) {
            EXPECT_LT(glm::distance(locator->direction(), direction), 0.01f) << what;
        }
    }
    // The last ball is still high up, so the arrow goes for the next frame and is back eight
    // frames later, 0.15 s in all.
    locator->give_way();
    tree.frame(1 / 60.0);
    EXPECT_EQ(locator->shown(), Shown::nothing);
    for (int frame = 0; frame < 8; ++frame) tree.frame(1 / 60.0);
    EXPECT_EQ(locator->shown(), Shown::arrow);
    ball->hide_ball();
    tree.frame(1 / 60.0);
    EXPECT_EQ(locator->shown(), Shown::nothing);
}
