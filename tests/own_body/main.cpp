// Plays whole matches in the user's place and tells how his own body looked to him: a line a position.
#include <cstdio>
#include <cstdlib>

#include "engine/core/text.h"
#include "scripts/match/scripted_player.h"
#include "support/bare_match.h"
#include "support/own_body.h"

// Ends with 1 when a position shows a leap or a ball too far from the hand, and with 2 when
// arguments are missing.
int main(int count, char** arguments) {
    if (count < 4) {
        std::fputs(
            "own_body SEED MATCHES POSITION ...    what is wrong with the user's own body, as he and others see it\n",
            stderr);
        return 2;
    }
    constexpr double STEP = 1.0 / 60;
    const int first = std::atoi(arguments[1]), matches = std::atoi(arguments[2]);
    bool good = true;
    // Each position gets a match and a watcher of its own, so nothing counted for one runs into
    // the next.
    for (int i = 3; i < count; ++i) {
        BareMatch bare;
        DemoMatch& match = bare.match();
        OwnBody own(match);
        // SEED 3 with MATCHES 2 plays seeds 3 and 4 on the same match object, and the report comes
        // once after both.
        for (int seed = first; seed < first + matches; ++seed) {
            match.seed = seed;
            match.start_match(arguments[i]);
            own.begin(seed);
            // A new player for each seed, made once the match has started, so no state of his
            // comes over from the match before.
            ScriptedPlayer player(match, seed, {});
            while (match.phase != MatchPhase::finished) {
                // The order matters: the player acts, the match moves on by the same time, and
                // only then is the body looked at, in the state that this step led to.
                player.step(STEP);
                match.advance(STEP);
                own.after_step();
            }
        }
        std::printf("%s: ball off %.3f m, %s\n", arguments[i], own.ball_off.size, own.ball_off.when.c_str());
        const auto tell = [](const char* what, const OwnBody::Seen& seen) {
            std::printf("  %5d %-36s %d %d %d\n", seen.of, what, seen.in[0], seen.in[1], seen.in[2]);
        };
        tell("catches, his glove seen at", own.catches);
        tell("hits, his bat seen after", own.hits);
        tell("steps on the bases, a hand seen in", own.runs);
        tell("steps in the field, a hand seen in", own.chases);
        std::printf("  %5d dives, ended on the ground          %d\n", own.dives, own.dives_ended);
        std::printf("  %5zu catches in the field, his body before the glove in %zu, before the ball in %zu\n",
                    own.arrivals.size(), own.glove_hidden.size(), own.ball_hidden.size());
        for (const std::string& when : own.arrivals) std::printf("  %s\n", when.c_str());
        for (const std::string& when : own.glove_hidden) std::printf("  before the glove: %s\n", when.c_str());
        for (const std::string& when : own.ball_hidden) std::printf("  before the ball: %s\n", when.c_str());
        for (const std::string& when : own.lost) std::printf("  lost behind %s\n", when.c_str());
        for (const std::string& when : own.never_shown) std::printf("  no ball to be seen in the glove: %s\n", when.c_str());
        for (const std::string& when : own.unseen) std::printf("  unseen: %s\n", when.c_str());
        for (const auto& [joint, leap] : own.leaps)
            std::printf("  %-16s %.2f m, %s\n", joint.c_str(), leap.size, leap.when.c_str());
        // The largest come first, so the cut at 40 lines below leaves out the smallest; the number
        // printed before them still counts all.
        std::sort(own.all.begin(), own.all.end(), [](const auto& a, const auto& b) { return a.size > b.size; });
        std::printf("  %zu leaps\n", own.all.size());
        for (size_t k = 0; k < own.all.size() && k < 40; ++k)
            std::printf("    %.2f m %s\n", own.all[k].size, own.all[k].when.c_str());
        // Once false it stays false, so one bad position decides the exit code however the later
        // ones go. Only leaps and the distance of the ball count here; what else is printed is for
        // reading.
        good = good && own.all.empty() && own.ball_off.size < OwnBody::IN_HAND;
    }
    return good ? 0 : 1;
}
