/*
 * Steers a runner round the bases and checks his speed, the bases he reports, his slides and his
 * camera. OnBases joins a scene tree, the runner in it, a BaseRun that steps him, and a list
 * filled by his two base signals. A test starts him somewhere, gives him a move or a target, lets
 * time pass and reads his state or the list. Work that belongs to each step hangs on
 * run.each_step. Two tests leave BaseRun aside and step the tree or the runner directly.
 */
#include "scripts/characters/fp_runner.h"

#include <gtest/gtest.h>

#include "engine/io/files.h"
#include "engine/scene/tree.h"
#include "scripts/ballpark/ballpark.h"
#include "support/base_run.h"
#include "support/checkout.h"

using namespace engine;

namespace {

struct OnBases {
    Tree tree;
    FpRunner& body;
    BaseRun run;
    std::vector<int> told;  // touches, and departures below 0

    // The comma expression sets the resource root before the runner is made. The members are
    // declared in the order in which they need each other: tree, runner, then the run that refers
    // to him.
    OnBases() : body((files::set_resource_root(checkout::folder()), tree.root().make<FpRunner>("Runner"))), run{body, {}} {
        // The handlers keep a pointer to this object, so it must stay where it is and not be
        // copied or moved.
        body.base_touched.connect([this](int base) { told.push_back(base); });
        body.base_left.connect([this](int base) { told.push_back(-base); });
    }
    std::vector<int> touches() const {
        std::vector<int> touched;
        std::copy_if(told.begin(), told.end(), std::back_inserter(touched), [](int base) { return base > 0; });
        return touched;
    }
    // At full speed towards the bag, that far from it.
    void come_to(const Vec3& bag, const Vec3& from, double away) {
        body.start(from, yaw_of(bag.x - from.x, bag.z - from.z));
        run.run_to(bag, away);
        // Cleared last, so that a test sees only what happens after the approach.
        told.clear();
    }
};

const Vec3 OUT_OF_THE_BOX(0.95f, 0, -0.1f), PLATE(0, 0, -0.2f);

}  // namespace

TEST(FpRunner, GainsAndLosesSpeedAsAManDoes) {
    OnBases on;
    on.body.start({0, 0, -10});
    // A stick five times too long gives no more than the usual 8 m/s.
    on.body.set_move({0, -5});
    on.run.wait(0.7);
    EXPECT_LT(on.body.speed, 7.9);
    on.run.wait(0.05);
    EXPECT_NEAR(on.body.speed, 8, 0.01);
    EXPECT_FALSE(on.body.frozen);
    // A move that is not a number counts as none: he comes to rest.
    on.body.set_move({NAN, 0});
    on.run.wait(0.8);
    EXPECT_FALSE(on.body.moving);

    RunnerStats quick;
    // The factor multiplies the usual top speed: 8 * 1.3 = 10.4.
    quick.run = 1.3;
    on.body.start({0, 0, -10}, 0, quick);
    on.body.set_move({0, -1});
    on.run.wait(1.2);
    EXPECT_NEAR(on.body.speed, 10.4, 0.01);
}

TEST(FpRunner, GoesByItselfWithTheKeysUnlessTheyAreAnothers) {
    OnBases on;
    on.body.start({0, 0, -30}, PI / 2);
    InputEvent ahead = InputEvent::key_press(Key::w);
    // No release follows, so the key stays down for the whole test and only local_keys and stop
    // decide whether it counts.
    on.tree.send(ahead);
    const auto second = [&] {
        for (int i = 0; i < 60; ++i) {
            on.tree.physics_tick(1.0 / 60);
            on.tree.frame(1.0 / 60);
        }
    };
    second();
    EXPECT_NEAR(on.body.velocity.x, -8, 0.01);  // to the left of centre field, where he looks
    on.body.local_keys = false;
    second();
    EXPECT_FALSE(on.body.moving);
    on.body.local_keys = true;
    // The keys are his again and W is still down, but after stop he must not set off by himself.
    on.body.stop();
    second();
    EXPECT_FALSE(on.body.moving);
}

TEST(FpRunner, RunsRoundTheBasesAndHome) {
    OnBases on;
    on.body.start(OUT_OF_THE_BOX);
    bool protected_at_first = false;
    // Read inside the signal, because the protection is gone again by the time he is home.
    on.body.base_touched.connect(
        [&](int base) { protected_at_first |= base == 1 && on.body.first_base_overrun_protected; });
    float lowest = 1, farthest_jump = 0;
    std::vector<Vec3> before;
    on.run.each_step = [&] {
        on.body.update_camera(1.0 / 60);
        std::vector<Vec3> soles = on.body.contact_points();
        for (size_t i = 0; i < soles.size(); ++i) {
            lowest = std::min(lowest, soles[i].y);
            // In the first step there is nothing to compare with, and the size check covers that.
            if (i < before.size()) farthest_jump = std::max(farthest_jump, glm::distance(soles[i], before[i]));
        }
        before = std::move(soles);
    };
    // Home is approached through PLATE and the other bases through their bags, each to within 0.3
    // m.
    for (const int base : {1, 2, 3, 4}) on.run.run_to(base == 4 ? PLATE : BaseRun::bag(base), 0.3);
    EXPECT_EQ(on.touches(), (std::vector<int>{1, 2, 3, 4}));  // not the plate that he came from
    EXPECT_TRUE(protected_at_first);
    EXPECT_FALSE(on.body.first_base_overrun_protected);
    EXPECT_NEAR(on.body.clock, 14.6, 0.8);
    EXPECT_GT(lowest, -0.06f);
    EXPECT_LT(farthest_jump, 0.36f);  // m in a step: no foot flies
}

TEST(FpRunner, HasNoBaseAtHomeBeforeHeWasOnFirst) {
    OnBases on;
    on.body.start(OUT_OF_THE_BOX);
    // The plate lies next to the origin, so scaling the bag's position gives a point about 30
    // percent of the way to first.
    on.run.run_to(BaseRun::bag(1) * 0.3f, 0.5);
    on.run.run_to(PLATE, 0.2);
    // The list holds departures too, so coming back to the plate must give neither a touch nor a
    // leaving.
    EXPECT_TRUE(on.told.empty());
    on.run.run_to(BaseRun::bag(1), 0.3);
    EXPECT_EQ(on.touches(), std::vector<int>{1});
}

// Soles decide outs: what is left in the body of an earlier run would change the next match.
TEST(FpRunner, RunsTheSameWayAgainToTheLastDigit) {
    const auto run_to_first = [](OnBases& on) {
        std::vector<Vec3> seen;
        on.run.each_step = [&] {
            // The camera is brought up to date first, so that the place recorded below belongs to
            // this step.
            on.body.update_camera(1.0 / 60);
            for (const Vec3& sole : on.body.contact_points()) seen.push_back(sole);
            seen.push_back(on.body.camera->world_position());
        };
        on.body.start(OUT_OF_THE_BOX);
        on.run.run_to(BaseRun::bag(1), 0.1);
        // The callback refers to the local list, which is gone after the return; left in place,
        // the next wait would write into it.
        on.run.each_step = nullptr;
        return seen;
    };
    OnBases on;
    const std::vector<Vec3> first = run_to_first(on);
    // Compared without tolerance, and again after he stood on a bag and after he broke off a run
    // with a slide.
    EXPECT_EQ(run_to_first(on), first);
    on.body.start(BaseRun::bag(1));  // stands higher there
    on.run.wait(1);
    EXPECT_EQ(run_to_first(on), first);
    on.body.set_move({0, -1});
    on.run.wait(1);
    on.body.start_slide();
    on.run.wait(0.5);
    EXPECT_EQ(run_to_first(on), first);
}

TEST(FpRunner, MayOverrunFirstUntilHeTurnsToSecond) {
    for (const bool turns : {false, true}) {
        OnBases on;
        const Vec3 first = BaseRun::bag(1), beyond = first * 1.2f;
        on.body.start(OUT_OF_THE_BOX);
        on.run.run_to(first, 0.3);
        // From first, minus x and minus z lead towards second, whereas beyond lies on the straight
        // line from the plate.
        on.run.run_to(turns ? first + Vec3(-3, 0, -3) : beyond, 1);
        EXPECT_EQ(on.body.last_touched_base, 1);
        EXPECT_EQ(on.body.first_base_overrun_protected, !turns);
    }
}

// Whoever steps him in longer pieces hears of the same instant.
TEST(FpRunner, TellsTheInstantOfATouchWithinTheStep) {
    std::vector<double> times;
    // The steps last 1/60, 1/30 and 1/10 s. At 8 m/s the longest covers 0.8 m, far too coarse to
    // time a touch without the fraction.
    for (const int steps : {1, 2, 6}) {
        OnBases on;
        on.body.start({0, 0, 0}, -PI / 4);
        const double dt = steps / 60.0;
        double now = 0;
        // During advance, now is still the start of the step. A touch 0.3 of the way through the
        // step from 3.4 to 3.5 is told as 3.4 + 0.3 * 0.1 = 3.43.
        on.body.base_touched.connect([&](int) { times.push_back(now + on.body.base_event_fraction * dt); });
        on.body.set_move({0, -1});
        for (; now < 4.2; now += dt) on.body.advance(dt);
    }
    // One touch for each run. The checks below index the list, so a wrong count has to end the
    // test here.
    ASSERT_EQ(times.size(), 3u);
    EXPECT_NEAR(times[0], times[1], 1e-4);
    EXPECT_NEAR(times[0], times[2], 1e-4);
}

TEST(FpRunner, SlidesIntoABagLiesThereAndStandsUpOnIt) {
    for (const double from : {1.0, 2.0, 4.0, 5.5}) {
        OnBases on;
        on.come_to(BaseRun::bag(2), BaseRun::bag(1), from);
        // Set before the slide begins, so that he stays down until it is cleared.
        on.body.slide_hold = true;
        ASSERT_TRUE(on.body.start_slide());
        EXPECT_FALSE(on.body.home_sliding);
        // A second start during a slide is refused.
        EXPECT_FALSE(on.body.start_slide());
        on.body.release_input();
        on.run.wait(2.5);
        const float hips = on.body.skeleton->world_pose(on.body.bones.pelvis).origin.y;
        EXPECT_LT(hips, 0.25f) << "lies as long as he wants";
        EXPECT_EQ(on.body.active_base, 2);
        on.body.slide_hold = false;
        // Once he may rise, the slide goes on for more than 3.1 s and is over by 3.3 s.
        on.run.wait(3.1);
        EXPECT_TRUE(on.body.sliding);
        on.run.wait(0.2);
        EXPECT_FALSE(on.body.sliding);
        // A single 2 means one touch and no departure, even while he gets up.
        EXPECT_EQ(on.told, std::vector<int>{2}) << "never off it, from " << from;
        EXPECT_EQ(on.body.active_base, 2);
    }
    OnBases slow;
    slow.body.start({0, 0, -10});
    slow.body.set_move({0, -1});
    // After a fifth of a second he is still too slow to slide.
    slow.run.wait(0.2);
    EXPECT_FALSE(slow.body.start_slide());
}

TEST(FpRunner, DivesHomeWithTheHandThatThePlayerSteers) {
    const Vec3 to_the_right(-0.7071f, 0, 0.7071f);
    // He comes from third along plus x and plus z, so this direction is to his right.
    for (const double beside : {-0.42, 0.42}) {  // only a hand gets to the plate from there
        for (const bool right_hand : {false, true}) {
            OnBases on;
            const Vec3 lane = PLATE + to_the_right * float(beside);
            on.come_to(lane, lane + Vec3(-9, 0, -9), 5.9);
            ASSERT_TRUE(on.body.start_slide());
            EXPECT_TRUE(on.body.home_sliding);
            EXPECT_EQ(on.body.contact_points().size(), 30u);  // with fingers and palms
            on.body.release_input();
            on.body.set_home_hand({right_hand ? 0.65f : -0.65f, 1}, true);
            on.run.wait(1.3);
            // With beside at -0.42 his lane runs left of the plate and only the right hand gets
            // there; at 0.42 it is the left. The wrong hand must leave home untouched.
            EXPECT_EQ(on.body.last_touched_base == 4, right_hand == (beside < 0)) << beside << right_hand;
            // No time passes; this only places the camera for the pose that is there now.
            on.body.update_camera(0);
            EXPECT_GT(on.body.camera->world_position().y, 0.26f);
            on.run.wait(2);
            EXPECT_FALSE(on.body.sliding);
            EXPECT_FALSE(on.body.home_hands.held);
        }
    }
    OnBases far;
    // A dive from 5.9 m was allowed above, while 7.5 m is too far.
    far.come_to(PLATE, {-12, 0, -12}, 7.5);
    EXPECT_FALSE(far.body.home_slide_available());
}

TEST(FpRunner, ThrowsNoLimbAboutInASlide) {
    for (const int base : {2, 4}) {
        OnBases on;
        const Vec3 bag = base == 4 ? PLATE : BaseRun::bag(2),
                   from = bag + (base == 4 ? Vec3(-9, 0, -9) : Vec3(9, 0, 9));
        on.come_to(bag, from, 5.2);
        std::vector<Transform> before;
        float moved = 0, turned = 0;  // m against the body and rad, in one step
        // Hung on after the approach, so the run-up is not measured.
        on.run.each_step = [&] {
            std::vector<Transform> now;
            for (int bone = 0; bone < on.body.skeleton->bone_count(); ++bone)
                now.push_back(on.body.skeleton->global_pose(bone));
            for (size_t i = 0; i < before.size(); ++i) {
                moved = std::max(moved, glm::distance(now[i].origin, before[i].origin));
                // Follows the direction of the bone's third axis, so rolling about that axis
                // itself does not show.
                turned = std::max(turned, glm::angle(shortest_arc(glm::normalize(before[i].basis[2]),
                                                                  glm::normalize(now[i].basis[2]))));
            }
            before = std::move(now);
        };
        on.body.start_slide();
        on.body.release_input();
        on.run.wait(0.6);
        // Steered in the middle of the slide, where a sudden hand would show most.
        on.body.set_home_hand({-0.8f, 1}, true);
        on.run.wait(4.2);
        EXPECT_FALSE(on.body.sliding);
        EXPECT_LT(moved, 0.22f) << base;
        EXPECT_LT(turned, 0.55f) << base;
    }
}

TEST(FpRunner, GoesOverTheMoundAndAlongTheFence) {
    OnBases on;
    on.tree.root().make<Ballpark>("Park").build_field("classic");
    on.body.start({0, 0, -8});
    on.body.set_move({0, -1});
    on.run.wait(0.8);
    for (int i = 0; i < 90; ++i) {
        on.run.step();
        // Full speed is reached before the loop, and the slope must not take any of it away.
        EXPECT_NEAR(on.body.speed, 8, 0.01) << on.body.world_position().z;
    }
    on.body.start({0, 0, -112}, 0.6);
    on.body.set_move({0, -1});
    on.run.wait(2);
    const Vec3 before = on.body.world_position();
    on.run.wait(1);
    // Unhindered, a heading of 0.6 at 8 m/s would carry him about 4.5 m sideways in this second.
    // More than 2.5 m shows that he goes along the fence instead of sticking to it.
    EXPECT_GT(before.x - on.body.world_position().x, 2.5f);
}

TEST(FpRunner, TakesOverAnotherViewWithoutAJump) {
    OnBases on;
    on.body.start(OUT_OF_THE_BOX);
    const Transform batter(basis_from_euler({-0.1f, 0.6f, 0}), {0.8f, 1.62f, 0.15f});
    on.body.inherit_view(batter, 62);
    EXPECT_LT(glm::distance(on.body.camera->world_position(), batter.origin), 1e-4f);
    EXPECT_NEAR(on.body.look_yaw, 0.6, 1e-4);
    // Starting from the batter's eye puts the very first step under the same limit.
    Vec3 before = batter.origin;
    on.run.each_step = [&] {
        on.body.update_camera(1.0 / 60);
        const Vec3 now = on.body.camera->world_position();
        EXPECT_LT(glm::distance(now, before), 0.06f);
        before = now;
    };
    on.run.wait(0.8);
    EXPECT_NEAR(on.body.camera->fov, 80, 1);
    EXPECT_NEAR(before.y, on.body.eye_height, 0.03);
}

TEST(FpRunner, MayBeStoppedByWhomeverHeTells) {
    OnBases on;
    // This runs while the touch is being told. The fixture's own handler was connected earlier and
    // has noted the base.
    on.body.base_touched.connect([&](int) { on.body.stop(); });
    on.body.start(OUT_OF_THE_BOX);
    on.run.run_to(BaseRun::bag(1), 0.1);
    EXPECT_FALSE(on.body.active);
    EXPECT_EQ(on.told, std::vector<int>{1});
    RunnerStats placed;
    placed.starting_base = 3;
    on.body.start(BaseRun::bag(3), 0, placed);
    on.run.wait(0.5);
    EXPECT_EQ(on.body.active_base, 3);
    // Being placed on third is no touch, so the list keeps its single entry.
    EXPECT_EQ(on.told.size(), 1u);
    on.tree.focus_lost.emit();
    // The move comes after the focus is lost and must still not set him going.
    on.body.set_move({0, -1});
    on.run.wait(0.5);
    EXPECT_EQ(on.body.speed, 0);
}
