/*
 * Plays whole matches, single tricks and practice situations with a scripted player, and turns the
 * counts into a readable table. Each run sets the seed, starts the match and then loops: the
 * player acts, the match advances by one step, and the watches look at the result. Tallies from
 * separate runs are added up with operator+= before table() sets them beside the figures of real
 * baseball. The runs end by themselves, through a watch that finds the match stuck or through a
 * limit on the match's age.
 */
#include "support/match_run.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "engine/core/text.h"
#include "scripts/match/caster.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/match_pace.h"
#include "scripts/match/plate_cycle.h"
#include "scripts/profile/demo_profile.h"
#include "support/match_watch.h"

namespace match_run {

namespace {

// A whole of 0 gives 0, so a table of an empty tally can still be printed.
double share(int part, int whole) { return whole > 0 ? double(part) / whole : 0; }
int sum(const std::array<int, 2>& teams) { return teams[0] + teams[1]; }

// Below which value that share of all lies.
template <size_t COUNT>
int quantile(const std::array<int, COUNT>& values, double part) {
    // Takes the counts off from the lowest value until the wanted part is used up. For counts {2,
    // 1, 1} and 0.9, left goes 3.6, 1.6, 0.6 and the answer is 2; for 0.5 it goes from 2 to 0 at
    // once and the answer is 0. A part of 1 gives the highest value that was seen, and no counts
    // at all give 0.
    double left = part * std::accumulate(values.begin(), values.end(), 0);
    size_t value = 0;
    while (value + 1 < COUNT && (left -= values[value]) > 0) ++value;
    return int(value);
}

}  // namespace

Tally& Tally::operator+=(const Tally& other) {
    // A plain counter that is added to Tally must be listed here too, or it is lost when tallies
    // are joined.
    constexpr std::array COUNTS = {
        &Tally::matches, &Tally::halves, &Tally::steps, &Tally::pitches, &Tally::plays, &Tally::faults,
        &Tally::strikeouts, &Tally::walks, &Tally::hit_batters, &Tally::grounders, &Tally::grounder_outs,
        &Tally::liners, &Tally::liners_caught, &Tally::flies, &Tally::flies_caught, &Tally::double_plays,
        &Tally::steals, &Tally::caught_stealing, &Tally::throws, &Tally::wild_throws, &Tally::fouls,
        &Tally::dead_balls, &Tally::cut_idle, &Tally::cut_long, &Tally::batters, &Tally::contacts,
        &Tally::user_bats, &Tally::user_hits, &Tally::user_home_runs, &Tally::user_wins, &Tally::user_hit_matches,
        &Tally::outs, &Tally::in_the_eye, &Tally::grounders_for_two, &Tally::turned_two,
        &Tally::forced_on_hits, &Tally::passed, &Tally::passed_advances,
        &Tally::doubles, &Tally::triples, &Tally::thrown_behind, &Tally::restless,
    };
    for (const auto count : COUNTS) this->*count += other.*count;
    for (size_t team : {0, 1}) {
        runs[team] += other.runs[team];
        hits[team] += other.hits[team];
        home_runs[team] += other.home_runs[team];
    }
    // Indexed by the base where the runner stood, first or second.
    for (size_t base : {1, 2}) {
        singles[base] += other.singles[base];
        two_bases[base] += other.two_bases[base];
    }
    for (size_t i = 0; i < launches.size(); ++i) {
        launches[i] += other.launches[i];
        in_play[i] += other.in_play[i];
    }
    for (size_t i = 0; i < waits.size(); ++i) waits[i] += other.waits[i];
    seconds += other.seconds;
    // A distance, not a count: the smallest of all runs is kept.
    nearest = std::min(nearest, other.nearest);
    tricks += other.tricks;
    return *this;
}

std::string table(const Tally& t) {
    const auto rate = [&](const char* name, int count, const char* wanted = "") {  // of a team
        // Each half-inning is one team at bat, so nine of them are its game: 36 runs in 72
        // half-innings give 4.50.
        return engine::format("  %-28s %6d   %7.2f   %s\n", name, count, 9 * share(count, t.halves), wanted);
    };
    const auto of = [](const char* name, int part, int whole, const char* wanted = "") {
        return engine::format("  %-28s %6d   %6.0f%%   %s\n", name, part, 100 * share(part, whole), wanted);
    };
    std::string text = engine::format("%d matches, %d half-innings, %.1f min each, %d pitches, %d live balls\n",
                                      t.matches, t.halves, t.seconds / 60 / std::max(1, t.matches), t.pitches, t.plays);
    text += "  in nine innings a team               seen       baseball\n";
    text += rate("runs", sum(t.runs), "4 to 5.5") + rate("hits", sum(t.hits), "8.5 to 11");
    text += rate("doubles", t.doubles, "1.5 to 1.9") + rate("triples", t.triples, "0.1 to 0.25");
    text += rate("home runs", sum(t.home_runs), "0.7 to 1.3") + rate("strikeouts", t.strikeouts, "6 to 9");
    text += rate("walks", t.walks, "2.5 to 4") + rate("hit batters", t.hit_batters) + rate("steals", t.steals, "0.7");
    text += rate("caught stealing", t.caught_stealing, "0.2") + rate("double plays", t.double_plays, "0.6 to 1");
    // Walks and hit batters are no times at bat: 9 hits by 40 batters with 3 walks and 1 hit
    // batter are 9 / 36 = .250.
    text += engine::format("  %-28s %6d   %7.3f   .245 to .265\n", "batting average", sum(t.hits),
                           share(sum(t.hits), t.batters - t.walks - t.hit_batters));
    text += of("grounders turned into outs", t.grounder_outs, t.grounders, "65% or more");
    text += of("liners caught", t.liners_caught, t.liners) + of("flies caught", t.flies_caught, t.flies, "75%");
    text += of("contacts that were foul", t.fouls, t.contacts, "45%");
    text += engine::format("  %-28s %6d   %7.2f   3.3 to 3.9\n", "pitches to a batter", t.pitches,
                           share(t.pitches, t.batters));
    // The angles are stored from -90 degrees upward, so index 100 means 10 degrees. Cutting a
    // twentieth off at either end leaves nine in ten.
    const auto launched = [](const char* name, const std::array<int, 181>& angles) {
        return engine::format("  %-28s          %d to %d degrees   -30 to 55\n", name, quantile(angles, 0.05) - 90,
                              quantile(angles, 0.95) - 90);
    };
    text += launched("nine in ten launched at", t.launches) + launched("nine in ten that were fair", t.in_play);
    text += of("two turned where they could", t.turned_two, t.grounders_for_two);
    text += of("first to third on singles", t.two_bases[1], t.singles[1], "28%");
    text += of("second home on singles", t.two_bases[2], t.singles[2], "60%");
    text += engine::format("  %-28s %6d             never\n", "forced at second on hits", t.forced_on_hits);
    text += rate("pitches past the catcher", t.passed, "0.2 to 0.6");
    text += of("and runners went on", t.passed_advances, t.passed);
    text += rate("throws that nobody caught", t.wild_throws, "below 0.3");
    text += engine::format("  %-28s %6d             never\n", "thrown behind all runners", t.thrown_behind);
    text += engine::format("  %-28s %6d             never\n", "fielders who went in circles", t.restless);
    text += engine::format("  dead balls %d; cut by a watchdog: nobody did anything %d, too long %d\n", t.dead_balls,
                           t.cut_idle, t.cut_long);
    text += rate("outs in play", t.outs);
    if (std::isfinite(t.nearest)) {
        text +=
            engine::format("  nearest body %.2f m from the user's eye, %d times too near\n", t.nearest, t.in_the_eye);
    }
    text += engine::format("  runs %d : %d, faults %d\n", t.runs[0], t.runs[1], t.faults);
    // Without a time at bat for the user, his lines and the table of tricks are left out.
    if (t.user_bats == 0) return text;
    text += engine::format("  the user: batted %.3f in %d, a hit in %.0f%% of the matches, %d home runs (%.2f a match), "
                           "won %.0f%%\n",
                           share(t.user_hits, t.user_bats), t.user_bats, 100 * share(t.user_hit_matches, t.matches),
                           t.user_home_runs, share(t.user_home_runs, t.matches),
                           100 * share(t.user_wins, t.matches));
    // The waits are counted by whole seconds, so the quantiles are seconds themselves; the last
    // one is the longest wait.
    text += engine::format("  he waited for something to do: one time in two %d s or more, in ten %d, "
                           "at most %d (wanted: below 15, and 60)\n",
                           quantile(t.waits, 0.5), quantile(t.waits, 0.9), quantile(t.waits, 1));
    return text + ::table(t.tricks);
}

std::string of_user(const Tally& t) {
    return engine::format("%d for %d, waited for up to %d s", t.user_hits, t.user_bats, quantile(t.waits, 1));
}

Report play(DemoMatch& match, const Order& order) {
    match.seed = order.seed;
    if (order.difficulty) match.stage.profile.set_difficulty(*order.difficulty);
    if (order.newcomer) match.stage.profile.games = 0;
    // Both watches are there before the match starts, so its beginning does not escape them; the
    // player comes after it, when the role is given.
    MatchWatch watch(match, order);
    TrickWatch tricks(match);
    match.start_match(order.role);
    ScriptedPlayer player(match, order.seed, order.skill);
    while (match.phase != MatchPhase::finished && !watch.stuck) {
        // The match's step as the user feels it: at double speed, a sixtieth of match time is
        // 1/120 s to him. Pace and caster run on his time, the match and the player on its own.
        const double felt = order.step / match.pace->speed();
        match.pace->advance(felt);
        match.caster->frame_step(felt);
        // Without a position for the user the computer plays alone, and the scripted player stays
        // out.
        if (match.user_position >= 0) player.step(order.step);
        match.advance(order.step);
        watch.after_step(order.step);
        tricks.after_step();
    }
    watch.report.tally.tricks = tricks.finish();
    watch.finish();
    // The watch is local and its report only a member, so without the move it would be copied.
    return std::move(watch.report);
}

namespace {

// The referee is told a past that leads there.
void put_on(MatchRules& rules, int base) {
    rules.begin_pitch();
    const int runner = rules.start_live_ball();
    for (int reached = 1; reached <= base; ++reached) rules.touch_base(runner, reached, 0);
    rules.end_play();
}

void strike_out_side(MatchRules& rules) {
    // Three strikes for each of three batters make three outs and end the half-inning. It counts
    // on a fresh count with nobody out, as at the start of a match.
    for (int strike = 0; strike < 9; ++strike) {
        rules.begin_pitch();
        rules.pitch(PitchCall::strike, true, 0);
        rules.end_play();
    }
}

}  // namespace

TrickTally try_trick(DemoMatch& match, const Order& order, int base) {
    constexpr double LONGEST = 60;                        // s
    using Kind = PlayerTricks::Kind;
    const Kind trick = order.skill.trick;
    // For a trick of the pitcher the user takes the mound in the first half. For the others that
    // half is struck out, so that his own side comes to bat. Only a plain time at bat or a bunt
    // begins with empty bases; otherwise a man is put on, an opponent when the user pitches and a
    // teammate when he does not.
    const bool pitches = PlayerTricks::throws(trick), bats = trick == Kind::none || trick == Kind::bunt;
    match.seed = order.seed;
    if (order.difficulty) match.stage.profile.set_difficulty(*order.difficulty);
    match.start_match(pitches ? "P" : "SS");
    match.rules.guaranteed_team = match.rules.guaranteed_slot = -1;
    if (!pitches) strike_out_side(match.rules);
    if (!bats) put_on(match.rules, base);
    // Comes after the rules have been told of outs and runners, so the plate is set up from that
    // state. The batter who is remembered below is read only then.
    match.plate_cycle->new_plate();
    TrickWatch watch(match);
    ScriptedPlayer player(match, order.seed, order.skill);
    const int batter = match.plate.batter;
    // A new batter or a runner who has gone is not enough: the play must also have come back to
    // ready, so that the tally sees how it ended.
    const auto over = [&] { return match.phase == MatchPhase::ready && (match.plate.batter != batter || watch.ran()); };
    while (!over() && match.phase != MatchPhase::finished && match.age < LONGEST) {
        player.step(order.step);
        match.advance(order.step);
        watch.after_step();
    }
    const TrickTally tally = watch.finish();
    match.leave();
    return tally;
}

// Returns nothing when the situation cannot be started or does not finish before the match is 90 s
// old.
std::optional<MatchSummary> practise(DemoMatch& match, std::string_view situation, int64_t seed, bool idle,
                                     double step, const std::function<void(const std::string&)>& fault) {
    constexpr double LONGEST = 90;                        // s
    std::optional<MatchSummary> summary;
    const engine::Connection told = match.match_finished.connect([&](const MatchSummary& found) { summary = found; });
    match.seed = seed;
    if (match.start_situation(situation)) {
        ScriptedPlayer::Skill skill = ScriptedPlayer::skill_for(situation);
        // Idle sets the idleness to 1, not idle to 0, whatever the situation's skill had.
        skill.idleness = idle;
        ScriptedPlayer player(match, seed, skill);
        PeopleWatch people(match, [&](const std::string& what) {
            // Situation, seed and time go in front of each fault, so that it can be played again
            // and found.
            fault(engine::format("%s seed %lld at %.2f: ", std::string(situation).c_str(),
                                 static_cast<long long>(seed), match.age) + what);
        });
        while (!summary && match.age < LONGEST) {
            player.step(step);
            match.advance(step);
            people.advance(step);
        }
    }
    // The handler writes to a local variable, so it must be gone before this returns: the match
    // lives on and may finish again.
    match.match_finished.disconnect(told);
    return summary;
}

}  // namespace match_run
