// The clothing options of the three bases that wear the modular wardrobe. The player creator edits them, the wardrobe
// rig shows them. Part of the appearance record; builds nothing.
#pragma once

#include <array>
#include <string_view>

#include "engine/io/json_fwd.h"

struct WardrobeOptions {
    bool jersey = true;
    bool trousers = true;
    bool glove = true;
    bool cap = false;
    bool shoes = true;
    int jersey_color = 0;    // index into COLORS
    int trousers_color = 0;  // index into TROUSER_COLORS
    int trim_color = 2;      // index into COLORS
    bool operator==(const WardrobeOptions&) const = default;
};

namespace modular_equipment {

struct NamedColor {
    std::string_view hex;
    std::string_view name;  // as shown
};
inline constexpr std::array<NamedColor, 5> COLORS = {
    {{"#25445f", "네이비"}, {"#962f3d", "버건디"}, {"#e3e0d4", "아이보리"}, {"#20282d", "블랙"}, {"#31584b", "그린"}}};
inline constexpr std::array<NamedColor, 3> TROUSER_COLORS = {
    {{"#e3e0d4", "아이보리"}, {"#b9bcc2", "그레이"}, {"#242f40", "네이비"}}};

// The bases that wear the wardrobe. They are sold in the shop.
inline constexpr std::array<std::string_view, 3> KINDS = {"five_tool", "power_slugger", "veteran_catcher"};
bool is_kind(std::string_view character);

// Whatever was stored becomes sound options.
WardrobeOptions sanitize(const engine::Json& stored);
engine::Json to_json(const WardrobeOptions& options);

}  // namespace modular_equipment
