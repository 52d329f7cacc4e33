#include "scripts/runtime/read_stadium.h"

#include "scripts/characters/player.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/match/demo_match.h"
#include "scripts/practice/catching.h"
#include "scripts/runtime/stadium.h"

// The modes and the first-person cameras are told here as soon as the root has them.
ReadStadium read_stadium(Stadium& root) {
    return [stadium = engine::Handle<Stadium>(root)] {
        StadiumState now;
        if (!stadium) return now;
        now.runtime_ready = stadium->runtime_ready;
        now.lobby_visible = stadium->demo_menu && stadium->demo_menu->visible();
        if (stadium->walker) now.fielder_camera = stadium->walker->camera;
        if (stadium->catching) now.catching_camera = stadium->catching->camera;
        if (const DemoMatch* match = stadium->demo_match) {
            now.match = match->active;
            now.match_frozen = match->frozen;
            now.match_pitching = match->phase == MatchPhase::pitch;
            now.user_at_bat = match->active && match->user_team_bats();
        }
        return now;
    };
}
