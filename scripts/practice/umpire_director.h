// Gives every verdict to the official whose call it is, when he is free to make it. Owns the four umpires: places them,
// shows those who belong to the mode, tells them when to watch, and steps them, the far ones less often. Decides
// nothing: pitches and plays are judged by practices and match. The stadium root makes one for the whole run.
//
// World frame of the ballpark: m, home plate at the origin, y up, -z to centre field, first base on the +x side.
#pragma once

#include <array>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "scripts/characters/umpire.h"

class Fungo;
class Player;

class UmpireDirector : public engine::Node3D {
public:
    // How far a pitch and what follows it have come.
    enum class Stage : uint8_t {
        rest,
        windup,
        pitch,   // thrown, and not yet played or caught
        play,    // batted, or thrown to a base: there is something to see at the bases
        result
    };

    // What the officials read anew in each frame.
    struct Practice {
        enum class Kind : uint8_t { batting, catching, pitching } kind = Kind::batting;
        Stage stage = Stage::rest;
        double clock = 0;                  // s since the play began
        bool frozen = false;
        Verdict at_plate = Verdict::none;  // as soon as it is known; made once in a play
        Verdict at_bases = Verdict::none;
        bool steal_throw = false;          // catching: the drill that throws to a base
    };
    struct Match {
        Stage stage = Stage::rest;
        bool frozen = false;
        bool skipping = false;             // runs faster than it is shown
        bool duel = false;                 // at the plate, where nobody may stand in the way
        Call last_call;
    };
    struct Game {
        bool ready = false;                // the session is prepared
        std::optional<Match> match;        // counts before any practice
        std::optional<Practice> practice;  // none: fielding, which the director sees for himself
        bool field_drill = false;          // fielding practice has moved the first baseman
    };

    UmpireDirector();
    void setup(Player& fielder, Fungo& fungo, std::function<Game()> read);  // once, in the tree

    void match_verdict(const Call& call);  // each of a match, as it falls
    engine::Task<void> warmup();  // draws every official and his calls once, behind the loading screen
    void rest();                  // back in the lobby: nobody on the field, no steps until they are switched on again
    void frame_step(double dt) override;

    Umpire *plate = nullptr, *base = nullptr, *second = nullptr, *third = nullptr;  // base: at first
    enum class Mode : uint8_t { none, batting, catching, pitching, fielding, match } mode = Mode::none;

private:
    struct Waiting {
        Umpire* official;
        Call call;
        bool skipped;                      // fell while time flew: nobody hears it
        double age = 0;                    // s
    };
    std::array<Umpire*, 4> _officials() const { return {plate, base, third, second}; }
    void _new_play();
    void _show(Umpire& official, bool on);
    void _place(const Game& game);
    void _practice(const Game& game, double dt);
    void _match(const Game& game, double dt);
    void _call_plate(Verdict verdict);
    void _call_base(Verdict verdict);
    void _on_relayed(const std::string& result);
    void _animate(double dt);

    engine::Handle<Player> _fielder;
    engine::Handle<Fungo> _fungo;
    std::function<Game()> _read;

    // --- practice
    Stage _last_stage = Stage::rest;
    double _last_clock = 0;            // s
    int64_t _play_id = 0;
    bool _plate_called = false, _base_called = false;  // in this play
    Verdict _pending_plate = Verdict::none;
    double _pending_age = 0;           // s

    // --- match
    std::vector<Waiting> _pending_calls;  // wait until their official has shown the one before
    int64_t _match_call_serial = -1;

    std::array<double, 4> _due{};      // s that each official has not been stepped
};
