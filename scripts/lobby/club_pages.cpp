// The player's club, as his club server last told: its name, its players, and the way to run it.
#include "engine/core/text.h"
#include "engine/os/device.h"
#include "scripts/lobby/club_office.h"
#include "scripts/lobby/club_panel.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/lobby/lobby_pages.h"
#include "scripts/lobby/page_sheet.h"
#include "scripts/network/club_api.h"
#include "scripts/platform/i18n.h"

using namespace engine;

namespace lobby_pages {

// Does not wait for the answer: club_pages draws what the api holds at that moment, which may be
// an older state or none.
void begin_club(DemoMenu& menu) { club_office::refresh(menu); }

// Writes the nine positions over a faint field, within the rectangle it is given.
static void positions_of_nine(PageSheet& page, const Rect& field) {
    struct Spot {
        const char* id;
        float x, y;
    };
    // Shares of the room in the field, measured from its upper left corner, so the catcher with y
    // 0.86 stands near the bottom.
    constexpr Spot spots[] = {{"C", 0.5f, 0.86f},   {"P", 0.5f, 0.59f},   {"1B", 0.82f, 0.56f},
                              {"2B", 0.65f, 0.36f}, {"SS", 0.35f, 0.36f}, {"3B", 0.18f, 0.56f},
                              {"LF", 0.16f, 0.12f}, {"CF", 0.5f, 0.06f},  {"RF", 0.84f, 0.12f}};
    const float side = 260;
    page.glyph("field", {field.centre().x - side / 2, field.position.y, side, side}, Color(0.5f, 0.7f, 0.7f, 0.16f));
    for (const Spot& spot : spots) {
        // About the size of a label is taken off the field first, so that a share near 1 still
        // leaves the label inside. In a field of 600 by 270 the catcher lands at 0.5 * 500 = 250
        // and 0.86 * 240 = 206.4 from the corner.
        const Vec2 at = field.position + Vec2(spot.x, spot.y) * (field.size - Vec2(100, 30));
        page.label(spot.id, {at, Vec2(100, 36)}, 23, game_ui::TEXT, Align::middle);
    }
}

// Shows the first five of the roster, 62 apart. An empty roster gets a line of its own, and a card
// without a name is shown as "선수".
static void members(PageSheet& page, const std::vector<ClubCard>& roster, float x, float width) {
    page.title("구단원", {x, 230}, width);
    if (roster.empty()) page.muted("연결된 구단원 정보가 없습니다.", {x, 330, width, 40});
    for (size_t i = 0; i < std::min<size_t>(roster.size(), 5); ++i) {
        const ClubCard& card = roster[i];
        page.row(card.name.empty() ? "선수" : i18n::name(card.name), card.position, {x, 330 + 62 * float(i)}, width);
    }
}

// One function writes four tabs and tells them apart by the page's id. The left side with emblem,
// name and count is common to them; an id that matches no other branch gets the home tab.
void club_pages(PageSheet& page) {
    const std::string_view id = page.lobby.state.page;
    ClubApi& api = club_office::api(page.lobby);
    // Null both before the server has answered and when he belongs to no club. It points into
    // api.state, so it must not be kept beyond this call; the buttons below capture the menu
    // alone.
    const ClubState::Club* const club = api.state && api.state->club ? &*api.state->club : nullptr;
    const std::string name = club ? i18n::name(club->name) : "소속 구단 없음";
    const std::string count = format("%d명", club ? int(club->roster.size()) : 0);
    // The right part begins at 38 percent of the width and ends 64 before the edge: 1280 gives x
    // 486.4 and width 729.6.
    const float x = 0.38f * page.w, width = page.w - x - 64, left = x - 36;
    page.tabs({{"구단 홈", "club_home"}, {"구단원", "club_members"}, {"구단 찾기", "club_find"}, {"구단전", "club_battle"}});
    page.glyph("club", {left / 2 - 90, 258, 180, 180}, ui_kit::rgb(0x91a0ac));
    page.label(name, {48, 460, left - 96, 50}, 32, game_ui::TEXT, Align::middle);
    page.muted(count, {48, 514, left - 96, 36}, 22, Align::middle);
    // This reads the settings file anew whenever the page is written, so an endpoint put there
    // later shows without a restart.
    if (ClubPanel::available()) {
        page.button("구단 대기실", {left / 2 - 150, 576, 300, 70}, [&menu = page.lobby] { club_office::open_panel(menu); });
        page.muted("대기실의 구단은 따로 만들고 가입합니다", {48, 658, left - 96, 60}, 20, Align::middle).set_fit(Label::Fit::wrap);
    } else if (device().is_web()) {  // which opens no sockets
        page.muted("구단 대기실은 브라우저에서 열 수 없습니다", {48, 576, left - 96, 70}, 20, Align::middle).set_fit(Label::Fit::wrap);
    }
    page.line({left, 230, 1, page.h - 350});
    if (id == "club_battle") {
        page.label("구단 온라인", {x, 230, width, 56}, 37);
        page.muted("경기 서버 준비 중", {x, 290, width, 40}, 23);
        positions_of_nine(page, {x, 366, width, 270});
        page.button("매칭 준비 중", {x, page.h - 192, width, 70}, {}, "primary").set_disabled(true);
        // Leaves before the link and the refresh button at the bottom, whose place the disabled
        // match button takes.
        return;
    }
    if (id == "club_members") {
        // The roster is copied here, or an empty one made, and lives until the call returns, which
        // is as long as members needs it.
        members(page, club ? club->roster : std::vector<ClubCard>(), x, width);
    } else if (id == "club_find") {
        page.title("구단 찾기", {x, 230}, width);
        page.muted("구단 등록과 드래프트는 구단 관리에서 이용할 수 있습니다.", {x, 330, width, 90}).set_fit(Label::Fit::wrap);
    } else {
        page.title("우리 구단", {x, 230}, width);
        page.row("구단", name, {x, 330}, width);
        page.row("구단원", count, {x, 420}, width);
        page.row("구단전", "온라인 경기 준비 중", {x, 510}, width);
    }
    // Ends 20 before the refresh button, which takes the last 200 of the same width.
    page.link("구단 관리 · 등록", {x, page.h - 210, width - 220, 70}, "club", "primary");
    page.button("새로고침", {page.w - 264, page.h - 210, 200, 70}, [&menu = page.lobby] {
        club_office::refresh(menu);
        // Appears at once, before the server has answered; it tells that the question was sent,
        // not what came of it.
        menu.show_toast("구단 정보를 확인합니다");
    });
}

}  // namespace lobby_pages
