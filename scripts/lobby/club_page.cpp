// Where he runs his club: registers, founds it, signs players from the draft market, claims what a season brought.
#include <cmath>

#include "engine/core/text.h"
#include "engine/io/json.h"
#include "engine/os/device.h"
#include "engine/ui/text_controls.h"
#include "scripts/lobby/club_office.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/lobby/lobby_pages.h"
#include "scripts/lobby/page_sheet.h"
#include "scripts/network/club_api.h"
#include "scripts/network/game_server.h"
#include "scripts/platform/i18n.h"

using namespace engine;

namespace {

// --- what he does

void found_club(DemoMenu& menu, const std::string& typed) {
    // The name is trimmed first, so blanks round it count neither towards its length nor into what
    // is sent. The length is taken with character_count and not size(), because a Hangul syllable
    // is three bytes in UTF-8: "구단" is two characters and passes, though it is six bytes long.
    const std::string name = trimmed(typed);
    const size_t length = character_count(name);
    if (length < 2 || length > 16) return menu.show_toast("구단 이름 2~16자");
    // The one constant feeds the price and the text of the refusal, so the two cannot drift apart.
    constexpr int64_t cost = ClubApi::CREATE_COST;
    club_office::deal(menu, "club_create", {{"name", name}},
                      {cost, format("다이아 %d개가 필요해요", int(cost)), "구단 창설!"});
}

// Price and refusal both come from the card as it was shown. The server gets the player's id
// alone, so the value in Terms is what the player's own purse is held to.
void buy(DemoMenu& menu, const ClubCard& card) {
    club_office::deal(menu, "club_buy", {{"player_id", card.id}},
                      {card.value, format("다이아가 부족해요 (%d 필요)", int(card.value)),
                       i18n::name(card.name) + " 영입!"});
}

void play_quick_match(DemoMenu& menu) {
    // Set before the page changes, and on the api that lives for the whole run, so that the mark
    // outlasts this page.
    club_office::api(menu).quick_pending = true;
    menu.show_toast("비공개 빠른대전: 경기 결과가 몸값에 반영돼요");
    menu.open_page("positions");
}

// --- the page

std::string average(const ClubCard& card) { return format(".%03d", int(std::lround(card.average * 1000))); }
std::string name_and_level(const ClubCard& card) {
    return card.position + "  " + i18n::name(card.name) + "  Lv" + std::to_string(card.level) + "  " + average(card);
}

// Shown until the player is registered. With no server configured the button stays disabled and
// the texts say why instead.
void newcomer(PageSheet& page, ClubApi& api) {
    const std::string& name = page.lobby.links.profile.player_name;
    page.panel({48, 140, page.w - 96, 420});
    page.glyph("club", {page.w - 300, 190, 190, 190}, Color(0.6f, 0.7f, 0.8f, 0.38f));
    page.title("구단", {88, 168}, page.w - 500);
    // In a browser or on Android the player is not sent to look for a folder, so there the general
    // text stands even when no server is configured.
    const bool configured = game_server::configured(), has_folder = !device().is_web() && !device().is_android();
    page.label(configured ? api.message : "서버 연결 안 됨 (구단 서버 준비 중)", {88, 252, page.w - 440, 40}, 24,
               game_ui::RED);
    page.muted(configured || !has_folder
                   ? "구단 서버에 선수 등록을 하면 드래프트·구단·시즌 보상을 쓸 수 있어요. 닉네임이 선수 이름이 돼요."
                   : "서버를 연 친구에게서 join 폴더의 파일을 받아 여기에 넣어 주세요: " + files::user_path("").string(),
               {88, 304, page.w - 440, 80}, 23).set_fit(Label::Fit::wrap);
    // The name is captured by value, since the reference above leads into the profile, which may
    // change before the button is pressed. The api may be held by reference, as there is one for
    // the run.
    page.button("선수 등록 (" + i18n::name(name) + ")", {88, 440, 620, 76},
                [&api, name] { api.register_player(name); }, "primary")
        .set_disabled(api.busy || !configured);
}

// Field and button share the width with 16 between them: at a width of 560 the field takes 336 and
// the button 208, which ends flush at 560.
void without_club(PageSheet& page, ClubApi& api, float x, float y, float width) {
    DemoMenu& menu = page.lobby;
    page.label("소속 구단 없음", {x, y, width, 40}, 26);
    // The button below reads this field when it is pressed, not when the page is written, so
    // found_club gets what was typed last.
    TextField& name = page.paper.make<TextField>("ClubName");
    name.accessible_name = "구단 이름";
    name.set_placeholder("구단 이름");
    name.set_font_size(26);
    name.set_rect({x, y + 60, 0.6f * width, 60});
    page.button(format("창설 (다이아 %d)", int(ClubApi::CREATE_COST)),
                {x + 0.6f * width + 16, y + 60, 0.4f * width - 16, 60},
                [&menu, &name] { found_club(menu, name.text()); }, "primary");
    // Copied into the button, so that a press does what its text says even if the state has
    // changed since. Entering and leaving the draft go straight to call_op, without a deal; the
    // refresh waits for the answer, so that it fetches the state after the change.
    const bool listed = api.state->in_draft;
    page.button(listed ? "드래프트 취소" : "드래프트 등록", {x, y + 144, 0.5f * width, 56}, [&api, listed] {
        api.call_op(listed ? "draft_leave" : "draft_enter", Json::object(), [&api](const Json&) { api.refresh(); });
    });
}

// Lists at most eight players and sums up the rest: a roster of eleven gives eight lines and "외
// 3명".
void own_club(PageSheet& page, const ClubState::Club& club, float x, float y, float width) {
    constexpr size_t SHOWN = 8;
    page.label(format("%s  ·  포인트 %d  ·  트로피 %d", i18n::name(club.name).c_str(), int(club.points),
                      int(club.trophies)),
               {x, y, width, 40}, 22, game_ui::RED);
    float line = y + 48;
    for (size_t i = 0; i < std::min(club.roster.size(), SHOWN); ++i, line += 32) {
        const ClubCard& card = club.roster[i];
        page.label(name_and_level(card) + format("  몸값 %d", int(card.value)), {x + 24, line, width - 24, 32}, 21);
    }
    // The loop has left line just below the last player, so the remainder continues the list
    // without a gap.
    if (club.roster.size() > SHOWN) {
        page.muted(format("외 %d명", int(club.roster.size() - SHOWN)), {x + 24, line, width - 24, 32}, 21);
    }
}

// Needs api.state to be set, which lobby_pages::club checks before it calls this.
void card_and_club(PageSheet& page, ClubApi& api, float x, float width) {
    DemoMenu& menu = page.lobby;
    const ClubState& state = *api.state;
    const ClubCard& me = state.me;
    page.label(format("내 선수카드  %s · %s · Lv%d · 타율 %.3f · 홈런 %d · 몸값 %d", i18n::name(me.name).c_str(),
                      me.position.c_str(), int(me.level), me.average, int(me.home_runs), int(me.value)), {x, 160, width, 64}, 22)
        .set_fit(Label::Fit::wrap);
    page.muted(format("시즌 %d · 마감 %s", int(state.season), state.season_ends.c_str()), {x, 228, width, 32}, 21);
    if (state.club) own_club(page, *state.club, x, 268, width);
    else without_club(page, api, x, 268, width);
    // Two buttons with 16 between them: a width of 560 gives twice 272. They hang from the bottom
    // of the page, so the roster above has to end before page.h - 110.
    const float half = width / 2 - 8, y = page.h - 110;
    page.button("비공개 빠른대전", {x, y, half, 64}, [&menu] { play_quick_match(menu); }, "primary");
    // A claim costs nothing, so the Terms stay at their defaults: price 0 and no texts. It still
    // goes through deal, because it brings diamonds that must be entered once.
    page.button(format("보상 받기 (%d)", int(state.rewards)), {x + half + 16, y, half, 64}, [&menu] {
        club_office::deal(menu, "claim_rewards", Json::object(), {});
    })
        .set_disabled(state.rewards == 0);
}

// Like card_and_club, this needs api.state to be set. A member who does not own the club sees the
// same list, with the buying buttons disabled.
void market(PageSheet& page, const ClubApi& api, float x, float width) {
    DemoMenu& menu = page.lobby;
    const ClubState& state = *api.state;
    const bool owner = state.club && state.club->owner_id == state.me.id;
    page.label(owner ? "드래프트 시장" : "드래프트 시장  (구단주만 영입)", {x, 174, width, 40}, 27);
    if (api.draft.empty()) page.muted("등록된 선수가 없어요", {x, 226, width, 36}, 22);
    // Nine rows, 52 apart, of which the last begins at 642; further players are not shown.
    for (size_t i = 0; i < std::min<size_t>(api.draft.size(), 9); ++i) {
        const ClubCard& card = api.draft[i];
        const float y = 226 + 52 * float(i);
        page.label(name_and_level(card) + format("  HR%d", int(card.home_runs)), {x, y, width - 206, 44}, 20);
        // The button keeps its own copy of the card, so a refresh that replaces api.draft cannot
        // change what is bought or leave it pointing at nothing. The player cannot sign himself,
        // even as owner.
        page.button(std::to_string(card.value), {x + width - 190, y, 190, 44}, [&menu, card] { buy(menu, card); })
            .set_disabled(!owner || card.id == state.me.id);
        page.glyph("diamond", {x + width - 52, y + 8, 28, 28});
    }
    // The first five of the table in the order in which the server sent it; nothing is sorted
    // here.
    std::vector<std::string> first;
    for (size_t i = 0; i < std::min<size_t>(state.table.size(), 5); ++i) {
        first.push_back(i18n::name(state.table[i].name) + " " + std::to_string(state.table[i].points));
    }
    if (first.empty()) return;
    page.muted("순위  " + join(first, "  "), {x, page.h - 124, width, 100}, 19).set_fit(Label::Fit::wrap);
}

}  // namespace

// Three states lead to three pages: not registered, registered but with no state yet, and the full
// page with its two columns. The functions for the columns read api.state unchecked, so they must
// stay behind this test.
void lobby_pages::club(PageSheet& page) {
    ClubApi& api = club_office::api(page.lobby);
    if (!api.registered()) return newcomer(page, api);
    // Margins of 64 at both sides and 32 between the columns: a page 1280 wide gives columns of
    // 560, at 64 and at 656, the second ending at 1216.
    const float width = (page.w - 160) / 2, left = 64, right = 96 + width;
    page.label(api.message, {left, 130, page.w - 128, 36}, 22, game_ui::RED);
    if (api.state) {
        card_and_club(page, api, left, width);
        market(page, api, right, width);
    } else {
        page.button("새로고침", {left, 214, 200, 70}, [&menu = page.lobby] { club_office::refresh(menu); })
            .set_disabled(api.busy);
    }
}
