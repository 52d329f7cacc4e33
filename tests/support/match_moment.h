// Names a moment of a match by what its screen shows in it, for pictures of all that a player comes to.
#pragma once

#include <array>
#include <string>

#include "scripts/hud/match_view.h"

// What differs to the eye from one moment to the next.
inline std::string match_moment(const MatchView& view) {
    constexpr std::array MODES{"bench", "batting", "running", "dugout", "fielding", "catching", "pitching"};
    constexpr std::array PHASES{"idle", "ready", "pitch", "live", "award", "between", "recovery", "finished"};
    std::string name = std::string(MODES[size_t(view.mode)]) + "_" + PHASES[size_t(view.phase)];
    const auto mark = [&](bool so, const char* what) { name += so ? std::string("_") + what : ""; };
    mark(view.has_ball, "ball");
    mark(view.throwing.loading, "loading");
    mark(view.throwing.locked_base > 0, "locked");
    mark(view.throwing.committed, "thrown");
    mark(view.catch_timing.showing, "ring");
    mark(view.landing.has_value(), "fly");
    mark(view.pitcher.release.tapped, "tapped");
    mark(view.can_reach, view.hand ? "reaching" : "reach");
    mark(view.on_base > 0, "on_base");
    mark(view.way && view.way->base == 0, "home");
    mark(!view.message.empty(), "message");
    mark(!view.caster.text.empty(), "voice");
    return name;
}
