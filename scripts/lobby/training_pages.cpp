// The way to everything that is not a whole match: practices, single plays, the drill course.
#include "engine/core/text.h"
#include "engine/io/json.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/lobby/lobby_pages.h"
#include "scripts/lobby/page_button.h"
#include "scripts/lobby/page_sheet.h"
#include "scripts/match/match_situation.h"
#include "scripts/platform/play_screen.h"
#include "scripts/profile/season_progress.h"

using namespace engine;

namespace {

// Makes a button that leaves the lobby for the given destination. The press keeps its own copy of
// it, so callers may pass a temporary, but a later change to the caller's value does not reach a
// button already made.
Button& enter(PageSheet& page, const char* text, const PageSheet::Rect& place, const Destination& to,
              std::string_view kind = "row") {
    return page.button(text, place, [&menu = page.lobby, to] { menu.leave(to); }, kind);
}

// One play, begun where it matters.
Destination situation(const char* id) { return destination::Situation{id}; }

void subtitle(PageSheet& page, const char* text) { page.muted(text, {64, 138, page.w - 128, 44}, 24); }

}  // namespace

void lobby_pages::practice(PageSheet& page) {
    // The foot is the top edge of the bottom row of buttons; the picture, the heading and the list
    // of practices are all measured up from it.
    const float left = 0.48f * page.w, foot = page.h - 116;
    page.art("assets/menu/parks/classic.jpg", {0, 104, left, foot - 124}, 1);
    page.label("TRAINING", {64, 150, 240, 36}, 21);
    enter(page, "구장 둘러보기", {left - 284, 134, 220, 62}, destination::FreeRoam{}, "tab");
    page.label("훈련장", {64, foot - 190, left - 128, 90}, 70);
    page.muted("수비 · 타격 · 투구 · 포수", {64, foot - 90, left - 128, 40}, 24);

    using Kind = destination::SkillPractice::Kind;
    struct Row {
        const char *glyph, *name, *note;
        Kind kind;
    };
    constexpr Row rows[] = {{"glove", "수비", "땅볼  뜬공  중계", Kind::fielding},
                            {"bat", "타격", "한가운데부터 실전 공까지", Kind::batting},
                            {"field", "투구", "구종  제구  릴리스", Kind::pitching},
                            {"glove", "포수", "포구  블로킹  송구", Kind::catching}};
    // The umpire has no row, hence the one added. A new kind stops the build here until it gets a
    // row or this count is changed.
    static_assert(std::size(rows) + 1 == size_t(Kind::count), "give the new practice its row here; only the umpire's way is below");
    // Shares the height between the first row at 150 and the foot. On a page 720 high the foot is
    // 604, so four rows are 109.5 apart and the last one ends at 588, 16 above the bottom buttons.
    const float x = left + 56, width = page.w - x - 64, pitch = (foot - 166) / float(std::size(rows));
    float y = 150;
    for (const Row& row : rows) {
        page.glyph(row.glyph, {x, y + 18, 56, 56}, game_ui::MUTED);
        page.label(row.name, {x + 88, y, width - 300, 50}, 31);
        page.muted(row.note, {x + 88, y + 50, width - 300, 36}, 21);
        const PageSheet::Rect key(x + width - 200, y + 10, 200, 70);
        // Fielding opens another page of the lobby, where position and kind are chosen; the other
        // rows leave the lobby directly.
        Button& way = row.kind == Kind::fielding
                          ? page.link("입장  ›", key, "field_practice", "primary")  // has drills to choose from
                          : enter(page, "입장  ›", key, destination::SkillPractice{row.kind});
        // The buttons in this column share one text, so the row's name is what tells them apart
        // for a screen reader.
        way.accessible_name = row.name;
        // Passes the rectangle of the whole row, less the gap of 16 before the next, so
        // neighbouring rows do not overlap.
        PageButton::spread(way, {x, y, width, pitch - 16});
        page.line({x, y + pitch - 16, width, 1});
        y += pitch;
    }

    // The 160 is two margins of 64 and two gaps of 16, which is why the next two buttons start at
    // 80 and 96 plus the thirds before them.
    const float third = (page.w - 160) / 3;
    page.link("홈 승부", {64, foot, third, 72}, "home_duel");
    page.link("내 투구폼 만들기", {80 + third, foot, third, 72}, "pitch_form");
    enter(page, "심판 연습", {96 + 2 * third, foot, third, 72}, destination::SkillPractice{Kind::umpire});
}

// Lets the player pick a position and a kind of drill, then start from them. The picks are written
// straight into the lobby's state, so they survive the rebuild that follows a press.
void lobby_pages::field_practice(PageSheet& page) {
    DrillChoice& drill = page.lobby.state.drill;
    const float width = page.w - 128;
    subtitle(page, "타구 판단부터 송구까지.");
    page.link("신규 수비 도전", {page.w - 404, 130, 340, 66}, "defense_challenges", "primary");

    // Lays out one row of choices and marks the chosen one. The press keeps references to both the
    // chosen value and the table's row, so neither may be a local of this page: they are used long
    // after it has been built.
    const auto choose = [&](auto& chosen, const auto& all, float y) {
        // Adding one gap to the width lets the last button end at the margin. On a page 1280 wide,
        // four choices are 292 apart and 276 wide, and the last ends at 1216.
        const float each = (width + 16) / float(all.size());
        float x = 64;
        for (const auto& row : all) {
            page.choice(row.name, {x, y, each - 16, 84}, chosen == row.value, [&menu = page.lobby, &chosen, &row] {
                chosen = row.value;
                // The new value has to be stored first: the rebuild reads it to mark the choice
                // and to fill the start buttons below, which hold copies.
                menu.rebuild();
            });
            x += each;
        }
    };
    // A page 900 high gives exactly 1, so the heights below are written for that size and stretch
    // or shrink with others.
    const float row = (page.h - 66) / 834;  // taller pages have more air
    choose(drill.position, DRILL_POSITIONS, 236 * row);
    choose(drill.kind, DRILL_KINDS, 340 * row);

    const float third = (width + 16) / 3, plays = 504 * row;
    page.muted("상황 연습", {64, plays - 48, width, 40}, 23);
    enter(page, "병살 수비", {64, plays, third - 16, 84}, situation("double_play"));
    enter(page, "홈 승부", {64 + third, plays, third - 16, 84}, situation("home_play"));
    enter(page, "외야 타구", {64 + 2 * third, plays, third - 16, 84}, situation("outfield"));

    const float half = (width + 16) / 2, foot = page.h - 170;
    // Takes the position and kind chosen above but sets the third value itself, whereas free
    // practice passes the stored choice on as it is.
    enter(page, "10구 도전", {64, foot, half - 16, 96}, DrillChoice{drill.position, drill.kind, true}, "primary");
    enter(page, "자유 연습", {64 + half, foot, half - 16, 96}, drill);
}

// Lists the challenges by id, with the best result of the saved season beside those that have one.
// The rows share the height left under the subtitle area, so a longer list makes them lower.
void lobby_pages::defense_challenges(PageSheet& page) {
    constexpr const char* challenges[] = {"wall_robbery", "glove_double", "barehand", "clutch_ground", "clutch_fly"};
    const Json& records = json::at(page.lobby.links.season.data, "records");
    const float width = page.w - 128, pitch = (page.h - 186) / float(std::size(challenges));
    float y = 140;
    for (const char* const id : challenges) {
        // The result is used without a test, so an id in the list above must be one that
        // MatchSituation has.
        const MatchSituation::Setup& challenge = *MatchSituation::find(id);
        const Json& record = json::at(records, id);
        const int stars = int(json::whole(json::at(record, "best")));
        page.panel({64, y, width, pitch - 14});
        const float middle = y + (pitch - 14) / 2;
        page.label(std::string(challenge.label), {96, middle - 46, width - 660, 46}, 29);
        page.muted(challenge.goal, {96, middle + 2, width - 660, 40}, 21);
        // Without a star there is no result to show. A best of 3 and a best_time of 12.34 read "최고
        // ★★★  12.3초".
        if (stars > 0) {
            std::string best = "최고 ";
            for (int i = 0; i < stars; ++i) best += "★";
            page.label(best + format("  %.1f초", json::real(json::at(record, "best_time"))),
                       {page.w - 580, middle - 24, 260, 48}, 24, game_ui::RED, Align::end);
        }
        enter(page, "도전", {page.w - 292, middle - 34, 200, 68}, situation(id), "primary");
        y += pitch;
    }
}

void lobby_pages::home_duel(PageSheet& page) {
    struct Side {
        const char* title;
        std::string how[3];
        const char *go, *id;
    };
    const bool keys = PlayScreen::has_keyboard();
    // Chooses the wording for keyboard or touch. Only the keyboard text goes through fill(), which
    // puts the key's name in place of the braces, so a touch text must not contain any.
    const auto told = [keys](const char* by_keys, const char* by_touch, GameKey key = GameKey::slide) {
        return keys ? game_keys::fill(by_keys, {key}) : by_touch;
    };
    const Side sides[] = {
        {"태그 피하기",
         {told("홈 앞에서 {} 키로 슬라이딩하세요.", "홈 앞에서 슬라이딩하세요."),
          told("{} 키를 누른 채 마우스를 좌우로 밀면 손이 바뀝니다.", "손 패드를 좌우로 밀면 손이 바뀝니다."),
          "위로 밀면 더 멀리 뻗습니다."},
         "주자로 도전", "home_escape"},
        {"직접 태그",
         {told("송구를 받은 뒤 {} 키를 누르고 계세요.", "송구를 받은 뒤 태그 패드를 누르세요."),
          keys ? "그대로 마우스로 글러브를 움직입니다." : "끌어서 글러브를 움직입니다.",
          "홈에 닿기 전에 주자를 태그하세요."},
         "포수로 도전", "home_tag"}};
    subtitle(page, "손이 빠를까, 글러브가 빠를까.");
    // Two panels share the page less two margins of 64 and a gap of 24.
    const float width = (page.w - 152) / 2, high = page.h - 320;
    float x = 64;
    for (const Side& side : sides) {
        page.panel({x, 210, width, high});
        page.title(side.title, {x + 40, 240}, width - 80);
        float y = 326;
        for (const std::string& line : side.how) {
            page.label(line, {x + 40, y, width - 80, 48}, 23);
            y += 54;
        }
        // Measured from the panel's bottom: the button is 84 high and starts 124 above it, which
        // leaves 40 below.
        enter(page, side.go, {x + 40, 210 + high - 124, width - 80, 84}, situation(side.id), "primary");
        x += width + 24;
    }
    page.muted(told("마우스로 시선, {} 키로 이동", "드래그로 시선, 왼쪽 스틱으로 이동", GameKey::walk),
               {64, page.h - 84, page.w - 128, 44}, 22, Align::middle);
}

// Offers the course on the basic controls again. Both items hang on 52% of the page's height, so
// they move together on taller pages.
void lobby_pages::tutorials(PageSheet& page) {
    page.muted("이동  시점  타격  포구  송구  베이스", {64, 0.52f * page.h - 90, page.w - 128, 44}, 25, Align::middle);
    enter(page, "기본 조작 다시 보기", {page.w / 2 - 330, 0.52f * page.h, 660, 86}, destination::DrillCourse{}, "primary");
}
