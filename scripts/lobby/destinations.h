// Where the lobby can send the player. The lobby says where; the stadium root's routes lead there.
#pragma once

#include <cstdint>
#include <string>
#include <variant>

#include "scripts/practice/drill_choice.h"

namespace destination {

struct Match {
    std::string position;                    // "SS"
};
struct SeasonMatch {                         // the next one of the league
    std::string position;
};
struct SavedMatch {};                        // the one that was left
struct Situation {                           // one play to practise
    std::string id;                          // "double_play"; all of them: MatchSituation::all()
};
struct FreeRoam {
    bool coached = false;                    // the coach hits balls at once
};
struct SkillPractice {
    enum class Kind : uint8_t { pitching, batting, fielding, catching, umpire, count } kind;
    static constexpr size_t KINDS = size_t(Kind::count);
};
using FieldDrill = DrillChoice;

struct DrillCourse {};                       // all of it, once more
struct BatteryCoop {};                       // the room where two friends begin their match

}  // namespace destination

using Destination = std::variant<destination::Match, destination::SeasonMatch, destination::SavedMatch,
                                 destination::Situation, destination::FreeRoam, destination::SkillPractice,
                                 destination::FieldDrill, destination::DrillCourse, destination::BatteryCoop>;
