// Seven rewards in turn for seven days of coming by. Days are counted, not strung together: a missed day loses nothing.
// Stateless; the profile keeps the count.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

#include "engine/io/json_fwd.h"
#include "scripts/profile/character_appearance.h"

struct AttendanceState {
    int64_t count = 0;      // claims so far
    int64_t last_day = -1;  // day number of the last claim
    bool operator==(const AttendanceState&) const = default;
};

struct Attendance {
    int64_t count = 0;
    int64_t cycle = 0;  // whole rounds of seven before this one
    int slot = 0;       // 0 to 6
    bool ready = false;
    int64_t last_day = -1;
    int64_t gold = 0;      // coins of the slot
    int64_t diamonds = 0;  // of the slot
    std::string_view skin;  // that the slot unlocks, or none
};

namespace attendance_rewards {

inline constexpr std::array<int64_t, 7> GOLD = {60, 80, 100, 120, 140, 180, 250};
inline constexpr std::string_view SKIN = character_appearance::NAVY_SKIN;

AttendanceState sanitize(const engine::Json& stored);
Attendance state(const AttendanceState& stored, int64_t today, bool skin_unlocked);
AttendanceState advance(AttendanceState stored, int64_t today);

}  // namespace attendance_rewards
