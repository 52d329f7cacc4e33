// A picture of the match as the friend's device gets it: everybody on the field, the ball, the referee, what was
// called. Taken where the match is played; read back only whole and possible, whoever sent it.
//
// World frame, metres, seconds.
#pragma once

#include <array>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/math.h"
#include "scripts/match/catcher_role.h"
#include "scripts/practice/batting.h"
#include "scripts/referee/match_scene.h"

class DemoMatch;

struct MatchSnapshot {
    static constexpr size_t LONGEST_TEXT = 90000;        // characters of an encoded one

    int64_t gameplay_revision = -1;
    std::string stadium_id;

    int64_t tick = 0;                                    // steps of the match so far
    double age = 0, phase_age = 0;                       // of the match clock, of the phase
    MatchPhase phase{};
    RulesSnapshot rules;

    struct Body {
        engine::Transform node, model;                   // world; of the model in it
        std::vector<engine::Quat> turns;                 // by bone
        struct Shift {
            size_t bone;
            engine::Vec3 position;
        };
        std::vector<Shift> shifts;                       // of the bones that are not where they rest
        bool visible = false;
    };
    std::array<Body, 9> actors;                          // who fields, by slot
    std::map<int, Body> runners;                         // by the rules' id
    Body batter;

    struct Ball {
        engine::DVec3 position{0.0}, velocity{0.0};
        bool visible = false, live = false;              // live: flies or rolls
    } ball;
    int possession = -1;                                 // slot
    bool throwing = false, ground_touched = false;

    std::string message;
    double message_time = 0;
    Call call;                                           // the last one
    int64_t pitch_count = 0;                             // of the man who pitches

    CatcherRole::Deeds catcher;                          // the friend's, while his team fields

    Batting::Phase plate{};                              // of the pitch
    double clock = 0, swing_age = 0;
    bool swung = false;
    int pitch_kind = 0;
    std::vector<int> kinds;                              // that the pitcher throws
    bool confirmed = false;                              // he has the sign
};

MatchSnapshot capture(const DemoMatch& match);           // all but the catcher's deeds, and whose it is
std::string encode(const MatchSnapshot& snapshot);       // text for JSON
std::optional<MatchSnapshot> decode_snapshot(const std::string& text);
