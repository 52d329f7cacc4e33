// What crowd, music and view kicks are told of the running game.
#pragma once

#include "scripts/platform/stadium_state.h"

class Stadium;
ReadStadium read_stadium(Stadium& root);  // may outlive it
