/*
 * Checks how a look becomes a throw: which base is locked, where a free or assisted throw is
 * aimed, and what the feet do meanwhile. The first three tests share an eye at a fixed point, and
 * bases are placed round it by angle, so each case reads as degrees off a base. ThrowLock keeps
 * time between calls, which makes the order of the looks part of the test. The footwork test
 * instead samples a clip frame by frame and compares the feet before and after the correction.
 */
#include <gtest/gtest.h>

#include "engine/scene/tree.h"
#include "game/characters/player_body.h"
#include "scripts/characters/manual_throw_aim.h"
#include "scripts/characters/throw_footwork.h"

using namespace engine;

namespace {

// A thrower at the mound's height who looks along -z, and bases round him.
struct Looking {
    Looking() { camera.set_position({0, 1.32f, 0}); }
    void look(double left, double up = 0) { camera.set_rotation({glm::radians(up), glm::radians(left), 0}); }
    // Degrees count to the left of -z, so 90 puts a base at x = -20 and -90 at x = 20. The
    // receiver is the base plus ten, which keeps the two numbers apart in the checks.
    static ThrowCandidate at(int base, double left, float distance = 20) {
        return {base, base + 10, Vec3(0, 1.32f, 0) + turn_y(glm::radians(left)) * Vec3(0, 0, -distance)};
    }
    Camera camera;
};

}  // namespace

TEST(ThrowLock, LocksSwitchesAndLetsGoByTheLook) {
    Looking eye;
    const ThrowCandidate bases[] = {Looking::at(1, -90), Looking::at(2, 0), Looking::at(3, 90)};
    ThrowLock lock;
    const auto look = [&](double left, double seconds, bool holding = true) {
        eye.look(left);
        // Goes in steps of 0.02 s, with a margin against one step too many from rounding: 0.12 s
        // is six steps. The lock is shared by all calls, so time spent on a look carries over to
        // the next line.
        for (double t = 0; t < seconds - 1e-6; t += 0.02) lock.advance(0.02, &eye.camera, bases, holding);
        return lock.base;
    };
    EXPECT_EQ(look(45, 1), 0);      // between two bases
    EXPECT_EQ(look(20, 0.02), 2);   // 20 degrees off is near enough at once
    lock.clear();
    EXPECT_EQ(look(-90, 0.02), 1);
    EXPECT_EQ(look(-20, 0.3), 1);   // but not to switch
    EXPECT_EQ(look(-10, 0.12), 1);  // nor a glance
    // Together with the line before this makes 0.18 s on the second base, enough to switch, where
    // 0.12 was not.
    EXPECT_EQ(look(-10, 0.06), 2);
    EXPECT_EQ(look(61, 0.5), 2);
    EXPECT_EQ(look(50, 0.1), 2);    // looked back in time
    // The look back to 50 degrees has started the count again. Without that, the two spells of 0.5
    // s would add up and let go here; now it takes the further 0.16 s below, 0.66 in all.
    EXPECT_EQ(look(61, 0.5), 2);
    EXPECT_EQ(look(61, 0.16), 0);
    EXPECT_EQ(look(0, 0.02), 2);
    EXPECT_EQ(look(0, 0.02, false), 0);
    EXPECT_FALSE(lock.visible);
}

TEST(ThrowLock, ShowsNoColumnToWhoStandsInIt) {
    Looking eye;
    Tree tree;
    ThrowLock& lock = tree.root().make<ThrowLock>("Lock");
    for (const float distance : {0.6f, 20.0f}) {
        const ThrowCandidate base[] = {Looking::at(2, 0, distance)};
        for (int step = 0; step < 20; ++step) lock.advance(0.02, &eye.camera, base, true);
        EXPECT_TRUE(lock.visible && lock.disc->visible);
        // Beyond a metre both marks show; at 0.6 m the disc stays and only the beam is hidden.
        EXPECT_EQ(lock.beam->visible, distance > 1);
    }
}

TEST(ManualThrowAim, HelpsNearABaseOnly) {
    Looking eye;
    const ThrowCandidate bases[] = {Looking::at(1, -90), Looking::at(2, 0, 30), Looking::at(3, 90)};
    eye.look(100, -5);  // ten degrees left of third and five below
    const auto helped = manual_throw_aim::solve(eye.camera, bases, 0.4);
    EXPECT_TRUE(helped.assisted);
    EXPECT_EQ(helped.base, 3);
    EXPECT_EQ(helped.receiver, 13);
    // At 20 m these offsets are angles of about 0.3 and 0.125 degrees, so little is left of the
    // ten and five degrees by which the look was off.
    EXPECT_LT(glm::distance(helped.target, bases[2].point + Vec3(0, -0.0436f, 0.1047f)), 0.001f);

    eye.look(20);
    const auto free = manual_throw_aim::solve(eye.camera, bases, 1);
    EXPECT_EQ(free.base, 0);
    EXPECT_EQ(free.receiver, -1);
    EXPECT_LT(glm::distance(free.target, Looking::at(0, 20, 30).point), 0.001f);
    // With no bases to go by, the last argument sets the distance: 8 m at 0 and 60 m at 1.
    EXPECT_NEAR(glm::distance(manual_throw_aim::solve(eye.camera, {}, 0).target, eye.camera.position()), 8, 0.001);
    EXPECT_NEAR(glm::distance(manual_throw_aim::solve(eye.camera, {}, 1).target, eye.camera.position()), 60, 0.001);
}

TEST(ThrowFootwork, StandingThrowerSlidesNoFoot) {
    for (const double speed : {0.0, 4.0}) {
        PlayerBody body;
        body.model->set_rotation({0, PI, 0});
        body.animation->set_manual(true);
        ASSERT_TRUE(body.animation->play("Throw"));
        const double length = body.animation->current_length(), release = 1.1, dt = 1.0 / 60;
        const auto foot = [&](Side side) { return body.skeleton->world_pose(body.bones.leg[side].end).origin; };
        // The clip must stand at its first frame before begin and the reading of from, as both
        // take the feet from the current pose.
        body.animation->seek(0);
        ThrowFootwork work;
        work.begin(*body.skeleton, body.bones, Vec3(0.0f), {0, 1, -30});
        const Sided<Vec3> from{foot(Side::L), foot(Side::R)};
        double slid = 0, lifted = 0, stepped = 0;
        for (double t = dt; t < length; t += dt) {
            // Seeking writes the clip's pose over the last correction, so apply starts from the
            // plain sample each frame.
            body.animation->seek(t);
            const Vec3 sampled = foot(Side::R);
            work.apply(*body.skeleton, body.bones, Vec3(0.0f), speed, t, release, length, dt);
            const Vec3 left = foot(Side::L), right = foot(Side::R);
            if (speed > 0) {  // on the run the clip has its way
                EXPECT_EQ(right, sampled);
                continue;
            }
            const double moved = std::max(glm::distance(left, from.left), glm::distance(right, from.right));
            // Three spans of one throw: from 0.3 to 0.5 s both feet must stand, the highest lift
            // of the left foot is sought until 0.4 s before the end, and stepped keeps its last
            // value before 1.2 s, the stride towards -z just after the release.
            if (t > 0.3 && t < release - 0.6) slid = std::max(slid, moved);
            if (t > 0.3 && t < length - 0.4) lifted = std::max(lifted, double(left.y - from.left.y));
            if (t < release + 0.1) stepped = from.left.z - left.z;
        }
        if (speed > 0) continue;
        EXPECT_LT(slid, 0.005);
        EXPECT_NEAR(lifted, 0.075, 0.01);
        EXPECT_NEAR(stepped, 0.34, 0.01);
    }
}
