// Finds the word for what has just happened in a match, and what of it is worth a second look. The caster says it.
#pragma once

#include "engine/core/math.h"
#include "scripts/match/caster.h"
#include "scripts/referee/field_facts.h"

class DemoMatch;

class Commentary {
public:
    explicit Commentary(DemoMatch& match) : _match(match) {}

    void plate();                                         // a new one
    void play_ball();
    void swing_missed(double late);                       // by the user; s, below 0 early
    void contact(const engine::DVec3& from, const engine::DVec3& velocity);  // off the bat, m/s
    void strikeout();
    void batter_walks(bool hit);                          // to first; hit: by the pitch
    void home_run();
    void out(const RuledFact& ruled);                     // in the field
    struct Ended {
        bool half_over = false;
        int batting_team = 0, runs = 0;
    };
    void play_ended(const Ended& ended);
    void match_ended();

private:
    bool _say(std::string_view key, int level = 1, double seconds = Caster::LASTS, Caster::Words words = {},
              std::optional<size_t> line = {});
    void _introduce_half();
    bool _chance_to_win() const;
    void _fly_caught(const RuledFact& ruled);
    void _user_caught();
    DemoMatch& _match;
    bool _chance = false;                                 // the user came to bat with a run to be had
    bool _gone = false;                                   // the last ball off a bat, and he has said so
};
