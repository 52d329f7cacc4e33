/*
 * Puts the messages of the two devices into JSON and reads them back. Each writer adds keys to the
 * caller's record, and its reader takes them out again, clamping numbers, dropping pairs, events
 * or calls that are malformed, and leaving absent what it can't use. The same writers also fill an
 * example of the messages, whose hash is the gameplay revision. So a key that is added or renamed
 * in a writer, where the example reaches it, changes the revision without further work.
 */
#include "scripts/coop/play_records.h"

#include <algorithm>
#include <array>
#include <string_view>

#include "engine/core/text.h"
#include "engine/io/codecs.h"
#include "engine/io/json.h"
#include "scripts/coop/match_snapshot.h"
#include "scripts/coop/spoken_names.h"

using namespace engine;

namespace {

constexpr Vec2 LOWEST_AIM{-0.8f, 0.1f}, HIGHEST_AIM{0.8f, 1.6f};  // m
constexpr double LOWEST_LOOK = -1, HIGHEST_LOOK = 1.1;            // rad

constexpr int64_t MOST = 9999, LAST_EVENT = 1'000'000'000;        // of anything that is counted; room to count on

// "12 : 10"
bool is_score(const std::string& text) {
    // "12 : 10" gives "12" and "10", each one to three digits. "3:1" does not split, "-1 : 2" has
    // a sign and "1000 : 0" is too long, so none of them is a score.
    const std::vector<std::string> runs = split(text, " : ");
    return runs.size() == 2 && std::ranges::all_of(runs, [](const std::string& one) {
        return !one.empty() && one.size() <= 3 && one.find_first_not_of("0123456789") == one.npos;
    });
}

Json pair(const DVec2& from) { return {from.x, from.y}; }

// Within what a float holds: what it means is limited by whoever reads it.
std::optional<DVec2> pair(const Json& x, const Json& y) {
    // One bad half drops the pair. A number out of range is kept at the limit: 5000 is read as
    // 1000.
    if (!json::is_number(x) || !json::is_number(y)) return {};
    return glm::clamp(DVec2(json::real(x), json::real(y)), -1e3, 1e3);
}
std::optional<DVec2> pair(const Json& from) {
    return from.is_array() && from.size() == 2 ? pair(from[0], from[1]) : std::nullopt;
}

std::vector<CatcherHands::Event> events(const Json& from) {
    std::vector<CatcherHands::Event> taken;
    // Too long a list is dropped whole, not cut; within a list of fair length a bad entry is
    // passed over alone.
    if (!from.is_array() || from.size() > CatcherHands::MOST_EVENTS) return taken;
    for (const Json& one : from) {
        const auto what = enum_names::find<MatchPartner::Event>(json::text(json::at(one, "op")));
        const Json& id = json::at(one, "id");
        // There is no lower limit here: RemoteCatcher starts from 0 and does only ids above its
        // last one, so 0 or less has no effect there.
        if (json::is_whole(id) && json::whole(id) <= LAST_EVENT && what) taken.push_back({json::whole(id), *what});
    }
    return taken;
}

std::optional<CatcherCall> call(const Json& from) {
    const auto target = pair(json::at(from, "x"), json::at(from, "y"));
    // A call without its serial, kind, plate or target is no call at all, so a sign never goes on
    // with a made-up half.
    for (const char* key : {"serial", "kind", "plate"})
        if (!json::is_whole(json::at(from, key))) return {};
    if (!target) return {};
    // Clamped while it still has 64 bits, as the cast to int below could turn a huge number into a
    // plausible kind. 300 becomes 127; whether the pitcher throws it is not asked here.
    const int64_t kind = clamp(json::whole(json::at(from, "kind")), int64_t(-1), int64_t(INT8_MAX));
    return CatcherCall{.serial = json::whole(json::at(from, "serial")),
                       .confirmed = json::is_true(json::at(from, "confirmed")),
                       .sign = {.kind = int(kind), .target = *target},
                       .plate = json::whole(json::at(from, "plate"))};
}

// One of each message with all that it can hold.
std::string example_of_all() {
    // Optional fields are filled and lists get one element, because what is absent or empty writes
    // no keys, and a change in its form would then leave the hash as it was.
    Json both = Json::array(), catcher = Json::object(), host = Json::object();
    // Twice, since the match goes under "start" from one device and under "epoch" from the other.
    for (const bool pitches : {true, false})
        write(both.emplace_back(Json::object()), DeviceRecord{.match = "1"}, pitches);
    write(host, HostRecord{.frame = {}, .finished = FinishRecord()});
    write(catcher, CatcherRecord{.hands = {.move = Vec2(0.0f), .place = Vec2(0.0f), .look = Vec2(0.0f),
                                           .aim = Vec2(0.0f), .events = {{}}},
                                 .call = CatcherCall()});
    MatchSnapshot picture;
    picture.batter.turns = {Quat(1, 0, 0, 0)};
    picture.batter.shifts = {{}};
    picture.kinds = {0};
    picture.rules.runners[0].missed = {1};
    // Hashed unpacked, so that the revision depends on what the picture holds and not on how gzip
    // happens to compress it. The example must stay below the limit given here, for the result is
    // used unasked.
    const Bytes packed = *gunzip(*from_base64(encode(picture)), 100'000);
    return json::write(both) + json::write(host) + json::write(catcher) + Spoken::all_names() +
           std::string(packed.begin(), packed.end());
}

}  // namespace

int64_t gameplay_revision() {
    // Twelve hex digits are 48 bits: never negative, so never the -1 of a record without a
    // revision, and small enough to stay exact even in a double. Worked out once, at the first
    // call.
    static const int64_t revision = std::stoll(sha256_hex(example_of_all()).substr(0, 12), nullptr, 16);
    return revision;
}

// --- both

void write(Json& record, const DeviceRecord& from, bool host) {
    record["gameplay_revision"] = from.gameplay_revision;
    record["stadium_id"] = from.stadium_id;
    record["ready"] = from.ready;
    record["loaded"] = from.loaded;
    record["paused"] = from.paused;
    // An empty match writes neither key; device_record tries "start" first and then "epoch".
    if (!from.match.empty()) record[host ? "start" : "epoch"] = from.match;
}

DeviceRecord device_record(const Json& record) {
    const Json& revision = json::at(record, "gameplay_revision");
    const std::string start = json::text(json::at(record, "start"));
    return {.gameplay_revision = json::is_whole(revision) ? json::whole(revision) : -1,
            .stadium_id = json::text(json::at(record, "stadium_id")),
            .ready = json::is_true(json::at(record, "ready")),
            .loaded = json::is_true(json::at(record, "loaded")),
            .paused = json::is_true(json::at(record, "paused")),
            .match = start.empty() ? json::text(json::at(record, "epoch")) : start};
}

// --- the pitcher's

void write(Json& record, const HostRecord& from) {
    record["frame"] = from.frame;
    record["ack"] = from.ack;
    // Written in any case, so that a record used again does not keep an earlier result.
    record["finished"] = Json::object();
    if (!from.finished) return;
    const FinishRecord& end = *from.finished;
    record["finished"] = {{"score", end.score},   {"pitches", end.pitches}, {"catches", end.catches},
                          {"blocks", end.blocks}, {"outs", end.outs},       {"winner", end.winner}};
}

HostRecord host_record(const Json& record) {
    HostRecord read{.frame = json::text(json::at(record, "frame")),
                    .ack = std::min(json::whole(json::at(record, "ack")), LAST_EVENT),
                    .finished = {}};
    const Json& end = json::at(record, "finished");
    // -1 is let through because it is the winner's "none"; the other counts share the range.
    const auto count = [&](const char* key) { return clamp(json::whole(json::at(end, key)), int64_t(-1), MOST); };
    // The score decides whether there is a result: the empty object of a match that still runs has
    // none, and so finished stays absent.
    if (is_score(json::text(json::at(end, "score")))) {
        read.finished = FinishRecord{.score = json::text(json::at(end, "score")), .pitches = count("pitches"),
                                     .catches = count("catches"), .blocks = count("blocks"), .outs = count("outs"),
                                     .winner = count("winner")};
    }
    return read;
}

// --- the catcher's

void write(Json& record, const CatcherRecord& from) {
    const auto& [hands, call] = from;
    // A key is left out when its value is absent, which the other side takes as "as before".
    if (hands.move) record["move"] = pair(DVec2(*hands.move));
    if (hands.place) record["place"] = pair(DVec2(*hands.place));
    if (hands.look) record["look"] = pair(DVec2(*hands.look));
    if (hands.aim) record["aim"] = pair(DVec2(*hands.aim));
    record["block"] = hands.block;
    record["events"] = Json::array();
    for (const auto& [id, what] : hands.events)
        record["events"].push_back({{"id", id}, {"op", spoken(what)}});
    if (!call) return;
    record["call"] = {{"serial", call->serial},   {"confirmed", call->confirmed}, {"kind", call->sign.kind},
                      {"x", call->sign.target.x}, {"y", call->sign.target.y},     {"plate", call->plate}};
}

CatcherRecord catcher_record(const Json& record) {
    CatcherRecord read;
    // Shortened, not refused: a stick at (3, 4) counts as (0.6, 0.8).
    if (const auto move = pair(json::at(record, "move"))) read.hands.move = limit_length(Vec2(*move), 1);
    if (const auto place = pair(json::at(record, "place"))) read.hands.place = Vec2(*place);
    // Yaw goes round, pitch stops at its limits: a yaw of 4 becomes about -2.28, a pitch of 2
    // becomes 1.1.
    if (const auto look = pair(json::at(record, "look")))
        read.hands.look = {float(wrap_angle(look->x)), float(clamp(look->y, LOWEST_LOOK, HIGHEST_LOOK))};
    if (const auto aim = pair(json::at(record, "aim")))
        read.hands.aim = glm::clamp(Vec2(*aim), LOWEST_AIM, HIGHEST_AIM);
    read.hands.block = json::is_true(json::at(record, "block"));
    read.hands.events = events(json::at(record, "events"));
    read.call = call(json::at(record, "call"));
    return read;
}
