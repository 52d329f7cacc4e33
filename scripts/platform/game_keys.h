// Which key does what in play, once for all: screens and bodies ask by what it does, and every text that names a key
// takes the name from here. A key more is a value of GameKey, its row, and a rule of the screen whose button it presses
// (PlayScreen::key_rules). Not here: Escape, which belongs to the system, and the digits, which choose by their number.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "engine/scene/input_event.h"

namespace engine {
class Tree;
}

enum class GameKey : uint8_t {
    forward, left, back, right,
    act,                                     // the role's large button: jump, pitch, swing, block
    catch_ball, throw_ball, by_hand, toss, next_base, dive, slide, ask, call_time, hold_base,
    full_effort, bunt, grip,
    call_ball, call_strike,                  // as the umpire
    go_on, skip, hide_texts, full_screen,
    count,
    walk = count,                            // in texts: the four that lead
};

namespace game_keys {

struct Row {
    GameKey what;
    engine::Key key;
};
extern std::array<Row, size_t(GameKey::count)> table;  // a test may change it

engine::Key of(GameKey what);
std::string name(GameKey what);              // as printed on it: "F", "Space"
std::string fill(const char* text, const std::vector<GameKey>& keys);  // their names, each for the next {}
engine::Vec2 steering(const engine::Tree& tree);  // of those held: x right, y back, -1 to 1

}  // namespace game_keys
