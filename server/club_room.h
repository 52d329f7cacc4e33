// The room where two clubs meet before a match: who plays where, who calls the pitches, changes of pitcher, and what
// each team has said. It lives in memory; the club lobby owns it and tells the players what changed.
#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <string>
#include <string_view>
#include <vector>

#include "engine/io/json_fwd.h"
#include "server/allowance.h"
#include "server/player_input.h"

namespace server {

class ClubRoom {
public:
    static constexpr size_t TEAM_SIZE = 9;
    static constexpr double SEAT_WAITS = 60.0;    // seconds for a player whose line dropped
    static constexpr double CHANGE_WAITS = 60.0;  // seconds for the other's answer to a change of pitcher
    static constexpr size_t TALK_KEPT = 50;       // lines of a team's chat

    struct Player {
        int64_t id = 0;
        std::string nickname;
        int team = 0;
        std::string position;  // "" until he chose one
        bool ready = false;
        std::string pitch_calls;  // by whom he wants them: "pitcher", "catcher", "" until he chose
        bool speaking = false;
        double away_since = -1.0;  // below 0 while his line is open
    };
    struct Club {
        int64_t id = 0;
        std::string name;
        int64_t owner = 0;
    };

    explicit ClubRoom(std::string code) : _code(std::move(code)) {}

    const std::string& code() const { return _code; }
    const std::vector<Player>& players() const { return _players; }
    Player* find(int64_t player);
    bool has_club(int64_t club) const;
    int64_t pitcher(int team) const;  // 0 while the computer pitches

    // A club's first must be its owner; whoever made the room is its captain, after him the one who is there longest.
    Refusal enter(int64_t player, std::string nickname, const Club& club);
    // The confirmed roster falls with him, and so does his club's place when he was its last.
    void leave(int64_t player);
    Refusal choose_position(int64_t player, std::string_view position);
    Refusal set_ready(int64_t player, bool ready);
    Refusal lock_roster(int64_t player);
    Refusal choose_pitch_calls(int64_t player, std::string_view mode);
    // The two trade places once both have agreed; asking is agreeing.
    Refusal ask_for_pitcher(int64_t player, int64_t incoming, double now);
    Refusal answer_change(int64_t player, std::string_view change, bool accept, double now);

    bool expire_changes(double now);  // true when one had waited too long

    // Who presses without end costs nobody else anything: all are told so often a second, of what is newest then.
    Allowance news{1, 5};
    bool changed = false;  // since they were told

    engine::Json seen_by(int team) const;  // the room, as its players see it
    void keep_talk(int team, engine::Json message);
    engine::Json talk(int team) const;  // the newest lines, as many as fit into one message

private:
    struct PitcherChange {
        int64_t id = 0, incoming = 0, outgoing = 0, asked_by = 0;
        double until = 0.0;
        bool open = false;
    };
    struct Team {
        Club club;  // id 0: nobody is here yet
        std::string computers_calls = "pitcher";  // while the computer plays both pitcher and catcher
        PitcherChange change;
        std::deque<engine::Json> talk;
    };
    struct PitchCalls {
        bool agreed = false, anyone_may_choose = false;
        std::string mode;
    };

    static constexpr int NO_TEAM = -1;
    int _team_of(int64_t club) const;  // of club 0: a free one
    const Player* _at(int team, std::string_view position) const;
    size_t _count(int team) const;
    PitchCalls _pitch_calls(int team) const;
    void _move(Player& player, std::string position);

    std::string _code;
    std::vector<Player> _players;  // in the order in which they came
    std::array<Team, 2> _teams;
    bool _locked = false;
    int64_t _changes = 0;
};

}  // namespace server
