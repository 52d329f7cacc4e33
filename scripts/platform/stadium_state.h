// What crowd, music and view kicks need to know of the running game, read anew each frame. The stadium root answers;
// what does not exist there yet stays as it is here.
#pragma once

#include <functional>

#include "engine/visual/visual_nodes.h"

struct StadiumState {
    bool runtime_ready = false;
    bool lobby_visible = false;

    bool match = false;             // one is being played
    bool match_frozen = false;
    bool match_pitching = false;    // its phase is "pitch"
    bool user_at_bat = false;       // the half being played is the user's team's
    bool field_practice = false;
    bool practice_frozen = false;

    engine::Camera* fielder_camera = nullptr;   // first person
    engine::Camera* catching_camera = nullptr;  // of catching practice
};
using ReadStadium = std::function<StadiumState()>;
