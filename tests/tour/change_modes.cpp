/*
 * Sends one visitor from mode to mode and looks for two things: faults that a change leaves
 * behind, and memory that grows. ModeChanges enters the modes and finds the faults; the loop picks
 * the mode, prints a fault the first time it turns up and, after about every eighth of the run,
 * notes what is held. The answer is 1 when memory grew or a fault was found.
 */
#include "engine/render/offscreen_context.h"
#include "engine/render/renderer.h"
#include "support/mode_changes.h"
#include "tour/tour.h"

using namespace engine;

namespace {
constexpr int STAY = 180;                                 // steps in each mode
constexpr int LETS_GO = 130;                              // pictures until the renderer drops what died
constexpr double MOST_GROWTH = 0.02;                      // of memory, from the first quarter on
}

int change_modes(int count, bool pictures) {
    const auto context = pictures ? OffscreenContext::create() : nullptr;
    const auto renderer = context ? Renderer::create() : nullptr;
    Visitor visitor({320, 180}, Device::Build::desktop, renderer != nullptr);
    visitor.enter_lobby();
    ModeChanges changes(visitor);
    Random random(1);
    std::set<std::string> faults;
    double early = 0, late = INFINITY;                    // the most at first, the least at last
    size_t last = changes.modes();
    std::string before = "the lobby";
    for (int change = 1; change <= count; ++change) {
        size_t mode = size_t(change - 1);                 // first each once
        while (mode >= changes.modes() || mode == last) mode = size_t(random.range(0, double(changes.modes())));
        last = mode;
        const auto tell = [&](const std::vector<std::string>& found, const std::string& came_from) {
            for (const std::string& fault : found) {
                if (faults.insert(fault).second)
                    std::printf("change %d, after %s, %s\n", change, came_from.c_str(), fault.c_str());
            }
        };
        tell(changes.enter(mode, STAY), before);
        if (renderer) renderer->draw(*visitor.window);
        before = changes.name(mode);
        if (change % 2 == 0) {                            // the others go straight from mode to mode
            tell(changes.go_home(), before);
            before += " and the lobby";
        }
        if (change % std::max(1, count / 8) != 0 && change != count) continue;
        changes.see_another_park();
        for (int i = 0; renderer && i < LETS_GO; ++i) renderer->draw(*visitor.window);
        const ModeChanges::Held now = changes.held();
        // With 200 changes early takes the higher of the values at 25 and 50, late the lower of
        // those at 175 and 200, so a single peak late in the run does not count as growth.
        if (change <= count / 4) early = std::max(early, now.megabytes);
        if (change > count - count / 4) late = std::min(late, now.megabytes);
        std::printf("%4d changes: %7.1f MB, %7.1f MB in use, %6lld nodes, %5zu forms (%s)\n", change, now.megabytes,
                    now.in_use, static_cast<long long>(now.nodes), now.models, changes.name(mode).c_str());
        std::fflush(stdout);
    }
    const bool grew = late > early * (1 + MOST_GROWTH);
    std::printf("%s, %zu faults\n", grew ? "memory grew" : "memory stands", faults.size());
    return grew || !faults.empty() ? 1 : 0;
}
