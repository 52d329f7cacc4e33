// The user's own ballplayer: which of the six he is, and what he wears.
#include <algorithm>

#include "scripts/lobby/demo_menu.h"
#include "scripts/lobby/formation.h"
#include "scripts/lobby/lobby_pages.h"
#include "scripts/lobby/page_sheet.h"
#include "scripts/lobby/previews.h"
#include "scripts/profile/position_affinity.h"

using namespace engine;

namespace {

std::string position_of(std::string_view character) {
    return std::string(formation::name_of(position_affinity::primary(character)));
}

// The index is used as it comes, so the id must be one of the known characters.
const balance_rules::Character& character_of(std::string_view id) {
    return balance_rules::CHARACTERS[size_t(balance_rules::character_index(id))];
}

// The whole row is one button, and a second sheet writes on top of it. The id is kept as a view by
// the handler, so its characters must outlive the row.
void roster_row(PageSheet& page, std::string_view id, const PageSheet::Rect& place) {
    DemoMenu& menu = page.lobby;
    const bool owned = menu.links.profile.shop_owns("char_" + std::string(id));
    Button& row = page.button("", place, [&menu, id] { lobby_pages::take_player(menu, id); }, "row",
                              id == menu.links.profile.gameplay_character_id());
    // The button has no text of its own, so its name has to be given apart.
    row.accessible_name = character_of(id).name;
    // Width and height of this sheet are those of the row, so the columns below are shares of it.
    // On a row of 800 the name runs from 84 to 336, the position to 544 and the shop note to 776.
    PageSheet on(menu, row);
    // Who is not in the team has no face yet: his body would have to be worked out for it.
    if (owned) on.show(menu.previews->portrait(std::string(id)), {14, 2, 56, 56});
    else on.glyph("player", {28, 16, 28, 28}, game_ui::MUTED);
    on.label(std::string(character_of(id).name), {84, 0, 0.42f * on.w - 84, on.h}, 26);
    on.muted(position_of(id), {0.42f * on.w, 0, 0.26f * on.w, on.h}, 22);
    if (!owned) on.label("상점 영입", {0.68f * on.w, 0, 0.32f * on.w - 24, on.h}, 21, game_ui::RED, Align::end);
}

}  // namespace

// Whoever is not in the team yet is met in the shop.
void lobby_pages::take_player(DemoMenu& menu, std::string_view id) {
    // The shop knows a character by his id with this prefix, and the profile by the bare id.
    // Ownership and the shop page need the first, selecting him the second.
    const std::string item = "char_" + std::string(id);
    if (menu.links.profile.shop_owns(item)) menu.transact(menu.links.profile.select_character(id));
    else open_shop(menu, "character", "all", item);
}

void lobby_pages::players(PageSheet& page) {
    const DemoProfile& profile = page.lobby.links.profile;
    const std::string played = profile.gameplay_character_id();
    const std::string_view position = profile.primary_position();
    // On a page 1600 wide the right column starts at 800 and is 752 wide, which gives two buttons
    // of 369 with 14 between them.
    const float left = 0.49f * page.w, x = left + 16, width = page.w - 48 - x, half = (width - 14) / 2;
    page.label(std::string(character_of(played).name), {64, 126, left - 128, 60}, 42);
    page.muted(position_of(played) + "  /  주포지션", {64, 184, left - 128, 36}, 22);
    page.stage({48, 232, left - 62, page.h - 380});
    // Starts 16 above the stage but ends at the same height, page.h - 148, so his feet stay on the
    // lit floor while his head may rise over it.
    page.show(page.lobby.previews->player(played), {52, 216, left - 70, page.h - 364});
    page.muted("드래그로 회전", {52, page.h - 142, left - 70, 34}, 19, Align::middle);

    page.muted("ROSTER", {x, 126, width, 32}, 20);
    float y = 166;
    for (const std::string_view id : DemoProfile::playable_character_ids()) {
        roster_row(page, id, {x, y, width, 60});
        // The rows move y on, and the texts on the role and position hang below the last one: six
        // rows leave it at 562. The buttons are placed from the foot of the page instead, so they
        // do not move with the roster.
        y += 66;
    }
    page.label(std::string(character_of(played).role), {x, y + 4, width, 36}, 22);
    // Only picks the text: pitcher and catcher keep their position, the others may change it.
    const bool fixed = position == "P" || position == "C";
    page.muted(std::string("주포지션 +3% · ") + (fixed ? "투수·포수 전담" : "야수 포지션 변경 가능"), {x, y + 38, width, 32}, 20);

    const float foot = page.h - 248;
    page.link("의상·장비", {x, foot, half, 62}, "appearance");
    page.link("장비 장착", {x + half + 14, foot, half, 62}, "equipment", "primary");
    page.link("능력치 강화", {x, foot + 74, half, 62}, "upgrades");
    page.link("프로필 수정", {x + half + 14, foot + 74, half, 62}, "identity");
}

// --- what he wears

namespace {

// The id serves twice, as the key under which the profile holds the gear and as the slot named by
// the shop's items. The filter is the shop shelf to open for it.
struct Slot {
    std::string_view id, name, filter;  // of the shop
};
// Also the order on the page, two to a row, so the twelve fill the six rows that equipment() makes
// room for. The table is static, which lets handlers keep references to its entries.
constexpr Slot SLOTS[] = {{"bat", "배트", "bat_glove"},
                          {"glove", "글러브", "bat_glove"},
                          {"catcher_set", "포수 장비", "catcher"},
                          {"batting_gloves", "타격장갑", "batting"},
                          {"sliding_mitt", "슬라이딩 미트", "running"},
                          {"elbow_guard", "팔꿈치 가드", "batting"},
                          {"leg_guard", "정강이·발등 가드", "batting"},
                          {"eyewear", "선글라스", "accessory"},
                          {"wristwear", "손목 밴드", "accessory"},
                          {"cleats", "스파이크", "accessory"},
                          {"arm_sleeve", "팔토시", "accessory"},
                          {"necklace", "목걸이", "accessory"}};

std::string held(const DemoProfile& profile, std::string_view slot) {
    if (slot == "bat") return profile.equipped_bat;
    if (slot == "glove") return profile.equipped_glove;
    // Searched with find, so asking about a slot that was never used adds no entry to the profile.
    const auto worn = profile.equipped_gear.find(slot);
    return worn == profile.equipped_gear.end() ? "" : worn->second;
}

// At what the slot holds, or at the first that fits it.
void open_slot(DemoMenu& menu, const Slot& slot) {
    std::string item = held(menu.links.profile, slot.id);
    // The result is used without a check: each slot in the table needs at least one item in the
    // catalog.
    if (item.empty()) item = std::ranges::find(shop_catalog::items(), slot.id, &ShopItem::slot)->id;
    lobby_pages::open_shop(menu, "equipment", slot.filter, item);
}

// Bat and glove are changed for the ones that everybody has; all else comes off.
ProfileResult take_off(DemoProfile& profile, std::string_view slot) {
    // What is no gear slot is taken for the bat or the glove, and any id but the bat's gets the
    // default glove. These two are never left bare.
    if (shop_catalog::gear_slot(slot)) return profile.shop_unequip(slot);
    return profile.shop_equip(slot == "bat" ? "bat_natural" : "glove_default");
}

void slot_card(PageSheet& page, const Slot& slot, const PageSheet::Rect& place) {
    DemoMenu& menu = page.lobby;
    // Null when the slot holds nothing that the catalog has; the card then says that nothing is
    // chosen.
    const ShopItem* const item = shop_catalog::find(held(menu.links.profile, slot.id));
    // The two defaults are what take_off would put on, so removing them would change nothing and
    // the button is left out.
    const bool removable = item && item->id != "bat_natural" && item->id != "glove_default";
    const float x = place.position.x, y = place.position.y + 26, height = place.size.y - 26;
    page.muted(std::string(slot.name), {x, place.position.y, place.size.x, 24}, 18);
    // The 96 given up are the remove button of 88 and a gap of 8. On a card 461 wide the main
    // button ends at 365 and the other starts at 373.
    page.button(item ? std::string(item->name) : "선택 안 함", {x, y, place.size.x - (removable ? 96 : 0), height},
                [&menu, &slot] { open_slot(menu, slot); })
        .accessible_name = slot.name;
    if (!removable) return;
    page.button("해제", {place.end().x - 88, y, 88, height},
                [&menu, &slot] { menu.change_gear(take_off(menu.links.profile, slot.id)); }, "ghost").set_font_size(19);
}

// Won by coming by, it colours whatever glove he wears.
void navy_button(PageSheet& page, const PageSheet::Rect& place) {
    DemoMenu& menu = page.lobby;
    const bool worn = !menu.links.profile.equipped_skin.empty();
    // One button for both ways. The handler keeps the state that the text was chosen by, so a
    // press does what the button says.
    page.button(worn ? "기본 글러브로" : "네이비 글러브 착용", place, [&menu, worn] {
        menu.transact(menu.links.profile.equip_skin(worn ? "" : attendance_rewards::SKIN));
    });
}

}  // namespace

void lobby_pages::player_tabs(PageSheet& page) {
    page.tabs({{"선수 선택", "players"}, {"장비", "equipment"}, {"의상·장비", "appearance"}});
}

void lobby_pages::equipment(PageSheet& page) {
    DemoMenu& menu = page.lobby;
    const DemoProfile& profile = menu.links.profile;
    const std::string played = profile.gameplay_character_id();
    const float left = 0.38f * page.w, width = (page.w - left - 70) / 2;
    const bool has_navy = profile.cosmetic_unlocks.contains(attendance_rewards::SKIN);
    // The extra button needs 74 more at the foot. Stage, player and name are all measured from
    // here, so they give way together: on a page 900 high the foot goes from 726 up to 652.
    const float foot = page.h - (has_navy ? 248 : 174);
    player_tabs(page);
    page.stage({40, 224, left - 60, foot - 286});
    page.show(menu.previews->player(played), {40, 212, left - 60, foot - 274});
    page.label(std::string(character_of(played).name), {40, foot - 56, left - 60, 44}, 26, game_ui::TEXT,
               Align::middle);
    if (has_navy) navy_button(page, {48, foot, left - 76, 64});
    page.button(std::string("슬라이딩 미트 · ") + (profile.gear_options.sliding_hand == "L" ? "왼손" : "오른손"),
                {48, page.h - 174, left - 76, 64}, [&menu] { menu.transact(menu.links.profile.cycle_sliding_hand()); });

    // Shares the height between 216 and page.h - 108 among six rows. On a page 900 high a row is
    // 96 and a card 86; its caption takes 26, which leaves buttons of 60.
    const float pitch = (page.h - 108 - 216) / 6;
    for (size_t i = 0; i < std::size(SLOTS); ++i) {
        // The remainder picks the column and the quotient the row: slot 3 stands on the right of
        // the second row.
        slot_card(page, SLOTS[i], {left + float(i % 2) * (width + 22), 216 + float(i / 2) * pitch, width, pitch - 10});
    }
}
