// Batting practice through the player's eye: a pitch, the hit, and the play of the few who field.
#include <cstdlib>

#include "engine/os/device.h"
#include "gallery/strip.h"
#include "scripts/platform/i18n.h"
#include "scripts/practice/batting_practice.h"
#include "scripts/runtime/stadium.h"
#include "support/temporary_folder.h"

using namespace gallery;

SCENE(batting_practice) {
    const TemporaryFolder folder;
    i18n::setup();
    i18n::set_language(0);
    command_line() = {};
    command_line().game = {"--skip-warmup"};
    Stadium& stadium = stage.view.make<Stadium>("Stadium");
    const auto step = [&] {
        stage.tree.physics_tick(1 / 60.0);
        stage.tree.frame(1 / 60.0);
        stage.tree.drawn();
    };
    while (!stadium.runtime_ready) step();
    stadium.routes.go(destination::SkillPractice{destination::SkillPractice::Kind::batting});
    auto& practice = dynamic_cast<BattingPractice&>(*stadium.practice());
    for (const auto& [name, size, early] :
         {std::tuple("wide", IVec2(640, 360), 0.13), {"phone", IVec2(720, 324), 0.1}, {"old", IVec2(512, 384), 0.16}}) {
        Sheet sheet{stage, size, 4};
        stage.view.size = size;
        const Vec2 per_base = Vec2(size) / Vec2(1600, 900);
        stage.view.units = stage.tree.view_size = Vec2(size) / std::min(per_base.x, per_base.y);
        stage.tree.window_size = Vec2(size) * 2.0f;
        stage.tree.view_resized.emit();
        for (int i = 0; i < 60; ++i) step();
        sheet.add();
        practice.next_pitch();
        while (practice.rig.clock < 1.3) step();
        sheet.add();
        while (practice.rig.clock < practice.rig.pitch.arrival_clock - early || practice.rig.phase == Batting::Phase::windup) step();
        practice.rig.swing();
        sheet.add();
        for (int picture = 0; picture < 9; ++picture) {
            const int apart = picture < 2 ? 8 : 30;
            for (int i = 0; i < apart; ++i) step();
            sheet.add();
        }
        while (!practice.rig.can_choose()) step();
        sheet.save(name);
    }
}
