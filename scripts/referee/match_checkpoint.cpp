/*
 * Saves a match that stands between two plates, or is over, and brings it back. Saving goes from
 * sound() through record_of() and the encoder to the file; reading decodes the file, and
 * from_record() rebuilds the match and ends with the same sound() test. A reading that fails on
 * the way gives no match at all, never a half-filled one. summary() is separate and condenses the
 * match into the result that is shown and credited.
 */
#include "scripts/referee/match_checkpoint.h"

#include <algorithm>

#include "engine/core/text.h"
#include "engine/io/files.h"
#include "scripts/referee/match_rules_record.h"
#include "scripts/referee/match_scene.h"

using engine::List;
using engine::Record;
using engine::Value;
namespace files = engine::files;

namespace {

constexpr std::array<std::string_view, 8> CHARACTERS = {"normal", "pitcher", "catcher", "five_tool", "power_slugger",
                                                        "veteran_catcher", "thin", "stocky"};
constexpr std::array<std::string_view, 2> BODIES_ALONE = {"female", "photo_174_90"};  // saved, but no characters
constexpr std::array<std::string_view, 2> GRIPS = {"short", "long"};

bool one_of(const auto& names, std::string_view name) { return std::ranges::find(names, name) != names.end(); }

// The user's totals and the match's counts, under the names they are saved by.
void stat_fields(auto&& visit, auto& match) {
    // One list serves both directions: record_of() visits a const match and copies out,
    // from_record() visits a mutable one and fills it. A field added here is therefore saved and
    // read together, while a renamed key makes older values read as 0.
    visit("user_hits", match.user.hits);
    visit("user_home_runs", match.user.home_runs);
    visit("user_runs", match.user.runs);
    visit("user_catches", match.user.catches);
    visit("user_putouts", match.user.putouts);
    visit("user_plate_appearances", match.user.plate_appearances);
    visit("pitch_count", match.pitch_count);
    visit("completed_frames", match.completed_frames);
    visit("best_exit_speed", match.user.best_exit_speed);
    visit("age", match.age);
}

int count_from(const Value& saved, int fallback = 0) {
    // Clamped before the narrowing, so -3 gives 0 and 3000000000 gives 2147483647 instead of
    // wrapping.
    return int(std::clamp<int64_t>(saved.whole(fallback), 0, std::numeric_limits<int>::max()));
}

double amount_from(const Value& saved, double fallback) {
    const double value = saved.real(fallback);
    // The finite test has to come first: std::max(value, 0.0) would hand a NaN straight through.
    return std::isfinite(value) ? std::max(value, 0.0) : fallback;
}

Record marked(const std::set<int>& ids) {
    Record record;
    // The key is widened on purpose, since read_ids() accepts only int64_t keys.
    for (const int id : ids) record[int64_t(id)] = true;
    return record;
}

// Where a key is saved, it is of the kind; then only what fits is taken.
bool read_ids(const Value& saved, std::set<int>& ids) {
    for (const auto& [key, mark] : saved.record()) {
        const int64_t* id = std::get_if<int64_t>(&key);
        // An id too big for int is skipped; 4294967297 would otherwise narrow to 1 and credit the
        // wrong entry. Such an entry does not fail the reading.
        if (id && *id == int(*id) && mark.boolean()) ids.insert(int(*id));
    }
    return saved.empty() || saved.is<Record>();
}

bool read_highlights(const Value& saved, std::vector<std::string>& lines) {
    for (const Value& line : saved.list()) lines.push_back(line.text());
    return saved.empty() || saved.is<List>();
}

bool read_pitchers(const Value& saved, std::array<PitcherState, 2>& pitchers) {
    const List& list = saved.list();
    // No list or an empty one leaves both pitchers as they start. Any other list must hold exactly
    // two that restore, or the whole checkpoint is refused.
    if (list.empty()) return saved.empty() || saved.is<List>();
    return list.size() == pitchers.size() && pitchers[0].restore(list[0]) && pitchers[1].restore(list[1]);
}

bool finite(const engine::DVec3& v) { return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z); }

bool read_walk(const Record& saved, std::optional<MatchCheckpoint::Walk>& walk) {
    // Without the flag the two vectors are not looked at, since record_of() fills them with
    // placeholders then.
    if (!saved.at("dugout_return").boolean()) return true;
    const engine::DVec3* position = saved.at("dugout_position").as<engine::DVec3>();
    const engine::DVec3* view = saved.at("dugout_view").as<engine::DVec3>();
    if (!position || !view || !finite(*position) || !finite(*view)) return false;
    walk = {engine::Vec3(*position), engine::Vec3(*view)};
    return true;
}

// A match that can go on with its next plate, or is over.
bool sound(const MatchCheckpoint& match) {
    const MatchState& rules = match.rules;
    // Three outs are accepted only in a finished match; otherwise the next plate could not begin.
    // The walk is tested here as well as in read_walk(), which covers saving and the values after
    // their conversion to Vec3.
    return !rules.live && (rules.finished || rules.outs <= 2) && one_of(MatchScene::POSITIONS, match.role) &&
           one_of(CHARACTERS, match.character) && !match.match_id.empty() && one_of(GRIPS, match.grip_mode) &&
           (!match.dugout_return || (finite(match.dugout_return->position) && finite(match.dugout_return->view)));
}

Record record_of(const MatchCheckpoint& match) {
    Record saved;
    saved["version"] = MatchCheckpoint::VERSION;
    saved["rules"] = match_record(match.rules);
    saved["role"] = match.role;
    saved["character"] = match.character;
    saved["difficulty"] = match.difficulty;
    saved["match_id"] = match.match_id;
    saved["stamina"] = match.stamina;
    saved["running_energy"] = Record({{"value", 100.0}, {"exhausted", false}});
    saved["rng_state"] = match.rng_state;
    Record stats;
    stat_fields([&](const char* key, const auto& field) { stats[key] = field; }, match);
    saved["stats"] = stats;
    saved["highlights"] = List(match.user.highlights.begin(), match.user.highlights.end());
    saved["credited_hits"] = marked(match.user.credited_hits);
    saved["credited_runs"] = marked(match.user.credited_runs);
    saved["pitchers"] = List{match.pitchers[0].snapshot(), match.pitchers[1].snapshot()};
    saved["pitcher_hits"] = marked(match.pitcher_hits);
    saved["pitcher_recovery"] = match.pitcher_recovery;
    saved["pitch_release_serial"] = match.pitch_release_serial;
    saved["grip_mode"] = match.grip_mode;
    // All three keys are written every time, and the flag alone says whether the vectors mean
    // anything.
    const MatchCheckpoint::Walk walk = match.dugout_return.value_or(MatchCheckpoint::Walk());
    saved["dugout_return"] = match.dugout_return.has_value();
    saved["dugout_position"] = walk.position;
    saved["dugout_view"] = walk.view;
    return saved;
}

std::optional<MatchCheckpoint> from_record(const Record& saved) {
    const std::optional<MatchState> rules = match_from_record(saved.at("rules"));
    // The version must match exactly; nothing is converted from another one.
    if (saved.at("version").whole() != MatchCheckpoint::VERSION || !rules || !saved.at("stats").is<Record>()) return {};
    MatchCheckpoint match;
    match.rules = *rules;
    match.role = saved.at("role").text();
    match.character = saved.at("character").text();
    // Has to follow the reading of the role and precede sound(), which knows only CHARACTERS and
    // would refuse these bodies. A saved "female" with role "C" comes back as "catcher", with role
    // "SS" as "normal".
    if (one_of(BODIES_ALONE, match.character)) {
        match.character = match.role == "P" ? "pitcher" : match.role == "C" ? "catcher" : "normal";
    }
    match.match_id = saved.at("match_id").text();
    // Held to 0 to 2, so a saved 7 becomes 2 and -1 becomes 0.
    match.difficulty = std::min(count_from(saved.at("difficulty"), match.difficulty), 2);
    match.stamina = std::min(amount_from(saved.at("stamina"), match.stamina), 100.0);
    match.rng_state = saved.at("rng_state").whole();
    const auto read_stat = [&stats = saved.at("stats").record()](const char* key, auto& field) {
        // The type of the field picks the reader: int fields are clamped as counts, the others are
        // read as finite amounts that are not negative.
        if constexpr (std::is_same_v<decltype(field), int&>) field = count_from(stats.at(key));
        else field = amount_from(stats.at(key), 0);
    };
    stat_fields(read_stat, match);
    // Must come after the stats, because pitch_count is the fallback where no serial was saved.
    match.pitch_release_serial = count_from(saved.at("pitch_release_serial"), match.pitch_count);
    match.pitcher_recovery = saved.at("pitcher_recovery").record();
    match.grip_mode = saved.at("grip_mode").text(match.grip_mode);
    // Stops at the first part that fails, and the partly filled match is then thrown away.
    const bool read = read_highlights(saved.at("highlights"), match.user.highlights) &&
                      read_ids(saved.at("credited_hits"), match.user.credited_hits) &&
                      read_ids(saved.at("credited_runs"), match.user.credited_runs) &&
                      read_ids(saved.at("pitcher_hits"), match.pitcher_hits) &&
                      read_pitchers(saved.at("pitchers"), match.pitchers) && read_walk(saved, match.dugout_return);
    if (!read || !sound(match)) return {};
    return match;
}

}  // namespace

std::filesystem::path MatchCheckpoint::path() { return files::user_path("match_checkpoint.bin"); }

// A file that cannot be read within LARGEST bytes, does not decode or does not hold a sound match
// gives nothing, so the caller need not tell these cases apart.
std::optional<MatchCheckpoint> MatchCheckpoint::read(const std::filesystem::path& file) {
    engine::Bytes bytes;
    if (files::read(file, bytes, int64_t(LARGEST)) != engine::Error::ok) return {};
    const std::optional<Value> saved = engine::decode(bytes);
    return saved ? from_record(saved->record()) : std::nullopt;
}

bool MatchCheckpoint::save(const std::filesystem::path& file) const {
    // An unsound match is turned down before the file is touched, so an earlier checkpoint stays
    // as it was.
    return sound(*this) && files::write_whole(file, engine::encode(record_of(*this))) == engine::Error::ok;
}

MatchSummary MatchCheckpoint::summary() const {
    constexpr int us = MatchScene::TEAM;
    MatchSummary summary;
    // Only the winner is looked at, not rules.finished: any negative number reads as a draw, so
    // the outcome has meaning only once the match is over.
    summary.outcome = rules.winner < 0 ? "draw" : rules.winner == us ? "win" : "loss";
    summary.match_id = match_id;
    summary.position_id = role;
    summary.our_score = rules.score[us];
    // Teams are numbered 0 and 1, so 1 - us is the other side; scores of 5 and 3 give the text "5
    // : 3".
    summary.opponent_score = rules.score[1 - us];
    summary.score_text = engine::format("%d : %d", rules.score[us], rules.score[1 - us]);
    summary.innings = rules.inning;
    summary.hits = user.hits;
    summary.home_runs = user.home_runs;
    summary.runs = user.runs;
    summary.catches = user.catches;
    summary.putouts = user.putouts;
    summary.plate_appearances = user.plate_appearances;
    summary.best_exit_speed = user.best_exit_speed;
    summary.highlights = user.highlights;
    // Only a user who pitches gets a career snapshot; for other roles the field keeps its default.
    if (role == "P") summary.pitcher_career = pitchers[us].career_snapshot();
    return summary;
}

void MatchCheckpoint::clear(const std::filesystem::path& file) { files::remove(file); }
