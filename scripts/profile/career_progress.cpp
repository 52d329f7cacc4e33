#include "scripts/profile/career_progress.h"

#include <algorithm>
#include <cmath>

#include "engine/core/math.h"
#include "engine/core/text.h"
#include "engine/io/json.h"

namespace json = engine::json;
using engine::Json;

static constexpr size_t LONGEST_LIST = 40;  // accepted from a file
static constexpr size_t LOG_LENGTH = 20, SEEN_LENGTH = 30;
static constexpr int64_t MOST_GAMES = 1'000'000;

static Json new_career() {
    return {{"version", 1},         {"tier", 0},
            {"points", 0},          {"recent", Json::array()},
            {"games_tier", 0},      {"games_total", 0},
            {"promotions", 0},      {"demotions", 0},
            {"best", 0.0},          {"log", Json::array()},
            {"seen", Json::array()}};
}

CareerProgress::CareerProgress()
    : ProgressStore("career_v1.json", 200'000,
                    {"커리어 기록을 확인할 수 없어 원본을 보존했습니다", "저장할 커리어 정보가 올바르지 않습니다"},
                    new_career()) {}

static int64_t whole(const Json& object, std::string_view key) { return json::whole(json::at(object, key)); }

static bool is_rating(const Json& value) {
    return json::is_number(value) && json::real(value) >= 0.0 && json::real(value) <= 10.0;
}

// A missing key counts as its default.
bool CareerProgress::_valid(const Json& state) const {
    if (!state.is_object() || whole(state, "version") != 1) return false;
    const auto holds = [&](const char* key, auto fits) { return !state.contains(key) || fits(state[key]); };
    const auto number = [&](const char* key, double most) {
        return holds(
            key, [&](const Json& v) { return json::is_number(v) && json::real(v) >= 0.0 && json::real(v) <= most; });
    };
    const auto list = [&](const char* key, auto fits) {
        return holds(key, [&](const Json& v) {
            return v.is_array() && v.size() <= LONGEST_LIST && std::all_of(v.begin(), v.end(), fits);
        });
    };
    return number("tier", 1) && number("points", double(PROMOTE_POINTS)) && number("games_tier", MOST_GAMES) &&
           number("games_total", MOST_GAMES) && number("promotions", MOST_GAMES) && number("demotions", MOST_GAMES) &&
           number("best", 10) && list("recent", is_rating) && list("seen", [](const Json&) { return true; }) &&
           list("log", [](const Json& entry) { return json::at(entry, "text").is_string(); });
}

// ---------------------------------------------------------------- reading

// Ratings have one decimal; binary fractions of them must not decide who stays up. So: hundredths.
static int64_t hundredths(double value) { return int64_t(engine::round_half_away(value * 100.0)); }

static int64_t sum_of(const Json& recent) {
    int64_t sum = 0;
    for (const Json& value : recent) sum += hundredths(json::real(value));
    return sum;
}

static bool is_below(const Json& recent, double limit) {
    return sum_of(recent) < hundredths(limit) * int64_t(recent.size());
}

int CareerProgress::tier() const { return int(whole(data, "tier")); }

double CareerProgress::average() const {
    const Json& recent = json::at(data, "recent");
    return recent.empty() ? 0.0 : double(sum_of(recent)) / (100.0 * double(recent.size()));
}

bool CareerProgress::at_risk() const {
    const Json& recent = json::at(data, "recent");
    return tier() == 1 && recent.size() >= 3 && is_below(recent, WARN_AVG);
}

std::string CareerProgress::status_line() const {
    if (tier() == 0) return engine::format("2군 · 콜업 %d%%", int(whole(data, "points")));
    if (json::at(data, "recent").empty()) return "1군 · 데뷔 전";
    return (at_risk() ? "1군 · 강등 위기 " : "1군 · 최근 평점 ") + engine::format("%.1f", average());
}

// ---------------------------------------------------------------- playing

double CareerProgress::rating(const MatchSummary& summary) {
    const auto counted = [](int64_t count, int64_t most) { return engine::clamp<int64_t>(count, 0, most); };
    int64_t value = 500;  // hundredths
    value += summary.outcome == "win" ? 100 : summary.outcome == "draw" ? 30 : -50;
    value += 80 * counted(summary.hits, 4) + 60 * counted(summary.runs, 3) + 35 * counted(summary.catches, 6) +
             45 * counted(summary.putouts, 6);
    const int64_t allowed = summary.opponent_score;
    const int64_t battery = allowed <= 1 ? 150 : allowed <= 3 ? 80 : allowed <= 5 ? -20 : -100;
    if (summary.position_id == "P") value += battery;
    if (summary.position_id == "C") value += battery / 2;
    if (summary.plate_appearances >= 3 && summary.hits <= 0) value -= 60;
    return double((engine::clamp<int64_t>(value, 0, 1000) + 5) / 10) / 10.0;
}

std::optional<CareerResult> CareerProgress::finish_match(const MatchSummary& summary) {
    const bool played = summary.outcome == "win" || summary.outcome == "loss" || summary.outcome == "draw";
    const Json& seen = json::at(data, "seen");
    if (!played || !summary.practice.empty() || summary.match_id.empty()) return {};
    if (std::find(seen.begin(), seen.end(), Json(summary.match_id)) != seen.end()) return {};

    Json next = new_career();
    next.update(data);
    CareerResult result;
    result.rating = rating(summary);
    result.tier_before = tier();
    next["seen"].push_back(summary.match_id);
    progress::keep_last(next["seen"], SEEN_LENGTH);
    next["games_total"] = whole(next, "games_total") + 1;
    next["games_tier"] = whole(next, "games_tier") + 1;
    next["best"] = std::max(json::real(next["best"]), result.rating);
    next["recent"].push_back(result.rating);
    progress::keep_last(next["recent"], KEEP_GAMES);

    const auto move = [&](int to, int64_t points, const char* count, const char* note) {
        next["tier"] = to;
        next["points"] = points;
        next["recent"] = Json::array();
        next["games_tier"] = 0;
        next[count] = whole(next, count) + 1;
        next["log"].push_back({{"text", engine::format("%s (통산 %d경기)", note, int(whole(next, "games_total")))}});
    };
    if (result.tier_before == 0) {
        result.gained = int64_t(engine::round_half_away(result.rating * 4.0));
        next["points"] = std::min(PROMOTE_POINTS, whole(next, "points") + result.gained);
        result.promoted = whole(next, "points") == PROMOTE_POINTS;
        if (result.promoted) move(1, 0, "promotions", "1군 콜업");
    } else {
        result.demoted = whole(next, "games_tier") >= KEEP_GAMES && is_below(next["recent"], DEMOTE_AVG);
        if (result.demoted) move(0, DEMOTE_RESTART, "demotions", "2군 강등");
    }
    progress::keep_last(next["log"], LOG_LENGTH);

    if (!_save(std::move(next))) {
        CareerResult failed;
        failed.error = last_error;
        return failed;
    }
    result.tier = tier();
    result.points = whole(data, "points");
    result.average = average();
    result.status = status_line();
    result.at_risk = at_risk();
    return result;
}
