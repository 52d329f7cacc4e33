// Coins for a stronger player: the five abilities of each character.
#include <array>

#include "engine/core/text.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/lobby/lobby_pages.h"
#include "scripts/lobby/page_sheet.h"
#include "scripts/lobby/previews.h"
#include "scripts/profile/position_affinity.h"

using namespace engine;
using balance_rules::STAT_IDS;

// In the order of STAT_IDS and of RATINGS, since one index is used for all three.
static constexpr std::array STAT_NAMES = {"컨택", "주루", "파워", "어깨", "제구"};

// Draws one tab for each playable character and marks the one being played. The press keeps the id
// as a view, so the text behind it must outlive the button.
static void character_tabs(PageSheet& page) {
    DemoMenu& menu = page.lobby;
    const std::string played = menu.links.profile.gameplay_character_id();
    constexpr float gap = 14;
    const float width = (page.w - 128 - gap * (balance_rules::PLAYABLE - 1)) / balance_rules::PLAYABLE;
    float x = 64;
    for (const std::string_view id : DemoProfile::playable_character_ids()) {
        const auto& character = balance_rules::CHARACTERS[size_t(balance_rules::character_index(id))];
        page.choice(std::string(character.name), {x, 146, width, 68}, id == played,
                    [&menu, id] { lobby_pages::take_player(menu, id); });
        x += width + gap;
    }
}

// Shows one ability with its level, its effect and the button that raises it. The row only reads
// the profile; the press does the upgrade and hands the result to the menu.
static void stat_row(PageSheet& page, size_t stat, const Vec2& at, float width) {
    DemoMenu& menu = page.lobby;
    const DemoProfile& profile = menu.links.profile;
    const std::string_view id = STAT_IDS[stat];
    const int level = profile.level(id);
    // Below zero when there is no further level to buy.
    const int64_t cost = profile.upgrade_cost(id);
    const bool for_pitchers = id == "control" && profile.primary_position() != "P";
    // Leaves 224 for the button and 28 before it. With ten levels and a room of 480 the bars are
    // 48.5 apart and 43.5 long, and the last ends flush with the room.
    const float room = width - 252, pip = (room + 5) / balance_rules::MAX_LEVEL;
    page.label(STAT_NAMES[stat], {at, Vec2(room * 0.36f, 42)}, 26);
    page.label(format("Lv.%d", level), {at + Vec2(room * 0.38f, 0), Vec2(room * 0.18f, 42)}, 23, game_ui::RED);
    page.muted(for_pitchers ? "투구 전용 능력" : format("능력 %.0f%%", profile.stats().*balance_rules::RATINGS[stat] * 100),
               {at + Vec2(room * 0.58f, 0), Vec2(room * 0.42f, 42)}, 21);
    for (int i = 0; i < balance_rules::MAX_LEVEL; ++i) {
        page.line({at + Vec2(float(i) * pip, 52), Vec2(pip - 5, 7)}, i < level ? game_ui::RED : game_ui::LINE);
    }
    const std::string text = for_pitchers ? "투수 전용" : cost < 0 ? "최대 단계" : format("강화 %d 코인", int(cost));
    page.button(text, {at + Vec2(width - 224, 0), Vec2(224, 64)},
                [&menu, id] { menu.transact(menu.links.profile.upgrade(id)); })
        .set_disabled(cost < 0 || cost > profile.gold);
}

void lobby_pages::upgrades(PageSheet& page) {
    const DemoProfile& profile = page.lobby.links.profile;
    const float left = 0.39f * page.w, x = left + 48, width = page.w - x - 64;
    character_tabs(page);
    page.show(page.lobby.previews->player(profile.gameplay_character_id()), {64, 236, left - 64, page.h - 350});
    page.label(profile.stats().name, {64, page.h - 106, left - 64, 48}, 28, game_ui::TEXT, Align::middle);
    page.muted("전 모드 10레벨 · 최대 +15% 적용", {x, 244, width, 40}, 22);
    // Five rows end at 726, clear of the note at 758; a sixth would start at 750 and run into it.
    for (size_t stat = 0; stat < STAT_IDS.size(); ++stat) stat_row(page, stat, {x, 310 + 88 * float(stat)}, width);
    page.muted("최대 10단계 · 다음 경기부터 적용", {x, 758, width, 40}, 21);
}
