#include "engine/os/arrival.h"

#include <utility>
#include <vector>

namespace engine::arrival {

namespace {
using Waiting = std::vector<std::pair<Handle<Object>, std::function<void()>>>;
Waiting waiting, player;  // in the background; the player himself
}  // namespace

State now() { return ask ? ask() : State(); }

static void add(Waiting& to, Object& listener, std::function<void()> act) {
    if (whole() && waiting.empty()) return act();
    to.emplace_back(listener, std::move(act));
}

void then(Object& listener, std::function<void()> act) { add(waiting, listener, std::move(act)); }
void wait(Object& listener, std::function<void()> act) { add(player, listener, std::move(act)); }

bool player_waits() { return !player.empty(); }
bool give_up() { return !std::exchange(player, {}).empty(); }

void tell_whole() {
    for (const Waiting& all : {std::exchange(waiting, {}), std::exchange(player, {})}) {
        for (const auto& [listener, act] : all) {
            if (listener) act();
        }
    }
}

}  // namespace engine::arrival
