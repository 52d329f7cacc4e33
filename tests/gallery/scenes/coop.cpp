// A match of two friends as the one sees it who catches, with his screen: on a short and on a long line.
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <map>

#include "gallery/strip.h"
#include "scripts/match/demo_match.h"
#include "support/coop_pair.h"

using namespace gallery;
using test_support::CoopPair;

namespace {

constexpr int64_t MOST_MATCHES = 20;

struct Moment {
    std::function<bool(const CoopPair&, const CoopDevice&)> begins;
    double seconds;
    bool calls_dirt = false;
};

bool pitched(const CoopPair&, const CoopDevice& device) {
    const DemoMatch& match = device.match();
    return match.mode == UserMode::catching && match.phase == MatchPhase::pitch && match.phase_age > 1.2;
}
// He has the pitch, or it has passed him.
bool runs(const CoopPair&, const CoopDevice& device) {
    return device.match().phase == MatchPhase::live && !device.match().batted() && device.thief_to() > 0;
}
bool thrown_home(const CoopPair& pair, const CoopDevice&) { return pair.seen(CoopPair::PITCHER).thrown_home > 0; }

const std::map<std::string, Moment> MOMENTS = {
    {"pitch", {pitched, 1.4}},
    {"block", {pitched, 2.2, true}},
    {"steal", {runs, 2.6}},
    {"home", {thrown_home, 3.4}},
};

void film(Stage& stage, const std::string& name, int delay) {
    const Moment& moment = MOMENTS.at(name);
    int64_t seed = 3;
    CoopPair pair({.seed = seed, .weather = {.delay = delay / 1000.0}, .calls_dirt = moment.calls_dirt,
                   .catcher_here = true});
    CoopDevice& device = *pair.here();
    const auto over = [&] { return pair.seen(CoopPair::PITCHER).done && pair.seen(CoopPair::CATCHER).done; };
    while (!pair.until([&] { return moment.begins(pair, device) || over(); }, 3600) || over()) {
        if (++seed > MOST_MATCHES) return void(std::printf("%s never came\n", name.c_str()));
        pair.again(seed);
    }
    Sheet sheet{.stage = stage, .size = {640, 360}, .columns = 4};
    const double end = pair.now + moment.seconds;
    for (int taken = 0; pair.now < end; ++taken) {
        pair.step();
        if (taken % 5 != 0) continue;
        stage.renderer.draw(*device.visitor.window);
        sheet.add(stage.renderer.read_back(*device.visitor.window));
    }
    sheet.save(name + "_" + std::to_string(delay));
}

}  // namespace

// MOMENT=block: pitch, block, steal or home; else the first two.
SCENE(coop) {
    const char* const wanted = std::getenv("MOMENT");
    std::vector<std::string> names{"pitch", "block"};
    if (wanted) names = {wanted};
    for (const std::string& name : names)
        for (const int delay : {0, 200}) film(stage, name, delay);
}
