// The user's way through a half-inning of his team, through his own eye: at bat, on the bases, back to the dugout, on
// the bench.
#include "scripts/match/bat_flip.h"
#include "scripts/match/bench.h"
#include "scripts/match/runner_role.h"
#include "scripts/match/scripted_player.h"
#include "scripts/practice/batting.h"

#include "gallery/park.h"
#include "gallery/strip.h"
#include "support/bare_match.h"

using namespace gallery;

namespace {

constexpr double STEP = 1 / 60.0;

// A match in its park with somebody who plays for the user.
struct Seen {
    Stage& stage;
    BareMatch bare{&stage.view};
    DemoMatch& match = bare.match();
    ScriptedPlayer player;

    Seen(Stage& in, int64_t seed) : stage(in), player(match, seed, {}) {
        build_park(stage);
        match.seed = seed;
        if (const char* athlete = std::getenv("ATHLETE")) bare.become(athlete);
        match.start_match("SS");
        match.bench->auto_skip = false;
    }
    void step() {
        player.step(STEP);
        match.advance(STEP);
    }
    template <class Condition> bool until(Condition&& condition, double at_most = 1500) {
        for (double end = match.age + at_most; match.age < end && match.phase != MatchPhase::finished;) {
            if (condition()) return true;
            step();
        }
        return false;
    }
    // Pictures so many steps apart.
    void film(Sheet& sheet, int pictures, int steps) {
        for (int i = 0; i < pictures; ++i) {
            match.role()->camera()->make_current();
            sheet.add();
            for (int k = 0; k < steps; ++k) step();
        }
    }
};

}  // namespace

// From the wait in the box to the first steps, 20 pictures a second.
SCENE(user_swing) {
    Seen seen(stage, 1);
    Batting& rig = seen.match.stage.batting;
    Sheet sheet{.stage = stage, .size = {400, 225}, .columns = 8};
    seen.until([&] { return seen.match.mode == UserMode::batting && seen.match.phase == MatchPhase::ready; });
    seen.film(sheet, 2, 30);
    seen.until([&] {
        return seen.match.mode == UserMode::batting && rig.stroke.swung && rig.stroke.timing_reach &&
               rig.stroke.swing_age > 0.02;
    });
    seen.film(sheet, 30, 3);
    sheet.save();
}

// Runs out his hit, stands on first, comes home head first and sits down.
SCENE(user_runs) {
    Seen seen(stage, 11);
    const FpRunner& body = *seen.match.runners->runner;
    Sheet sheet{.stage = stage, .size = {400, 225}, .columns = 8};
    seen.until([&] { return seen.match.mode == UserMode::running; });
    seen.film(sheet, 8, 6);
    seen.until([&] { return body.last_touched_base == 1; });
    seen.film(sheet, 8, 10);
    seen.until([&] { return body.sliding && body.home_sliding; });
    seen.film(sheet, 16, 8);
    sheet.save();
}

// Out: back to the dugout by its mark on the ground, and a look from the bench.
SCENE(user_walks_back) {
    Seen seen(stage, 8);
    Sheet sheet{.stage = stage, .size = {400, 225}, .columns = 8};
    seen.until([&] { return seen.match.mode == UserMode::dugout; });
    seen.film(sheet, 16, 30);
    seen.until([&] { return seen.match.mode == UserMode::bench; }, 30);
    seen.film(sheet, 7, 6);
    seen.match.bench->sit();
    seen.film(sheet, 1, 6);
    sheet.save();
}
