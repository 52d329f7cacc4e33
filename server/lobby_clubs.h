// The players of the club lobby with their clubs and invites: what outlasts a restart. Every change is on the disk when
// its function returns.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

#include "server/database.h"
#include "server/player_input.h"
#include "server/wall_clock.h"

namespace server {

class LobbyClubs {
public:
    static constexpr int64_t MOST_PLAYERS = 5'000'000;  // the disk's share; further newcomers are told "busy"
    static constexpr size_t MOST_MEMBERS = 50;          // so that a club fits into one line
    static constexpr int INVITES_KEPT = 20;             // the newest of a club
    static constexpr double INVITE_HOLDS = 24 * 3600;

    struct Member {
        int64_t id = 0;
        std::string nickname;
    };
    struct Club {
        int64_t id = 0;  // 0: none
        std::string name;
        int64_t owner = 0;
        std::vector<Member> members;
    };

    LobbyClubs(const std::filesystem::path& folder, WallClock clock);

    // Knows a player by his token, or takes in a new one for an empty token. Gives him a fresh token; the one he came
    // with holds until the fresh one is used, for the answer may not reach him.
    Refusal admit(const std::string& token, const std::string& nickname, int64_t& player, std::string& fresh_token);

    Club club_of(int64_t player);
    Refusal found(int64_t player, const std::string& name);
    Refusal invite(int64_t player, std::string& code);
    Refusal join(int64_t player, const std::string& code);
    Refusal leave(int64_t player);
    Refusal hand_over(int64_t player, int64_t to);

private:
    WallClock _clock;
    Database _data;
};

}  // namespace server
