// The one saved record of the player: who he is, what he owns, wears and has learnt. The stadium root creates it and
// loads it once; lobby, match and practices read its fields and call its operations. Every operation that changes
// something saves the whole file at once, and undoes the change when that fails. Shows nothing.
#pragma once

#include <array>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/signal.h"
#include "engine/io/json_fwd.h"
#include "scripts/profile/attendance_rewards.h"
#include "scripts/profile/balance_rules.h"
#include "scripts/profile/character_appearance.h"
#include "scripts/profile/shop_catalog.h"
#include "scripts/referee/pitcher_state.h"

// What a club server was asked that costs or brings diamonds. It is kept until the answer is entered, in the same save:
// so whatever breaks off meanwhile, that is done once.
struct ClubDeal {
    std::string id, account;  // by which the server and the player's registration there know it
    int64_t price = 0;        // diamonds
    std::string message;      // once it is done

    bool operator==(const ClubDeal&) const = default;
};

// What the file holds. Days are calendar days in Korea, counted from 1970.
struct ProfileRecord {
    using Names = std::set<std::string, std::less<>>;

    int economy_version = balance_rules::ECONOMY_VERSION;
    bool first_promotion_bonus_claimed = false;
    int64_t gold = 500;  // coins
    int64_t diamonds = 0;

    std::vector<std::string> shop_owned{shop_catalog::STARTER.begin(), shop_catalog::STARTER.end()};  // item ids
    std::string equipped_bat = "bat_natural";
    std::string equipped_glove = "glove_default";
    GearLoadout equipped_gear = shop_catalog::default_gear();
    GearOptions gear_options;

    std::string team_name = "우리 팀";
    std::string player_name;
    std::string country_code = "KR";
    std::string age_band;  // one of AGE_BANDS
    bool profile_public = false;
    std::string stadium_id = "classic";

    AttendanceState attendance_state;
    Names cosmetic_unlocks;
    std::string equipped_skin;
    Appearance custom_appearance;
    bool character_creation_completed = false;
    bool identity_confirmed = false;

    int difficulty = 1;  // 0 easy, 1, 2 hard
    Names tutorials_seen;
    bool onboarding_completed = false;

    int signature_pitch = 0;
    PerPitch<bool> pitch_unlocks{};  // the base kinds need none
    std::array<int, 4> pitch_loadout{0, 1, 2, 3};
    std::string pitchcom_mode = "pitcher";  // or "catcher": who calls the pitch
    std::string grip_mode = "long";         // or "short"
    PitcherStats pitcher_career;
    Names pitcher_recorded_games;  // match ids

    std::string selected_character = "normal";
    std::vector<std::string> owned{"normal"};  // character ids
    std::array<std::array<int, 5>, balance_rules::CHARACTERS.size()> upgrades{};  // levels by character and stat

    int64_t day = 0;  // of the last day refresh
    std::array<int64_t, 3> quest_progress{};  // by QUESTS
    std::array<bool, 3> quest_claimed{};
    std::map<std::string, int64_t, std::less<>> finished_matches;  // match id -> day of its reward
    int match_diamond_count = 0;
    int64_t games = 0, wins = 0;
    std::vector<ClubDeal> club_deals;  // not entered yet

    engine::Json to_json() const;
};

// What an operation answers. The lobby shows the message.
struct ProfileResult {
    bool ok = false;
    std::string message;
    int64_t gold = 0;  // coins owned afterwards

    bool unsaved = false;    // it could not be written: another try may do it
    bool duplicate = false;  // the match was already counted
    int64_t reward = 0;      // coins paid
    int64_t diamonds = 0;    // diamonds paid
    std::string skin;        // unlocked
    int64_t coins = 0, diamonds_spent = 0;  // of an exchange
};

struct Quest {
    std::string_view id, title, detail;
    int64_t target, reward;  // reward in coins
};
struct QuestState : Quest {
    int64_t progress = 0;
    bool claimed = false;
    bool ready = false;
};

class DemoProfile : public ProfileRecord {
public:
    static constexpr int FORMAT_VERSION = 1;
    static constexpr int64_t GOLD_LIMIT = 99'999'999;
    static constexpr int64_t DIAMOND_LIMIT = 10'000'000;
    static constexpr int64_t FIRST_MATCHES = 3;  // in which he is helped on every level
    static constexpr std::array<std::string_view, 7> AGE_BANDS = {"", "10s", "20s", "30s", "40s", "50s", "60plus"};
    static constexpr std::array<std::string_view, 13> TUTORIALS = {
        "P", "C", "1B", "2B", "3B", "SS", "LF", "CF", "RF", "drill_field", "drill_bat", "drill_run", "drill_catcher"};
    static constexpr std::array<Quest, 3> QUESTS = {{{"match", "오늘의 첫 경기", "경기 1회 끝까지 플레이", 1, 120},
                                                     {"hits", "배트 중심에 맞히기", "내 타석에서 안타 3개 기록", 3, 100},
                                                     {"runs", "홈을 향해", "내 주자로 2득점 기록", 2, 100}}};

    std::filesystem::path save_path;
    bool read_only = false;  // nothing is saved; set by others for a while
    std::string last_error;  // of the last load or save, as shown
    engine::Signal<> changed;
    std::function<int64_t()> clock;  // Unix seconds

    DemoProfile();

    // --- store. load_profile: false for a file that cannot be used; it is set aside and a new profile begun.
    bool load_profile();
    bool load_profile(const std::filesystem::path& path);
    bool save_profile();
    bool refresh_day(bool save_change = true);
    int64_t today() const;

    // --- characters. Without an id, the one that is played.
    static std::vector<std::string_view> playable_character_ids();
    std::string gameplay_character_id() const;
    std::string_view primary_position() const;
    bool can_play_position(std::string_view position) const;
    std::string_view best_player(std::string_view position) const;  // whom he owns: the most trained one
    int level(std::string_view stat, std::string_view character = {}) const;
    int64_t upgrade_cost(std::string_view stat, std::string_view character = {}) const;  // coins, -1: none to be had
    ProfileStats stats(std::string_view character = {}, bool include_growth = true) const;
    ProfileStats match_stats(std::string_view position, std::string_view character = {},
                             bool competitive = false) const;
    ProfileResult select_character(std::string_view character);
    ProfileResult upgrade(std::string_view stat);
    ProfileResult buy_character(std::string_view character);
    ProfileResult sell_character(std::string_view character);

    // --- coins and diamonds
    ProfileResult record_match(std::string_view outcome, const std::string& match_id, int64_t hits, int64_t runs);
    std::optional<QuestState> quest_state(std::string_view quest) const;
    ProfileResult claim_quest(std::string_view quest);
    Attendance attendance() const;
    ProfileResult claim_attendance();
    ProfileResult add_diamonds(int64_t amount, std::string_view message = "");
    ProfileResult spend_diamonds(int64_t amount);
    ProfileResult exchange_diamonds_for_coins(std::string_view pack);
    ProfileResult reconcile_economy(int64_t promotions);
    ProfileResult begin_club_deal(const ClubDeal& deal);
    // `brought` diamonds by a deal that was done; without it, it came to nothing. Refused while he cannot pay.
    ProfileResult end_club_deal(const ClubDeal& deal, std::optional<int64_t> brought);

    // --- pitches and options
    bool is_pitch_unlocked(int kind) const;
    bool pitch_allowed(int kind) const;  // unlocked, and thrown from the active pitching form
    std::vector<int> available_pitch_types() const;
    bool tutorial_seen(std::string_view tutorial) const;
    bool onboarding_seen() const { return onboarding_completed; }
    ProfileResult set_pitch_loadout(std::span<const int> kinds);
    ProfileResult set_signature_pitch(int kind);
    ProfileResult set_pitchcom_mode(std::string_view mode);
    ProfileResult set_grip_mode(std::string_view mode);
    ProfileResult set_difficulty(int level);
    ProfileResult set_stadium(std::string_view id);
    ProfileResult set_identity(std::string_view nickname, std::string_view team, std::string_view country,
                               std::string_view band);
    bool mark_tutorial_seen(std::string_view tutorial);
    bool mark_onboarding_seen();
    ProfileResult record_pitcher_game(const std::string& match_id, const PitcherStats& career);
    ProfileResult cycle_sliding_hand();
    ProfileResult set_custom_appearance(const Appearance& appearance);
    ProfileResult equip_skin(std::string_view skin);

    // --- shop
    bool shop_owns(std::string_view item) const;
    bool shop_is_equipped(std::string_view item) const;
    int64_t shop_balance(std::string_view item) const;
    ProfileResult shop_buy(std::string_view item);
    ProfileResult shop_equip(std::string_view item);
    ProfileResult shop_unequip(std::string_view slot);

private:
    ProfileResult _commit(const ProfileRecord& before, std::string message, ProfileResult extra = {});
    ProfileResult _refuse(std::string_view message) const;
    // Takes the before-image, lets change() write fields, publishes what is worn, commits.
    template <class Change> ProfileResult _change(std::string message, Change change) {
        const ProfileRecord before = *this;
        change();
        _activate_appearance();
        return _commit(before, std::move(message));
    }
    void _activate_appearance() const;
    struct Stored;                       // the file's values, each within its bounds
    void _repair(const engine::Json& file);
    void _repair_items(const Stored& stored);
    void _repair_person(const Stored& stored);
    void _repair_pitches(const Stored& stored);
    void _repair_characters(const Stored& stored);
    void _repair_days(const Stored& stored);
    void _own_item(std::string_view item);
    bool _advance_day();
    int64_t _pay_coins(int64_t amount);  // as much as fits under the limit
    int64_t _pay_diamonds(int64_t amount);
    bool _owns_item(std::string_view item) const;
    bool _owns_character(std::string_view character) const;  // its item
    // The item as it is worn in the slot: owned and made for it.
    bool _fits(std::string_view item, std::string_view slot) const;
    std::array<int, 4> _set_loadout(std::span<const int> kinds) const;

    static std::string _clean_team_name(std::string_view name);
    static std::string _clean_country(std::string_view country);
    // Nothing for a record that cannot be true.
    static std::optional<PitcherStats> _clean_pitcher_career(const engine::Json& stored);
};

// The pitcher's stat line as it stands in the file.
engine::Json career_to_json(const PitcherStats& career);
// Whether any of its counts is below the other's: then it cannot be what the other grew into.
bool counts_less(const PitcherStats& career, const PitcherStats& other);
