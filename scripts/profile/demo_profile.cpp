/*
 * Writes the profile record to its file and holds the rules the operations share: commit or roll
 * back, publishing what is worn, the Korean day, payment limits and ownership. An operation that
 * goes through _change copies the record, writes its fields, publishes the look and ends in
 * _commit, which saves and then signals, or puts the copy back. The day refresh does not pass
 * through _commit: it saves and signals by itself.
 */
#include "scripts/profile/demo_profile.h"

#include <algorithm>

#include "engine/io/files.h"
#include "engine/io/json.h"
#include "engine/os/device.h"

namespace json = engine::json;
using engine::Json;

DemoProfile::DemoProfile()
    : save_path(engine::files::user_path("demo_profile.json")),
      clock([] { return int64_t(engine::clocks::unix_seconds()); }) {}

// ---------------------------------------------------------------- file

namespace {

// Appends without looking for the key first: the lists of matches grow for years.
template <class Value> void append(Json& object, std::string_view key, Value&& value) {
    // The key must not be in the object yet, or it would stand there twice. The callers take
    // theirs from a set, a map or the distinct names of unlock_keys.
    object.get_ref<Json::object_t&>().emplace_back(std::string(key), std::forward<Value>(value));
}

template <class Names> Json flags(const Names& names) {
    Json out = Json::object();
    for (const auto& name : names) append(out, name, true);
    return out;
}

std::vector<std::string> unlock_keys(const PerPitch<bool>& unlocks) {
    std::vector<std::string> keys;
    // Kinds 0 to 3 need no unlock and are left out. Kind 4 has a name of its own, the later ones
    // are numbered: kind 5 becomes "k5".
    for (size_t kind = 4; kind < unlocks.size(); ++kind) {
        if (unlocks[kind]) keys.push_back(kind == 4 ? "sweeper" : "k" + std::to_string(kind));
    }
    return keys;
}

Json levels(const ProfileRecord& record) {
    Json out = Json::object();
    for (size_t i = 0; i < balance_rules::CHARACTERS.size(); ++i) {
        Json& row = out[std::string(balance_rules::CHARACTERS[i].id)];
        for (size_t stat = 0; stat < balance_rules::STAT_IDS.size(); ++stat) {
            row[std::string(balance_rules::STAT_IDS[stat])] = record.upgrades[i][stat];
        }
    }
    return out;
}

}  // namespace

Json ProfileRecord::to_json() const {
    Json progress = Json::object(), claimed = Json::object(), matches = Json::object();
    // Progress is written for every quest, zero included, but a claim only when it is true: an id
    // absent from quest_claimed means not claimed.
    for (size_t i = 0; i < DemoProfile::QUESTS.size(); ++i) {
        const std::string id(DemoProfile::QUESTS[i].id);
        progress[id] = quest_progress[i];
        if (quest_claimed[i]) claimed[id] = true;
    }
    for (const auto& [id, reward_day] : finished_matches) append(matches, id, reward_day);

    Json record = {
        {"version", DemoProfile::FORMAT_VERSION},
        {"economy_version", economy_version},
        {"first_promotion_bonus_claimed", first_promotion_bonus_claimed},
        {"gold", gold},
        {"diamonds", diamonds},
        {"shop_owned", shop_owned},
        {"equipped_bat", equipped_bat},
        {"equipped_glove", equipped_glove},
        {"equipped_gear", equipped_gear},
        {"gear_options", {{"sliding_hand", gear_options.sliding_hand}}},
        {"team_name", team_name},
        {"player_name", player_name},
        {"country_code", country_code},
        {"age_band", age_band},
        {"profile_public", profile_public},
        {"stadium_id", stadium_id},
        {"attendance_state", {{"count", attendance_state.count}, {"last_day", attendance_state.last_day}}},
        {"cosmetic_unlocks", flags(cosmetic_unlocks)},
        {"equipped_skin", equipped_skin},
        {"custom_appearance",
         custom_appearance == Appearance() ? Json::object() : character_appearance::to_json(custom_appearance)},
        {"character_creation_completed", character_creation_completed},
        {"identity_confirmed", identity_confirmed},
        {"difficulty", difficulty},
        {"tutorials_seen", flags(tutorials_seen)},
        {"onboarding_completed", onboarding_completed},
        {"signature_pitch", signature_pitch},
        {"pitch_unlocks", flags(unlock_keys(pitch_unlocks))},
        {"pitch_loadout", pitch_loadout},
        {"pitchcom_mode", pitchcom_mode},
        {"grip_mode", grip_mode},
        {"pitcher_career", pitcher_career == PitcherStats() ? Json::object() : career_to_json(pitcher_career)},
        {"pitcher_recorded_games", flags(pitcher_recorded_games)},
        {"selected_character", selected_character},
        {"owned", owned},
        {"upgrades", levels(*this)},
        {"day", day},
        {"quest_progress", progress},
        {"quest_claimed", claimed},
        {"finished_matches", matches},
        {"match_diamond_count", match_diamond_count},
        {"games", games},
        {"wins", wins},
    };
    for (const ClubDeal& deal : club_deals) {  // mostly none
        // The key comes into being with the first deal; without one the file has no club_deals at
        // all.
        record["club_deals"].push_back(
            {{"id", deal.id}, {"account", deal.account}, {"price", deal.price}, {"message", deal.message}});
    }
    return record;
}

bool DemoProfile::save_profile() {
    // last_error is left as it was here, which is why _commit has a message of its own for a
    // read-only profile.
    if (read_only) return false;
    const engine::Error error = engine::files::write_whole(save_path, json::write(to_json()));
    last_error = error == engine::Error::ok ? "" : "진행 상황을 저장하지 못했습니다";
    return error == engine::Error::ok;
}

// ---------------------------------------------------------------- transaction

ProfileResult DemoProfile::_refuse(std::string_view message) const {
    ProfileResult result;
    result.message = message;
    result.gold = gold;
    return result;
}

ProfileResult DemoProfile::_commit(const ProfileRecord& before, std::string message, ProfileResult extra) {
    if (!save_profile()) {
        // Only the record part is put back. last_error is not in it, so the reason of the failure
        // survives, and _refuse, called afterwards, reports the restored gold.
        static_cast<ProfileRecord&>(*this) = before;
        // _change has already published the new look, so the old one must be published again.
        _activate_appearance();
        ProfileResult failed = _refuse(read_only ? "기록 보호 상태입니다" : last_error);
        failed.unsaved = true;
        return failed;
    }
    changed.emit();
    extra.ok = true;
    extra.message = std::move(message);
    extra.gold = gold;
    return extra;
}

// Both worn item ids must be in the catalogue, because the row found is dereferenced.
void DemoProfile::_activate_appearance() const {
    const auto value_of = [](const std::string& item) { return std::string(shop_catalog::find(item)->value); };
    const std::string bat = value_of(equipped_bat), glove = value_of(equipped_glove);
    const bool gear_changed = shop_catalog::activate_gear(equipped_gear, gear_options);
    // set_active compares only look and skin, so a new bat, glove or gear has to raise the
    // revision here, while the active values are still the old ones.
    if (gear_changed || bat != shop_catalog::active_bat || glove != shop_catalog::active_glove)
        character_appearance::raise_revision();
    shop_catalog::active_bat = bat;
    shop_catalog::active_glove = glove;

    // Works on a copy: a look switched on below is worn but not written into the record.
    Appearance look = custom_appearance;
    if (equipped_glove == "glove_kesto") look.enabled = true;
    // A skin is worn on a personal look. If that is off, it is switched on for the character being
    // played, not for the stored base.
    if (!equipped_skin.empty() && !look.enabled) {
        look.enabled = true;
        look.base = gameplay_character_id();
    }
    character_appearance::set_active(look, equipped_skin);
}

// ---------------------------------------------------------------- days

int64_t DemoProfile::today() const {
    constexpr int64_t KOREA = 9 * 3600, DAY = 86400;
    const int64_t seconds = clock() + KOREA;
    // Division rounds toward zero, so a negative remainder takes one more day off to round down.
    // 15:00 UTC on 1 January 1970 is 54000 + 32400 = 86400 seconds, day 1; one second before
    // Korean midnight of day 0 gives -1, not 0.
    return seconds / DAY - (seconds % DAY < 0);
}

// A clock set back by a day changes nothing until it has caught up. What lies farther ahead cannot have been: the clock
// was wrong then, and that day counts as today.
bool DemoProfile::_advance_day() {
    constexpr int64_t MOST_AHEAD = 2;
    bool corrected = false;
    // With today at 100, a stored 102 is kept and a stored 103 becomes 100. Both dates are
    // checked, since either may have been written under the wrong clock.
    for (int64_t* const stored : {&day, &attendance_state.last_day}) {
        if (*stored <= today() + MOST_AHEAD) continue;
        *stored = today();
        corrected = true;
    }
    // A corrected day now equals today, so the correction alone does not clear the daily counters;
    // only a day that really moved forward does.
    if (today() <= day) return corrected;
    day = today();
    match_diamond_count = 0;
    quest_progress = {};
    quest_claimed = {};
    return true;
}

// Answers true whenever a date moved, also with save_change false; then nothing is written or
// signalled, and that is left to the caller.
bool DemoProfile::refresh_day(bool save_change) {
    if (!_advance_day()) return false;
    if (save_change) {
        save_profile();
        changed.emit();
    }
    return true;
}

// ---------------------------------------------------------------- rules that several operations share

int64_t DemoProfile::_pay_coins(int64_t amount) {
    // Pays what still fits and returns that amount: with 99,999,900 coins, a reward of 120 pays
    // 99. gold must not be above the limit already, or the payment would turn negative.
    const int64_t paid = std::min(amount, GOLD_LIMIT - gold);
    gold += paid;
    return paid;
}

int64_t DemoProfile::_pay_diamonds(int64_t amount) {
    const int64_t paid = std::min(amount, DIAMOND_LIMIT - diamonds);
    diamonds += paid;
    return paid;
}

bool DemoProfile::_owns_item(std::string_view item) const {
    return std::find(shop_owned.begin(), shop_owned.end(), item) != shop_owned.end();
}

bool DemoProfile::_owns_character(std::string_view character) const {
    return _owns_item("char_" + std::string(character));
}

// An id the catalogue does not know fits nowhere, even if it is in the owned list.
bool DemoProfile::_fits(std::string_view item, std::string_view slot) const {
    const ShopItem* row = shop_catalog::find(item);
    return row && row->slot == slot && _owns_item(item);
}
