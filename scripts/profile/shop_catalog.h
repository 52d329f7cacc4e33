// Everything that can be had in the shop, and what of it the player wears right now. The profile buys and equips
// against the table and publishes what is worn; the code that dresses models only reads.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct ShopItem {
    std::string_view id;
    std::string_view name;      // as shown
    std::string_view category;  // equipment, pitch or character
    std::string_view slot;      // bat, glove, pitch_card, character or a gear slot
    std::string_view value;     // what it is to whoever wears or uses it; the character id; empty for a pitch card
    int64_t price;              // diamonds
    std::string_view detail;    // as shown
    std::string_view group = "bat_glove";  // the shop's filter for equipment
    std::string_view color = "";           // tint of worn gear
    std::string_view rarity = "";          // normal, rare, epic; of collection bats and gloves
    int pitch_kind = -1;                   // of a pitch card
};

using GearLoadout = std::map<std::string, std::string, std::less<>>;  // gear slot -> item id

struct GearOptions {
    std::string sliding_hand = "L";  // "L" or "R": the hand that wears the sliding mitt
    bool operator==(const GearOptions&) const = default;
};

namespace shop_catalog {

std::span<const ShopItem> items();          // a card for each kind of pitch among them
const ShopItem* find(std::string_view id);  // nullptr for any other text

// What every profile owns.
inline constexpr std::array<std::string_view, 7> STARTER = {
    "bat_natural", "glove_default", "char_normal", "char_pitcher", "char_catcher", "sleeve_black", "necklace_steel"};
struct GearSlot {
    std::string_view id;
    std::string_view name;  // as shown
};
inline constexpr std::array<GearSlot, 10> GEAR_SLOTS = {{{"catcher_set", "포수 장비"},
                                                         {"batting_gloves", "타격장갑"},
                                                         {"sliding_mitt", "슬라이딩 미트"},
                                                         {"elbow_guard", "팔꿈치 가드"},
                                                         {"leg_guard", "정강이·발등 가드"},
                                                         {"eyewear", "선글라스"},
                                                         {"wristwear", "손목 밴드"},
                                                         {"cleats", "스파이크"},
                                                         {"arm_sleeve", "팔토시"},
                                                         {"necklace", "목걸이"}}};
const GearSlot* gear_slot(std::string_view id);  // nullptr for any other text

// Every item is priced in diamonds.
inline constexpr std::string_view CURRENCY_NAME = "다이아";

// --- what is worn, for the whole process
GearLoadout default_gear();
const GearLoadout& active_gear();
const GearOptions& active_gear_options();
// True when that changed anything.
bool activate_gear(const GearLoadout& loadout, const GearOptions& options);
inline std::string active_bat = "Natural";    // the value of the bat's row; written by the profile
inline std::string active_glove = "default";  // the value of the glove's row; written by the profile

}  // namespace shop_catalog
