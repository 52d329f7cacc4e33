/*
 * Plays whole catching scenes on a PracticeCatcher at 60 frames a second and checks the reaction
 * chosen, the place of mitt and hand, and the smoothness of the way there. Most scenes go through
 * the Catcher fixture, which poses the body for a frame and then measures how far each joint went
 * since the last one. The body keeps its reaction from call to call, so a scene starts with
 * reset_reaction and then runs in the order of play: ready, pitch in flight, ball received, throw.
 * Flags such as sign_count and manual_block are set between the phases and hold until they are
 * changed.
 */
#include "game/characters/player_body.h"
#include "scripts/characters/catcher_actions.h"
#include "support/checkout.h"

using namespace engine;

namespace {

constexpr double DT = 1.0 / 60;
const Vec3 READY(0.05f, 0.75f, 0.44f);

// A catcher whose every frame is watched: how far did any joint go?
struct Catcher {
    Catcher() {
        // The body member is already constructed when this runs, but setup and everything after it
        // find the resource root in place.
        files::set_resource_root(checkout::folder());
        body.setup(HandFrames{Basis(1.0f), Basis(1.0f)});
    }
    template <class Pose> void run(double seconds, Pose&& pose) {
        // The clock starts at one frame, not at zero, and the small margin keeps rounding from
        // dropping the last frame: 0.6 s is 36 frames.
        for (double t = DT; t < seconds + 1e-6; t += DT) {
            pose(t);
            watch(t);
        }
    }
    void stay(const Vec3& target, double seconds, bool in_flight = false) {
        run(seconds, [&](double) { body.pose(target, 0, DT, in_flight); });
    }
    void watch(double t) {
        std::vector<Vec3> now;
        for (int i = 0; i < body.skeleton->bone_count(); ++i) now.push_back(body.skeleton->global_pose(i).origin);
        // The first frame has nothing to compare with, as _last is still empty. Afterwards it
        // outlives each run, so a snap between two actions, or across reset_reaction, counts as
        // well. The limit of 0.16 m a frame is 9.6 m/s.
        for (size_t i = 0; i < _last.size(); ++i) {
            const float moved = glm::distance(now[i], _last[i]);
            EXPECT_LT(moved, 0.16f) << body.skeleton->bone_name(int(i)) << " at " << t << " s of " << doing;
        }
        _last = now;
        for (const Side side : BOTH_SIDES) EXPECT_GT(foot(side).y, 0.06f) << "an ankle at " << t << " s of " << doing;
    }
    Vec3 pocket() const { return body.rig->origin(body.bones.pocket); }
    Vec3 foot(Side side) const { return body.rig->origin(body.bones.leg[side].end); }

    PracticeCatcher body;
    std::string doing;

private:
    std::vector<Vec3> _last;
};

}  // namespace

TEST(PracticeCatcher, MeetsEveryPitchWithAnOpenMittAndStillFeet) {
    Catcher catcher;
    for (const float x : {-0.6f, -0.3f, 0.0f, 0.3f, 0.6f}) {
        for (const float y : {0.55f, 0.8f, 1.05f, 1.35f}) {
            catcher.doing = "a pitch to " + std::to_string(x) + ", " + std::to_string(y);
            catcher.body.reset_reaction();
            catcher.stay(READY, 0.6);
            // Noted after he has settled and before the ball is in the air, so that only steps
            // made for this pitch count.
            const Sided<Vec3> feet{catcher.foot(Side::L), catcher.foot(Side::R)};
            catcher.stay({x, y, 0.44f}, 0.45, true);
            EXPECT_LT(glm::distance(catcher.pocket(), {x, y, 0.44f}), 0.01f) << catcher.doing;
            EXPECT_GT(catcher.body.rig->palm(Side::L)[2].z, 0.7f) << catcher.doing;
            for (const Side side : BOTH_SIDES)
                EXPECT_LT(glm::distance(catcher.foot(side), feet[side]), 0.06f) << catcher.doing;
        }
    }
}

TEST(PracticeCatcher, GoesDownBeforeLowPitchesOnly) {
    Catcher catcher;
    PracticeCatcher& body = catcher.body;
    const Vec3 low(0.2f, 0.1f, 0.44f);
    catcher.stay(low, 0.5);
    EXPECT_FALSE(body.blocking);  // nothing is in the air
    int frames = 0;
    // The contact is asked for before each pose, so frames counts the poses needed. One frame adds
    // 7 / 60 = 0.117: five give 0.58, six give 0.70 and pass 0.65. The cap of 20 ends the loop if
    // he does not go down at all.
    while (!body.block_contact({0.11f, 0.3f, 0.4f}) && frames < 20) {
        body.pose(low, 0, DT, true);
        ++frames;
    }
    EXPECT_EQ(frames, 6);  // 0.65 at 7 a second
    // The same depth, but too far to the side here and too high in the next line.
    EXPECT_FALSE(body.block_contact({0.45f, 0.3f, 0.4f}));
    EXPECT_FALSE(body.block_contact({0.11f, 0.6f, 0.4f}));

    body.receive_block();
    body.pose(low, 0.3);
    EXPECT_TRUE(body.blocking);  // until he has the ball
    body.pose(low, 0.4);
    EXPECT_FALSE(body.blocking);

    body.reset_reaction();
    // Under manual control a low pitch in flight no longer sends him down. The flag alone does,
    // even with a high target and nothing in the air.
    body.manual_control = true;
    body.pose(low, 0, DT, true);
    EXPECT_FALSE(body.blocking);
    body.manual_block = true;
    body.pose({0, 1, 0.5f}, 0, DT);
    EXPECT_TRUE(body.blocking);
}

TEST(PracticeCatcher, ChoosesHowToReceiveAsThePitchIsFirstSeen) {
    Catcher catcher;
    PracticeCatcher& body = catcher.body;
    for (const auto& [to, clip] :
         {std::pair(Vec3(0, 1.1f, 0.4f), "CatcherHigh"), std::pair(Vec3(0.5f, 0.8f, 0.4f), "CatcherLeft"),
          std::pair(Vec3(-0.5f, 0.8f, 0.4f), "CatcherRight"), std::pair(Vec3(0, 0.8f, 0.4f), "CatcherFront")}) {
        body.reset_reaction();
        body.pose(to, 0, DT, true);
        // The ball now seems to drop low, but the clip chosen on the first frame in flight has to
        // stay. Without the reset above, the choice for the previous pitch would still hold.
        body.pose({0, 0.2f, 0.4f}, 0, DT, true);
        EXPECT_EQ(body.catch_clip, clip);
    }
}

TEST(PracticeCatcher, PassesTheBallFromMittToHandAndNeverJumps) {
    Catcher catcher;
    PracticeCatcher& body = catcher.body;
    for (const Vec3 to : {Vec3(0, 0.8f, 0.44f), Vec3(0.5f, 0.7f, 0.44f), Vec3(-0.5f, 0.9f, 0.44f),
                          Vec3(0.1f, 1.3f, 0.44f), Vec3(0.1f, 0.12f, 0.44f)}) {
        const bool low = to.y < 0.5f;
        const std::string pitch = " for " + std::to_string(to.x) + ", " + std::to_string(to.y);
        catcher.doing = "the sign" + pitch;
        body.reset_reaction();
        body.sign_count = 2;
        catcher.stay(READY, 1);
        EXPECT_LT(glm::distance(body.rig->origin(body.bones.arm.right.end), {-0.05f, 0.4f, 0.2f}), 0.02f);
        body.sign_count = 0;
        catcher.doing = "the pitch" + pitch;
        catcher.stay(to, 0.5, true);
        // Only the last target lies below 0.5. There the ball is picked up from the block point,
        // otherwise from the pocket.
        low ? body.receive_block() : body.receive();
        catcher.stay(to, 0.5);
        catcher.doing = "the throw back" + pitch;
        catcher.run(2.78, [&](double t) {
            body.pose(to, t, DT);
            // At 60 frames a second this window holds two frames, at 0.233 and 0.25 s, in which
            // the hand must be where the ball lies. The frames around them are checked for jumps
            // only.
            if (t < 0.22 || t > 0.26) return;
            EXPECT_LT(glm::distance(body.hand_world(), low ? body.block_point() : body.pocket_world()), 0.01f)
                << pitch << " at " << t;
        });
    }
    catcher.doing = "holding the ball for long";
    body.reset_reaction();
    catcher.stay(READY, 0.5);
    body.receive();
    catcher.stay(READY, 4);
}

TEST(PracticeCatcher, PicksUpAndThrowsOutOfAnyPose) {
    Catcher catcher;
    PracticeCatcher& body = catcher.body;
    // Keeps the low target below from starting a block by itself, so manual_block alone separates
    // the two rounds.
    body.manual_control = true;
    const Vec3 aim(0, 0.84f, 0.76f), ball(0.15f, 0.037f, 0.55f);
    for (const bool after_block : {false, true}) {
        const std::string from = after_block ? " after a block" : " out of the crouch";
        catcher.doing = "waiting" + from;
        body.reset_reaction();
        catcher.stay(aim, 0.6);
        body.manual_block = after_block;
        catcher.stay(after_block ? Vec3(0, 0.14f, 0.42f) : aim, 0.4, true);
        body.manual_block = false;
        catcher.doing = "picking up" + from;
        catcher.run(0.4, [&](double t) { catcher_actions::recover_pose(body, ball, t); });
        EXPECT_LT(glm::distance(catcher.pocket(), ball), 0.05f);
        body.receive();
        catcher.doing = "getting up" + from;
        catcher.stay(aim, 0.3);
        for (const double until : {0.5, 1.45}) {  // taken back, and gone through with
            catcher.doing = "throwing" + from;
            // Read once before the throw and passed unchanged to each of its frames, while the
            // pocket itself goes on moving with the pose.
            const Vec3 start = catcher.pocket();
            catcher.run(until, [&](double t) { catcher_actions::throw_pose(body, t, start); });
            catcher.doing = "after the throw" + from;
            catcher.stay(aim, 0.6);
        }
    }
    const Vec3 start = catcher.pocket();
    // Posed directly and not through run, because the clock then goes to exactly PICKUP and from
    // there straight to RELEASE, a leap that the joint limit would report.
    for (double t = 0; t < 0.29; t += DT) catcher_actions::throw_pose(body, t, start);
    catcher_actions::throw_pose(body, catcher_actions::PICKUP, start);
    EXPECT_LT(glm::distance(body.hand_world(), body.pocket_world()), 0.015f);
    catcher_actions::throw_pose(body, catcher_actions::RELEASE, start);
    EXPECT_LT(glm::distance(body.rig->origin(body.bones.arm.right.end), {-0.12f, 1.56f, 0.84f}), 0.05f);
}

TEST(PracticeCatcher, TakesHisMaskOffWithAFreeHandOnly) {
    Catcher catcher;
    PracticeCatcher& body = catcher.body;
    body.begin_mask_removal();
    catcher.stay(READY, 0.3);
    EXPECT_GT(body.rig->origin(body.bones.arm.right.end).y, 0.8f);  // at the cage
    // A running throw clock needs the same hand, so this single pose already takes the mask's age
    // to RELEASE_END or beyond.
    body.pose(READY, 0.1);
    EXPECT_GE(body.mask.age(), CatcherMask::RELEASE_END);
    body.reset_reaction();
    EXPECT_EQ(body.mask.state(), CatcherMask::State::worn);
}
