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

Json pair(const DVec2& from) { return {from.x, from.y}; }

std::optional<DVec2> pair(const Json& from) {
    if (!from.is_array() || from.size() != 2 || !json::is_number(from[0]) || !json::is_number(from[1])) return {};
    return DVec2(json::real(from[0]), json::real(from[1]));
}

std::vector<CatcherHands::Event> events(const Json& from) {
    std::vector<CatcherHands::Event> taken;
    if (!from.is_array()) return taken;
    for (const Json& one : from) {
        const auto* const what = std::ranges::find(EVENTS, json::text(json::at(one, "op")));
        const Json& id = json::at(one, "id");
        if (json::is_whole(id) && what != EVENTS.end())
            taken.push_back({json::whole(id), MatchPartner::Event(what - EVENTS.begin())});
    }
    return taken;
}

std::optional<CatcherCall> call(const Json& from) {
    const auto target = pair(Json{json::at(from, "x"), json::at(from, "y")});
    for (const char* key : {"serial", "kind", "plate"})
        if (!json::is_whole(json::at(from, key))) return {};
    if (!target) return {};
    const int64_t kind = clamp(json::whole(json::at(from, "kind")), int64_t(-1), int64_t(99));
    return CatcherCall{.serial = json::whole(json::at(from, "serial")),
                       .confirmed = json::is_true(json::at(from, "confirmed")),
                       .sign = {.kind = int(kind), .target = *target},
                       .plate = json::whole(json::at(from, "plate"))};
}

}  // namespace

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
    record["call"] = {{"serial", call->serial},     {"confirmed", call->confirmed},  {"kind", call->sign.kind},
                      {"x", call->sign.target.x},   {"y", call->sign.target.y},      {"plate", call->plate}};
}

CatcherRecord catcher_record(const Json& record) {
    CatcherRecord read;
    if (const auto move = pair(json::at(record, "move")))
        read.hands.move = limit_length(Vec2(glm::clamp(*move, -1e3, 1e3)), 1);
    if (const auto look = pair(json::at(record, "look")))
        read.hands.look = {float(wrap_angle(look->x)), float(clamp(look->y, LOWEST_LOOK, HIGHEST_LOOK))};
    if (const auto aim = pair(json::at(record, "aim")))
        read.hands.aim = glm::clamp(Vec2(glm::clamp(*aim, -1e3, 1e3)), LOWEST_AIM, HIGHEST_AIM);
    read.hands.block = json::is_true(json::at(record, "block"));
    read.hands.events = events(json::at(record, "events"));
    read.call = call(json::at(record, "call"));
    return read;
}
