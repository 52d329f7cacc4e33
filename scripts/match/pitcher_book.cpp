#include "scripts/match/pitcher_book.h"

#include <algorithm>

#include "engine/audio/audio_device.h"
#include "engine/core/text.h"
#include "scripts/ball/pitch_physics.h"
#include "scripts/match/demo_match.h"
#include "scripts/platform/haptics.h"
#include "scripts/platform/i18n.h"
#include "scripts/practice/batting.h"
#include "scripts/profile/demo_profile.h"
#include "scripts/referee/slots.h"

namespace {

constexpr double MOST_STAMINA = 100;
constexpr double KMH = 3.6;         // of a metre a second

std::string event_id(int play, int runner, Ruling kind) {
    return engine::format("%d:%d:%s", play, runner, std::string(ruling_name(kind)).c_str());
}
std::string event_id(const RulesEvent& event) { return event_id(event.play, event.runner, event.event); }

// Nobody pushes him on, and nothing calls him back.
bool free_to_go(const RunnerRecord* man) { return man && !man->retouch_required && man->force_target == 0; }

}  // namespace

PitcherBook::PitcherBook(DemoMatch& match) : _match(match) {
    match.rules.recorded.connect(*this, [this](const RulesEvent& event) { _logged(event); });
    match.stage.batting.pitch_launched.connect(*this, [this](const PitchRelease& release) { released(release); });
}

int PitcherBook::_half() const { return _match.rules.half; }

void PitcherBook::begin_match() {
    recovery.reset();
    stamina = MOST_STAMINA;
    hits.clear();
    pitch_count = release_serial = 0;
    last_pitch.clear();
    const DemoProfile& profile = _match.stage.profile;
    states[1 - MatchScene::TEAM].start_game();
    states[MatchScene::TEAM].start_game(
        profile.signature_pitch, _match.user_position == slots::PITCHER ? profile.pitcher_career : PitcherStats());
    for (PitcherState& state : states) state.earned_runs_known = false;  // nobody judges which runs he has earned
}

void PitcherBook::advance(double dt) {
    const bool waiting = _match.phase == MatchPhase::ready || _match.phase == MatchPhase::between;
    for (PitcherState& state : states) state.advance(dt, waiting);
    if (!_recovers()) return;
    const bool batting = _match.user_team_bats();
    recovery.sync_half(_match.rules.half_serial, batting);
    _rest(recovery.advance(dt, _match.phase, !batting || _match.mode == UserMode::bench));
}

bool PitcherBook::_recovers() const {
    return _match.active && !_match.frozen && _match.ordinary() && !_match.coop &&
           _match.user_position == slots::PITCHER;
}

void PitcherBook::_rest(double gained) { stamina = std::min(stamina + gained, MOST_STAMINA); }

// --- what is counted

void PitcherBook::released(const PitchRelease& release) {
    if (!_match.active || _match.phase != MatchPhase::pitch || _match.pitch.counted) return;
    _match.pitch.counted = true;
    ++release_serial;
    ++pitch_count;
    if (_recovers()) {
        recovery.sync_half(_match.rules.half_serial, _match.user_team_bats());
        recovery.pitch_released(release_serial);
    }
    const double flight = pitch_physics::crossing(release.origin, release.velocity, release.kind).time - release.flown;
    _match.pitch.plate_deadline = _match.age + std::max(0.0, flight);
    defending().record_pitch(std::to_string(release_serial), release.kind);
    last_pitch = engine::format("%s  %d km/h", i18n::translated(PitcherState::pitch_name(release.kind)).c_str(),
                                int(std::lround(glm::length(release.velocity) * KMH)));
}

void PitcherBook::record_hit(int runner) {
    if (runner < 0 || !hits.insert(runner).second) return;
    defending().record_outcome(std::to_string(runner), PlateOutcome::hit);
}

// The phone tells it too, unless he skips what he sees from the bench.
void PitcherBook::_struck_out(const RulesEvent& event) {
    _defending(event.half).record_outcome(std::to_string(event.runner), PlateOutcome::strikeout);
    if (engine::Hush::now()) return;
    haptics::strikeout(
        engine::format("%s:pitch:%d:batter:%d", _match.match_id.c_str(), release_serial, event.runner));
}

void PitcherBook::end_plate() {
    if (!_match.rules.plate_complete || !_match.user_team_bats() || !_recovers()) return;
    _rest(recovery.plate_completed(_match.rules.active_batter));
}

void PitcherBook::_logged(const RulesEvent& event) {
    if (!_match.active) return;
    _rest_by(event);
    PitcherState& pitcher = _defending(event.half);
    const std::string plate = std::to_string(event.runner);
    switch (event.event) {
        case Ruling::out:
            if (!event.out.fourth_out_appeal) pitcher.record_out(event_id(event));
            if (event.out.reason == OutReason::strikeout) _struck_out(event);
            return;
        case Ruling::foul: return _take_back_outs(event);
        case Ruling::dropped_third: return _struck_out(event);
        case Ruling::walk: pitcher.record_outcome(plate, PlateOutcome::walk); return;
        case Ruling::hit_by_pitch: pitcher.record_outcome(plate, PlateOutcome::hit_by_pitch); return;
        case Ruling::run: pitcher.record_runs(event_id(event), 1); return;
        case Ruling::base_left: return _track_departure(event);
        case Ruling::retouch: {
            const auto attempt = _match.pitch.steals.find(event.runner);
            if (attempt != _match.pitch.steals.end() && attempt->second.origin == event.base) {
                _match.pitch.steals.erase(attempt);
            }
            return;
        }
        case Ruling::base_touch:
        case Ruling::home_touch: return _count_steal(event);
        default: return;
    }
}

// A man of his own team on base lets him rest.
void PitcherBook::_rest_by(const RulesEvent& event) {
    if (event.half != MatchScene::TEAM || !_recovers()) return;
    const int batter = _match.rules.active_batter;
    const bool reached = event.event == Ruling::walk || event.event == Ruling::hit_by_pitch ||
                         (event.event == Ruling::base_touch && event.base == 1 && event.runner == batter);
    if (!reached && event.event != Ruling::home_run) return;
    recovery.sync_half(_match.rules.half_serial, true);
    _rest(recovery.runner_reached(reached ? event.runner : batter));
}

// An infield fly that drifts foul has put nobody out.
void PitcherBook::_take_back_outs(const RulesEvent& foul) {
    for (const auto& [id, man] : _match.rules.runners) {
        _defending(foul.half).take_back_out(event_id(foul.play, id, Ruling::out));
    }
}

// --- steals

void PitcherBook::_track_departure(const RulesEvent& event) {
    PitchFacts& pitch = _match.pitch;
    if (_match.phase != MatchPhase::pitch || _match.stage.batting.pitch.crossing) return;
    if (event.base < 1 || event.base > 3 || !free_to_go(_match.rules.runner(event.runner))) return;
    if (!(event.time >= pitch.started_at && event.time < pitch.plate_deadline)) return;
    const auto goal = pitch.steal_goals.find(event.runner);
    const bool means_to = goal != pitch.steal_goals.end() && goal->second == event.base + 1;
    if (!means_to && event.runner != _match.runners->human_runner_id) return;
    pitch.steals[event.runner] = {event.base, event.base + 1};
}

void PitcherBook::_count_steal(const RulesEvent& event) {
    const auto attempt = _match.pitch.steals.find(event.runner);
    if (attempt == _match.pitch.steals.end() || attempt->second.target != event.base) return;
    const bool of_a_pitch = _match.phase == MatchPhase::pitch ||
                            (_match.phase == MatchPhase::live && _match.play.origin == PlayFacts::Origin::pitch);
    const auto physical = _match.runners->physical_bases.find(event.runner);  // not one that he was only given
    const bool there = physical != _match.runners->physical_bases.end() && physical->second >= event.base;
    if (!of_a_pitch || !there || !free_to_go(_match.rules.runner(event.runner))) return;
    _defending(event.half).record_stolen_base(event_id(event) + ":" + std::to_string(event.base));
    _match.pitch.steals.erase(attempt);
}

// --- what is shown

PitcherBook::Shown PitcherBook::pitcher_hud_state() const {
    const PitcherState& pitcher = states[size_t(1 - _half())];
    Shown shown{.pitch_count = pitcher.total_pitches, .heartbeat = pitcher.heartbeat,
                .signature_name = PitcherState::pitch_name(pitcher.signature_kind),
                .signature_level = pitcher.signature_level, .era = pitcher.intro_data("").era, .mix = {}};
    const double total = double(std::max<int64_t>(1, pitcher.total_pitches));
    for (int kind = 0; kind < int(pitcher.pitch_usage.size()); ++kind) {
        const int64_t count = pitcher.pitch_usage[size_t(kind)];
        if (count > 0)
            shown.mix.push_back({kind, PitcherState::pitch_name(kind), count, 100.0 * double(count) / total});
    }
    std::ranges::stable_sort(shown.mix, std::ranges::greater(), &PitcherIntro::Mix::count);
    return shown;
}
