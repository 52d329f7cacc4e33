// Pitching practice through the player's eye, from the aim until he has the ball back, on three screens; then the
// challenge, and himself from outside.
#include "gallery/strip.h"
#include "gallery/whole_game.h"
#include "scripts/practice/pitching_practice.h"

using namespace gallery;

namespace {

// The base comes first because practise() needs the game already standing when it fetches the
// practice.
struct Practised : WholeGame {
    PitchingPractice& practice;

    explicit Practised(Stage& s)
        : WholeGame(s), practice(practise<PitchingPractice>(destination::SkillPractice::Kind::pitching)) {
        practice.rig.rng.reseed(5);
    }
    void shoot(Sheet& sheet, std::initializer_list<double> times) {
        while (!practice.ready()) step();
        // 90 more steps after he is ready, so that each row starts from a settled stance.
        step(90);
        practice.begin();
        for (const double time : times) {
            // The small slack keeps rounding from costing an extra step. Being ready again ends
            // the wait too, so late times can't hang the loop.
            while (practice.rig.clock < time - 1 / 120.0 && practice.rig.phase != Pitching::Phase::ready) {
                // Let go just before RELEASE, since the step that follows carries the clock on.
                if (practice.rig.clock > Pitching::RELEASE - 0.02) practice.rig.release_button();
                step();
            }
            sheet.add();
        }
        sheet.end_row();
    }
};

}  // namespace

SCENE(pitching_practice) {
    Practised play(stage);
    for (const auto& [name, size] :
         {std::pair("wide", IVec2(640, 360)), {"phone", IVec2(720, 324)}, {"old", IVec2(512, 384)}}) {
        Sheet sheet{stage, size, 3};
        // The game is shaped to the sheet's size before any picture is taken, so the layout fits
        // the screen shown.
        play.shape(size, 2);
        play.shoot(sheet, {0, 0.5, 1.2, 1.5, 1.7, 2.05, 3.2, 4.6, 5.89});
        sheet.save(name);
    }
    Sheet sheet{stage, {640, 360}, 3};
    play.shape(sheet.size, 2);
    while (!play.practice.ready()) play.step();
    // Switched only while the practice is ready. The step after each switch lets it show before
    // the next picture: first the challenge through his eye, then the other view for the whole
    // row.
    play.practice.toggle_challenge();
    play.step();
    sheet.add();
    play.practice.toggle_view();
    play.step();
    play.shoot(sheet, {0.0, 0.8, 1.4, 2.0, 4.9});
    sheet.save("challenge");
}
