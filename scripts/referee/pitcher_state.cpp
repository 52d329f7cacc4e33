#include "scripts/referee/pitcher_state.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "engine/core/text.h"
#include "engine/io/record.h"

using engine::clamp;
using engine::Record;
using engine::Value;

namespace {

constexpr int64_t MOST = 100'000'000;  // of anything a pitcher can have done
constexpr size_t LONGEST_EVENT = 200;  // characters
constexpr size_t LONGEST_KEY = LONGEST_EVENT + 8;
constexpr int LAST_KIND = pitch_physics::KINDS - 1;

double finite_within(double value, double low, double high) {
    return std::isfinite(value) ? clamp(value, low, high) : low;
}

}  // namespace

PitcherStats PitcherStats::cleaned() const {
    PitcherStats clean = *this;
    for (const PitcherCount& count : PITCHER_COUNTS) clean.*count.field = clamp<int64_t>(this->*count.field, 0, MOST);
    for (int64_t& thrown : clean.pitch_usage) thrown = clamp<int64_t>(thrown, 0, MOST);
    clean.total_pitches = std::accumulate(clean.pitch_usage.begin(), clean.pitch_usage.end(), int64_t(0));
    clean.earned_runs = std::min(clean.earned_runs, clean.runs_allowed);
    return clean;
}

PitcherStats PitcherStats::from(const Value& saved) {
    const Record& record = saved.record();
    PitcherStats stats;
    for (const PitcherCount& count : PITCHER_COUNTS) stats.*count.field = record.at(count.name).whole();
    const engine::List& usage = record.at("pitch_usage").list();
    const size_t kinds = std::min(usage.size(), stats.pitch_usage.size());
    for (size_t kind = 0; kind < kinds; ++kind) stats.pitch_usage[kind] = usage[kind].whole();
    stats.earned_runs_known = record.empty() || record.at("earned_runs_known").boolean();
    return stats.cleaned();
}

Record PitcherStats::record() const {
    Record record;
    record["pitch_usage"] = engine::List(pitch_usage.begin(), pitch_usage.end());
    for (const PitcherCount& count : PITCHER_COUNTS) record[count.name] = this->*count.field;
    record["earned_runs_known"] = earned_runs_known;
    return record;
}

std::string_view PitcherState::pitch_name(int kind) {
    return pitch_physics::TYPES[size_t(clamp(kind, 0, LAST_KIND))].name;
}

void PitcherState::start_game(int signature, const PitcherStats& career) {
    *this = PitcherState();
    signature_kind = clamp(signature, 0, LAST_KIND);
    previous_career = career.cleaned();
}

bool PitcherState::_claim(std::string_view channel, std::string_view event) {
    if (event.empty() || engine::character_count(event) > LONGEST_EVENT) return false;
    return _events.insert(std::string(channel) + ":" + std::string(event)).second;
}

void PitcherState::_press(double by) { pressure = clamp(pressure + by, 0.0, MAX_PRESSURE); }

bool PitcherState::record_pitch(std::string_view event, int kind) {
    if (!pitch_physics::exists(kind) || !_claim("pitch", event)) return false;
    total_pitches += 1;
    pitch_usage[size_t(kind)] += 1;
    last_pitch_kind = kind;
    return true;
}

bool PitcherState::record_outcome(std::string_view event, PlateOutcome outcome, int kind) {
    if (kind < -1 || kind > LAST_KIND || !_claim("plate", event)) return false;
    const int final_kind = kind >= 0 ? kind : last_pitch_kind;
    if (outcome == PlateOutcome::hit) {
        hits_allowed += 1;
        consecutive_hits += 1;
        _press(std::min(9.0 + 6.0 * double(consecutive_hits - 1), 27.0));
        return true;
    }
    consecutive_hits = 0;
    if (outcome == PlateOutcome::hit_by_pitch) {
        hit_batters += 1;
        _press(16.0);
    } else if (outcome == PlateOutcome::walk) {
        walks += 1;
    } else {
        strikeouts += 1;
        _press(-4.0);
        if (final_kind == signature_kind) signature_level = std::min(signature_level + 1, MAX_SIGNATURE_LEVEL);
    }
    return true;
}

bool PitcherState::record_out(std::string_view event, int count) {
    if (count < 1 || count > 3 || !_claim("out", event)) return false;
    outs_recorded += count;
    consecutive_hits = 0;
    _press(-5.0 * count);
    return true;
}

bool PitcherState::take_back_out(std::string_view event, int count) {
    if (count < 1 || count > 3 || _events.erase("out:" + std::string(event)) == 0) return false;
    outs_recorded = std::max<int64_t>(0, outs_recorded - count);
    return true;
}

bool PitcherState::record_stolen_base(std::string_view event) {
    if (!_claim("steal", event)) return false;
    stolen_bases_allowed += 1;
    _press(13.0);
    return true;
}

bool PitcherState::record_runs(std::string_view event, int count, int earned) {
    if (count < 1 || count > 4 || earned < -1 || earned > count || !_claim("runs", event)) return false;
    runs_allowed += count;
    if (earned < 0) {
        earned_runs_known = false;
    } else {
        earned_runs += earned;
    }
    return true;
}

void PitcherState::advance(double dt, bool between_pitches) {
    if (!std::isfinite(dt) || dt <= 0.0) return;
    if (between_pitches) _press(-RECOVERY_PER_SECOND * dt);
    const double target = engine::lerp(REST_HEARTBEAT, MAX_HEARTBEAT, pressure / MAX_PRESSURE);
    heartbeat = engine::move_toward(heartbeat, target, (target > heartbeat ? 12.0 : 5.0) * dt);
}

double PitcherState::control_spread() const { return MAX_CONTROL_SPREAD * std::pow(pressure / MAX_PRESSURE, 1.35); }

double PitcherState::speed_multiplier(int kind) const {
    return kind == signature_kind ? 1.0 + SIGNATURE_SPEED_STEP * signature_level : 1.0;
}

LaunchModifiers PitcherState::launch_modifiers(int kind, engine::Random& random) const {
    LaunchModifiers result;
    result.speed_multiplier = speed_multiplier(kind);
    result.control_spread = control_spread();
    result.pressure = pressure;
    result.heartbeat = heartbeat;
    result.signature_level = signature_level;
    if (result.control_spread > 0.0) {
        const double x = clamp(random.normal(), -2.5, 2.5);
        const double y = clamp(random.normal(), -2.5, 2.5);
        result.extra_error = engine::DVec2(x, y) * result.control_spread;
    }
    return result;
}

PitcherStats PitcherState::career_snapshot() const {
    PitcherStats career = previous_career;
    for (size_t kind = 0; kind < pitch_usage.size(); ++kind) career.pitch_usage[kind] += pitch_usage[kind];
    for (const PitcherCount& count : PITCHER_COUNTS) career.*count.field += this->*count.field;
    career.earned_runs_known = previous_career.earned_runs_known && earned_runs_known;
    return career;
}

PitcherIntro PitcherState::intro_data(std::string_view name) const {
    const PitcherStats career = career_snapshot();
    const int64_t outs = career.outs_recorded;
    PitcherIntro intro;
    intro.name = name;
    intro.era = "—";
    if (career.earned_runs_known && outs > 0) {
        intro.era = engine::format("%.2f", double(career.earned_runs) * 27.0 / double(outs));
    }
    intro.innings = engine::format("%d.%d", int(outs / 3), int(outs % 3));
    intro.strikeouts = career.strikeouts;
    intro.total_pitches = career.total_pitches;
    intro.hits_allowed = career.hits_allowed;
    intro.runs_allowed = career.runs_allowed;
    for (int kind = 0; kind <= LAST_KIND; ++kind) {
        const int64_t count = career.pitch_usage[size_t(kind)];
        if (count == 0) continue;
        const double percent = 100.0 * double(count) / double(std::max<int64_t>(1, career.total_pitches));
        intro.pitch_mix.push_back({kind, pitch_name(kind), count, percent});
    }
    std::stable_sort(intro.pitch_mix.begin(), intro.pitch_mix.end(),
                     [](const PitcherIntro::Mix& a, const PitcherIntro::Mix& b) { return a.count > b.count; });
    intro.signature_kind = signature_kind;
    intro.signature_name = pitch_name(signature_kind);
    return intro;
}

Record PitcherState::snapshot() const {
    Record saved = record();
    saved["version"] = VERSION;
    saved["signature_kind"] = signature_kind;
    saved["signature_level"] = signature_level;
    saved["pressure"] = pressure;
    saved["heartbeat"] = heartbeat;
    saved["consecutive_hits"] = consecutive_hits;
    saved["last_pitch_kind"] = last_pitch_kind;
    saved["previous_career"] = previous_career.record();
    Record events;
    for (const std::string& key : _events) events[key] = true;
    saved["events"] = events;
    return saved;
}

bool PitcherState::restore(const Value& value) {
    const Record& saved = value.record();
    if (saved.at("version").whole() != VERSION) return false;
    for (const char* key : {"previous_career", "events"}) {
        if (saved.has(key) && !saved.at(key).is<Record>()) return false;
    }
    const auto whole = [&](const char* key, int64_t low, int64_t high) {
        return clamp(saved.at(key).whole(), low, high);
    };
    start_game(int(whole("signature_kind", 0, LAST_KIND)), PitcherStats::from(saved.at("previous_career")));
    static_cast<PitcherStats&>(*this) = PitcherStats::from(value);
    signature_level = int(whole("signature_level", 0, MAX_SIGNATURE_LEVEL));
    pressure = finite_within(saved.at("pressure").real(), 0.0, MAX_PRESSURE);
    heartbeat = finite_within(saved.at("heartbeat").real(), REST_HEARTBEAT, MAX_HEARTBEAT);
    consecutive_hits = whole("consecutive_hits", 0, hits_allowed);
    last_pitch_kind = int(clamp<int64_t>(saved.at("last_pitch_kind").whole(-1), -1, LAST_KIND));
    for (const auto& [key, counted] : saved.at("events").record()) {
        const std::string* name = std::get_if<std::string>(&key);
        if (name && engine::character_count(*name) <= LONGEST_KEY && counted.boolean()) _events.insert(*name);
    }
    return true;
}
