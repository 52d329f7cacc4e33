// The club lobby: players are greeted, found and join clubs, meet another club in a room, write and speak there. Owns
// the rooms; clubs and players last in lobby_clubs.h, the rules of a room stand in club_room.h.
//
// A command is one JSON object a line. It is answered by "ok" or "error" with its request_id, and only then everyone
// concerned is told what changed: "club", "room", "chat" and so on.
#pragma once

#include <filesystem>
#include <memory>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "engine/io/json.h"
#include "server/allowance.h"
#include "server/club_room.h"
#include "server/lines.h"
#include "server/lobby_clubs.h"

namespace server {

class ClubLobby final : public LineService {
public:
    explicit ClubLobby(const std::filesystem::path& folder, WallClock clock = unix_time);

    void connected(LineClient& client) override;
    void line(LineClient& client, std::string_view text) override;
    void closed(LineClient& client) override;
    void tick() override;

private:
    using Json = engine::Json;

    // Whoever has a line open. Nobody's until he has said hello.
    struct Visitor {
        LineClient* client = nullptr;
        double since = 0.0;  // when the line became nobody's
        int64_t player = 0;
        std::string nickname, token;
        Refusal stranger = "hello_first";  // what commands of nobody's line are told
        Allowance commands{30, 10}, codes{10, 0.3}, chat{5, 1}, voice{100, 60};
    };
    struct Command {
        std::string op;
        const Json& fields;
        Json result = Json::object();  // goes with the "ok"
    };
    struct Handler {
        Refusal (ClubLobby::*run)(Visitor&, Command&);
        enum { anywhere, in_room, in_clubs } where;  // what is done in clubs waits for the disk
    };
    static const std::unordered_map<std::string_view, Handler> HANDLERS;

    Refusal _run(Visitor& visitor, Command& command);
    Refusal _hello(Visitor& visitor, const Json& hello);
    Refusal _ping(Visitor& visitor, Command& command);
    bool _may_change_clubs(const Visitor& visitor);

    Refusal _found_club(Visitor& visitor, Command& command);
    Refusal _join_club(Visitor& visitor, Command& command);
    Refusal _invite(Visitor& visitor, Command& command);
    Refusal _leave_club(Visitor& visitor, Command& command);
    Refusal _hand_club_over(Visitor& visitor, Command& command);

    Refusal _open_room(Visitor& visitor, Command& command);
    Refusal _join_room(Visitor& visitor, Command& command);
    Refusal _leave_room(Visitor& visitor, Command& command);
    Refusal _arrange_room(Visitor& visitor, Command& command);  // positions, roster, pitch calls, pitchers

    Refusal _chat(Visitor& visitor, Command& command);
    Refusal _begin_speaking(Visitor& visitor, Command& command);
    Refusal _speak(Visitor& visitor, Command& command);
    Refusal _end_speaking(Visitor& visitor, Command& command);

    ClubRoom& _room(const Visitor& visitor) const { return *_seats.at(visitor.player); }
    ClubRoom* _room_of_club(int64_t club);
    void _give_seat_up(int64_t player);
    void _hush(const ClubRoom& room, ClubRoom::Player& speaker);  // nothing where he does not speak

    // News leave in this order once the command is answered.
    void _tell(int64_t player, std::string line);
    void _tell_team(const ClubRoom& room, int team, const Json& packet, int64_t but = 0);
    void _show_club(const LobbyClubs::Club& club);
    void _show_room(ClubRoom& room, int64_t newcomer = 0);  // who sees it for the first time need not wait
    void _show_changes(ClubRoom& room);
    void _show_talk(const ClubRoom& room, const ClubRoom::Player& player);
    void _send_news();
    Json _record(const LobbyClubs::Club& club) const;

    WallClock _clock;
    LobbyClubs _clubs;
    std::unordered_map<std::string, Allowance> _changes;  // by household
    double _changes_since = 0.0;
    std::unordered_map<uint64_t, Visitor> _visitors;   // by the line's id
    std::unordered_map<int64_t, Visitor*> _online;     // by player
    std::unordered_map<std::string, ClubRoom> _rooms;  // by code
    std::unordered_map<int64_t, ClubRoom*> _seats;     // by player, also while his line is down
    std::vector<std::pair<int64_t, std::string>> _news;
};

}  // namespace server
