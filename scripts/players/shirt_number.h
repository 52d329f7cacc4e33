// The number on the back of a player's shirt, over whatever colours he wears, and with it the man: each has skin and
// hair of his own. Who plays has a number, no two in a team the same; umpires and coaches have none.
#pragma once

#include "engine/scene/node.h"

namespace shirt_number {

// Of the man who bats in this place (0..8) of his team's order, or waits on its bench (9, 10). The first one at home is
// the user's.
int of(bool opponent, int place);
// On every body below the node, and on the node itself.
void wear(engine::Node* body, int number);

}  // namespace shirt_number
