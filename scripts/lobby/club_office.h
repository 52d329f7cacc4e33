// The club pages' way to the club server, and what passes between it and the player's purse.
#pragma once

#include <string>

class ClubApi;
class ClubPanel;
class DemoMenu;
struct ProfileResult;

namespace club_office {

ClubApi& api(DemoMenu& menu);  // one for the run, from its first use on

// Where clubs meet, over the lobby. It keeps its connection while it is closed.
void open_panel(DemoMenu& menu);
ClubPanel* shown_panel(const DemoMenu& menu);

// Whether he has as much beside what he is already spending, and his purse can be written. Tells him when not.
bool can_afford(DemoMenu& menu, int64_t price, const std::string& too_poor);
// The server has done its part: enters what it brought (or cost, below zero). What cannot be saved now is entered as
// soon as it can.
void settle(DemoMenu& menu, int64_t diamonds, const std::string& message);

}  // namespace club_office
