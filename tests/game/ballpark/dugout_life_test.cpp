// The dugouts' televisions and those who wait there: what they show, and that they rest while nobody is near.
#include <gtest/gtest.h>

#include "engine/io/files.h"
#include "engine/scene/tree.h"
#include "scripts/ballpark/dugout_broadcast.h"
#include "scripts/ballpark/dugout_crew.h"
#include "scripts/referee/match_rules.h"
#include "support/checkout.h"

using namespace engine;

namespace {

// The eye is not made current here: until a test does so, nobody counts as near.
class DugoutLife : public testing::Test {
protected:
    DugoutLife() : view(tree.root().make<View>("Window")) {
        files::set_resource_root(checkout::folder());
        view.size = {1600, 900};
        eye = &view.make<Camera>("Eye");  // at the origin, looking along -z
    }
    Tree tree;
    View& view;
    Camera* eye;
};

class Television : public DugoutLife {
protected:
    Television() {
        screen = &view.make<MeshInstance>("TV_Screen");
        broadcast = &view.make<DugoutBroadcast>("DugoutBroadcast");
        // The state is fetched through the callback, so a test changes what is on air by writing
        // to play, with no second setup.
        broadcast->setup({screen}, [this] { return play; });
        picture = broadcast->find_first<View>();
    }
    // Pictures asked for in one second.
    int pictures() {
        // Runs 60 frames of 1/60 s and sets the request back to never after each, so that every
        // frame's request is counted by itself. It also serves to let a second pass, so that
        // changes to play take effect.
        int asked = 0;
        for (int i = 0; i < 60; ++i) {
            tree.frame(1 / 60.0);
            if (std::exchange(picture->update, View::Update::never) != View::Update::never) ++asked;
        }
        return asked;
    }
    MeshInstance* screen;
    DugoutBroadcast* broadcast;
    View* picture;
    BroadcastPlay play;
};

}  // namespace

TEST_F(Television, ShowsPicturesToWhoeverIsNearAndNoticesWhoWatches) {
    EXPECT_EQ(pictures(), 0);  // no camera
    eye->make_current();
    // Watching ends between 7 and 8.1, pictures between 21 and 23. The last two are near enough
    // but out of sight: one is behind the eye, the other only 7.2 away but 56 degrees off the line
    // of sight.
    const struct {
        Vec3 place;
        bool shown, watched;
    } cases[] = {{{0, 0, -7}, true, true},    {{0, 0, -8.1f}, true, false}, {{0, 0, -21}, true, false},
                 {{0, 0, -23}, false, false}, {{0, 0, 21}, false, false},   {{6, 0, -4}, false, false}};
    for (const auto& [place, shown, watched] : cases) {
        screen->set_position(place);
        EXPECT_EQ(pictures() > 0, shown) << place.x << " " << place.z;
        EXPECT_EQ(broadcast->watching, watched) << place.x << " " << place.z;
    }
}

TEST_F(Television, FollowsTheQualityTier) {
    eye->make_current();
    screen->set_position({0, 0, -10});
    // Twelve pictures a second means one in every fifth frame; one more or less is allowed for
    // where the second begins. The width is read after pictures(), since the tier is only noticed
    // as frames pass. The two highest tiers are alike.
    for (const auto& [tier, width, rate] : {std::tuple{0, 384, 10}, {1, 512, 12}, {2, 640, 15}, {3, 640, 15}}) {
        play.quality = tier;
        EXPECT_NEAR(pictures(), rate, 1);
        EXPECT_EQ(picture->size.x, width);
    }
}

TEST_F(Television, TellsTheScoreAndTurnsToTheBall) {
    eye->make_current();
    screen->set_position({0, 0, -10});
    GameState match;
    // Half 1 is the bottom of the inning (회말), and the score has the visitors first.
    match.inning = 3, match.half = 1, match.score = {2, 5}, match.balls = 3, match.strikes = 1, match.outs = 2;
    Node3D& ball = view.make<Node3D>("Ball");
    ball.set_position({10, 8, -60});
    // Only pointers are handed over, so match and ball must live as long as frames are run.
    play.match = &match;
    play.ball = &ball;
    pictures();
    const Label& caption = *broadcast->find_first<Label>("Caption");
    const Camera& camera = *broadcast->find_first<Camera>();
    EXPECT_EQ(caption.text(), "LIVE  3회말   원정 2 : 5 홈   3B 1S 2O");
    EXPECT_EQ(camera.fov, 26);
    // Live play doubles the lens from 26 to 52 degrees and turns the camera to the ball.
    play.live = true;
    pictures();
    EXPECT_EQ(camera.fov, 52);
    // A camera looks along its -z axis; a product above 0.999 means less than 2.6 degrees off the
    // ball.
    EXPECT_GT(glm::dot(-camera.world_transform().basis[2], glm::normalize(ball.position() - camera.position())),
              0.999f);
}

TEST_F(DugoutLife, TheCrewRestsWhileNobodyIsNear) {
    auto& crew = view.make<DugoutCrew>("DugoutCrew");
    crew.setup({0, 0, -60}, 0, true);
    eye->make_current();
    auto* idle = crew.find_first<AnimationPlayer>();
    ASSERT_TRUE(idle);
    const double before = idle->position();
    // Two seconds in which the animation must not move at all, although a camera is current.
    for (int i = 0; i < 120; ++i) tree.frame(1 / 60.0);
    EXPECT_EQ(idle->position(), before);
    crew.set_position({0, 0, -10});
    tree.frame(1 / 60.0);
    // One frame is 0.0167 s, yet the animation moves on by 0.12: it goes in coarse steps, and the
    // first comes in the very frame after the crew is near.
    EXPECT_NEAR(idle->position() - before, 0.12, 1e-6);
}
