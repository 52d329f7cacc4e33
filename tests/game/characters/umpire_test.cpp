// An official by himself: when a call counts as new, and what his body does for it.
#include "scripts/characters/umpire.h"

#include <gtest/gtest.h>

#include "engine/io/files.h"
#include "engine/visual/model.h"
#include "support/checkout.h"

using namespace engine;
using enum Verdict;

namespace {

constexpr double DT = 1 / 60.0;

// An umpire with nobody around him. His proportions come from the skeleton of the arms model, and
// the two seconds at the end let him settle into his waiting pose, so a test starts from rest and
// not from the middle of a movement.
struct Official {
    explicit Official(bool behind_plate = true) {
        files::set_resource_root(checkout::folder());
        const auto arms = models::instance("assets/player/fp_arms.glb");
        umpire.setup(hand_frames(*arms->find_first<Skeleton>()), behind_plate);
        umpire.set_observing(true);
        run(2);
    }
    void run(double seconds) {
        // The half step taken off the bound absorbs the rounding that piles up in t: 0.7 s gives
        // 42 steps, with no 43rd when the sum falls a hair short.
        for (double t = 0; t < seconds - DT / 2; t += DT) umpire.advance(DT);
    }
    Vec3 hand(Side side) const { return umpire.rig->origin(umpire.rig->bones.arm[side].end); }
    Umpire umpire;
};

}  // namespace

TEST(Umpire, ShowsAVerdictOnce) {
    Official official;
    Umpire& umpire = official.umpire;
    EXPECT_TRUE(umpire.judge(strike, 7));
    official.run(0.7);
    EXPECT_FALSE(umpire.judge(strike, 7));
    EXPECT_FALSE(umpire.judge(none, 8));
    // Neither the repeated call nor the empty one may restart the gesture, so its age still counts
    // from the first strike.
    EXPECT_NEAR(umpire.call_age, 0.7, 1e-6);
    EXPECT_TRUE(umpire.judge(strike, 8));  // the third one: out

    // Without a number, time decides what is new. The same strike after 1 s is a repeat, a
    // different verdict counts at once, and the same ball 2.5 s later is a fresh call.
    umpire.reset_call();
    EXPECT_TRUE(umpire.judge(strike));
    official.run(1);
    EXPECT_FALSE(umpire.judge(strike));
    EXPECT_TRUE(umpire.judge(ball));
    official.run(2.5);
    EXPECT_TRUE(umpire.judge(ball));
}

TEST(Umpire, StandsUpAndShowsWhatHeCalls) {
    const Official waiting;
    const Sided<Vec3> resting{waiting.hand(Side::L), waiting.hand(Side::R)};
    // Each row gives a call, the moment to look, and bounds in metres for both hands at that
    // moment. The walk on a dead ball has two rows because it is two gestures in turn: both hands
    // up at 0.6 s, then the left down and the right held out by 1.5 s.
    const struct {
        Verdict call;
        double after;  // s
        bool (*shown)(const Vec3& left, const Vec3& right);
    } cases[] = {
        {strike, 1, [](const Vec3& l, const Vec3& r) { return r.y > 1.5f && l.y < 1; }},
        {out, 1, [](const Vec3& l, const Vec3& r) { return r.y > 1.7f && l.y < 1; }},
        {safe, 1, [](const Vec3& l, const Vec3& r) { return l.x > 0.7f && r.x < -0.7f && r.y > 1.2f; }},
        {foul, 0.6, [](const Vec3& l, const Vec3& r) { return l.y > 1.6f && r.y > 1.6f; }},
        {dead_ball_walk, 0.6, [](const Vec3& l, const Vec3& r) { return l.y > 1.6f && r.y > 1.6f; }},
        {dead_ball_walk, 1.5, [](const Vec3& l, const Vec3& r) { return l.y < 1 && r.x < -0.5f && r.z > 0.35f; }},
        {play_ball, 0.8, [](const Vec3& l, const Vec3& r) { return l.y < 1 && r.z > 0.5f && r.y > 1.3f; }},
        {ball, 1, [](const Vec3& l, const Vec3& r) { return l.y < 1 && r.y < 1; }},
    };
    for (const auto& [call, after, shown] : cases) {
        Official official;
        // The head's height in the crouch; each call must lift it by more than 12 cm.
        const float low = official.umpire.rig->origin(official.umpire.rig->bones.head).y;
        official.umpire.judge(call);
        official.run(after);
        EXPECT_TRUE(shown(official.hand(Side::L), official.hand(Side::R))) << int(call) << after;
        EXPECT_GT(official.umpire.rig->origin(official.umpire.rig->bones.head).y, low + 0.12f) << int(call);
        // Observing again must bring both hands back within 1 cm of those of another umpire who
        // never called anything, so no gesture may leave a trace in the pose.
        official.umpire.set_observing(true);
        official.run(4);
        for (const Side side : BOTH_SIDES) {
            EXPECT_LT(glm::distance(official.hand(side), resting[side]), 0.01f) << int(call);
        }
    }
}

TEST(Umpire, KeepsHisFeetAndNeverThrowsAnElbow) {
    for (const Verdict call : {strike, out, safe, foul, dead_ball_strike, hit_by_pitch, walk, play_ball}) {
        Official official;
        official.umpire.judge(call);
        const PitchPose& rig = *official.umpire.rig;
        Sided<Vec3> elbows;
        // The elbows are read before the step and compared after it. At 60 steps a second, 7 cm a
        // step means about 4.2 m/s, so a jump between two poses shows up here, while the feet get
        // just 1 mm.
        for (double t = 0; t < 3.5; t += DT) {
            for (const Side side : BOTH_SIDES) elbows[side] = rig.origin(rig.bones.arm[side].lower);
            official.umpire.advance(DT);
            for (const Side side : BOTH_SIDES) {
                EXPECT_LT(glm::distance(rig.origin(rig.bones.arm[side].lower), elbows[side]), 0.07f) << int(call) << t;
                const Vec3 foot = rig.origin(rig.bones.leg[side].end);
                EXPECT_LT(glm::distance(foot, Umpire::FEET[side]), 0.001f) << int(call) << t;
            }
        }
    }
}
