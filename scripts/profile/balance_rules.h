// What characters are worth and what play pays: ratings, levels, prices, rewards. Constants; the profile applies them.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <string>
#include <string_view>

// Factors on what a player can do; 1 is the neutral player.
struct Ratings {
    double contact = 1.0;
    double run = 1.0;
    double power = 1.0;
    double arm = 1.0;
    double control = 1.0;
    bool operator==(const Ratings&) const = default;
};

// What match, practice and lobby know of a player. match_stats adds the last two.
struct ProfileStats : Ratings {
    std::string character_id;
    std::string name;       // as shown
    std::string body_kind;  // for character_shape
    std::array<int, 5> levels{};  // in the order of STAT_IDS
    std::string primary_position;
    bool position_synergy = false;
};

namespace balance_rules {

inline constexpr std::array<std::string_view, 5> STAT_IDS = {"contact", "run", "power", "arm", "control"};
inline constexpr std::array<double Ratings::*, 5> RATINGS = {&Ratings::contact, &Ratings::run, &Ratings::power,
                                                             &Ratings::arm, &Ratings::control};
// Index into STAT_IDS, -1 for any other text.
constexpr int stat_index(std::string_view stat) {
    const auto found = std::find(STAT_IDS.begin(), STAT_IDS.end(), stat);
    return found == STAT_IDS.end() ? -1 : int(found - STAT_IDS.begin());
}

struct Character {
    std::string_view id;
    std::string_view name, body, role;  // as shown
    int64_t sell;                       // coins
    Ratings base;
};
// The first PLAYABLE of them can be played; the others come from old profiles, and can be sold.
inline constexpr std::array<Character, 8> CHARACTERS = {{
    {"normal", "남자 선수", "182cm · 균형형", "공수 균형형", 0, {1.0, 1.0, 1.0, 1.0, 1.0}},
    {"pitcher", "투수", "182cm · 투수", "제구·송구 우세 · 타격 약점", 0, {0.95, 1.0, 0.95, 1.04, 1.06}},
    {"catcher", "포수", "182cm · 포수", "컨택·송구 우세 · 주루 약점", 0, {1.02, 0.94, 1.0, 1.04, 1.0}},
    {"five_tool", "파이브툴", "188cm · 중견수", "컨택·주루 우세 · 파워 약점", 0, {1.02, 1.04, 0.94, 1.0, 1.0}},
    {"power_slugger", "거포", "190cm · 1루수", "파워 우세 · 컨택·주루 약점", 0, {0.98, 0.94, 1.08, 1.0, 1.0}},
    {"veteran_catcher", "안방마님", "178cm · 포수", "송구·파워 우세 · 주루 약점", 0, {0.98, 0.92, 1.04, 1.06, 1.0}},
    {"thin", "스피드", "마른 체형", "기존 선수", 210, {1.0, 1.13, 0.92, 0.97, 1.0}},
    {"stocky", "파워", "큰 체형", "기존 선수", 210, {0.98, 0.92, 1.14, 1.04, 1.0}},
}};
inline constexpr size_t PLAYABLE = 6;
// Index into CHARACTERS, -1 for any other text.
constexpr int character_index(std::string_view id) {
    for (size_t i = 0; i < CHARACTERS.size(); ++i) {
        if (CHARACTERS[i].id == id) return int(i);
    }
    return -1;
}
constexpr bool is_playable(std::string_view id) {
    return character_index(id) >= 0 && character_index(id) < int(PLAYABLE);
}

inline constexpr int MAX_LEVEL = 10;
inline constexpr double GROWTH_PER_LEVEL = 0.015;  // of the base rating
inline constexpr int64_t CHARACTER_PRICE = 900;    // diamonds
inline constexpr bool COMPETITIVE_GROWTH_ENABLED = true;

inline constexpr int ECONOMY_VERSION = 1;
inline constexpr int64_t WIN_COINS = 160, DRAW_COINS = 140, LOSS_COINS = 120;
inline constexpr int DAILY_MATCH_DIAMONDS = 3;  // matches a day that also pay diamonds
inline constexpr int64_t MATCH_DIAMOND_REWARD = 3;
inline constexpr int64_t QUEST_DIAMONDS = 3;
inline constexpr int64_t WEEKLY_ATTENDANCE_DIAMONDS = 20;
inline constexpr int64_t FIRST_PROMOTION_DIAMONDS = 30;
inline constexpr int64_t ONBOARDING_DIAMONDS = 100;

// Factor on the spread of a pitcher's aim.
constexpr double control_miss_scale(double control) { return 1.0 / std::clamp(control, 0.75, 1.4); }

}  // namespace balance_rules
