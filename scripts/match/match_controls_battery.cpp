// A person's hands while he pitches, and the sign of one who catches.
#include "scripts/match/demo_match.h"
#include "scripts/match/match_controls.h"
#include "scripts/match/match_pickoff.h"
#include "scripts/match/match_pitchcom.h"
#include "scripts/match/pitcher_role.h"
#include "scripts/match/plate_cycle.h"
#include "scripts/practice/pitching.h"

using namespace engine;

bool MatchControls::_pitches() const { return _match.mode == UserMode::pitching && !_match.frozen; }

MatchControls::Await MatchControls::pitch_awaits() const {
    const PlateCycle& plate = *_match.plate_cycle;
    if (!_match.pitchcom->ready_to_pitch()) return Await::sign;
    if (!_match.plate.play_ball_called) return Await::nothing;  // he has them called to play
    if (!plate.catcher_ready()) return Await::catcher;
    if (!plate.runners_ready()) return Await::runners;
    return plate.play_ball_ready() ? Await::nothing : Await::umpire;
}

void MatchControls::pitch_begin() {
    if (!_pitches()) return;
    if (_match.phase == MatchPhase::pitch) return void(_match.pitcher->pitch_begin());  // lets go
    if (_match.phase != MatchPhase::ready || pitch_awaits() != Await::nothing) return;
    if (!_match.plate.play_ball_called) return _match.plate_cycle->signal_play_ball();
    _match.pitchcom->before_pitch();
    if (_match.pitcher->pitch_begin()) _match.plate_cycle->begin_pitch();
}

void MatchControls::pitch_release() {
    if (_pitches()) _match.pitcher->pitch_release();
}

void MatchControls::pitch_aim(const DVec2& course) {
    const bool a_number = std::isfinite(course.x + course.y);
    if (_pitches() && a_number && _match.pitchcom->manual_pitch_selection_allowed())
        _match.stage.pitching.set_aim(course);
}

void MatchControls::select_pitch(int kind) {
    Pitching& rig = _match.stage.pitching;
    if (!_pitches() || _match.coop || !std::ranges::count(rig.available_kinds, kind)) return;  // a friend leads
    rig.select_kind(kind);
    if (_match.pitchcom->shake_off(kind)) _match.say("고개 저음 · 새 사인", 1.0);
}

void MatchControls::toggle_effort() {
    if (_pitches()) _match.stage.pitching.select_effort(!_match.stage.pitching.full);
}

bool MatchControls::can_pickoff(int base) const { return _match.pickoff->available(base); }
void MatchControls::pickoff(int base) { _match.pickoff->start(base); }

// --- the sign, as a catcher who leads

void MatchControls::call_course(const DVec2& course) { _match.pitchcom->choose_target(course); }
void MatchControls::call_kind(int kind) { _match.pitchcom->choose_kind(kind); }
void MatchControls::send_call() { _match.pitchcom->confirm_call(); }
