/*
 * Hands small rows of runners to runner_spacing::solve and checks what it returns for each id: how
 * far he may go along his path in this step, and how far beside it he should be. The first two
 * tests act on those limits step after step and solve again, so they judge the motion that comes
 * of it. The others look at single calls.
 */
#include "scripts/referee/runner_spacing.h"

#include <gtest/gtest.h>

#include "scripts/ball/bags.h"

using engine::DVec3;

namespace {

constexpr double DT = 1.0 / 30.0;

// On the way from second to third, so many metres from second.
SpacingRow towards_third(int id, double gone, double speed) {
    // A unit vector, so gone is in metres and speed in metres per second along the line between
    // the bags.
    const DVec3 way = glm::normalize(BAGS[3] - BAGS[2]);
    SpacingRow row;
    row.id = id;
    row.position = BAGS[2] + way * gone;
    row.direction = way;
    row.velocity = way * speed;
    row.top_speed = 7.5;
    row.goal = 3;
    row.base = row.start_base = 2;
    row.moving = speed > 0;
    return row;
}

// A person who fields stands where he likes: in the way, or beside it.
TEST(Spacing, ARunnerPassesBesideAPerson) {
    constexpr double STEPS_ASIDE = 1.8;  // m/s
    for (const double off_way : {-0.9, -0.3, 0.0, 0.4}) {
        SpacingRow runner = towards_third(1, 5.0, 7.5), person{.id = -5, .fielder = true};
        // The direction turned by a quarter in the ground plane, so off_way shifts the person
        // straight across the path.
        const DVec3 right(-runner.direction.z, 0.0, runner.direction.x);
        person.position = BAGS[2] + runner.direction * 18.0 + right * off_way;
        double nearest = INFINITY, widest = 0.0;
        // 90 steps of 7.5 / 30 = 0.25 m carry the runner from 5 m to 27.5 m, well past the person
        // at 18 m.
        for (int i = 0; i < 90; ++i) {
            const SpacingLimit limit = runner_spacing::solve({runner, person}, DT).at(1);
            EXPECT_GT(limit.max_distance, 7.4 * DT) << "he need not wait";
            // lane_offset is a place to reach, not a step, so the lane already held is taken off.
            // What is left is cut to 1.8 / 30 = 0.06 m a step.
            DVec3 aside = limit.lane_offset - runner.lane;
            if (glm::length(aside) > STEPS_ASIDE * DT) aside *= STEPS_ASIDE * DT / glm::length(aside);
            runner.lane += aside;
            runner.position += aside + runner.velocity * DT;
            nearest = std::min(nearest, glm::distance(runner.position, person.position));
            widest = std::max(widest, glm::length(runner.lane));
        }
        EXPECT_GT(nearest, runner_spacing::PERSONS_ROOM - 0.05) << off_way;
        EXPECT_LT(widest, runner_spacing::PERSONS_ROOM + 0.01);
    }
}

TEST(Spacing, ATrailingRunnerNeverClosesUp) {
    for (const double lead_speed : {0.0, 3.0, 7.5}) {
        // They start 2 m apart. The bound of 2.1 m below also demands that the trailing man keeps
        // up and does not drop back.
        SpacingRow lead = towards_third(1, 5.0, lead_speed), trail = towards_third(2, 3.0, 7.5);
        for (int i = 0; i < 60; ++i) {
            const auto limits = runner_spacing::solve({trail, lead}, DT);
            lead.position += lead.direction * std::min(lead_speed * DT, limits.at(1).max_distance);
            trail.position += trail.direction * std::min(7.5 * DT, limits.at(2).max_distance);
            ASSERT_GE(glm::distance(lead.position, trail.position), runner_spacing::CLEARANCE - 1e-9);
        }
        EXPECT_LT(glm::distance(lead.position, trail.position), 2.1);
        EXPECT_EQ(runner_spacing::solve({trail, lead}, 0.0).at(2).max_distance, 0.0);
    }
}

TEST(Spacing, RunnersWhoMeetPassAside) {
    SpacingRow there = towards_third(1, 10.0, 7.0), back = towards_third(2, 12.0, 7.0);
    // Direction, velocity and goal are all turned, so that the row describes one man running back.
    back.direction = -back.direction;
    back.velocity = -back.velocity;
    back.goal = 2;
    const auto limits = runner_spacing::solve({there, back}, DT);
    const DVec3 right(-there.direction.z, 0, there.direction.x);
    EXPECT_NEAR(glm::dot(limits.at(1).lane_offset, right), 0.54, 1e-9);
    // Measured along the other man's right, hence negative: each moves 0.54 m to his own right,
    // which leaves 1.08 m between their lanes.
    EXPECT_NEAR(glm::dot(limits.at(2).lane_offset, right), -0.54, 1e-9);
    EXPECT_GT(limits.at(1).max_distance, 0.0);
}

// Called back on his last steps to third, he still runs towards the man who stands there.
TEST(Spacing, WhoTurnsRoundIsNotHeldByTheManHeLeavesBehind) {
    SpacingRow standing = towards_third(1, 27.4, 0.0), back = towards_third(2, 26.9, 7.0);
    standing.base = standing.start_base = 3;
    EXPECT_EQ(runner_spacing::solve({standing, back}, DT).at(2).max_distance, 0.0);
    // Only the goal changes, while direction and velocity still point to third. The goal must
    // therefore decide whether the man at third holds him.
    back.goal = 2;
    EXPECT_GT(runner_spacing::solve({standing, back}, DT).at(2).max_distance, 7.4 * DT);
}

TEST(Spacing, AForcedRunnerStepsBesideTheOneOnTheBag) {
    SpacingRow standing = towards_third(1, 0.0, 0.0), coming = towards_third(2, 25.2, 7.0);
    standing.position = BAGS[3];
    standing.base = 3;
    standing.on_base = true;
    standing.goal = 0;
    // With the force he gets his full step of 0.25 m and a lane 0.6 m aside, where the unforced
    // man above got no distance at all.
    coming.force = 3;
    const auto limits = runner_spacing::solve({standing, coming}, DT);
    EXPECT_NEAR(glm::length(limits.at(2).lane_offset), 0.6, 1e-9);
    EXPECT_NEAR(limits.at(2).max_distance, 7.5 * DT, 1e-9);
}

TEST(Spacing, EveryoneYieldsToTheHuman) {
    SpacingRow human = towards_third(9, 5.0, 0.0), runner = towards_third(1, 4.2, 7.0);
    human.human = true;
    // He started from a base behind the runner's, yet it is the runner, 0.8 m behind him on the
    // path, who is held.
    human.start_base = 1;
    const auto limits = runner_spacing::solve({human, runner}, DT);
    EXPECT_NEAR(limits.at(1).max_distance, 0.12, 1e-9);
    EXPECT_NEAR(limits.at(9).max_distance, 7.5 * DT, 1e-9);
    EXPECT_EQ(runner_spacing::human_goal(BAGS[1] + DVec3(-9, 0, -9), {-4, 0, -4}), 2);
    EXPECT_EQ(runner_spacing::human_goal(BAGS[1], {0.05, 0, 0}), 0);
}

}  // namespace
