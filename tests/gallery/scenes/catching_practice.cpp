// Catching practice through the player's own eye: a pitch that is caught, one in the dirt, and a runner thrown out.
#include "engine/os/device.h"
#include "gallery/gallery.h"
#include "scripts/ball/pitch_physics.h"
#include "scripts/platform/i18n.h"
#include "scripts/practice/batting.h"
#include "scripts/practice/catching_practice.h"
#include "scripts/runtime/stadium.h"
#include "support/temporary_folder.h"

using namespace gallery;

SCENE(catching_practice) {
    constexpr double DT = 1.0 / 60;
    const TemporaryFolder folder;
    i18n::setup();
    i18n::set_language(0);
    command_line() = {};
    command_line().game = {"--skip-warmup"};
    Stadium& stadium = stage.view.make<Stadium>("Stadium");
    const auto step = [&] {
        stage.tree.physics_tick(DT);
        stage.tree.frame(DT);
        stage.tree.drawn();
    };
    while (!stadium.runtime_ready) step();
    stage.view.size = {1280, 720};
    stage.view.units = stage.tree.view_size = {1600, 900};
    stage.tree.window_size = {1280, 720};
    stage.tree.view_resized.emit();
    stadium.routes.go(destination::SkillPractice{destination::SkillPractice::Kind::catching});
    auto& practice = dynamic_cast<CatchingPractice&>(*stadium.practice());
    Catching& rig = practice.rig;
    const auto until = [&](const char* name, auto&& holds) {
        for (int i = 0; i < 900 && !holds(); ++i) {
            if (rig.phase == Catching::Phase::incoming) {
                const DVec3 at = pitch_physics::crossing_state(stadium.batting->ball->state, rig.body->pocket_world().z).point;
                rig.aim = {float(at.x) - rig.body->world_position().x, float(at.y)};
            }
            step();
        }
        stage.save(name);
    };
    for (int i = 0; i < 30; ++i) step();
    stage.save("0_ready");
    practice.next_pitch();
    until("1_windup", [&] { return rig.clock > 1.2; });
    until("2_comes", [&] { return rig.phase == Catching::Phase::incoming && rig.phase_time > 0.35; });
    until("3_caught", [&] { return rig.phase == Catching::Phase::held && rig.phase_time > 0.05; });
    practice.cycle_drill();
    rig.block_pressed = true;
    practice.next_pitch();
    until("4_blocked", [&] { return rig.phase == Catching::Phase::loose && rig.phase_time > 0.1; });
    rig.block_pressed = false;
    for (int i = 0; i < 300 && practice.result.empty() && !practice.ready(); ++i) {
        const Vec3 way = stadium.batting->ball->world_position() - rig.body->world_position();
        practice.move_input = limit_length(Vec2(way.x, way.z), 1);
        rig.recover();
        step();
    }
    practice.move_input = Vec2(0.0f);
    practice.cycle_drill();
    practice.next_pitch();
    until("5_has_it", [&] { return practice.can_throw(); });
    practice.begin_throw();
    until("6_loads", [&] { return rig.snap.clock > 0.45; });
    rig.release_throw();
    until("7_throws", [&] { return rig.phase == Catching::Phase::throwing; });
    until("8_told", [&] { return !practice.result.empty(); });
}
