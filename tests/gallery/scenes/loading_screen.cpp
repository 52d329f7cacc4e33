// The loading screen on a desk and on a long telephone, half way and after a fault.
#include "gallery/gallery.h"
#include "scripts/runtime/loading_screen.h"

using namespace gallery;

SCENE(loading_screen) {
    LoadingScreen& screen = stage.view.make<LoadingScreen>("LoadingScreen");
    stage.view.draws_3d = false;
    screen.set_progress(0.55);
    for (const IVec2 size : {IVec2(1600, 900), IVec2(844, 390)}) {
        stage.view.size = size;
        stage.tree.view_size = stage.tree.window_size = size;
        stage.tree.view_resized.emit();
        for (int i = 0; i < 60; ++i) stage.tree.frame(1.0 / 60);
        stage.save(std::to_string(size.x));
    }
    screen.show_error();
    stage.tree.frame(1.0 / 60);
    stage.save("error");
}
