// Where the player stands on the ladder between second and first team, and how he got there.
#include <array>

#include "engine/core/text.h"
#include "engine/io/json.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/lobby/lobby_pages.h"
#include "scripts/lobby/page_sheet.h"
#include "scripts/profile/career_progress.h"

using namespace engine;

static constexpr float TOP = 208, GAP = 28;

static int whole(const Json& object, std::string_view key) { return int(json::whole(json::at(object, key))); }

static void tier_panel(PageSheet& page, const CareerProgress& career, float x, float width) {
    const float inner = x + 32, room = width - 64;
    page.panel({x, TOP, width, 250});
    page.label(std::string(career.league_name()), {inner, TOP + 18, room, 36}, 23, game_ui::RED);
    page.label(std::string(career.tier_name()), {inner, TOP + 52, room, 92}, 66);
    if (career.tier() == 0) {
        const int points = whole(career.data, "points"), most = int(CareerProgress::PROMOTE_POINTS);
        page.label(format("콜업 게이지  %d / %d", points, most), {inner, TOP + 154, room, 40});
        page.line({inner, TOP + 206, room, 14});
        page.line({inner, TOP + 206, room * clamp(float(points) / float(most), 0.0f, 1.0f), 14}, game_ui::RED);
        return;
    }
    const bool debut = json::at(career.data, "recent").empty();
    page.label(debut ? "1군 데뷔전을 기다리는 중" : format("최근 5경기 평점 %.1f", career.average()),
               {inner, TOP + 154, room, 40});
    page.label(format("평균 %.1f 아래로 5경기면 강등", CareerProgress::DEMOTE_AVG), {inner, TOP + 198, room, 34}, 21,
               career.at_risk() ? game_ui::RED : game_ui::MUTED);
}

static void recent_panel(PageSheet& page, const CareerProgress& career, float x, float width) {
    constexpr float top = TOP + 264, foot = top + 186;
    const Json& recent = json::at(career.data, "recent");
    const float inner = x + 32, room = width - 64, slot = room / CareerProgress::KEEP_GAMES;
    page.panel({x, top, width, 200});
    page.muted("최근 경기 평점", {inner, top + 10, room, 32}, 21);
    if (recent.empty()) page.muted("아직 기록이 없어요. 경기를 끝까지 하면 쌓여요", {inner, top + 84, room, 36}, 21);
    float left = inner;
    for (const Json& value : recent) {
        const double rating = json::real(value);
        const float height = 110 * float(rating) / 10;
        const Color color = rating >= 6.5 ? ui_kit::rgb(0xc72c37) : rating >= CareerProgress::DEMOTE_AVG
                                ? ui_kit::rgb(0xce3443) : ui_kit::rgb(0xa8452f);
        page.line({left + 0.2f * slot, foot - height, 0.6f * slot, height}, color);
        page.label(format("%.1f", rating), {left, foot - height - 30, slot, 28}, 20, game_ui::TEXT, Align::middle);
        left += slot;
    }
}

static void rules_panel(PageSheet& page, const CareerProgress& career, float x, float width) {
    const float inner = x + 32, room = width - 64;
    page.panel({x, TOP, width, 464});
    page.title("이렇게 올라가요", {inner, TOP + 14}, room);
    const std::array rules = {
        std::string("경기를 끝까지 하면 평점(0~10)이 매겨져요"),
        std::string("2군: 평점 × 4 만큼 콜업 게이지가 차요. 100이면 1군 콜업"),
        format("첫 1군 콜업 보너스 다이아 +%d · 1군 상대는 한 단계 강해요", int(CareerProgress::PROMOTE_DIAMONDS)),
        format("1군: 최근 5경기 평균이 %.1f 아래면 2군 강등", CareerProgress::DEMOTE_AVG),
        std::string("안타·득점·포구·수비 아웃·승리가 평점을 올려요")};
    float y = TOP + 82;
    for (const std::string& rule : rules) {
        page.line({inner, y + 14, 6, 6}, game_ui::RED);
        page.muted(rule, {inner + 22, y, room - 22, 34}, 21);
        y += 36;
    }
    page.title("기록", {inner, TOP + 268}, room);
    const Json& data = career.data;
    page.label(format("통산 %d경기 · 콜업 %d회 · 강등 %d회 · 최고 평점 %.1f", whole(data, "games_total"),
                      whole(data, "promotions"), whole(data, "demotions"), json::real(json::at(data, "best"))),
               {inner, TOP + 332, room, 34}, 21);
    const Json& log = json::at(data, "log");
    y = TOP + 366;
    for (size_t i = log.size(); i > 0 && log.size() - i < 3; --i, y += 31) {
        page.muted(json::text(json::at(log[i - 1], "text")), {inner, y, room, 30}, 20);
    }
}

void lobby_pages::career(PageSheet& page) {
    const CareerProgress& career = page.lobby.links.career;
    const float room = page.w - 96 - GAP, left = 0.46f * room;
    page.muted("2군에서 시작해 1군으로. 1군에서 부진하면 다시 2군으로", {48, 138, page.w - 96, 44}, 23);
    tier_panel(page, career, 48, left);
    recent_panel(page, career, 48, left);
    rules_panel(page, career, 48 + left + GAP, room - left);
    page.link("경기 시작", {page.w / 2 - 390, page.h - 164, 380, 76}, "positions", "primary");
    page.link("능력치 강화", {page.w / 2 + 10, page.h - 164, 380, 76}, "upgrades");
}
