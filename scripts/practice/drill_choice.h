// What can be chosen among the field drills: who one plays, which balls come, and whether it is ten of them for points.
// A drill more is a value of DrillKind, its row here, and its balls in FieldPractice::_next_kind.
#pragma once

#include <cstdint>
#include <string_view>

#include "engine/core/rows.h"

enum class DrillPosition : uint8_t { SS, CF, count };
enum class DrillKind : uint8_t { grounder, fly, mixed, relay, count };

struct DrillChoice {
    DrillPosition position = DrillPosition::SS;
    DrillKind kind = DrillKind::mixed;
    bool ten_balls = false;                  // else without end
};

template <class Value> struct DrillRow {
    Value value;
    std::string_view id;                     // in the file of the best runs
    const char* name;                        // as shown
};
inline constexpr std::array<DrillRow<DrillPosition>, size_t(DrillPosition::count)> DRILL_POSITIONS = {
    {{DrillPosition::SS, "SS", "유격수"}, {DrillPosition::CF, "CF", "중견수"}}};
inline constexpr std::array<DrillRow<DrillKind>, size_t(DrillKind::count)> DRILL_KINDS = {
    {{DrillKind::grounder, "grounder", "땅볼 반복"},
     {DrillKind::fly, "fly", "뜬공 반복"},
     {DrillKind::mixed, "mixed", "혼합 타구"},
     {DrillKind::relay, "relay", "중계 송구"}}};
static_assert(engine::one_each(DRILL_POSITIONS, &DrillRow<DrillPosition>::value),
              "give the new position its row here, in the order of DrillPosition");
static_assert(engine::one_each(DRILL_KINDS, &DrillRow<DrillKind>::value),
              "give the new drill its row here, in the order of DrillKind, and its balls in FieldPractice::_next_kind");
