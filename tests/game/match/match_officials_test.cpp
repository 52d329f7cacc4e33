// The umpires in whole matches: each makes his own calls, at their moment, and none that fell while time flew.
#include "scripts/match/match_officials.h"

#include <gtest/gtest.h>

#include "engine/visual/view.h"
#include "scripts/fielding/fungo.h"
#include "scripts/match/bench.h"
#include "scripts/match/scripted_player.h"
#include "support/bare_match.h"

using namespace engine;

namespace {

constexpr double TICK = 1.0 / 60;

struct Fallen {
    Call call;
    int tick = 0;
    bool skipped = false;  // while the match ran fast, or just before
    int shown = -1;        // tick
};

}  // namespace

// The umpires listen to the match, and so does the test: it files each verdict under its serial,
// watches last_event of the four umpires for that serial, and so knows when and by whom a call was
// made.
TEST(MatchOfficials, MakeEveryCallOfAMatchAtItsMoment) {
    Tree tree;
    View& view = tree.root().make<View>("View");
    BareMatch bare(&view);
    DemoMatch& match = bare.match();
    auto& officials = view.add(std::make_unique<UmpireDirector>());
    auto& fungo = view.make<Fungo>("Fungo");
    fungo.setup(match.stage.walker);
    officials.setup(match.stage.walker, fungo,
                    [&] { return UmpireDirector::Game{.ready = true, .match = match_officials::seen(&match)}; });
    match_officials::listen(officials, match);

    std::map<int64_t, Fallen> calls;
    int tick = 0;
    match.verdict_called.connect([&](const Call& call) { calls[call.serial] = {call, tick, match.bench->skipping}; });
    int skipped = 0, made = 0, latest = 0;
    for (const auto& [role, seed] : {std::pair("", 1), {"SS", 2}}) {
        SCOPED_TRACE(role);
        match.seed = seed;
        match.start_match(role);
        ScriptedPlayer user(match, seed, {});
        // The count goes up only once the match is finished, which gives the umpires 120 more
        // ticks, two seconds, for the last calls.
        for (int after = 0; after < 120; after += match.phase == MatchPhase::finished) {
            ++tick;
            if (*role) user.step(TICK);
            match.physics_step(TICK);
            // Done after the step of the match and before that of the umpires, so that a call
            // still waiting when the match begins to run fast is marked before anyone can make it.
            for (auto& [serial, fallen] : calls) fallen.skipped |= match.bench->skipping && fallen.shown < 0;
            officials.frame_step(TICK);
            for (Umpire* official : {officials.plate, officials.base, officials.second, officials.third}) {
                // The sound is taken out each tick, so one found here was started in this tick.
                const bool shouts = std::exchange(official->voice->sound, nullptr) != nullptr;
                EXPECT_FALSE(shouts && match.bench->skipping);
                const auto found = calls.find(official->last_event);
                // last_event can keep its serial after the call, so only the first tick that shows
                // it counts.
                if (found == calls.end() || found->second.shown >= 0) continue;
                Fallen& fallen = found->second;
                fallen.shown = tick;
                const auto& [verdict, base, serial] = fallen.call;
                const bool at_base = verdict == Verdict::out || verdict == Verdict::safe;
                // Outs and safes belong to the umpire of their base, 1, 2 or 3; those at 0 or 4,
                // and the other verdicts, belong to the one at the plate.
                const Umpire* const his = !at_base || base == 0 || base == 4 ? officials.plate
                                          : base == 1                        ? officials.base
                                          : base == 2                        ? officials.second
                                                                             : officials.third;
                EXPECT_EQ(official, his) << int(verdict) << " at " << base;
                if (!match.bench->skipping && fallen.tick < tick) {
                    EXPECT_FALSE(fallen.skipped) << "an old call: " << int(verdict) << " at " << match.age;
                }
            }
        }
        for (const auto& [serial, fallen] : calls) {
            skipped += fallen.skipped;
            // A skipped call may go unmade, while any other must have been shown.
            if (fallen.skipped) continue;
            ++made;
            EXPECT_GE(fallen.shown, 0) << int(fallen.call.verdict) << " was never called";
            latest = std::max(latest, fallen.shown - fallen.tick);
        }
        // Otherwise the calls of the first match would be counted again with the second.
        calls.clear();
    }
    // Both kinds must have turned up often enough for the checks above to mean anything.
    EXPECT_GT(made, 100);
    EXPECT_GT(skipped, 5);
    EXPECT_LE(latest, 90);  // ticks that one waits who has two other calls to make first
}
