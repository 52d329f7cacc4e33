/*
 * Turns club operations into JSON posts and sends them one after another. _ask() queues an entry,
 * _send_next() starts the first, and _judge() reads its reply, calls the entry's callback and
 * starts the next; busy and the front of _queue tie the three together. meet_server() has to set
 * the endpoint and the registration first, which it does on entering the tree. The registration,
 * the draft listing and an unanswered match report are kept in a section of the settings file
 * named after the server.
 */
#include "scripts/network/club_api.h"

#include <algorithm>
#include <map>

#include "engine/core/text.h"
#include "engine/io/codecs.h"
#include "engine/io/json.h"
#include "engine/io/settings_file.h"
#include "scripts/referee/match_summary.h"

using namespace engine;

static constexpr const char* FILE_NAME = "club_api.cfg";
static constexpr const char* NO_SERVER = "서버 연결 안 됨";
static constexpr const char* NO_CLUBS = "서버 연결 안 됨 (구단 서버 준비 중)";
static constexpr const char* NO_OUTCOME = "서버의 답을 받지 못했어요. 다시 연결되면 결과를 확인해요";
static const std::map<std::string, const char*, std::less<>> REFUSALS = {
    {"auth", "계정을 확인하지 못했어요"},
    {"invalid_name", "이름을 확인하세요"},
    {"name_taken", "이미 있는 구단 이름"},
    {"in_club", "이미 구단 소속이에요"},
    {"no_club", "소속 구단이 없어요"},
    {"not_owner", "구단주만 할 수 있어요"},
    {"roster_full", "로스터가 꽉 찼어요(15명)"},
    {"not_available", "이미 다른 구단에 갔어요"},
    {"too_soon", "빠른대전 기록은 3분마다 올라가요"},
    {"owner_cannot_leave", "구단주는 탈퇴할 수 없어요"},
    {"not_asked", "요청이 서버에 닿지 않았어요. 다시 눌러 주세요"},
    {"version", "게임을 최신 버전으로 바꿔 주세요"},
    {"busy", "서버가 혼잡합니다. 잠시 후 다시 시도해 주세요"},
    {"unavailable", "서버가 혼잡합니다. 잠시 후 다시 시도해 주세요"},
};

// --- what the server says, checked

static std::string text_at(const Json& value, std::string_view key) { return json::text(json::at(value, key)); }
static int64_t whole_at(const Json& value, std::string_view key, int64_t fallback = 0) {
    return json::whole(json::at(value, key), fallback);
}

static ClubCard card_in(const Json& value) {
    return {.id = text_at(value, "id"), .name = text_at(value, "name"), .position = text_at(value, "position"),
            .level = whole_at(value, "level", 1), .home_runs = whole_at(value, "home_runs"),
            .value = whole_at(value, "value"), .average = json::real(json::at(value, "avg"))};
}

// The element type is whatever read returns. Anything but an array gives an empty list, so a
// missing field counts as none.
template <class Read> static auto list_in(const Json& values, Read read) {
    std::vector<decltype(read(values))> list;
    if (!values.is_array()) return list;
    for (const Json& value : values) list.push_back(read(value));
    return list;
}

static ClubStanding standing_in(const Json& value) { return {text_at(value, "name"), whole_at(value, "points")}; }

static size_t length_of(const Json& list) { return list.is_array() ? list.size() : 0; }

// Without an object under "club" the player is in none, and state.club stays empty. The season's
// end is cut to its day: "2027-01-28T09:00" becomes "2027-01-28".
static ClubState state_in(const Json& reply) {
    const Json &me = json::at(reply, "me"), &club = json::at(reply, "club");
    ClubState state{.me = card_in(me), .in_draft = json::boolean(json::at(me, "in_draft")),
                    .season = whole_at(reply, "season", 1),
                    .season_ends = first_characters(text_at(reply, "season_ends"), 10),
                    .rewards = length_of(json::at(reply, "rewards")),
                    .table = list_in(json::at(reply, "table"), standing_in)};
    if (club.is_object()) {
        // Filled by position: the ClubStanding base first, then trophies, owner_id and roster as
        // declared. Another order in the header needs the same one here.
        state.club = {standing_in(club), length_of(json::at(club, "trophies")), text_at(club, "owner_id"),
                      list_in(json::at(club, "roster"), card_in)};
    }
    return state;
}

// --- operations

ClubApi::ClubApi() : Node("ClubApi") {}

void ClubApi::on_enter_tree() {
    if (_http) return;
    _http = &make<BatteryHttp>("BatteryHttp");
    _http->request_completed.connect(*this, [this](const HttpReply& reply) { _judge(reply); });
    meet_server();
}

// What a file holds that cannot be read is left alone.
static Error save_registration(SettingsFile& file, const std::string& server, const std::string& token,
                               const std::string& player_id) {
    file.set(server, "token", token);
    file.set(server, "player_id", player_id);
    return file.save(files::user_path(FILE_NAME), {.owner_only = true});
}

void ClubApi::meet_server() {
    const std::string url = game_server::endpoint("/api/club");
    const game_server::Identity server = game_server::identity();
    // While busy, the reply under way still belongs to the old server, so nothing is switched.
    // With the same endpoint and name nothing is either, so refresh() does not lose state and
    // draft.
    if (busy || (url == endpoint && server.name() == _server.name())) return;
    endpoint = url;
    _server = server;
    _http->authority = server.authority;
    state.reset();
    draft.clear();
    message.clear();
    SettingsFile file;
    file.load(files::user_path(FILE_NAME));
    // A registration that was kept before its server was known belongs to the first one that is met, and to no other.
    for (const std::string& before : {server.place, std::string("club")}) {
        // The place is tried before "club". Once one token has been moved, the section of
        // server.name() has it and the next round skips, so it is not overwritten. For a server
        // without a lasting id, name() is the place itself and the first round has nothing to
        // move.
        if (!game_server::configured() || file.has(server.name(), "token") || !file.has(before, "token")) continue;
        const std::string kept = file.text(before, "token"), id = file.text(before, "player_id");
        for (const char* const key : {"token", "player_id"}) file.erase(before, key);
        save_registration(file, server.name(), kept, id);
    }
    token = file.text(server.name(), "token");
    player_id = file.text(server.name(), "player_id");
}

std::string ClubApi::account() const { return first_characters(sha256_hex("account " + token), 16); }

void ClubApi::call_op(std::string operation, const Json& fields, Done done) {
    _ask(std::move(operation), fields, [done = std::move(done)](Outcome outcome, const Json& reply) {
        if (outcome == Outcome::done && done) done(reply);
    }, false);
}

// ended is called whatever the outcome and without a check, so it must not be empty. The id
// replaces a "deal" already in fields.
void ClubApi::deal(std::string operation, const std::string& id, Json fields, Ended ended) {
    fields["deal"] = id;
    _ask(std::move(operation), fields, std::move(ended), true);
}

bool ClubApi::dealing() const { return std::ranges::any_of(_queue, &Entry::deal); }

void ClubApi::_ask(std::string operation, const Json& fields, Ended ended, bool deal) {
    // Written out now, so it carries the token of this moment even if it waits behind others. Keys
    // in fields replace these three.
    Json body = {{"protocol", 1}, {"op", operation}, {"token", token}};
    body.update(fields);
    _queue.push_back({std::move(operation), json::write(body), std::move(ended), deal});
    _send_next();
}

void ClubApi::register_player(const std::string& name) {
    meet_server();
    call_op("register", {{"name", first_characters(name, 16)}},
            [this](const Json& reply) { _take_registration(reply); });
}

void ClubApi::_take_registration(const Json& reply) {
    const std::string given = text_at(reply, "token");
    if (given.size() != 48) return _fail("요청 실패 ()");
    token = given;
    player_id = text_at(reply, "player_id");
    SettingsFile file;
    const Error error = file.load(files::user_path(FILE_NAME));
    // No file yet is fine: the first registration makes it. After another load error nothing is
    // written, as saving could drop what was not read. The registration holds in memory either
    // way.
    if ((error != Error::ok && error != Error::not_found) ||
        save_registration(file, _server.name(), token, player_id) != Error::ok) {
        _fail("진행 상황을 저장하지 못했습니다");
    }
    // Still inside _judge(), so busy holds: meet_server() returns at once, and what refresh() asks
    // waits behind the current entry.
    refresh();
}

void ClubApi::refresh() {
    meet_server();
    if (!registered()) return;
    SettingsFile file;
    file.load(files::user_path(FILE_NAME));
    // The kept report goes before "me", so the state that comes back can already count that match.
    if (const Json* const report = file.find(_server.name(), "report")) _send_report(*report);
    call_op("me", Json::object(), [this](const Json& reply) {
        state = state_in(reply);
        _watch_draft();
    });
    call_op("draft_list", Json::object(),
            [this](const Json& reply) { draft = list_in(json::at(reply, "players"), card_in); });
}

bool ClubApi::_keep(const char* key, const Json& value) {
    SettingsFile file;
    if (file.load(files::user_path(FILE_NAME)) != Error::ok) return false;
    if (value.is_null()) file.erase(_server.name(), key);
    else file.set(_server.name(), key, value);
    return file.save(files::user_path(FILE_NAME), {.owner_only = true}) == Error::ok;
}

// Others sign him while he is away: the file knows whether he was for sale.
void ClubApi::_watch_draft() {
    SettingsFile file;
    if (file.load(files::user_path(FILE_NAME)) != Error::ok) return;
    const bool was_listed = file.boolean(_server.name(), "in_draft", false);
    if (was_listed == state->in_draft) return;
    // Kept before the signal, so that the next refresh finds both equal and does not tell him
    // twice.
    _keep("in_draft", state->in_draft);
    // Listed before, now not, and in a club of another owner: he was signed. Without a club, or as
    // owner of his own, nothing is told.
    if (was_listed && state->club && state->club->owner_id != state->me.id) signed_up.emit(state->club->name);
}

void ClubApi::report(const MatchSummary& match, int64_t level) {
    if (!registered() || !std::exchange(quick_pending, false)) return;
    const Json report = {{"deal", match.match_id}, {"position", match.position_id},
                         {"at_bats", match.plate_appearances}, {"hits", match.hits}, {"home_runs", match.home_runs},
                         {"win", match.outcome == "win"}, {"level", level}};
    // refresh() sends a report that was kept, so it is sent here only when the file would not take
    // it; doing both would send it twice.
    if (!_keep("report", report)) _send_report(report);
    refresh();
}

void ClubApi::_send_report(const Json& report) {
    _ask("report_match", report, [this](Outcome outcome, const Json&) {
        // Done and refused both settle it. After unknown it stays in the file, and the next
        // refresh() sends it again under the same deal, the match's id.
        if (outcome != Outcome::unknown) _keep("report", nullptr);
    }, false);
}

// --- there and back

void ClubApi::_send_next() {
    static const std::vector<std::string> headers = {"Content-Type: application/json", "Accept: application/json",
                                                     user_agent("0.14")};
    while (!busy && !_queue.empty()) {
        const Entry& next = _queue.front();
        // What may reach the server twice. A deal may not: older servers do not know its id.
        const bool asks = next.operation == "me" || next.operation == "draft_list" || next.operation == "outcome";
        // Checked first, since the body holds the token: to an endpoint that is not secure nothing
        // is sent.
        busy = game_server::is_secure(endpoint) &&
               _http->request(endpoint, headers, "POST", next.body,
                              asks ? BatteryHttp::Repeat::allowed : BatteryHttp::Repeat::never) == Error::ok;
        if (busy) return;
        // Out of the queue before its callback runs: that may ask anew and so enter this method
        // again, which would find the same entry at the front.
        const Entry unsent = std::move(_queue.front());
        _queue.pop_front();
        _fail(NO_SERVER);
        unsent.ended(Outcome::unknown, {});
    }
}

void ClubApi::_judge(const HttpReply& reply) {
    const Entry entry = std::move(_queue.front());
    // The place stays taken but empty: what callbacks ask lines up behind it, while dealing() no
    // longer counts a deal whose answer is here.
    _queue.front() = {};
    const Json answer = json::parse(reply.text()).value_or(Json());
    if (reply.error != Error::ok || reply.status == 404 || !answer.is_object()) {
        _fail(entry.deal ? NO_OUTCOME : NO_CLUBS);
        entry.ended(Outcome::unknown, {});
    } else if (!json::is_true(json::at(answer, "ok"))) {
        const std::string code = text_at(answer, "error");
        if (code == "auth") token.clear();  // he may register anew; the file keeps the old one until then
        const auto known = REFUSALS.find(code);
        _fail(known == REFUSALS.end() ? "요청 실패 (" + code + ")" : known->second);
        // From 500 on the server failed rather than decided: a 503 with "busy" is unknown and a
        // kept report stays, while a 400 with "too_soon" is refused and drops it.
        entry.ended(reply.status < 500 ? Outcome::refused : Outcome::unknown, answer);
    } else {
        // Before the callback, so that a failure which the callback reports is not wiped.
        message.clear();
        entry.ended(Outcome::done, answer);
    }
    updated.emit();  // before the next is sent
    _queue.pop_front();
    busy = false;
    _send_next();
}

void ClubApi::_fail(const std::string& text) {
    message = text;
    failed.emit(text);
}
