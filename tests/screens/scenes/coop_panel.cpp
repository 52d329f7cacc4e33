/*
 * Shows two sides of playing with a friend, with no connection made. The first scene writes codes
 * and messages straight into the co-op panel and ends on a finished match's result. The second
 * gives the match HUD a view that is paused and can't go on, once for each reason to wait.
 */
#include "scripts/coop/coop_panel.h"

#include "screens/screens.h"
#include "scripts/ball/stadium_definitions.h"
#include "scripts/coop/play_records.h"
#include "scripts/hud/match_hud.h"

SCREEN(coop_panel) {
    CoopPanel& panel = stage.view.make<engine::CanvasLayer>("Layer", 18).add(std::make_unique<CoopPanel>());
    stage.state("first");
    stage.state("waits", [&] {
        panel.code->set_text("ABCD-EFGH-JKLM");
        panel.action->set_text("협동 경기 시작");
        panel.status->set_text("친구에게 코드를 알려주세요  포수 입장 대기");
    });
    // The park names are looked up, so the message grows and shrinks with the real ones.
    stage.state("other_park", [&] {
        panel.status->set_text("구장이 달라요. 두 사람 모두 메인에서 같은 구장을 선택한 뒤 다시 입장해 주세요.\n"
                               "내 구장: " + stadium_definitions::get_park("classic").name +
                               " · 친구 구장: " + stadium_definitions::get_park("urban_night").name);
    });
    const FinishRecord end{.score = "12 : 10", .pitches = 143, .catches = 87, .blocks = 12};
    stage.state("result", [&] { panel.show_result(end); });
}

// A match that waits for a friend: why, and what he can do.
SCREEN(coop_waits) {
    auto& screen = stage.view.make<engine::CanvasLayer>("Layer", 7).add(
        std::make_unique<MatchHud>(nullptr, stage.preferences));
    MatchView view{.on = true, .paused = true, .with_friend = true, .can_go_on = false};
    view.earns = false;
    // The HUD was given a null match and gets its view from here. The lambda holds the local view
    // by reference and returns it as it stands, so the loop below only has to change the texts.
    screen.facts = [&view] { return view; };
    constexpr const char* WAITS[][3] = {
        {"closed", "방이 닫혔습니다", "투수가 나갔거나 방이 만료됐습니다\n로비로 나가 새 방에서 만나세요"},
        {"left", "친구가 나갔습니다", "ABCD-EFGH-JKLM 코드로 다시 들어오면 이어집니다\n기다리거나 로비로 나가세요"},
        {"lost", "친구의 연결이 끊어졌습니다", "돌아오면 바로 이어집니다\n투수가 게임을 껐다면 로비로 나가세요"},
        {"paused", "친구가 일시정지 중", "친구가 계속하면 바로 이어집니다\n기다리거나 로비로 나가세요"},
    };
    for (const auto& [name, why, way_out] : WAITS) {
        view.waits_for = why;
        view.way_out = way_out;
        stage.state(name);
    }
}
