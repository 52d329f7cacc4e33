// What today's play earns besides the matches' own pay.
#include "engine/core/text.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/lobby/lobby_pages.h"
#include "scripts/lobby/page_sheet.h"

using namespace engine;

// The same for each mission; only the coins differ.
static constexpr int DIAMONDS = int(balance_rules::QUEST_DIAMONDS);

static void mission_row(PageSheet& page, const QuestState& quest, const Rect& place) {
    const Vec2 at = place.position + Vec2(32, 26);
    // Leaves room for the button: in a row 1792 wide the texts end at 1422, and the button runs
    // from 1454 to 1760.
    const float room = place.size.x - 402;
    page.panel(place);
    page.label(std::string(quest.title), {at, Vec2(room, 48)}, 30);
    page.muted(std::string(quest.detail), {at + Vec2(0, 56), Vec2(room - 130, 40)}, 22);
    page.label(format("%d / %d", int(quest.progress), int(quest.target)), {at + Vec2(room - 120, 56), Vec2(110, 40)},
               24, quest.ready ? game_ui::RED : game_ui::TEXT, Align::end);
    const std::string text = quest.claimed ? "보상 받음" : format("%d 코인 · %d 다이아", int(quest.reward), DIAMONDS);
    // Keeps a copy of the id and not the quest, which need not live longer than this call; the
    // press comes later.
    const auto claim = [&menu = page.lobby, id = quest.id] { menu.transact(menu.links.profile.claim_quest(id)); };
    page.button(text, {place.end().x - 338, place.position.y + 29, 306, place.size.y - 58}, claim,
                quest.ready ? "primary" : "row").set_disabled(!quest.ready);
}

void lobby_pages::quests(PageSheet& page) {
    page.muted(format("한국시간 자정 갱신 · 미션마다 코인과 다이아 %d개", DIAMONDS), {64, 138, page.w - 128, 44}, 23);
    float y = 212;
    for (const Quest& quest : DemoProfile::QUESTS) {
        // The state is read without a check, so each entry of QUESTS must have one. Rows are 156
        // high and 176 apart.
        mission_row(page, *page.lobby.links.profile.quest_state(quest.id), {64, y, page.w - 128, 156});
        y += 176;
    }
}
