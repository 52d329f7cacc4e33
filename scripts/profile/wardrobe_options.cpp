/*
 * Turns the clothing options into JSON and back. Two tables tie each saved key to a member of
 * WardrobeOptions, and sanitize() and to_json() both walk them, so the two directions cannot
 * disagree about a key. Anything absent keeps its default.
 */
#include "scripts/profile/wardrobe_options.h"

#include <algorithm>

#include "engine/core/math.h"
#include "engine/io/json.h"

namespace modular_equipment {

namespace {

// An on/off option: its saved key and the member it fills.
struct Switch {
    const char* key;
    bool WardrobeOptions::*field;
};
constexpr Switch SWITCHES[] = {
    {"jersey", &WardrobeOptions::jersey}, {"trousers", &WardrobeOptions::trousers}, {"glove", &WardrobeOptions::glove},
    {"cap", &WardrobeOptions::cap},       {"shoes", &WardrobeOptions::shoes},
};

// A palette option; last is the highest index allowed, 4 for the five COLORS.
struct Choice {
    const char* key;
    int WardrobeOptions::*field;
    int64_t last;
};
// The index itself is saved, so reordering a palette recolours stored outfits.
constexpr Choice CHOICES[] = {
    {"jersey_color", &WardrobeOptions::jersey_color, int64_t(COLORS.size()) - 1},
    {"trousers_color", &WardrobeOptions::trousers_color, int64_t(TROUSER_COLORS.size()) - 1},
    {"trim_color", &WardrobeOptions::trim_color, int64_t(COLORS.size()) - 1},
};

}  // namespace

bool is_kind(std::string_view character) { return std::find(KINDS.begin(), KINDS.end(), character) != KINDS.end(); }

WardrobeOptions sanitize(const engine::Json& stored) {
    WardrobeOptions options;
    if (!stored.is_object()) return options;
    for (const Switch& item : SWITCHES) {
        if (stored.contains(item.key)) options.*item.field = engine::json::is_true(stored[item.key]);
    }
    for (const Choice& item : CHOICES) {
        const int64_t value = engine::json::whole(engine::json::at(stored, item.key), options.*item.field);
        // Clamped while still 64 bits wide, so a huge number cannot wrap: a stored 9 for
        // trousers_color becomes 2, and -1 becomes 0.
        options.*item.field = int(engine::clamp<int64_t>(value, 0, item.last));
    }
    return options;
}

engine::Json to_json(const WardrobeOptions& options) {
    engine::Json out = engine::Json::object();
    for (const Switch& item : SWITCHES) out[item.key] = options.*item.field;
    for (const Choice& item : CHOICES) out[item.key] = options.*item.field;
    return out;
}

}  // namespace modular_equipment
