/*
 * Cleans the player's look, turns it into JSON and holds the one active look of the process.
 * Stored and edited looks end in the same sanitize, so whatever becomes active has been cleaned.
 * set_active counts the revision up when look or skin differ, and raise_revision does so for
 * changes that neither of them shows.
 */
#include "scripts/profile/character_appearance.h"

#include <algorithm>
#include <optional>

#include "engine/core/math.h"
#include "engine/core/text.h"
#include "engine/io/json.h"

namespace character_appearance {

namespace json = engine::json;

Appearance sanitize(const engine::Json& stored) {
    Appearance look;
    look.enabled = json::is_true(json::at(stored, "enabled"));
    look.base = json::text(json::at(stored, "base"));
    look.equipment = modular_equipment::sanitize(json::at(stored, "equipment"));
    return sanitize(look);
}

// Starts from a default look and takes over only the switch, a known base and the equipment, so
// skin, hair and measures come out at their defaults whatever was edited. An unknown base becomes
// "normal".
Appearance sanitize(const Appearance& edited) {
    Appearance look;
    look.enabled = edited.enabled;
    if (std::any_of(BASES.begin(), BASES.end(), [&](const Base& base) { return base.id == edited.base; }))
        look.base = edited.base;
    look.equipment = modular_equipment::sanitize(modular_equipment::to_json(edited.equipment));
    return look;
}

engine::Json to_json(const Appearance& look) {
    engine::Json out = {{"version", VERSION},
                        {"enabled", look.enabled},
                        {"base", look.base},
                        {"skin_tone", look.skin_tone},
                        {"hair_color", look.hair_color},
                        {"hair_style", look.hair_style},
                        {"equipment", modular_equipment::to_json(look.equipment)}};
    for (size_t i = 0; i < PARAMS.size(); ++i) out[std::string(PARAMS[i])] = look.params[i];
    return out;
}

static std::optional<Appearance> active_look;  // nothing until first set: the first look is always news
static std::string skin_worn;
static int looks_changed = 0;

const Appearance& active() {
    static const Appearance none;
    return active_look ? *active_look : none;
}
const std::string& active_skin() { return skin_worn; }
int revision() { return looks_changed; }
void raise_revision() { ++looks_changed; }

void set_active(const Appearance& appearance, std::string_view skin) {
    const Appearance next = sanitize(appearance);
    // Has to stand before the assignments below, which overwrite what it compares with.
    if (next != active_look || skin != skin_worn) raise_revision();
    active_look = next;
    skin_worn = skin == NAVY_SKIN ? skin : "";
}

Ratings stat_modifiers(const Appearance& appearance) {
    const Appearance look = sanitize(appearance);
    // The weights add up to 1, so measures within -1 to 1 keep bulk there too and the trade within
    // 5%: a bulk of 0.4 would give power 1.02 and run 0.98. Cleaned measures are all 0, which
    // leaves both at 1.0.
    const double bulk = 0.65 * look.params[MASS] + 0.25 * look.params[MUSCLE] + 0.1 * look.params[HEIGHT];
    const double trade = look.enabled ? engine::clamp(bulk, -1.0, 1.0) * 0.05 : 0.0;
    Ratings factors;
    factors.power = 1.0 + trade;
    factors.run = 1.0 - trade;
    return factors;
}

}  // namespace character_appearance
