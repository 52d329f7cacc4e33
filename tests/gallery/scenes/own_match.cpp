// Plays of a match as the user's own eye sees them, and from beside him.
#include <functional>
#include <map>

#include "gallery/park.h"
#include "gallery/strip.h"
#include "scripts/characters/player.h"
#include "scripts/defence/match_field.h"
#include "scripts/match/match_controls.h"
#include "scripts/match/scripted_player.h"
#include "scripts/practice/catching.h"
#include "scripts/practice/pitching.h"
#include "support/bare_match.h"

using namespace gallery;

namespace {

constexpr double DT = 1.0 / 60;

struct OwnMatch {
    Stage& stage;
    BareMatch bare{&stage.view};
    DemoMatch& match = bare.match();
    Player& fielder = match.stage.walker;
    Catching& catcher = match.stage.catching;
    std::unique_ptr<ScriptedPlayer> player;
    std::string moment;  // that is looked for

    bool throws() const { return match.mode == UserMode::fielding ? fielder.throw_active : catcher.throws(); }
    bool tosses() const { return fielder.throw_active && fielder.special_throw == "glove_toss"; }
    bool comes_to() const {
        const bool live = match.phase == MatchPhase::live, fields = live && match.mode == UserMode::fielding;
        const bool catches = live && match.mode == UserMode::catching, holds = match.field->holds(match.user_position);
        const std::map<std::string_view, std::function<bool()>> moments = {
            {"wall", [&] { return fields && fielder.wall_jump && fielder.action_active; }},
            {"jump", [&] { return fields && fielder.jump_started && !fielder.wall_jump; }},
            {"dive", [&] { return fields && fielder.is_diving(); }},
            {"bare", [&] { return fields && fielder.holding_barehand; }},
            {"toss", [&] { return fields && tosses(); }},
            {"throw", [&] { return (fields || catches) && throws(); }},
            {"catch", [&] { return fields && holds; }},
            {"backhand", [&] { return fields && holds && fielder.action_kind == "CatchBackhand"; }},
            {"tag", [&] { return live && (fielder.home_tag.held || catcher.home_tag.held); }},
            {"mask", [&] { return catches && match.batted(); }},
            {"loose", [&] { return catches && catcher.phase == Catching::Phase::recover; }},
            {"block", [&] { return match.mode == UserMode::catching && catcher.body->block > 0.9; }},
            {"receive", [&] { return match.phase == MatchPhase::pitch && catcher.phase == Catching::Phase::held; }},
            {"pitch", [&] { return match.mode == UserMode::pitching && match.phase == MatchPhase::pitch; }},
        };
        const auto known = moments.find(moment);
        return known != moments.end() && known->second();
    }
    void start(const char* position, int seed) {
        match.seed = seed;
        if (const char* athlete = std::getenv("ATHLETE")) bare.become(athlete);  // "power_slugger"
        match.start_match(position);
        match.set_physics_steps(false);
        match.set_frame_steps(false);
        player = std::make_unique<ScriptedPlayer>(match, seed, ScriptedPlayer::Skill{});
    }
    void step() {
        player->step(DT);
        MatchControls& controls = *match.controls;  // what the scripted player never does
        if (moment == "bare" && controls.can_barehand() && !fielder.barehand_held) controls.barehand_begin();
        if (moment == "toss" && !fielder.throw_active && controls.nearest_toss_base() > 0) controls.glove_toss_begin();
        if (tosses() && fielder.hold_time > 0.9) controls.throw_release();
        match.advance(DT);
    }
    // Seed by seed. Leaves the match there.
    int find(const char* position, int seed) {
        for (const int last = seed + 6; seed < last; ++seed) {
            start(position, seed);
            while (match.phase != MatchPhase::finished && !comes_to()) step();
            if (comes_to()) return seed;
        }
        return -1;
    }
    // From one moment of the match clock to another, a picture each so many steps.
    void film(const char* position, int seed, double from, double to, int apart, IVec2 size, const std::string& name) {
        Sheet eye{.stage = stage, .size = size, .columns = 8}, outside = eye;
        Camera& beside = stage.view.make<Camera>("Beside");
        beside.fov = 46;
        start(position, seed);
        for (int taken = 0; match.age < to; ++taken) {
            step();
            if (match.age < from || taken % apart != 0) continue;
            stage.tree.frame(DT);
            eye.add();
            const bool catching = match.mode == UserMode::catching;
            if (!catching && match.mode != UserMode::fielding && match.mode != UserMode::pitching) continue;
            Node3D& body = catching ? static_cast<Node3D&>(*catcher.body) : fielder;
            const Vec3 at = body.world_position(), ahead = body.transform().basis[2] * (catching ? 1.0f : -1.0f);
            beside.set_position(at + ahead * 2.2f + glm::cross(ahead, Vec3(0, 1, 0)) * 2.4f + Vec3(0, 1.5f, 0));
            beside.look_at(at + Vec3(0, 0.9f, 0));
            Camera& own = *stage.view.camera();
            const auto show = [&](bool whole) {
                if (catching) catcher.show_whole(whole);
                else fielder.set_inspection(whole);
                match.active_ball->advance(0);  // held in this body's glove
            };
            show(true);
            beside.make_current();
            outside.add();
            show(false);
            own.make_current();
        }
        eye.save(name + "_eye");
        if (!outside.rows[0].empty()) outside.save(name + "_outside");
    }
};

}  // namespace

// MOMENT="CF wall": the first such play, from any seed on. Or PLAY="SS 4 4.5 7.5": position, seed, from, to.
// SHOT="6 400 225": steps between pictures, their size.
SCENE(own_match) {
    build_park(stage);
    OwnMatch own{stage};
    char position[4] = "SS", moment[16] = "throw";
    int seed = 4, apart = 6, before = 15, after = 15;  // tenths of a second
    IVec2 size{400, 225};
    double from = 4.5, to = 7.5;
    if (const char* wanted = std::getenv("SHOT")) std::sscanf(wanted, "%d %d %d", &apart, &size.x, &size.y);
    std::string name;
    if (const char* wanted = std::getenv("MOMENT")) {
        std::sscanf(wanted, "%3s %15s %d %d %d", position, moment, &seed, &before, &after);
        own.moment = moment;
        seed = own.find(position, seed);
        std::printf("%s %s: seed %d at %.2f\n", position, moment, seed, own.match.age);
        if (seed < 0) return;
        from = own.match.age - 0.1 * before, to = own.match.age + 0.1 * after;
        name = std::string("_") + moment;
    } else if (const char* play = std::getenv("PLAY")) {
        std::sscanf(play, "%3s %d %lf %lf", position, &seed, &from, &to);
    }
    own.film(position, seed, from, to, apart, size, position + name);
}
