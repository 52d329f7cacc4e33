#include "scripts/match/match_run.h"

#include "engine/core/text.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/match_watch.h"
#include "scripts/match/scripted_player.h"

namespace match_run {

namespace {

double share(int part, int whole) { return whole > 0 ? double(part) / whole : 0; }
int sum(const std::array<int, 2>& teams) { return teams[0] + teams[1]; }

}  // namespace

Tally& Tally::operator+=(const Tally& other) {
    constexpr std::array COUNTS = {
        &Tally::matches, &Tally::halves, &Tally::steps, &Tally::pitches, &Tally::plays, &Tally::faults,
        &Tally::strikeouts, &Tally::walks, &Tally::hit_batters, &Tally::grounders, &Tally::grounder_outs,
        &Tally::liners, &Tally::liners_caught, &Tally::flies, &Tally::flies_caught, &Tally::double_plays,
        &Tally::steals, &Tally::caught_stealing, &Tally::throws, &Tally::wild_throws, &Tally::fouls,
        &Tally::dead_balls, &Tally::cut_idle, &Tally::cut_long,
    };
    for (const auto count : COUNTS) this->*count += other.*count;
    for (size_t team : {0, 1}) {
        runs[team] += other.runs[team];
        hits[team] += other.hits[team];
        home_runs[team] += other.home_runs[team];
    }
    seconds += other.seconds;
    return *this;
}

std::string table(const Tally& t) {
    const auto rate = [&](const char* name, int count) {  // of a team
        const double an_inning = share(count, t.halves);
        return engine::format("  %-12s %6d   %6.3f an inning   %6.2f in nine\n", name, count, an_inning, 9 * an_inning);
    };
    const auto of = [](const char* name, int part, int whole) {
        return engine::format("  %-28s %6d of %6d   %3.0f%%\n", name, part, whole, 100 * share(part, whole));
    };
    std::string text = engine::format("%d matches, %d half-innings, %.1f min each, %d pitches, %d live balls\n",
                                      t.matches, t.halves, t.seconds / 60 / std::max(1, t.matches), t.pitches, t.plays);
    text += rate("runs", sum(t.runs)) + rate("hits", sum(t.hits)) + rate("home runs", sum(t.home_runs));
    text += rate("strikeouts", t.strikeouts) + rate("walks", t.walks) + rate("hit batters", t.hit_batters);
    text += rate("steals", t.steals) + rate("double plays", t.double_plays) + rate("fouls", t.fouls);
    text += of("grounders turned into outs", t.grounder_outs, t.grounders);
    text += of("liners caught", t.liners_caught, t.liners) + of("flies caught", t.flies_caught, t.flies);
    text += of("throws that nobody caught", t.wild_throws, t.throws);
    text += of("caught stealing", t.caught_stealing, t.steals + t.caught_stealing);
    text += engine::format("  dead balls %d; cut by a watchdog: nobody did anything %d, too long %d\n", t.dead_balls,
                           t.cut_idle, t.cut_long);
    text += engine::format("  runs %d : %d, faults %d\n", t.runs[0], t.runs[1], t.faults);
    return text;
}

Report play(DemoMatch& match, const Order& order) {
    match.seed = order.seed;
    MatchWatch watch(match, order);
    match.start_match(order.role);
    ScriptedPlayer player(match, order.seed, {});
    while (match.phase != MatchPhase::finished && !watch.stuck) {
        if (match.user_position >= 0) player.step(order.step);
        match.advance(order.step);
        watch.after_step(order.step);
    }
    watch.finish();
    return std::move(watch.report);
}

std::optional<MatchSummary> practise(DemoMatch& match, std::string_view situation, int64_t seed, bool idle,
                                     double step) {
    constexpr double LONGEST = 90;                        // s
    std::optional<MatchSummary> summary;
    const engine::Connection told = match.match_finished.connect([&](const MatchSummary& found) { summary = found; });
    match.seed = seed;
    if (match.start_situation(situation)) {
        ScriptedPlayer::Skill skill = ScriptedPlayer::skill_for(situation);
        skill.idleness = idle;
        ScriptedPlayer player(match, seed, skill);
        while (!summary && match.age < LONGEST) {
            player.step(step);
            match.advance(step);
        }
    }
    match.match_finished.disconnect(told);
    return summary;
}

}  // namespace match_run
