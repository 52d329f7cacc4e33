#include "scripts/coop/coop_panel.h"

#include "screens/screens.h"
#include "scripts/ball/stadium_definitions.h"
#include "scripts/coop/play_records.h"

SCREEN(coop_panel) {
    CoopPanel& panel = stage.view.make<engine::CanvasLayer>("Layer", 18).add(std::make_unique<CoopPanel>());
    stage.state("first");
    stage.state("waits", [&] {
        panel.code->set_text("ABCD-EFGH-JKLM");
        panel.action->set_text("협동 경기 시작");
        panel.status->set_text("친구에게 코드를 알려주세요  포수 입장 대기");
    });
    stage.state("other_park", [&] {
        panel.status->set_text("구장이 달라요. 두 사람 모두 메인에서 같은 구장을 선택한 뒤 다시 입장해 주세요.\n"
                               "내 구장: " + stadium_definitions::get_park("classic").name +
                               " · 친구 구장: " + stadium_definitions::get_park("urban_night").name);
    });
    const FinishRecord end{.score = "12 : 10", .pitches = 143, .catches = 87, .blocks = 12};
    stage.state("result", [&] { panel.show_result(end); });
}
