// What is played with others, as it stands while there is no game server: friends, ranked play, clubs.
#include "engine/core/text.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/lobby/lobby_pages.h"
#include "scripts/lobby/page_sheet.h"

using namespace engine;

namespace lobby_pages {

static constexpr Color FAINT(0.6f, 0.7f, 0.8f, 0.38f);

static void not_yet(PageSheet& page, std::string text, const Rect& place) {
    page.button(std::move(text), place, {}, "primary").set_disabled(true);
}

// --- friends

void friends(PageSheet& page) {
    const std::string_view id = page.lobby.state.page;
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
    page.muted("지금은 대기실 코드로 친구와 참가할 수 있습니다.", {x, 466, width, 40}, 23);
    page.button("친구와 배터리 플레이", {x, page.h - 220, width, 76},
                [&menu = page.lobby] { menu.leave(destination::BatteryCoop{}); }, "primary");
}

// --- ranked play

void ranked(PageSheet& page) {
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

// --- clubs

static void positions_of_nine(PageSheet& page, const Rect& field) {
    struct Spot {
        const char* id;
        float x, y;
    };
    constexpr Spot spots[] = {{"C", 0.5f, 0.86f},   {"P", 0.5f, 0.59f},   {"1B", 0.82f, 0.56f},
                              {"2B", 0.65f, 0.36f}, {"SS", 0.35f, 0.36f}, {"3B", 0.18f, 0.56f},
                              {"LF", 0.16f, 0.12f}, {"CF", 0.5f, 0.06f},  {"RF", 0.84f, 0.12f}};
    const float side = 260;
    page.glyph("field", {field.centre().x - side / 2, field.position.y, side, side}, Color(0.5f, 0.7f, 0.7f, 0.16f));
    for (const Spot& spot : spots) {
        const Vec2 at = field.position + Vec2(spot.x, spot.y) * (field.size - Vec2(100, 30));
        page.label(spot.id, {at, Vec2(100, 36)}, 23, game_ui::TEXT, Align::middle);
    }
}

void club_pages(PageSheet& page) {
    const std::string_view id = page.lobby.state.page;
    const float x = 0.38f * page.w, width = page.w - x - 64, left = x - 36;
    page.tabs({{"구단 홈", "club_home"}, {"구단원", "club_members"}, {"구단 찾기", "club_find"}, {"구단전", "club_battle"}});
    page.glyph("club", {left / 2 - 90, 258, 180, 180}, ui_kit::rgb(0x91a0ac));
    page.label("소속 구단 없음", {48, 460, left - 96, 50}, 32, game_ui::TEXT, Align::middle);
    page.muted(format("%d명", 0), {48, 514, left - 96, 36}, 22, Align::middle);
    page.line({left, 230, 1, page.h - 350});
    if (id == "club_battle") {
        page.label("구단 온라인", {x, 230, width, 56}, 37);
        page.muted("경기 서버 준비 중", {x, 290, width, 40}, 23);
        positions_of_nine(page, {x, 366, width, 270});
        return not_yet(page, "매칭 준비 중", {x, page.h - 192, width, 70});
    }
    if (id == "club_members") {
        page.title("구단원", {x, 230}, width);
        page.muted("연결된 구단원 정보가 없습니다.", {x, 330, width, 40});
    } else if (id == "club_find") {
        page.title("구단 찾기", {x, 230}, width);
        page.muted("구단 등록과 드래프트는 구단 관리에서 이용할 수 있습니다.", {x, 330, width, 90}).set_fit(Label::Fit::wrap);
    } else {
        page.title("우리 구단", {x, 230}, width);
        page.row("구단", "소속 구단 없음", {x, 330}, width);
        page.row("구단원", format("%d명", 0), {x, 420}, width);
        page.row("구단전", "온라인 경기 준비 중", {x, 510}, width);
    }
    page.link("구단 관리 · 등록", {x, page.h - 210, width, 70}, "club", "primary");
}

void club(PageSheet& page) {
    const DemoProfile& profile = page.lobby.links.profile;
    page.panel({48, 140, page.w - 96, 420});
    page.glyph("club", {page.w - 300, 190, 190, 190}, FAINT);
    page.title("구단", {88, 168}, page.w - 500);
    page.label("서버 연결 안 됨 (구단 서버 준비 중)", {88, 252, page.w - 440, 40}, 24, game_ui::RED);
    page.muted("구단 서버에 선수 등록을 하면 드래프트·구단·시즌 보상을 쓸 수 있어요. 닉네임이 선수 이름이 돼요.",
               {88, 304, page.w - 440, 80}, 23).set_fit(Label::Fit::wrap);
    not_yet(page, "선수 등록 (" + profile.player_name + ")", {88, 440, 620, 76});
}

}  // namespace lobby_pages
