/*
 * Drives the loading screen by progress values and frames and reads its labels: progress does not
 * fall, and an error message is not overwritten.
 */
#include "scripts/runtime/loading_screen.h"

#include <gtest/gtest.h>

#include "engine/scene/tree.h"

using namespace engine;

TEST(LoadingScreen, TheGaugeNeverGoesBackAndTheErrorStays) {
    Tree tree;
    auto& screen = tree.root().make<LoadingScreen>("Loading");
    const auto text = [&](const char* name) { return screen.find_first<Label>(name)->text(); };
    screen.set_progress(0.3);
    EXPECT_EQ(text("Phase"), "그라운드와 선수를 준비하는 중");
    screen.set_progress(0.2);
    EXPECT_EQ(screen.progress, 0.3);
    tree.frame(0.1);
    // The figure follows the progress gradually: 0.1 s after a start towards 30% it has come to
    // 7%.
    EXPECT_EQ(text("Percentage"), "7%");
    for (int i = 0; i < 20; ++i) tree.frame(1);
    EXPECT_EQ(text("Tip"), "체력이 낮을수록 표적이 흔들립니다. 마지막 탭까지 집중하세요.");
    screen.show_error();
    screen.set_progress(0.95);
    tree.frame(1);
    EXPECT_EQ(text("Phase"), "불러오지 못했습니다");
    EXPECT_EQ(text("Tip"), "게임을 닫은 뒤 다시 실행해 주세요.");
    EXPECT_EQ(text("Percentage"), "95%");
}
