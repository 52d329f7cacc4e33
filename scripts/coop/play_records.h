// What the two devices of a match tell each other, several times a second: both of themselves; the one that plays it a
// picture of the field; the friend who catches his hands, what they did since, and his sign. The session sends and
// reads it; the friend's catcher plays by his hands, the sign goes to the match's.
//
// What comes from afar is checked here, once: a field that is no use is absent.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/io/json_fwd.h"
#include "scripts/match/match_partner.h"
#include "scripts/referee/pitch_signs.h"

// Follows from the form of all messages by itself: devices that would not understand each other have two.
int64_t gameplay_revision();

// In the room and in the match.
struct DeviceRecord {
    int64_t gameplay_revision = -1;
    std::string stadium_id;
    bool ready = false;                  // the catcher is
    bool loaded = false, paused = false; // the match runs there; its player has stopped it
    std::string match;                   // which one: `start` of the pitcher's device, `epoch` of the catcher's
};

struct FinishRecord {
    std::string score;                   // "3 : 1", the two friends' team first
    int64_t pitches = 0, catches = 0, blocks = 0, outs = 0;
    int64_t winner = -1;                 // team, -1 none
};

struct HostRecord {
    std::string frame;                   // MatchSnapshot, encoded
    int64_t ack = 0;                     // the last of the catcher's events that counts
    std::optional<FinishRecord> finished;
};

struct CatcherHands {
    static constexpr size_t MOST_EVENTS = 24;
    // Absent: as before.
    std::optional<engine::Vec2> move;    // stick: x right, y back; length up to 1
    std::optional<engine::Vec2> place;   // m: x and z to which it has led him, world
    std::optional<engine::Vec2> look;    // rad: yaw -pi..pi and pitch -1..1.1 of his eyes, world
    std::optional<engine::Vec2> aim;     // m: where he holds the mitt, x -0.8..0.8 and y 0.1..1.6
    bool block = false;                  // held

    struct Event {
        int64_t id = 0;                  // 1, 2, 3…; each counts once, though it is repeated until it is acknowledged
        MatchPartner::Event what{};
    };
    std::vector<Event> events;           // oldest first
};

// Only while he can give one. Not confirmed: he thinks about it, perhaps anew.
struct CatcherCall {
    int64_t serial = 0;                  // calls so far
    bool confirmed = false;
    PitchSign sign;                      // neither known to the pitcher nor within reach, perhaps
    int64_t plate = -1;                  // the rules' play_serial for which he gave it
};

struct CatcherRecord {
    CatcherHands hands;
    std::optional<CatcherCall> call;
};

// Each adds its keys. `host`: the pitcher's device sends it.
void write(engine::Json& record, const DeviceRecord& from, bool host);
void write(engine::Json& record, const HostRecord& from);
void write(engine::Json& record, const CatcherRecord& from);
DeviceRecord device_record(const engine::Json& record);
HostRecord host_record(const engine::Json& record);
CatcherRecord catcher_record(const engine::Json& record);
