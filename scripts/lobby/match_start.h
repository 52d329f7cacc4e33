// The road from the ready page into a match: whoever has no name yet registers, a pitcher checks his four pitches, and
// the two clubs stand on the screen for a moment.
#pragma once

#include <string>

#include "scripts/lobby/destinations.h"

class DemoMenu;
struct MatchCheckpoint;

namespace match_start {

void begin(DemoMenu& menu, const Destination& match);
const char* way_on(const MatchCheckpoint& left);  // what there is to do with a match that was left; as shown
std::string difficulty_text(const DemoMenu& menu, int chosen);  // and that it is a step harder

}  // namespace match_start
