// What can be read up: the player's records, what is new, the guides, and what is installed.
#include "engine/core/text.h"
#include "engine/io/files.h"
#include "engine/io/json.h"
#include "engine/os/device.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/lobby/lobby_pages.h"
#include "scripts/lobby/page_sheet.h"
#include "scripts/profile/season_progress.h"

using namespace engine;

namespace lobby_pages {

// The frame shared by the pages below. They call it before adding their contents, which have to
// lie on top of the panel. The panel ends 110 above the page's bottom.
static void sheet(PageSheet& page, const char* title) {
    page.panel({48, 140, page.w - 96, page.h - 250});
    page.title(title, {80, 160}, page.w - 160);
}

void records(PageSheet& page) {
    const DemoProfile& profile = page.lobby.links.profile;
    // Career games and wins come from the profile, while the other four figures come from the
    // totals in the season's data.
    const Json& totals = json::at(page.lobby.links.season.data, "totals");
    const auto total = [&](const char* key) { return json::whole(json::at(totals, key)); };
    const std::pair<const char*, int64_t> rows[] = {
        {"통산 경기", profile.games},      {"통산 승리", profile.wins},       {"시즌 안타", total("hits")},
        {"시즌 득점", total("runs")},      {"시즌 포구", total("catches")},   {"시즌 수비 아웃", total("putouts")}};
    const float half = (page.w - 160) / 2;
    sheet(page, "선수 기록");
    for (size_t i = 0; i < std::size(rows); ++i) {
        // Fills two columns row by row. Index 3 falls in column 1 of row 1, at y = 368. The rows
        // are 48 narrower than their column, which keeps the left figures apart from the right
        // names.
        const Vec2 at(80 + float(i % 2) * half, 268 + float(i / 2) * 100);
        page.row(rows[i].first, grouped(rows[i].second), at, half - 48);
    }
    // Counted from the bottom, so the links stay inside the panel on any height; they end 34 above
    // its lower edge.
    page.link("커리어", {80, page.h - 220, 320, 76}, "career", "primary");
    page.link("시즌 일정", {420, page.h - 220, 320, 76}, "league_schedule");
}

void notices(PageSheet& page) {
    constexpr const char* notes[] = {"캐릭터·장비·구종 카드는 다이아로 구매합니다. 일반 캐릭터는 900 다이아입니다.",
                                     "코인은 능력치 강화 전용이며, 다이아를 코인으로 교환할 수 있습니다.",
                                     "다이아 보상: 하루 첫 3경기 3개씩, 일일 미션 3개씩, 출석 7회 20개.",
                                     "경쟁전 능력치 기준: 강화 최대 10레벨, 보너스 최대 15%.",
                                     "도심 야간 구장이 추가되었습니다. 포수 모델 교체는 검토 중입니다."};
    sheet(page, "0.29.0 구장·선수 업데이트");
    float y = 260;
    for (const char* const note : notes) {
        page.line({84, y + 20, 8, 8}, game_ui::RED);
        page.muted(note, {116, y, page.w - 212, 48}, 25);
        // The five notes start at 260 and the last ends at 612. Another one moves that end down by
        // 76, and nothing here scrolls.
        y += 76;
    }
}

void help(PageSheet& page) {
    constexpr PageSheet::Way links[] = {{"훈련장", "practice"},
                                        {"포지션별 조작법", "tutorials"},
                                        {"PC 키 안내", "pc_keys"},
                                        {"오픈소스 라이선스", "licenses"}};
    sheet(page, "도움말");
    float y = 252;
    // The second half of each pair is the id of the page that the link opens. Four rows, 96 apart,
    // end at 616.
    for (const auto& [text, id] : links) {
        page.link(text, {80, y, page.w - 160, 76}, id);
        y += 96;
    }
}

void resources(PageSheet& page) {
    const auto manifest = json::parse(files::read_resource_text("assets/content_manifest.json").value_or(""));
    // The manifest must be tested before it is looked into, as it may be missing or fail to parse.
    // Without a readable one, or without a true "required", the page says that the data is part of
    // the APK.
    const bool split = manifest && json::is_true(json::at(*manifest, "required"));
    sheet(page, "게임 데이터");
    page.row("기본 경기 데이터", "설치됨", {80, 268}, page.w - 160);
    page.row("설치 방식", split ? "앱 내부 리소스 설치" : "APK에 포함", {80, 358}, page.w - 160);
    page.row("게임 버전", device().version, {80, 448}, page.w - 160);
    page.muted("설치된 선수·장비·구장은 오프라인에서 사용할 수 있습니다.", {80, 560, page.w - 160, 40}, 22);
}

}  // namespace lobby_pages
