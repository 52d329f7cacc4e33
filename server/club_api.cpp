/*
 * Answers the requests of players with JSON and keeps clubs, players and seasons in one database.
 * Each request first brings the season up to date, is then tied to a player by the hash of his
 * token, and runs one operation, by way of a store of past answers if it bears an id. The player
 * is read once, before the operation, and its checks rest on that reading; nothing here locks, so
 * requests must come one after another. Changes that belong together share a transaction, which
 * counts only once it is committed.
 */
#include "server/club_api.h"

#include <ctime>

#include "server/club_economy.h"
#include "server/player_input.h"
#include "server/secrets.h"

namespace server {

static constexpr size_t TOKEN_LENGTH = 48, PLAYER_NAME_LENGTH = 16, ROSTER_SIZE = 15;
static constexpr int64_t MOST_PLAYERS = 5'000'000;  // the disk's share
static constexpr int NEWCOMERS_AN_HOUR = 200;       // from one household, which may be a whole mobile network's
static constexpr size_t DEAL_ID_LENGTH = 64;
static constexpr int DEALS_KEPT = 20;  // the newest of a player; his game asks for one at a time
static constexpr int DRAFT_SHARE = 10;  // of one household, shown as soon as all others; then the rest
static constexpr int DRAFT_SHOWN = 50, TABLE_SHOWN = 20, REWARDS_SHOWN = 100, TROPHIES_SHOWN = 100;

static Json refused(Refusal code) { return {{"ok", false}, {"error", code}}; }
static Json done() { return {{"ok", true}}; }

// The statements build on one another, so their order must stay: the old draft index is dropped
// before one of the same name is made, and that one needs the column draft_turn added just before.
// Its columns follow the ORDER BY of _draft_list, so the first entries can be read without sorting
// the whole market.
ClubApi::ClubApi(const std::filesystem::path& folder, WallClock clock)
    : _clock(std::move(clock)),
      _data(folder / "clubs.db",
            {"CREATE TABLE club (id INTEGER PRIMARY KEY, name TEXT NOT NULL, name_key TEXT NOT NULL UNIQUE,"
             " owner INTEGER NOT NULL, points INTEGER NOT NULL DEFAULT 0)",
             "CREATE INDEX standings ON club (points DESC, id)",
             "CREATE TABLE player (id INTEGER PRIMARY KEY, token TEXT NOT NULL UNIQUE, name TEXT NOT NULL,"
             " position TEXT NOT NULL DEFAULT 'SS', level INTEGER NOT NULL DEFAULT 1,"
             " at_bats INTEGER NOT NULL DEFAULT 0, hits INTEGER NOT NULL DEFAULT 0,"
             " home_runs INTEGER NOT NULL DEFAULT 0, reported_at INTEGER, club INTEGER REFERENCES club,"
             " in_draft_since INTEGER)",
             "CREATE INDEX roster ON player (club) WHERE club IS NOT NULL",
             "CREATE INDEX draft ON player (in_draft_since DESC, id) WHERE in_draft_since IS NOT NULL",
             "CREATE TABLE trophy (club INTEGER NOT NULL REFERENCES club, season INTEGER, place INTEGER)",
             "CREATE INDEX trophies ON trophy (club)",
             "CREATE TABLE reward (player INTEGER NOT NULL REFERENCES player, season INTEGER, place INTEGER,"
             " diamonds INTEGER NOT NULL)",
             "CREATE INDEX rewards ON reward (player)",
             "CREATE TABLE season (number INTEGER NOT NULL, ends INTEGER NOT NULL)",
             "CREATE TABLE deal (number INTEGER PRIMARY KEY, player INTEGER NOT NULL REFERENCES player,"
             " id TEXT NOT NULL, answer TEXT NOT NULL, UNIQUE (player, id))",
             "ALTER TABLE player ADD COLUMN draft_household TEXT",  // its hash, as long as he is there
             "ALTER TABLE player ADD COLUMN draft_turn INTEGER NOT NULL DEFAULT 0",
             "CREATE INDEX draft_households ON player (draft_household) WHERE draft_household IS NOT NULL",
             "DROP INDEX draft",
             "CREATE INDEX draft ON player (draft_turn, in_draft_since DESC, id) WHERE in_draft_since IS NOT NULL"}),
      _newcomers(NEWCOMERS_AN_HOUR) {
    // The table holds exactly one row, put in only when there is none, so a restart goes on with
    // the running season. _keep_season takes that row unasked, and the updates of the season have
    // no WHERE.
    if (_data.rows("SELECT 1 FROM season").empty())
        _data.run("INSERT INTO season VALUES (1, ?)", {int64_t(_clock()) + SEASON_LENGTH});
}

// The transactions of the single answers lie within this one. If `answers` throws, the commit is
// not reached, and what was answered in it does not count; hence answers should go out only after
// this returns.
void ClubApi::together(const std::function<void()>& answers) {
    Transaction all(_data);
    answers();
    all.commit();
}

Reply ClubApi::answer(const Request& request) {
    // Comes before the operation, so that a win reported after the season's end earns points in
    // the new season and not in the one being closed.
    _keep_season(int64_t(_clock()));

    const Json& fields = request.body;
    if (json::whole(json::at(fields, "protocol")) != 1) return {200, refused("version")};
    const std::string op = json::text(json::at(fields, "op"));
    if (op == "register") return {200, _register(request)};

    // Found by the token's hash. How long that takes tells about the hash, which helps nobody to guess the token.
    const auto found = _players("token = ?", {hash_of(json::text(json::at(fields, "token")))});
    if (found.empty()) return {200, refused("auth")};
    const bool only_looks = op == "me" || op == "draft_list";  // at much, which is not to be kept
    // Without an id the operation runs directly and no answer is kept, so a repeat is carried out
    // again. An "outcome" without an id ends in _do as an unknown operation.
    const bool deal = !only_looks && !json::text(json::at(fields, "deal")).empty();
    return {200, deal ? _deal(found.front(), op, request) : _do(found.front(), op, request)};
}

Json ClubApi::_do(const Player& player, const std::string& op, const Request& request) {
    const Json& fields = request.body;
    return op == "me"              ? _me(player)
           : op == "draft_list"    ? _draft_list()
           : op == "club_create"   ? _found_club(player, fields)
           : op == "club_buy"      ? _buy(player, fields)
           : op == "claim_rewards" ? _claim(player)
           : op == "draft_enter"   ? _enter_draft(player, request.household)
           : op == "draft_leave"   ? _leave_draft(player)
           : op == "report_match"  ? _report(player, fields)
                                   : refused("unknown_operation");
}

// What costs or brings diamonds has an id, and so has a match that is reported: the same id gets the same answer, and
// nothing is done twice. Who asks for the outcome of what never came is told so, and it will not be done any more: it may
// only be late.
Json ClubApi::_deal(const Player& player, const std::string& op, const Request& request) {
    const std::string id = json::text(json::at(request.body, "deal"));
    if (id.size() > DEAL_ID_LENGTH) return refused("invalid_deal");
    // The operation is not compared: an id used before brings back its first answer, even if it
    // now comes with another op.
    const auto known = _data.rows("SELECT answer FROM deal WHERE player = ? AND id = ?", {player.id, id});
    if (!known.empty()) return json::parse(known.front().text(0)).value_or(refused("unavailable"));
    // Opened before the operation, so that its changes and the kept answer stand or fall together.
    // Were the answer stored afterwards, a crash in between would let the repeat be done twice.
    Transaction change(_data);
    const bool asks = op == "outcome";
    Json answer = asks ? refused("not_asked") : _do(player, op, request);
    // Leaves without a commit and keeps nothing, so after "too_soon", say, the same id may be
    // tried again. Only "outcome" has its refusal stored, and that is what later stops the late
    // original.
    if (!asks && !json::is_true(json::at(answer, "ok"))) return answer;
    _data.run("INSERT INTO deal (player, id, answer) VALUES (?, ?, ?)", {player.id, id, json::write(answer)});
    // The row just added has the highest number and so is among those kept. With 20 kept, the 21st
    // pushes out the oldest, and an id pushed out would be carried out again if it came back.
    _data.run("DELETE FROM deal WHERE player = ? AND number NOT IN"
              " (SELECT number FROM deal WHERE player = ? ORDER BY number DESC LIMIT ?)",
              {player.id, player.id, DEALS_KEPT});
    change.commit();
    return answer;
}

// ---------------------------------------------------------------- players

std::vector<ClubApi::Player> ClubApi::_players(std::string_view which, const std::vector<Bound>& values) {
    // `which` becomes part of the SQL, and may go on with ORDER BY and LIMIT. It must be text
    // written in this code; whatever comes from a request belongs in `values`.
    std::vector<Player> players;
    const std::string columns =
        "id, name, position, level, at_bats, hits, home_runs, in_draft_since, club, reported_at";
    // The numbers given to row below are places in `columns`, so both must be changed together. An
    // empty club or reported_at is taken as 0, which the operations read as no club and no report
    // yet.
    for (const Row& row : _data.rows("SELECT " + columns + " FROM player WHERE " + std::string(which), values)) {
        const int64_t level = row.whole(3), at_bats = row.whole(4), hits = row.whole(5), home_runs = row.whole(6);
        Player& player = players.emplace_back();
        player.id = row.whole(0);
        player.in_draft = !row.empty(7);
        player.club = row.whole(8);
        player.reported_at = row.whole(9);
        // Lists hand out the card alone, so whatever is added here is shown to other players. At
        // level 11 with 30 hits in 100 at-bats and 5 home runs, avg is 0.3 and the value 50 + 90 +
        // 15 + 60 = 215. Without at-bats avg is 0, which avoids a division by zero.
        player.card = {{"id", std::to_string(player.id)},
                       {"name", row.text(1)},
                       {"position", row.text(2)},
                       {"level", level},
                       {"avg", at_bats > 0 ? double(hits) / double(at_bats) : 0.0},
                       {"home_runs", home_runs},
                       {"value", market_value(level, at_bats, hits, home_runs)}};
    }
    return players;
}

Json ClubApi::_cards(std::string_view which, const std::vector<Bound>& values) {
    Json cards = Json::array();
    for (Player& player : _players(which, values)) cards.push_back(std::move(player.card));
    return cards;
}

Json ClubApi::_register(const Request& request) {
    const auto name = name_in(json::at(request.body, "name"), 1, PLAYER_NAME_LENGTH);
    if (!name) return refused("invalid_name");
    // Taken after the name was checked, so a mistyped name costs the household none of its share.
    if (!_newcomers.take(request.household, _clock())) return refused("busy");
    // The highest id stands for the number of players, which spares counting millions of rows. On
    // an empty table max still gives one row, so front() has something to take.
    if (_data.rows("SELECT max(id) FROM player").front().whole(0) >= MOST_PLAYERS) return refused("busy");
    // Only the hash is stored, so this answer is the one time the token can be read; a player who
    // loses it cannot be given it again.
    const std::string token = random_token(TOKEN_LENGTH);
    _data.run("INSERT INTO player (token, name) VALUES (?, ?)", {hash_of(token), *name});
    return {{"ok", true}, {"token", token}, {"player_id", std::to_string(_data.last_id())}};
}

// In UTC, as the Z says: 0 becomes 1970-01-01T00:00:00Z. Those 20 characters and the closing zero
// fit the 32 bytes.
static std::string date_text(int64_t time) {
    const time_t seconds = time;
    tm parts{};
    gmtime_r(&seconds, &parts);
    char text[32];
    strftime(text, sizeof text, "%Y-%m-%dT%H:%M:%SZ", &parts);
    return text;
}

Json ClubApi::_me(const Player& player) {
    Json me = player.card, club, rewards = Json::array(), table = Json::array();
    me["in_draft"] = player.in_draft;
    // Runs at most once, as id is the primary key. For a player without a club it looks for 0,
    // finds nothing, and `club` stays null in the answer.
    for (const Row& row : _data.rows("SELECT name, points, owner FROM club WHERE id = ?", {player.club})) {
        Json trophies = Json::array();
        for (const Row& won : _data.rows("SELECT season, place FROM trophy WHERE club = ? ORDER BY season DESC LIMIT ?",
                                         {player.club, TROPHIES_SHOWN})) {
            trophies.push_back({{"season", won.whole(0)}, {"place", won.whole(1)}});
        }
        club = {{"name", row.text(0)},
                {"points", row.whole(1)},
                {"trophies", std::move(trophies)},
                {"owner_id", std::to_string(row.whole(2))},
                {"roster", _cards("club = ? ORDER BY id", {player.club})}};
    }
    for (const Row& row : _data.rows("SELECT season, place, diamonds FROM reward WHERE player = ? LIMIT ?",
                                     {player.id, REWARDS_SHOWN})) {
        rewards.push_back({{"season", row.whole(0)}, {"place", row.whole(1)}, {"diamonds", row.whole(2)}});
    }
    // Ordered just as in _end_season, ties included, so the clubs seen on top are those that would
    // be rewarded now, provided they have points.
    for (const Row& row : _data.rows("SELECT name, points FROM club ORDER BY points DESC, id LIMIT ?", {TABLE_SHOWN})) {
        table.push_back({{"name", row.text(0)}, {"points", row.whole(1)}});
    }
    return {{"ok", true},
            {"me", std::move(me)},
            {"club", std::move(club)},
            {"season", _season},
            {"season_ends", date_text(_season_ends)},
            {"rewards", std::move(rewards)},
            {"table", std::move(table)}};
}

// ---------------------------------------------------------------- clubs and the draft market

Json ClubApi::_found_club(const Player& player, const Json& fields) {
    const auto name = name_in(json::at(fields, "name"), 2, 16);
    if (!name) return refused("invalid_name");
    if (player.club) return refused("in_club");
    const std::string key = name_key(*name);
    // Asked beforehand to give a proper refusal; the UNIQUE name_key would otherwise make the
    // INSERT fail.
    if (!_data.rows("SELECT 1 FROM club WHERE name_key = ?", {key}).empty()) return refused("name_taken");
    Transaction change(_data);
    _data.run("INSERT INTO club (name, name_key, owner) VALUES (?, ?, ?)", {*name, key, player.id});
    // last_id is that of the club just inserted, so no other INSERT may come between. Founding
    // also takes the player off the draft market, as nobody may be there and in a club at once.
    _data.run("UPDATE player SET club = ?, in_draft_since = NULL, draft_household = NULL WHERE id = ?",
              {_data.last_id(), player.id});
    change.commit();
    return done();
}

Json ClubApi::_draft_list() {
    return {{"ok", true},
            {"players", _cards("in_draft_since IS NOT NULL ORDER BY draft_turn, in_draft_since DESC, id LIMIT ?",
                               {DRAFT_SHOWN})}};
}

Json ClubApi::_buy(const Player& owner, const Json& fields) {
    if (!owner.club) return refused("no_club");
    if (_data.rows("SELECT 1 FROM club WHERE id = ? AND owner = ?", {owner.club, owner.id}).empty())
        return refused("not_owner");
    const int64_t roster = _data.rows("SELECT count(*) FROM player WHERE club = ?", {owner.club}).front().whole(0);
    if (size_t(roster) >= ROSTER_SIZE) return refused("roster_full");
    // Checks and signs in one statement: an unknown id or a player no longer on the market changes
    // no row and gives "not_available". Since joining a club clears in_draft_since, nobody can be
    // signed away from another club.
    const int64_t signed_now =
        _data.run("UPDATE player SET club = ?, in_draft_since = NULL, draft_household = NULL"
                  " WHERE id = ? AND in_draft_since IS NOT NULL",
                  {owner.club, id_in(json::at(fields, "player_id"))});
    return signed_now ? done() : refused("not_available");
}

// Who enters many players does not hide those of all others.
Json ClubApi::_enter_draft(const Player& player, const std::string& household) {
    if (player.club) return refused("in_club");
    const std::string region = Shares::region_of(household);
    // Without a household NULL is stored. In SQL nothing equals NULL, so the count below is 0 and
    // the player gets turn 0.
    const Bound from = household.empty() ? Bound(nullptr) : Bound(hash_of(region.empty() ? household : region));
    // The turn is the number of the household's players already there, divided by 10 without
    // remainder: the first ten get 0, the 24th gets 23 / 10 = 2. Counting stops at 50, so no turn
    // is above 5. Who is on the market already keeps his time and turn, so entering again does not
    // move him up.
    _data.run("UPDATE player SET in_draft_since = ?, draft_household = ?,"
              " draft_turn = (SELECT count(*) FROM (SELECT 1 FROM player WHERE draft_household = ? LIMIT ?)) / ?"
              " WHERE id = ? AND in_draft_since IS NULL",
              {int64_t(_clock()), from, from, DRAFT_SHOWN, DRAFT_SHARE, player.id});
    return done();
}

Json ClubApi::_leave_draft(const Player& player) {
    // Clearing the household matters as much as the time: a hash left behind would still count
    // against the turns of those who enter later.
    _data.run("UPDATE player SET in_draft_since = NULL, draft_household = NULL"
              " WHERE id = ? AND in_draft_since IS NOT NULL", {player.id});
    return done();
}

// ---------------------------------------------------------------- matches and seasons

Json ClubApi::_report(const Player& player, const Json& fields) {
    const std::string position = json::text(json::at(fields, "position"));
    // A figure that is missing or no whole number becomes -1, which the check below turns away.
    const auto count = [&](std::string_view key) {
        const Json& value = json::at(fields, key);
        return json::is_whole(value) ? json::whole(value) : -1;
    };
    const int64_t at_bats = count("at_bats"), hits = count("hits"), home_runs = count("home_runs");
    const int64_t level = count("level");
    // Only home_runs is compared with 0, since the chain home_runs <= hits <= at_bats covers the
    // others: with at_bats at -1, no home_runs from 0 up can pass.
    const bool sound = is_position(position) && at_bats <= MOST_AT_BATS && hits <= at_bats && home_runs <= hits &&
                       home_runs >= 0 && level >= 1 && level <= MOST_LEVEL;
    if (!sound) return refused("invalid_report");
    const int64_t now = int64_t(_clock());
    // A first report counts from 0 and so is never too soon. After a report at 1000, one at 1179
    // is refused and one at 1180 taken.
    const int64_t since = now - player.reported_at;  // below 0 when the clock was set back
    if (since >= 0 && since < REPORT_EVERY) return refused("too_soon");

    Transaction change(_data);
    // Position and level are replaced, while the three counts are added to those of earlier
    // matches.
    _data.run("UPDATE player SET position = ?, level = ?, at_bats = at_bats + ?, hits = hits + ?,"
              " home_runs = home_runs + ?, reported_at = ? WHERE id = ?",
              {position, level, at_bats, hits, home_runs, now, player.id});
    // Without a club the id is 0, no row matches, and the win brings no points.
    if (json::is_true(json::at(fields, "win")))
        _data.run("UPDATE club SET points = points + ? WHERE id = ?", {POINTS_FOR_A_WIN, player.club});
    change.commit();
    return done();
}

Json ClubApi::_claim(const Player& player) {
    // Sum and deletion belong in one transaction, or a reward could be deleted without being
    // answered for. With no rewards the sum is empty and is answered as 0. All rewards are summed,
    // also those beyond the hundred that _me shows.
    Transaction change(_data);
    const int64_t diamonds =
        _data.rows("SELECT sum(diamonds) FROM reward WHERE player = ?", {player.id}).front().whole(0);
    _data.run("DELETE FROM reward WHERE player = ?", {player.id});
    change.commit();
    return {{"ok", true}, {"diamonds", diamonds}};
}

// Asked anew each time: what was answered together may not have reached the disk.
void ClubApi::_keep_season(int64_t now) {
    const Row season = _data.rows("SELECT number, ends FROM season").front();
    _season = season.whole(0);
    _season_ends = season.whole(1);
    // A clock before EARLIEST_TIME is not believed, and the season is left as it stands.
    if (now < EARLIEST_TIME) return;
    // An end is never set more than one length ahead, so one further off was written when the
    // clock ran ahead, and would hold the season open far too long. One that is too early would
    // make _end_season count seasons that never were.
    if (_season_ends < EARLIEST_TIME || _season_ends > now + SEASON_LENGTH) {  // by a clock that was wrong
        _season_ends = now + SEASON_LENGTH;
        _data.run("UPDATE season SET ends = ?", {_season_ends});
    }
    if (now >= _season_ends) _end_season(now);
}

// Seasons that passed while the server was down had no matches: they count, and bring nothing.
void ClubApi::_end_season(int64_t now) {
    // At the very end this is 1. If the season ended 60 days ago, it is 60 / 28 + 1 = 3, and the
    // new end, 84 days after the old one, lies ahead of now again.
    const int64_t passed = (now - _season_ends) / SEASON_LENGTH + 1;
    Transaction change(_data);
    int place = 0;
    for (const Row& club : _data.rows("SELECT id FROM club WHERE points > 0 ORDER BY points DESC, id LIMIT ?",
                                      {int64_t(SEASON_REWARDS.size())})) {
        // The index is the place before it is raised, the rows below get it after: the first club
        // takes SEASON_REWARDS[0] and place 1. The LIMIT above is the size of the array, which
        // keeps the index in range.
        const int diamonds = SEASON_REWARDS[size_t(place++)];
        _data.run("INSERT INTO trophy VALUES (?, ?, ?)", {club.whole(0), _season, place});
        _data.run("INSERT INTO reward SELECT id, ?, ?, ? FROM player WHERE club = ?",
                  {_season, place, diamonds, club.whole(0)});
    }
    // Must follow the loop, which ranks the clubs by these points.
    _data.run("UPDATE club SET points = 0 WHERE points > 0");
    _data.run("UPDATE season SET number = number + ?, ends = ends + ?", {passed, passed * SEASON_LENGTH});
    change.commit();
    // Changed only after the commit, so that a failure on the way leaves them as the table has
    // them.
    _season += passed;
    _season_ends += passed * SEASON_LENGTH;
}

}  // namespace server
