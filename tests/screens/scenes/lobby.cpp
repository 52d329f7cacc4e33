#include "screens/screens.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/lobby/lobby_pages.h"
#include "scripts/platform/performance_profile.h"
#include "scripts/referee/match_checkpoint.h"

SCREEN(lobby) {
    DemoProfile profile;
    profile.load_profile();
    auto& quality = stage.view.add(std::make_unique<PerformanceProfile>(stage.preferences));
    DemoMenu& lobby = stage.view.make<engine::CanvasLayer>("DemoMenu", 12).add(std::make_unique<DemoMenu>(
        LobbyLinks{.profile = profile, .preferences = stage.preferences, .quality = quality}));
    for (const LobbyPage& page : LOBBY_PAGES) {
        stage.state(std::string(page.id), [&] {
            lobby.show_home();
            lobby.open_page(page.id);
            stage.step();
        });
    }
    stage.state("match_saved", [&] {
        MatchCheckpoint saved;
        saved.role = "SS";
        saved.character = "normal";
        saved.match_id = "one";
        saved.save();
        lobby.show_home();
    });
    stage.state("won", [&] {
        MatchSummary match{.outcome = "win", .position_id = "SS", .our_score = 12, .opponent_score = 10,
                           .score_text = "12 : 10", .reward = 180, .diamond_reward = 3, .hits = 3, .runs = 2, .catches = 6,
                           .putouts = 4, .highlights = {"2루타", "호수비", "홈런"}};
        match.career_result = CareerResult{.rating = 7.4, .gained = 12, .points = 40};
        lobby.show_results(match);
        lobby.show_toast("설정 저장 실패");
    });
}
