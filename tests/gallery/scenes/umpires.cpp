// The officials: every call as a strip of moments, and how they stand, near.
#include "gallery/strip.h"
#include "scripts/fielding/fungo.h"
#include "scripts/platform/performance_profile.h"
#include "scripts/practice/umpire_director.h"
#include "scripts/runtime/stadium.h"
#include "support/temporary_folder.h"

using namespace gallery;
using enum Verdict;

namespace {

// Poses umpires and photographs their calls, first on a bare stage and at last inside the stadium.
// official makes one whose own frame steps are off, so that he moves only when run advances him
// and stands still while cameras or angles change. draw_calls turns a list of verdicts into a
// strip, one row to each call. The stadium scene uses the umpires already there and lets the
// tree's frames move them.
Umpire& official(Stage& stage, bool behind_plate) {
    // The hand frames are read from the arms model on the first call and shared by every umpire
    // after it.
    static const HandFrames frames = [] {
        const auto arms = models::instance("assets/player/fp_arms.glb");
        return hand_frames(*arms->find_first<Skeleton>());
    }();
    auto& umpire = stage.view.make<Umpire>("Umpire");
    umpire.setup(frames, behind_plate);
    umpire.set_frame_steps(false);
    return umpire;
}

void run(Umpire& umpire, double seconds) {
    // The small margin absorbs rounding in the sum, so that 0.25 seconds are 15 steps and not 16.
    // A length between two steps is rounded up.
    for (double t = 0; t < seconds - 1e-6; t += 1 / 60.0) umpire.advance(1 / 60.0);
}

}  // namespace

static void draw_calls(Stage& stage, std::initializer_list<Verdict> calls, bool behind_plate, double yaw,
                       double step = 0.25) {
    Umpire& umpire = official(stage, behind_plate);
    Strip strip{stage, 12, 1.5f};
    for (const Verdict call : calls) {
        // Each row begins from the same watching pose: the last call is cleared and two seconds
        // let the body settle.
        umpire.reset_call();
        umpire.set_observing(true);
        run(umpire, 2);
        strip.copy(*umpire.model, 0, yaw);
        umpire.judge(call);
        // Column 0 is the pose before the call; with a step of 0.25 the last column shows 2.75
        // seconds after it, with 0.05 just 0.55.
        for (int column = 1; column < strip.columns; ++column) {
            run(umpire, step);
            strip.copy(*umpire.model, column, yaw);
        }
        ++strip.row;
    }
    // The strip holds copies, so the umpire himself is removed before the picture is saved.
    umpire.free();
    strip.save();
}

SCENE(umpire_plate) { draw_calls(stage, {strike, ball, foul, play_ball}, true, 0.45); }
SCENE(umpire_dead) { draw_calls(stage, {hit_by_pitch, dead_ball_strike, dead_ball_walk, walk}, true, 0.45); }
SCENE(umpire_base) { draw_calls(stage, {out, safe}, false, 0.45); }
// Short steps of 0.05 seconds show how the arms come up.
SCENE(umpire_rise) { draw_calls(stage, {strike, safe, foul, play_ball}, true, 0.35, 0.05); }
SCENE(umpire_side) { draw_calls(stage, {strike, out, safe, foul}, true, 1.5); }

// Near, from before and from his right: the crouch behind the plate, then each gesture at its height.
SCENE(umpire_near) {
    stage.afternoon();
    stage.view.samples = 2;
    stage.view.size = {1600, 560};
    stage.put(shapes::flat_quad(160, 160), Color::hex("#8a6a4a"), {0, 0, 0});
    const Verdict calls[] = {none, strike, out, safe, foul, fair, play_ball, ball};
    std::vector<Umpire*> umpires;
    for (int i = 0; i < 8; ++i) {
        // The first two stand behind the plate: one without a call, to show the crouch, and one
        // calling a strike. The other six are base umpires.
        Umpire& umpire = *umpires.emplace_back(&official(stage, i < 2));
        umpire.visible = true;
        umpire.set_close_shadows(true);
        umpire.set_position({1.45f * (float(i) - 3.5f), 0, 0});
        umpire.set_observing(true);
        run(umpire, 2);
        umpire.judge(calls[i]);
        // The foul, index 4, is caught after 0.6 seconds, the others after a full one.
        run(umpire, i == 4 ? 0.6 : 1);
    }
    // Far away with a narrow lens, so that those at the ends of the row are seen at nearly the
    // same angle as those in the middle.
    stage.look({0, 1.3f, 17}, {0, 1.0f, 0}, 14);
    for (const auto& [name, yaw] : {std::pair("front", 0.2), {"side", 1.4}, {"back", 3.6}}) {
        // The men are turned, not the camera. Nothing advances them in between, so the three
        // pictures show the same instant from different sides.
        for (Umpire* umpire : umpires) umpire->set_rotation({0, yaw, 0});
        stage.save(name);
    }
}

// How he watches: behind the plate, and at a base.
SCENE(umpire_crouch) {
    stage.afternoon();
    stage.view.samples = 2;
    stage.view.size = {1500, 760};
    stage.put(shapes::flat_quad(160, 160), Color::hex("#8a6a4a"), {0, 0, 0});
    int at = 0;
    for (const bool behind_plate : {true, false}) {
        for (const double yaw : {0.0, 0.8, 1.57}) {
            Umpire& umpire = official(stage, behind_plate);
            umpire.visible = true;
            umpire.set_close_shadows(true);
            // at runs from 0 to 5 across both loops, giving places from -2.5 to 2.5: three behind
            // the plate, then three base umpires.
            umpire.set_position({1.0f * (float(at++) - 2.5f), 0, 0});
            umpire.set_rotation({0, yaw, 0});
            umpire.set_observing(true);
            run(umpire, 2);
        }
    }
    stage.look({0, 1.5f, 8}, {0, 0.9f, 0}, 21);
    stage.save();
}

// On the field, where the director puts them.
SCENE(umpire_park) {
    TemporaryFolder profile;
    stage.view.size = {1280, 720};
    Stadium& root = stage.view.make<Stadium>("Stadium");
    while (!root.runtime_ready) {
        stage.tree.frame(1 / 60.0);
        stage.tree.drawn();  // warm-ups wait for pictures that nobody needs here
    }
    root.routes.go(destination::FreeRoam{});
    root.fungo->stop();
    for (CanvasLayer* layer : root.all<CanvasLayer>()) layer->visible = false;
    root.performance_profile->select_quality(2, false);
    // Set after the quality level, so that full resolution holds whatever that level chose.
    stage.view.scale_3d = 1;
    Camera& camera = *root.character_camera;
    camera.make_current();
    const auto look = [&](const char* name, const Vec3& from, const Vec3& at, float fov, int frames) {
        camera.set_position(from);
        camera.look_at(at);
        camera.fov = fov;
        // The frames run after the camera is placed and before the picture, giving the umpires
        // time to move: 40 of them are two thirds of a second.
        for (int frame = 0; frame < frames; ++frame) stage.tree.frame(1 / 60.0);
        stage.save(name);
    };
    look("first", {15.5f, 1.7f, -12.0f}, {20.6f, 1.0f, -18.2f}, 40, 30);
    // Sends the call through the fungo's own signal instead of asking an umpire directly, so the
    // picture also depends on the listeners passing it on.
    root.fungo->relayed.emit("out", "");
    look("out", {15.5f, 1.7f, -12.0f}, {20.6f, 1.0f, -18.2f}, 40, 40);
    look("infield", {0, 14, 16}, {0, 0, -22}, 50, 4);
    root.officials->plate->set_active(true);
    root.officials->plate->set_observing(true);
    // The director's frame steps end once the plate umpire is active and watching, so that they
    // cannot change this before the last two pictures.
    root.officials->set_frame_steps(false);
    look("plate", {-2.2f, 1.6f, -1.2f}, {0, 1.0f, 2.2f}, 46, 40);
    root.officials->plate->judge(strike);
    look("pitcher", {0, 1.9f, -17.5f}, {0, 0.95f, 0}, 14, 60);
}
