#include "scripts/match/player_habits.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "scripts/ball/bags.h"
#include "scripts/ball/pitch_physics.h"

using namespace engine;
using Pressed = PlayerHands::Button;

std::optional<PlayerHabits::Kind> PlayerHabits::find(std::string_view name) {
    constexpr std::array<std::string_view, 8> NAMES = {"none",     "stops",  "idle",     "random",
                                                       "careless", "strays", "stubborn", "slow"};
    const auto found = std::ranges::find(NAMES, name);
    return found == NAMES.end() ? std::nullopt : std::optional(Kind(found - NAMES.begin()));
}

bool PlayerHabits::plays(double dt, PlayerHands& hands, UserMode mode) {
    if (_kind == Kind::none || _kind == Kind::stubborn) return true;
    if (_kind == Kind::slow && mode != UserMode::pitching && mode != UserMode::catching) return true;
    _left -= dt;
    if (_left <= 0) {
        const Spell before = _spell;
        _next_spell();
        if (_spell != before) {
            for (int button = 0; button < int(Pressed::count); ++button) hands.let_go(Pressed(button));
            hands.reach_home({});
            hands.walk(Vec2(0.0f));
        }
    }
    if (_spell == Spell::presses && (_next_press -= dt) <= 0) {
        _next_press = _random.range(0.03, 0.8);
        _press_anything(hands, mode);
    }
    if (_spell == Spell::walks) hands.walk(_way);
    return _spell == Spell::plays;
}

void PlayerHabits::_next_spell() {
    const bool played = _spell == Spell::plays;
    switch (_kind) {
        case Kind::none:
        case Kind::stubborn: return;
        case Kind::stops:
            _spell = played ? Spell::stands : Spell::plays;
            _left = _random.range(1, played ? 30 : 12);
            return;
        case Kind::idle:
            _spell = played ? Spell::stands : Spell::plays;
            _left = played ? 60 : _random.range(5, 60);
            return;
        case Kind::random:
            _spell = Spell::presses;
            _left = INFINITY;
            return;
        case Kind::careless:
            _spell = Spell(_random.integer(0, 2));
            _left = _random.range(0.5, 8);
            return;
        case Kind::strays: {
            const double way = _random.range(0, TAU);
            _spell = played ? Spell::walks : Spell::plays;
            _left = _random.range(2, played ? 40 : 15);
            _way = {float(std::sin(way)), float(std::cos(way))};
            return;
        }
        case Kind::slow:
            _spell = played ? Spell::stands : Spell::plays;
            _left = played ? 100 : 4;
            return;
    }
}

void PlayerHabits::_press_anything(PlayerHands& hands, UserMode mode) {
    const auto anywhere = [&](double most) {
        return Vec2{float(_random.range(-most, most)), float(_random.range(-most, most))};
    };
    const auto button = Pressed(_random.integer(0, int64_t(Pressed::count) - 1));
    const bool swings = button == Pressed::swing || button == Pressed::bunt;
    // On the rubber nothing goes on without the largest one.
    if (mode == UserMode::pitching && _random.uniform() < 0.3) return void(hands.press(Pressed::pitch));
    switch (_random.integer(0, 9)) {
        case 0: return hands.walk(anywhere(1));
        case 1: return hands.walk(Vec2(0.0f));
        case 2: return hands.look(anywhere(900));
        case 3: return hands.let_go(button, _random.uniform() < 0.3);
        case 4: return hands.dive(anywhere(1));
        case 5: return hands.choose_base(int(_random.integer(1, HOME)));
        case 6: return hands.reach_home(anywhere(1));
        case 7: return hands.call_pitch(int(_random.integer(0, pitch_physics::KINDS - 1)), DVec2(anywhere(1)));
        case 8: return hands.push_mitt(anywhere(200));
        default:
            if (mode == UserMode::batting || !swings) hands.press(button);
    }
}
