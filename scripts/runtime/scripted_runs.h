// Unattended runs that check a build: chosen by the game's switches, they print one line a result and quit.
//   --smoke              counts and measures of the park
//   --capture-dir=FOLDER a picture of each place of the park
#pragma once

#include "engine/core/task.h"

class Stadium;

namespace scripted_runs {

// Whether one is asked for: then the lobby stays shut.
bool wanted();
engine::Task<void> run(Stadium& stadium);

}  // namespace scripted_runs
