// Whole plays of fungo practice as the player's own eye sees them, many moments in one picture.
#include "engine/physics/static_shapes.h"
#include "gallery/strip.h"
#include "scripts/fielding/fielder_ai.h"

using namespace gallery;

namespace {

constexpr double DT = 1.0 / 60;
constexpr Vec3 SHORTSTOP{-18, 0, -32}, HOME{0, 1.6f, 0};

// One set-up serves a whole scene: play() can be called again and again on the same player and
// session, and each call adds one row to the shared sheet. The scene itself saves the sheet at the
// end.
struct OwnPlays {
    Stage& stage;
    Sheet sheet;
    Player& fielder;
    Fungo& fungo;
    FielderAi& helper;

    OwnPlays(Stage& s, bool alone)
        : stage(s), sheet{s}, fielder(s.view.make<Player>("Walker")), fungo(s.view.make<Fungo>("FungoSession")),
          helper(s.view.make<FielderAi>("Helper")) {
        stage.afternoon();
        stage.view.samples = 2;
        stage.view.make<BoxShape>("Floor", Vec3(400, 2, 400)).set_position({0, -1, 0});
        stage.put(shapes::flat_quad(160, 160), Color::hex("#a8714c"), {-18, 0, -32});
        fielder.finish_loading();
        fungo.setup(fielder);
        fungo.auto_throw = true;
        // The fixed seed makes the session's random draws repeat from run to run, so pictures can
        // be compared.
        fungo.rng.reseed(99);
        helper.setup(fielder, fungo);
        helper.assist = !alone;
    }
    void step() {
        stage.tree.physics_tick(DT);
        stage.tree.frame(DT);
    }
    // One ball of that kind: a picture each tenth of a second, so many before he has it and so many after.
    void play(const char* kind, size_t before, size_t after, bool held = false) {
        // At 60 steps a second, 6 frames are the tenth of a second between pictures.
        constexpr int APART = 6;  // frames
        // The last ball is stopped and any throw still under way is played out first, so that it
        // can't run into the next row.
        fungo.stop();
        while (fielder.throwing()) step();
        fungo.scripted = {kind};
        fungo.start();
        fielder.set_view(SHORTSTOP, HOME);
        while (fungo.phase != Fungo::Phase::live) {
            step();
            // Pressed once in the swing phase, before the ball is live; the check on held keeps
            // later steps from pressing again.
            if (held && fungo.phase == Fungo::Phase::swing && !fielder.catching().held)
                fielder.hold_catch(CatchKind::plain);
        }
        std::vector<Image> shots;
        for (int frame = 0; fungo.outcome.empty(); ++frame) {
            if (frame % APART == 0) shots.push_back(sheet.shoot());
            // Keeps a sliding window, as nobody knows beforehand when the outcome comes. With
            // before = 6 the seventh picture pushes out the oldest, so the row shows the last
            // moments before the outcome. A play that ends sooner gives a shorter row.
            if (shots.size() > before) shots.erase(shots.begin());
            step();
        }
        if (held) fielder.release_catch();
        // The first of these is taken at the moment of the outcome itself, before another step is
        // made.
        for (size_t i = 0; i < after; ++i) {
            shots.push_back(sheet.shoot());
            for (int frame = 0; frame < APART; ++frame) step();
        }
        for (const Image& shot : shots) sheet.add(shot);
        sheet.end_row();
    }
};

}  // namespace

SCENE(own_dives) {
    OwnPlays plays(stage, true);
    for (const char* kind : {"dive_liner_g", "dive_liner_b", "dive_grounder_g", "dive_grounder_b", "sinker"})
        plays.play(kind, 6, 12);
    plays.sheet.save();
}

SCENE(own_pressed) {
    OwnPlays plays(stage, true);
    for (const char* kind : {"liner", "high_liner", "fly", "grounder"}) plays.play(kind, 6, 12);
    plays.sheet.save();
}

// The button is held from before the hit on.
SCENE(own_held) {
    OwnPlays plays(stage, false);
    for (const char* kind : {"liner", "liner", "high_liner", "fly", "grounder"}) plays.play(kind, 12, 6, true);
    plays.sheet.save();
}
