/*
 * Checks a pitching form on its way from stored data to play: values are sanitized, turned into
 * effect factors with a text for the player, and kept in numbered slots of pitch_forms.cfg. A
 * successful save also makes its slot the active one. The file tests cover a blocked write, a file
 * that disappears and one that is cut short.
 */
#include "scripts/profile/pitch_form_profile.h"

#include <cmath>

#include <gtest/gtest.h>

#include "engine/io/json.h"
#include "support/saved_file.h"

using engine::Error;
using engine::Json;

TEST(PitchForm, Effects_of_the_presets) {
    struct Case { PitchForm form; double speed, control, deception, steal; const char* text; };
    // The default form is not the neutral one; with both of these at 1 all four factors come to
    // 1.0.
    PitchForm plain;
    plain.arm_slot = 1;
    plain.windup = 1;
    const auto& preset = PitchFormProfile::PRESETS;
    // Control and steal are better when lower, so their sign is turned in the text: control 0.96
    // reads +4% and steal 1.1 reads -10%. Percentages are rounded, 1.375 giving -38%, and a factor
    // of 1.0 is left out.
    for (const Case& c : {Case{{}, 1.01, 0.96, 1.0, 1.1, "구속 +1%   제구 +4%   도루 저지 -10%"},
                          {plain, 1.0, 1.0, 1.0, 1.0, "특별한 장단점 없음"},
                          {preset[0].form, 1.04, 1.0786, 1.08, 1.375, "구속 +4%   제구 -8%   타이밍 뺏기 +8%   도루 저지 -38%"},
                          {preset[1].form, 0.9531, 1.0807, 1.1334, 0.6, "구속 -5%   제구 -8%   타이밍 뺏기 +13%   도루 저지 +40%"},
                          {preset[2].form, 1.0075, 1.0804, 1.2487, 1.0, "구속 +1%   제구 -8%   타이밍 뺏기 +25%"},
                          {preset[3].form, 0.985, 1.0391, 1.1318, 1.0, "구속 -2%   제구 -4%   타이밍 뺏기 +13%"},
                          {preset[4].form, 1.04, 1.0272, 1.0, 1.21, "구속 +4%   제구 -3%   도루 저지 -21%"}}) {
        const PitchFormEffects effects = PitchFormProfile::effects(c.form);
        EXPECT_NEAR(effects.speed, c.speed, 1e-4) << c.text;
        EXPECT_NEAR(effects.control, c.control, 1e-4) << c.text;
        EXPECT_NEAR(effects.deception, c.deception, 1e-4) << c.text;
        EXPECT_NEAR(effects.steal, c.steal, 1e-4) << c.text;
        EXPECT_EQ(PitchFormProfile::effect_text(c.form), c.text);
    }
}

TEST(PitchForm, Whatever_was_stored_becomes_a_form_that_can_be_thrown) {
    for (const Json& value : {Json(), Json("x"), Json::array()})
        EXPECT_EQ(PitchFormProfile::sanitize(value), PitchForm());
    EXPECT_EQ(PitchFormProfile::sanitize(Json{{"style", 1}}).arm_slot, 3);
    // Where the two disagree the arm slot wins: slot 2 brings style 0 in spite of the stored 1.
    EXPECT_EQ(PitchFormProfile::sanitize(Json{{"arm_slot", 2}, {"style", 1}}).style, 0);
    // Numbers out of range are pulled in, as leg_lift from 2.0 to 1.45 and arm_angle from -30 to
    // -12. 1e300 has to be limited before it becomes an integer, since that conversion is
    // undefined. The text "3" is not taken as a number and gives 0.
    const PitchForm wild = PitchFormProfile::sanitize(Json{
        {"arm_slot", 1e300}, {"leg_lift", 2.0}, {"arm_angle", -30}, {"stride", 1.7}, {"kick", "3"}, {"tempo", -1}});
    EXPECT_EQ(wild.arm_slot, 3);
    EXPECT_EQ(wild.style, 1);
    EXPECT_EQ(wild.leg_lift, 1.45);
    EXPECT_EQ(wild.arm_angle, -12.0);
    EXPECT_EQ(wild.stride, 1.0);
    EXPECT_EQ(wild.kick, 0);
    EXPECT_EQ(wild.tempo, 0);
    PitchForm edited;
    // NaN compares false with any bound, so a plain clamp would let it through.
    edited.finish = std::nan("");
    EXPECT_EQ(PitchFormProfile::sanitize(edited).finish, 0.5);
}

TEST(PitchForm, A_saved_slot_is_the_active_one) {
    const TemporaryFolder folder;
    PitchFormProfile forms;
    EXPECT_EQ(forms.active_form(), PitchForm());
    // Asking for a form must not create the file.
    EXPECT_FALSE(engine::files::exists(engine::files::user_path("pitch_forms.cfg")));
    ASSERT_EQ(forms.save_form(2, PitchFormProfile::PRESETS[1].form), Error::ok);
    ASSERT_EQ(forms.save_form(1, PitchFormProfile::PRESETS[2].form), Error::ok);
    EXPECT_EQ(forms.save_form(3, {}), Error::invalid_parameter);
    {
        const BlockedSave blocked(engine::files::user_path("pitch_forms.cfg"));
        // A save that fails must not move the active slot, which stays at 1 from the last good
        // save.
        EXPECT_NE(forms.save_form(0, PitchFormProfile::PRESETS[0].form), Error::ok);
    }
    EXPECT_EQ(forms.active_slot, 1);
    const auto path = engine::files::user_path("pitch_forms.cfg");
    const PitchFormProfile again(path);
    EXPECT_EQ(again.slots, forms.slots);
    EXPECT_EQ(again.active_slot, 1);
    EXPECT_EQ(again.slots[2], PitchFormProfile::PRESETS[1].form);
    std::filesystem::remove(path);
    // Without a path and with the file gone, the slots have to come from memory.
    EXPECT_EQ(PitchFormProfile().slots, forms.slots) << "play asks for them, and waits for no disk";
}

TEST(PitchForm, A_damaged_file_is_set_aside_and_not_written_over) {
    const TemporaryFolder folder;
    const auto path = engine::files::user_path("pitch_forms.cfg");
    engine::files::write_whole(path, "[forms]\nslot_0={\"arm_sl");
    PitchFormProfile forms;
    EXPECT_EQ(forms.active_form(), PitchForm());
    // This save must first move the unreadable text to the .damaged name, or the new file would
    // replace it.
    ASSERT_EQ(forms.save_form(0, PitchFormProfile::PRESETS[0].form), Error::ok);
    EXPECT_EQ(saved_text(path.string() + ".damaged"), "[forms]\nslot_0={\"arm_sl");
    EXPECT_EQ(PitchFormProfile().active_form(), PitchFormProfile::PRESETS[0].form);
}
