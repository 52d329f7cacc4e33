/*
 * Passes records between two players who ask again and again. answer() reads the request and hands
 * it to create, join, exchange or leave. The first two give out a token, of which the room keeps
 * only the hash; the other two recognise the player by it. Rooms, shares and ended codes lie
 * behind one mutex, which find, end, sweep and forget_oldest expect to be held already. Hashing
 * and the writing of replies happen outside it.
 */
#include "server/relay.h"

#include <chrono>

#include "engine/core/text.h"
#include "engine/io/json_members.h"
#include "server/player_input.h"
#include "server/secrets.h"

namespace server {

static constexpr size_t CODE_LENGTH = 12, ROOM_LIMIT = 5000, NAME_LIMIT = 64;
static constexpr int HOUSEHOLD_LIMIT = 100;     // rooms
static constexpr double ABSENT_AFTER = 10, ROOM_ENDS_AFTER = 600, ENDED_KNOWN_FOR = 3600;  // s
static constexpr double SEAT_YIELDS_AFTER = 3;   // s of silence, to who has the code: mostly he himself, anew
static constexpr double ROOM_YIELDS_AFTER = 60;  // s, when rooms get scarce and no catcher has ever come
static constexpr size_t ENDED_LIMIT = 100'000;
static constexpr int EXCHANGES_A_SECOND = 40;   // the game's own clients come to 15
static constexpr int64_t SEQ_LIMIT = 1'000'000'000;
// The 1000 bytes between are for the fields around the record.
static constexpr size_t DATA_LIMIT = 127'000;   // bytes: clients refuse answers of more than 128000

// at() throws for a code that is not in the table, so a new one needs its status here.
static Reply refuse(const char* error) {
    static const std::unordered_map<std::string_view, int> statuses = {
        {"op", 400}, {"json", 400}, {"version", 400}, {"auth", 403}, {"code", 404}, {"full", 409},
        {"host_offline", 409}, {"expired", 410}, {"too_large", 413}, {"rate", 429}, {"busy", 503}};
    return {statuses.at(error), {{"error", error}}};
}

static double steady_seconds() {
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

Relay::Relay(std::string letter, Now now)
    : _letter(std::move(letter)), _now(now ? std::move(now) : steady_seconds), _shares(HOUSEHOLD_LIMIT) {}

Reply Relay::answer(const Request& request) {
    const std::optional<Asked> asked = read(request.text);
    if (!asked) return refuse("json");
    if (asked->protocol != 1) return refuse("version");
    if (asked->op == "exchange") return exchange(*asked);
    if (asked->op == "create") return create(*asked, request.household);
    if (asked->op == "join") return join(*asked);
    if (asked->op == "leave") return leave(*asked);
    return refuse("op");
}

std::optional<Relay::Asked> Relay::read(std::string_view text) {
    const auto members = json::members(text, 32);
    if (!members) return {};
    Asked asked;
    for (const auto& [name, value] : *members) {
        const auto held = [&value] { return json::parse(value).value_or(Json()); };
        // The record stays unparsed, as it is only passed on; members with other names are skipped
        // without being parsed.
        if (name == "data") asked.data = value;
        else if (name == "protocol") asked.protocol = json::real(held());
        else if (name == "op") asked.op = json::text(held());
        else if (name == "code") asked.code = json::text(held());
        else if (name == "token") asked.token = json::text(held());
        else if (name == "seq") asked.seq = json::whole(held());
        else if (name == "name") asked.name = name_in(held(), 1, NAME_LIMIT).value_or("선수");
    }
    return asked;
}

// Ends a room that is overdue, since sweep runs only when one is created. The pitcher's silence
// alone counts, whatever the catcher does: last seen at 100 s, the room is gone at 700 s.
Relay::Room* Relay::find(const std::string& code, double now) {
    const auto found = _rooms.find(code);
    if (found == _rooms.end()) return nullptr;
    if (now - found->second.pitcher.seen < ROOM_ENDS_AFTER) return &found->second;
    end(code, now);
    return nullptr;
}

// The code must be that of a living room, and not a reference to the map's own key, which dies
// with the erase. The share goes back first, because the household is stored in the room.
void Relay::end(const std::string& code, double now) {
    const auto room = _rooms.find(code);
    _shares.give_back(room->second.household);
    _rooms.erase(room);
    if (_ended.size() >= ENDED_LIMIT) forget_oldest();
    _ended.insert(code);
    _ended_in_order.emplace_back(now, code);
}

// The set and the queue hold the same codes and must shrink together. A code forgotten here is
// answered with "code" instead of "expired" when somebody joins.
void Relay::forget_oldest() {
    _ended.erase(_ended_in_order.front().second);
    _ended_in_order.pop_front();
}

// Everybody waits meanwhile, so not for each new room.
void Relay::sweep(double now) {
    if (now - _swept < 1) return;
    _swept = now;
    const bool scarce = _rooms.size() > ROOM_LIMIT / 2;
    // Copies, gathered first: end() erases from the map that is being walked.
    std::vector<std::string> silent;
    for (const auto& [code, room] : _rooms) {
        const bool entered = !room.catcher.token_hash.empty() || room.catcher.before > 0;
        // With 2501 rooms, one without a catcher, or whose pitcher has left, ends after 60 s of
        // silence; with 2500 it still has its 600 s.
        const bool yields = scarce && (!entered || room.left());
        if (now - room.pitcher.seen >= (yields ? ROOM_YIELDS_AFTER : ROOM_ENDS_AFTER))
            silent.push_back(code);
    }
    for (const std::string& code : silent) end(code, now);
    while (!_ended.empty() && now - _ended_in_order.front().first >= ENDED_KNOWN_FOR) forget_oldest();
}

Reply Relay::create(const Asked& asked, const std::string& household) {
    const double now = _now();
    const std::string token = random_token(48);
    const Player pitcher{.token_hash = hash_of(token), .name = asked.name, .seen = now};
    const std::lock_guard lock(_mutex);
    sweep(now);
    // After the sweep, so that rooms just ended make place. The share is taken last, when nothing
    // else can refuse, and end() gives it back.
    if (_rooms.size() >= ROOM_LIMIT || !_shares.take(household)) return refuse("busy");
    const std::string code = _letter + random_code(CODE_LENGTH - _letter.size());
    _rooms[code] = {pitcher, {}, household};
    return {200, {{"code", code}, {"token", token}, {"role", "P"}, {"peer_name", ""}}};
}

Reply Relay::join(const Asked& asked) {
    const double now = _now();
    const std::string token = random_token(48);
    const std::lock_guard lock(_mutex);
    Room* room = find(asked.code, now);
    if (!room) return refuse(_ended.contains(asked.code) ? "expired" : "code");
    if (room->left()) return refuse("expired");
    if (now - room->pitcher.seen >= ABSENT_AFTER) return refuse("host_offline");
    Player& seat = room->catcher;
    // Who has asked for nothing yet may never have got his token: then he is the one who tries again.
    if (!seat.token_hash.empty() && seat.exchanges > 0 && now - seat.seen < SEAT_YIELDS_AFTER) return refuse("full");
    // The new token replaces the old, whose holder now gets "auth". `before` keeps the numbers
    // rising for the pitcher: if the last catcher came to 40, the first record of the new one, seq
    // 1, is told as 41.
    seat = {.token_hash = hash_of(token), .name = asked.name, .seen = now,
            .before = seat.before + seat.seq};
    return {200, {{"code", asked.code}, {"token", token}, {"role", "C"}, {"peer_name", room->pitcher.name}}};
}

// Takes a record only if it is newer and an object, so a repeated request or the default "null"
// changes nothing. The swap leaves the old record with the caller, whose pointer outlives his
// lock: a large text is not freed while others wait.
void Relay::keep(Player& own, const Asked& asked, std::shared_ptr<const std::string>& data) {
    if (asked.seq <= own.seq || asked.seq > SEQ_LIMIT || !data->starts_with('{')) return;
    own.seq = asked.seq;
    own.data.swap(data);
}

// An empty seat is told as absent, with an age of 999999. peer_left is added if records had come
// from that seat; a catcher silent for 9.5 s is still present, with 9500.
Json Relay::tell_of(const Player& other, double now) {
    const bool known = !other.token_hash.empty();
    const double age = now - other.seen;
    Json told = {{"peer", known && age < ABSENT_AFTER},
                 {"peer_name", other.name},
                 {"age_ms", known ? int64_t(age * 1000) : 999999}};
    if (!known && other.before > 0) told["peer_left"] = true;
    return told;
}

Reply Relay::exchange(const Asked& asked) {
    const double now = _now();
    if (asked.data.size() > DATA_LIMIT) return refuse("too_large");
    const std::string hash = hash_of(asked.token);
    // Asked merely views the record, so this copy is what the room can keep. It is made before the
    // lock.
    auto data = std::make_shared<const std::string>(asked.data);

    Player other;
    bool left = false;
    {
        const std::lock_guard lock(_mutex);
        Room* room = find(asked.code, now);
        if (!room) return refuse("expired");
        // An empty seat matches nobody: its hash is "", while hash_of gives 64 digits even for an
        // empty token.
        const bool pitches = same_secret(hash, room->pitcher.token_hash);
        if (!pitches && !same_secret(hash, room->catcher.token_hash)) return refuse("auth");
        Player& own = pitches ? room->pitcher : room->catcher;
        // Before the rate is checked, so a client that asks too often still counts as present.
        own.seen = now;
        // The count starts anew with the first exchange a second or more after the last start: 40
        // pass, the 41st is refused.
        if (now - own.second >= 1) {
            own.second = now;
            own.exchanges = 0;
        }
        if (++own.exchanges > EXCHANGES_A_SECOND) return refuse("rate");
        keep(own, asked, data);
        // A copy, so that the reply can be written without the lock. The record itself is shared,
        // and stays alive even if a newer one replaces it meanwhile.
        other = pitches ? room->catcher : room->pitcher;
        left = room->left();
    }
    // Once the pitcher has left, the catcher gets status 410, yet seq and data are still added
    // below: this is how the last record reaches him.
    Reply reply = left ? refuse("expired") : Reply{.body = tell_of(other, now)};
    reply.body["seq"] = other.data ? other.before + other.seq : 0;
    // The record is spliced in as text: {"peer":true,"seq":41} loses its last brace, then gets
    // ,"data":{...} and a new one. The comma is right because seq is always in the body.
    reply.text = json::write(reply.body);
    reply.text.back() = ',';
    reply.text += "\"data\":";
    reply.text += other.data ? *other.data : "{}";
    reply.text += '}';
    return reply;
}

// The pitcher's last word waits for his catcher, whose line may be down just now.
Reply Relay::leave(const Asked& asked) {
    const double now = _now();
    const std::string hash = hash_of(asked.token);
    // A record that is too large becomes "", which keep() passes over: leaving still works, and
    // the record before it stays.
    auto data = std::make_shared<const std::string>(asked.data.size() > DATA_LIMIT ? "" : asked.data);
    const std::lock_guard lock(_mutex);
    Room* room = find(asked.code, now);
    if (!room) return refuse("expired");
    const bool pitches = same_secret(hash, room->pitcher.token_hash);
    if (!pitches && !same_secret(hash, room->catcher.token_hash)) return refuse("auth");
    // Nobody is left to be told anything: the catcher goes after the pitcher, or the pitcher had
    // no catcher.
    if (room->left() || (pitches && room->catcher.token_hash.empty())) {
        end(asked.code, now);
    } else if (pitches) {
        keep(room->pitcher, asked, data);
        // The empty hash is what makes left() true. The new time below gives the catcher a fresh
        // span to fetch the last record.
        room->pitcher.token_hash.clear();
        room->pitcher.seen = now;
    } else {
        // Frees the seat but carries the count on, for the next catcher's numbers and for
        // peer_left.
        room->catcher = {.before = room->catcher.before + room->catcher.seq};
    }
    return {};
}

}  // namespace server
