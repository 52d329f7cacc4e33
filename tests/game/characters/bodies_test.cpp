/*
 * Plays the fielder, the runner and the tagging catcher in fixed steps of a sixtieth of a second
 * and measures where gloves, hips and feet end up. The first two live in a scene tree and move
 * when it is stepped, after an order such as a catch or a run has been given. The home tag has no
 * tree: it is laid over a pose that the test writes anew before each step. Besides the goal, most
 * tests limit how far something moves in one step, so that a jump fails even if the end is right.
 */
#include "engine/scene/tree.h"
#include "game/characters/player_body.h"
#include "scripts/characters/batter_runner.h"
#include "scripts/characters/first_baseman.h"
#include "scripts/characters/home_tag.h"
#include "support/checkout.h"

using namespace engine;

static constexpr double DT = 1.0 / 60;

// Sets the resource root before the body is made. The tree owns the body, so the reference must
// not outlive it.
template <class Body> static Body& enter(Tree& tree) {
    files::set_resource_root(checkout::folder());
    return tree.root().make<Body>("Body");
}

TEST(FirstBaseman, MeetsTheBallOnTimeAndReturnsToItsStance) {
    const struct {
        CatchKind kind;
        Vec3 off;  // of the ball from the catch point, fielder's frame, m
        double eta;
        bool lunge;
    } cases[] = {
        {CatchKind::plain, {0, 0, 0}, 1.2, true},        {CatchKind::plain, {0, 0, 0}, 0.15, true},
        {CatchKind::plain, {0.35f, 0.2f, 0}, 1, true},   {CatchKind::plain, {-0.7f, 0, 0.3f}, 1, true},
        {CatchKind::plain, {-0.7f, 0, 0.3f}, 0.2, true},
        {CatchKind::plain, {-0.25f, 0.2f, 0}, 1, false}, {CatchKind::low, {0, -1.0f, -0.2f}, 1, false},
        {CatchKind::overhead, {0, 0.6f, 0.2f}, 1, false},
    };
    for (const auto& [kind, off, eta, lunge] : cases) {
        Tree tree;
        FirstBaseman& fielder = enter<FirstBaseman>(tree);
        fielder.set_position({10, 0, -20});
        fielder.face({0, 0, 0});
        tree.frame(DT);
        fielder.choose_catch(kind);
        // The offset is given in the fielder's frame, so his basis turns it into the world before
        // it is added.
        const Vec3 ball = fielder.catch_point() + fielder.transform().basis * off;
        fielder.receive(ball, eta, lunge);
        float lunge_step = 0;
        // The extra half step keeps rounding from dropping the last frame: an eta of 0.15 runs 9
        // frames and one of 1.2 runs 72.
        for (double t = DT; t < eta + DT / 2; t += DT) {
            const Vec3 before = fielder.model->position();
            tree.frame(DT);
            lunge_step = std::max(lunge_step, glm::distance(before, fielder.model->position()));
        }
        const std::string_view clip = catch_facts(kind).clip;
        // The lunge shifts the model beneath its node. Even with little time it may not exceed 15
        // cm a frame, which is 9 m/s.
        EXPECT_LT(lunge_step, 0.15f) << clip << " in " << eta;
        EXPECT_LT(glm::distance(fielder.pocket_world(), ball), 0.03f)
            << clip << " " << off.x << " " << off.y << " in " << eta;
        for (int i = 0; i < 400; ++i) tree.frame(DT);
        EXPECT_FALSE(fielder.receiving);
        EXPECT_TRUE(fielder.animation->playing());  // breathes on
        EXPECT_EQ(fielder.animation->current(), fielder.idle_name);
        // Exactly zero: a remainder would add up over many catches.
        EXPECT_EQ(glm::length(fielder.model->position()), 0);
    }
}

TEST(FirstBaseman, KeepsTheContactUntilReset) {
    Tree tree;
    FirstBaseman& fielder = enter<FirstBaseman>(tree);
    // Two metres off, so the pocket is not expected to get there; what counts is that it stays
    // where it got to.
    const Vec3 ball = fielder.catch_point() + Vec3(2, 0, 0);  // far outside
    fielder.receive(ball, 0.5, false, true);
    for (int i = 0; i < 30; ++i) tree.frame(DT);
    const Vec3 held = fielder.pocket_world();
    for (int i = 0; i < 300; ++i) tree.frame(DT);
    EXPECT_TRUE(fielder.receiving);
    EXPECT_LT(glm::distance(fielder.pocket_world(), held), 0.05f);
    fielder.reset();
    for (int i = 0; i < 60; ++i) tree.frame(DT);
    EXPECT_GT(glm::distance(fielder.pocket_world(), held), 0.2f);

    const Vec3 heading = fielder.rotation();
    // A point this close gives no usable direction, so he keeps his heading.
    fielder.face({0.4f, 0, 0});
    EXPECT_EQ(fielder.rotation(), heading);
}

TEST(BatterRunner, ReachesFirstInTimeAndRunsThrough) {
    for (const auto& [top_speed, time] : {std::pair(7.7, 4.52), std::pair(7.3, 4.68)}) {
        Tree tree;
        BatterRunner& runner = enter<BatterRunner>(tree);
        EXPECT_NEAR(runner.bag_distance, 27.85, 0.01);
        runner.top_speed = top_speed;
        runner.go();
        // Ten seconds, well beyond the end of the run. The clock checked below reads about 5.83,
        // so it stops when he is done.
        for (int i = 0; i < 600; ++i) tree.frame(DT);
        EXPECT_NEAR(runner.bag_time, time, 0.02);
        EXPECT_EQ(runner.stop_mode, BatterRunner::Stop::done);
        EXPECT_NEAR(runner.clock, 5.83, 0.15);
        EXPECT_NEAR(runner.travelled, runner.path_length, 1e-3);
        // Easing off after the end must not start another stop.
        runner.ease_off();
        EXPECT_EQ(runner.stop_mode, BatterRunner::Stop::done);
    }
}

TEST(BatterRunner, SlidesIntoTheBagOnlyWhenATagComesAndStandsUpOnIt) {
    for (const bool threat : {true, false}) {
        Tree tree;
        BatterRunner& runner = enter<BatterRunner>(tree);
        // Sliding is allowed in both rounds, so the threat alone decides whether he slides.
        runner.slide_enabled = true;
        runner.go();
        runner.set_tag_threat(threat);
        bool slid = false;
        float lowest = 1, moved = 0;
        for (int i = 0; i < 660; ++i) {
            const Vec3 before = runner.world_position();
            tree.frame(DT);
            slid |= runner.sliding;
            lowest = std::min(lowest, runner.skeleton->world_pose(runner.bones.pelvis).origin.y);
            moved = std::max(moved, glm::distance(before, runner.world_position()));
        }
        EXPECT_TRUE(runner.reached_bag);
        EXPECT_EQ(slid, threat);
        EXPECT_EQ(lowest < 0.35f, threat);
        // 25 cm a frame is 15 m/s, about twice a sprint, so only a real jump exceeds it.
        EXPECT_LT(moved, 0.25f);  // no jump
        const Vec3 hips = runner.skeleton->world_pose(runner.bones.pelvis).origin;
        EXPECT_GT(hips.y, 0.85f);
        EXPECT_LT(glm::distance(Vec2(hips.x, hips.z), Vec2(runner.first_base.x, runner.first_base.z)), 1.1f);
        const Vec3 above = hips + Vec3(0, 2, 0);
        EXPECT_LT(glm::distance(runner.tag_point(above), hips), 0.8f);
    }
}

TEST(HomeTag, SweepsTheGloveToTheTargetOverPlantedFeet) {
    PlayerBody body;
    const HandFrames frames = hand_frames(*body.skeleton);
    PitchPose crouch(*body.skeleton, frames);
    HomeTag tag;
    // An aim that is not a number is dropped whole, and with it the request to hold.
    tag.set_input({NAN, 0}, true);
    EXPECT_FALSE(tag.held);
    tag.set_input({3, 0.5f}, true);
    // The 3 is cut to 1, while 0.5 is within range and stays.
    EXPECT_EQ(tag.aim, Vec2(1, 0.5f));
    tag.command({0, 0, 0}, {0, -0.5f, 1}, {-1, 0, 0});  // looks along +z
    // Full aim to the right is 0.7 m, and the right of someone looking along +z is -x.
    EXPECT_LT(glm::distance(*tag.target, Vec3(-0.7f, 0.12f, 0.615f)), 1e-5f);

    for (const bool standing : {false, true}) {
        tag.reset();
        tag.held = true;
        tag.target = Vec3(0.15f, 0.12f, 0.6f);
        for (int i = 0; i < 90; ++i) {
            // The pose is written afresh before each apply, so the tag's shift does not pile up
            // from frame to frame.
            if (standing) crouch.root_at({0, 0.95f, 0}, {0, 0, 0});
            else crouch.catcher({0, 0.9f, 0.5f});
            const Vec3 foot = body.origin(body.bones.leg.right.end);
            const Vec3 pocket = crouch.pocket_world();
            tag.apply(*body.skeleton, frames, DT);
            EXPECT_LT(glm::distance(body.origin(body.bones.leg.right.end), foot), 1e-3f);
            // On the first frame the glove may move less than 15 cm, so the sweep eases in from
            // the pose.
            EXPECT_TRUE(i > 0 || glm::distance(crouch.pocket_world(), pocket) < 0.15f);
        }
        EXPECT_LT(glm::distance(crouch.pocket_world(), *tag.target), 0.05f) << standing;
    }
    tag.held = false;
    // Letting go fades the tag out within 0.2 s, down to a weight of exactly zero.
    for (int i = 0; i < 12; ++i) tag.apply(*body.skeleton, frames, DT);
    EXPECT_EQ(tag.weight, 0);
    EXPECT_FALSE(tag.goal);
}
