// Unattended runs that check a build: chosen by the game's switches, they print one line a result and quit.
//   --smoke               counts and measures of the park; the fielder stands on its floor
//   --capture-dir=FOLDER  a picture of each place of the park and of the fielder; with --capture-character,
//                         --capture-motion or --capture-catch-eye those shots alone; --capture-ui leaves the screen's
//                         buttons on
//   --fungo-test=COUNT    the autopilot fields so many balls; --fungo-plan=KINDS says which come first
//   --catch-probe         the paths of the coach's bat and of the glove in each catch
//   --demo-capture=FOLDER pictures of whole plays. --demo-plan=KINDS, --demo-seed=NUMBER; ball numbers for
//                         --demo-third= (seen from outside) and --demo-coach= (with the coach's swing); --fast-capture
//                         draws at once
//   --match=POSITION      a match begins at once, with the player as P, C, 1B, 2B, 3B, SS, LF, CF or RF; or the set
//                         piece of that id, which is one play. With --hands=touch or --hands=keys it is played through
//                         the screen, and ends the run; --match-pictures=FOLDER keeps what was seen in each role;
//                         --match-seed=NUMBER; --match-seconds=NUMBER ends it before
//   --script              given before the "--": free roam alone, which does not end by itself
// --public-demo opens the lobby all the same. The exit code is 1 where a check fails or a picture cannot be saved.
#pragma once

#include <filesystem>
#include <string>

#include "engine/core/result.h"
#include "engine/core/task.h"

class Stadium;

namespace scripted_runs {

// Whether one is asked for: then the lobby stays shut.
bool wanted();
engine::Task<void> run(Stadium& stadium);

// The pictures of one run.
class Pictures {
public:
    explicit Pictures(std::filesystem::path folder);
    engine::Error save(const std::string& name);  // what the window shows now; says so itself where that fails
    int exit_code() const { return _lost ? 1 : 0; }

private:
    std::filesystem::path _folder;
    int _lost = 0;
};

// --- fungo_runs.cpp
engine::Task<void> fungo_test(Stadium& stadium, int count);
engine::Task<void> catch_probe(Stadium& stadium);
engine::Task<void> demo_capture(Stadium& stadium, std::filesystem::path folder);

// --- match_runs.cpp
engine::Task<void> match(Stadium& stadium, std::string position);

}  // namespace scripted_runs
