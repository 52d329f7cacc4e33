// What crowd, music, view kicks and the card of the controls are told of the running game.
#pragma once

#include "scripts/hud/controls_card.h"
#include "scripts/platform/stadium_state.h"

class Stadium;
ReadStadium read_stadium(Stadium& root);  // may outlive it
std::optional<HandsSeen> read_hands(const Stadium& root);  // none: he plays nothing, or it stands still or runs fast
