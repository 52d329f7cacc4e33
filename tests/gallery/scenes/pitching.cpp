// A whole delivery as the pitcher sees it himself, from the aim until he has the ball back, on three screens.
#include "gallery/strip.h"
#include "scripts/ball/baseball.h"
#include "scripts/ball/pitch_physics.h"
#include "scripts/characters/fp_arms.h"
#include "scripts/characters/player.h"
#include "scripts/characters/practice_catcher.h"
#include "scripts/practice/pitching.h"

using namespace gallery;

namespace {

constexpr double DT = 1.0 / 60;

// step() carries rig, ball and catcher through one sixtieth of a second together, and shoot()
// plays one delivery with it, taking a picture at each given clock time.
struct OwnDelivery {
    Stage& stage;
    Player& walker;
    PracticeCatcher& catcher;
    Baseball& ball;
    Pitching& rig;

    explicit OwnDelivery(Stage& s)
        : stage(s), walker(s.view.make<Player>("Walker")), catcher(s.view.make<PracticeCatcher>("Catcher")),
          ball(s.view.make<Baseball>("Ball")), rig(s.view.add(std::make_unique<Pitching>())) {
        stage.afternoon();
        stage.view.samples = 2;
        stage.put(shapes::flat_quad(160, 160), Color::hex("#5d7a3c"), {0, 0, 0});
        walker.finish_loading();
        catcher.setup(walker.fp_arms()->hand_frames);
        catcher.set_transform({turn_y(PI), {0, 0, 0.9f}});
        rig.setup(walker);
        rig.start(ball, catcher);
        rig.rng.reseed(5);
    }
    void step() {
        // Looks one step ahead, so the button is let go before the step that would cross RELEASE
        // rather than after it.
        if (rig.clock + DT > Pitching::RELEASE) rig.release_button();
        // Holds a value only in the step in which the ball leaves the hand.
        const auto thrown = rig.advance(DT);
        if (thrown) {
            ball.launch(thrown->origin, thrown->velocity);
            // Replaces the state that launch() has set with one that also knows the kind of pitch,
            // so this line must come second.
            ball.state = pitch_physics::state(thrown->origin, thrown->velocity, thrown->kind);
        }
        // In the step of the release the ball flies only for the part of the step given by flown;
        // a whole DT would put it too far ahead.
        if (ball.live) ball.advance(thrown ? thrown->flown : DT);
        // The pitch flies towards positive z, and the catcher stands at 0.9, so it is caught a
        // little in front of him.
        if (ball.live && ball.state.p.z > 0.42) {
            catcher.receive();
            // The pocket is handed over as a function, not a position, so it can be asked anew as
            // the mitt moves. It captures this object, which must therefore outlive the hold.
            ball.hold([this] { return catcher.pocket_world(); });
            rig.received();
        }
        stage.tree.frame(DT);
    }
    void shoot(Sheet& sheet, std::initializer_list<double> times) {
        rig.start(ball, catcher);
        // Half a second passes between start and windup.
        for (int i = 0; i < 30; ++i) step();
        rig.begin();
        // Times must rise, as the clock isn't turned back between pictures. The wait also ends
        // when the rig is ready again; otherwise a time beyond the end of the delivery might never
        // come.
        for (const double time : times) {
            while (rig.clock < time - DT / 2 && rig.phase != Pitching::Phase::ready) step();
            sheet.add();
        }
        sheet.end_row();
    }
};

}  // namespace

SCENE(own_delivery) {
    OwnDelivery play(stage);
    for (const auto& [name, size] :
         {std::pair("wide", IVec2(480, 270)), {"phone", IVec2(480, 216)}, {"old", IVec2(400, 300)}}) {
        Sheet sheet{stage, size, 4};
        play.shoot(sheet, {0.0, 0.7, 1.1, 1.27, 1.5, 1.62, 4.78, 5.3});
        sheet.save(name);
    }
}
