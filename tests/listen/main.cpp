// Plays a whole match in the user's place, writes what he hears, and tells how loud it is.
#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "support/heard_match.h"

using Kind = HeardMatch::Kind;

// Returns 2 for missing arguments, 1 when the sound can't be written and 0 otherwise; the levels
// themselves never make it fail.
int main(int count, char** arguments) {
    if (count < 4) {
        std::fputs("listen POSITION SEED FILE.wav    levels are in dB\n", stderr);
        return 2;
    }
    HeardMatch match(arguments[1], std::atoll(arguments[2]));
    while (match.play(600)) continue;
    // Measures each moment of one kind and prints the least, the middle and the most. The middle
    // is the element at half the size, so of four sorted values it is the third.
    const auto table = [&](const char* what, Kind kind, const auto& measure) {
        std::vector<double> found;
        for (const auto& moment : match.moments) if (moment.kind == kind) found.push_back(measure(moment));
        std::ranges::sort(found);
        // Leaves before the first and last elements are read, which an empty list doesn't have.
        if (found.empty()) return void(std::printf("%-44s never\n", what));
        std::printf("%-44s %6.1f %6.1f %6.1f  of %zu\n", what, found.front(), found[found.size() / 2], found.back(),
                    found.size());
    };
    const auto answer = [&](const auto& moment) { return match.answer(moment); };
    std::printf("%.0f s, peak %.1f %37s\n", match.seconds(), match.peak(), "least middle   most");
    // The measure covers the second that ends with the pitch, so the pitch itself stays out of it.
    table("crowd before a pitch", Kind::pitch, [&](const auto& at) { return match.crowd(at.at - 1, at.at); });
    table("a hit over the crowd, from his place", Kind::hit, [&](const auto& hit) { return match.crack(hit); });
    table("the crowd rises for a run", Kind::run, answer);
    table("  and falls within half a second by", Kind::run, [&](const auto& run) { return match.drop(run); });
    table("for a home run", Kind::home_run, answer);
    table("groans at a run against it", Kind::run_against, answer);
    table("groans at its own out", Kind::own_out, answer);
    // Written last, so the table has been printed even when the file fails.
    if (match.write(arguments[3])) return 0;
    std::fprintf(stderr, "%s cannot be written\n", arguments[3]);
    return 1;
}
