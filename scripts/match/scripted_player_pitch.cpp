// On the rubber; and the sign behind the plate.
#include "scripts/match/demo_match.h"
#include "scripts/match/match_pitchcom.h"
#include "scripts/match/pitcher_role.h"
#include "scripts/match/scripted_player.h"
#include "scripts/practice/pitching.h"

using namespace engine;
using Pressed = PlayerHands::Button;

namespace {

constexpr double THROWS_OVER = 0.12;                       // share of the pitches before which he looks at a runner
constexpr double THINKS = 0.8;                             // s

}  // namespace

// He throws what his catcher wants, lets go when it is time, and now and then throws over to a base.
void ScriptedPlayer::_pitch() {
    doing = "pitching";
    MatchControls& controls = *_match.controls;
    const Pitching& rig = _match.stage.pitching;
    _hands->walk(Vec2(0.0f));
    if (_match.phase == MatchPhase::pitch) {
        if (rig.phase == Pitching::Phase::windup && rig.clock >= _release_at) _hands->let_go(Pressed::pitch);
        return;
    }
    if (_match.phase != MatchPhase::ready || _match.phase_age < _match.plate.ready_delay) {
        _pitch_at = _match.age + THINKS * (1 + _random.uniform());
        return;
    }
    if (_match.age < _pitch_at || controls.pitch_awaits() != MatchControls::Await::nothing) return;
    const PlayerTricks::Throw trick = _tricks.throws_over(_match.age - _pitch_at);
    if (trick.waits) return;
    if (trick.base > 0) return void(_hands->press(Pressed(int(Pressed::pick_off_first) + trick.base - 1)));
    const int base = int(_random.integer(1, 3));
    if (controls.can_pickoff(base) && _random.uniform() < THROWS_OVER) {
        return void(_hands->press(Pressed(int(Pressed::pick_off_first) + base - 1)));
    }
    _release_at = Pitching::RELEASE + _random.normal(0, _skill.timing_error);
    if (controls.pitch_awaits() == MatchControls::Await::nothing) _hands->press(Pressed::pitch);
}

// As a catcher who leads: low and away from the middle, and never the same for long.
void ScriptedPlayer::_call_pitch() {
    if (!_match.pitchcom->open() || _match.pitchcom->signs.confirmed || _match.phase_age < _skill.reaction) return;
    const std::vector<int> kinds = _match.pitchcom->kinds();
    const int kind = kinds[size_t(_random.integer(0, int64_t(kinds.size()) - 1))];
    const double aside = _random.range(-0.3, 0.3), height = _random.range(0.5, 1.1);
    _hands->call_pitch(kind, {aside, height});
}
