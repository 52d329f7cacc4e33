/*
 * Poses the first-person arms of a standing fielder and measures them through his eye: glove
 * height in the picture, pocket against ball, hand speed and wrist bend. The fixture puts the
 * fielder into a scene tree and borrows his arms. A test sets pose_delta, the time one update
 * stands for, then calls an update and reads the bones in camera or world space. Large deltas
 * finish a blend at once, small ones show it step by step. The last test checks the curves beneath
 * the poses by themselves.
 */
#include "scripts/characters/fp_arms.h"

#include <gtest/gtest.h>

#include "engine/io/files.h"
#include "engine/scene/tree.h"
#include "scripts/characters/key_table.h"
#include "scripts/players/zentrofal_equipment.h"
#include "support/checkout.h"
#include "support/standing_fielder.h"

using namespace engine;

namespace {

struct FirstPersonArms : testing::Test {
    FirstPersonArms() {
        // The resource root comes first, so that whatever the fielder loads is looked up in the
        // checkout.
        files::set_resource_root(checkout::folder());
        fielder = &tree.root().add(std::make_unique<StandingFielder>());
        arms = fielder->arms;
    }
    Vec3 pocket() const { return arms->bone_camera(arms->bones.pocket); }
    // The forearm against the fingers, degrees.
    double wrist_bend(Side side) const {
        const Limb& arm = arms->bones.arm[side];
        const Vec3 fore = glm::normalize(arms->bone_camera(arm.end) - arms->bone_camera(arm.lower));
        // The finger axis is a column of the hand frame. The bone's pose takes it to world space
        // and the transposed eye basis, which is the inverse of a rotation, takes it on to camera
        // space, where the forearm is measured too. A straight wrist gives 0 degrees.
        const Vec3 fingers = glm::transpose(fielder->eye->world_transform().basis) *
                             arms->skeleton->world_pose(arm.end).basis * arms->hand_frames[side][1];
        // Rounding can push the dot of two unit vectors just past 1, where acos would give NaN.
        return glm::degrees(std::acos(clamp(glm::dot(fore, fingers), -1.0f, 1.0f)));
    }
    // The tree owns the fielder; the two pointers below only borrow and hold as long as it lives.
    Tree tree;
    StandingFielder* fielder;
    FpArms* arms;
};

// Of the picture's height, from its upper edge.
double top_of_glove(const StandingFielder& fielder) {
    double top = INFINITY;
    for (const Vec3& point : glove_visual_bounds::world_points(glove_visual_bounds::capture(*fielder.arms->model))) {
        // Screen y grows downwards, so the smallest value is the highest point. Dividing by the
        // screen's height makes it a fraction, comparable between sizes.
        top = std::min(top, double(fielder.eye->to_screen(point).y / fielder.eye->screen_units().y));
    }
    return top;
}

}  // namespace

TEST_F(FirstPersonArms, WaitingGloveStandsAtTheSameHeightOnAnyScreenAndWithAnyGlove) {
    for (const char* role : {"SS", "P", "1B"}) {
        // The height stays at 900 while the width changes, which gives aspect ratios of about
        // 1.78, 1.33 and 2.22.
        for (const Vec2 size : {Vec2(1600, 900), Vec2(1200, 900), Vec2(2000, 900)}) {
            for (const float fov : {76.0f, 88.0f}) {
                SCOPED_TRACE(std::string(role) + " " + std::to_string(size.x) + " " + std::to_string(fov));
                zentrofal_equipment::set_glove(arms->model, role);
                tree.view_size = size;
                fielder->eye->fov = fov;
                fielder->look_up(0.9);  // the fit does not depend on where he looks
                arms->update_pose(CatchKind::none, 0, 0);
                fielder->look_up(0);
                // A step of a whole second lets the blends run out, so the settled pose is
                // measured and not a stage on the way.
                arms->pose_delta = 1;
                for (int i = 0; i < 3; ++i) arms->update_pose(CatchKind::none, 0, 0);
                EXPECT_NEAR(top_of_glove(*fielder), 0.76, 0.01);
            }
        }
    }
}

TEST_F(FirstPersonArms, GloveMeetsTheBallWhereItWillBe) {
    struct Case {
        CatchKind kind;
        Vec3 ball, met;
    };
    // Both places are in camera space, where negative z lies ahead. A ball within comfortable
    // reach is met where it is; the second row is 0.2 m ahead and the pocket stays at 0.4 m.
    const Case cases[] = {
        {CatchKind::plain, {-0.1f, -0.1f, -0.45f}, {-0.1f, -0.1f, -0.45f}},
        {CatchKind::plain, {-0.05f, 0.02f, -0.2f}, {-0.05f, 0.02f, -0.4f}},     // too near the eye: taken farther out
        {CatchKind::jump, {0, 0.15f, -0.42f}, {0, 0.15f, -0.42f}},
        {CatchKind::low, {-0.1f, -0.2f, -0.2f}, {-0.1f, -0.1966f, -0.36f}},  // the same, held in the picture
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(catch_facts(c.kind).clip);
        arms->pose_delta = 1;  // no fade
        for (int i = 0; i < 2; ++i)
            arms->update_pose(c.kind, catch_facts(c.kind).arms_contact, 1.2, fielder->eye->to_world(c.ball));
        EXPECT_LT(glm::distance(pocket(), c.met), 0.02f) << pocket().x << " " << pocket().y << " " << pocket().z;
    }
}

// One play after the other, as in a match. A wrong sign anywhere shows as an arm that flips over between two pictures.
TEST_F(FirstPersonArms, MovesWithoutJumpsWithinWhatWristsCanDo) {
    struct Play {
        const char* name;
        double length;
        void (*pose)(StandingFielder&, double);
    };
    // The order matters, since the joins between plays are measured as well. "Pressed again" holds
    // the catch clock at 0.3 straight after a catch that ran to 0.7, so the clock leaps back and
    // the arms have to blend over it.
    const Play plays[] = {
        {"ready", 0.4, [](StandingFielder& f, double) { f.arms->update_pose(CatchKind::none, 0, 0); }},
        {"catch", 1.1, [](StandingFielder& f, double t) { f.catch_ball(CatchKind::plain, t); }},
        {"hold", 0.4, [](StandingFielder& f, double t) { f.arms->pose_hold(t); }},
        {"throw", 1.74, [](StandingFielder& f, double t) { f.arms->update_throw(t, 1.74, 1.1); }},
        {"catch without a ball", 0.7, [](StandingFielder& f, double t) { f.catch_ball(CatchKind::plain, t); }},
        {"pressed again", 0.3, [](StandingFielder& f, double) { f.catch_ball(CatchKind::plain, 0.3); }},
        {"ready again", 0.4, [](StandingFielder& f, double) { f.arms->update_pose(CatchKind::none, 0, 0); }},
        {"low catch", 1.1, [](StandingFielder& f, double t) { f.catch_ball(CatchKind::low, t); }},
        {"toss", 0.86, [](StandingFielder& f, double t) { f.arms->update_glove_toss(t, 0.36); }},
        {"bare hand", 0.4, [](StandingFielder& f, double) { f.arms->update_barehand({}, true); }},
    };
    arms->pose_delta = 1.0 / 120;
    for (const double look : {0.0, 0.7, -0.7}) {
        fielder->look_up(look);
        plays[0].pose(*fielder, 0);
        Sided<Transform> last;
        // Reset for each look, so that turning the head between two rounds does not count as a
        // jump of the hands.
        bool first = true;
        for (const Play& play : plays) {
            double fastest = 0, fastest_turn = 0;
            for (double t = 0; t < play.length; t += arms->pose_delta) {
                play.pose(*fielder, t);
                for (const Side side : BOTH_SIDES) {
                    const Transform hand = arms->skeleton->global_pose(arms->bones.arm[side].end);
                    // Checked before the maximum is taken, because std::max keeps its first
                    // argument when the second is NaN and a broken pose would pass unseen.
                    ASSERT_TRUE(is_finite(hand.origin)) << play.name;
                    if (!first) {
                        fastest = std::max(fastest, glm::distance(hand.origin, last[side].origin) / arms->pose_delta);
                        // The turn from the last picture to this one. Its angle is twice the arc
                        // cosine of w; the absolute value picks the shorter way round, and the
                        // minimum keeps rounding out of acos.
                        const Quat turned = quat_of(hand.basis) * glm::conjugate(quat_of(last[side].basis));
                        const double angle = 2 * std::acos(std::min(1.0, double(std::abs(turned.w))));
                        fastest_turn = std::max(fastest_turn, angle / arms->pose_delta);
                    }
                    // Not cleared at the end of a play, so the next play's first picture is
                    // compared with the last one of this play.
                    last[side] = hand;
                }
                first = false;
            }
            // At 120 pictures a second this allows 10 cm from one to the next, and the limit for
            // turning about 33 degrees.
            EXPECT_LT(fastest, 12) << play.name << " at " << look;       // m/s; a thrower's hand does as much
            EXPECT_LT(fastest_turn, 70) << play.name << " at " << look;  // rad/s
            // Taken once, from the pose in which the play ends.
            EXPECT_LT(wrist_bend(Side::L), 40.5) << play.name;
            EXPECT_LT(wrist_bend(Side::R), 26.5) << play.name;
        }
    }
}

TEST_F(FirstPersonArms, BareHandClosesRoundTheBall) {
    const Vec3 ball = fielder->eye->to_world({0.12f, -0.25f, -0.4f});
    arms->pose_delta = 1;
    for (int i = 0; i < 2; ++i) arms->update_barehand(ball, false);
    EXPECT_LT(glm::distance(arms->right_hand_world(), ball), 0.01f);
}

TEST_F(FirstPersonArms, FollowsTheBodyWhollyOrNotAtAll) {
    arms->update_pose(CatchKind::none, 0, 0);
    // Copied, since follow_body writes into the same skeleton.
    const std::vector<BonePose> before = arms->skeleton->poses();
    arms->follow_body(0);
    // Weight 0 must leave the positions exactly as they were, so there is no tolerance here.
    for (size_t i = 0; i < before.size(); ++i) EXPECT_EQ(before[i].position, arms->skeleton->poses()[i].position);
    arms->follow_body(1);
    const Skeleton& body = *fielder->avatar_skeleton();
    for (const char* name : {"Hand.L", "ReceivePocket", "Forearm.R", "Finger2_3.R"}) {
        // The name is looked up in each skeleton by itself, as an index found in one need not fit
        // the other.
        const Transform here = arms->skeleton->world_pose(arms->skeleton->find_bone(name)),
                        there = body.world_pose(body.find_bone(name));
        EXPECT_LT(glm::distance(here.origin, there.origin), 0.0005f) << name;
        EXPECT_GT(std::abs(glm::dot(quat_of(here.basis), quat_of(there.basis))), 0.99999f) << name;
    }
}

TEST(ArmCurves, PassTheKeysWithoutSwingingBeyond) {
    struct Key {
        double time, yaw;
    };
    const Key torso[] = {{-1.1, 0},    {-0.78, -0.08}, {-0.43, -0.36}, {-0.24, -0.39}, {-0.07, 0.16},
                         {0.06, 0.41}, {0.22, 0.31},   {0.42, 0.07},   {0.64, 0}};
    // At -0.155, midway between -0.39 and 0.16, a straight line would give -0.115; the eased curve
    // gives -0.1663. Just after the peak of 0.41 the value falls to 0.4005 without rising above
    // the key first. Times before the first key or after the last get the end values.
    for (const auto& [time, yaw] :
         {std::pair(-0.155, -0.1663), {0.0, 0.3354}, {0.1, 0.4005}, {0.06, 0.41}, {-2.0, 0.0}, {2.0, 0.0}}) {
        EXPECT_NEAR(key_table::steady(std::span<const Key>(torso), time, &Key::yaw), yaw, 0.0001) << time;
    }
    EXPECT_LT(glm::distance(FpArms::toss_path(-0.05), Vec3(-0.1463f, -0.3269f, -0.5825f)), 0.0001f);
    // Long after the toss is over the path rests at its last point instead of running on.
    EXPECT_LT(glm::distance(FpArms::toss_path(9), Vec3(-0.18f, -0.36f, -0.42f)), 0.0001f);
}
