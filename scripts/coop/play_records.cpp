#include "scripts/coop/play_records.h"

#include <algorithm>
#include <array>
#include <string_view>

#include "engine/io/json.h"

using namespace engine;

namespace {

constexpr std::array<std::string_view, 4> EVENTS{"throw_begin", "throw_release", "throw_cancel", "recover"};
constexpr Vec2 LOWEST_AIM{-0.8f, 0.1f}, HIGHEST_AIM{0.8f, 1.6f};  // m
constexpr double LOWEST_LOOK = -1, HIGHEST_LOOK = 1.1;            // rad
constexpr size_t MOST_EVENTS = 24;

Json pair(const DVec2& from) { return {from.x, from.y}; }

// Within what a float holds: what it means is limited by whoever reads it.
std::optional<DVec2> pair(const Json& x, const Json& y) {
    if (!json::is_number(x) || !json::is_number(y)) return {};
    return glm::clamp(DVec2(json::real(x), json::real(y)), -1e3, 1e3);
}
std::optional<DVec2> pair(const Json& from) {
    return from.is_array() && from.size() == 2 ? pair(from[0], from[1]) : std::nullopt;
}

std::vector<CatcherHands::Event> events(const Json& from) {
    std::vector<CatcherHands::Event> taken;
    if (!from.is_array() || from.size() > MOST_EVENTS) return taken;
    for (const Json& one : from) {
        const auto what = std::ranges::find(EVENTS, json::text(json::at(one, "op")));
        const Json& id = json::at(one, "id");
        if (json::is_whole(id) && what != EVENTS.end())
            taken.push_back({json::whole(id), MatchPartner::Event(what - EVENTS.begin())});
    }
    return taken;
}

std::optional<CatcherCall> call(const Json& from) {
    const auto target = pair(json::at(from, "x"), json::at(from, "y"));
    for (const char* key : {"serial", "kind", "plate"})
        if (!json::is_whole(json::at(from, key))) return {};
    if (!target) return {};
    const int64_t kind = clamp(json::whole(json::at(from, "kind")), int64_t(-1), int64_t(INT8_MAX));
    return CatcherCall{.serial = json::whole(json::at(from, "serial")),
                       .confirmed = json::is_true(json::at(from, "confirmed")),
                       .sign = {.kind = int(kind), .target = *target},
                       .plate = json::whole(json::at(from, "plate"))};
}

}  // namespace

// --- both

void write(Json& record, const DeviceRecord& from, bool host) {
    record["gameplay_revision"] = from.gameplay_revision;
    record["stadium_id"] = from.stadium_id;
    record["ready"] = from.ready;
    record["loaded"] = from.loaded;
    record["paused"] = from.paused;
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
    record["finished"] = Json::object();
    if (!from.finished) return;
    const FinishRecord& end = *from.finished;
    record["finished"] = {{"score", end.score},   {"pitches", end.pitches}, {"catches", end.catches},
                          {"blocks", end.blocks}, {"outs", end.outs},       {"winner", end.winner}};
}

HostRecord host_record(const Json& record) {
    HostRecord read{.frame = json::text(json::at(record, "frame")), .ack = json::whole(json::at(record, "ack")),
                    .finished = {}};
    const Json& end = json::at(record, "finished");
    const auto count = [&](const char* key) { return json::whole(json::at(end, key)); };
    if (!json::text(json::at(end, "score")).empty()) {
        read.finished = FinishRecord{.score = json::text(json::at(end, "score")), .pitches = count("pitches"),
                                     .catches = count("catches"), .blocks = count("blocks"), .outs = count("outs"),
                                     .winner = count("winner")};
    }
    return read;
}

// --- the catcher's

void write(Json& record, const CatcherRecord& from) {
    const auto& [hands, call] = from;
    if (hands.move) record["move"] = pair(DVec2(*hands.move));
    if (hands.look) record["look"] = pair(DVec2(*hands.look));
    if (hands.aim) record["aim"] = pair(DVec2(*hands.aim));
    record["block"] = hands.block;
    record["events"] = Json::array();
    for (const auto& [id, what] : hands.events)
        record["events"].push_back({{"id", id}, {"op", EVENTS[size_t(what)]}});
    if (!call) return;
    record["call"] = {{"serial", call->serial},   {"confirmed", call->confirmed}, {"kind", call->sign.kind},
                      {"x", call->sign.target.x}, {"y", call->sign.target.y},     {"plate", call->plate}};
}

CatcherRecord catcher_record(const Json& record) {
    CatcherRecord read;
    if (const auto move = pair(json::at(record, "move"))) read.hands.move = limit_length(Vec2(*move), 1);
    if (const auto look = pair(json::at(record, "look")))
        read.hands.look = {float(wrap_angle(look->x)), float(clamp(look->y, LOWEST_LOOK, HIGHEST_LOOK))};
    if (const auto aim = pair(json::at(record, "aim")))
        read.hands.aim = glm::clamp(Vec2(*aim), LOWEST_AIM, HIGHEST_AIM);
    read.hands.block = json::is_true(json::at(record, "block"));
    read.hands.events = events(json::at(record, "events"));
    read.call = call(json::at(record, "call"));
    return read;
}
