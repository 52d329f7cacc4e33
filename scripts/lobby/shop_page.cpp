// The shop: one item large, and five small ones to choose from. What is bought is asked for again first
// (exchange_page).
#include <algorithm>
#include <cmath>

#include "engine/core/text.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/lobby/lobby_pages.h"
#include "scripts/lobby/page_sheet.h"
#include "scripts/lobby/pitch_card_art.h"
#include "scripts/lobby/previews.h"
#include "scripts/players/equipment_collection.h"
#include "scripts/profile/monetization_catalog.h"

using namespace engine;

namespace {

constexpr int A_ROW = 5;  // items at once

// A tab's text and the id behind it, which is compared with the shop's state and with the category
// or group of the items.
struct Choice {
    const char *name, *id;
};
constexpr Choice CATEGORIES[] = {{"장비", "equipment"}, {"캐릭터", "character"}, {"구종 카드", "pitch"}};
constexpr Choice GROUPS[] = {{"전체", "all"},     {"배트·글러브", "bat_glove"}, {"포수", "catcher"},
                             {"타격", "batting"}, {"주루", "running"},          {"꾸미기", "accessory"}};

// Gives the items of the chosen category in catalogue order. The filter counts for equipment
// alone, so one left over from there does not empty the other categories. The pointers lead into
// the catalogue itself, which must outlive them.
std::vector<const ShopItem*> offered(const LobbyState::Shop& shop) {
    std::vector<const ShopItem*> items;
    for (const ShopItem& item : shop_catalog::items()) {
        const bool filtered = shop.category == "equipment" && shop.filter != "all" && item.group != shop.filter;
        if (item.category == shop.category && !filtered) items.push_back(&item);
    }
    return items;
}

// The first item of the page is chosen with it.
void turn_to(DemoMenu& menu, int page) {
    menu.state.shop.page = page;
    // With nothing selected, shop() finds no match in its list and takes the first item of the
    // page during the rebuild.
    menu.state.shop.selected.clear();
    menu.rebuild();
}

// Who was at the exchange finds the wares as he left them.
void open_category(DemoMenu& menu, const char* id) {
    // Has to be worked out before the next two lines change both the category and the page it
    // looks at. Pressing the tab of a category already open in the shop is no return, so that goes
    // to the first page.
    const bool left = menu.state.page == "exchange" && menu.state.shop.category == id;
    menu.state.shop.category = id;
    menu.swap_page("shop");
    if (!left) turn_to(menu, 0);
}

void category_tabs(PageSheet& page) {
    DemoMenu& menu = page.lobby;
    const bool exchanges = menu.state.page == "exchange";
    float x = 48;
    for (const Choice& category : CATEGORIES) {
        // The state still holds a category while the exchange is open, so exchanges is asked too;
        // otherwise two tabs would be lit.
        page.tab(category.name, {x, 130, 208, 62}, !exchanges && menu.state.shop.category == category.id,
                 [&menu, id = category.id] { open_category(menu, id); });
        x += 220;
    }
    page.tab("재화", {x, 130, 208, 62}, exchanges, [&menu] { menu.swap_page("exchange"); });
    page.line({48, 198, page.w - 96, 1});
}

void group_tabs(PageSheet& page) {
    DemoMenu& menu = page.lobby;
    const float pitch = (page.w - 96) / float(std::size(GROUPS));
    float x = 48;
    for (const Choice& group : GROUPS) {
        page.tab(group.name, {x, 214, pitch - 8, 52}, menu.state.shop.filter == group.id, [&menu, id = group.id] {
            // Another group means another list, so the page number and the selection start afresh.
            menu.state.shop.filter = id;
            turn_to(menu, 0);
        });
        x += pitch;
    }
}

// In a light before which black wares stand out, too.
void show(PageSheet& page, const ShopItem& item, const PageSheet::Rect& place) {
    game_ui::gradient(page.paper, place, Color(0.52f, 0.59f, 0.64f, 0.75f), Color(0.2f, 0.25f, 0.29f, 0.75f));
    page.stage(place);
    // A pitch card is drawn flat and needs no studio; everything else comes from the kept 3D
    // scenes.
    if (item.slot == "pitch_card") {
        const bool owned = page.lobby.links.profile.shop_owns(item.id);
        page.paper.make<PitchCardArt>("PitchCard", item.pitch_kind, owned).set_rect(place);
    } else {
        page.show(page.lobby.previews->item(item.id), place);
    }
}

void eyebrow(PageSheet& page, const ShopItem& item, const PageSheet::Rect& place) {
    // The order decides: cards and characters get their fixed words before rarity is looked at,
    // and only equipment that has a rarity is written in its colour.
    if (item.slot == "pitch_card") page.muted("PITCH COLLECTION", place, 19);
    else if (item.category == "character") page.muted("PLAYER ROSTER", place, 19);
    else if (item.rarity.empty()) page.muted("EQUIPMENT", place, 19);
    else page.label(std::string(equipment_collection::rarity_name(item)) + " · 장비", place, 19,
                    equipment_collection::rarity_color(item));
}

std::string ratings(const ProfileStats& of) {
    // Ratings are shares, rounded because 0.57 * 100 comes out just below 57 and a plain cast
    // would show 56.
    const auto percent = [](double rating) { return int(std::lround(rating * 100)); };
    return format("컨택 %d   주루 %d   파워 %d   송구 %d", percent(of.contact), percent(of.run), percent(of.power),
                  percent(of.arm));
}

// The one thing that can be done with the item now.
void action(PageSheet& page, const ShopItem& item, const PageSheet::Rect& place) {
    DemoMenu& menu = page.lobby;
    DemoProfile& profile = menu.links.profile;
    const auto button = [&](const char* text, PageSheet::Do act) -> Button& {
        return page.button(text, place, std::move(act), "primary");
    };
    // The cases build on one another: what is not owned can only be asked for, a card is arranged
    // on its own page, and only then does it matter whether the item is worn. The item is held by
    // reference, as it belongs to the catalogue and not to the page.
    if (!profile.shop_owns(item.id)) {
        button(item.price == 0 ? "무료 영입" : "구매하기", [&menu, &item] { menu.ask(item.id); });
    } else if (item.slot == "pitch_card") {
        page.link("구종 편성", place, "pitch_loadout", "primary");
    } else if (!profile.shop_is_equipped(item.id)) {
        // What is worn can be taken off only in a gear slot. Anything else equipped ends in the
        // disabled button, as it is changed by equipping another in its place.
        button("장착", [&menu, &item] { menu.change_gear(menu.links.profile.shop_equip(item.id)); });
    } else if (shop_catalog::gear_slot(item.slot)) {
        button("해제", [&menu, &item] { menu.change_gear(menu.links.profile.shop_unequip(item.slot)); });
    } else {
        button("장착 중", {}).set_disabled(true);
    }
}

void chosen_item(PageSheet& page, const ShopItem& item, float top) {
    const DemoProfile& profile = page.lobby.links.profile;
    // The picture ends 342 above the foot of the page wherever it begins, which leaves 34 before
    // the cards. With top 282 on a page 1080 high it is 456 high, and the price stands at 686.
    const float high = page.h - top - 342, x = 0.56f * page.w, width = page.w - x - 64, price = top + high - 52;
    show(page, item, {48, top, x - 72, high});
    eyebrow(page, item, {x, top, width, 30});
    page.label(std::string(item.name), {x, top + 32, width, 50}, 35);
    page.muted(std::string(item.detail), {x, top + 86, width, 64}, 21).set_fit(Label::Fit::wrap);
    if (item.category == "character")
        page.label(ratings(profile.stats(item.value, false)), {x, top + 168, width, 36}, 22);
    const bool owned = profile.shop_owns(item.id);
    page.label(owned ? "보유 중" : format("%d 다이아", int(item.price)), {x, price, width / 2, 36}, 26);
    // A price with no sum in won, such as that of a free item, gets the words for what is provided
    // from the start.
    const int64_t won = monetization_catalog::reference_krw(item.price);
    page.muted(won > 0 ? "KRW " + grouped(won) + " 상당" : "기본 제공", {x, price + 36, width / 2, 26}, 17);
    action(page, item, {x + 0.52f * width, price + 2, 0.48f * width, 64});
}

// A small button for one item. Pressing it only selects: the rebuild then shows the item large
// above.
void card(PageSheet& page, const ShopItem& item, const PageSheet::Rect& place) {
    DemoMenu& menu = page.lobby;
    Button& button = page.button("", place, [&menu, &item] {
        menu.state.shop.selected = item.id;
        menu.rebuild();
    }, "row", menu.state.shop.selected == item.id);
    // The button has no text of its own, since the labels are laid on it separately, so its name
    // has to be given here.
    button.accessible_name = item.name;
    // A second sheet that draws into the button, so all places from here on count from the
    // button's corner and on.w is its width.
    PageSheet on(menu, button);
    const float width = on.w - 36;
    const bool is_pitch = item.slot == "pitch_card", is_player = item.category == "character";
    on.label(std::string(item.name), {18, 10, width, 58}, 21).set_fit(Label::Fit::wrap);
    const bool owned = menu.links.profile.shop_owns(item.id);
    const PageSheet::Rect picture(on.w - 104, 50, 94, 94), kind(18, 74, width - 80, 36);
    // Only an owned character gets a portrait; for the others a plain glyph does, which spares
    // making a model that would then be kept. Gear uses the small still sample, not the large
    // scene shown above.
    if (is_pitch) on.paper.make<PitchCardArt>("PitchCard", item.pitch_kind, owned).set_rect(picture);
    else if (!is_player) on.show(menu.previews->sample(item.id), picture);
    else if (owned) on.show(menu.previews->portrait(std::string(item.value)), picture);
    else on.glyph("player", {on.w - 76, 78, 48, 48}, game_ui::MUTED);  // as in the roster
    if (item.rarity.empty()) on.muted(is_pitch ? "구종 카드" : is_player ? "포지션 선수" : "외형 장비", kind, 17);
    else on.label(std::string(equipment_collection::rarity_name(item)) + " · 외형", kind, 17,
                  equipment_collection::rarity_color(item));
    on.muted(owned ? "보유" : format("%d 다이아", int(item.price)), {18, 110, width, 36}, 21);
}

}  // namespace

// Opens the shop at a given item from another page. The state is filled first, because both the
// list of items and the page are made from it.
void lobby_pages::open_shop(DemoMenu& menu, std::string_view category, std::string_view filter, std::string_view item) {
    LobbyState::Shop& shop = menu.state.shop;
    shop.category = category;
    shop.filter = filter;
    shop.selected = item;
    const auto items = offered(shop);
    const auto found = std::ranges::find(items, item, &ShopItem::id);
    // Whole division gives the page: the item at index 7 is on page 1. An item that is not in the
    // list leads to page 0.
    shop.page = found == items.end() ? 0 : int(found - items.begin()) / A_ROW;
    menu.open_page("shop");
    menu.rebuild();
}

void lobby_pages::shop(PageSheet& page) {
    DemoMenu& menu = page.lobby;
    LobbyState::Shop& shop = menu.state.shop;
    category_tabs(page);
    // The exchange shares the tabs above and draws the rest itself.
    if (menu.state.page == "exchange") return exchange(page);
    if (shop.category == "equipment") group_tabs(page);

    const auto items = offered(shop);
    // Needed before the sums below, which take for granted at least one item to select.
    if (items.empty()) return;
    // Pages count from 0: 10 items give a last page of 1, 11 items give 2. The clamp then pulls
    // back a page number left from a longer list.
    const int last = (int(items.size()) - 1) / A_ROW;
    shop.page = std::clamp(shop.page, 0, last);
    const size_t first = size_t(shop.page * A_ROW), end = std::min(first + A_ROW, items.size());
    // The whole list is searched, not just this page, so a selection on another page stays.
    // Whatever is selected afterwards comes from the catalogue, so the find below has a result.
    if (std::ranges::find(items, shop.selected, &ShopItem::id) == items.end()) shop.selected = items[first]->id;
    const ShopItem& selected = *shop_catalog::find(shop.selected);
    // Equipment has a second row of tabs that ends at 266, so its picture starts 60 lower.
    chosen_item(page, selected, shop.category == "equipment" ? 282 : 222);

    // Five cards with four gaps of 8 between two margins of 48 use up the 128.
    const float width = (page.w - 128) / A_ROW;
    for (size_t i = first; i < end; ++i)
        card(page, *items[i], {48 + float(i - first) * (width + 8), page.h - 308, width, 154});

    const float y = page.h - 146;
    // The target page is worked out now and copied. Both arrows are disabled at their ends, so
    // they never ask for a page outside 0 to last.
    page.button("‹", {48, y, 78, 50}, [&menu, to = shop.page - 1] { turn_to(menu, to); }).set_disabled(shop.page == 0);
    page.muted(format("%d / %d", shop.page + 1, last + 1), {136, y, 126, 50}, 22, Align::middle);
    page.button("›", {272, y, 78, 50}, [&menu, to = shop.page + 1] { turn_to(menu, to); })
        .set_disabled(shop.page == last);
    const char* note = selected.slot == "pitch_card"     ? "구매한 구종은 영구 보유 · 중복 구매 없음"
                       : selected.category == "character" ? ""
                                                          : "장비는 외형만 변경됩니다";
    page.muted(note, {400, y, page.w - 464, 50}, 20);
    purchase_box(page);
}
