/*
 * Runs a league of six clubs, the player's being club 0, as one JSON record. start lays out the
 * fixtures, bind_match ties a match id to the current round, and finish_match takes only that id,
 * enters the score, draws the other clubs' results and moves the round on. Each change is made on
 * a copy and goes through _save, so a state that breaks the rules of _valid, or a failed write,
 * leaves data as it was. Standings, level and opponent are not stored for the season but worked
 * out from data when asked.
 */
#include "scripts/profile/season_progress.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "engine/core/math.h"
#include "engine/core/random.h"
#include "engine/core/text.h"
#include "engine/io/json.h"

namespace json = engine::json;
using engine::Json;
using progress::is_whole;

// finish_match pairs these with its counts by position, so both must keep the same order.
static constexpr std::array<const char*, 6> TOTALS = {"games",   "hits",    "runs",
                                                      "catches", "putouts", "plate_appearances"};
static constexpr int CLUB_COUNT = 6;
// Ten rounds of three matches, in which each of the 15 pairings comes twice.
static constexpr size_t FIXTURE_COUNT = 30;
static constexpr size_t HISTORY_LENGTH = 30;
static constexpr int64_t FIRST_SEED = 91027, SEED_STEP = 3571;

// An empty list of fixtures is what marks that no season has begun; has_season goes by it.
static Json new_season() {
    Json totals = Json::object();
    for (const char* key : TOTALS) totals[key] = 0;
    return {{"version", 1},
            {"season", 1},
            {"round", 0},
            {"team", SeasonProgress::CLUBS[0]},
            {"role", "SS"},
            {"number", 17},
            {"seed", FIRST_SEED},
            {"fixtures", Json::array()},
            {"pending", Json::object()},
            {"history", Json::array()},
            {"records", Json::object()},
            {"xp", 0},
            {"totals", totals}};
}

SeasonProgress::SeasonProgress()
    : ProgressStore("player_season_v1.json", 2'000'000,
                    {"선수 생활 기록을 확인할 수 없어 원본을 보존했습니다", "저장할 시즌 정보가 올바르지 않습니다"},
                    new_season()) {}

static int64_t whole(const Json& object, std::string_view key) { return json::whole(json::at(object, key)); }

static bool is_role(std::string_view role) {
    return std::find(SeasonProgress::ROLES.begin(), SeasonProgress::ROLES.end(), role) != SeasonProgress::ROLES.end();
}

// ---------------------------------------------------------------- what a season may look like

template <class Keys> static bool all_whole(const Json& object, const Keys& keys) {
    // With the default bounds of is_whole, a negative number fails as well as a fraction or one
    // above INT32_MAX.
    return std::all_of(std::begin(keys), std::end(keys),
                       [&](const char* key) { return is_whole(json::at(object, key)); });
}

// Every club once a round, every pairing once at each place.
static bool valid_fixtures(const Json& fixtures, int64_t rounds_played) {
    // busy holds round and club, met holds home and away in that order. An emplace that inserts
    // nothing has found a double.
    std::set<std::pair<int64_t, int64_t>> busy, met;
    for (const Json& fixture : fixtures) {
        if (!is_whole(json::at(fixture, "round"), 0, SeasonProgress::ROUNDS - 1)) return false;
        if (!is_whole(json::at(fixture, "home"), 0, CLUB_COUNT - 1) ||
            !is_whole(json::at(fixture, "away"), 0, CLUB_COUNT - 1))
            return false;
        if (!all_whole(fixture, std::array{"home_score", "away_score"}) || !json::at(fixture, "played").is_boolean())
            return false;
        const int64_t round = whole(fixture, "round"), home = whole(fixture, "home"), away = whole(fixture, "away");
        // A fixture is played exactly when its round lies before the current one: with 3 rounds
        // played, those of rounds 0 to 2 and no others. So a round must be closed as a whole,
        // together with the step to the next.
        if (home == away || json::is_true(json::at(fixture, "played")) != (round < rounds_played)) return false;
        // 0 at home to 1 and 1 at home to 0 are different pairs and both allowed; a second 0 to 1
        // is not.
        if (!busy.emplace(round, home).second || !busy.emplace(round, away).second || !met.emplace(home, away).second)
            return false;
    }
    return true;
}

// Empty means that no match is bound. A bound one must be of the current round and season, so
// whoever moves either on must also clear or renew it.
static bool valid_pending(const Json& pending, const Json& state) {
    if (pending.empty()) return true;
    return !json::at(state, "fixtures").empty() && !json::text(json::at(pending, "match_id")).empty() &&
           json::at(pending, "opponent").is_string() &&
           is_whole(json::at(pending, "round"), 0, SeasonProgress::ROUNDS - 1) &&
           whole(pending, "round") == whole(state, "round") && is_whole(json::at(pending, "season"), 1) &&
           whole(pending, "season") == whole(state, "season");
}

static bool valid_history_entry(const Json& entry) {
    return all_whole(entry, std::array{"season", "round", "our_score", "opponent_score", "xp"}) &&
           json::at(entry, "opponent").is_string() && json::at(entry, "match_id").is_string();
}

// A best_time of 0 is allowed and stands for no win yet.
static bool valid_record(const Json& record) {
    return all_whole(record, std::array{"attempts", "wins"}) && whole(record, "wins") <= whole(record, "attempts") &&
           is_whole(json::at(record, "best"), 0, 3) && json::is_number(json::at(record, "best_time")) &&
           json::real(json::at(record, "best_time")) >= 0.0;
}

bool SeasonProgress::_valid(const Json& state) const {
    const Json &fixtures = json::at(state, "fixtures"), &history = json::at(state, "history"),
               &records = json::at(state, "records");
    const Json &pending = json::at(state, "pending"), &totals = json::at(state, "totals");
    if (!is_whole(json::at(state, "version"), 1, 1) || !is_whole(json::at(state, "season"), 1)) return false;
    if (!all_whole(state, std::array{"number", "seed", "xp"}) || !is_whole(json::at(state, "round"), 0, ROUNDS))
        return false;
    if (!json::at(state, "team").is_string() || !is_role(json::text(json::at(state, "role")))) return false;
    // The types are settled here because the checks below walk through these values as lists and
    // objects.
    if (!pending.is_object() || !records.is_object() || !totals.is_object() || !fixtures.is_array() ||
        !history.is_array())
        return false;
    // Either the full list, or none at all and then only in round 0.
    if (fixtures.size() != FIXTURE_COUNT && (!fixtures.empty() || whole(state, "round") != 0)) return false;
    return valid_fixtures(fixtures, whole(state, "round")) && all_whole(totals, TOTALS) &&
           valid_pending(pending, state) && history.size() <= HISTORY_LENGTH &&
           std::all_of(history.begin(), history.end(), valid_history_entry) &&
           std::all_of(records.begin(), records.end(), valid_record);
}

// ---------------------------------------------------------------- reading

bool SeasonProgress::has_season() const { return !json::at(data, "fixtures").empty(); }
bool SeasonProgress::complete() const { return has_season() && whole(data, "round") >= ROUNDS; }
// A new level every 150 xp, starting from 1: 149 is still level 1, 150 is level 2 and 320 is level
// 3.
int64_t SeasonProgress::level() const { return 1 + whole(data, "xp") / 150; }

// Only club 0 has a name of the player's choice; for the others the index is clamped to the list.
std::string SeasonProgress::team_name(int club) const {
    if (club == 0) return json::text(json::at(data, "team"), CLUBS[0]);
    return std::string(CLUBS[size_t(engine::clamp(club, 0, CLUB_COUNT - 1))]);
}

// nullptr before the first season and after the last round, when no fixture has the current round
// number. The pointer leads into data, so it must not be kept across a save.
const Json* SeasonProgress::current_fixture() const {
    for (const Json& fixture : json::at(data, "fixtures")) {
        if (whole(fixture, "round") == whole(data, "round") &&
            (whole(fixture, "home") == 0 || whole(fixture, "away") == 0))
            return &fixture;
    }
    return nullptr;
}

std::string SeasonProgress::opponent() const {
    const Json* fixture = current_fixture();
    // One of the two is club 0, so the sum is the other's number: 0 + 4 and 4 + 0 both give 4.
    return fixture ? team_name(int(whole(*fixture, "home") + whole(*fixture, "away"))) : "시즌 종료";
}

std::array<SeasonProgress::Standing, 6> SeasonProgress::standings() const {
    std::array<Standing, CLUB_COUNT> rows;
    for (int club = 0; club < CLUB_COUNT; ++club) {
        rows[size_t(club)].id = club;
        rows[size_t(club)].team = team_name(club);
    }
    // Books a match for one side: 3 points for a win, 1 for a draw. The comparisons add 1 or 0. It
    // is called twice for each match, the second time with the scores exchanged, so 5:2 is a win
    // for one row and a loss for the other.
    const auto count = [](Standing& row, int64_t runs, int64_t against) {
        row.runs += runs;
        row.against += against;
        row.w += runs > against;
        row.d += runs == against;
        row.l += runs < against;
        row.points += runs > against ? 3 : runs == against ? 1 : 0;
    };
    for (const Json& fixture : json::at(data, "fixtures")) {
        if (!json::is_true(json::at(fixture, "played"))) continue;
        const int64_t home = whole(fixture, "home_score"), away = whole(fixture, "away_score");
        // The club number serves as the row index, which holds only until the rows are sorted.
        count(rows[size_t(whole(fixture, "home"))], home, away);
        count(rows[size_t(whole(fixture, "away"))], away, home);
    }
    // More points first, then the better run difference. Clubs equal in both stay in the order of
    // their numbers, as the sort is stable and the rows were filled that way.
    std::stable_sort(rows.begin(), rows.end(), [](const Standing& a, const Standing& b) {
        return std::pair(a.points, a.runs - a.against) > std::pair(b.points, b.runs - b.against);
    });
    return rows;
}

// ---------------------------------------------------------------- playing

// Circle method: the first club stays, the others go round it. The second half exchanges home and away.
static Json make_fixtures() {
    Json fixtures = Json::array();
    const auto add = [&](int round, int home, int away) {
        fixtures.push_back({{"round", round},
                            {"home", home},
                            {"away", away},
                            {"played", false},
                            {"home_score", 0},
                            {"away_score", 0}});
    };
    std::array<int, CLUB_COUNT> order = {0, 1, 2, 3, 4, 5};
    for (int round = 0; round < CLUB_COUNT - 1; ++round) {
        for (int pair = 0; pair < CLUB_COUNT / 2; ++pair) {
            const int one = order[size_t(pair)], other = order[size_t(CLUB_COUNT - 1 - pair)];
            // Club 0 is in the first pair of each round, so the exchange gives it home and away
            // matches by turns.
            round % 2 == 0 ? add(round, one, other) : add(round, other, one);
        }
        // Brings the last club to the second place and shifts the rest by one: 0 1 2 3 4 5 becomes
        // 0 5 1 2 3 4. Round 0 thus pairs 0-5, 1-4 and 2-3, and round 1 pairs 4-0, 3-5 and 2-1,
        // home club first.
        std::rotate(order.begin() + 1, order.end() - 1, order.end());
    }
    // The list grows inside this loop, so the bound is fixed at the first 15 and the numbers are
    // copied out before add. Round 0 with 0 at home to 5 comes back as round 5 with 5 at home to
    // 0.
    for (size_t i = 0; i < FIXTURE_COUNT / 2; ++i) {
        const int round = int(whole(fixtures[i], "round")), home = int(whole(fixtures[i], "home")),
                  away = int(whole(fixtures[i], "away"));
        add(round + CLUB_COUNT - 1, away, home);
    }
    return fixtures;
}

bool SeasonProgress::start(std::string_view team, std::string_view role, int number) {
    if (has_season() && !complete()) return _refuse("진행 중인 시즌을 먼저 마쳐 주세요");
    // Starts from the old record, so xp, totals, history and challenge records carry over into the
    // new season.
    Json next = data;
    // The number goes up only if a season was played before; the very first start keeps the 1 of
    // the empty record.
    const int64_t season = whole(data, "season") + (has_season() ? 1 : 0);
    next["season"] = season;
    next["round"] = 0;
    next["team"] = engine::first_characters(team, 12);
    next["role"] = is_role(role) ? role : "SS";
    next["number"] = engine::clamp(number, 0, 99);
    // Depends on the season number alone: the first season gets 91027 + 3571 = 94598.
    next["seed"] = FIRST_SEED + SEED_STEP * season;
    next["pending"] = Json::object();
    next["fixtures"] = make_fixtures();
    return _save(std::move(next));
}

// Replaces a match bound earlier, whose id finish_match then no longer takes. The first check
// returns false without setting last_error; only a failed save sets it.
bool SeasonProgress::bind_match(const std::string& match_id, std::string_view role) {
    if (!current_fixture() || match_id.empty() || !is_role(role)) return false;
    Json next = data;
    next["role"] = role;
    next["pending"] = {{"match_id", match_id},
                       {"round", whole(data, "round")},
                       {"season", whole(data, "season")},
                       {"opponent", opponent()}};
    return _save(std::move(next));
}

bool SeasonProgress::owns_match(std::string_view match_id) const {
    // With nothing bound the stored id reads as empty, so an empty id must be turned down first or
    // it would match.
    return !match_id.empty() && json::text(json::at(json::at(data, "pending"), "match_id")) == match_id;
}

// Returns nothing if the match isn't the bound one, a result with only an error if saving failed,
// or the full result. Success clears pending, so entering the same match again returns nothing and
// pays no xp twice. After a failure the match is still bound and can be entered again.
std::optional<SeasonResult> SeasonProgress::finish_match(const MatchSummary& summary) {
    if (!owns_match(summary.match_id) || !summary.practice.empty() || summary.our_score < 0 ||
        summary.opponent_score < 0)
        return {};
    const int64_t round = whole(data, "round");
    Json next = data;

    // Seeded by season and round, so a second try after a failed save draws the same scores for
    // the other clubs. Round 2 of the first season uses 94598 + 358 = 94956.
    engine::Random random(whole(data, "seed") + 179 * round);
    for (Json& fixture : next["fixtures"]) {
        // All matches of the round are closed, not just the player's, as valid_fixtures demands
        // once the round moves on.
        if (whole(fixture, "round") != round) continue;
        const bool at_home = whole(fixture, "home") == 0, away = whole(fixture, "away") == 0;
        const bool ours = at_home || away;
        fixture["home_score"] = ours ? (at_home ? summary.our_score : summary.opponent_score) : random.integer(0, 6);
        fixture["away_score"] = ours ? (away ? summary.our_score : summary.opponent_score) : random.integer(0, 6);
        fixture["played"] = true;
    }

    // Counts of a damaged summary take nothing away.
    const int64_t counts[] = {
        1, summary.hits, summary.runs, summary.catches, summary.putouts, summary.plate_appearances};
    for (size_t i = 0; i < TOTALS.size(); ++i) {
        next["totals"][TOTALS[i]] = whole(data["totals"], TOTALS[i]) + std::max<int64_t>(counts[i], 0);
    }
    SeasonResult result;
    // Each count is capped, so a long match can't bring endless xp. A win with 2 hits, 1 catch and
    // 1 putout gives 35 + 24 + 5 + 8 + 20 = 92; the most is 181.
    result.xp = 35 + 12 * engine::clamp<int64_t>(summary.hits, 0, 4) +
                5 * engine::clamp<int64_t>(summary.catches, 0, 6) + 8 * engine::clamp<int64_t>(summary.putouts, 0, 6) +
                (summary.our_score > summary.opponent_score ? 20 : 0);
    result.season = whole(data, "season");
    // Counted from 1 in results and history, while the round in data counts from 0.
    result.round = round + 1;
    // Must be asked before the save: opponent reads data, which afterwards stands at the next
    // round.
    result.opponent = opponent();
    result.our_score = summary.our_score;
    result.opponent_score = summary.opponent_score;
    result.match_id = summary.match_id;
    next["history"].push_back({{"season", result.season},
                               {"round", result.round},
                               {"opponent", result.opponent},
                               {"our_score", result.our_score},
                               {"opponent_score", result.opponent_score},
                               {"xp", result.xp},
                               {"match_id", result.match_id}});
    // Without this the 31st entry would break the limit in _valid, and no further match could be
    // saved.
    progress::keep_last(next["history"], HISTORY_LENGTH);
    next["round"] = round + 1;
    // Has to go with the new round, as valid_pending refuses a match bound to an earlier one.
    next["pending"] = Json::object();
    next["xp"] = whole(data, "xp") + result.xp;

    if (!_save(std::move(next))) {
        // A fresh result, so that the xp worked out above doesn't look as if it had been earned.
        SeasonResult failed;
        failed.error = last_error;
        return failed;
    }
    // Both read data, which holds the new xp and round only after the save.
    result.level = level();
    result.finished = complete();
    return result;
}

// Keeps one record for each practice, made at the first try. A failed try still counts as an
// attempt, but leaves wins and bests alone.
bool SeasonProgress::record_challenge(const MatchSummary& summary) {
    if (summary.practice.empty()) return false;
    Json next = data;
    Json& record = next["records"][summary.practice];
    if (record.is_null()) record = {{"attempts", 0}, {"wins", 0}, {"best", 0}, {"best_time", 0.0}};
    record["attempts"] = whole(record, "attempts") + 1;
    if (summary.success) {
        // At least 0.01, because a best_time of 0 means none yet. A time that isn't finite counts
        // as 60 and so earns the lowest grade.
        const double time = std::isfinite(summary.play_seconds) ? std::max(summary.play_seconds, 0.01) : 60.0;
        const double best_time = json::real(record["best_time"]);
        record["wins"] = whole(record, "wins") + 1;
        // Under 5 seconds gives 3, under 9 gives 2, any other win 1; exactly 5.0 gives 2. A slower
        // win never lowers the grade.
        record["best"] = std::max<int64_t>(whole(record, "best"), time < 5.0 ? 3 : time < 9.0 ? 2 : 1);
        // The first win sets the time outright, since the minimum with 0 would stay 0 for good.
        record["best_time"] = best_time == 0.0 ? time : std::min(best_time, time);
    }
    return _save(std::move(next));
}
