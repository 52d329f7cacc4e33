// What people do beside playing: they stop anywhere on their way, let go of the stick, look at something else for a
// minute, press whatever is there. A match must come to its end with all of them. Belongs to a scripted player.
#pragma once

#include <optional>
#include <string_view>

#include "engine/core/random.h"
#include "scripts/match/player_hands.h"
#include "scripts/referee/match_scene.h"

class PlayerHabits {
public:
    enum class Kind : uint8_t {
        none,
        stops,     // for some seconds, again and again
        idle,      // does nothing for a minute
        random,    // never plays, only presses
        careless,  // all of it by turns
        strays,    // walks off, into foul ground or wherever he comes to
        stubborn,  // always runs for the next base, and throws to any
        slow,      // lets minutes pass before he signs or pitches
    };
    static std::optional<Kind> find(std::string_view name);

    PlayerHabits(Kind kind, int64_t seed) : _kind(kind), _random(uint64_t(seed)) {}
    // One step. False: he does not play now, and his hands have done something else.
    bool plays(double dt, PlayerHands& hands, UserMode mode);
    bool stubborn() const { return _kind == Kind::stubborn; }

private:
    enum class Spell : uint8_t { plays, stands, presses, walks };
    void _next_spell();
    void _press_anything(PlayerHands& hands, UserMode mode);

    const Kind _kind;
    engine::Random _random;
    Spell _spell = Spell::plays;
    double _left = 0, _next_press = 0;  // s
    engine::Vec2 _way{0.0f};            // of the stick, while he walks off
};
