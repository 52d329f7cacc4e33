// The row of the player's own club, wherever in the league's table it stands.
#pragma once

#include <algorithm>

#include "scripts/profile/season_progress.h"

inline SeasonProgress::Standing own_standing(const SeasonProgress& season) {
    const auto table = season.standings();
    return *std::ranges::find(table, 0, &SeasonProgress::Standing::id);
}
