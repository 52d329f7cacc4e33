// Plays whole matches of two friends on two devices, each a whole game, and looks whether both show the same.
#include <algorithm>
#include <cstdio>
#include <map>

#include "engine/core/text.h"
#include "support/coop_pair.h"
#include "support/match_program.h"

using test_support::CoopPair, test_support::SlowLine;
using match_program::flag, match_program::number;
using enum CoopPair::Who;

namespace {

constexpr const char* HELP = R"(play_coop [option ...]    exit code 1 where something is wrong
  --count=4        matches at each delay
  --seed=1         of the first; the next ones follow
  --delay=MS       there and back; without it 0, 100, 200 and 300 in turn
  --jitter=MS      more each way, at most
  --loss=0         percent of the exchanges that break off
  --signs-after=S  that the catcher thinks about each; without it 0.5, 3 and 6 in turn
  --jobs=1         pairs of games that share the matches
  --real           through the server's own process, as slowly as people play
  --verbose        what both devices show at each plate
)";
// Handed to until() as its limit. A match that reaches it is reported as one that does not end;
// the checks after it still run, except that of the two results.
constexpr double LONGEST = 5400;                         // s of the devices' clock, for a match
constexpr double LONGEST_STEP = 0.5;                     // m that the catcher moves in a frame
constexpr double SIGNS_AFTER[] = {0.5, 3, 6};            // s: people think

// A delay or signs_after below zero means that the option was not given: main then goes through
// its four delays, and play_share picks from SIGNS_AFTER. The delay and the jitter stay in ms here
// and become seconds only in play_share.
struct Options {
    int count = 4, jobs = 1, delay = -1, jitter = 0;
    int64_t seed = 1;
    double loss = 0, signs_after = -1;
    bool real = false, verbose = false;
};

// Of the matches at one delay. Plain: it is added up over processes.
struct Tally {
    int matches = 0, plates = 0, pictures = 0, faults = 0;
    int met = 0, caught = 0, thieves = 0, thrown_out = 0, sent_back = 0, thrown_home = 0, out_at_home = 0, tags = 0;
    int leaps = 0, backward = 0, jumps = 0;              // leaps: of the ball; jumps: of men
    double late = 0, seconds = 0, leap = 0, jump = 0;    // late: s, summed over the pictures' steps
    double catchers_step = 0;                            // m, the longest of a frame
    int64_t watched = 0, bytes_up = 0, bytes_down = 0;
    size_t largest = 0;

    // Counts, times and bytes are summed, while leap, jump, catchers_step and largest keep the
    // greater value, as they are records and not amounts. A new field has to be added here too, or
    // it is lost when matches and shares are put together.
    void operator+=(const Tally& other) {
        // Pointers to members let one loop add every int of the struct.
        for (int Tally::* count : {&Tally::matches, &Tally::plates, &Tally::pictures, &Tally::faults, &Tally::met,
                                   &Tally::caught, &Tally::thieves, &Tally::thrown_out, &Tally::sent_back,
                                   &Tally::thrown_home, &Tally::out_at_home, &Tally::tags, &Tally::leaps,
                                   &Tally::backward, &Tally::jumps})
            this->*count += other.*count;
        late += other.late;
        seconds += other.seconds;
        leap = std::max(leap, other.leap);
        jump = std::max(jump, other.jump);
        catchers_step = std::max(catchers_step, other.catchers_step);
        watched += other.watched;
        bytes_up += other.bytes_up;
        bytes_down += other.bytes_down;
        largest = std::max(largest, other.largest);
    }
};

// Each picture must say what the match was at that very step.
class Comparison {
public:
    // Called again and again while a match runs. The pitcher's picture is filed under its step
    // first, so that the catcher's can be found even if both show the same step in this call.
    void look(const CoopPair& pair, Tally& tally, bool verbose) {
        const CoopStatus &host = pair.seen(PITCHER), &guest = pair.seen(CATCHER);
        // A step below zero is no picture yet and is not filed.
        if (host.seen.tick >= 0) _match[host.seen.tick] = host.seen;
        while (_match.size() > 2000) _match.erase(_match.begin());
        // The same picture is seen over many calls and counts once. As _last begins at -1, this
        // also passes over a catcher who has no picture yet.
        if (guest.seen.tick <= _last) return;
        _last = guest.seen.tick;
        ++tally.pictures;
        const auto then = _match.find(_last);
        // A step that the pitcher's device never showed, or that has already dropped out of the
        // 2000 kept, counts as a difference as well.
        const bool same = then != _match.end() && then->second == guest.seen;
        // Each difference is counted, but details are printed only while the tally holds fewer
        // than four faults. The tally is that of the whole share, so faults of earlier matches use
        // up this allowance too.
        if (!same && ++tally.faults < 4) {
            std::printf("  FAULT at step %lld the devices differ\n", static_cast<long long>(_last));
            if (then != _match.end()) _tell("pitcher", then->second);
            _tell("catcher", guest.seen);
        }
        // With _plates at -1 to begin with, the first picture compared counts as a plate too.
        if (guest.seen.plates == _plates) return;
        _plates = guest.seen.plates;
        ++tally.plates;
        if (verbose) _tell("both", guest.seen);
    }

private:
    // Each base is printed as 1 or 0: bases of 4, -1 and 7 give 101, as a number below zero means
    // that nobody is there.
    static void _tell(const char* who, const CoopSeen& seen) {
        std::printf("  %s: %d%c %d:%d, %d out, %d-%d, on base %d%d%d, phase %d, call %d\n", who, seen.inning,
                    seen.half == 0 ? 't' : 'b', seen.score[1], seen.score[0], seen.outs, seen.balls, seen.strikes,
                    seen.bases[0] >= 0, seen.bases[1] >= 0, seen.bases[2] >= 0, seen.phase, seen.verdict);
    }
    // Ordered by step, so begin() is the oldest and the one to drop.
    std::map<int64_t, CoopSeen> _match;                  // by step, the newest
    int64_t _last = -1;
    int _plates = -1;
};

// Plays one match to its end or to LONGEST, comparing the pictures on the way, then checks what
// both devices have counted. Plates, pictures, faults and lateness go straight into the tally; the
// rest is gathered in a Tally of its own at the end and added once.
void play(CoopPair& pair, const Options& options, int64_t seed, Tally& tally) {
    Comparison comparison;
    const auto fault = [&](const char* what) {
        ++tally.faults;
        std::printf("  FAULT seed %lld: %s (%s; %s)\n", static_cast<long long>(seed), what, pair.seen(PITCHER).badge,
                    pair.seen(CATCHER).badge);
    };
    // The pair is used for several matches, and its clock and byte counts are read as differences
    // from here on.
    const double began = pair.now;
    const int64_t up = pair.line().bytes_up, down = pair.line().bytes_down;
    const bool over = pair.until([&] {
        comparison.look(pair, tally, options.verbose);
        const CoopStatus &host = pair.seen(PITCHER), &guest = pair.seen(CATCHER);
        // Lateness is taken only while both are in the field, the catcher's game is not held and
        // the first half of an inning is on. main divides the sum by watched to get the mean.
        if (host.where == CoopStatus::Where::field && guest.where == CoopStatus::Where::field && !guest.held &&
            guest.seen.half == 0) {
            tally.late += host.age - guest.age;
            ++tally.watched;
        }
        // Both must be done, and the catcher back in the lobby as well, before the match counts as
        // over.
        return host.done && guest.done && guest.where == CoopStatus::Where::lobby;
    }, LONGEST);
    const CoopStatus &host = pair.seen(PITCHER), &guest = pair.seen(CATCHER);
    if (!over) fault("it does not end");
    // One fault for each device that has any, however many it has counted itself.
    for (const CoopStatus* seen : {&host, &guest}) if (seen->faults > 0) fault(seen->fault);
    // One side is made a std::string so that the letters are compared and not two addresses.
    if (over && std::string(host.result) != guest.result) fault("two results");
    // With 140 pitches of his own and 3 pick-offs, 140 to 143 signs are in order; 139 or 144 are a
    // fault.
    const int more = guest.signs - host.own_pitches;     // a pick-off may come between sign and pitch
    if (more < 0 || more > host.pickoffs)
        fault(engine::format("%d pitches, but %d signs", host.own_pitches, guest.signs).c_str());
    const double step = std::max(host.catchers_step, guest.catchers_step);
    if (step > LONGEST_STEP) fault(engine::format("the catcher leaps %.2f m", step).c_str());
    const double jump = std::max(host.jump, guest.jump);
    if (host.jumps + guest.jumps > 0) fault(engine::format("a man leaps %.2f m", jump).c_str());
    for (const CoopPair::Who who : {PITCHER, CATCHER}) if (!pair.files_as_before(who)) fault("something was saved");
    std::printf("seed %lld: %s after %.1f min, %d pitches, %d of %d caught, %d of %d thieves out\n",
                static_cast<long long>(seed), host.result, (pair.now - began) / 60, host.pitches, host.caught, host.met,
                host.thrown_out, host.thieves);
    std::fflush(stdout);
    // Faults, plates, pictures, late and watched are left at zero here: they are in the tally
    // already and would count twice.
    Tally own{.matches = 1, .met = host.met, .caught = host.caught, .thieves = host.thieves,
              .thrown_out = host.thrown_out, .sent_back = host.sent_back,
              .thrown_home = host.thrown_home, .out_at_home = host.out_at_home, .tags = host.tags,
              .leaps = guest.leaps, .backward = guest.backward, .jumps = host.jumps + guest.jumps,
              .seconds = pair.now - began, .leap = guest.leap, .jump = jump, .catchers_step = step,
              .bytes_up = pair.line().bytes_up - up,
              .bytes_down = pair.line().bytes_down - down, .largest = pair.line().largest};
    tally += own;
}

// Share number first of options.jobs: with 4 matches and 2 jobs, share 1 plays matches 1 and 3. A
// match's seed depends on its number alone, so the split does not change which matches are played.
Tally play_share(const Options& options, int first) {
    Tally all;
    const SlowLine::Weather weather{options.delay / 1000.0, options.jitter / 1000.0, options.loss};
    // Goes by the number of the match, not by its seed: matches 0, 1 and 2 get 0.5, 3 and 6 s, and
    // match 3 gets 0.5 again.
    const auto thinks = [&](int match) {
        return options.signs_after < 0 ? SIGNS_AFTER[match % 3] : options.signs_after;
    };
    CoopPair pair({.seed = options.seed + first, .weather = weather, .real_server = options.real,
                   .calls_after = thinks(first), .ahead = true});
    for (int i = first; i < options.count; i += options.jobs) {
        // The pair was made with the seed and the thinking time of the first match, so only later
        // ones need a new start.
        if (i != first) pair.again(options.seed + i, thinks(i));
        play(pair, options, options.seed + i, all);
    }
    return all;
}

}  // namespace

int main(int count, char** arguments) {
    Options options;
    // Holds an exit code if the program is to end here, and nothing if it is to play.
    const auto ended = match_program::read(
        count, arguments, HELP,
        {number("--count", options.count, 1), number("--seed", options.seed, 0), number("--delay", options.delay, 0),
         number("--jitter", options.jitter, 0), number("--loss", options.loss, 0, 0.01),
         number("--signs-after", options.signs_after, 0),
         number("--jobs", options.jobs, 1), flag("--real", options.real), flag("--verbose", options.verbose)});
    if (ended) return *ended;
    std::map<int, Tally> table;
    for (const int delay : options.delay < 0 ? std::vector{0, 100, 200, 300} : std::vector{options.delay}) {
        // A copy, so that play_share gets a real delay and never the -1 for "not given".
        Options at_it = options;
        at_it.delay = delay;
        table[delay] =
            match_program::play_shares<Tally>(options.jobs, [&](int share) { return play_share(at_it, share); });
    }
    std::printf("\n%5s %8s %7s %9s %9s %13s %9s %5s %9s %9s %9s %8s %6s %6s %12s %7s\n", "delay", "matches", "plates",
                "pictures", "caught", "out+back/all", "at home", "tags", "late", "up", "down",
                "largest", "leaps", "step", "men leap", "faults");
    int faults = 0;
    for (const auto& [delay, all] : table) {
        // Mean in ms; the 1 keeps a row without a watched step from dividing by zero.
        const double late = 1000 * all.late / double(std::max<int64_t>(1, all.watched));
        // Factor from bytes to KB a second of the match's clock: 600000 bytes in 300 s become 2.0
        // KB/s. Less than a second counts as one.
        const double kilobytes = 1 / std::max(all.seconds, 1.0) / 1000;
        std::printf("%5d %8d %7d %9d %4d/%-4d %4d+%d/%-6d %4d/%-4d %5d %6.0f ms "
                    "%4.1f KB/s %4.1f KB/s %5.1f KB %6d %4.2f m %4d, %4.2f m %7d\n",
                    delay, all.matches, all.plates, all.pictures, all.caught, all.met, all.thrown_out, all.sent_back,
                    all.thieves, all.out_at_home, all.thrown_home, all.tags, late, double(all.bytes_up) * kilobytes,
                    double(all.bytes_down) * kilobytes, double(all.largest) / 1000, all.leaps, all.catchers_step,
                    all.jumps, all.jump, all.faults);
        faults += all.faults;
    }
    return faults > 0;
}
