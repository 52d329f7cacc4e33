// What is played with others, as it stands while there is no game server: friends and ranked play.
#include "engine/core/text.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/lobby/lobby_pages.h"
#include "scripts/lobby/page_sheet.h"
#include "scripts/network/game_server.h"

using namespace engine;

namespace lobby_pages {

static constexpr Color FAINT(0.6f, 0.7f, 0.8f, 0.38f);

// Has no action to run, so it is always made disabled.
static void not_yet(PageSheet& page, std::string text, const Rect& place) {
    page.button(std::move(text), place, {}, "primary").set_disabled(true);
}

// --- friends

void friends(PageSheet& page) {
    // One function draws all three tabs, and the page's id picks the headline; an id that is
    // neither of the first two gets the text for requests.
    const std::string_view id = page.lobby.state.page;
    // The page is split at 34 percent. At 1920 wide the line stands at 653, and the right side
    // runs from 783 to 70 short of the edge.
    const float left = 0.34f * page.w, x = left + 130, width = page.w - x - 70;
    page.tabs({{"친구 목록", "friends"}, {"친구 찾기", "friend_search"}, {"받은 요청", "friend_requests"}});
    page.muted("FRIENDS", {64, 270, left - 96, 32}, 20);
    page.label(id == "friends" ? "친구 목록 준비 중" : id == "friend_search" ? "검색 준비 중" : "요청함 준비 중",
               {64, 306, left - 96, 50}, 31);
    page.muted("온라인 친구 서비스가 열리면 이곳에서 함께할 선수를 찾을 수 있습니다.", {64, 372, left - 96, 140}, 22)
        .set_fit(Label::Fit::wrap);
    page.line({left, 240, 1, page.h - 360});
    page.glyph("friends", {x, 250, 120, 120}, ui_kit::rgb(0x8195a3));
    page.label("배터리 플레이", {x, 396, width, 64}, 45);
    page.muted(game_server::configured() ? "지금은 대기실 코드로 친구와 참가할 수 있습니다." : "경기 서버 준비 중",
               {x, 466, width, 40}, 23);
    // The handler refers to the menu itself and not to the sheet, which may be gone by the time of
    // the press.
    page.button("친구와 배터리 플레이", {x, page.h - 220, width, 76},
                [&menu = page.lobby] { menu.leave(destination::BatteryCoop{}); }, "primary");
}

// --- ranked play

void ranked(PageSheet& page) {
    // Draws both "rank" and "rank_table". They differ in the heading and in the second button,
    // which swaps to the other one.
    const bool table = page.lobby.state.page == "rank_table";
    const float x = 0.36f * page.w, width = page.w - x - 64;
    page.glyph("trophy", {0.18f * page.w - 150, 250, 300, 300}, FAINT);
    page.muted(table ? "랭킹 순위" : "개인 랭킹전", {x, 250, width, 48}, 32);
    page.label("시즌 오픈 준비 중", {x, 306, width, 84}, 58);
    page.muted("시즌이 열리면 매칭과 순위가 표시됩니다.", {x, 404, width, 40}, 23);
    not_yet(page, "매칭 준비 중", {x, 500, 420, 76});
    page.link("계정 확인", {x, page.h - 220, 280, 70}, "account");
    const Rect other(x + 300, page.h - 220, 280, 70);
    if (table) page.button("랭킹전으로", other, [&menu = page.lobby] { menu.swap_page("rank"); });
    else page.button("순위표", other, [&menu = page.lobby] { menu.swap_page("rank_table"); });
}

}  // namespace lobby_pages
