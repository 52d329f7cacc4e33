// The club API: players register, found clubs, sign others from the draft market and report their matches, which set a
// player's value and earn his club points. Figures stand in club_economy.h.
#pragma once

#include <filesystem>

#include "server/database.h"
#include "server/http.h"
#include "server/shares.h"
#include "server/wall_clock.h"

namespace server {

class ClubApi final : public Service {
public:
    explicit ClubApi(const std::filesystem::path& folder, WallClock clock = unix_time);
    Reply answer(const Request& request) override;
    void together(const std::function<void()>& answers) override;

private:
    struct Player {
        int64_t id = 0, club = 0, reported_at = 0;
        Json card;  // as everyone may see him
        bool in_draft = false;
    };
    Json _do(const Player& player, const std::string& op, const Request& request);
    Json _deal(const Player& player, const std::string& op, const Request& request);
    Json _register(const Request& request);
    Json _me(const Player& player);
    Json _draft_list();
    Json _found_club(const Player& player, const Json& fields);
    Json _buy(const Player& owner, const Json& fields);
    Json _claim(const Player& player);
    Json _enter_draft(const Player& player, const std::string& household);
    Json _leave_draft(const Player& player);
    Json _report(const Player& player, const Json& fields);

    std::vector<Player> _players(std::string_view which, const std::vector<Bound>& values);
    Json _cards(std::string_view which, const std::vector<Bound>& values);
    void _keep_season(int64_t now);
    void _end_season(int64_t now);

    WallClock _clock;
    Database _data;
    int64_t _season = 1, _season_ends = 0;  // as of the last request
    HourlyShares _newcomers;
};

}  // namespace server
