/*
 * Drives the posing helpers on skeletons and compares the joints they leave behind with worked
 * numbers. The limb solver and the pose fade run on a small four-bone arm whose lengths are known,
 * so their results can be calculated by hand. Shoulder relaxing and the pitch and catch poses run
 * on a whole PlayerBody, where the checks are mostly relations: a hand that stays, an angle that
 * is capped, a fingertip that comes closer. The helpers change the skeleton in place, so whatever
 * a test did before is the starting pose of its next call.
 */
#include "game/characters/player_body.h"
#include "scripts/characters/bone_ik.h"
#include "scripts/characters/key_table.h"
#include "scripts/characters/natural_posture.h"
#include "scripts/characters/pitch_pose.h"
#include "scripts/characters/pose_transition.h"

using namespace engine;

namespace {

// Upper arm 0.28 m, forearm 0.26 m, slightly bent, on a shoulder that is turned and moved.
struct Arm {
    // Parents are given by index, so the order of these calls fixes the numbers used below: 1 is
    // the upper arm, 2 the forearm, 3 the hand. A bone's length sits in the offset of its child,
    // 0.28 in Lower and 0.26 in Hand.
    Arm() {
        skeleton.add_bone("Shoulder", -1, {turn_about(glm::normalize(Vec3(1, 2, 3)), 1.1), {0.3f, 1.4f, 0.2f}});
        skeleton.add_bone("Upper", 0, Transform(turn_x(0.3), {0, 0, 0}));
        skeleton.add_bone("Lower", 1, Transform(turn_x(0.5), {0, 0.28f, 0}));
        skeleton.add_bone("Hand", 2, Transform(turn_z(0.4), {0, 0.26f, 0}));
    }
    Vec3 at(int bone) const { return skeleton.global_pose(bone).origin; }
    Skeleton skeleton;
    Limb limb{1, 2, 3};
};

bool near(const Vec3& a, const Vec3& b, float within = 2e-4f) { return glm::distance(a, b) < within; }

}  // namespace

TEST(BoneIk, BringsTheEndToTheTargetAndTheMiddleToThePole) {
    // The middle follows from the two lengths. For a reach of 0.4 it lies (0.28² + 0.4² - 0.26²) /
    // 0.8 = 0.2135 along the line and sqrt(0.28² - 0.2135²) = 0.1812 off it, towards the pole. The
    // reach is held between 0.03 and 0.532, just inside the 0.02 and 0.54 at which the arm is
    // fully folded or straight. A target on the joint gives no direction, and the end then goes to
    // -z. A pole in line gives no side, and the bend goes to +y for a target along z, to +z for
    // one along x.
    const struct {
        const char* reach;
        Vec3 target, pole, end, middle;  // from the upper joint
    } cases[] = {
        {"in reach", {0, 0, 0.4f}, {0, 1, 0}, {0, 0, 0.4f}, {0, 0.1812f, 0.2135f}},
        {"too far", {0, 0, 3}, {0, 1, 0}, {0, 0, 0.532f}, {0, 0.0464f, 0.2761f}},
        {"too near", {0, 0, 0.01f}, {0, 1, 0}, {0, 0, 0.03f}, {0, 0.2009f, 0.195f}},
        {"on the joint itself", {0, 0, 0}, {0, 1, 0}, {0, 0, -0.03f}, {0, 0.2009f, -0.195f}},
        {"pole in line", {0, 0, 0.4f}, {0, 0, 2}, {0, 0, 0.4f}, {0, 0.1812f, 0.2135f}},
        {"pole in line across", {0.4f, 0, 0}, {1, 0, 0}, {0.4f, 0, 0}, {0.2135f, 0, 0.1812f}},
    };
    for (const auto& [name, target, pole, end, middle] : cases) {
        Arm arm;
        const Vec3 root = arm.at(1);
        const Basis hand = arm.skeleton.global_pose(3).basis;
        // The second pass starts from the solved pose and must end in the same place, which a
        // solver that piles its turns onto the last result would not.
        for (int twice = 0; twice < 2; ++twice) {
            bone_ik::reach(arm.skeleton, arm.limb, root + target, root + pole);
            EXPECT_TRUE(near(arm.at(3), root + end)) << name;
            EXPECT_TRUE(near(arm.at(2), root + middle, 1e-3f)) << name;
            EXPECT_TRUE(near(arm.skeleton.global_pose(3).basis[0], hand[0])) << name;
        }
    }
}

TEST(NaturalPosture, LowersShouldersAndKeepsHands) {
    for (const bool keep : {true, false}) {
        PlayerBody body;
        const int collar = body.bones.clavicle[Side::R];
        // Raises the collar bone by half a radian first, so that there is something to lower.
        bone_ik::turn(*body.skeleton, collar, glm::angleAxis(-0.5f, Vec3(0, 0, 1)));
        const Transform hand = body.skeleton->global_pose(body.bones.arm.right.end);
        const float raised = body.origin(body.bones.arm.right.upper).y;
        natural_posture::relax_shoulders(*body.skeleton, body.bones, 0.9, keep);
        EXPECT_LT(body.origin(body.bones.arm.right.upper).y, raised - 0.02f);
        // Checked both ways: with keep the hand is back within 0.2 mm, without it the hand must
        // have gone along with the shoulder. Ignoring the flag would fail one of the two rounds.
        EXPECT_EQ(near(body.origin(body.bones.arm.right.end), hand.origin), keep);
        EXPECT_EQ(near(body.skeleton->global_pose(body.bones.arm.right.end).basis[1], hand.basis[1]), keep);
    }
}

TEST(PoseTransition, FadesFromTheCaptureIntoEachNewPose) {
    Arm arm;
    PoseTransition fade;
    fade.begin(arm.skeleton, 0.2);
    // The pose is written anew before each apply, because apply leaves its blend in the skeleton
    // and the next step would otherwise fade towards that blend.
    const auto step = [&](double dt) {
        arm.skeleton.set_pose_position(3, {0, 1.26f, 0});  // the pose of this step: a metre further
        fade.apply(arm.skeleton, dt);
        return arm.skeleton.pose(3).position.y;
    };
    // The capture is 0.26 and the pose 1.26. A negative step counts as no time and shows the
    // capture, 0.1 s of 0.2 gives 0.26 + 0.5 * 1 = 0.76, and the full time gives the pose itself
    // and ends the fade.
    EXPECT_NEAR(step(-1), 0.26, 1e-6);
    EXPECT_NEAR(step(0.1), 0.76, 1e-6);
    EXPECT_NEAR(step(0.1), 1.26, 1e-6);
    EXPECT_FALSE(fade.running());
    fade.begin(arm.skeleton, 0);
    fade.apply(arm.skeleton, 0.01);
    EXPECT_FALSE(fade.running());
}

TEST(KeyTable, PassesThroughEveryKeyAndHoldsTheEnds) {
    struct Row {
        double time;
        Vec3 place;
        double turn;
    };
    const Row rows[] = {{0, {0, 0, 0}, 0}, {0.5, {1, 0, 0}, 1}, {0.6, {1, 2, 0}, 1.5}, {2, {0, 0, 4}, 1.2}};
    const std::span<const Row> table = rows;
    for (const Row& row : rows) {
        EXPECT_TRUE(near(key_table::smooth(table, row.time, &Row::place), row.place));
        EXPECT_TRUE(near(key_table::eased(table, row.time, &Row::place), row.place));
        EXPECT_NEAR(key_table::steady(table, row.time, &Row::turn), row.turn, 1e-9);
    }
    EXPECT_TRUE(near(key_table::smooth(table, -1, &Row::place), {0, 0, 0}));
    EXPECT_TRUE(near(key_table::smooth(table, 9, &Row::place), {0, 0, 4}));
    // The turn climbs by 0.5 in the 0.1 s before this key, then sinks to 1.2 over 1.4 s. A curve
    // that carried its speed through the key would first rise above 1.5.
    for (double t = 0.6; t < 2; t += 0.05)
        EXPECT_LE(key_table::steady(table, t, &Row::turn), 1.5);  // no swing past the key
}

TEST(PitchPose, PutsTheCatchersPocketOnTheTargetWhateverStoodBefore) {
    PlayerBody body;
    PitchPose rig(*body.skeleton, hand_frames(*body.skeleton));
    for (const Vec3 target : {Vec3(0, 0.9f, 0.5f), Vec3(0.3f, 1.2f, 0.45f), Vec3(0.2f, 0.5f, 0.45f)}) {
        rig.catcher(target);
        EXPECT_LT(glm::distance(rig.origin(rig.bones.pocket), target), 0.03f) << target.x;
        EXPECT_NEAR(rig.origin(rig.bones.leg.left.end).y, 0.075, 1e-3);
        EXPECT_EQ(rig.palm(Side::L)[1].y > 0, target.y > 0.6f);  // fingers down for a low ball
        EXPECT_GT(rig.palm(Side::L)[2].z, 0.3f);                  // open to the pitcher
    }
    // The loop ended on the same target that is asked for again below, so these positions are what
    // the catcher pose must bring back after the grip and the closed glove.
    const std::vector<BonePose> before = body.skeleton->poses();
    rig.grip(1);
    rig.close_glove(1);
    rig.catcher({0.2f, 0.5f, 0.45f});
    for (size_t i = 0; i < before.size(); ++i)
        EXPECT_TRUE(near(body.skeleton->poses()[i].position, before[i].position));
}

TEST(PitchPose, BendsTheWristNoFurtherThanAWristGoes) {
    PlayerBody body;
    PitchPose rig(*body.skeleton, hand_frames(*body.skeleton));
    for (const Side side : BOTH_SIDES) {
        for (const Vec3 wanted : {Vec3(0, 1, 0), Vec3(0, -1, 0), Vec3(1, 0, 0.2f)}) {
            rig.root_at({0, 0.995f, 0}, {0, 0, 0});
            rig.arm(side, {side == Side::L ? 0.3f : -0.3f, 1.3f, 0.4f}, {0, 0.5f, -0.5f}, wanted, {0, 0, 1});
            const Limb& arm = rig.bones.arm[side];
            const Vec3 forearm = glm::normalize(rig.origin(arm.end) - rig.origin(arm.lower));
            const float asked = std::acos(glm::dot(forearm, glm::normalize(wanted)));
            // The hand follows the wanted direction up to 0.62 rad, about 35 degrees from the
            // forearm, and stops there. Asked for 1.57 it bends 0.62; asked for 0.4 it bends 0.4.
            EXPECT_NEAR(std::acos(glm::dot(forearm, rig.palm(side)[1])), std::min(asked, 0.62f), 2e-3);
        }
    }
}

TEST(PitchPose, GripsTheBallWithAllFingersAndByKind) {
    // Each call builds a new body, so one grip cannot leave its fingers bent for the next.
    const auto tips = [](int kind, double amount) {
        PlayerBody body;
        PitchPose rig(*body.skeleton, hand_frames(*body.skeleton));
        rig.pitch_kind = kind;
        rig.grip(amount);
        std::array<float, 5> distance;
        for (size_t i = 0; i < 5; ++i)
            distance[i] = glm::distance(rig.origin(rig.bones.fingers.right[i].end), rig.ball_in_hand());
        return distance;
    };
    const auto open = tips(0, 0), closed = tips(0, 1), curve = tips(2, 1);
    for (size_t i = 0; i < 5; ++i) {
        EXPECT_LT(closed[i], open[i]) << i;
        EXPECT_LT(closed[i], 0.055f) << i;  // of a ball of 0.037 m
        // Kind 2 may differ from kind 0 in finger 1 alone: that one by more than a millimetre, the
        // other four by no more than that.
        EXPECT_EQ(std::abs(curve[i] - closed[i]) > 1e-3f, i == 1) << i;
    }
}
