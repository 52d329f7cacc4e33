/*
 * Splits a command line at its first "--" and checks that each half answers through its own calls.
 */
#include "engine/os/device.h"

#include <gtest/gtest.h>

using namespace engine;

TEST(CommandLine, TheEnginesSwitchesStandBeforeTheMarkAndTheGamesBehindIt) {
    const char* const texts[] = {"game", "--headless", "--size=64x32", "--", "--stadium=dome", "--smoke", "--"};
    const CommandLine line = CommandLine::parse(7, texts);
    EXPECT_TRUE(line.engine_has("--headless"));
    EXPECT_EQ(line.engine_value("--size"), "64x32");
    EXPECT_FALSE(line.has("--headless"));
    EXPECT_TRUE(line.has("--smoke"));
    EXPECT_EQ(line.value("--stadium", "classic"), "dome");
    // The beginning of a name is no match, so the default comes back.
    EXPECT_EQ(line.value("--stad", "classic"), "classic");
}
