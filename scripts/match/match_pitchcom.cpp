#include "scripts/match/match_pitchcom.h"

#include <algorithm>

#include "scripts/match/demo_match.h"
#include "scripts/practice/batting.h"
#include "scripts/practice/pitching.h"
#include "scripts/profile/demo_profile.h"

using engine::DVec2;
using Authority = PitchSigns::Authority;

namespace {

constexpr double PITCH_AFTER_SIGN = 1.2;                 // s
constexpr double SIGN_STANDS = 1.0;                      // s beyond the time in which everybody settles
constexpr double REMINDER = 0.78;
constexpr double FADES_FROM = 1.52, FADES_TO = 1.8;      // s of the pitch's clock

}  // namespace

void MatchPitchcom::reset_plate() {
    const bool pitches = _match.is_user_defender(0), catches = _match.mode == UserMode::catching;
    const bool catcher_leads = _match.coop || catches || _match.stage.profile.pitchcom_mode == "catcher";
    signs.reset_plate(catcher_leads ? Authority::catcher : Authority::pitcher);
    _advice = pitches && !_match.coop;
    if (!_advice) return;
    signs.plan(_match.rules.balls, _match.rules.strikes, kinds(), _match.rng);
    _match.plate.pitch_kind = signs.called.kind;
}

bool MatchPitchcom::ready_to_pitch() const {
    const bool partner = _match.coop && !_match.user_team_bats();
    const bool own_call = _match.mode == UserMode::catching && signs.authority == Authority::catcher;
    return signs.complete() || !(partner || own_call);
}

bool MatchPitchcom::manual_pitch_selection_allowed() const {
    return _match.mode != UserMode::pitching || signs.authority == Authority::pitcher;
}

std::optional<PitchSign> MatchPitchcom::before_pitch() {
    const bool pitches = _match.mode == UserMode::pitching, catches = _match.mode == UserMode::catching;
    if (!(pitches || catches) || (pitches && manual_pitch_selection_allowed()) || !ready_to_pitch()) return {};
    _match.plate.pitch_kind = signs.called.kind;
    if (pitches) _apply_to_pitcher();
    signs.consumed = true;
    return signs.called;
}

// --- a person pitches

void MatchPitchcom::advise() {
    if (!_advice || _match.phase != MatchPhase::ready || _match.stage.pitching.phase != Pitching::Phase::ready) return;
    _advice = false;
    _apply_to_pitcher();
}

void MatchPitchcom::_apply_to_pitcher() {
    _match.stage.pitching.select_kind(signs.called.kind);
    _match.stage.pitching.set_aim(signs.called.target);
}

std::vector<int> MatchPitchcom::kinds() const {
    return friends_kinds.empty() ? _match.stage.profile.available_pitch_types() : friends_kinds;
}

bool MatchPitchcom::_has(int kind) const { return std::ranges::count(kinds(), kind) > 0; }

bool MatchPitchcom::shake_off(int kind) {
    if (!_has(kind) || !signs.shake_off(kind)) return false;
    _match.plate.pitch_kind = kind;
    return true;
}

int MatchPitchcom::shown_fingers() const {
    const bool shown = _match.mode == UserMode::pitching && _match.phase == MatchPhase::ready &&
                       _match.phase_age < _match.plate.ready_delay + SIGN_STANDS;
    return shown ? signs.sign_fingers(kinds()) : 0;
}

bool MatchPitchcom::_waits_for_friend() const {
    return _match.phase == MatchPhase::ready && !_match.user_team_bats();
}

void MatchPitchcom::take_back_friends_call() {
    if (_waits_for_friend()) signs.confirmed = false;
}

// The rig has it at once: the pitcher sees what he will throw before he winds up.
void MatchPitchcom::take_friends_call(const PitchSign& call) {
    if (!_waits_for_friend() || !_has(call.kind)) return;
    signs.choose_kind(call.kind);
    signs.choose_target(call.target);
    signs.confirm_call();
    _match.plate.pitch_kind = call.kind;
    _advice = true;
}

// --- a person catches

bool MatchPitchcom::open() const {
    return _match.active && !_match.frozen && _match.mode == UserMode::catching && _match.phase == MatchPhase::ready &&
           signs.authority == Authority::catcher && !signs.consumed;
}

void MatchPitchcom::choose_kind(int kind) {
    if (open() && _has(kind)) signs.choose_kind(kind);
}

void MatchPitchcom::choose_target(const DVec2& course) {
    if (open() && std::isfinite(course.x + course.y)) signs.choose_target(course);
}

void MatchPitchcom::confirm_call() {
    if (!open() || !signs.confirm_call()) return;
    _match.plate.pitch_kind = signs.called.kind;
    _match.plate.ready_delay = std::max(_match.plate.ready_delay, PITCH_AFTER_SIGN);
    _match.phase_age = 0;
}

double MatchPitchcom::reminder() const {
    const bool waits = _match.phase == MatchPhase::ready, comes = _match.phase == MatchPhase::pitch;
    if (_match.mode != UserMode::catching || _match.frozen || !signs.confirmed || !(waits || comes)) return 0;
    return comes ? REMINDER * (1 - engine::smoothstep(FADES_FROM, FADES_TO, _match.stage.batting.clock)) : REMINDER;
}
