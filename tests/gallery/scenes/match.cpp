// A match between computers in its park, as a television shows it: from the pitch to the end of the play.

#include "gallery/park.h"
#include "gallery/strip.h"
#include "support/bare_match.h"

using namespace gallery;

SCENE(match) {
    build_park(stage);
    Sheet sheet{.stage = stage, .size = {520, 292}, .columns = 4};
    BareMatch bare(&stage.view);
    DemoMatch& match = bare.match();
    match.seed = 1;
    match.start_match("");

    int shown = 0;
    MatchPhase phase = MatchPhase::idle;
    for (double next = 0; shown < 24 && match.age < 60;) {
        match.advance(1 / 60.0);
        if (std::exchange(phase, match.phase) != match.phase) next = match.age;
        if (match.age < next) continue;
        next = match.age + 0.5;
        const bool play = match.phase == MatchPhase::live;
        const Vec3 ball = match.active_ball->world_position();
        stage.tree.frame(1 / 60.0);
        if (play) stage.look({2, 9, 12}, {ball.x * 0.8f, 0, std::min(ball.z * 0.8f, -6.0f)}, 42);
        else stage.look({-3.2f, 2.6f, -26}, {0, 1, -3}, 24);
        sheet.add();
        ++shown;
    }
    sheet.save();
}

// The ball goes back to the pitcher, as he and the catcher see it.
SCENE(match_throwback) {
    BareMatch bare(&stage.view);
    DemoMatch& match = bare.match();
    stage.afternoon();
    stage.put(shapes::flat_quad(160, 160), Color::hex("#5d7a3c"), {0, 0, 0});
    match.seed = 3;
    match.start_match("");
    while (match.phase != MatchPhase::between) match.advance(1 / 60.0);
    match.set_physics_steps(false);
    Sheet sheet{.stage = stage, .size = {300, 240}, .columns = 10};
    for (const bool catcher : {true, false}) {
        if (!catcher) while (match.phase != MatchPhase::between || match.phase_age > 0.1) match.advance(1 / 60.0);
        for (int i = 0; i < 20; ++i) {
            for (int step = 0; step < 8; ++step) match.advance(1 / 60.0);
            stage.tree.frame(1 / 60.0);
            if (catcher) stage.look({-2.2f, 1.5f, -3.4f}, {0, 0.9f, 1}, 34);
            else stage.look({2.6f, 1.7f, -13.5f}, {0, 1.1f, -18.4f}, 34);
            sheet.add();
        }
    }
    sheet.save();
}

// The ball is hit: pitcher and catcher become fielders. Twenty pictures a second of each, from just before.
SCENE(match_battery) {
    BareMatch bare(&stage.view);
    DemoMatch& match = bare.match();
    stage.afternoon();
    stage.put(shapes::flat_quad(160, 160), Color::hex("#5d7a3c"), {0, 0, 0});
    Sheet sheet{.stage = stage, .size = {300, 240}, .columns = 10};
    for (const bool catcher : {false, true}) {
        match.seed = 4;  // its first pitch is hit
        match.start_match("");
        match.set_physics_steps(false);
        while (match.age < 3.55) match.advance(1 / 60.0);
        for (int i = 0; i < 20; ++i) {
            stage.tree.frame(1 / 60.0);
            if (catcher) stage.look({-3.2f, 1.5f, -3.4f}, {0, 0.9f, 1}, 34);
            else stage.look({4.6f, 1.7f, -14.0f}, {0, 1.0f, -17.2f}, 38);
            sheet.add();
            for (int step = 0; step < 3; ++step) match.advance(1 / 60.0);
        }
    }
    sheet.save();
}
