// Where a character belongs on the field, where else he may play, and what the right place gives him. Stateless.
#pragma once

#include <array>
#include <string_view>

#include "scripts/profile/balance_rules.h"

namespace position_affinity {

inline constexpr std::array<std::string_view, 7> FIELDERS = {"1B", "2B", "3B", "SS", "LF", "CF", "RF"};
inline constexpr double BONUS = 1.03;

std::string_view primary(std::string_view character);  // "SS" for an unknown one
bool allows(std::string_view character, std::string_view position);
ProfileStats apply(ProfileStats stats, std::string_view character, std::string_view position);

}  // namespace position_affinity
