// The drills of a new player's course, as they are done in this park: where each begins, and when it is done.
#pragma once

#include <vector>

#include "scripts/hud/onboarding_drills.h"

class Stadium;

std::vector<CourseDrill> drill_course(Stadium& stadium);
