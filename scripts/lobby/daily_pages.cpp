// What the player gets for coming by, and the park that is his home.
#include <algorithm>

#include "engine/core/text.h"
#include "scripts/ball/stadium_definitions.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/lobby/lobby_pages.h"
#include "scripts/lobby/page_sheet.h"

using namespace engine;

// The size of the reward table sets how many cards there are, how wide they get and which one
// carries the last day's extras.
static constexpr int WEEK = int(attendance_rewards::GOLD.size());

// Day counts from 0, as slot does. With a reward ready and slot at 3, days 0 to 2 read as
// received, day 3 is today's in red, and day 4 is a plain "5일차". When none is ready no card is
// today's, and day 3 is plain too.
static void day_card(PageSheet& page, const Attendance& now, int day, const PageSheet::Rect& place) {
    // Once the last day is taken slot is back at 0, which alone would look like a week not yet
    // begun. A count above 0 with nothing ready tells the two apart, so the full row stays
    // received until the next reward is ready.
    const bool week_just_done = !now.ready && now.count > 0 && now.slot == 0;
    const bool received = week_just_done || day < now.slot, today = now.ready && day == now.slot,
               last = day == WEEK - 1;
    page.panel(place, today ? game_ui::BACK : game_ui::SURFACE, today ? game_ui::RED : game_ui::LINE);
    const float width = place.size.x - 20;
    const auto line = [&](float y, float high) { return PageSheet::Rect(place.position + Vec2(10, y), {width, high}); };
    page.muted(format("DAY %d", day + 1), line(12, 34), 20, Align::middle);
    page.glyph(last ? "glove" : "coin", {place.centre().x - 26, place.position.y + 58, 52, 52},
               received ? game_ui::LINE : game_ui::TEXT);
    page.label(format("%d 코인", int(attendance_rewards::GOLD[size_t(day)])), line(122, 40), 26, game_ui::TEXT,
               Align::middle);
    if (last) {
        page.muted("네이비 글러브", line(162, 32), 19, Align::middle);
        page.label(format("다이아 +%d", int(balance_rules::WEEKLY_ATTENDANCE_DIAMONDS)), line(194, 32), 19, game_ui::RED,
                   Align::middle);
    }
    page.label(received ? "받음" : today ? "오늘" : format("%d일차", day + 1), line(place.size.y - 52, 40), 22,
               today ? game_ui::RED : game_ui::MUTED, Align::middle);
}

void lobby_pages::attendance(PageSheet& page) {
    DemoMenu& menu = page.lobby;
    const Attendance now = menu.links.profile.attendance();
    page.muted("7일 누적 · 하루 쉬어도 이어서 받습니다", {64, 150, page.w - 128, 44}, 24);
    constexpr float gap = 14;
    // The cards share what margins and gaps leave: seven days on a page 1280 wide get (1280 - 128
    // - 84) / 7, about 152.6 each. On a page 720 high they are 234 high; 300 is the limit.
    const float width = (page.w - 128 - gap * (WEEK - 1)) / WEEK, high = std::min(300.0f, page.h - 486);
    const float top = 0.45f * page.h - high / 2;
    for (int day = 0; day < WEEK; ++day) day_card(page, now, day, {64 + float(day) * (width + gap), top, width, high});
    page.muted(format("한국시간 자정 기준 · 누적 출석 %d일", int(now.count)), {64, top + high + 24, page.w - 128, 40}, 21,
               Align::middle);
    // The handler holds the menu and not the page, because the sheet is gone by the time of a
    // press.
    page.button(now.ready ? "오늘 보상 받기" : "오늘 출석 완료", {page.w / 2 - 270, page.h - 170, 540, 86},
                [&menu] { menu.transact(menu.links.profile.claim_attendance()); }, "primary").set_disabled(!now.ready);
}

// --- the home park

namespace {

struct ParkText {
    const char *note, *ground;
};
// Rows are matched to IDS by index, so both must keep the same order. A row too many does not
// compile, but one too few leaves null texts.
constexpr std::array<ParkText, stadium_definitions::IDS.size()> PARK_TEXTS = {{
    {"개방형 프로 구장", "천연잔디"},
    {"강변 사회인 야구장", "천연잔디"},
    {"전천후 실내 돔구장", "인조잔디"},
    {"도심 야간 야외 구장", "천연잔디"},
}};

std::string height(double metres) {  // "4.0", "3.25"
    // At most one zero is dropped, so a decimal remains: 4.00 becomes 4.0, and 3.50 becomes 3.5.
    std::string text = format("%.2f", metres);
    if (text.ends_with('0')) text.pop_back();
    return text;
}

// The game begins anew in the chosen park.
void choose_park(DemoMenu& menu, std::string_view id) {
    // Without a change_park the answer is unconfigured, which ends in the general failure toast;
    // busy alone has its own words.
    const Error result = menu.links.change_park ? menu.links.change_park(id) : Error::unconfigured;
    if (result == Error::ok) return menu.rebuild();
    menu.show_toast(result == Error::busy ? "경기를 마친 뒤 구장을 변경해 주세요" : "구장을 변경하지 못했습니다");
}

}  // namespace

void lobby_pages::stadiums(PageSheet& page) {
    DemoMenu& menu = page.lobby;
    const auto& ids = stadium_definitions::IDS;
    constexpr float gap = 16, top = 150;
    const float width = (page.w - 128 - gap * float(ids.size() - 1)) / float(ids.size()), high = page.h - 470;
    for (size_t i = 0; i < ids.size(); ++i) {
        const Park park = stadium_definitions::get_park(ids[i]);
        const Vec2 at(64 + float(i) * (width + gap), top);
        // Measured from the picture's lower edge. The last line ends 124 below it, at page.h -
        // 196, which leaves 26 units above the button at any page height.
        const auto line = [&](float y, float size) {
            return PageSheet::Rect(at + Vec2(4, high + y), {width - 8, size});
        };
        page.picture("assets/menu/parks/" + std::string(ids[i]) + ".jpg", {at, {width, high}});
        // Goes over the picture and under the name, so the name stays readable on a bright
        // photograph.
        game_ui::gradient(page.paper, {at + Vec2(0, high - 130), {width, 130}}, Color(0.02f, 0.035f, 0.05f, 0),
                          Color(0.02f, 0.035f, 0.05f, 0.95f));
        page.label(format("0%d", int(i) + 1), {at + Vec2(18, 12), {80, 44}}, 30);
        page.label(park.name, {at + Vec2(18, high - 62), {width - 36, 50}}, 28);
        page.label(PARK_TEXTS[i].note, line(14, 40), 23);
        page.muted(format("좌우 %.0fm · 중앙 %.0fm", park.line, park.center), line(56, 34), 20);
        page.muted(format("%s · 펜스 %sm", PARK_TEXTS[i].ground, height(park.wall).c_str()), line(90, 34), 20);
        const bool home = menu.links.profile.stadium_id == ids[i];
        page.button(home ? "현재 홈구장" : "구장 선택", {at.x, page.h - 170, width, 72},
                    [&menu, id = ids[i]] { choose_park(menu, id); }, home ? "primary" : "row").set_disabled(home);
    }
}
