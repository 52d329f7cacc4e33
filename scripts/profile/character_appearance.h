// How the player's own man looks: whether the personal look is on, which model it starts from, what he wears. The
// profile keeps the record and makes it the active one; the code that dresses models reads the active one and dresses
// again when the revision moved. Loads and draws nothing.
//
// Body, face, skin and hair are fixed: a cleaned record always holds them neutral.
#pragma once

#include <array>
#include <string>
#include <string_view>

#include "engine/io/json_fwd.h"
#include "scripts/profile/balance_rules.h"
#include "scripts/profile/wardrobe_options.h"

namespace character_appearance {

inline constexpr int VERSION = 1;

inline constexpr std::array<std::string_view, 18> PARAMS = {
    "height",      "mass",        "muscle",   "shoulders",   "waist",  "legs",
    "head_width",  "head_height", "jaw",      "chin",        "cheeks", "nose_width",
    "nose_length", "nose_height", "eye_size", "eye_spacing", "brow",   "mouth_width"};
using Measures = std::array<double, PARAMS.size()>;  // of body and face, -1 to 1 each; 0: neutral
enum Measure : size_t {                              // by place
    HEIGHT, MASS, MUSCLE, SHOULDERS, WAIST, LEGS, HEAD_WIDTH, HEAD_HEIGHT, JAW, CHIN, CHEEKS,
    NOSE_WIDTH, NOSE_LENGTH, NOSE_HEIGHT, EYE_SIZE, EYE_SPACING, BROW, MOUTH_WIDTH
};

struct Base {
    std::string_view id;
    std::string_view title;  // as shown
};
inline constexpr std::array<Base, 6> BASES = {{{"normal", "남자 선수 · SS"},
                                               {"pitcher", "투수 · P"},
                                               {"catcher", "포수 · C"},
                                               {"five_tool", "파이브툴 · CF"},
                                               {"power_slugger", "거포 · 1B"},
                                               {"veteran_catcher", "안방마님 · C"}}};
inline constexpr std::array<std::string_view, 5> PALETTE = {"#191916", "#473025", "#826044", "#c4ab79",
                                                            "#676a70"};  // hair

inline constexpr std::string_view NAVY_SKIN = "attendance_navy";  // the navy glove won by attendance

}  // namespace character_appearance

struct Appearance {
    bool enabled = false;
    std::string base = "normal";
    double skin_tone = 0.25;  // 0 to 1
    int hair_color = 0;       // index into PALETTE
    int hair_style = 0;       // 0: the model's own
    WardrobeOptions equipment;
    character_appearance::Measures params{};
    bool operator==(const Appearance&) const = default;
};

namespace character_appearance {

Appearance sanitize(const engine::Json& stored);  // of any value
Appearance sanitize(const Appearance& edited);
engine::Json to_json(const Appearance& appearance);

// --- for the whole process
const Appearance& active();
const std::string& active_skin();  // NAVY_SKIN or none
int revision();                    // raised whenever anything worn changes
void raise_revision();
void set_active(const Appearance& appearance, std::string_view skin = "");

Ratings stat_modifiers(const Appearance& appearance);

}  // namespace character_appearance
