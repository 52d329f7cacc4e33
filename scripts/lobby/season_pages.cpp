// The player's league: its next match, its schedule, its table, and a new season.
#include <algorithm>
#include <array>

#include "engine/core/text.h"
#include "engine/io/json.h"
#include "scripts/ball/stadium_definitions.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/lobby/lobby_pages.h"
#include "scripts/lobby/match_start.h"
#include "scripts/lobby/page_sheet.h"
#include "scripts/platform/i18n.h"
#include "scripts/profile/season_progress.h"
#include "scripts/referee/match_checkpoint.h"

using namespace engine;

// Narrows to int, which is enough for the rounds, team numbers and scores read with it.
static int whole(const Json& object, std::string_view key) { return int(json::whole(json::at(object, key))); }

namespace lobby_pages {

static void tabs(PageSheet& page) {
    page.tabs({{"리그 홈", "season"}, {"일정", "league_schedule"}, {"순위", "league_table"}});
}

// --- the next match

static void prepare_match(DemoMenu& menu) {
    // The season's own role, or SS where none is stored, goes into the state before the page
    // opens, so that the page already finds it there.
    menu.state.position = json::text(json::at(menu.links.season.data, "role"), "SS");
    menu.open_page("season_match");
}

// Draws the user's team against the next opponent over a picture of the active park. Before a
// season exists the opponent's name is not asked for, and a waiting text takes its place.
static void next_match(PageSheet& page, const Rect& place) {
    const SeasonProgress& season = page.lobby.links.season;
    const bool begun = season.has_season();
    // The three labels are placed from middle: they begin at -112, -32 and +36 and are 60, 48 and
    // 60 high, which leaves 20 between them.
    const float x = place.position.x + 32, room = place.size.x - 64, middle = place.centre().y + 30;
    page.panel(place);
    page.art("assets/menu/parks/" + stadium_definitions::active_id() + ".jpg", place, 0.6f);
    page.title(begun ? "다음 경기" : "나의 리그", {x, 266}, room);
    page.label(i18n::name(page.lobby.links.profile.team_name), {x, middle - 112, room, 60}, 42, game_ui::TEXT,
               Align::middle);
    page.label("VS", {x, middle - 32, room, 48}, 28, game_ui::RED, Align::middle);
    page.label(begun ? season.opponent() : "시즌 개막 대기", {x, middle + 36, room, 60}, 42, game_ui::TEXT, Align::middle);
}

void season(PageSheet& page) {
    DemoMenu& menu = page.lobby;
    const SeasonProgress& season = menu.links.season;
    // Both panels share the width less 120, which is two margins of 48 and a gap of 24. At a width
    // of 1720 the left gets 896 and the right, from x 968, gets 704.
    const float left = (page.w - 120) * 0.56f, x = 72 + left, width = page.w - 48 - x, height = page.h - 458;
    tabs(page);
    next_match(page, {48, 246, left, height});
    page.panel({x, 246, width, height});
    page.title("시즌 정보", {x + 32, 266}, width - 64);
    page.row("경기 방식", "6팀 · 10경기 · 3이닝", {x + 32, 350}, width - 64);
    page.row("진행", format("%d / 10 경기", whole(season.data, "round")), {x + 32, 430}, width - 64);
    page.row("난이도", match_start::difficulty_text(menu, menu.links.profile.difficulty), {x + 32, 510}, width - 64);

    const auto saved = MatchCheckpoint::read();
    // A saved match counts here only if this season owns it; one saved from elsewhere is not
    // offered on this page.
    const bool left_one = saved && season.owns_match(saved->match_id);
    // True before the first season and again after the last round of one.
    const bool begins = !season.has_season() || season.complete();
    const char* const text = season.complete() ? "다음 시즌"
                             : left_one        ? match_start::way_on(*saved)
                             : begins          ? "새 시즌 시작"
                                               : "경기 준비";
    // The two flags are copied, since the press comes after this function has returned. The menu
    // outlives the page and may be held by reference.
    const auto go_on = [&menu, left_one, begins] {
        if (left_one) menu.leave(destination::SavedMatch{});
        else if (begins) menu.open_page("league_new");
        else prepare_match(menu);
    };
    page.button(text, {page.w - 500, page.h - 186, 452, 76}, go_on, "primary");
    page.link("구장 선택", {48, page.h - 186, 260, 76}, "stadiums");
}

// --- schedule and table

static void fixture_line(PageSheet& page, const Json& fixture, float y, float height) {
    const SeasonProgress& season = page.lobby.links.season;
    const int round = whole(fixture, "round"), home = whole(fixture, "home"), away = whole(fixture, "away");
    // The fixture whose round equals the season's stored round is the one to be played, and it
    // alone gets a panel behind it and a red number.
    const bool played = json::is_true(json::at(fixture, "played")), next = round == whole(season.data, "round");
    const float room = page.w - 160;
    if (next) page.panel({64, y, page.w - 128, height}, ui_kit::rgb(0x2a3744));
    page.label(format("%02d", round + 1), {80, y, 70, height}, 24, next ? game_ui::RED : game_ui::MUTED);
    // The user's team is number 0 and takes part in each fixture shown, so the sum is the other
    // team's number: home 0 and away 4 give 4, home 3 and away 0 give 3. It would be wrong for a
    // match between two others.
    page.label(season.team_name(home + away), {170, y, room * 0.5f - 110, height}, 25);
    page.muted(home == 0 ? "홈 경기" : "원정 경기", {80 + room * 0.52f, y, room * 0.2f, height}, 21);
    page.label(played ? format("%d : %d", whole(fixture, "home_score"), whole(fixture, "away_score")) : "예정",
               {80 + room * 0.75f, y, room * 0.25f, height}, 24, played ? game_ui::TEXT : game_ui::MUTED,
               Align::middle);
}

void league_schedule(PageSheet& page) {
    const SeasonProgress& season = page.lobby.links.season;
    tabs(page);
    page.panel({48, 214, page.w - 96, page.h - 322});
    page.title("시즌 일정", {80, 224}, page.w - 160);
    // Leaves before the fixtures are read, and offers the way to a new season in their place.
    if (!season.has_season()) {
        page.muted("시즌을 만들면 10경기 일정이 표시됩니다.", {80, 316, page.w - 160, 48});
        page.link("새 시즌 시작", {80, page.h - 196, 390, 72}, "league_new", "primary");
        return;
    }
    // Lines are 56 apart at most and draw together on a low page so that all rounds fit. With ten
    // rounds that begins below a height of 972; at 900 the step is 48.8.
    const float step = std::min(56.0f, (page.h - 412) / SeasonProgress::ROUNDS);
    float y = 294;
    for (const Json& fixture : json::at(season.data, "fixtures")) {
        // Matches between two other teams are passed over before y moves on, so they leave no gap.
        if (whole(fixture, "home") != 0 && whole(fixture, "away") != 0) continue;
        fixture_line(page, fixture, y, step - 4);
        y += step;
    }
}

void league_table(PageSheet& page) {
    tabs(page);
    page.panel({48, 214, page.w - 96, page.h - 322});
    page.title("리그 순위", {80, 224}, page.w - 160);
    // Where each number column begins, as a share of the room. Heads and counts use the same
    // index, so the three arrays must keep one order. A column is 0.11 wide, and the last thus
    // ends at 0.98.
    constexpr std::array columns = {0.5f, 0.64f, 0.76f, 0.87f};
    constexpr std::array heads = {"승", "무", "패", "승점"};
    const float room = page.w - 160, breadth = room * 0.11f;
    page.muted("팀", {150, 296, room * 0.4f, 40}, 21);
    for (size_t i = 0; i < heads.size(); ++i) {
        page.muted(heads[i], {80 + room * columns[i], 296, breadth, 40}, 21, Align::middle);
    }
    float y = 344;
    int rank = 0;
    // The rank is just the place in the order standings() gives; nothing is sorted here.
    for (const SeasonProgress::Standing& row : page.lobby.links.season.standings()) {
        // Number 0 is the user's team. Its name is taken from the profile and not from the row, so
        // it reads the same as on the other pages.
        const bool ours = row.id == 0;
        if (ours) page.panel({64, y, page.w - 128, 54}, ui_kit::rgb(0x2a3744));
        page.label(std::to_string(++rank), {80, y, 60, 54}, 26, ours ? game_ui::RED : game_ui::MUTED);
        page.label(ours ? i18n::name(page.lobby.links.profile.team_name) : row.team, {150, y, room * 0.5f - 80, 54}, 26);
        const std::array counts = {row.w, row.d, row.l, row.points};
        for (size_t i = 0; i < counts.size(); ++i) {
            page.label(std::to_string(counts[i]), {80 + room * columns[i], y, breadth, 54}, 26, game_ui::TEXT,
                       Align::middle);
        }
        y += 64;
    }
}

// --- a new one

void league_new(PageSheet& page) {
    DemoMenu& menu = page.lobby;
    const SeasonProgress& season = menu.links.season;
    const int level = menu.links.profile.difficulty;
    const float room = page.w - 160;
    page.panel({48, 130, page.w - 96, page.h - 238});
    page.title("시즌 설정", {80, 148}, room);
    page.row("팀 이름", i18n::name(menu.links.profile.team_name), {80, 250}, room);
    page.muted("난이도", {80, 336, room * 0.43f, 64}, 21);
    // Reckoned for three choices with two gaps of 12: in a room of 1000 each is about 179 wide and
    // the last ends at the right edge. A further difficulty would run out over it.
    const float breadth = (room * 0.56f - 24) / 3;
    for (int i = 0; i < int(DIFFICULTIES.size()); ++i) {
        const PageSheet::Rect place{80 + room * 0.44f + float(i) * (breadth + 12), 336, breadth, 64};
        page.choice(match_start::difficulty_text(menu, i), place, i == level,
                    [&menu, i] { menu.transact(menu.links.profile.set_difficulty(i)); });
    }
    page.row("경기 길이", "3이닝 · 연장 포함", {80, 432}, room);
    page.row("구장", stadium_definitions::current().name, {80, 518}, room);

    // A season under way blocks the start button; one that is complete does not, so the next can
    // follow it.
    const bool running = season.has_season() && !season.complete();
    // Team name and position are read at the press, not when the page is written. If the start
    // fails the page stays and the season's own message is shown.
    const auto start = [&menu] {
        if (menu.links.season.start(menu.links.profile.team_name, menu.state.position)) menu.show_season();
        else menu.show_toast(menu.links.season.last_error);
    };
    page.button(running ? "시즌 진행 중" : "시즌 시작", {page.w - 510, page.h - 204, 430, 76}, start, "primary")
        .set_disabled(running);
    page.link("프로필 수정", {80, page.h - 204, 290, 76}, "identity");
    page.link("구장 선택", {386, page.h - 204, 290, 76}, "stadiums");
}

}  // namespace lobby_pages
