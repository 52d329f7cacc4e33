// The clubs of the lobby with their members and invites: what outlasts a restart. Every change is on the disk when its
// function returns. Of a player without a club nothing is kept: his token says who he is, under this server's seal.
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
    static constexpr size_t MOST_MEMBERS = 50;          // so that a club fits into one line
    static constexpr int INVITES_KEPT = 20;             // the newest of a club
    static constexpr double INVITE_HOLDS = 24 * 3600;

    struct Player {
        int64_t id = 0;
        std::string nickname, token;
    };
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

    // Knows a player by his token, or takes in a new one for an empty token, and gives him a fresh one. The one that a
    // member came with holds until the fresh one is used, for the answer may not reach him. After a backup was put back
    // each member's own is newer than both, and holds. To renew a member's token waits for the disk; else he keeps it.
    Refusal admit(Player& player, bool renew);

    Club club_of(int64_t player);
    Refusal found(const Player& player, const std::string& name);
    Refusal invite(int64_t player, std::string& code);
    Refusal join(const Player& player, const std::string& code);
    Refusal leave(int64_t player);
    Refusal hand_over(int64_t player, int64_t to);

private:
    struct Token {
        int64_t player = 0;  // 0 for one that is not of this server
        int64_t made = 0;    // microseconds since 1970
    };
    Token _read(const std::string& token) const;
    int64_t _now() const;  // as in a token
    void _enter(const Player& player, int64_t club);

    WallClock _clock;
    Database _data;
    std::string _key;  // of the seals
    int64_t _newest = 0;
};

}  // namespace server
