// Every control in every state, five languages, outlined text, forms, an open list and a dialog.
#include "gallery/ui_scenes.h"

#include "engine/ui/label3d.h"
#include "gallery/gallery.h"

SCENE(ui) {
    stage.view.size = {1600, 900};
    for (const gallery::UiScene& scene : gallery::ui_scenes()) {
        scene.build(stage.view);
        stage.save(scene.name);
        while (!stage.view.children().empty()) stage.view.children().back()->free();
    }
    // The same units on a small window and on a long telephone.
    gallery::menu_page(stage.view);
    stage.view.units = {1600, 900};
    stage.view.size = {1024, 576};
    stage.save("small_window");
    stage.view.units = {2000, 900};
    stage.view.size = {2400, 1080};
    stage.save("telephone");
}

// Text in the world: a scoreboard's lines, near and far, behind a post.
SCENE(text_in_the_world) {
    stage.afternoon();
    stage.view.size = {1280, 720};
    stage.look({0, 1.7f, 6}, {0, 1.8f, -6}, 55);
    stage.put(engine::shapes::flat_quad(60, 60), engine::Color(0.35f, 0.5f, 0.25f), {0, 0, 0});
    stage.put(engine::shapes::box({8, 3, 0.2f}), engine::Color(0.05f, 0.1f, 0.12f), {0, 2.2f, -6});
    auto& board = stage.view.make<engine::Label3D>("Score", "달보린 3 : 2 원정\n7회 말 · 2사 만루");
    board.set_font(gallery::face("ui_black.otf"));
    board.set_font_size(100);
    board.set_pixel_size(0.008f);
    board.set_color(engine::Color::hex("#ffc83d"));
    board.set_position({0, 2.2f, -5.85f});
    auto& sign = stage.view.make<engine::Label3D>("Sign", "122 m");
    sign.set_font_size(64);
    sign.set_pixel_size(0.012f);
    sign.set_position({-2.6f, 1, 1});
    sign.set_rotation({0, 0.6f, 0});
    stage.put(engine::shapes::box({0.15f, 4, 0.15f}), engine::Color(0.8f, 0.8f, 0.8f), {1.2f, 2, -3});
    stage.save();
}
