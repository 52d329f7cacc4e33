/*
 * Plays a match through a visitor to the stadium, with a scripted player acting for the user, and
 * measures the sound that comes of it in dB. The constructor opens the match and hooks into its
 * hits and rulings; play() then steps player and visitor until the wanted length of sound is
 * there. The sound is also the clock: seconds() is derived from the number of samples, so the
 * noted moments and the spans that are measured share one scale.
 */
#include "support/heard_match.h"

#include <algorithm>
#include <cmath>
#include <fstream>

#include "scripts/match/bench.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/scripted_player.h"
#include "scripts/practice/batting.h"
#include "support/visitor.h"
#include "support/wav_file.h"

HeardMatch::HeardMatch(const std::string& position, int64_t seed) : _visitor(std::make_unique<Visitor>()) {
    _visitor->enter_lobby();
    _visitor->skip_course();
    DemoMatch& match = this->match();
    match.seed = seed;
    _visitor->stadium->routes.go(destination::Match{position});
    _visitor->heard = &_sound;
    _player = std::make_unique<ScriptedPlayer>(match, seed, ScriptedPlayer::Skill{});
    match.stage.batting.ball_struck.connect(match, [this, &match](const Batting::Struck&) {
        if (match.mode == UserMode::fielding) _note(Kind::hit);
    });
    match.rules.recorded.connect(match, [this](const RulesEvent& event) {
        const bool ours = event.half == DemoMatch::TEAM;
        if (event.event == Ruling::home_run && ours) _note(Kind::home_run);
        if (event.event == Ruling::run) _note(ours ? Kind::run : Kind::run_against);
        if (event.event == Ruling::out && ours) _note(Kind::own_out);
    });
}

HeardMatch::~HeardMatch() = default;

DemoMatch& HeardMatch::match() { return *_visitor->stadium->demo_match; }

bool HeardMatch::play(double seconds) {
    const DemoMatch& match = this->match();
    MatchPhase before = match.phase;
    for (const double end = this->seconds() + seconds; this->seconds() < end;) {
        // The extra steps let the last cheer run out into the sound before the caller is told that
        // it is over.
        if (match.phase == MatchPhase::finished) {
            _visitor->step(200);
            return false;
        }
        if (!match.presenting()) _player->step(Visitor::DT);
        _visitor->step();
        // The exchange stores the new phase and hands back the old one, so a pitch is noted once,
        // on the step that enters it.
        if (std::exchange(before, match.phase) != match.phase && match.phase == MatchPhase::pitch) _note(Kind::pitch);
    }
    return true;
}

void HeardMatch::_note(Kind kind) {
    if (!match().bench->skipping) moments.push_back({kind, seconds()});
}

// Two samples make one frame: 88200 of them are one second.
double HeardMatch::seconds() const { return double(_sound.size()) / 2 / RATE; }

double HeardMatch::_level(double from, double to) const {
    // Doubling after the cut to whole frames keeps both ends on a left sample.
    const size_t begin = size_t(std::max(0.0, from) * RATE) * 2, end = std::min(_sound.size(), size_t(to * RATE) * 2);
    // The small start keeps the logarithm finite in silence: 50 ms of zeros come to about -157 dB,
    // while full scale is 0.
    double sum = 1e-3;
    for (size_t i = begin; i < end; ++i) sum += double(_sound[i]) * _sound[i];
    return 10 * std::log10(sum / double(std::max<size_t>(1, end - std::min(begin, end)))) - 20 * std::log10(32768);
}

double HeardMatch::crowd(double from, double to) const {
    // The median of 50 ms levels, so a bang that fills less than half of the span hardly moves it.
    // One second gives 20 levels, of which the eleventh from below is taken. The span must be
    // longer than 0.04 s, or there is no level to choose.
    std::vector<double> levels;
    for (double at = from; at < to - 0.04; at += 0.05) levels.push_back(_level(at, at + 0.05));
    std::ranges::nth_element(levels, levels.begin() + std::ptrdiff_t(levels.size() / 2));
    return levels[levels.size() / 2];
}

double HeardMatch::crack(const Moment& hit) const {
    double loudest = -100;
    // Windows of 20 ms overlap by half, so a short crack is not split between two. The crowd is
    // measured up to 0.1 s before the hit, which keeps the crack out of it.
    for (double at = hit.at - 0.03; at < hit.at + 0.1; at += 0.01) loudest = std::max(loudest, _level(at, at + 0.02));
    return loudest - crowd(hit.at - 1.1, hit.at - 0.1);
}

double HeardMatch::answer(const Moment& moment) const {
    return crowd(moment.at + 0.8, moment.at + 2.3) - crowd(moment.at - 1, moment.at);
}

double HeardMatch::drop(const Moment& moment) const {
    double deepest = 0;
    // Two neighbouring half seconds slide along together; stopping a second before the end keeps
    // both within the sound. A crowd that only rises gives 0.
    for (double at = moment.at + 1; at < std::min(moment.at + 9, seconds() - 1); at += 0.1)
        deepest = std::max(deepest, crowd(at, at + 0.5) - crowd(at + 0.5, at + 1));
    return deepest;
}

double HeardMatch::peak() const {
    // Starting at 1 gives silence about -90 dB instead of the logarithm of zero.
    int most = 1;
    for (const int16_t sample : _sound) most = std::max(most, std::abs(int(sample)));
    return 20 * std::log10(most / 32768.0);
}

bool HeardMatch::write(const std::string& path) const { return write_wav(path, _sound, RATE); }
