// The player's own league: six clubs, ten rounds, his match played, the others thrown. Also his season level and the
// records of the set-piece challenges. Owned by the stadium root; the lobby reads it.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>

#include "scripts/profile/progress_store.h"
#include "scripts/referee/match_summary.h"

class SeasonProgress final : public ProgressStore {
public:
    static constexpr std::array<std::string_view, 6> CLUBS = {"우리 팀",       "서울 팔콘스", "부산 웨이브",
                                                              "광주 블레이즈", "대전 스타즈", "춘천 베어스"};  // 0 is the player's
    static constexpr std::array<std::string_view, 9> ROLES = {"P", "C", "1B", "2B", "3B", "SS", "LF", "CF", "RF"};
    static constexpr int ROUNDS = 10;

    struct Standing {
        int id = 0;  // club
        std::string team;
        int64_t w = 0, d = 0, l = 0, runs = 0, against = 0, points = 0;
    };

    SeasonProgress();

    bool has_season() const;
    bool complete() const;
    int64_t level() const;
    std::string team_name(int club) const;
    std::string opponent() const;  // in the current round; "시즌 종료" where there is none
    std::array<Standing, 6> standings() const;

    bool start(std::string_view team, std::string_view role = "SS", int number = 17);
    bool bind_match(const std::string& match_id, std::string_view role);
    bool owns_match(std::string_view match_id) const;
    // Nothing for a match that is not this round's.
    std::optional<SeasonResult> finish_match(const MatchSummary& summary);
    bool record_challenge(const MatchSummary& summary);

    const engine::Json* current_fixture() const;  // the player's, nullptr where there is none

private:
    bool _valid(const engine::Json& state) const override;
};
