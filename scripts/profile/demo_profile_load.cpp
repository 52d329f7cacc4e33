// Whatever lies in the profile file becomes a sound profile, value by value, or the file is set aside.
#include <algorithm>
#include <cmath>

#include "engine/core/text.h"
#include "engine/io/files.h"
#include "engine/io/json.h"
#include "scripts/ball/pitch_physics.h"
#include "scripts/ball/stadium_definitions.h"
#include "scripts/profile/demo_profile.h"

namespace json = engine::json;
using engine::clamp;
using engine::Error;
using engine::Json;

// Reads the stored profile and rebuilds the record from it, so that the rest of the class can rely
// on its ranges and cross-references. load_profile resets the record, reads and parses the text
// and checks the version, then _repair takes the values group by group. A poor value is mostly
// clamped, dropped or replaced by a default, while a pitcher career is taken whole or not at all.
// The cleaning helpers also serve the setters, so a choice made in play meets the same rules as a
// loaded one.
static constexpr int64_t SIZE_LIMIT = 32 * 1024 * 1024;
// Counted in characters, not bytes. record_pitcher_game refuses ids above the same 200, so an id
// it accepts is not dropped at the next load.
static constexpr size_t LONGEST_MATCH_ID = 200;

bool DemoProfile::load_profile() { return load_profile(engine::files::user_path("demo_profile.json")); }

// Gives true for a sound file and also when there is none, as at a first start. It gives false,
// with last_error set, when a file was there but could not be read, parsed or matched to
// FORMAT_VERSION; the player then has a new profile.
bool DemoProfile::load_profile(const std::filesystem::path& path) {
    // Resets only the ProfileRecord part. The path, the error and the read-only mark are set by
    // hand below, before anything can be saved.
    static_cast<ProfileRecord&>(*this) = ProfileRecord();
    save_path = path;
    last_error.clear();
    read_only = false;

    std::string text;
    const Error error = engine::files::read_text(path, text, SIZE_LIMIT);
    const auto stored = error == Error::ok ? json::parse(text) : std::nullopt;
    // A file of another version is treated like an unreadable one; nothing is converted here.
    if (stored && json::whole(json::at(*stored, "version")) == FORMAT_VERSION) {
        _repair(*stored);
        // Written back at once only if the day has moved on; repairs alone do not cause a save.
        if (_advance_day()) save_profile();
        _activate_appearance();
        return true;
    }
    // Has to come before save_profile, as save_path already names this file. It also covers text
    // that was read well but did not parse.
    if (error != Error::not_found) engine::files::set_aside(path);
    _advance_day();
    if (!save_profile()) {  // who cannot be written down at all plays all the same
        engine::files::forgo_user_root(Error::cannot_write);
        save_profile();
    }
    if (error == Error::not_found) return true;
    last_error = "저장 데이터를 확인할 수 없어 원본을 보존했습니다";
    return false;
}

// ---------------------------------------------------------------- rules for single values

// Names are shown in one line, among other texts: no control characters, line ends or marks that turn the direction.
std::string DemoProfile::_clean_team_name(std::string_view name) {
    std::u32string kept;
    for (char32_t c : engine::to_utf32(engine::trimmed(name))) {
        // Besides the ASCII control characters these are the Unicode line and paragraph separators
        // and the marks that embed, override or isolate a text direction.
        const bool hidden = c < 32 || c == 127 || (c >= 0x2028 && c <= 0x202e) || (c >= 0x2066 && c <= 0x2069);
        // Runs of spaces shrink to one. Hidden characters are dropped first, so a space, a tab and
        // a space between two words also leave a single space.
        if (!hidden && !(c == ' ' && kept.ends_with(' '))) kept.push_back(c);
    }
    // Trimmed a second time because a dropped mark at the edge may have stood before a space. The
    // result can be empty; set_identity refuses that, and _repair_person puts in the default name.
    return engine::first_characters(engine::trimmed(engine::to_utf8(kept)), 12);
}

// Any two ASCII letters pass, whether or not such a country exists: " us " becomes "US", while
// "USA" or an empty text becomes "KR".
std::string DemoProfile::_clean_country(std::string_view country) {
    const std::string code = engine::upper_ascii(engine::trimmed(country));
    const bool sound =
        code.size() == 2 && std::all_of(code.begin(), code.end(), [](char c) { return c >= 'A' && c <= 'Z'; });
    return sound ? code : "KR";
}

// Changes nothing itself; it returns the four slots. The wanted kinds come first in their order,
// without locked or repeated ones, and base kinds fill the gaps. If two wanted kinds are kept, the
// first two base kinds not yet among them follow. It reads pitch_unlocks, which must be set
// before.
std::array<int, 4> DemoProfile::_set_loadout(std::span<const int> kinds) const {
    std::array<int, 4> loadout{};
    size_t count = 0;
    const auto keep = [&](int kind) {
        // The search ends at the filled part. The free slots hold 0, so searching all four would
        // make kind 0 look as if it were already chosen.
        const auto end = loadout.begin() + long(count);
        if (count < loadout.size() && is_pitch_unlocked(kind) && std::find(loadout.begin(), end, kind) == end)
            loadout[count++] = kind;
    };
    for (int kind : kinds) keep(kind);
    for (int kind : pitch_physics::BASE_KINDS) keep(kind);
    return loadout;
}

// Upper bound for single counts, far below the int64_t limit, so the pitches of a career can be
// added up without overflow. A career above it is rejected, while the number of games is clamped
// to it.
static constexpr int64_t MOST_COUNTED = 100'000'000;

// Uses the keys that _clean_pitcher_career reads, so record_pitcher_game can send a live career
// through the same checks as a stored one. A counter missing from PITCHER_COUNTS would be neither
// written nor compared.
Json career_to_json(const PitcherStats& career) {
    Json out = Json::object();
    for (const PitcherCount& counter : PITCHER_COUNTS) out[counter.name] = career.*counter.field;
    out["pitch_usage"] = career.pitch_usage;
    out["earned_runs_known"] = career.earned_runs_known;
    return out;
}

// True as soon as one counter is lower, so this is no ordering: 10 and 5 against 8 and 6 is less
// in both directions. Pitch usage is not compared.
bool counts_less(const PitcherStats& career, const PitcherStats& other) {
    return std::any_of(PITCHER_COUNTS.begin(), PITCHER_COUNTS.end(),
                       [&](const PitcherCount& counter) { return career.*counter.field < other.*counter.field; });
}

// All or nothing: one bad count rejects the whole career, since its numbers must agree with each
// other. A missing counter keeps its default, but pitch_usage has to be there.
std::optional<PitcherStats> DemoProfile::_clean_pitcher_career(const Json& stored) {
    if (!stored.is_object() || stored.empty()) return {};
    const auto is_count = [](const Json& value) {
        return json::is_whole(value) && json::whole(value) >= 0 && json::whole(value) <= MOST_COUNTED;
    };
    PitcherStats career;
    for (const PitcherCount& counter : PITCHER_COUNTS) {
        if (!stored.contains(counter.name)) continue;
        if (!is_count(stored[counter.name])) return {};
        career.*counter.field = json::whole(stored[counter.name]);
    }
    const Json& usage = json::at(stored, "pitch_usage");
    // A list shorter than the present number of kinds is accepted from 4 entries on; the kinds it
    // lacks keep their default.
    if (!usage.is_array() || usage.size() < 4 || usage.size() > career.pitch_usage.size()) return {};
    int64_t thrown = 0;
    for (size_t kind = 0; kind < usage.size(); ++kind) {
        if (!is_count(usage[kind])) return {};
        // Stores the count and adds it to the sum in one go.
        thrown += career.pitch_usage[kind] = json::whole(usage[kind]);
    }
    // Each pitch belongs to one kind: 30, 10, 5 and 5 need a total of 50, and 51 rejects the
    // career. Earned runs are part of the runs allowed and cannot exceed them.
    if (thrown != career.total_pitches || career.earned_runs > career.runs_allowed) return {};
    const Json& known = json::at(stored, "earned_runs_known");
    if (!known.is_null() && !known.is_boolean()) return {};
    // The stored mark alone is not enough. With 3 runs allowed and no earned_runs entry the split
    // is unknown; with no runs allowed it is known to be zero.
    career.earned_runs_known = json::is_true(known) && (stored.contains("earned_runs") || career.runs_allowed == 0);
    return career;
}

// ---------------------------------------------------------------- the whole record

namespace {

// Keys of a map whose value is exactly true, as far as they are allowed.
template <class Allowed> ProfileRecord::Names true_keys(const Json& map, Allowed allowed) {
    ProfileRecord::Names names;
    if (!map.is_object()) return names;
    for (const auto& [key, value] : map.items()) {
        if (json::is_true(value) && allowed(key)) names.insert(key);
    }
    return names;
}

template <class List>
bool holds(const List& list, std::string_view value) {
    return std::find(list.begin(), list.end(), value) != list.end();
}

// One row of upgrades in the order of STAT_IDS. The clamp comes before the cast to int, so a huge
// stored number ends at MAX_LEVEL instead of wrapping.
std::array<int, 5> levels(const Json& row) {
    std::array<int, 5> out{};
    for (size_t i = 0; i < out.size(); ++i) {
        out[i] =
            int(clamp<int64_t>(json::whole(json::at(row, balance_rules::STAT_IDS[i])), 0, balance_rules::MAX_LEVEL));
    }
    return out;
}

}  // namespace

// A view of the parsed file for the repair steps. It holds a reference, so the Json must outlive
// it.
struct DemoProfile::Stored {
    const Json& file;
    // Tells a key that is absent from one with a poor value; several steps below take an absent
    // key as the sign of a file that never had that setting.
    bool has(std::string_view key) const { return file.contains(key); }
    const Json& value(std::string_view key) const { return json::at(file, key); }
    // The fallback is clamped too. A value that is whole but out of range goes to the nearer end
    // and not to the fallback: gold of -20 becomes 0, not 500.
    int64_t whole(std::string_view key, int64_t fallback, int64_t low, int64_t high) const {
        return clamp(json::whole(value(key), fallback), low, high);
    }
    std::string text(std::string_view key, std::string_view fallback = "") const {
        return json::text(value(key), fallback);
    }
    bool flag(std::string_view key) const { return json::is_true(value(key)); }
};

// The order matters: later values are checked against earlier ones.
void DemoProfile::_repair(const Json& file) {
    const Stored stored{file};
    economy_version = int(stored.whole("economy_version", 0, 0, balance_rules::ECONOMY_VERSION));
    first_promotion_bonus_claimed = stored.flag("first_promotion_bonus_claimed");
    gold = stored.whole("gold", 500, 0, GOLD_LIMIT);
    diamonds = stored.whole("diamonds", 0, 0, DIAMOND_LIMIT);
    _repair_items(stored);
    _repair_person(stored);
    _repair_pitches(stored);
    // Comes after _repair_person, whose custom_appearance may decide the selected character.
    _repair_characters(stored);
    _repair_days(stored);
    difficulty = int(stored.whole("difficulty", 1, 0, 2));
    grip_mode = stored.text("grip_mode") == "short" ? "short" : "long";
    onboarding_completed = stored.flag("onboarding_completed");
    tutorials_seen =
        true_keys(stored.value("tutorials_seen"), [](const std::string& key) { return holds(TUTORIALS, key); });
    // Leaves the function, so a new value to be read belongs above this line.
    if (!stored.value("club_deals").is_array()) return;
    for (const Json& deal : stored.value("club_deals")) {
        // The texts are kept as they are, because end_club_deal finds a deal by comparing it as a
        // whole.
        club_deals.push_back({json::text(json::at(deal, "id")), json::text(json::at(deal, "account")),
                              clamp<int64_t>(json::whole(json::at(deal, "price")), 0, DIAMOND_LIMIT),
                              json::text(json::at(deal, "message"))});
    }
}

// Ignores items the catalog does not know and those already owned, so callers may pass any text
// and shop_owned gets no repeats.
void DemoProfile::_own_item(std::string_view item) {
    if (shop_catalog::find(item) && !_owns_item(item)) shop_owned.emplace_back(item);
}

// A file that lists no items has three of them.
void DemoProfile::_repair_items(const Stored& stored) {
    // An empty array is still a list and grants nothing; the three items come only when the value
    // is missing or no array.
    if (stored.value("shop_owned").is_array()) {
        for (const Json& item : stored.value("shop_owned")) _own_item(json::text(item));
    } else {
        for (const char* item : {"char_five_tool", "char_power_slugger", "glove_kesto"}) _own_item(item);
    }
    equipped_bat = stored.text("equipped_bat");
    if (!_fits(equipped_bat, "bat")) equipped_bat = "bat_natural";
    const std::string base = json::text(json::at(stored.value("custom_appearance"), "base"));
    // A file from before the shop list whose look is based on a modular kind keeps its glove:
    // glove_kesto is among the three items granted above.
    const bool wore_kesto = !stored.has("shop_owned") && modular_equipment::is_kind(base);
    equipped_glove = stored.has("equipped_glove") ? stored.text("equipped_glove")
                     : wore_kesto                 ? "glove_kesto"
                                                  : "glove_default";
    if (!_fits(equipped_glove, "glove")) equipped_glove = "glove_default";
    gear_options.sliding_hand = json::at(stored.value("gear_options"), "sliding_hand") == "R" ? "R" : "L";
    // Without the key the gear of a new profile stays. With it the default gear is cleared first,
    // so a slot that is missing or does not fit ends up empty.
    if (!stored.has("equipped_gear")) return;
    equipped_gear.clear();
    for (const auto& slot : shop_catalog::GEAR_SLOTS) {
        const std::string item = json::text(json::at(stored.value("equipped_gear"), slot.id));
        if (_fits(item, slot.id)) equipped_gear[std::string(slot.id)] = item;
    }
}

void DemoProfile::_repair_person(const Stored& stored) {
    // Takes the first key that exists, even if its text is empty; a later one is not tried then.
    const std::string any_name = stored.text(stored.has("team_name")  ? "team_name"
                                             : stored.has("nickname") ? "nickname"
                                                                      : "player_name");
    team_name = _clean_team_name(any_name);
    player_name = _clean_team_name(stored.has("player_name") ? stored.text("player_name") : any_name);
    // Decided before the default name goes in below, or an empty name would count as confirmed. A
    // file with a name but without this flag counts as confirmed.
    identity_confirmed =
        !team_name.empty() && (!stored.has("identity_confirmed") || stored.flag("identity_confirmed"));
    if (team_name.empty()) team_name = ProfileRecord().team_name;
    country_code = _clean_country(stored.text("country_code"));
    age_band = holds(AGE_BANDS, stored.text("age_band")) ? stored.text("age_band") : "";
    profile_public = stored.flag("profile_public");
    stadium_id = stadium_definitions::valid_id(stored.text("stadium_id"));
    cosmetic_unlocks = true_keys(stored.value("cosmetic_unlocks"),
                                 [](const std::string& key) { return key == attendance_rewards::SKIN; });
    // Needs cosmetic_unlocks from the step above: a skin that is not unlocked is taken off.
    equipped_skin = cosmetic_unlocks.contains(stored.text("equipped_skin")) ? stored.text("equipped_skin") : "";
    constexpr const char* CREATED = "character_creation_completed";
    // Files without this key use their stored identity_confirmed flag, not the member worked out
    // above.
    character_creation_completed = stored.flag(stored.has(CREATED) ? CREATED : "identity_confirmed");
    custom_appearance = character_appearance::sanitize(stored.value("custom_appearance"));
}

void DemoProfile::_repair_pitches(const Stored& stored) {
    // Kinds below 4 have no entry in the file. The key of kind 4 is "sweeper", that of kind 5 is
    // "k5", and so on.
    for (size_t kind = 4; kind < pitch_unlocks.size(); ++kind) {
        const std::string key = kind == 4 ? "sweeper" : "k" + std::to_string(kind);
        pitch_unlocks[kind] = json::is_true(json::at(stored.value("pitch_unlocks"), key));
    }
    // What is no whole number becomes -1 and what is too large becomes KINDS. Both lie outside 0
    // to KINDS - 1, so _set_loadout drops them, and the cast to int cannot wrap.
    std::vector<int> kinds;
    if (stored.value("pitch_loadout").is_array()) {
        for (const Json& kind : stored.value("pitch_loadout"))
            kinds.push_back(int(clamp<int64_t>(json::whole(kind, -1), -1, pitch_physics::KINDS)));
    }
    pitch_loadout = _set_loadout(kinds);
    signature_pitch = int(stored.whole("signature_pitch", 0, 0, pitch_physics::KINDS - 1));
    // Relies on pitch_unlocks being filled above, as does the loadout.
    if (!is_pitch_unlocked(signature_pitch)) signature_pitch = 0;
    pitchcom_mode = stored.text("pitchcom_mode") == "catcher" ? "catcher" : "pitcher";
    pitcher_career = _clean_pitcher_career(stored.value("pitcher_career")).value_or(PitcherStats());
    pitcher_recorded_games = true_keys(stored.value("pitcher_recorded_games"), [](const std::string& id) {
        return !id.empty() && engine::character_count(id) <= LONGEST_MATCH_ID;
    });
}

void DemoProfile::_repair_characters(const Stored& stored) {
    // Clears the default first, so the list holds just the known ids of the file, each once, or
    // "normal" if none is left.
    owned.clear();
    if (stored.value("owned").is_array()) {
        for (const Json& item : stored.value("owned")) {
            const std::string id = json::text(item);
            if (balance_rules::character_index(id) >= 0 && !holds(owned, id)) owned.push_back(id);
        }
    }
    if (owned.empty()) owned = {"normal"};
    for (const std::string& id : owned) {
        // Each playable character also gets its shop item, so "normal" asks for "char_normal";
        // _own_item skips it if the catalog has no such entry.
        if (balance_rules::is_playable(id)) _own_item("char_" + id);
    }
    selected_character = stored.text("selected_character", "normal");
    // An enabled custom look wins over the stored selection. The check below still applies, and
    // the base is then set to the result, so the two always agree afterwards.
    if (custom_appearance.enabled && _owns_character(custom_appearance.base))
        selected_character = custom_appearance.base;
    if (!balance_rules::is_playable(selected_character) || !_owns_character(selected_character))
        selected_character = "normal";
    custom_appearance.base = selected_character;

    const Json& rows = stored.value("upgrades");
    for (size_t i = 0; i < upgrades.size(); ++i) upgrades[i] = levels(json::at(rows, balance_rules::CHARACTERS[i].id));
    if (!rows.is_object()) return;
    // A sold character without a row has the levels of the normal one.
    for (std::string_view id : modular_equipment::KINDS) {
        // A row that is there is kept, even if it is all zeros. The copies are made before the
        // bodies below are merged, so they hold the levels of the normal row alone.
        if (!json::at(rows, id).is_object() && _owns_character(id))
            upgrades[size_t(balance_rules::character_index(id))] = upgrades[0];
    }
    // Rows of bodies that nobody can choose count for the normal one.
    for (const char* body : {"female", "photo_174_90"}) {
        const auto row = levels(json::at(rows, body));
        // Merged stat by stat, keeping the higher level and not the sum: 3 and 1 with 2 and 4 give
        // 3 and 4.
        for (size_t stat = 0; stat < row.size(); ++stat) upgrades[0][stat] = std::max(upgrades[0][stat], row[stat]);
    }
}

void DemoProfile::_repair_days(const Stored& stored) {
    day = stored.whole("day", 0, 0, INT64_MAX);
    attendance_state = attendance_rewards::sanitize(stored.value("attendance_state"));
    for (size_t i = 0; i < QUESTS.size(); ++i) {
        // Held between 0 and the target, the same range record_match keeps.
        quest_progress[i] =
            clamp<int64_t>(json::whole(json::at(stored.value("quest_progress"), QUESTS[i].id)), 0, QUESTS[i].target);
        quest_claimed[i] = json::is_true(json::at(stored.value("quest_claimed"), QUESTS[i].id));
    }
    // Stands in for a missing match_diamond_count: matches rewarded on the stored day are counted.
    // Two such matches give 2, or the daily limit if that is lower, so the day's diamonds are not
    // handed out afresh.
    int64_t matches_that_day = 0;
    if (stored.value("finished_matches").is_object()) {
        for (const auto& [id, reward_day] : stored.value("finished_matches").items()) {
            finished_matches[id] = json::whole(reward_day);
            matches_that_day += json::whole(reward_day) == json::whole(stored.value("day"));
        }
    }
    match_diamond_count =
        int(stored.whole("match_diamond_count", matches_that_day, 0, balance_rules::DAILY_MATCH_DIAMONDS));
    games = stored.whole("games", 0, 0, MOST_COUNTED);
    // Bounded by the games read just before, so wins cannot exceed them.
    wins = stored.whole("wins", 0, 0, games);
}
