// Pitching practice through the player's eye, from the aim until he has the ball back, on three screens; then the
// challenge, and himself from outside.
#include "engine/os/device.h"
#include "gallery/strip.h"
#include "scripts/platform/i18n.h"
#include "scripts/practice/pitching_practice.h"
#include "scripts/runtime/stadium.h"
#include "support/temporary_folder.h"

using namespace gallery;

namespace {

struct Practised {
    Stage& stage;
    const TemporaryFolder folder;
    Stadium& stadium;
    PitchingPractice* practice = nullptr;

    explicit Practised(Stage& s) : stage(s), stadium(start(s)) {
        while (!stadium.runtime_ready) step();
        stadium.routes.go(destination::SkillPractice{destination::SkillPractice::Kind::pitching});
        practice = dynamic_cast<PitchingPractice*>(stadium.practice());
        practice->rig.rng.reseed(5);
    }
    static Stadium& start(Stage& stage) {
        i18n::setup();
        i18n::set_language(0);
        command_line() = {};
        command_line().game = {"--skip-warmup"};
        return stage.view.make<Stadium>("Stadium");
    }
    void step() {
        stage.tree.physics_tick(1 / 60.0);
        stage.tree.frame(1 / 60.0);
        stage.tree.drawn();
    }
    void shape(const IVec2& pixels) {
        stage.view.size = pixels;
        const Vec2 per_base = Vec2(pixels) / Vec2(1600, 900);
        stage.view.units = stage.tree.view_size = Vec2(pixels) / std::min(per_base.x, per_base.y);
        stage.tree.window_size = Vec2(pixels) * 2.0f;
        stage.tree.view_resized.emit();
    }
    void shoot(Sheet& sheet, std::initializer_list<double> times) {
        while (!practice->ready()) step();
        for (int i = 0; i < 90; ++i) step();
        practice->begin();
        for (const double time : times) {
            while (practice->rig.clock < time - 1 / 120.0 && practice->rig.phase != Pitching::Phase::ready) {
                if (practice->rig.clock > Pitching::RELEASE - 0.02) practice->rig.release_button();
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
        play.shape(size);
        play.shoot(sheet, {0, 0.5, 1.2, 1.5, 1.7, 2.05, 3.2, 4.6, 5.89});
        sheet.save(name);
    }
    Sheet sheet{stage, {640, 360}, 3};
    play.shape(sheet.size);
    while (!play.practice->ready()) play.step();
    play.practice->toggle_challenge();
    play.step();
    sheet.add();
    play.practice->toggle_view();
    play.step();
    play.shoot(sheet, {0.0, 0.8, 1.4, 2.0, 4.9});
    sheet.save("challenge");
}
