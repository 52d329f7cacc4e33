// What the umpires get to know of a match: its calls as they fall, and in each frame how far it has come.
#pragma once

#include "scripts/practice/umpire_director.h"

class DemoMatch;

namespace match_officials {

void listen(UmpireDirector& officials, DemoMatch& match);  // once; as long as the officials live
std::optional<UmpireDirector::Match> seen(const DemoMatch* match);  // none: none is played

}  // namespace match_officials
