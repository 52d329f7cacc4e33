#include "scripts/practice/pitch_challenge.h"

#include <algorithm>
#include <cmath>

#include "engine/core/text.h"
#include "scripts/ball/pitch_physics.h"
#include "scripts/platform/settings_store.h"

static constexpr const char* SECTION = "pitching";
static constexpr const char* KEY = "challenge_best";

PitchChallenge::PitchChallenge()
    : best(int(engine::clamp<int64_t>(settings_store::read().whole(SECTION, KEY, 0), 0, 1000))) {}

void PitchChallenge::start() {
    stop();
    active = true;
}

void PitchChallenge::stop() {
    active = finished = false;
    index = 0;
    results.clear();
}

const PitchChallenge::Target& PitchChallenge::_current() const {
    return TARGETS[size_t(engine::clamp(index, 0, int(TARGETS.size()) - 1))];
}

void PitchChallenge::record(const PitchRecord& pitch) {
    if (!active || int(results.size()) != index) return;
    const double distance = 100.0 * glm::distance(engine::DVec2(pitch.crossing), target());
    const double score =
        pitch.crossed && pitch.bounces == 0 ? 100.0 * engine::clamp(1.0 - distance / 40.0, 0.0, 1.0) : 0.0;
    results.push_back({kind(), distance, int(engine::round_half_away(score)), pitch.full, pitch.strike});
}

void PitchChallenge::advance() {
    if (!active || int(results.size()) != index + 1) return;
    if (++index < int(TARGETS.size())) return;
    active = false;
    finished = true;
    best = std::max(best, total_score());  // where it cannot be written, it lasts until the game closes
    settings_store::update([this](engine::SettingsFile& file) { file.set(SECTION, KEY, best); });
}

int PitchChallenge::total_score() const {
    int total = 0;
    for (const Result& result : results) total += result.score;
    return total;
}

std::string PitchChallenge::summary() const {
    int close = 0, strikes = 0, full = 0;
    double distance = 0.0;
    for (const Result& result : results) {
        close += result.distance <= 15.0 && result.score > 0;
        strikes += result.strike;
        full += result.full;
        distance += result.distance;
    }
    return engine::format("목표 15cm 이내 %d/10   평균 오차 %.1fcm\n스트라이크 %d   전력 %d구   최고 %d점", close,
                          distance / double(std::max<size_t>(results.size(), 1)), strikes, full, best);
}

std::string PitchChallenge::kind_summary() const {
    std::vector<std::string> parts;
    for (int kind = 0; kind < pitch_physics::KINDS; ++kind) {
        double distance = 0.0;
        int count = 0;
        for (const Result& result : results) {
            if (result.kind != kind) continue;
            distance += result.distance;
            ++count;
        }
        if (count)
            parts.push_back(engine::format("%s %.0fcm", std::string(pitch_physics::TYPES[size_t(kind)].name).c_str(),
                                           distance / count));
    }
    return engine::join(parts, "  ·  ");
}
