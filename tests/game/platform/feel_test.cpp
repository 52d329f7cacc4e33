// Vibration, strikeout pulses and the kick of the view.
#include <limits>

#include <gtest/gtest.h>

#include "engine/os/device.h"
#include "scripts/platform/feel_settings.h"
#include "scripts/platform/haptics.h"
#include "scripts/platform/impact_feel.h"
#include "scripts/platform/settings_store.h"
#include "support/temporary_folder.h"

namespace {

// Poses as an Android phone whose motor only notes the length of each pulse, so tests can compare
// pulses in milliseconds.
class Feel : public testing::Test {
protected:
    Feel() {
        engine::device().build = engine::Device::Build::android;
        engine::device().vibrate = [this](const engine::Device::Pulse& pulse) {
            pulses.push_back(pulse.milliseconds);
            return true;
        };
        haptics::set_enabled(true);
        // The state of haptics is shared by all tests of the process, so strikeouts remembered
        // from an earlier one are forgotten here.
        haptics::begin_session();
    }
    // The vibrate function holds a pointer to this fixture and must not stay in the shared device
    // after it is gone.
    ~Feel() override { engine::device() = {}; }

    // Steps of a match; returns when pulses came, in steps.
    static std::vector<int> advance(int steps) {
        std::vector<int> at;
        // Counts from 1, so a result of 18 means the pulse came during the eighteenth step, at
        // 18/60 = 0.3 seconds.
        for (int i = 1; i <= steps; ++i) {
            if (haptics::advance(1.0 / 60)) at.push_back(i);
        }
        return at;
    }
    std::vector<int> pulses;
};

}  // namespace

TEST_F(Feel, Strikeout_pulses_three_times_and_once_a_match) {
    EXPECT_FALSE(haptics::strikeout(""));
    EXPECT_TRUE(haptics::strikeout("m:pitch:7:batter:2"));
    EXPECT_FALSE(haptics::strikeout("m:pitch:7:batter:2"));
    // Zero, negative or endless time must neither set off a waiting pulse nor use up its delay, or
    // the steps counted below would shift.
    for (const double nothing : {0.0, -1.0, std::numeric_limits<double>::infinity()}) {
        EXPECT_FALSE(haptics::advance(nothing));
    }
    // The first pulse came from strikeout() itself; the other two follow after 0.3 and 0.6
    // seconds, which makes three of 24 ms.
    EXPECT_EQ(advance(120), (std::vector<int>{18, 36}));
    EXPECT_EQ(pulses, (std::vector<int>{24, 24, 24}));
    haptics::begin_session();
    EXPECT_TRUE(haptics::strikeout("m:pitch:7:batter:2"));
}

TEST_F(Feel, Switched_off_nothing_moves_and_nothing_is_made_up_for) {
    haptics::strikeout("first");
    // Drops the two pulses of "first" that were still waiting; switching on again does not bring
    // them back.
    haptics::set_enabled(false);
    EXPECT_FALSE(haptics::strikeout("second"));
    haptics::set_enabled(true);
    EXPECT_EQ(advance(120).size(), 0u);
    // Though it was refused while switched off, "second" counts as used and does not pulse late.
    EXPECT_FALSE(haptics::strikeout("second"));
    EXPECT_EQ(pulses.size(), 1u);
}

TEST_F(Feel, Only_phones_vibrate) {
    using Build = engine::Device::Build;
    for (const Build build : {Build::desktop, Build::windows, Build::web}) {
        engine::device().build = build;
        EXPECT_FALSE(haptics::pulse(20));
    }
    engine::device().build = Build::mobile;
    EXPECT_TRUE(haptics::pulse(20));
}

TEST_F(Feel, Switch_is_read_from_the_settings) {
    const TemporaryFolder folder;
    settings_store::update([](engine::SettingsFile& file) { file.set("controls", "vibration", false); });
    haptics::refresh_settings();
    EXPECT_FALSE(haptics::vibration_allowed());
    // A file that does not exist leaves vibration allowed, which also replaces the false read
    // before.
    haptics::refresh_settings(folder.path / "none.cfg");
    EXPECT_TRUE(haptics::vibration_allowed());
}

TEST_F(Feel, Kicks_are_as_strong_as_the_ball) {
    ImpactFeel feel;
    feel.catch_kick(40);
    EXPECT_LT(feel.velocity.y, 0);
    // Even a weak ball gives a pulse that can be felt: 19 ms here against 34 ms for the strong
    // one.
    feel.catch_kick(3, 1.9);
    feel.throw_kick(0.1);
    EXPECT_EQ(pulses, (std::vector<int>{34, 19, 10}));

    // A fresh object, since kicks add to a velocity that is already there. Caught at 1.9 the view
    // is pushed the other way than with the default.
    ImpactFeel high;
    high.catch_kick(30, 1.9);
    EXPECT_GT(high.velocity.y, 0);
}

TEST_F(Feel, View_swings_out_and_comes_to_rest) {
    engine::Camera camera;
    ImpactFeel feel;
    feel.setup([&] {
        StadiumState now;
        now.fielder_camera = &camera;
        return now;
    });
    feel.catch_kick(30);
    float furthest = 0;
    int steps = 0, furthest_at = 0;
    // Comparing with exactly zero works because the motion is ended outright once it is small
    // enough. The limit of 600 steps, ten seconds, keeps a swing that never ends from hanging the
    // test.
    while (feel.velocity != engine::Vec2(0.0f) && steps < 600) {
        feel.frame_step(1.0 / 60);
        ++steps;
        if (const float length = glm::length(camera.offset); length > furthest) {
            furthest = length;
            furthest_at = steps;
        }
    }
    // The peak comes at step 4, about 0.07 seconds after the catch, and rest after about 26 steps.
    EXPECT_NEAR(furthest, 0.021, 0.002);
    EXPECT_EQ(furthest_at, 4);
    EXPECT_NEAR(steps / 60.0, 0.43, 0.05);
    EXPECT_EQ(camera.offset, engine::Vec2(0.0f));

    // Fifty kicks at once and a single step of ten seconds are the worst case for the spring: the
    // offset must stay within LIMIT, apart from float rounding.
    for (int i = 0; i < 50; ++i) feel.catch_kick(40);
    feel.frame_step(10);  // a stalled frame
    EXPECT_LE(glm::length(camera.offset), ImpactFeel::LIMIT + 1e-6f);
}

TEST_F(Feel, Tilted_camera_is_levelled_without_turning) {
    engine::Camera camera;
    camera.set_rotation({-0.3f, 1.2f, 0.2f});
    ImpactFeel feel;
    // Asked for before there is a camera. The request must stay pending, or the view would remain
    // tilted once the camera appears.
    feel.settling_roll = true;
    feel.frame_step(0.1);  // nobody there yet
    EXPECT_TRUE(feel.settling_roll);
    feel.setup([&] {
        StadiumState now;
        now.fielder_camera = &camera;
        return now;
    });
    for (int i = 0; i < 120; ++i) feel.frame_step(1.0 / 60);
    EXPECT_FALSE(feel.settling_roll);
    // Only the third angle, the roll of 0.2, goes to zero; the direction of the look stays as it
    // was.
    EXPECT_LT(glm::distance(camera.rotation(), engine::Vec3(-0.3f, 1.2f, 0)), 1e-4f);
}

TEST_F(Feel, Settings_keep_what_others_have_written_and_hold_at_once) {
    const TemporaryFolder folder;
    EXPECT_TRUE(FeelSettings::load().auto_skip);
    settings_store::update([](engine::SettingsFile& file) {
        // Above the range on purpose: load() limits it to 1.
        file.set("audio", "volume", 1.7);
        file.set("controls", "auto_skip", false);
        file.set("graphics", "target_fps", 30);
    });
    FeelSettings feel = FeelSettings::load();
    EXPECT_EQ(feel.volume, 1);
    // Only these two are changed. auto_skip is false further down because it was loaded as false
    // and written back.
    feel.vibration = feel.music = false;
    EXPECT_EQ(feel.save(), engine::Error::ok);
    // No refresh_settings() in between: save() itself puts the switch into effect.
    EXPECT_FALSE(haptics::vibration_allowed());
    const FeelSettings again = FeelSettings::load();
    EXPECT_FALSE(again.vibration || again.music || again.auto_skip);
    EXPECT_TRUE(again.crowd && again.runner_bob);
    // save() must change its own entries and leave the rest of the file as it was.
    EXPECT_EQ(settings_store::read().whole("graphics", "target_fps", 60), 30);
}
