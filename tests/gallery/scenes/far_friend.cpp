// A friend who catches from far away, as others in the park see him: FRIEND=200 is ms there and back.
#include "gallery/park.h"
#include "gallery/strip.h"
#include "scripts/characters/player.h"
#include "scripts/match/scripted_player.h"
#include "scripts/practice/catching.h"
#include "support/bare_match.h"
#include "support/far_friend.h"

using namespace gallery;

// From the windup until the pitcher has the ball back; the upper row is what he sees.
SCENE(far_friend) {
    constexpr double DT = 1.0 / 60;
    build_park(stage);
    BareMatch bare{&stage.view};
    DemoMatch& match = bare.match();
    const char* delay = std::getenv("FRIEND");
    FarFriend partner(match, 3, {.delay = delay ? std::atof(delay) / 1000 : 0.2});
    match.seed = 3;
    match.start_match("P");
    match.set_physics_steps(false);
    match.set_frame_steps(false);
    ScriptedPlayer pitcher(match, 3, {});
    Camera& beside = stage.view.make<Camera>("Beside");
    Sheet eye{.stage = stage, .size = {320, 180}, .columns = 8}, near = eye;
    const auto step = [&] {
        pitcher.step(DT);
        match.advance(DT);
    };
    while (match.phase != MatchPhase::pitch) step();
    for (int taken = 0; taken < 330; ++taken) {
        step();
        if (taken < 90 || taken % 10 != 0) continue;
        stage.tree.frame(DT);
        Camera& own = *stage.view.camera();
        eye.add();
        const Vec3 at = match.stage.catching.body->world_position();
        beside.fov = 46;
        beside.set_position(at + Vec3(2.2f, 1.4f, -2.6f));
        beside.look_at(at + Vec3(0, 0.7f, 0));
        beside.make_current();
        near.add();
        own.make_current();
    }
    eye.save("far_friend_eye");
    near.save("far_friend");
}
