/*
 * Counts pickoff throws, runs with the pitch, bunts and times on base in a match, for a table that
 * people read. Rulings and struck balls come in through two signals, while after_step() must be
 * called after each step to notice what has no signal: a runner leaving his base and a throw over
 * beginning. _run ties both together, as _follow_runner() opens it and a later ruling on the same
 * runner settles it. finish() adds what the match itself has counted.
 */
#include "support/trick_watch.h"

#include "engine/core/text.h"
#include "scripts/ball/bags.h"
#include "scripts/ball/flat.h"
#include "scripts/match/match_pickoff.h"
#include "scripts/practice/batting.h"

using namespace engine;

TrickTally& TrickTally::operator+=(const TrickTally& other) {
    for (const auto count : {&TrickTally::throws_over, &TrickTally::thrown_at, &TrickTally::picked_off,
                             &TrickTally::turned_back, &TrickTally::bunts, &TrickTally::bunted_fouls,
                             &TrickTally::plates, &TrickTally::on_base}) {
        this->*count += other.*count;
    }
    // Indexed by the base run to, not the one left.
    for (size_t base = 0; base < safe.size(); ++base) {
        safe[base] += other.safe[base];
        out[base] += other.out[base];
    }
    return *this;
}

std::string table(const TrickTally& t) {
    // Nothing tried gives 0 rather than a division by zero.
    const auto share = [](int part, int whole) { return whole > 0 ? 100.0 * part / whole : 0; };
    std::string text = format("  thrown over %d times to %d runners: %d out, %.1f%% of them (wanted: 2 to 5)\n",
                              t.throws_over, t.thrown_at, t.picked_off, share(t.picked_off, t.thrown_at));
    text += "  ran with the pitch and was safe:";
    // Starts at 2, since _follow_runner() takes up only men who have reached first.
    for (size_t base = 2; base <= HOME; ++base) {
        const int tries = t.safe[base] + t.out[base];
        text += format("  at %d %d of %d, %.0f%%", int(base), t.safe[base], tries, share(t.safe[base], tries));
    }
    text += format("; went back %d times\n", t.turned_back);
    return text + format("  on base in %d of %d plates, %.0f%%; %d bunts, %d of them foul\n", t.on_base, t.plates,
                         share(t.on_base, t.plates), t.bunts, t.bunted_fouls);
}

TrickWatch::TrickWatch(DemoMatch& match) : _match(match) {
    _log = match.rules.recorded.connect([this](const RulesEvent& event) { _logged(event); });
    _contact = match.stage.batting.ball_struck.connect([this](const Batting::Struck&) {
        _bunted = _match.human_batting() && _match.stage.batting.stroke.bunt_active;
        _tally.bunts += _bunted;
    });
}

// Both handlers hold this object, so they must go before it does; the match has to outlive the
// watch.
TrickWatch::~TrickWatch() {
    _match.rules.recorded.disconnect(_log);
    _match.stage.batting.ball_struck.disconnect(_contact);
}

// A run ends at the first ruling that settles it. For a man gone from first, a touch of second
// adds to safe[2], an out to out[2], and a retouch counts as turned back; other rulings leave the
// run open.
void TrickWatch::_logged(const RulesEvent& event) {
    const bool walked = event.event == Ruling::walk || event.event == Ruling::hit_by_pitch;
    _tally.on_base += walked && _match.human_batting();
    _tally.bunted_fouls += event.event == Ruling::foul && _bunted;
    const bool out = event.event == Ruling::out;
    _tally.picked_off += out && _match.pickoff->active();
    if (!_run.gone || event.runner != _run.runner) return;
    const bool touches = event.event == Ruling::base_touch || event.event == Ruling::home_touch;
    const bool there = touches && event.base == _run.from + 1, back = event.event == Ruling::retouch;
    if (!there && !out && !back) return;
    _tally.safe[size_t(_run.from) + 1] += there;
    _tally.out[size_t(_run.from) + 1] += out;
    _tally.turned_back += back;
    // Cleared, so that a later ruling on the same man does not count this run twice.
    _run = {};
}

void TrickWatch::_follow_runner() {
    constexpr float GONE = 4;                             // m
    const RunnerRecord* man = _match.rules.runner(_match.runners->human_runner_id);
    // A new pitch or a batted ball ends the watch on him: what he does then is no longer a run
    // with the pitch.
    if (_match.phase == MatchPhase::ready || (_match.phase == MatchPhase::live && _match.batted())) _run = {};
    if (!man || !man->running() || man->base < 1 || _match.phase != MatchPhase::pitch) return;
    const Vec3 at = _match.runners->where(man->id)->position;
    if (flat_distance(at, Vec3(BAGS[size_t(man->base)])) > GONE && !man->on_base) _run = {man->id, man->base, true};
}

void TrickWatch::after_step() {
    _follow_runner();
    if (_match.phase == MatchPhase::ready) _bunted = false;
    const bool throws_over = _match.pickoff->active();
    // Only the step in which the throw begins counts, however many steps it stays active.
    if (throws_over && !_throws_over) {
        ++_tally.throws_over;
        // base() counts from 1 and the list of bases from 0.
        _thrown_at.insert(_match.rules.bases[size_t(_match.pickoff->base()) - 1]);
    }
    _throws_over = throws_over;
}

bool TrickWatch::ran() const {
    const std::array<int, 5> none{};
    return _tally.turned_back > 0 || _tally.safe != none || _tally.out != none;
}

// Call it once, at the end: each call adds the hits to on_base again, which until then holds only
// walks and batters hit by a pitch.
TrickTally TrickWatch::finish() {
    _tally.thrown_at = int(_thrown_at.size());
    _tally.plates = _match.user.plate_appearances;
    _tally.on_base += _match.user.hits;
    return _tally;
}
