/*
 * Holds callbacks back in two queues, one for the background and one for the player, and runs them
 * from tell_whole(). The background goes first and is spread over calls by a time limit; the
 * player's queue follows in one go.
 */
#include "engine/os/arrival.h"

#include <deque>
#include <utility>

#include "engine/os/device.h"

namespace engine::arrival {

namespace {
using Waiting = std::deque<std::pair<Handle<Object>, std::function<void()>>>;
Waiting waiting, player;  // in the background; the player himself
constexpr double A_FRAME = 0.012;  // s, of it
}  // namespace

State now() { return ask ? ask() : State(); }

static void add(Waiting& to, Object& listener, std::function<void()> act) {
    // Even with all there, a newcomer queues while older background callbacks wait, or it would
    // overtake them.
    if (whole() && waiting.empty()) return act();
    to.emplace_back(listener, std::move(act));
}

void then(Object& listener, std::function<void()> act) { add(waiting, listener, std::move(act)); }
void wait(Object& listener, std::function<void()> act) { add(player, listener, std::move(act)); }

bool player_waits() { return !player.empty(); }
bool give_up() { return !std::exchange(player, {}).empty(); }

bool tell_whole() {
    const double end = clocks::seconds() + A_FRAME;
    while (!waiting.empty()) {
        if (clocks::seconds() >= end) return false;
        // Taken out before the call, since act may itself add to the queue.
        const auto [listener, act] = std::move(waiting.front());
        waiting.pop_front();
        if (listener) act();
    }
    // The exchange empties the queue first, so a callback that waits again does not change the
    // list being walked.
    for (const auto& [listener, act] : std::exchange(player, {})) {
        if (listener) act();
    }
    return true;
}

}  // namespace engine::arrival
