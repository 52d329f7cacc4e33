// Where the lobby opens, and the kinds of matches to choose from.
#include <algorithm>

#include "engine/core/text.h"
#include "engine/io/files.h"
#include "scripts/ball/stadium_definitions.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/lobby/lobby_pages.h"
#include "scripts/lobby/match_start.h"
#include "scripts/lobby/page_button.h"
#include "scripts/lobby/page_sheet.h"
#include "scripts/lobby/previews.h"
#include "scripts/platform/i18n.h"
#include "scripts/profile/season_progress.h"
#include "scripts/referee/match_checkpoint.h"
#include "scripts/referee/match_scene.h"

using namespace engine;

namespace lobby_pages {

// Our own score stands first whichever side bats. Inning 3, half 1, with 2 runs for us and 1 for
// them gives "3회말  2 : 1". Taking 1 - us for the other side needs us to be 0 or 1.
static std::string standing(const MatchState& match) {
    constexpr int us = MatchScene::TEAM;
    return format("%d회%s  %d : %d", match.inning, match.half == 0 ? "초" : "말", match.score[us], match.score[1 - us]);
}

void home(PageSheet& page) {
    const DemoProfile& profile = page.lobby.links.profile;
    // The right-hand column starts at 0.57 of the page and leaves 64 free at its end. Its top
    // follows the page's height but doesn't rise above 234. At 1600 by 900 this gives x = 912,
    // width = 624 and y = 279.
    const float x = 0.57f * page.w, width = page.w - x - 64, y = std::max(234.0f, 0.31f * page.h);
    page.label("MIRENTHAL", {64, 140, 400, 40}, 24, ui_kit::rgb(0xc6c8c7));
    // Warns the player when the folder for saved files can't be used.
    if (files::user_root_state() != Error::ok) page.label("저장되지 않는 게임", {64, 180, 400, 36}, 21, game_ui::RED);
    page.show(page.lobby.previews->player(profile.gameplay_character_id()), {64, 190, 0.49f * page.w, page.h - 360});
    page.label("달보린", {x, y, width, 80}, 55);
    page.line({x, y + 100, 48, 4}, game_ui::RED);
    page.label(i18n::name(profile.team_name), {x, y + 128, width, 44}, 29);
    page.muted(stadium_definitions::current().name, {x, y + 184, width, 36}, 21);

    // Hangs the start button under the texts on a tall page and holds it to the bottom on a low
    // one. A height of 900 gives 649, from the texts; a height of 800 gives 556, from the bottom.
    const float start = std::min(y + 370, page.h - 244);
    const SeasonProgress& season = page.lobby.links.season;
    // A saved match takes the place of the lines about the season, just above the start button. It
    // is read once, and both its name and its score come from that one reading.
    if (const auto saved = MatchCheckpoint::read()) {
        const Rect place(x, start - 104, width, 84);
        // The button has no text of its own, since two labels are laid over it with the name at
        // the left and the score at the right. The accessible name says aloud what those labels
        // show.
        page.button("", place, [&menu = page.lobby] { menu.leave(destination::SavedMatch{}); }, "primary")
            .accessible_name = match_start::way_on(*saved);
        page.label(match_start::way_on(*saved), {x + 32, place.position.y, width * 0.55f, 84}, 27);
        page.label(standing(saved->rules), {x + width * 0.55f, place.position.y, width * 0.45f - 32, 84}, 24,
                   game_ui::TEXT, Align::end);
    } else {
        // The opponent is asked for only when there is a season.
        page.label(season.has_season() ? "다음 상대 · " + season.opponent() : "새 시즌을 시작하세요", {x, y + 262, width, 40}, 24);
        page.muted("리그전 · 랭킹전 · 구단전", {x, y + 308, width, 36}, 21);
    }
    page.link("게임 시작   ›", {x, start, width, 94}, "modes", "hero").set_font_size(34);
    page.link("커리어", {page.w - 506, 134, 220, 62}, "career", "tab");
    page.link("훈련장", {page.w - 274, 134, 220, 62}, "practice", "tab");
    // Lit while there is something to take.
    const bool done = std::ranges::any_of(DemoProfile::QUESTS, [&](const Quest& quest) {
        // The state is used without a check, so each quest in the list must be one that
        // quest_state knows.
        return profile.quest_state(quest.id)->ready;
    });
    game_ui::skin(page.link("출석 보상", {64, page.h - 162, 218, 62}, "attendance"), "tab", profile.attendance().ready);
    game_ui::skin(page.link("미션", {298, page.h - 162, 164, 62}, "quests"), "tab", done);
}

// --- which match

static void mode_card(PageSheet& page, const Rect& place, const char* symbol, const char* eyebrow, const char* name,
                      const char* note, PageId leads_to) {
    const Vec2 at = place.position;
    // The inner width, with 32 free on either side. Taking off 110 ends the headings 6 short of
    // the symbol, and taking off 236 ends the note 24 short of the button.
    const float room = place.size.x - 64;
    page.panel(place);
    page.glyph(symbol, {place.end().x - 136, at.y + 20, 112, 112}, Color(0.6f, 0.7f, 0.8f, 0.18f));
    page.muted(eyebrow, {at.x + 32, at.y + 16, room - 110, 30}, 19);
    page.label(name, {at.x + 32, at.y + 46, room - 110, 56}, 38);
    page.muted(note, {at.x + 32, place.end().y - 68, room - 236, 44}, 21);
    Button& way = page.link("입장   ›", {place.end().x - 244, place.end().y - 78, 220, 60}, leads_to);
    // The button's text is the same on these cards, so the accessible name has to tell which match
    // it opens.
    way.accessible_name = name;
    PageButton::spread(way, place);
}

void modes(PageSheet& page) {
    constexpr float top = 130, gap = 20;
    // The margins of 48 and the gap of 24 make up the 120 that is shared by neither side. At a
    // width of 1600 the league card is about 799 wide and the smaller cards about 681, starting at
    // 871.
    const float height = page.h - top - 112, left = (page.w - 120) * 0.54f, x = 72 + left, width = page.w - 48 - x;
    const Rect league(48, top, left, height);
    page.panel(league, ui_kit::rgb(0x15222c));
    // The picture goes on after the panel and before the texts, which must stay readable on top of
    // it.
    page.art("assets/menu/stadium_evening.jpg", league, 0.6f);
    page.label("01", {88, top + 24, 200, 84}, 70, ui_kit::rgb(0x8997a1));
    page.muted("오프라인", {88, top + 250, left - 80, 36}, 23);
    page.label("리그전", {88, top + 286, left - 80, 90}, 70);
    page.label("6개 구단 · 10경기", {88, top + 386, left - 80, 40}, 26);
    page.muted("AI 팀과 3이닝 시즌 경기를 진행합니다.", {88, top + 430, left - 80, 36}, 21);
    // Tied to the card's lower edge, while the texts above hang from its top, so a taller page
    // widens the space between them.
    Button& way = page.link("입장   ›", {88, league.end().y - 100, left - 80, 72}, "season", "primary");
    way.accessible_name = "리그전";
    PageButton::spread(way, league);

    // Three cards and two gaps fill exactly the height of the league card. With a height of 658
    // each is 206, the third starts at 582 and ends at 788, level with the card on the left.
    const float card = (height - 2 * gap) / 3;
    mode_card(page, {x, top, width, card}, "bat", "02  /  오프라인", "단판 경기", "포지션을 골라 바로 한 경기", "positions");
    mode_card(page, {x, top + card + gap, width, card}, "trophy", "03  /  온라인", "랭킹전", "시즌 순위에 도전", "rank");
    mode_card(page, {x, top + 2 * (card + gap), width, card}, "club", "04  /  구단 온라인", "구단전", "구단원과 함께 출전",
              "club_battle");
}

}  // namespace lobby_pages
