// Plays whole matches without a picture, prints a line each and one table at the end.
#include <algorithm>
#include <cstdio>
#include <optional>

#include "engine/core/text.h"
#include "engine/os/device.h"
#include "scripts/match/match_situation.h"
#include "support/bare_match.h"
#include "support/far_friend.h"
#include "support/match_program.h"

using match_program::flag, match_program::number;

namespace {

constexpr const char* HELP = R"(play_matches [option ...]    exit code 1 where something is wrong
  --count=20       matches
  --seed=1         of the first; the next ones follow
  --position=SS    the user plays there, any: by turns; without it nine computers play on each side
  --friend=MS      the user pitches, and a friend catches so far away: ms there and back
  --skill=average  his: beginner, average or expert
  --difficulty=1   his choice: 0 easy to 2 hard
  --newcomer       it is his first match
  --watches        he leaves every ball that is hit to the others
  --swing=balanced or power
  --step=60        steps a second
  --habit=none     of the user: stops, idle, random, careless, strays, stubborn or slow, see
                   scripts/match/player_habits.h; any: by turns
  --trick=none     of the user, instead of honest play: throw-over, throw-at-lean, throw-by-turns (as pitcher), steal,
                   feint, dance, bunt, see scripts/match/player_tricks.h. The last lines tell what it brought
  --moment=BASE    instead of matches: only the moment for the trick, so often, with a runner on that base. None: he
                   swings
  --trained        the user has bought all that makes his player better
  --jobs=1         processes that share the matches
  --situations     instead: each set piece so often, half of them played by one who only watches
  --verbose        a line a play: bases held, what was hit, who had the ball when, where it was thrown (>), what came
                   of it, how long it took and how it ended
)";

// moment at 0 means whole matches. friend_delay is optional because 0 ms is a delay like any other
// and must differ from having no friend at all.
struct Options {
    int count = 20, jobs = 1, moment = 0;
    int64_t seed = 1;
    double rate = 60;
    std::optional<double> friend_delay;  // s
    std::string position;
    ScriptedPlayer::Skill skill;
    int difficulty = 1;
    // 0.65 is the balanced swing and 1 the power swing, as main sets them.
    double strength = 0.65;
    PlayerHabits::Kind habit = PlayerHabits::Kind::none;
    PlayerTricks::Kind trick = PlayerTricks::Kind::none;
    bool any_habit = false, trained = false, verbose = false, situations = false, newcomer = false, watches = false;
};

// Plays each match whose number is first plus a multiple of the jobs: with 20 matches and 4 jobs,
// share 1 takes 1, 5, 9, 13 and 17. One BareMatch serves them all, so training it once before the
// loop is enough.
match_run::Tally play_share(const Options& options, int first) {
    match_run::Tally all;
    BareMatch bare;
    if (options.trained) bare.train();
    for (int i = first; i < options.count; i += options.jobs) {
        match_run::Order order{.role = options.position,
                               .seed = options.seed + i,
                               .step = 1 / options.rate,
                               .skill = options.skill,
                               .difficulty = options.difficulty,
                               .newcomer = options.newcomer,
                               .told = {}};
        // Who presses at random behind the plate lets whole line-ups home.
        if (options.any_habit || options.habit != PlayerHabits::Kind::none) order.longest *= 2;
        // The order holds its own copy of the skill, so what is set here for one match does not
        // reach the next.
        order.skill.strength = options.strength;
        order.skill.idleness = options.watches;
        order.skill.habit = options.habit;
        order.skill.trick = options.trick;
        // HABITS is the number of kinds after none and has to grow with them, or "any" never
        // reaches the new ones.
        constexpr size_t PLACES = MatchScene::POSITIONS.size(), HABITS = 7;
        const size_t turn = size_t(order.seed);  // a seed names the same match whatever the count
        if (options.position == "any") order.role = MatchScene::POSITIONS[turn % PLACES];
        // The habit moves on only when all places have had their turn, so PLACES times 7 seeds in
        // a row meet every pair once. If there were nine places, seed 20 would give place 20 % 9 =
        // 2 and kind 1 + 20 / 9 % 7 = 3. The 1 skips none.
        if (options.any_habit) order.skill.habit = PlayerHabits::Kind(1 + turn / PLACES % HABITS);
        // Only the tricks are added up on this path, not the matches, which is why main returns
        // before it compares the matches with the count.
        if (options.moment > 0) {
            all.tricks += bare.try_trick(order, options.moment);
            continue;
        }
        // Made outside the lambda, which holds it by reference; it lives until the end of this
        // pass and so outlasts the play.
        const std::string seed = engine::format("%lld", static_cast<long long>(order.seed));
        if (options.verbose)
            order.told = [&](const std::string& line) { std::printf("%s %s\n", seed.c_str(), line.c_str()); };
        // Made anew for each match and gone at the end of the pass, so no friend is carried over
        // into the next one. Without a delay it stays empty.
        std::optional<FarFriend> partner;
        if (options.friend_delay)
            partner.emplace(bare.match(), order.seed, FarFriend::Habits{.delay = *options.friend_delay});
        const match_run::Report report = bare.play(order);
        // An empty role means that computers play everywhere, and then there is no user to tell
        // about.
        const std::string user = order.role.empty() ? "" : ", the user " + match_run::of_user(report.tally);
        std::printf("seed %s: %s in %d innings, %.1f min, %d pitches, log %08x%s\n", seed.c_str(),
                    report.summary.score_text.c_str(), int(report.summary.innings), report.tally.seconds / 60,
                    report.tally.pitches, report.fingerprint, user.c_str());
        for (const std::string& fault : report.faults) std::printf("  FAULT %s\n", fault.c_str());
        all += report.tally;
    }
    return all;
}

// Each must come to an end, and be there to be won and lost.
int practise_all(const Options& options) {
    BareMatch bare;
    int faults = 0;
    // Every fault counts, but only the first 20 over all set pieces are printed.
    const auto fault = [&](const std::string& what) {
        if (++faults <= 20) std::printf("  FAULT %s\n", what.c_str());
    };
    for (const MatchSituation::Setup& setup : MatchSituation::all()) {
        int won = 0, won_idle = 0, endless = 0, touched = 0;
        double longest = 0, margins = 0;
        for (int round = 0; round < options.count; ++round) {
            // Odd rounds are played by one who only watches, so each set piece shows how often it
            // is won with and without doing anything.
            const bool idle = round % 2 == 1;
            // Gives no summary if the piece did not come to its end. Such a round is left out of
            // the times and margins, but still counts among the rounds played in the printed line.
            const auto summary =
                match_run::practise(bare.match(), setup.id, options.seed + round, idle, 1 / options.rate,
                                    fault);
            if (!summary) {
                ++endless;
                continue;
            }
            (idle ? won_idle : won) += summary->success;
            longest = std::max(longest, summary->play_seconds);
            // A margin below zero means that there was none to measure. Margins of -1, 12 and 20
            // ms make touched 2 and the sum 32, printed as 16 ms apart.
            touched += summary->contact_margin_ms >= 0;
            margins += std::max(0.0, summary->contact_margin_ms);
            if (!options.verbose) continue;
            std::printf("%s %d:", summary->practice.c_str(), round);
            for (const std::string& line : summary->highlights) std::printf("  %s", line.c_str());
            std::printf("  (%.1f s)\n", summary->play_seconds);
        }
        // Of 5 rounds, 3 are played and 2 watched; the halves are rounded to fit, as round 0 is a
        // played one.
        std::printf("%-14s won %3d of %3d, watching %3d of %3d, never ended %d, longest %4.1f s",
                    std::string(setup.id).c_str(), won, (options.count + 1) / 2, won_idle, options.count / 2, endless,
                    longest);
        if (touched > 0) std::printf(", %.0f ms apart", margins / touched);
        std::printf("\n");
        // Added after the line is printed, so that a piece without an end makes the program end
        // with 1 even where nothing else went wrong.
        faults += endless;
    }
    return faults;
}

}  // namespace

int main(int count, char** arguments) {
    // Has to stay ahead of any output: setvbuf may be used only before anything else is done with
    // the stream.
    std::setvbuf(stdout, nullptr, _IOLBF, 1 << 16);  // lines stay whole where processes share it
    Options options;
    // This and the next four take the word after their option and return whether they know it. An
    // unknown level leaves the skill as it was.
    const auto level = [&](const std::string& name) {
        const bool known = std::ranges::find(ScriptedPlayer::LEVELS, name) != ScriptedPlayer::LEVELS.end();
        if (known) options.skill = ScriptedPlayer::skill_at(name);
        return known;
    };
    const auto swing = [&](const std::string& name) {
        options.strength = name == "power" ? 1 : 0.65;
        return name == "balanced" || name == "power";
    };
    // "any" is no kind of its own: it sets the flag, leaves the habit at none, and play_share then
    // picks one by the seed.
    const auto habit = [&](const std::string& name) {
        options.any_habit = name == "any";
        options.habit = PlayerHabits::find(name).value_or(PlayerHabits::Kind::none);
        return options.any_habit || PlayerHabits::find(name);
    };
    const auto trick = [&](const std::string& name) {
        options.trick = PlayerTricks::find(name).value_or(PlayerTricks::Kind::none);
        return PlayerTricks::find(name).has_value();
    };
    // "any" is kept as a word and becomes a real position only in play_share, match by match.
    const auto position = [&](const std::string& name) {
        options.position = name;
        return name == "any" || std::ranges::find(MatchScene::POSITIONS, name) != MatchScene::POSITIONS.end();
    };
    // Begins below zero so that a given 0 can be told from no option at all.
    double friend_delay = -1;
    const auto ended = match_program::read(
        count, arguments, HELP,
        {number("--count", options.count, 1), number("--seed", options.seed, 0), {"--position", position},
         number("--friend", friend_delay, 0, 0.001), {"--skill", level},
         number("--difficulty", options.difficulty, 0), {"--swing", swing}, number("--step", options.rate, 30),
         {"--habit", habit}, {"--trick", trick}, number("--moment", options.moment, 1),
         flag("--newcomer", options.newcomer), flag("--watches", options.watches),
         flag("--trained", options.trained), number("--jobs", options.jobs, 1),
         flag("--situations", options.situations), flag("--verbose", options.verbose)});
    if (ended) return *ended;
    // Comes after all options are read, so the user pitches whatever --position said.
    if (friend_delay >= 0) {
        options.friend_delay = friend_delay;
        options.position = "P";
    }
    // Set pieces go before everything else: with --situations, neither matches nor moments are
    // played.
    if (options.situations) return practise_all(options) > 0;
    const auto began = engine::clocks::unix_seconds();
    const auto all = match_program::play_shares<match_run::Tally>(
        options.jobs, [&](int share) { return play_share(options, share); });
    if (options.moment > 0) {
        std::printf("%s", table(all.tricks).c_str());
        return all.faults > 0;
    }
    const double took = engine::clocks::unix_seconds() - began;
    // The jobs run side by side, so the time is multiplied by their number to get the cost of one
    // step: 2 s with 4 jobs and 1000000 steps are 0.008 ms each.
    std::printf("\n%s  %.0f times as fast as played, %.3f ms a step\n", match_run::table(all).c_str(),
                all.seconds / took, 1000 * took * options.jobs / std::max(1, all.steps));
    // Matches that are missing from the sum are an error too, even if none of those that came back
    // has a fault.
    return all.faults > 0 || all.matches < options.count;
}
