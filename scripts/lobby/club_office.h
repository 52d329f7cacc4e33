// The club pages' way to the club server, and what passes between it and the player's purse.
#pragma once

#include <string>

#include "engine/io/json_fwd.h"

class ClubApi;
class ClubPanel;
class DemoMenu;

namespace club_office {

ClubApi& api(DemoMenu& menu);  // one for the run, from its first use on

// Where clubs meet, over the lobby. It keeps its connection while it is closed.
void open_panel(DemoMenu& menu);
ClubPanel* shown_panel(const DemoMenu& menu);

struct Terms {
    int64_t price = 0;             // diamonds
    std::string too_poor, message; // when he has not as many beside what he is already spending; once it is done
};
// Asks the server for what costs or brings diamonds, and enters it once, whatever breaks off meanwhile.
void deal(DemoMenu& menu, const std::string& operation, const engine::Json& fields, const Terms& terms);
// Asks what came of deals that were not answered, and how his club stands.
void refresh(DemoMenu& menu);

}  // namespace club_office
