// Coins for diamonds, the price list of diamonds, and the box that asks once more before anything is spent.
#include "engine/core/text.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/lobby/lobby_pages.h"
#include "scripts/lobby/page_sheet.h"
#include "scripts/profile/monetization_catalog.h"

using namespace engine;
using monetization_catalog::CoinPack;
using monetization_catalog::DiamondPack;

static std::string made_up_of(const DiamondPack& pack) {
    return format("기본 %d + 보너스 %d", int(pack.paid), int(pack.bonus));
}

// Lays out the coin packs in one row and the diamond packs in a grid of three columns below it. A
// press on a card pays for nothing: it hands the pack's id to the menu, and purchase_box then
// looks that id up and puts the question.
void lobby_pages::exchange(PageSheet& page) {
    DemoMenu& menu = page.lobby;
    // Three cards fit between margins of 48 with two gaps of 24, and 144 is the sum of these. On a
    // page 1600 wide a card is about 485 wide and the next begins about 509 further on.
    const float width = (page.w - 144) / 3, pitch = width + 24;
    page.muted("코인은 능력치 강화 전용 · 캐릭터·장비·구종 카드는 다이아 구매", {48, 206, page.w - 96, 36}, 21);
    page.label("다이아 → 코인", {48, 244, page.w - 96, 44}, 27);
    float x = 48;
    for (const CoinPack& pack : monetization_catalog::COIN_PACKS) {
        page.panel({x, 290, width, 146});
        page.label(grouped(pack.coins) + " 코인", {x + 20, 298, width - 40, 44}, 29);
        page.muted(format("%d 다이아 사용", int(pack.diamonds)), {x + 20, 340, width - 40, 34}, 20);
        // The handler runs long after this loop has ended, so it relies on the catalogue's entries
        // staying where they are. The button is disabled when there are fewer diamonds than the
        // pack costs; exactly enough leaves it open.
        page.button("교환", {x + 20, 380, width - 40, 48}, [&menu, &pack] { menu.ask(pack.id); }, "primary")
            .set_disabled(menu.links.profile.diamonds < pack.diamonds);
        x += pitch;
    }
    page.label("다이아 충전 · 판매 준비 중", {48, 452, page.w - 96, 44}, 27);
    for (size_t i = 0; i < monetization_catalog::DIAMOND_PACKS.size(); ++i) {
        const DiamondPack& pack = monetization_catalog::DIAMOND_PACKS[i];
        // Whole-number division gives the row and the remainder gives the column. Index 4 lands in
        // column 1 of row 1, at x = 48 + pitch and y = 652.
        const Vec2 at(48 + pitch * float(i % 3), 502 + 150 * float(i / 3));
        page.panel({at, {width, 138}});
        page.label(grouped(pack.paid + pack.bonus) + " 다이아", {at + Vec2(20, 6), Vec2(width - 40, 42)}, 27);
        page.muted(made_up_of(pack), {at + Vec2(20, 46), Vec2(width - 40, 32)}, 19);
        // Open whatever the balance is, because the box behind it describes the pack and has no
        // button that pays.
        page.button("KRW " + grouped(pack.krw) + " · 상품 정보", {at + Vec2(20, 82), Vec2(width - 40, 48)},
                    [&menu, &pack] { menu.ask(pack.id); });
    }
    // Comes last, after the cards that it covers.
    purchase_box(page);
}

// --- the box

// Closed before anything is paid, so a second press finds nothing to pay for.
static void answers(PageSheet& box, const char* yes, bool affordable, std::function<ProfileResult(DemoProfile&)> pay) {
    DemoMenu& menu = box.lobby;
    box.button("취소", {30, 346, 300, 64}, [&menu] { menu.ask({}); });
    // The handler owns the payment, moved in, because it outlives this call. What it refers to
    // must outlive the button too, which is why the callers capture the catalogue entry and not a
    // local.
    box.button(yes, {350, 346, 320, 64}, [&menu, pay = std::move(pay)] {
        if (menu.state.shop.asked.empty()) return;
        menu.ask({});
        // The payment itself happens inside pay, on the profile; the menu is handed the result,
        // good or bad.
        menu.transact(pay(menu.links.profile));
    }, "primary").set_disabled(!affordable);
}

// What is left afterwards, or how much he lacks.
static void balance(PageSheet& box, const char* afterwards, int64_t left) {
    // The sign is dropped here because the row's heading carries it: -30 reads as a lack of 30,
    // while 0 still counts as what is left afterwards.
    const std::string amount = grouped(std::abs(left)) + " " + std::string(shop_catalog::CURRENCY_NAME);
    box.row(left < 0 ? "부족한 다이아" : afterwards, amount, {30, 216}, 640);
}

// With 70 diamonds and a pack that costs 100, left is -30: the balance row then names the lack and
// the paying button is disabled. The same number feeds both, so they can't disagree.
static void ask_for(PageSheet& box, const CoinPack& pack) {
    const int64_t left = box.lobby.links.profile.diamonds - pack.diamonds;
    box.label(grouped(pack.coins) + " 코인 교환", {30, 96, 640, 50}, 32);
    box.row("사용 다이아", std::to_string(pack.diamonds), {30, 156}, 640);
    balance(box, "교환 후 다이아", left);
    box.muted("코인은 능력치 강화에만 사용할 수 있습니다.", {30, 284, 640, 44}, 20);
    answers(box, "교환", left >= 0,
            [&pack](DemoProfile& profile) { return profile.exchange_diamonds_for_coins(pack.id); });
}

static void ask_for(PageSheet& box, const ShopItem& item) {
    // The balance is asked for by item id, where the coin exchange above reads the diamonds
    // directly.
    const int64_t left = box.lobby.links.profile.shop_balance(item.id) - item.price;
    box.label(std::string(item.name), {30, 96, 640, 50}, 32);
    box.row("가격", grouped(item.price) + " " + std::string(shop_catalog::CURRENCY_NAME), {30, 156}, 640);
    balance(box, "구매 후 잔액", left);
    box.muted("기본 충전 단가 기준 KRW " + grouped(monetization_catalog::reference_krw(item.price)) + " 상당",
              {30, 284, 640, 44}, 20);
    // Like the coin exchange, this passes the id on and lets the profile carry out the purchase.
    answers(box, "구매", left >= 0, [&item](DemoProfile& profile) { return profile.shop_buy(item.id); });
}

// Has a closing button alone and doesn't go through answers, so nothing can be paid from here.
static void tell_of(PageSheet& box, const DiamondPack& pack) {
    box.label(grouped(pack.paid + pack.bonus) + " 다이아 · KRW " + grouped(pack.krw), {30, 106, 640, 50}, 32);
    box.muted(made_up_of(pack) + " 다이아", {30, 172, 640, 44}, 22);
    box.muted("예정 가격 · 현금 결제는 아직 열리지 않았습니다.", {30, 226, 640, 44}, 22);
    box.button("닫기", {30, 346, 640, 64}, [&menu = box.lobby] { menu.ask({}); }, "primary");
}

// Looks the asked id up in the three catalogues and builds the matching box, or nothing if none of
// them knows it. An item is tried before a coin pack, and a coin pack before a diamond pack, so
// that order decides should an id ever be in two of them.
void lobby_pages::purchase_box(PageSheet& page) {
    DemoMenu& menu = page.lobby;
    const std::string& asked = menu.state.shop.asked;
    const ShopItem* const item = shop_catalog::find(asked);
    const CoinPack* const coins = monetization_catalog::coin_pack(asked);
    const DiamondPack* const diamonds = monetization_catalog::diamond_pack(asked);
    if (!item && !coins && !diamonds) return;
    ColorRect& veil = page.paper.make<ColorRect>("Veil", Color(0, 0, 0, 0.78f));  // keeps fingers from the page
    veil.set_rect(menu.whole_view());
    // The veil lies at 20 and the box at 21, so the box stays above the veil and its buttons can
    // be pressed.
    veil.set_z(20);
    const Vec2 size(700, 440);
    Panel& panel = page.paper.make<Panel>("Box", ui_kit::panel(game_ui::SURFACE, 2, game_ui::LINE));
    // Centred: on a page of 1600 by 900 the corner is at 450, 230.
    panel.set_rect({(Vec2(page.w, page.h) - size) / 2.0f, size});
    panel.set_z(21);
    // The box gets a sheet of its own, so the positions used by ask_for, tell_of and answers count
    // from the box's corner. A row 640 wide that starts at 30 leaves 30 free on the right of the
    // 700.
    PageSheet box(menu, panel);
    box.title(item ? "구매 확인" : "상품 정보", {30, 24}, 640);
    if (item) ask_for(box, *item);
    else if (coins) ask_for(box, *coins);
    else tell_of(box, *diamonds);
}
