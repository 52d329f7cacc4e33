/*
 * Runs a DemoProfile against a temporary save file and a clock the tests set, and checks loading,
 * repair, saving, rewards, purchases and what reaches the global look. Most tests write a small
 * JSON file through load(), call operations on the profile, and compare the result, its message
 * and the balances. Operations save as they go, and one whose save fails must leave memory, file
 * and globals as they were. Looks, gear and pitch forms live outside the profile object, so some
 * tests read those directly.
 */
#include "scripts/profile/demo_profile.h"

#include <gtest/gtest.h>

#include "engine/io/json.h"
#include "scripts/profile/monetization_catalog.h"
#include "scripts/profile/pitch_form_profile.h"
#include "support/saved_file.h"

using engine::Json;
namespace json = engine::json;

// Cutting to whole days gives midnight UTC, and three hours later it is 12:00 in Korea, nine hours
// ahead. Midnight in Korea is therefore NOON + 12 * HOUR.
static constexpr int64_t NOON = 1'790'000'000 / 86400 * 86400 + 3 * 3600;  // in Korea
static constexpr int64_t HOUR = 3600;

// Gives each test a profile whose clock reads `now`, so time moves only when a test moves it, and
// counts how often `changed` fires.
class Profile : public testing::Test {
protected:
    Profile() {
        profile.clock = [this] { return now; };
        profile.changed.connect([this] { ++changes; });
    }
    // Loads a file with these keys beside a sound version.
    void load(Json stored, bool from_before_the_shop = false) {
        stored["version"] = 1;
        // A file without shop_owned is treated as older than the shop and is converted on loading.
        // The empty list keeps that conversion out of tests that are not about it.
        if (!from_before_the_shop && !stored.contains("shop_owned")) stored["shop_owned"] = Json::array();
        engine::files::write_whole(profile.save_path, json::write(stored));
        ASSERT_TRUE(profile.load_profile());
    }
    std::string file() const { return saved_text(profile.save_path); }

    // Members are built in this order and destroyed in reverse, so the folder, `now` and `changes`
    // exist for as long as the profile that uses them.
    const TemporaryFolder folder;
    int64_t now = NOON;
    int changes = 0;
    DemoProfile profile;
};

// Compares the message as well as the outcome, because the same refusal can have several causes
// and the text tells them apart.
static void expect(const ProfileResult& result, bool ok, std::string_view message) {
    EXPECT_EQ(result.ok, ok) << message;
    EXPECT_EQ(result.message, message);
}

// ---------------------------------------------------------------- store

TEST_F(Profile, A_new_one_is_written_at_once_and_loads_the_same) {
    ASSERT_TRUE(profile.load_profile());
    const Json stored = json::parse(file()).value();
    EXPECT_EQ(stored.size(), 42u);
    EXPECT_EQ(stored["gold"], 500);
    EXPECT_EQ(stored["team_name"], "우리 팀");
    // Days are counted in Korean time: nine hours are added before dividing, so the number changes
    // at 15:00 UTC.
    EXPECT_EQ(stored["day"], (NOON + 9 * HOUR) / 86400);
    EXPECT_EQ(stored["custom_appearance"], Json::object());
    DemoProfile again;
    // Without the same clock the second profile would see the real date and might turn the day.
    again.clock = profile.clock;
    ASSERT_TRUE(again.load_profile());
    EXPECT_EQ(again.to_json(), profile.to_json());
}

TEST_F(Profile, Everything_survives_a_save) {
    // Enough of both currencies for the purchases below, so that they do not fail for lack of
    // money.
    load({{"diamonds", 5000}, {"gold", 90000}});
    profile.set_identity("민수", "한강 <b>", "jp", "30s");
    for (const char* item : {"char_five_tool", "cleats_mid", "bat_walnut_04", "pitch_card_4", "pitch_card_12"})
        profile.shop_buy(item);
    for (const char* item : {"cleats_mid", "bat_walnut_04", "char_five_tool"}) profile.shop_equip(item);
    // Kinds 12 and 4 can be chosen only because their cards were bought above.
    profile.set_pitch_loadout(std::array{12, 4, 0, 1});
    profile.upgrade("run");
    profile.record_match("win", "a", 2, 1);
    PitcherStats career;
    // The total has to equal the sum of the usage counts, or the career is refused.
    career.total_pitches = career.pitch_usage[12] = 9;
    profile.record_pitcher_game("a", career);
    profile.mark_tutorial_seen("drill_run");
    profile.set_stadium("urban_night");
    // Seven claims on seven days complete a round and bring the navy glove, so the unlocked skin
    // is part of the comparison too.
    for (int i = 0; i < 7; ++i, now += 24 * HOUR) profile.claim_attendance();
    // The loop leaves the clock a day past the last claim. Turning the day here means the second
    // profile finds nothing left to turn when it loads.
    profile.refresh_day();
    DemoProfile again;
    again.clock = profile.clock;
    ASSERT_TRUE(again.load_profile());
    EXPECT_EQ(again.to_json(), profile.to_json());
    EXPECT_EQ(again.stats().body_kind, "custom:five_tool");
}

TEST_F(Profile, A_failed_save_undoes_the_operation) {
    load({{"gold", 1000}, {"diamonds", 1000}});
    const Json before = profile.to_json();
    const std::string stored = file();
    // A copy, because equipping changes the global itself.
    const std::string bat = shop_catalog::active_bat;
    {
        const BlockedSave blocked(profile.save_path);
        constexpr const char* FAILED = "진행 상황을 저장하지 못했습니다";
        expect(profile.upgrade("run"), false, FAILED);
        expect(profile.shop_buy("char_five_tool"), false, FAILED);
        expect(profile.shop_equip("bat_natural"), false, FAILED);
        expect(profile.claim_attendance(), false, FAILED);
        expect(profile.record_match("win", "m", 3, 3), false, FAILED);
        EXPECT_FALSE(profile.mark_onboarding_seen());
    }
    EXPECT_EQ(profile.to_json(), before);
    EXPECT_EQ(file(), stored);
    // Listeners must not hear of an operation that was undone.
    EXPECT_EQ(changes, 0);
    EXPECT_EQ(shop_catalog::active_bat, bat);
    // The same upgrade works once saving is possible again, so the failures above left nothing
    // blocked.
    expect(profile.upgrade("run"), true, "강화 성공!");
    EXPECT_EQ(changes, 1);
}

TEST_F(Profile, While_read_only_nothing_reaches_the_file) {
    // The diamonds would cover the card, so only the protection can refuse it.
    load({{"diamonds", 1000}});
    const std::string stored = file();
    profile.read_only = true;
    expect(profile.shop_buy("pitch_card_4"), false, "기록 보호 상태입니다");
    EXPECT_EQ(profile.diamonds, 1000);
    EXPECT_FALSE(profile.reconcile_economy(1).ok);
    EXPECT_EQ(file(), stored);
}

TEST_F(Profile, A_file_that_cannot_be_used_is_set_aside_and_he_plays_on) {
    // The text of a whole, valid profile. Cut in half or followed by a stray letter, it must be
    // refused as a whole and not used as far as it can be read.
    const std::string sound = json::write(profile.to_json());
    for (const std::string& text :
         {std::string("[]"), std::string(R"({"version":2,"gold":7})"), std::string(R"({"gold":7})"), std::string(),
          std::string("\0\0\0\0", 4), sound.substr(0, sound.size() / 2), sound + "x"}) {
        // The four zero bytes are built with an explicit length, since a plain literal would end
        // at the first of them.
        engine::files::write_whole(profile.save_path, text);
        EXPECT_FALSE(profile.load_profile()) << text;
        EXPECT_EQ(profile.last_error, "저장 데이터를 확인할 수 없어 원본을 보존했습니다");
        // Nothing is taken from a refused file: one of them says 7 gold, and the profile still
        // starts with 500.
        EXPECT_EQ(profile.gold, 500);
        expect(profile.set_difficulty(2), true, "난이도 변경!");
        // Checked after the first save that follows, which puts a usable file in the old one's
        // place while the original text is kept beside it.
        EXPECT_EQ(text_set_aside(profile.save_path), text);
        EXPECT_TRUE(profile.load_profile());
        EXPECT_EQ(profile.difficulty, 2);
    }
    engine::files::remove(profile.save_path);
    std::filesystem::create_directories(profile.save_path);
    EXPECT_FALSE(profile.load_profile()) << "a folder is no file either";
    EXPECT_TRUE(profile.set_difficulty(2).ok);
}

TEST_F(Profile, A_new_one_that_cannot_be_written_is_played_unsaved) {
    // Blocked before anything was loaded, unlike the failed save above. Here operations succeed in
    // memory and no file appears, instead of each being undone.
    const BlockedSave blocked(profile.save_path);
    EXPECT_TRUE(profile.load_profile());
    EXPECT_NE(engine::files::user_root_state(), engine::Error::ok);
    expect(profile.set_identity("a", "b", "KR", ""), true, "프로필 저장");
    EXPECT_FALSE(std::filesystem::exists(profile.save_path));
}

TEST_F(Profile, Days_turn_at_midnight_in_korea) {
    load({{"day", (NOON + 9 * HOUR) / 86400}, {"match_diamond_count", 3}, {"quest_progress", {{"hits", 3}}}});
    EXPECT_TRUE(profile.quest_state("hits")->ready);
    // One second before midnight the day stays.
    now = NOON + 12 * HOUR - 1;
    EXPECT_FALSE(profile.refresh_day());
    // A clock set back by a day does not turn the day either, so rewards cannot be collected again
    // that way.
    now = NOON - 24 * HOUR;
    EXPECT_FALSE(profile.refresh_day());
    now = NOON + 12 * HOUR;
    // The claim turns the day first, which clears the three hits, and then finds the quest
    // unfinished. The one change counted is the turning of the day, not the refused claim.
    expect(profile.claim_quest("hits"), false, "아직 미완료");
    EXPECT_EQ(changes, 1);
    EXPECT_EQ(profile.match_diamond_count, 0);
}

// ---------------------------------------------------------------- repair

TEST_F(Profile, Every_stored_value_is_repaired_by_itself) {
    // `stored` goes into the file under `key`, and `kept` is what the profile must hold after
    // loading.
    struct Case { const char* key; Json stored; Json kept; };
    // A lambda called on the spot, so the row of zero levels can be const. It follows STAT_IDS and
    // needs no edit when a stat is added.
    const Json no_levels = [] {
        Json row = Json::object();
        for (auto stat : balance_rules::STAT_IDS) row[std::string(stat)] = 0;
        return row;
    }();
    // Numbers out of range go to the nearest limit, fractions are cut, and a value of the wrong
    // type gives the default. Lists and maps lose only their bad entries, though a pitcher's
    // career that contradicts itself is dropped whole, such as usage adding up to 4 against a
    // total of 3. Names lose control characters and extra spaces and end after 12 characters, not
    // bytes. The team name literal is split because the b after \xae would be read as another hex
    // digit.
    const Case cases[] = {
        {"gold", 1e30, 99'999'999},
        {"gold", "lots", 500},
        {"gold", 12.9, 12},
        {"gold", Json::array(), 500},
        {"diamonds", -4, 0},
        {"difficulty", 7, 2},
        {"difficulty", nullptr, 1},
        {"team_name",
         "  a\xe2\x80\xae"
         "b   c  ",
         "ab c"},
        {"team_name", "가나다라마바사아자차카타파하", "가나다라마바사아자차카타"},
        {"team_name", 5, "우리 팀"},
        {"team_name", "\t\n", "우리 팀"},
        {"country_code", " us ", "US"},
        {"country_code", "usa", "KR"},
        {"country_code", "한국", "KR"},
        {"age_band", "70s", ""},
        {"stadium_id", "moon", "classic"},
        {"stadium_id", "dome", "dome"},
        {"equipped_bat", "bat_royal_05", "bat_natural"},
        {"equipped_bat", "glove_default", "bat_natural"},
        {"equipped_gear",
         {{"cleats", "sleeve_black"}, {"necklace", "necklace_steel"}, {"x", 1}},
         {{"necklace", "necklace_steel"}}},
        {"equipped_gear", "none", Json::object()},
        {"gear_options", {{"sliding_hand", "R"}, {"x", 1}}, {{"sliding_hand", "R"}}},
        {"attendance_state", {{"count", 9e9}, {"last_day", -7}}, {{"count", 1'000'000}, {"last_day", -1}}},
        {"cosmetic_unlocks", {{"attendance_navy", 1}, {"gold", true}}, Json::object()},
        {"equipped_skin", "attendance_navy", ""},
        {"tutorials_seen", {{"P", true}, {"C", "true"}, {"DH", true}}, {{"P", true}}},
        {"pitch_unlocks", {{"sweeper", true}, {"k5", 1}, {"k99", true}}, {{"sweeper", true}}},
        {"pitch_loadout", {4, 4, 9}, {0, 1, 2, 3}},
        {"pitch_loadout", {3, "x", 2, 1e300}, {3, 2, 0, 1}},
        {"signature_pitch", 4, 0},
        {"pitchcom_mode", 1, "pitcher"},
        {"grip_mode", "short", "short"},
        {"pitcher_career", {{"total_pitches", 3}, {"pitch_usage", {1, 1, 2, 0}}}, Json::object()},
        {"pitcher_career", {{"total_pitches", 3}, {"pitch_usage", {1, 1, 1}}}, Json::object()},
        {"pitcher_career", {{"earned_runs", 2}, {"runs_allowed", 1}, {"pitch_usage", {0, 0, 0, 0}}}, Json::object()},
        {"pitcher_recorded_games", {{"m", true}, {"", true}, {std::string(201, 'x'), true}, {"n", 1}}, {{"m", true}}},
        {"selected_character", "five_tool", "normal"},
        {"selected_character", "thin", "normal"},
        {"owned", {"thin", "thin", "nobody", 5}, {"thin"}},
        {"owned", {{"thin", true}}, {"normal"}},
        {"upgrades", "none",
         [&] {
             // One row for each known character, even when the stored value is no map at all.
             Json all = Json::object();
             for (auto& c : balance_rules::CHARACTERS) all[std::string(c.id)] = no_levels;
             return all;
         }()},
        {"finished_matches", {1, 2}, Json::object()},
        {"games", -1, 0},
        {"profile_public", "true", false},
    };
    for (const Case& c : cases) {
        // All cases reuse one profile, so loading must also replace whatever the case before left
        // behind.
        load({{c.key, c.stored}});
        EXPECT_EQ(profile.to_json()[c.key], c.kept) << c.key << " " << c.stored;
    }
}

TEST_F(Profile, An_impossible_number_costs_only_itself) {
    // Written as text because 1e999 is beyond a double. It gives the default 500, while 1e30,
    // which a double can hold, is cut to the limit.
    engine::files::write_whole(profile.save_path, R"({"version":1,"gold":1e999,"diamonds":77})");
    EXPECT_TRUE(profile.load_profile());
    EXPECT_EQ(profile.gold, 500);
    EXPECT_EQ(profile.diamonds, 77);
}

TEST_F(Profile, Values_are_repaired_against_each_other) {
    load({{"pitch_unlocks", {{"sweeper", true}}},
          {"pitch_loadout", {4, 4, 9}},
          {"signature_pitch", 4},
          {"games", 4},
          {"wins", 9}});
    // With the sweeper unlocked, 4 stays once, its repeat and the locked 9 go, and the gaps are
    // filled from 0 upwards.
    EXPECT_EQ(profile.pitch_loadout, (std::array{4, 0, 1, 2}));
    EXPECT_EQ(profile.signature_pitch, 4);
    // Wins cannot exceed games, so 9 becomes 4.
    EXPECT_EQ(profile.wins, 4);
    // Levels of bodies that nobody can choose go to the normal one, after a sold character has taken his.
    load({{"upgrades", {{"normal", {{"power", 3}}}, {"female", {{"power", 7}}}}}, {"shop_owned", {"char_five_tool"}}});
    // The order shows in the numbers: five_tool first takes the 3 from normal, and only then does
    // normal receive the 7. The other way round five_tool would get 7.
    EXPECT_EQ(profile.level("power", "normal"), 7);
    EXPECT_EQ(profile.level("power", "five_tool"), 3);
    EXPECT_EQ(profile.level("power", "power_slugger"), 0);

    load({{"owned", {"five_tool"}}, {"selected_character", "five_tool"}, {"shop_owned", Json::array()}});
    EXPECT_EQ(profile.selected_character, "five_tool");
    // Owning the character counts as owning his shop item, although the stored shop list is empty.
    EXPECT_TRUE(profile.shop_owns("char_five_tool"));
    load({{"selected_character", "pitcher"}, {"custom_appearance", {{"enabled", true}, {"base", "catcher"}}}});
    // An enabled personal look decides who is selected, over the stored choice.
    EXPECT_EQ(profile.selected_character, "catcher");

    const int64_t day = (NOON + 9 * HOUR) / 86400;
    load({{"day", day}, {"finished_matches", {{"a", day}, {"b", day}, {"c", day - 1}}}});
    // The count is missing from the file and is rebuilt from the matches finished today: a and b,
    // but not c from the day before.
    EXPECT_EQ(profile.match_diamond_count, 2);
}

TEST_F(Profile, Files_from_before_the_shop_keep_what_was_played_with) {
    // `true` leaves shop_owned out, which starts the conversion. The single nickname then serves
    // as both player and team name.
    load({{"nickname", "별명"}, {"custom_appearance", {{"base", "power_slugger"}}}}, true);
    EXPECT_EQ(profile.team_name, "별명");
    EXPECT_EQ(profile.player_name, "별명");
    EXPECT_TRUE(profile.identity_confirmed);
    EXPECT_EQ(profile.equipped_glove, "glove_kesto");
    EXPECT_TRUE(profile.shop_owns("char_five_tool") && profile.shop_owns("char_power_slugger"));
    EXPECT_FALSE(profile.shop_owns("char_veteran_catcher"));
    EXPECT_TRUE(character_appearance::active().enabled) << "that glove shows only on a personal look";
    // The look in use is switched on for the glove, while the player's own saved setting stays
    // off.
    EXPECT_FALSE(profile.custom_appearance.enabled);
}

// ---------------------------------------------------------------- characters

TEST_F(Profile, Ratings_grow_with_levels_and_the_right_position) {
    load({{"selected_character", "pitcher"}, {"gold", 10000}, {"upgrades", {{"pitcher", {{"control", 9}}}}}});
    // Level 9 is the last that can be raised. The upgrade costs 420, and at level 10 the next one
    // is refused.
    EXPECT_EQ(profile.upgrade_cost("control"), 420);
    expect(profile.upgrade("control"), true, "강화 성공!");
    EXPECT_EQ(profile.gold, 9580);
    expect(profile.upgrade("control"), false, "최대 강화");
    // An unknown stat gets the same answer as a full one.
    expect(profile.upgrade("charm"), false, "최대 강화");
    // His base 1.06, then 1.15 for ten levels, then 1.03 for playing his own position. At SS the
    // last factor is missing.
    EXPECT_NEAR(profile.match_stats("P").control, 1.06 * 1.15 * 1.03, 1e-12);
    EXPECT_NEAR(profile.match_stats("SS").control, 1.06 * 1.15, 1e-12);
    EXPECT_EQ(profile.upgrade_cost("control", "normal"), -1);

    const ProfileStats first_base = profile.match_stats("1B", "power_slugger"),
                       left = profile.match_stats("LF", "power_slugger");
    // The bonus for the right position goes to certain stats only: at first base the slugger's run
    // rises from 0.94 to 0.9682, but his power stays at 1.08.
    EXPECT_NEAR(first_base.run, 0.94 * 1.03, 1e-12);
    EXPECT_NEAR(first_base.power, 1.08, 1e-12);
    EXPECT_TRUE(first_base.position_synergy);
    EXPECT_NEAR(left.run, 0.94, 1e-12);
    EXPECT_EQ(profile.stats("nobody").name, "남자 선수");
    EXPECT_EQ(profile.stats("thin").run, 1.13);

    EXPECT_EQ(profile.stats().body_kind, "pitcher");
    // Choosing the character he already has still matters: it switches the body to the custom
    // kind.
    expect(profile.select_character("pitcher"), true, "선수 교체!");
    EXPECT_EQ(profile.stats().body_kind, "custom:pitcher");
    EXPECT_TRUE(profile.can_play_position("P") && !profile.can_play_position("SS"));
    expect(profile.select_character("thin"), false, "곧 합류");
    expect(profile.select_character("five_tool"), false, "보유한 선수를 선택해 주세요");
}

TEST_F(Profile, Only_retired_characters_are_sold) {
    // The sale pays 210 and only 209 fit under the limit, so it is refused whole. Match rewards
    // are cut to fit instead.
    load({{"owned", {"thin", "normal"}}, {"gold", DemoProfile::GOLD_LIMIT - 209}});
    expect(profile.sell_character("thin"), false, "코인 한도 초과");
    profile.gold = 0;
    expect(profile.sell_character("normal"), false, "영입한 선수는 계속 보유합니다");
    expect(profile.sell_character("stocky"), false, "없는 선수");
    expect(profile.sell_character("thin"), true, "판매 완료");
    EXPECT_EQ(profile.gold, 210);
    load({{"owned", {"thin"}}});
    expect(profile.sell_character("thin"), false, "마지막 선수는 못 팝니다");
}

TEST_F(Profile, The_best_player_for_a_place_is_the_most_trained) {
    load({{"diamonds", 9000}, {"gold", 9000}});
    EXPECT_EQ(profile.best_player("C"), "catcher");
    EXPECT_EQ(profile.best_player("CF"), "normal");
    for (const char* item : {"char_veteran_catcher", "char_five_tool"}) profile.shop_buy(item);
    EXPECT_EQ(profile.best_player("C"), "veteran_catcher");
    EXPECT_EQ(profile.best_player("CF"), "five_tool");
    // With nobody trained, the one whose own place it is comes first. A single level for five_tool
    // is enough to overturn that below.
    EXPECT_EQ(profile.best_player("SS"), "normal") << "his own place";
    profile.select_character("five_tool");
    profile.upgrade("run");
    EXPECT_EQ(profile.best_player("SS"), "five_tool");
    EXPECT_EQ(profile.best_player("P"), "pitcher");
}

// ---------------------------------------------------------------- coins and diamonds

TEST_F(Profile, Matches_pay_once_and_diamonds_three_times_a_day) {
    load({{"gold", 0}});
    expect(profile.record_match("win", "1", 5, 1), true, "경기 보상 +160 코인 · 다이아 +3");
    // Five hits show as 3, since progress stops at the quest's goal.
    EXPECT_EQ(profile.quest_state("hits")->progress, 3);
    // The match id decides, so the same match cannot pay again.
    EXPECT_TRUE(profile.record_match("win", "1", 5, 1).duplicate);
    expect(profile.record_match("practice", "x", 0, 0), false, "끝까지 해야 보상");
    profile.record_match("draw", "2", 0, 0);
    profile.record_match("loss", "3", -5, 0);
    // The fourth match of the day still pays coins but no diamonds. The repeat and the practice
    // above did not use up any of the three.
    expect(profile.record_match("loss", "4", 0, 0), true, "경기 보상 +120 코인 · 다이아 +0");
    // The losing match with -5 hits still pays its 120.
    EXPECT_EQ(profile.gold, 160 + 140 + 120 + 120);
    EXPECT_EQ(profile.diamonds, 9);
    EXPECT_EQ(profile.games, 4);
    EXPECT_EQ(profile.wins, 1);
    // From noon this lands exactly on midnight, which resets the diamond count and the quests.
    now += 12 * HOUR;
    EXPECT_EQ(profile.record_match("win", "5", 0, 0).diamonds, 3) << "after midnight";
    EXPECT_EQ(profile.quest_state("hits")->progress, 0);
    expect(profile.claim_quest("match"), true, "퀘스트 보상 +120 코인 · 다이아 +3");
    expect(profile.claim_quest("match"), false, "이미 받은 보상");
    expect(profile.claim_quest("none"), false, "퀘스트를 찾을 수 없습니다");
    // Only 49 coins fit, so the reward is cut to that and the message names what was really paid.
    profile.gold = DemoProfile::GOLD_LIMIT - 49;
    expect(profile.record_match("win", "6", 0, 0), true, "경기 보상 +49 코인 · 다이아 +3");
}

TEST_F(Profile, Attendance_pays_in_rounds_of_seven) {
    load({{"gold", 0}});
    now = NOON + 12 * HOUR - 60;  // 23:59
    int64_t owned_before = 0;
    // The eighth claim pays 60 again because a new round begins.
    for (int64_t coins : {60, 80, 100, 120, 140, 180, 250, 60}) {
        const ProfileResult result = profile.claim_attendance();
        EXPECT_EQ(result.reward, coins);
        EXPECT_EQ(result.gold, owned_before + coins);
        EXPECT_EQ(result.skin, coins == 250 ? "attendance_navy" : "");
        EXPECT_TRUE(coins != 250 || result.message == "출석 보상 +250 코인 · 다이아 +20 · 네이비 글러브 획득");
        owned_before = result.gold;
        expect(profile.claim_attendance(), false, "오늘 출석 보상을 받았습니다");
        // After the first claim two minutes are enough to reach the next date, so the rule goes by
        // calendar day and not by 24 hours passed.
        now += coins == 60 ? 120 : 24 * HOUR;  // from 23:59 to 00:01 is a day
    }
    EXPECT_EQ(character_appearance::active_skin(), "attendance_navy");
    // The next claim is the fourteenth, the last of a second round: it pays 250 again but brings
    // no second glove.
    profile.attendance_state.count = 13;
    now += 24 * HOUR;
    EXPECT_EQ(profile.claim_attendance().message, "출석 보상 +250 코인 · 다이아 +20") << "the glove comes once";
}

TEST_F(Profile, A_clock_that_was_wrong_once_costs_a_day_of_rewards_at_most) {
    const int64_t today = (NOON + 9 * HOUR) / 86400;
    // A stored date three days or more ahead is taken as a clock error and corrected on loading.
    for (const int64_t ahead : {3, 400}) {
        now = NOON;
        load({{"day", today + ahead}, {"attendance_state", {{"count", 5}, {"last_day", today + ahead}}}});
        EXPECT_FALSE(profile.attendance().ready);
        now += 24 * HOUR;  // he only looks in once a day
        DemoProfile next;
        next.clock = profile.clock;
        // The first load must already have written the correction. A day later a date that was 3
        // ahead would be only 2 ahead, which merely waits, and the claim would fail.
        ASSERT_TRUE(next.load_profile(profile.save_path));
        EXPECT_EQ(next.day, today + 1);
        EXPECT_TRUE(next.claim_attendance().ok);
    }
    load({{"day", today + 2}, {"attendance_state", {{"count", 5}, {"last_day", today + 2}}}});
    EXPECT_EQ(profile.day, today + 2) << "set back by a day or two it only waits";
    EXPECT_FALSE(profile.attendance().ready);
}

TEST_F(Profile, Diamonds_are_exchanged_and_spent_as_owned) {
    // One diamond short of the 600 the pack costs, so the single diamond added below makes the
    // difference.
    load({{"diamonds", 599}, {"gold", 0}});
    expect(profile.exchange_diamonds_for_coins("coins_12000"), false, "다이아가 부족합니다");
    expect(profile.exchange_diamonds_for_coins("diamonds_100"), false, "교환 상품을 찾을 수 없습니다");
    EXPECT_TRUE(profile.add_diamonds(0).ok);
    // Adding nothing succeeds, but no change is announced.
    EXPECT_EQ(changes, 0);
    profile.add_diamonds(1);
    expect(profile.exchange_diamonds_for_coins("coins_12000"), true, "600 다이아 → 12000 코인 교환 완료");
    EXPECT_EQ(profile.diamonds, 0);
    expect(profile.spend_diamonds(1), false, "다이아가 부족해요");
    expect(profile.spend_diamonds(-1), false, "사용할 다이아 수량을 확인해 주세요");
    // The largest possible amount must end at the limit and not overflow when added to the
    // balance.
    profile.add_diamonds(INT64_MAX);
    EXPECT_EQ(profile.diamonds, DemoProfile::DIAMOND_LIMIT);
    profile.gold = DemoProfile::GOLD_LIMIT;
    expect(profile.exchange_diamonds_for_coins("coins_1000"), false, "코인 보유 한도를 초과합니다");
}

TEST_F(Profile, The_first_promotion_pays_once_and_never_afterwards) {
    load({{"economy_version", 0}});
    // A career already at 1 on the first call earns nothing, and neither does any later step. Only
    // a profile first seen at 0 gets the 30, and only once.
    EXPECT_EQ(profile.reconcile_economy(1).diamonds, 0);
    EXPECT_EQ(profile.reconcile_economy(2).diamonds, 0);
    load({{"economy_version", 0}});
    EXPECT_EQ(profile.reconcile_economy(0).diamonds, 0);
    EXPECT_EQ(profile.reconcile_economy(1).diamonds, 30);
    EXPECT_EQ(profile.reconcile_economy(1).diamonds, 0);
}

// ---------------------------------------------------------------- pitches, options, shop

TEST_F(Profile, A_sidearm_pitch_needs_a_sidearm_form) {
    load({{"diamonds", 1000}});
    expect(profile.shop_buy("pitch_card_2"), false, "이미 보유한 상품");
    expect(profile.shop_buy("pitch_card_11"), true, "업슛 카드 구매 완료");
    // A signature pitch needs only the card, while the loadout also asks whether the current form
    // can throw it.
    expect(profile.set_signature_pitch(11), true, "결정구 장착!");
    expect(profile.set_pitch_loadout(std::array{11, 0, 1, 2}), false, "업슛은(는) 쓸 수 없어요");
    PitchForm sidearm;
    sidearm.arm_slot = 2;
    // Saved through a separate object, and the profile takes notice at its next call, with no
    // reload.
    PitchFormProfile().save_form(1, sidearm);
    expect(profile.set_pitch_loadout(std::array{11, 0, 1, 2}), true, "구종 저장");
    EXPECT_EQ(profile.available_pitch_types(), (std::vector{11, 0, 1, 2}));
    PitchFormProfile().save_form(0, {});
    // Back on the ordinary form the loadout keeps pitch 11, but it is left out of what can be
    // thrown, so three remain.
    EXPECT_EQ(profile.available_pitch_types(), (std::vector{0, 1, 2}));

    expect(profile.set_pitch_loadout(std::array{0, 1, 2}), false, "구종 4개를 고르세요");
    expect(profile.set_pitch_loadout(std::array{0, 1, 1, 2}), false, "서로 다른 구종 4개를 골라 주세요");
    // KINDS is one past the last valid kind.
    expect(profile.set_pitch_loadout(std::array{0, 1, 2, pitch_physics::KINDS}), false, "서로 다른 구종 4개를 골라 주세요");
    expect(profile.set_signature_pitch(5), false, "쓸 수 있는 결정구를 고르세요");
    for (int kind : {-1, 4, pitch_physics::KINDS}) EXPECT_FALSE(profile.is_pitch_unlocked(kind)) << kind;
}

TEST_F(Profile, Options_take_only_what_exists) {
    load({});
    // A blank name is refused when typed in, whereas a blank one found in a file is replaced by
    // the default.
    expect(profile.set_identity("  ", "팀", "KR", ""), false, "선수 닉네임을 입력해 주세요");
    expect(profile.set_identity("a", "\n", "KR", ""), false, "팀 이름을 입력해 주세요");
    expect(profile.set_identity("a", "b", "KR", "old"), false, "연령대를 선택해 주세요");
    expect(profile.set_identity("a", "b", " jp ", ""), true, "프로필 저장");
    EXPECT_EQ(profile.country_code, "JP");
    expect(profile.set_stadium("moon"), false, "구장을 선택해 주세요");
    expect(profile.set_difficulty(3), false, "난이도 선택");
    expect(profile.set_grip_mode(""), false, "그립 선택");
    expect(profile.set_pitchcom_mode("umpire"), false, "피치컴 콜 선택");
    expect(profile.equip_skin("attendance_navy"), false, "아직 획득하지 않은 장비입니다");
    expect(profile.equip_skin(""), true, "장비 색상 적용");
    EXPECT_FALSE(profile.mark_tutorial_seen("DH"));
    // Marking it a second time is still a success.
    EXPECT_TRUE(profile.mark_onboarding_seen() && profile.mark_onboarding_seen());
    EXPECT_EQ(profile.diamonds, 100);
}

TEST_F(Profile, A_pitchers_career_only_grows) {
    load({});
    PitcherStats career;
    career.total_pitches = career.pitch_usage[0] = 30;
    career.strikeouts = 4;
    expect(profile.record_pitcher_game("", career), false, "경기 기록을 확인할 수 없습니다");
    expect(profile.record_pitcher_game("m", career), true, "투수 기록을 저장했습니다");
    EXPECT_TRUE(profile.record_pitcher_game("m", career).duplicate);
    career.strikeouts = 3;
    // Totals run over the whole career, so strikeouts falling from 4 to 3 mean the record is out
    // of date.
    expect(profile.record_pitcher_game("n", career), false, "이전 경기보다 오래된 투수 기록입니다");
    career.total_pitches = 31;
    // Strikeouts are still too low here, but 31 pitches against a usage of 30 is reported first: a
    // record must add up before it is compared with the old one.
    expect(profile.record_pitcher_game("n", career), false, "투수 기록을 확인할 수 없습니다");
    EXPECT_EQ(profile.pitcher_career.strikeouts, 4);
}

TEST_F(Profile, What_is_worn_reaches_the_models) {
    load({{"diamonds", 2000}});
    expect(profile.shop_equip("cleats_low"), false, "먼저 구매해 주세요");
    for (const char* item : {"cleats_low", "cleats_mid", "bat_walnut_04", "pitch_card_4"})
        EXPECT_TRUE(profile.shop_buy(item).ok) << item;
    EXPECT_FALSE(profile.shop_is_equipped("bat_walnut_04")) << "buying is not wearing";
    // Compared with a fresh reading, since earlier tests may have moved the global counter.
    const int revision = character_appearance::revision();
    expect(profile.shop_equip("bat_walnut_04"), true, "월넛 프로 적용");
    EXPECT_EQ(shop_catalog::active_bat, "bat_walnut_04");
    EXPECT_GT(character_appearance::revision(), revision);
    profile.shop_equip("cleats_low");
    profile.shop_equip("cleats_mid");
    // Both pairs share one slot, so the later one replaces the earlier.
    EXPECT_EQ(shop_catalog::active_gear().at("cleats"), "cleats_mid");
    expect(profile.shop_equip("pitch_card_4"), false, "장비 슬롯을 확인해 주세요");
    expect(profile.shop_unequip("glove"), false, "해제할 수 없는 슬롯");
    // Taking off something that is not worn succeeds, while the glove slot may never be empty.
    expect(profile.shop_unequip("eyewear"), true, "선글라스 해제");

    Appearance barefoot;
    barefoot.equipment.shoes = false;
    barefoot.base = "five_tool";
    expect(profile.set_custom_appearance(barefoot), false, "캐릭터 상점에서 먼저 영입해 주세요");
    expect(profile.shop_buy("char_five_tool"), true, "파이브툴 구매 완료");
    expect(profile.set_custom_appearance(barefoot), true, "의상·장비 저장");
    // Without shoes in the look the cleats are not passed on to the models, although they were put
    // on above.
    EXPECT_FALSE(shop_catalog::active_gear().contains("cleats"));
    EXPECT_EQ(profile.selected_character, "five_tool");
    EXPECT_EQ(character_appearance::active().base, "five_tool");
}

TEST(ShopCatalog, Every_item_can_be_bought_and_used) {
    std::set<std::string_view> ids;
    for (const ShopItem& item : shop_catalog::items()) {
        // insert() reports false for an id seen before, so repeated ids fail here.
        EXPECT_TRUE(ids.insert(item.id).second) << item.id;
        EXPECT_GE(item.price, 0) << item.id;
        // Each kind of item has its own condition: cards and characters need an id that matches
        // their value, and the rest a slot in which they can be worn.
        const bool usable = item.slot == "pitch_card" ? item.id == "pitch_card_" + std::to_string(item.pitch_kind)
                            : item.slot == "character"
                                ? item.id == "char_" + std::string(item.value)
                                : item.slot == "bat" || item.slot == "glove" || shop_catalog::gear_slot(item.slot);
        EXPECT_TRUE(usable) << item.id;
    }
    for (std::string_view id : shop_catalog::STARTER) EXPECT_EQ(shop_catalog::find(id)->price, 0) << id;
    // The rate is the one used above: 600 diamonds for 12000 coins, or 20 each.
    for (const auto& pack : monetization_catalog::COIN_PACKS)
        EXPECT_EQ(pack.coins, pack.diamonds * monetization_catalog::COINS_PER_DIAMOND);
    // The price follows from the paid diamonds alone.
    for (const auto& pack : monetization_catalog::DIAMOND_PACKS)
        EXPECT_EQ(pack.krw, monetization_catalog::reference_krw(pack.paid));
}
