#include "scripts/hud/match_graphics.h"

namespace match_graphics {

void paint(const MatchPicture&) {}

}  // namespace match_graphics

void ThrowMemory::follow(const MatchView&, double) {}
