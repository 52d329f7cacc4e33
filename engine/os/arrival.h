// Resources that are still on their way. A browser's page starts the game before all of them are there, and brings the
// rest while one looks at the lobby; elsewhere nothing comes later. Whoever needs the rest waits here; the boot node
// follows it and shows the player how far it is.
#pragma once

#include <functional>

#include "engine/core/object.h"

namespace engine::arrival {

struct State {
    double share = 1;                // of the rest, that is there
    bool interrupted = false;        // there is no connection, and the page tries again and again
};
inline std::function<State()> ask;   // set by a host that brings something later
State now();
inline bool whole() { return now().share >= 1; }

// Calls act at once where all is there; else when it is, if the listener still lives. Who came first is called first.
void then(Object& listener, std::function<void()> act);
// The same for what the player wants to see now.
void wait(Object& listener, std::function<void()> act);
bool player_waits();
bool give_up();                      // he wants to see it no longer; false: he did not wait
// Once all is there whoever waits goes on, some of them with each call, so that no frame halts. True when all have.
bool tell_whole();

}  // namespace engine::arrival
