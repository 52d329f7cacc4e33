/*
 * Takes lines of JSON from connected clients, runs the command each names and keeps players
 * informed about clubs and rooms. The sender gets his answer directly; news is queued by _tell and
 * goes out through _send_news when a line, a closing or a tick has been dealt with. A connection
 * belongs to no player until its hello, which enters it in _online. That map points into
 * _visitors, so its entry must go when the visitor does, while a seat in a room outlasts the
 * connection for a time.
 */
#include "server/club_lobby.h"

#include <cmath>

#include "engine/core/log.h"
#include "engine/core/text.h"

namespace server {

namespace json = engine::json;

static constexpr int PROTOCOL = 1, DEPTH_LIMIT = 32;
static constexpr double HELLO_WITHIN = 15.0;  // seconds
// A household can make 30 changes in a row, then one every ten seconds.
static constexpr double CHANGES_AT_ONCE = 30, CHANGES_A_SECOND = 0.1;  // of clubs, by one household
static constexpr size_t NICKNAME_LENGTH = 20, ECHO_LENGTH = 40;

// _run checks `where` before it calls, so a handler marked in_room can count on a seat, and one
// marked in_clubs has already used some of its household's share. "hello" is missing since _run
// deals with it first. Commands that share a handler are told apart by command.op.
const std::unordered_map<std::string_view, ClubLobby::Handler> ClubLobby::HANDLERS = {
    {"ping", {&ClubLobby::_ping, Handler::anywhere}},
    {"club_create", {&ClubLobby::_found_club, Handler::in_clubs}},
    {"club_join", {&ClubLobby::_join_club, Handler::in_clubs}},
    {"club_invite", {&ClubLobby::_invite, Handler::in_clubs}},
    {"club_leave", {&ClubLobby::_leave_club, Handler::in_clubs}},
    {"club_transfer", {&ClubLobby::_hand_club_over, Handler::in_clubs}},
    {"room_create", {&ClubLobby::_open_room, Handler::anywhere}},
    {"room_join", {&ClubLobby::_join_room, Handler::anywhere}},
    {"room_leave", {&ClubLobby::_leave_room, Handler::in_room}},
    {"role", {&ClubLobby::_arrange_room, Handler::in_room}},
    {"ready", {&ClubLobby::_arrange_room, Handler::in_room}},
    {"lock_roster", {&ClubLobby::_arrange_room, Handler::in_room}},
    {"pitchcom_vote", {&ClubLobby::_arrange_room, Handler::in_room}},
    {"pitcher_request", {&ClubLobby::_arrange_room, Handler::in_room}},
    {"pitcher_vote", {&ClubLobby::_arrange_room, Handler::in_room}},
    {"chat", {&ClubLobby::_chat, Handler::in_room}},
    {"voice_start", {&ClubLobby::_begin_speaking, Handler::in_room}},
    {"voice", {&ClubLobby::_speak, Handler::in_room}},
    {"voice_stop", {&ClubLobby::_end_speaking, Handler::in_room}},
};

// The clock is copied first and moved afterwards, which holds only as long as _clock is declared
// before _clubs: members are initialized in the order of their declaration.
ClubLobby::ClubLobby(const std::filesystem::path& folder, WallClock clock)
    : _clock(clock), _clubs(folder, std::move(clock)) {}

// ---------------------------------------------------------------- lines

void ClubLobby::connected(LineClient& client) { _visitors[client.id] = {.client = &client, .since = _clock()}; }

void ClubLobby::line(LineClient& client, std::string_view text) {
    // What cannot be parsed, or is nested too deeply, becomes null, which _run refuses as
    // "invalid_packet".
    const Json packet = json::parse(text, DEPTH_LIMIT).value_or(nullptr);
    Command command{json::text(json::at(packet, "op")), packet};
    const std::string& op = command.op;
    Refusal refusal;
    try {
        refusal = _run(_visitors.at(client.id), command);
    } catch (const std::exception& error) {
        // A command that fails, on a full disk for instance, costs its sender an "unavailable" and
        // leaves the other connections running.
        engine::log_error(error.what());
        refusal = "unavailable";
    }
    // A hello that succeeds has had its "welcome", and voice that succeeds needs no answer;
    // refusals of both are still told.
    if (!refusal.empty() || (op != "hello" && op != "voice")) {
        Json answer = {{"type", refusal.empty() ? "ok" : "error"}};
        // Sent back so that the client can match the answer to its command. A longer text is left
        // out, not cut, as a part of it would match nothing.
        for (const char* key : {"op", "request_id"}) {
            const std::string said = json::text(json::at(packet, key));
            if (said.size() <= ECHO_LENGTH) answer[key] = said;
        }
        if (refusal.empty()) {
            answer["result"] = std::move(command.result);
        } else {
            answer["code"] = refusal;
        }
        client.send(json::write(answer));
    }
    // A page of another site can send a line to this machine only within what is none.
    if (refusal == "invalid_packet" && !_visitors.at(client.id).player) client.close();
    // Comes after the answer, so the sender reads the outcome of his command before the news it
    // caused.
    _send_news();
}

Refusal ClubLobby::_run(Visitor& visitor, Command& command) {
    if (!command.fields.is_object()) return "invalid_packet";
    // Voice draws on a share of its own, so speaking does not use up what other commands need.
    // Taken before the hello, so attempts to sign in are limited too.
    if (!(command.op == "voice" ? visitor.voice : visitor.commands).take(_clock())) return "rate_limited";
    if (command.op == "hello") return _hello(visitor, command.fields);
    if (!visitor.player) return visitor.stranger;
    const auto found = HANDLERS.find(command.op);
    if (found == HANDLERS.end()) return "unknown_command";
    const Handler& handler = found->second;
    if (handler.where == Handler::in_room && !_seats.contains(visitor.player)) return "not_in_room";
    // The last check, because it uses up some of the share: what is refused above costs the
    // household nothing.
    if (handler.where == Handler::in_clubs && !_may_change_clubs(visitor)) return "rate_limited";
    return (this->*handler.run)(visitor, command);
}

Refusal ClubLobby::_ping(Visitor&, Command&) { return {}; }

// While one change goes to the disk all others wait, those who speak included.
bool ClubLobby::_may_change_clubs(const Visitor& visitor) {
    // An unknown household is not limited. try_emplace makes a full share for a new one and
    // otherwise finds the one already in use.
    const std::string& household = visitor.client->household;
    return household.empty() ||
           _changes.try_emplace(household, CHANGES_AT_ONCE, CHANGES_A_SECOND).first->second.take(_clock());
}

// ---------------------------------------------------------------- coming and going

Refusal ClubLobby::_hello(Visitor& visitor, const Json& hello) {
    if (visitor.player) return "hello_twice";
    if (json::whole(json::at(hello, "protocol")) != PROTOCOL) return "protocol_mismatch";
    const std::string typed = engine::first_characters(json::text(json::at(hello, "nickname")), NICKNAME_LENGTH);
    const std::string nickname = name_in(typed, 1, NICKNAME_LENGTH).value_or("선수");
    LobbyClubs::Player known{0, nickname, json::text(json::at(hello, "token"))};
    // A hello without a token takes nothing from the share, thanks to the order of the two
    // conditions. A used-up share does not refuse the hello, it only makes `renew` false.
    const bool renew = !known.token.empty() && _may_change_clubs(visitor);
    if (const Refusal refusal = _clubs.admit(known, renew); !refusal.empty()) return refusal;
    const int64_t player = known.id;
    // Read before anything is changed, so if the database fails here, the visitor is still a
    // stranger and the older connection still counts.
    const LobbyClubs::Club club = _clubs.club_of(player);

    // His newest line counts. The older one is left open for a while, or its player would read only that it was closed.
    if (const auto older = _online.find(player); older != _online.end()) {
        // Overwriting the older visitor sets its player to 0. Its closing then ends early in
        // closed() and does not remove the new connection from _online. Its fresh `since` lets
        // tick close it after HELLO_WITHIN.
        LineClient& client = *older->second->client;
        client.send(json::write({{"type", "error"}, {"code", "already_connected"}}));
        *older->second = {.client = &client, .since = _clock(), .stranger = "already_connected"};
    }
    visitor.player = player;
    visitor.nickname = nickname;
    visitor.token = known.token;
    // Must come before the records of the club are written, or he would be shown as offline in
    // them.
    _online[player] = &visitor;

    visitor.client->send(json::write({{"type", "welcome"},
                                      {"protocol", PROTOCOL},
                                      {"player_id", std::to_string(player)},
                                      {"token", known.token},
                                      {"nickname", nickname},
                                      {"club", _record(club)},
                                      {"gameplay_available", false}}));
    _show_club(club);
    if (const auto seat = _seats.find(player); seat != _seats.end()) {
        ClubRoom& room = *seat->second;
        ClubRoom::Player& sitting = *room.find(player);
        _hush(room, sitting);
        // Below 0 means present, so tick no longer counts towards giving the seat up.
        sitting.away_since = -1.0;
        sitting.nickname = nickname;
        _show_room(room, player);
        _show_talk(room, sitting);
    }
    return {};
}

void ClubLobby::closed(LineClient& client) {
    const int64_t player = _visitors.at(client.id).player;
    _visitors.erase(client.id);
    if (!player) return;
    // Done before _show_club, whose record looks in _online to tell who is there.
    _online.erase(player);
    if (const auto seat = _seats.find(player); seat != _seats.end()) {
        ClubRoom::Player& sitting = *seat->second->find(player);
        // The seat is kept from now on for SEAT_WAITS; a hello within that time takes it again.
        sitting.away_since = _clock();
        _hush(*seat->second, sitting);
    }
    try {
        _show_club(_clubs.club_of(player));
    } catch (const DatabaseError& error) {
        engine::log_error(error.what());
    }
    _send_news();
}

void ClubLobby::tick() {
    const double now = _clock();
    const auto waited = [now](double since) { return std::abs(now - since); };  // also by a clock that is set back
    // Drops those in use as well: their next change starts with a full share.
    if (waited(_changes_since) > 3600) {  // most are not heard of again
        _changes.clear();
        _changes_since = now;
    }
    // closed() erases from this map, so close() must not call it before the loop has ended.
    for (const auto& [id, visitor] : _visitors) {
        if (!visitor.player && waited(visitor.since) > HELLO_WITHIN) visitor.client->close();
    }
    // Collected first and given up after the loop, so that the rooms do not change while they are
    // gone through.
    std::vector<int64_t> gone;
    for (auto& [code, room] : _rooms) {
        // Joined with |= since an earlier change may still be waiting for its turn to be shown.
        room.changed |= room.expire_changes(now);
        _show_changes(room);
        for (const ClubRoom::Player& player : room.players()) {
            if (player.away_since >= 0 && waited(player.away_since) >= ClubRoom::SEAT_WAITS) gone.push_back(player.id);
        }
    }
    for (const int64_t player : gone) _give_seat_up(player);
    _send_news();
}

// ---------------------------------------------------------------- news

void ClubLobby::_tell(int64_t player, std::string line) { _news.emplace_back(player, std::move(line)); }

void ClubLobby::_tell_team(const ClubRoom& room, int team, const Json& packet, int64_t but) {
    const std::string line = json::write(packet);
    for (const ClubRoom::Player& player : room.players()) {
        if (player.team == team && player.id != but) _tell(player.id, line);
    }
}

void ClubLobby::_show_club(const LobbyClubs::Club& club) {
    const std::string line = json::write({{"type", "club"}, {"club", _record(club)}});
    for (const LobbyClubs::Member& member : club.members) _tell(member.id, line);
}

static std::string room_line(const ClubRoom& room, int team) {
    return json::write({{"type", "room"}, {"room", room.seen_by(team)}});
}

// If the room may not send news yet, `changed` stays true and the others wait for a later tick.
// The newcomer gets his line at once; where news did go out, he has it already.
void ClubLobby::_show_room(ClubRoom& room, int64_t newcomer) {
    room.changed = true;
    _show_changes(room);
    if (newcomer && room.changed) _tell(newcomer, room_line(room, room.find(newcomer)->team));
}

void ClubLobby::_show_changes(ClubRoom& room) {
    if (!room.changed || !room.news.take(_clock())) return;
    room.changed = false;
    // Each team sees the room its own way, so two lines are written, not one per player. The team
    // is the index and must be 0 or 1.
    const std::array lines = {room_line(room, 0), room_line(room, 1)};
    for (const ClubRoom::Player& player : room.players()) _tell(player.id, lines[size_t(player.team)]);
}

void ClubLobby::_show_talk(const ClubRoom& room, const ClubRoom::Player& player) {
    _tell(player.id, json::write({{"type", "chat_history"}, {"messages", room.talk(player.team)}}));
}

void ClubLobby::_send_news() {
    // The queue is emptied before sending, so whatever is queued meanwhile waits for the next
    // call. Connections are looked up only now: news for a player who is not online is dropped.
    for (const auto& [player, line] : std::exchange(_news, {})) {
        if (const auto visitor = _online.find(player); visitor != _online.end()) visitor->second->client->send(line);
    }
}

ClubLobby::Json ClubLobby::_record(const LobbyClubs::Club& club) const {
    if (!club.id) return Json::object();
    Json members = Json::array();
    for (const LobbyClubs::Member& member : club.members) {
        members.push_back({{"id", std::to_string(member.id)},
                           {"nickname", member.nickname},
                           {"online", _online.contains(member.id)}});
    }
    return {{"name", club.name}, {"owner", std::to_string(club.owner)}, {"members", std::move(members)}};
}

}  // namespace server
