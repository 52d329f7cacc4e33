// Where the lobby opens.
#include "engine/core/text.h"
#include "scripts/ball/stadium_definitions.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/lobby/lobby_pages.h"
#include "scripts/lobby/page_sheet.h"
#include "scripts/lobby/previews.h"
#include "scripts/referee/match_checkpoint.h"
#include "scripts/referee/match_scene.h"

using namespace engine;

namespace lobby_pages {

static std::string standing(const MatchState& match) {
    constexpr int us = MatchScene::TEAM;
    return format("%d회%s  %d : %d", match.inning, match.half == 0 ? "초" : "말", match.score[us], match.score[1 - us]);
}

void home(PageSheet& page) {
    const DemoProfile& profile = page.lobby.links.profile;
    const float x = 0.57f * page.w, width = page.w - x - 64, y = std::max(234.0f, 0.31f * page.h);
    page.label("MIRENTHAL", {64, 140, 400, 40}, 24, ui_kit::rgb(0xc6c8c7));
    page.show(page.lobby.previews->player(profile.gameplay_character_id()), {64, 190, 0.49f * page.w, page.h - 360});
    page.label("달보린", {x, y, width, 80}, 55);
    page.line({x, y + 100, 48, 4}, game_ui::RED);
    page.label(profile.team_name, {x, y + 128, width, 44}, 29);
    page.muted(stadium_definitions::current().name, {x, y + 184, width, 36}, 21);

    const float start = std::min(y + 370, page.h - 244);
    if (const auto saved = MatchCheckpoint::read()) {
        const Rect place(x, start - 104, width, 84);
        page.button("", place, [&menu = page.lobby] { menu.leave(destination::SavedMatch{}); }, "primary")
            .accessible_name = "경기 이어하기";
        page.label("경기 이어하기", {x + 32, place.position.y, width * 0.55f, 84}, 27);
        page.label(standing(saved->rules), {x + width * 0.55f, place.position.y, width * 0.45f - 32, 84}, 24,
                   game_ui::TEXT, Align::end);
    }
    page.link("게임 시작   ›", {x, start, width, 94}, "positions", "hero").set_font_size(34);
    page.link("훈련장", {page.w - 274, 134, 220, 62}, "practice", "tab");
    page.link("시즌", {page.w - 506, 134, 220, 62}, "season", "tab");
    page.link("커리어", {page.w - 506, 208, 220, 62}, "career", "tab");
    page.link("출석 보상", {64, page.h - 162, 218, 62}, "attendance", "tab");
    page.link("미션", {298, page.h - 162, 164, 62}, "quests", "tab");
}

}  // namespace lobby_pages
