// What can be had: every category of the shop with little and with everything, the boxes over it, the daily reward.
#include "screens/lobby_stage.h"
#include "scripts/lobby/lobby_pages.h"
#include "scripts/profile/monetization_catalog.h"

SCREEN(shop) {
    LobbyStage scene(stage);
    auto& [profile, season, career, lobby] = scene;
    // A fixed time, 20000 whole days of 86400 seconds, so that what hangs on the profile's clock
    // comes out alike in each run.
    profile.clock = [] { return int64_t(86400) * 20000; };
    lobby.show_home();
    const auto box = [&](const std::string& state, std::string_view id) {
        stage.state(state, [&] { lobby.ask(id); });
        // The empty id puts the question away, so that it does not lie over the next state.
        lobby.ask({});
    };
    const auto show = [&](const std::string& who, const ShopItem& item) {
        stage.state(who + std::string(item.id), [&] { lobby_pages::open_shop(lobby, item.category, "all", item.id); });
    };

    for (const ShopItem& item : shop_catalog::items()) show("new_", item);
    stage.state("new_currency", [&] { lobby.open_page("exchange"); });
    lobby_pages::open_shop(lobby, "equipment", "batting");
    box("cannot_buy", "batting_gloves_burgundy");

    // The states with little have to come before this: from here on the profile owns nearly the
    // whole catalog.
    profile.diamonds = DemoProfile::DIAMOND_LIMIT;
    profile.gold = DemoProfile::GOLD_LIMIT;
    for (const ShopItem& item : shop_catalog::items()) {
        // Left unbought, so that the "buy" box below still has something to offer.
        if (item.id != "pitch_card_10") profile.shop_buy(item.id);
        if (shop_catalog::gear_slot(item.slot)) profile.shop_equip(item.id);
    }
    for (const char* id : {"bat_royal_05", "cleats_burgundy", "pitch_card_14", "char_power_slugger"}) {
        show("rich_", *shop_catalog::find(id));  // worn, to take off, to be thrown, to play
    }
    lobby_pages::open_shop(lobby, "pitch", "all", "pitch_card_10");
    box("buy", "pitch_card_10");
    lobby.open_page("exchange");
    box("exchange", monetization_catalog::COIN_PACKS.back().id);
    box("price", monetization_catalog::DIAMOND_PACKS.back().id);

    for (int day = 0; day <= 7; ++day) {
        // One day further each time, from 20001 to 20008, so that the claims fall on consecutive
        // days. The day is copied, since the clock outlives this pass of the loop.
        profile.clock = [day] { return int64_t(86400) * (20001 + day); };
        stage.state("day_" + std::to_string(day), [&] { lobby.open_page("attendance"); lobby.rebuild(); });
        profile.claim_attendance();
        if (day == 0 || day == 6) stage.state("claimed_" + std::to_string(day), [&] { lobby.rebuild(); });
    }
}
