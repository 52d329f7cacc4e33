// From mode to mode, as build/dev/tests/tour changes does for long.
#include "support/mode_changes.h"

#include <gtest/gtest.h>

using namespace engine;

TEST(ModeChanges, NoModeLeavesAnythingToTheNext) {
    Visitor visitor;
    visitor.enter_lobby();
    ModeChanges changes(visitor);
    const auto expect_clean = [](const std::vector<std::string>& faults) {
        for (const std::string& fault : faults) ADD_FAILURE() << fault;
    };
    const auto go_round = [&](int stride) {                // each mode comes after another one than before
        for (size_t i = 0; i < changes.modes(); ++i) {
            expect_clean(changes.enter(i * size_t(stride) % changes.modes(), 60));
            if (i % 2 == 0) expect_clean(changes.go_home());
        }
        changes.enter(0, 60);                              // some keep their men until the next one comes
        changes.go_home();
        return changes.held().nodes;
    };
    go_round(1);
    const int64_t nodes = go_round(1);
    int stride = 5;
    while (changes.modes() % size_t(stride) == 0) stride += 2;
    EXPECT_EQ(go_round(stride), nodes);

    changes.see_another_park();
    const double megabytes = changes.held().in_use;
    go_round(1);
    changes.see_another_park();
    EXPECT_LT(changes.held().in_use, megabytes + 1);
}

TEST(ModeChanges, TheBackKeyPausesWhateverIsPlayedAndTheWaysOnAndOutCanBePressed) {
    Visitor visitor;
    visitor.enter_lobby();
    ModeChanges changes(visitor);
    const Stadium& stadium = *visitor.stadium;
    const auto stands = [&] { return stadium.practice() ? stadium.practice()->paused() : stadium.demo_match->frozen; };
    const auto back = [&] {
        visitor.tree.back_requested.emit();
        visitor.step(2);
    };
    const auto press_one = [&](std::initializer_list<const char*> texts) {
        return std::ranges::any_of(texts, [&](const char* text) { return visitor.press(text); });
    };
    for (size_t mode = 0; mode < changes.modes(); ++mode) {
        SCOPED_TRACE(changes.name(mode));
        changes.enter(mode, 60);
        if (changes.name(mode) == "free roam") continue;   // has its way out on the screen
        EXPECT_FALSE(stands());
        for (int i = 0; i < 2; ++i) {
            back();
            EXPECT_TRUE(stands()) << "a thumb that strokes it twice starts no play";
        }
        EXPECT_TRUE(press_one({"경기 계속", "계속 훈련", "계속하기"}));
        EXPECT_FALSE(stands());
        back();
        InputEvent escape = InputEvent::key_press(Key::escape);
        visitor.tree.send(escape);
        visitor.step(2);
        EXPECT_FALSE(stands()) << "a computer's key, pressed by somebody at the controls";
        back();
        EXPECT_TRUE(press_one({"로비로", "훈련장으로 나가기", "메인으로"}));
        EXPECT_NE(visitor.page(), "");
    }
    changes.go_home();
    back();
    EXPECT_TRUE(visitor.press("계속") && !stadium.demo_menu->asks());
}
