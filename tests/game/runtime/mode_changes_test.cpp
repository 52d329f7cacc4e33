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
