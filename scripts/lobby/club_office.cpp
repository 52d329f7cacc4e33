#include "scripts/lobby/club_office.h"

#include "scripts/lobby/club_panel.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/network/club_api.h"

namespace club_office {

static ProfileResult enter_due(DemoMenu& menu) {
    int64_t& due = menu.state.club_due;
    DemoProfile& profile = menu.links.profile;
    const ProfileResult result = due < 0 ? profile.spend_diamonds(-due) : profile.add_diamonds(due);
    if (result.ok) due = 0;
    return result;
}

ClubApi& api(DemoMenu& menu) {
    if (auto* const known = menu.find_first<ClubApi>()) return *known;
    ClubApi& made = menu.add(std::make_unique<ClubApi>());
    const auto club_is_shown = [&menu] { return menu.visible() && menu.state.page.starts_with("club"); };
    made.updated.connect(menu, [&menu, club_is_shown] {
        if (menu.state.club_due) enter_due(menu);
        if (club_is_shown()) menu.rebuild();
    });
    made.failed.connect(menu, [&menu, club_is_shown](const std::string& message) {
        if (club_is_shown()) menu.show_toast(message);
    });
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

bool can_afford(DemoMenu& menu, int64_t price, const std::string& too_poor) {
    DemoProfile& profile = menu.links.profile;
    if (profile.diamonds + menu.state.club_due - api(menu).promised() < price) {
        menu.show_toast(too_poor);
        return false;
    }
    if (profile.save_profile()) return true;
    menu.show_toast(profile.last_error);
    return false;
}

void settle(DemoMenu& menu, int64_t diamonds, const std::string& message) {
    menu.state.club_due += diamonds;
    const ProfileResult result = enter_due(menu);
    menu.show_toast(result.ok ? message : result.message);
}

}  // namespace club_office
