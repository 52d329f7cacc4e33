/*
 * Poses a pitching rig at chosen instants of a delivery and measures where bones, ball and glove
 * pocket end up. A test sets the form or style on the rig, calls delivery with a time, and reads
 * the skeleton afterwards, since delivery overwrites the pose there. The later tests bend the
 * windup with a PitchForm and check that the release instant stays fixed and that the release
 * point moves only for changes to arm or trunk.
 */
#include "game/characters/player_body.h"
#include "scripts/characters/pitch_pose.h"

using namespace engine;

namespace {

struct Pitcher : PlayerBody {
    // The base is constructed before the members, so the skeleton is already loaded when the rig
    // takes its reference and hand frames from it.
    Pitcher() : rig(*skeleton, hand_frames(*skeleton)) {}
    Vec3 released(const std::optional<PitchForm>& form) {
        // The form stays on the rig after the call, so a later pose keeps it until another one is
        // set.
        rig.custom_form = form;
        rig.delivery(PitchPose::RELEASE);
        return rig.ball_point();
    }
    PitchPose rig;
};

}  // namespace

TEST(Delivery, StandsWhereItShouldAtTheInstantsThatOthersReckonWith) {
    Pitcher pitcher;
    PitchPose& rig = pitcher.rig;
    const struct {
        double time;
        int bone;
        Vec3 place;
        float within;
    } cases[] = {
        {4.74, rig.bones.pelvis, {-0.102f, 0.930f, 0.070f}, 0.002f},  // as high as the legs let it be
        {4.78, rig.bones.pocket, {-0.02f, 1.47f, 0.68f}, 0.01f},  // waits for the returned ball
        {1.27, rig.bones.leg.left.end, PitchPose::STRIDE_FOOT, 0.04f},
        {2.4, rig.bones.leg.left.end, PitchPose::STRIDE_FOOT, 0.02f},
        {5.9, rig.bones.leg.right.end, {-0.15f, 0.075f, 0}, 0.01f},
    };
    for (const auto& [time, bone, place, within] : cases) {
        // The comparison is exact because time is a copy of the same literal. Only the 4.78 row is
        // posed with the ball on its way back.
        rig.delivery(time, time == 4.78);
        EXPECT_LT(glm::distance(rig.origin(bone), place), within) << time;
    }
}

TEST(Delivery, KeepsTheBallInTheGloveUntilTheHandsPartAndTakesItOutAgain) {
    Pitcher pitcher;
    PitchPose& rig = pitcher.rig;
    for (const int style : {0, 1}) {
        rig.delivery_style = style;
        const auto apart = [&](double time, bool returned) {
            rig.delivery(time, returned);
            return glm::distance(rig.ball_point(), rig.pocket_world());
        };
        // Before the hands part, ball and pocket nearly coincide. Style 1 is allowed 12 cm here
        // where style 0 gets 5.
        for (const double time : {0.0, 0.3, 0.6})
            EXPECT_LT(apart(time, false), style == 0 ? 0.05f : 0.12f) << style << " " << time;
        EXPECT_GT(apart(1.27, false), 0.6f);
        EXPECT_LT(apart(PitchPose::TRANSFER_PICKUP, true), 0.03f);
        EXPECT_GT(apart(5.5, true), 0.08f);
        EXPECT_LT(apart(5.9, true), 0.05f);
    }
}

TEST(Delivery, IsTheSamePoseWhateverWasPosedBefore) {
    Pitcher pitcher;
    PitchPose& rig = pitcher.rig;
    rig.custom_form = PitchFormProfile::PRESETS[0].form;
    rig.delivery(1.1);
    // A copy is needed, because the two deliveries that follow overwrite the poses in the
    // skeleton.
    const std::vector<BonePose> first = pitcher.skeleton->poses();
    rig.delivery(5.0, true);
    rig.delivery(1.1);
    for (size_t i = 0; i < first.size(); ++i) {
        EXPECT_LT(glm::distance(pitcher.skeleton->poses()[i].position, first[i].position), 1e-5f);
        // A quaternion and its negative are the same rotation, hence the absolute value. A dot of
        // 0.99999 still admits about half a degree.
        EXPECT_GT(std::abs(glm::dot(pitcher.skeleton->poses()[i].rotation, first[i].rotation)), 0.99999f);
    }
}

TEST(PitchForm, WarpsTheWindupButNeverTheRelease) {
    Pitcher pitcher;
    const auto form = [](auto change) {
        PitchForm changed;
        change(changed);
        return changed;
    };
    const struct {
        PitchForm form;
        double time, expected;
    } cases[] = {
        {{}, 1.3, 1.2918},
        {form([](PitchForm& f) { f.windup = 1; }), 0.01, 0.4272},
        {form([](PitchForm& f) { f.hold_time = 1; }), 1.2, 0.9426},
        {form([](PitchForm& f) { f.tempo = 2; }), 1.2, 0.9426},
        {form([](PitchForm& f) { f.tempo = 0; }), 0.76, 0.893},
    };
    for (const auto& [changed, time, expected] : cases) {
        pitcher.rig.custom_form = changed;
        EXPECT_NEAR(pitcher.rig.form_time(time), expected, 1e-4);
        // The warped time may stand still but must not run backwards, or the pitcher would undo
        // part of his windup. Starting from 0 lets a form skip ahead at once: with windup 1, time
        // 0.01 already reads 0.4272, while 0 itself stays 0.
        double before = 0;
        for (double t = 0.01; t < 1.6; t += 0.01) {
            EXPECT_GE(pitcher.rig.form_time(t), before);
            before = pitcher.rig.form_time(t);
        }
        for (const double fixed : {0.0, PitchPose::RELEASE, 3.0}) EXPECT_EQ(pitcher.rig.form_time(fixed), fixed);
    }
}

TEST(PitchForm, OnlyArmAndTrunkMoveTheReleasePoint) {
    Pitcher pitcher;
    const Vec3 common = pitcher.released({});
    const struct {
        const char* change;
        void (*make)(PitchForm&);
        bool moves;
    } cases[] = {
        {"neutral", [](PitchForm&) {}, false},
        {"legs and pace",
         [](PitchForm& f) { f.kick = 1, f.leg_lift = 1.4, f.stride = 1, f.landing = 1, f.twist = 1, f.tempo = 0; },
         false},
        {"side-arm", [](PitchForm& f) { f.arm_slot = 2; }, true},
        {"higher", [](PitchForm& f) { f.release_height = 1; }, true},
        {"further ahead", [](PitchForm& f) { f.release_front = 1; }, true},
    };
    for (const auto& [change, make, moves] : cases) {
        PitchForm form;
        make(form);
        pitcher.rig.delivery_style = 0;
        // One centimetre separates moved from unmoved, so small differences in the pose do not
        // count as a new release point.
        EXPECT_EQ(glm::distance(pitcher.released(form), common) > 0.01f, moves) << change;
    }
    PitchForm side_arm;
    side_arm.arm_slot = 2;
    EXPECT_LT(pitcher.released(side_arm).y, common.y - 0.1f);
    pitcher.rig.delivery_style = 1;  // the underhand motion is low enough by itself
    const Vec3 underhand = pitcher.released({});
    EXPECT_LT(underhand.y, 1.0f);
    // With style 1 the arm slot has no say: the same change that lowers the overhand release by
    // more than 10 cm shifts this one by less than a millimetre.
    EXPECT_LT(glm::distance(pitcher.released(side_arm), underhand), 0.001f);
}
