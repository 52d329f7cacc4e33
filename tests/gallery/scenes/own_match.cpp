// Plays of a match as the user's own eye sees them, and from beside him.
#include "gallery/park.h"
#include "gallery/strip.h"
#include "scripts/characters/player.h"
#include "scripts/match/scripted_player.h"
#include "support/bare_match.h"

using namespace gallery;

namespace {

constexpr double DT = 1.0 / 60;

struct OwnMatch {
    Stage& stage;
    BareMatch bare{&stage.view};
    DemoMatch& match = bare.match();
    Player& fielder = match.stage.walker;

    void start(const char* position, int seed) {
        match.seed = seed;
        if (const char* athlete = std::getenv("ATHLETE")) bare.become(athlete);  // "power_slugger"
        match.start_match(position);
        match.set_physics_steps(false);
    }
    // From one moment of the match clock to another, a picture each so many steps: through his eye and from beside him.
    void film(const char* position, int seed, double from, double to, int apart, IVec2 size = {400, 225}) {
        Sheet eye{.stage = stage, .size = size, .columns = 8}, outside = eye;
        Camera& beside = stage.view.make<Camera>("Beside");
        beside.fov = 46;
        start(position, seed);
        ScriptedPlayer player(match, seed, {});
        for (int step = 0; match.age < to; ++step) {
            player.step(DT);
            match.advance(DT);
            if (match.age < from || step % apart != 0) continue;
            stage.tree.frame(DT);
            eye.add();
            if (match.mode != UserMode::fielding && match.mode != UserMode::pitching) continue;
            const Vec3 at = fielder.world_position();
            const Basis& body = fielder.transform().basis;
            beside.set_position(at - body[2] * 2.2f + body[0] * 2.4f + Vec3(0, 1.5f, 0));
            beside.look_at(at + Vec3(0, 0.9f, 0));
            beside.make_current();
            fielder.set_inspection(true);
            match.active_ball->advance(0);  // held in this body's glove
            outside.add();
            fielder.set_inspection(false);
            match.active_ball->advance(0);
            fielder.camera->make_current();
        }
        eye.save(std::string(position) + "_eye");
        if (!outside.rows[0].empty()) outside.save(std::string(position) + "_outside");
    }
};

}  // namespace

SCENE(own_match) {
    build_park(stage);
    OwnMatch own{stage};
    const char* wanted = std::getenv("PLAY");  // POSITION SEED FROM TO APART WIDTH
    char position[4] = "SS";
    int seed = 4, apart = 6, width = 400;  // of a picture 225 high
    double from = 4.5, to = 7.5;  // s of the match clock
    if (wanted) std::sscanf(wanted, "%3s %d %lf %lf %d %d", position, &seed, &from, &to, &apart, &width);
    own.film(position, seed, from, to, apart, {width, 225});
}
