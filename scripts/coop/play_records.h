// What the friend who catches tells the device that plays the match, several times a second: his hands, what they did
// since, and his sign. The session sends and reads it; his catcher there plays by it, the sign goes to the match's.
// What comes from afar is checked here, once: a field that is no use is absent.
#pragma once

#include <optional>
#include <vector>

#include "engine/io/json_fwd.h"
#include "scripts/match/match_partner.h"
#include "scripts/referee/pitch_signs.h"

struct CatcherHands {
    // Absent: as before.
    std::optional<engine::Vec2> move;    // stick: x right, y back; length up to 1
    std::optional<engine::Vec2> look;    // rad: yaw -pi..pi and pitch -1..1.1 of his eyes, world
    std::optional<engine::Vec2> aim;     // m: where he holds the mitt, x -0.8..0.8 and y 0.1..1.6
    bool block = false;                  // held

    struct Event {
        int64_t id = 0;                  // 1, 2, 3…; each counts once, though it is repeated until it is acknowledged
        MatchPartner::Event what{};
    };
    std::vector<Event> events;           // oldest first
};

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

void write(engine::Json& record, const CatcherRecord& from);
CatcherRecord catcher_record(const engine::Json& record);
