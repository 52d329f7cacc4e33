/*
 * Shows MissedBall a ball going past the glove, with the catch held or not, and compares the
 * advice it then gives with the text expected for that miss.
 */
#include "scripts/fielding/missed_ball.h"

#include <gtest/gtest.h>

using namespace engine;

// Each tells him what would have caught it.
TEST(MissedBall, TellsWhatWasLacking) {
    struct Case {
        Vec3 nearest;  // m from the glove
        bool held;
        const char* told;
    };
    for (const auto& [nearest, held, told] : {Case{{0, -1.1f, 0}, false, "포구 버튼을 누른 채 받아 보세요"},
                                              Case{{1.2f, -0.5f, 0}, true, "공 쪽으로 한 발 더 이동하세요"},
                                              Case{{0.1f, -1.1f, 0.1f}, true, "공을 끝까지 내려다보세요"},
                                              Case{{0.1f, 0.5f, 0}, true, "글러브 높이를 맞춰 보세요"},
                                              Case{{0.3f, 0, 0}, true, "공을 글러브 가운데로 받아 보세요"}}) {
        MissedBall missed;
        // The ball passes along z and is nearest at 0: for {1.2, -0.5, 0} that is 1.3 m away. The
        // last sample has it leaving again.
        for (const float ahead : {-9.0f, -3.0f, 0.0f, 3.0f}) missed.watch(nearest + Vec3(0, 0, ahead), held);
        EXPECT_STREQ(missed.reason(), told);
    }
}
