/*
 * Looks up a character's main position in a small table, derives from it where he may play, and
 * raises his stats there. A pitcher or catcher is tied to his own place; the others may take any
 * place in FIELDERS, but only the main one brings the bonus.
 */
#include "scripts/profile/position_affinity.h"

namespace position_affinity {

std::string_view primary(std::string_view character) {
    static constexpr std::pair<std::string_view, std::string_view> MAIN[] = {
        {"normal", "SS"},         {"pitcher", "P"},    {"catcher", "C"},
        {"veteran_catcher", "C"}, {"five_tool", "CF"}, {"power_slugger", "1B"}};
    for (const auto& [id, position] : MAIN) {
        if (id == character) return position;
    }
    return "SS";
}

bool allows(std::string_view character, std::string_view position) {
    const std::string_view main = primary(character);
    if (main == "P" || main == "C") return position == main;
    return std::find(FIELDERS.begin(), FIELDERS.end(), position) != FIELDERS.end();
}

ProfileStats apply(ProfileStats stats, std::string_view character, std::string_view position) {
    stats.primary_position = primary(character);
    stats.position_synergy = position == stats.primary_position && allows(character, position);
    if (!stats.position_synergy) return stats;
    if (position == "P") {
        stats.control *= BONUS;
    } else {
        stats.arm *= BONUS;
        // A catcher gains on the arm alone, other fielders on both: an arm and run of 1.0 become
        // 1.03 each.
        if (position != "C") stats.run *= BONUS;
    }
    return stats;
}

}  // namespace position_affinity
