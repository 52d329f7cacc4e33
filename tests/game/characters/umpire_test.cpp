// An official by himself: which words are which call, when one counts as new, and what his body does for it.
#include "scripts/characters/umpire.h"

#include <gtest/gtest.h>

#include "engine/io/files.h"
#include "engine/visual/model.h"

using namespace engine;

namespace {

constexpr double DT = 1 / 60.0;

struct Official {
    explicit Official(bool behind_plate = true) {
        files::set_resource_root(SOURCE_DIR);
        const auto arms = models::instance("assets/player/fp_arms.glb");
        umpire.setup(hand_frames(*arms->find_first<Skeleton>()), behind_plate);
        umpire.set_observing(true);
        run(2);
    }
    void run(double seconds) {
        for (double t = 0; t < seconds - DT / 2; t += DT) umpire.advance(DT);
    }
    Vec3 hand(Side side) const { return umpire.rig->origin(umpire.rig->bones.arm[side].end); }
    Umpire umpire;
};

}  // namespace

TEST(Umpire, KnowsACallByItsWords) {
    using enum UmpireCall;
    const std::pair<const char*, UmpireCall> cases[] = {
        {"볼", ball}, {"볼넷", walk}, {"플레이 볼", play}, {"볼 데드! 볼", dead_ball}, {"볼 데드! 볼넷", dead_walk},
        {"볼 데드! 스트라이크", dead_strike}, {"헛스윙", strike}, {"루킹 스트라이크", strike}, {"아웃!", out}, {"스트라이크 아웃", out},
        {"세이프", safe}, {"파울", foul}, {"안타", none}, {"", none},
    };
    for (const auto& [label, call] : cases) EXPECT_EQ(Umpire::call_of(label), call) << label;
}

TEST(Umpire, ShowsAVerdictOnce) {
    Official official;
    Umpire& umpire = official.umpire;
    EXPECT_TRUE(umpire.judge("스트라이크", 7));
    official.run(0.7);
    EXPECT_FALSE(umpire.judge("스트라이크", 7));
    EXPECT_FALSE(umpire.judge("안타", 8));
    EXPECT_NEAR(umpire.call_age, 0.7, 1e-6);
    EXPECT_TRUE(umpire.judge("스트라이크", 8));  // the third one: out

    umpire.reset_call();
    EXPECT_TRUE(umpire.judge("스트라이크"));
    official.run(1);
    EXPECT_FALSE(umpire.judge("스트라이크"));
    EXPECT_TRUE(umpire.judge("볼"));
    official.run(2.5);
    EXPECT_TRUE(umpire.judge("볼"));
}

TEST(Umpire, StandsUpAndShowsWhatHeCalls) {
    const Official waiting;
    const Sided<Vec3> resting{waiting.hand(Side::L), waiting.hand(Side::R)};
    const struct {
        const char* label;
        double after;  // s
        bool (*shown)(const Vec3& left, const Vec3& right);
    } cases[] = {
        {"스트라이크", 1, [](const Vec3& l, const Vec3& r) { return r.y > 1.5f && l.y < 1; }},
        {"아웃", 1, [](const Vec3& l, const Vec3& r) { return r.y > 1.7f && l.y < 1; }},
        {"세이프", 1, [](const Vec3& l, const Vec3& r) { return l.x > 0.7f && r.x < -0.7f && r.y > 1.2f; }},
        {"파울", 0.6, [](const Vec3& l, const Vec3& r) { return l.y > 1.6f && r.y > 1.6f; }},
        {"볼 데드! 볼넷", 0.6, [](const Vec3& l, const Vec3& r) { return l.y > 1.6f && r.y > 1.6f; }},
        {"볼 데드! 볼넷", 1.5, [](const Vec3& l, const Vec3& r) { return l.y < 1 && r.x < -0.5f && r.z > 0.35f; }},
        {"플레이 볼", 0.8, [](const Vec3& l, const Vec3& r) { return l.y < 1 && r.z > 0.5f && r.y > 1.3f; }},
        {"볼", 1, [](const Vec3& l, const Vec3& r) { return l.y < 1 && r.y < 1; }},
    };
    for (const auto& [label, after, shown] : cases) {
        Official official;
        const float low = official.umpire.rig->origin(official.umpire.rig->bones.head).y;
        official.umpire.judge(label);
        official.run(after);
        EXPECT_TRUE(shown(official.hand(Side::L), official.hand(Side::R))) << label << after;
        EXPECT_GT(official.umpire.rig->origin(official.umpire.rig->bones.head).y, low + 0.12f) << label;
        official.umpire.set_observing(true);
        official.run(4);
        for (const Side side : BOTH_SIDES) EXPECT_LT(glm::distance(official.hand(side), resting[side]), 0.01f) << label;
    }
}

TEST(Umpire, KeepsHisFeetAndNeverThrowsAnElbow) {
    for (const char* label : {"스트라이크", "아웃", "세이프", "파울", "볼 데드! 스트라이크", "몸에 맞는 공", "볼넷", "플레이 볼"}) {
        Official official;
        official.umpire.judge(label);
        const PitchPose& rig = *official.umpire.rig;
        Sided<Vec3> elbows;
        for (double t = 0; t < 3.5; t += DT) {
            for (const Side side : BOTH_SIDES) elbows[side] = rig.origin(rig.bones.arm[side].lower);
            official.umpire.advance(DT);
            for (const Side side : BOTH_SIDES) {
                EXPECT_LT(glm::distance(rig.origin(rig.bones.arm[side].lower), elbows[side]), 0.07f) << label << t;
                EXPECT_LT(glm::distance(rig.origin(rig.bones.leg[side].end), Umpire::FEET[side]), 0.001f) << label << t;
            }
        }
    }
}
