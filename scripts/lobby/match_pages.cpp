// Before a match, and after it.
#include <algorithm>

#include "engine/core/text.h"
#include "scripts/ball/stadium_definitions.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/lobby/formation.h"
#include "scripts/lobby/lobby_pages.h"
#include "scripts/lobby/match_start.h"
#include "scripts/lobby/page_sheet.h"
#include "scripts/lobby/previews.h"
#include "scripts/match/play_replay.h"
#include "scripts/profile/match_ledger.h"
#include "scripts/profile/position_affinity.h"
#include "scripts/profile/season_progress.h"

using namespace engine;

namespace lobby_pages {

// Pitcher and catcher are players of their own: who wants another place takes the field with the man whom he last
// played there, or else with the best he has.
static void choose_position(DemoMenu& menu, std::string_view position) {
    DemoProfile& profile = menu.links.profile;
    // The player changes only if the present one can't take the place.
    if (!profile.can_play_position(position)) {
        const auto& played = menu.state.played;
        // Searched from the back, since the latest is last: with A, B, C played and only A and B
        // allowed there, B is taken.
        const auto last = std::find_if(played.rbegin(), played.rend(), [&](const std::string& character) {
            return position_affinity::allows(character, position);
        });
        const std::string player(last == played.rend() ? profile.best_player(position) : *last);
        // If the change of player fails, the position stays as it was and the page isn't rebuilt.
        if (!menu.transact(profile.select_character(player))) return;
    }
    menu.state.position = position;
    menu.rebuild();
}

void positions(PageSheet& page) {
    DemoMenu& menu = page.lobby;
    DemoProfile& profile = menu.links.profile;
    std::string& position = menu.state.position;
    // The player may have changed since the position was chosen. The reference writes the
    // correction into the lobby's state, where the enter button reads it.
    if (!profile.can_play_position(position)) position = profile.primary_position();
    // Two page ids share this function; the id decides the opponent shown and the kind of match
    // that is entered.
    const bool in_season = menu.state.page == "season_match";

    // On a page 1600 wide, left is 896, the right column starts at 938 and is 614 wide, which
    // leaves a margin of 48.
    const float left = 0.56f * page.w, x = left + 42, width = page.w - x - 48;
    page.panel({48, 130, left - 24, page.h - 320});
    page.title("출전 포지션", {78, 146}, left - 100);
    formation::show(page, {70, 206, left - 68, page.h - 408}, position,
                    [&menu](std::string_view id) { choose_position(menu, id); });

    page.panel({x, 130, width, page.h - 320});
    const float inner = x + 32, room = width - 64;
    page.title("경기 준비", {inner, 146}, room);
    page.row("내 포지션", std::string(formation::name_of(position)), {inner, 244}, room);
    page.row("상대", in_season ? menu.links.season.opponent() : "AI", {inner, 320}, room);
    page.row("구장", stadium_definitions::current().name, {inner, 396}, room);
    const int level = profile.difficulty;
    // Goes round the three levels: 0, 1, 2 and back to 0.
    page.button("난이도  " + match_start::difficulty_text(menu, level), {inner, 480, room, 64},
                [&menu, level] { menu.transact(menu.links.profile.set_difficulty((level + 1) % 3)); });
    page.muted(position == profile.primary_position() ? "주포지션 시너지 +3%" : "보조 포지션 · 시너지 없음",
               {inner, 556, room, 36}, 20);
    // Reads the position when pressed, not when the page is written.
    const auto enter = [&menu, in_season] {
        const std::string& chosen = menu.state.position;
        if (in_season) match_start::begin(menu, destination::SeasonMatch{chosen});
        else match_start::begin(menu, destination::Match{chosen});
    };
    page.link("장비 확인", {48, page.h - 174, 280, 68}, "equipment");
    // Only a pitcher has pitches to choose.
    if (position == "P") page.link("구종 설정", {346, page.h - 174, 280, 68}, "pitch_loadout");
    page.button("경기 입장", {x, page.h - 174, width, 68}, enter, "primary").set_font_size(29);
}

// A promotion or demotion outranks the figures. Otherwise tier 0 shows the gauge towards the
// call-up, and a higher tier the average of recent matches. A rating of 6.5 with 12 gained and 40
// points reads "평점 6.5 · 콜업 게이지 +12 (40%)".
static std::string career_line(const CareerResult& career) {
    if (career.promoted) {
        const int64_t diamonds = career.promotion_diamonds;
        return diamonds > 0 ? format("1군 콜업!  다이아 +%d", int(diamonds)) : "1군 콜업!";
    }
    if (career.demoted) return "2군 강등 · 다시 올라가자";
    if (career.tier == 0) {
        return format("평점 %.1f · 콜업 게이지 +%d (%d%%)", career.rating, int(career.gained), int(career.points));
    }
    return format("평점 %.1f · 최근 5경기 %.1f%s", career.rating, career.average, career.at_risk ? " · 강등 위기" : "");
}

// Either part may be missing, and the separator stands only between two. With neither the line is
// empty.
static std::string earned(const MatchSummary& match) {
    std::vector<std::string> parts;
    if (const auto& season = match.season_result) {
        parts.push_back(format("%d경기 · +%d XP", int(season->round), int(season->xp)));
    }
    if (match.reward + match.diamond_reward > 0) {  // else it was paid before
        parts.push_back(format("+%d 코인 · +%d 다이아", int(match.reward), int(match.diamond_reward)));
    }
    return join(parts, " · ");
}

void results(PageSheet& page) {
    DemoMenu& menu = page.lobby;
    const MatchSummary& match = menu.state.results;
    const float w = page.w, h = page.h;
    const auto centred = [&](std::string text, float y, float height, float size, const Color& color) {
        page.label(std::move(text), {90, y, w - 180, height}, size, color, Align::middle);
    };
    // Who played it stands beside what he did.
    page.show(menu.previews->player(menu.links.profile.gameplay_character_id()), {16, 180, 0.2f * w - 16, h - 230});
    // A practice carries the name of its situation; an empty one means a real match.
    const bool practised = !match.practice.empty();
    centred(practised                 ? "연습 완료"
            : match.outcome == "win"  ? "승리"
            : match.outcome == "draw" ? "무승부"
                                      : "경기 종료",
            136, 70, 52, game_ui::RED);
    centred(match.score_text, 214, 88, 64, game_ui::TEXT);

    const std::pair<const char*, int64_t> cells[] = {
        {"안타", match.hits}, {"득점", match.runs}, {"포구", match.catches}, {"수비 아웃", match.putouts}};
    // The four cells take 0.15 of the width each, from 0.2 to 0.8, and leave the left fifth to the
    // player. At 1600 they start at 320, 560, 800 and 1040, each panel 224 wide.
    float x = 0.2f * w;
    for (const auto& [name, count] : cells) {
        page.panel({x + 8, 322, 0.15f * w - 16, 118});
        page.label(std::to_string(count), {x + 8, 332, 0.15f * w - 16, 60}, 44, game_ui::TEXT, Align::middle);
        page.muted(name, {x + 8, 392, 0.15f * w - 16, 36}, 21, Align::middle);
        x += 0.15f * w;
    }

    // The latest highlights are shown, one fewer when there is a career result, whose line stands
    // below them. The minimum keeps the unsigned subtraction in the loop from wrapping. Five
    // highlights without a career result give indices 2, 3 and 4 at y 464, 504 and 544.
    const size_t most = match.career_result ? 2 : 3, count = std::min(most, match.highlights.size());
    float y = 464;
    for (size_t i = match.highlights.size() - count; i < match.highlights.size(); ++i, y += 40) {
        centred(match.highlights[i], y, 38, 23, game_ui::MUTED);
    }
    // A career result that carries an error shows no line.
    if (match.career_result && match.career_result->error.empty()) {
        const CareerResult& career = *match.career_result;
        const bool moved = career.promoted || career.demoted;
        centred(career_line(career), h - 272, 46, moved ? 32 : 23, moved ? game_ui::RED : game_ui::MUTED);
    }
    // The warning takes the place of the earnings, as both use the same spot. A practice that
    // isn't unsaved shows neither.
    if (match.unsaved) centred("경기 결과를 저장하지 못했습니다 · 저장 공간을 확인해 주세요", h - 220, 44, 26, game_ui::RED);
    else if (!practised) centred(earned(match), h - 220, 44, 26, game_ui::TEXT);

    PlayReplay* const replay = menu.links.replay;
    // There may be no replay object at all, so the pointer is tested first.
    if (replay && replay->available())
        page.button(
            "리플레이", {w - 264, 134, 200, 62}, [replay] { replay->open(); }, "tab");
    // A page 1600 wide would give 448 and is held to 360; one of 1200 gives 336. The two buttons
    // stand on either side of the middle with 20 between them.
    const float breadth = std::min(360.0f, 0.28f * w);
    const Rect again(w / 2 - breadth - 10, h - 138, breadth, 76);
    const auto try_again = [&menu] { menu.leave(destination::Situation{menu.state.results.practice}); };
    const auto save_again = [&menu] {
        // Enters the same summary once more. The rebuild then writes the page from it again, so
        // the warning and this button go once it no longer counts as unsaved.
        MatchLedger{menu.links.profile, menu.links.season, menu.links.career}.enter(menu.state.results);
        menu.rebuild();
    };
    // The order matters: a practice can only be repeated, and an unsaved match offers saving
    // before any way on to the season or another match.
    if (practised) page.button("다시 연습", again, try_again, "primary");
    else if (match.unsaved) page.button("다시 저장", again, save_again, "primary");
    else if (match.season_result) page.link("시즌으로", again, "season", "primary");
    else page.link("다시 경기", again, "positions", "primary");
    // Stands beside whichever button was chosen above, so the lobby can be reached even when the
    // result is unsaved.
    page.button("로비로", {w / 2 + 10, h - 138, breadth, 76}, [&menu] { menu.show_home(); });
}

}  // namespace lobby_pages
