/*
 * Checks that sanitize() turns any stored JSON into a valid Appearance, and that the revision
 * counter follows the look in use. The active look, skin and revision are global to the process,
 * so the second test compares with a value it reads itself.
 */
#include "scripts/profile/character_appearance.h"

#include <gtest/gtest.h>

#include "engine/io/json.h"

using engine::Json;

TEST(CharacterAppearance, Whatever_was_stored_becomes_a_sound_look) {
    for (const Json& value : {Json(), Json(5), Json::array({1}), Json("x")})
        EXPECT_EQ(character_appearance::sanitize(value), Appearance());
    // Colours are cut to whole numbers and held in range: 7 becomes 2, -3 becomes 0 and 3.9
    // becomes 3. "yes" is no boolean, so the jersey keeps its default.
    const Appearance look = character_appearance::sanitize(Json{
        {"enabled", true},
        {"base", "veteran_catcher"},
        {"mass", 0.8},
        {"skin_tone", 0.9},
        {"hair_color", 3},
        {"hair_style", 2},
        {"equipment",
         {{"trousers_color", 7}, {"jersey_color", -3}, {"trim_color", 3.9}, {"jersey", "yes"}, {"shoes", false}}}});
    Appearance expected;
    expected.enabled = true;
    expected.base = "veteran_catcher";
    expected.equipment = {.jersey = false, .shoes = false, .jersey_color = 0, .trousers_color = 2, .trim_color = 3};
    EXPECT_EQ(look, expected);
    EXPECT_EQ(character_appearance::sanitize(character_appearance::to_json(look)), look);
    for (const char* base : {"photo_174_90", "female", "thin", ""})
        EXPECT_EQ(character_appearance::sanitize(Json{{"base", base}}).base, "normal");
    EXPECT_FALSE(character_appearance::sanitize(Json{{"enabled", 1}}).enabled);
    // A number inside a string is not converted; the default 2 stands.
    EXPECT_EQ(character_appearance::sanitize(Json{{"equipment", {{"trim_color", "1"}}}}).equipment.trim_color, 2);
}

TEST(CharacterAppearance, The_revision_moves_only_with_the_look) {
    Appearance look;
    look.enabled = true;
    character_appearance::set_active(look, "");
    const int revision = character_appearance::revision();
    character_appearance::set_active(look, "");
    EXPECT_EQ(character_appearance::revision(), revision);
    character_appearance::set_active(look, "attendance_navy");
    EXPECT_EQ(character_appearance::revision(), revision + 1);
    // An unknown skin counts as none. Leaving the navy one is the second change, and the cap below
    // is the third.
    character_appearance::set_active(look, "other");
    EXPECT_EQ(character_appearance::active_skin(), "");
    look.equipment.cap = true;
    character_appearance::set_active(look, "");
    EXPECT_EQ(character_appearance::revision(), revision + 3);
}
