// The dark ramp along the top of a practice's screen, on which its title is read before a bright sky. Goes with the
// title.
#pragma once

#include "engine/ui/controls.h"

void shade_behind(engine::Label& title);
