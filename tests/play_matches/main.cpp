// Plays whole matches without a picture, prints a line each and one table at the end.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <optional>

#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include "engine/core/text.h"
#include "engine/os/device.h"
#include "scripts/match/match_situation.h"
#include "support/bare_match.h"
#include "support/far_friend.h"

namespace {

constexpr const char* HELP = R"(play_matches [option ...]    exit code 1 where something is wrong
  --count=20       matches
  --seed=1         of the first; the next ones follow
  --position=SS    the user plays there, any: by turns; without it nine computers play on each side
  --friend=MS      the user pitches, and a friend catches so far away: ms there and back
  --skill=average  his: beginner, average or expert
  --difficulty=1   his choice: 0 easy to 2 hard
  --swing=balanced or power
  --step=60        steps a second
  --habit=none     of the user: stops, idle, random or careless, see scripts/match/player_habits.h; any: by turns
  --jobs=1         processes that share the matches
  --situations     instead: each set piece so often, half of them played by one who only watches
  --verbose        a line a play: bases held, what was hit, who had the ball when, where it was thrown (>), what came
                   of it, how long it took and how it ended
)";

struct Options {
    int count = 20, jobs = 1;
    int64_t seed = 1;
    double rate = 60;
    std::optional<double> friend_delay;  // s
    std::string position;
    ScriptedPlayer::Skill skill;
    int difficulty = 1;
    double strength = 0.65;
    PlayerHabits::Kind habit = PlayerHabits::Kind::none;
    bool any_habit = false, verbose = false, situations = false;
};

bool is_level(const std::string& name) {
    return std::ranges::find(ScriptedPlayer::LEVELS, name) != ScriptedPlayer::LEVELS.end();
}

bool read(Options& options, const std::string& argument) {
    const size_t equals = std::min(argument.find('='), argument.size());
    const std::string name = argument.substr(0, equals);
    const std::string value = argument.substr(std::min(equals + 1, argument.size()));
    if (name == "--count") options.count = std::atoi(value.c_str());
    else if (name == "--seed") options.seed = std::atoll(value.c_str());
    else if (name == "--position") options.position = value;
    else if (name == "--friend") options.friend_delay = std::atof(value.c_str()) / 1000;
    else if (name == "--skill" && is_level(value)) options.skill = ScriptedPlayer::skill_at(value);
    else if (name == "--difficulty") options.difficulty = std::atoi(value.c_str());
    else if (name == "--swing" && (value == "balanced" || value == "power"))
        options.strength = value == "power" ? 1 : 0.65;
    else if (name == "--step") options.rate = std::atof(value.c_str());
    else if (name == "--habit" && PlayerHabits::find(value)) options.habit = *PlayerHabits::find(value);
    else if (name == "--habit" && value == "any") options.any_habit = true;
    else if (name == "--jobs") options.jobs = std::atoi(value.c_str());
    else if (name == "--verbose") options.verbose = true;
    else if (name == "--situations") options.situations = true;
    else return false;
    if (options.friend_delay) options.position = "P";
    return options.count > 0 && options.jobs > 0 && options.rate >= 30;
}

match_run::Tally play_share(const Options& options, int first) {
    match_run::Tally all;
    BareMatch bare;
    for (int i = first; i < options.count; i += options.jobs) {
        match_run::Order order{.role = options.position,
                               .seed = options.seed + i,
                               .step = 1 / options.rate,
                               .skill = options.skill,
                               .difficulty = options.difficulty,
                               .told = {}};
        order.skill.strength = options.strength;
        order.skill.habit = options.habit;
        constexpr size_t PLACES = MatchScene::POSITIONS.size(), HABITS = 4;
        const size_t turn = size_t(order.seed);  // a seed names the same match whatever the count
        if (options.position == "any") order.role = MatchScene::POSITIONS[turn % PLACES];
        if (options.any_habit) order.skill.habit = PlayerHabits::Kind(1 + turn / PLACES % HABITS);
        const std::string seed = engine::format("%lld", static_cast<long long>(order.seed));
        if (options.verbose)
            order.told = [&](const std::string& line) { std::printf("%s %s\n", seed.c_str(), line.c_str()); };
        std::optional<FarFriend> partner;
        if (options.friend_delay)
            partner.emplace(bare.match(), order.seed, FarFriend::Habits{.delay = *options.friend_delay});
        const match_run::Report report = bare.play(order);
        std::printf("seed %s: %s in %d innings, %.1f min, %d pitches, log %08x\n", seed.c_str(),
                    report.summary.score_text.c_str(), int(report.summary.innings), report.tally.seconds / 60,
                    report.tally.pitches, report.fingerprint);
        for (const std::string& fault : report.faults) std::printf("  FAULT %s\n", fault.c_str());
        all += report.tally;
    }
    return all;
}

// Each share in a process of its own: the engine plays one match at a time.
match_run::Tally play_all(const Options& options) {
    if (options.jobs == 1) return play_share(options, 0);
    const size_t bytes = sizeof(match_run::Tally) * size_t(options.jobs);
    void* shared = mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    match_run::Tally* tallies = static_cast<match_run::Tally*>(shared);
    for (int job = 0; job < options.jobs; ++job) {
        if (fork() != 0) continue;
        tallies[job] = play_share(options, job);
        std::exit(0);
    }
    match_run::Tally all;
    int status = 0;
    while (wait(&status) > 0) {
        if (status == 0) continue;
        std::printf("FAULT a process ended with %d\n", status);
        ++all.faults;
    }
    for (int job = 0; job < options.jobs; ++job) all += tallies[job];
    return all;
}

// Each must come to an end, and be there to be won and lost.
int practise_all(const Options& options) {
    BareMatch bare;
    int faults = 0;
    for (const MatchSituation::Setup& setup : MatchSituation::all()) {
        int won = 0, won_idle = 0, endless = 0, touched = 0;
        double longest = 0, margins = 0;
        for (int round = 0; round < options.count; ++round) {
            const bool idle = round % 2 == 1;
            const auto summary =
                match_run::practise(bare.match(), setup.id, options.seed + round, idle, 1 / options.rate);
            if (!summary) {
                ++endless;
                continue;
            }
            (idle ? won_idle : won) += summary->success;
            longest = std::max(longest, summary->play_seconds);
            touched += summary->contact_margin_ms >= 0;
            margins += std::max(0.0, summary->contact_margin_ms);
            if (!options.verbose) continue;
            std::printf("%s %d:", summary->practice.c_str(), round);
            for (const std::string& line : summary->highlights) std::printf("  %s", line.c_str());
            std::printf("  (%.1f s)\n", summary->play_seconds);
        }
        std::printf("%-14s won %3d of %3d, watching %3d of %3d, never ended %d, longest %4.1f s",
                    std::string(setup.id).c_str(), won, (options.count + 1) / 2, won_idle, options.count / 2, endless,
                    longest);
        if (touched > 0) std::printf(", %.0f ms apart", margins / touched);
        std::printf("\n");
        faults += endless;
    }
    return faults;
}

}  // namespace

int main(int count, char** arguments) {
    std::setvbuf(stdout, nullptr, _IOLBF, 1 << 16);  // lines stay whole where processes share it
    Options options;
    if (!std::all_of(arguments + 1, arguments + count, [&](const char* one) { return read(options, one); })) {
        std::fputs(HELP, stderr);
        return 2;
    }
    if (options.situations) return practise_all(options) > 0;
    const auto began = engine::clocks::unix_seconds();
    const match_run::Tally all = play_all(options);
    const double took = engine::clocks::unix_seconds() - began;
    std::printf("\n%s  %.0f times as fast as played, %.3f ms a step\n", match_run::table(all).c_str(),
                all.seconds / took, 1000 * took * options.jobs / std::max(1, all.steps));
    return all.faults > 0 || all.matches < options.count;
}
