// The page after a match as matches write it: whole ones, then each set piece, played and only watched.
#include "screens/lobby_stage.h"
#include "scripts/match/match_situation.h"
#include "scripts/profile/match_ledger.h"
#include "support/bare_match.h"

static std::vector<std::pair<std::string, MatchSummary>> play_all(screens::Stage& stage) {
    BareMatch bare(&stage.view);
    std::vector<std::pair<std::string, MatchSummary>> played;
    for (const char* position : {"SS", "P"}) played.emplace_back(position, bare.play({.role = position}).summary);
    for (const MatchSituation::Setup& setup : MatchSituation::all()) {
        for (const bool idle : {false, true}) {
            const auto match = match_run::practise(bare.match(), setup.id, 1, idle, 1.0 / 60);
            if (match) played.emplace_back(std::string(setup.id) + (idle ? "_idle" : ""), *match);
        }
    }
    return played;
}

SCREEN(results) {
    const auto played = play_all(stage);
    const TemporaryFolder files;  // the matches have taken theirs with them
    LobbyStage scene(stage);
    auto& [profile, season, career, lobby] = scene;
    const auto show = [&](const std::string& state, const MatchSummary& match) {
        stage.state(state, [&] { lobby.show_results(match); });
    };
    season.start(profile.team_name);
    for (auto [name, match] : played) {
        if (match.practice.empty()) {
            season.bind_match(match.match_id, match.position_id);
            MatchLedger{profile, season, career}.enter(match);
        }
        show(name, match);
    }
    MatchSummary unsaved = played.front().second;
    unsaved.unsaved = true;
    show("unsaved", unsaved);
    stage.state("asked", [&] {  // what the game has to tell when it starts lies over a match that was over before
        lobby.put_question("저장 폴더에 쓸 수 없어 이번 게임은 저장되지 않습니다", "종료", "계속", [] {});
    });
}
