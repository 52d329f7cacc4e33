/*
 * Checks that the player's preferences survive a restart, stay within bounds and lay out the
 * buttons. A restart is played by constructing a second ControlPreferences, which reads the
 * settings file anew. The constructor may also write: it brings a file without the current
 * revision up to date. Tests that store a file must therefore do so before they construct
 * anything.
 */
#include "scripts/platform/control_preferences.h"

#include <gtest/gtest.h>

#include "scripts/platform/settings_store.h"
#include "support/saved_file.h"

using engine::Error;
using engine::Json;
using engine::Rect;
using engine::Vec2;

// GoogleTest builds a new fixture for each test, so each one has a temporary folder of its own.
class Preferences : public testing::Test {
protected:
    static void store(const char* text) { engine::files::write_whole(settings_store::path(), text); }
    const TemporaryFolder folder;
};

TEST_F(Preferences, Without_a_file_only_the_revision_is_written) {
    EXPECT_EQ(ControlPreferences().values, PlayPreferences());
    const engine::SettingsFile file = settings_store::read();
    // Two keys, not one: bringing the file up to date also writes the slow motion switch. The
    // other defaults are left out.
    EXPECT_EQ(file.keys("play_preferences"), (std::vector<std::string>{"fielding_focus", "realtime_revision"}));
    EXPECT_EQ(file.whole("play_preferences", "realtime_revision", 0), 26);
}

TEST_F(Preferences, Slow_motion_starts_off_once_and_then_stays) {
    // There is no revision in this file, so the stored true is overruled once. After that the
    // revision is there and the player's own choice holds.
    store("[play_preferences]\nfielding_focus=true\n[other]\nkept=1.0\n");
    ControlPreferences preferences;
    EXPECT_FALSE(preferences.values.fielding_focus);
    EXPECT_FALSE(settings_store::read().boolean("play_preferences", "fielding_focus", true));
    EXPECT_EQ(preferences.change("fielding_focus", true), Error::ok);
    EXPECT_TRUE(ControlPreferences().values.fielding_focus);
    // Saving must keep foreign sections and their types; 1.0 must not come back as the integer 1.
    EXPECT_TRUE(settings_store::read().get("other", "kept").is_number_float());
}

TEST_F(Preferences, Stored_and_changed_values_stay_in_bounds) {
    // The current revision is given, so nothing here is changed by the update. Numbers out of
    // range are moved to the nearest bound, 5 to 2.0 and 0.1 to 0.6; an infinite number, a wrong
    // type or an unknown style gives the default. A 0 does pass for false.
    store(
        "[play_preferences]\nrealtime_revision=26\nsensitivity=5\nopacity=\"full\"\nmove_speed=0.1\nbutton_scale="
        "inf\nmatch_style=\"slow\"\n"
        "custom_layout=[1]\ncaster=0\nbat_left=\"yes\"\n");
    ControlPreferences preferences;
    PlayPreferences expected;
    expected.sensitivity = 2.0;
    expected.move_speed = 0.6;
    expected.caster = false;
    EXPECT_EQ(preferences.values, expected);

    struct Case { const char* key; Json value; Error error; };
    for (const Case& c :
         {Case{"opacity", 0.2, Error::ok},
          {"offset_x", -150, Error::ok},
          {"match_style", "standard", Error::ok},
          {"custom_layout", {{"swing", {{"x", 0.5}}}, {"main", {{"x", 7}, {"s", 0}}}, {"dive", 3}}, Error::ok},
          {"realtime_revision", 1, Error::invalid_parameter},
          {"opacity", "x", Error::invalid_parameter},
          {"match_style", "slow", Error::invalid_parameter}}) {
        EXPECT_EQ(preferences.change(c.key, c.value), c.error) << c.key << c.value;
    }
    // The 0.2 was accepted and raised to 0.4, and the refused "x" after it left that value alone.
    EXPECT_EQ(preferences.values.opacity, 0.4);
    EXPECT_EQ(preferences.values.offset_x, -100.0);
    const std::map<std::string, ButtonPlace, std::less<>> layout{{"main", {1.0, 0.5, 0.7}}, {"swing", {0.5, 0.8, 1.0}}};
    EXPECT_EQ(preferences.values.custom_layout, layout);
    EXPECT_EQ(ControlPreferences().values, preferences.values);
    preferences.reset_controls();
    // Resetting the controls clears places and opacity but keeps the style chosen above.
    EXPECT_EQ(preferences.values.match_style, "standard");
    EXPECT_EQ(preferences.values.opacity, 0.85);
    EXPECT_TRUE(preferences.values.custom_layout.empty());
}

TEST_F(Preferences, Every_one_is_there_at_the_next_start) {
    ControlPreferences preferences;
    // A new one does not compile before it is among them.
    auto& [sensitivity, button_scale, opacity, offset_x, offset_y, move_speed, adaptive_quality, waiting_zoom,
           ground_view, caster, caster_voice, auto_sprint, ball_highlight, caption_low, bat_left, catch_ring,
           throw_lock, fielding_focus, match_style, custom_layout] = preferences.values;
    double change = 0.01;
    // Each number moves by a different amount, 0.01 to 0.06, so two that were swapped in the file
    // would be noticed.
    for (double* number : {&sensitivity, &button_scale, &opacity, &offset_x, &offset_y, &move_speed}) {
        *number += change;
        change += 0.01;
    }
    match_style = "standard";
    custom_layout = {{"joystick", {0.2, 0.7, 1.3}}, {"swing", {0.9, 0.6, 0.8}}};
    bool* const switches[] = {&adaptive_quality, &waiting_zoom, &ground_view, &caster, &caster_voice, &auto_sprint,
                              &ball_highlight, &caption_low, &bat_left, &catch_ring, &throw_lock, &fielding_focus};
    for (size_t i = 0; i < std::size(switches); ++i) {  // one at a time, so that none passes for another
        *switches[i] = !*switches[i];
        ASSERT_EQ(preferences.save(), Error::ok);
        ASSERT_EQ(ControlPreferences().values, preferences.values) << "switch " << i;
    }
}

TEST_F(Preferences, An_unreadable_file_is_set_aside_and_saving_goes_on) {
    store("[play_pref");
    ControlPreferences preferences;
    EXPECT_EQ(preferences.values, PlayPreferences());
    EXPECT_EQ(preferences.change("opacity", 0.5), Error::ok);
    EXPECT_EQ(ControlPreferences().values.opacity, 0.5);
    // The damaged text is kept beside the new file, so saving doesn't destroy what the player had.
    EXPECT_EQ(saved_text(settings_store::path().string() + ".damaged"), "[play_pref");
}

TEST_F(Preferences, Buttons_grow_about_the_anchor_and_stay_on_the_screen) {
    ControlPreferences preferences;
    preferences.values.button_scale = 1.15;
    const Rect screen(0, 0, 1280, 720);
    std::array buttons = {Rect(600, 300, 80, 80), Rect(700, 300, 40, 40)};
    preferences.layout_group(buttons, Vec2(640, 340), 1.0, screen);
    EXPECT_NEAR(buttons[0].centre().x, 640, 1e-3);
    // The first button is centred on the anchor and stays; the second is 80 to its right and moves
    // out to 92, its width growing from 40 to 46.
    EXPECT_NEAR(buttons[1].centre().x, 640 + 80 * 1.15, 1e-3);
    EXPECT_NEAR(buttons[1].size.x, 46, 1e-3);

    preferences.values.button_scale = 1.0;
    preferences.values.offset_x = 60;
    buttons = {Rect(1100, 300, 80, 80), Rect(1180, 300, 40, 40)};
    preferences.layout_group(buttons, Vec2(1140, 340), 2.0, screen);
    // The group ends at 1220 and may go no further than 1248, so only 28 of the wanted shift is
    // left. Both buttons move by those 28, 1100 to 1128, and keep their spacing.
    EXPECT_NEAR(buttons[1].end().x, 1280 - 32, 1e-3);
    EXPECT_NEAR(buttons[0].position.x, 1128, 1e-3);
    // An empty group has no bounds to work from and must simply be accepted.
    preferences.layout_group({}, Vec2(0), 1.0, screen);
}
