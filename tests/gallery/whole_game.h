// The whole game with its graphics, for scenes that walk through it as a new player does: in Korean, with files of its
// own.
#pragma once

#include "engine/os/device.h"
#include "gallery/gallery.h"
#include "scripts/platform/i18n.h"
#include "scripts/runtime/stadium.h"
#include "support/temporary_folder.h"

namespace gallery {

struct WholeGame {
    Stage& stage;
    const TemporaryFolder folder;
    Stadium& stadium;

    explicit WholeGame(Stage& shown) : stage(shown), stadium(_start(shown)) {
        shape({1280, 720});
        while (!stadium.runtime_ready) step();
    }
    void step(int count = 1) {
        for (int i = 0; i < count; ++i) {
            stage.tree.physics_tick(1 / 60.0);
            stage.tree.frame(1 / 60.0);
            stage.tree.drawn();
        }
    }
    // fine: how many of the window's pixels go on one of the picture's.
    void shape(const IVec2& pixels, float fine = 1) {
        stage.view.size = pixels;
        const Vec2 per_base = Vec2(pixels) / Vec2(1600, 900);
        stage.view.units = stage.tree.view_size = Vec2(pixels) / std::min(per_base.x, per_base.y);
        stage.tree.window_size = Vec2(pixels) * fine;
        stage.tree.view_resized.emit();
    }
    template <class Practice> Practice& practise(destination::SkillPractice::Kind kind) {
        stadium.routes.go(destination::SkillPractice{kind});
        return dynamic_cast<Practice&>(*stadium.practice());
    }

private:
    static Stadium& _start(Stage& stage) {
        i18n::setup();
        i18n::set_language(0);
        command_line() = {};
        command_line().game = {"--skip-warmup"};
        return stage.view.make<Stadium>("Stadium");
    }
};

}  // namespace gallery
