// Catching practice through the player's own eye: a pitch that is caught, one in the dirt, and a runner thrown out.
#include "gallery/whole_game.h"
#include "scripts/ball/pitch_physics.h"
#include "scripts/practice/batting.h"
#include "scripts/practice/catching_practice.h"

using namespace gallery;

// Runs three practice drills in a whole game, giving input as a player would and saving a picture
// whenever an awaited state comes. Each part goes on from the one before, with cycle_drill()
// called ahead of the next pitch.
SCENE(catching_practice) {
    WholeGame game(stage);
    Stadium& stadium = game.stadium;
    auto& practice = game.practise<CatchingPractice>(destination::SkillPractice::Kind::catching);
    Catching& rig = practice.rig;
    // Gives up after 900 steps and saves the picture even then. A condition that already holds is
    // pictured without a step.
    const auto until = [&](const char* name, auto&& holds) {
        for (int i = 0; i < 900 && !holds(); ++i) {
            if (rig.phase == Catching::Phase::incoming) {
                // Follows the pitch to where it will cross the glove's depth. The aim is sideways
                // from the body but upwards from the ground: crossing at x = 0.3 with the body at
                // 0.1 gives 0.2.
                const DVec3 at =
                    pitch_physics::crossing_state(stadium.batting->ball->state, rig.body->pocket_world().z).point;
                rig.aim = {float(at.x) - rig.body->world_position().x, float(at.y)};
            }
            game.step();
        }
        stage.save(name);
    };
    game.step(30);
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
    for (int i = 0; i < 300 && !practice.over() && !practice.ready(); ++i) {
        const Vec3 way = stadium.batting->ball->world_position() - rig.body->world_position();
        practice.move_input = limit_length(Vec2(way.x, way.z), 1);
        rig.recover();
        game.step();
    }
    // Otherwise the last direction would stay set in the next drill.
    practice.move_input = Vec2(0.0f);
    practice.cycle_drill();
    practice.next_pitch();
    until("5_has_it", [&] { return practice.can_throw(); });
    practice.begin_throw();
    until("6_loads", [&] { return rig.snap.clock > 0.45; });
    rig.release_throw();
    until("7_throws", [&] { return rig.phase == Catching::Phase::throwing; });
    until("8_told", [&] { return practice.over(); });
}
