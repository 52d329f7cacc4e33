#include "scripts/lobby/club_office.h"

#include <algorithm>

#include "engine/core/random.h"
#include "engine/core/text.h"
#include "engine/io/json.h"
#include "engine/os/device.h"
#include "scripts/lobby/club_panel.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/network/club_api.h"

using namespace engine;

namespace club_office {

ClubApi& api(DemoMenu& menu) {
    if (auto* const known = menu.find_first<ClubApi>()) return *known;
    ClubApi& made = menu.add(std::make_unique<ClubApi>());
    const auto club_is_shown = [&menu] { return menu.visible() && menu.state.page.starts_with("club"); };
    made.updated.connect(menu, [&menu, club_is_shown] {
        if (club_is_shown()) menu.rebuild();
    });
    made.failed.connect(menu, [&menu, club_is_shown](const std::string& message) {
        if (club_is_shown()) menu.show_toast(message);
    });
    made.signed_up.connect(menu, [&menu](const std::string& club) { menu.show_toast("드래프트 영입: " + club); });
    return made;
}

void open_panel(DemoMenu& menu) {
    if (auto* const known = menu.parent()->find_first<ClubPanel>()) return known->open();
    auto panel = std::make_unique<ClubPanel>();
    panel->setup(&menu.links.profile, ClubPanel::configured_endpoint());
    menu.parent()->add(std::move(panel));
}

ClubPanel* shown_panel(const DemoMenu& menu) {
    auto* const panel = menu.parent()->find_first<ClubPanel>();
    return panel && panel->visible() ? panel : nullptr;
}

static void enter(DemoMenu& menu, const ClubDeal& deal, ClubApi::Outcome outcome, const Json& reply) {
    if (outcome == ClubApi::Outcome::unknown) return;
    const bool done = outcome == ClubApi::Outcome::done;
    const int64_t brought = std::max<int64_t>(0, json::whole(json::at(reply, "diamonds")));
    const ProfileResult result =
        menu.links.profile.end_club_deal(deal, done ? std::optional(brought) : std::nullopt);
    const std::string gain = brought > 0 ? format("구단 보상 다이아 +%d", int(brought)) : "";
    const std::string message = result.ok && result.message.empty() && done ? gain : result.message;
    if (!message.empty()) menu.show_toast(message);
    if (done) api(menu).refresh();
}

static void ask_outcome(DemoMenu& menu, const ClubDeal& deal) {
    api(menu).deal("outcome", deal.id, Json::object(), [&menu, deal](ClubApi::Outcome outcome, const Json& reply) {
        enter(menu, deal, outcome, reply);
    });
}

void deal(DemoMenu& menu, const std::string& operation, const Json& fields, const Terms& terms) {
    if (files::user_root_state() != Error::ok) return menu.show_toast("저장되지 않는 게임");  // it would be lost
    DemoProfile& profile = menu.links.profile;
    ClubApi& clubs = api(menu);
    int64_t promised = 0;
    bool waits = clubs.dealing();
    for (const ClubDeal& open : profile.club_deals) {
        if (open.account != clubs.account()) continue;
        promised += open.price;
        waits = waits || open.price <= profile.diamonds;  // else it is done, and he has yet to pay
    }
    if (waits) {
        refresh(menu);
        return menu.show_toast("앞선 요청의 답을 기다리고 있어요");
    }
    if (terms.price > 0 && profile.diamonds - promised < terms.price) return menu.show_toast(terms.too_poor);

    Random any;
    any.seed_from_system();
    const ClubDeal deal{format("%lld_%u", static_cast<long long>(clocks::unix_seconds() * 1e6), any.next()),
                        clubs.account(), terms.price, terms.message};
    const ProfileResult kept = profile.begin_club_deal(deal);
    if (!kept.ok) return menu.show_toast(kept.message);
    clubs.deal(operation, deal.id, fields, [&menu, deal](ClubApi::Outcome outcome, const Json& reply) {
        if (outcome == ClubApi::Outcome::unknown) ask_outcome(menu, deal);  // the line broke: it may have been done
        else enter(menu, deal, outcome, reply);
    });
}

void refresh(DemoMenu& menu) {
    ClubApi& clubs = api(menu);
    clubs.meet_server();
    if (clubs.registered() && !clubs.dealing()) {
        for (const ClubDeal& open : std::vector(menu.links.profile.club_deals)) {
            if (open.account == clubs.account()) ask_outcome(menu, open);
        }
    }
    clubs.refresh();
}

}  // namespace club_office
