#include "engine/render/offscreen_context.h"
#include "engine/render/renderer.h"
#include "support/mode_changes.h"
#include "tour/tour.h"

using namespace engine;

namespace {
constexpr int STAY = 180;                                 // steps in each mode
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
    ModeChanges::Held early, late;
    size_t last = changes.modes();
    for (int change = 1; change <= count; ++change) {
        size_t mode = size_t(change - 1);                 // first each once
        while (mode >= changes.modes() || mode == last) mode = size_t(random.range(0, double(changes.modes())));
        last = mode;
        for (const std::string& fault : changes.enter(mode, STAY)) {
            if (faults.insert(fault).second) std::printf("change %d, %s\n", change, fault.c_str());
        }
        if (renderer) renderer->draw(*visitor.window);
        if (change % 2 == 0) {                            // the others go straight from mode to mode
            for (const std::string& fault : changes.go_home()) {
                if (faults.insert(fault).second) std::printf("change %d, %s\n", change, fault.c_str());
            }
        }
        if (change % std::max(1, count / 8) != 0 && change != count) continue;
        changes.go_home();
        late = changes.held();
        if (change <= count / 4) early = late;
        std::printf("%4d changes: %7.1f MB, %7.1f MB in use, %6lld nodes, %5zu forms (%s)\n", change, late.megabytes, late.in_use,
                    static_cast<long long>(late.nodes), late.models, changes.name(mode).c_str());
        std::fflush(stdout);
    }
    const bool grew = late.megabytes > early.megabytes * (1 + MOST_GROWTH);
    std::printf("%s, %zu faults\n", grew ? "memory grew" : "memory stands", faults.size());
    return grew || !faults.empty() ? 1 : 0;
}
