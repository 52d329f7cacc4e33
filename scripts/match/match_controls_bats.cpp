// What a person asks for while his team bats: on the bases and on the bench.
#include <algorithm>

#include "scripts/match/bat_flip.h"
#include "scripts/match/bench.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/match_controls.h"
#include "scripts/match/play_ending.h"
#include "scripts/match/runner_role.h"

static constexpr double CALM = 1.2;  // m/s

void MatchControls::skip_to_next() { _match.bench->skip_to_next(); }

void MatchControls::slide_press() {
    if (_match.mode == UserMode::running && !_match.frozen) _match.runner->slide_press();
}

void MatchControls::slide_release() { _match.runner->slide_release(); }

bool MatchControls::can_bat_flip() const {
    const BatFlip::Runner user = _match.runner->carrier();
    return _match.mode == UserMode::running && _match.phase == MatchPhase::live && !_match.frozen &&
           !_match.play.fly_caught && user.active && !user.sliding && _match.bat_flip->available();
}

void MatchControls::flip_bat() {
    if (can_bat_flip()) _match.bat_flip->trigger();
}

bool MatchControls::can_hold_base() const {
    if (_match.mode != UserMode::running || _match.phase != MatchPhase::live || _match.frozen) return false;
    if (!_match.batted() || !_match.ordinary() || !(_match.play.fair || _match.play.fly_caught)) return false;
    const RunnerRecord* user = _match.rules.runner(_match.runners->human_runner_id);
    if (!user || !user->running() || glm::length(_match.runner->carrier().velocity) > CALM) return false;
    const auto between_bases = [](const auto& entry) { return entry.second.running() && !entry.second.on_base; };
    // Who is forced on has to go: else two would stay on one bag.
    return std::ranges::none_of(_match.rules.runners, between_bases) && !_match.facts.danger();
}

void MatchControls::hold_base() {
    if (!can_hold_base()) return;
    _match.ending->end_play(PlayResult::runner_stays);
    _match.say("진루 포기 · 플레이 종료", 1.0);
}
