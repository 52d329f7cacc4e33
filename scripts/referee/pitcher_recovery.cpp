#include "scripts/referee/pitcher_recovery.h"

#include <algorithm>
#include <limits>

#include "engine/io/record.h"

using engine::Record;

namespace {

constexpr std::array<double, 3> WINDOWS = {3.0, 20.0, 3.0};  // s after a pitch that count: ready, in play, between
constexpr std::array<const char*, 3> WINDOW_NAMES = {"ready_seconds", "play_seconds", "between_seconds"};
constexpr double REACHED_BONUS = 0.12;  // of the rate, for each runner who reached a base
constexpr size_t MOST_REACHED = 6;

std::optional<size_t> window_of(MatchPhase phase) {
    switch (phase) {
        case MatchPhase::ready: return 0;
        case MatchPhase::pitch:
        case MatchPhase::live:
        case MatchPhase::award: return 1;
        case MatchPhase::between: return 2;
        default: return std::nullopt;
    }
}

Record marked(const std::set<int>& ids) {
    Record record;
    for (const int id : ids) record[int64_t(id)] = true;
    return record;
}

std::set<int> ids_from(const engine::Value& saved) {
    std::set<int> ids;
    for (const auto& [key, mark] : saved.record()) {
        const int64_t* id = std::get_if<int64_t>(&key);
        if (id && *id >= 0 && *id <= std::numeric_limits<int>::max() && mark.boolean()) ids.insert(int(*id));
    }
    return ids;
}

double within(const engine::Value& saved, double most) {
    const double value = saved.real();
    return value > 0 ? std::min(value, most) : 0.0;  // also for what is no number
}

int serial_from(const engine::Value& saved) {
    return int(std::clamp<int64_t>(saved.whole(-1), -1, std::numeric_limits<int>::max()));
}

}  // namespace

void PitcherRecovery::sync_half(int serial, bool offense) {
    if (serial != _half_serial) {
        const int last_pitch = _last_pitch;
        reset();
        _half_serial = serial;
        _last_pitch = last_pitch;
    }
    _offense = offense;
}

void PitcherRecovery::pitch_released(int serial) {
    if (serial <= _last_pitch) return;
    _last_pitch = serial;
    _credited = {};
    if (!_offense) _budget = BETWEEN_CAP;
}

double PitcherRecovery::runner_reached(int id) {
    return _offense && _reached.insert(id).second ? _credit(REACH_REST) : 0.0;
}

double PitcherRecovery::plate_completed(int id) {
    return _offense && _completed.insert(id).second ? _credit(PLATE_REST) : 0.0;
}

double PitcherRecovery::advance(double dt, MatchPhase phase, bool resting) {
    const std::optional<size_t> window = window_of(phase);
    if (!resting || !window || !std::isfinite(dt) || dt <= 0) return 0.0;
    if (!_offense) {
        if (phase != MatchPhase::ready && phase != MatchPhase::between) return 0.0;
        const double amount = std::min(_budget, BETWEEN_RATE * dt);
        _budget -= amount;
        return amount;
    }
    const double seconds = std::min(dt, WINDOWS[*window] - _credited[*window]);
    _credited[*window] += seconds;
    const double multiplier = 1 + REACHED_BONUS * double(std::min(_reached.size(), MOST_REACHED));
    return _credit(seconds * OFFENSE_RATE * multiplier);
}

double PitcherRecovery::_credit(double amount) {
    const double credit = std::min(amount, HALF_CAP - half_recovered);
    half_recovered += credit;
    return credit;
}

Record PitcherRecovery::snapshot() const {
    Record saved;
    saved["half_serial"] = _half_serial;
    saved["offense"] = _offense;
    saved["half_recovered"] = half_recovered;
    saved["reached"] = marked(_reached);
    saved["completed"] = marked(_completed);
    for (size_t i = 0; i < WINDOWS.size(); ++i) saved[WINDOW_NAMES[i]] = _credited[i];
    saved["defensive_budget"] = _budget;
    saved["last_pitch"] = _last_pitch;
    return saved;
}

void PitcherRecovery::restore(const Record& saved) {
    _half_serial = serial_from(saved.at("half_serial"));
    _offense = saved.at("offense").boolean();
    half_recovered = within(saved.at("half_recovered"), HALF_CAP);
    _reached = ids_from(saved.at("reached"));
    _completed = ids_from(saved.at("completed"));
    for (size_t i = 0; i < WINDOWS.size(); ++i) _credited[i] = within(saved.at(WINDOW_NAMES[i]), WINDOWS[i]);
    _budget = within(saved.at("defensive_budget"), BETWEEN_CAP);
    _last_pitch = serial_from(saved.at("last_pitch"));
}
