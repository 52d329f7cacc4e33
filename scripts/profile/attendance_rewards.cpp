#include "scripts/profile/attendance_rewards.h"

#include "engine/core/math.h"
#include "engine/io/json.h"
#include "scripts/profile/balance_rules.h"

namespace attendance_rewards {

static constexpr int64_t MOST_CLAIMS = 1'000'000;

AttendanceState sanitize(const engine::Json& stored) {
    const auto whole = [&](const char* key, int64_t fallback) {
        return engine::json::whole(engine::json::at(stored, key), fallback);
    };
    return {engine::clamp<int64_t>(whole("count", 0), 0, MOST_CLAIMS), std::max<int64_t>(whole("last_day", -1), -1)};
}

Attendance state(const AttendanceState& stored, int64_t today, bool skin_unlocked) {
    Attendance now;
    now.count = stored.count;
    now.cycle = stored.count / int64_t(GOLD.size());
    now.slot = int(stored.count % int64_t(GOLD.size()));
    now.ready = today > stored.last_day;
    now.last_day = stored.last_day;
    now.gold = GOLD[size_t(now.slot)];
    const bool last = now.slot == int(GOLD.size()) - 1;
    now.diamonds = last ? balance_rules::WEEKLY_ATTENDANCE_DIAMONDS : 0;
    now.skin = last && !skin_unlocked ? SKIN : "";
    return now;
}

AttendanceState advance(AttendanceState stored, int64_t today) {
    if (today <= stored.last_day) return stored;
    return {std::min(stored.count + 1, MOST_CLAIMS), today};
}

}  // namespace attendance_rewards
