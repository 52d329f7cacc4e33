/*
 * Hands the replay HUD three faces made by hand, with no match or recording behind them.
 */
#include "screens/screens.h"
#include "scripts/match/replay_hud.h"

SCREEN(replay) {
    ReplayHud& hud = stage.view.make<engine::CanvasLayer>("Layer", 7).add(std::make_unique<ReplayHud>());
    const ReplayFace face{.caption = "아웃? 세이프?", .hint = "1루", .view = "시점 판정", .rate = 0.35, .progress = 0.4};
    stage.state("stands", [&] { hud.show(face); });
    stage.state("runs", [&] {
        // A copy, so only the running flag and the view's label differ from "stands".
        ReplayFace runs = face;
        runs.running = true;
        runs.view = "시점 전체";
        hud.show(runs);
    });
    stage.state("highlight", [&] {
        // A new face: progress isn't carried over from the others.
        hud.show({.caption = "명장면", .hint = "몸을 날립니다… 잡았어요! 호수비!", .view = "시점 판정", .rate = 0.35, .highlight = true});
    });
}
