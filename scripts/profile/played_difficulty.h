// How hard a match is: as the player has chosen, and a step harder in the first team.
#pragma once

#include <algorithm>

#include "scripts/profile/career_progress.h"
#include "scripts/profile/demo_profile.h"

inline int played_difficulty(const DemoProfile& profile, const CareerProgress* career, int chosen) {
    const int harder = career && !profile.read_only ? career->difficulty_offset() : 0;
    return std::clamp(chosen + harder, 0, 2);
}
inline int played_difficulty(const DemoProfile& profile, const CareerProgress* career) {
    return played_difficulty(profile, career, profile.difficulty);
}
