// A match of two friends as the one sees it who catches, with his screen: on a short and on a long line.
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <map>
#include <memory>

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
    double before = 0;  // s that the film begins earlier: the same match is then played again
};

bool pitched(const CoopPair&, const CoopDevice& device) {
    const DemoMatch& match = device.match();
    return match.mode == UserMode::catching && match.phase == MatchPhase::pitch && match.phase_age > 1.2;
}
// He has the pitch, or it has passed him.
bool runs(const CoopPair&, const CoopDevice& device) {
    const DemoMatch& match = device.match();
    const bool live = match.mode == UserMode::catching && match.phase == MatchPhase::live && !match.batted();
    return live && device.thief_to() > 0;
}
bool thrown_home(const CoopPair& pair, const CoopDevice&) { return pair.seen(CoopPair::PITCHER).thrown_home > 0; }
bool tagged(const CoopPair& pair, const CoopDevice&) { return pair.seen(CoopPair::PITCHER).tags > 0; }

const std::map<std::string, Moment> MOMENTS = {
    {"pitch", {pitched, 1.4}},
    {"block", {pitched, 2.2, true}},
    {"steal", {runs, 2.6}},
    {"home", {thrown_home, 3.4}},
    {"tag", {tagged, 3, false, 2.4}},
};

void film(Stage& stage, const std::string& name, int delay) {
    const Moment& moment = MOMENTS.at(name);
    std::unique_ptr<CoopPair> pair;
    const auto over = [&] { return pair->seen(CoopPair::PITCHER).done && pair->seen(CoopPair::CATCHER).done; };
    const auto play = [&](int64_t seed) {
        pair.reset();  // before the next one: the device in this process is the only one
        pair = std::make_unique<CoopPair>(CoopPair::Order{.seed = seed,
                                                          .weather = {.delay = delay / 1000.0},
                                                          .calls_dirt = moment.calls_dirt,
                                                          .catcher_here = true});
    };
    int64_t seed = 3;
    for (play(seed);
         !pair->until([&] { return moment.begins(*pair, *pair->here()) || over(); }, 3600) || over(); play(seed)) {
        if (++seed > MOST_MATCHES) return void(std::printf("%s never came\n", name.c_str()));
    }
    if (moment.before > 0) {
        const double from = pair->now - moment.before;
        play(seed);
        pair->until([&] { return pair->now >= from; }, 3600);
    }
    Sheet sheet{.stage = stage, .size = {640, 360}, .columns = 4};
    const double end = pair->now + moment.seconds;
    for (int taken = 0; pair->now < end; ++taken) {
        pair->step();
        if (taken % 5 != 0) continue;
        stage.renderer.draw(*pair->here()->visitor.window);
        sheet.add(stage.renderer.read_back(*pair->here()->visitor.window));
    }
    sheet.save(name + "_" + std::to_string(delay));
}

}  // namespace

// MOMENT=block: pitch, block, steal, home or tag; else the first two.
SCENE(coop) {
    const char* const wanted = std::getenv("MOMENT");
    std::vector<std::string> names{"pitch", "block"};
    if (wanted) names = {wanted};
    for (const std::string& name : names)
        for (const int delay : {0, 200}) film(stage, name, delay);
}
