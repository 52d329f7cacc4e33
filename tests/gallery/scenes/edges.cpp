// The same stair of thin things four ways: plain, smoothed, with two samples a pixel, and at half the 3D resolution.
#include "gallery/gallery.h"

using namespace gallery;

SCENE(edges) {
    stage.afternoon();
    stage.view.size = {480, 270};
    stage.put(shapes::flat_quad(60, 60), Color::hex("#5d7a3c"), {0, 0, 0});
    for (int i = 0; i < 14; ++i) {
        MeshInstance& bar =
            stage.put(shapes::cylinder(0.02f, 0.02f, 3), Color::hex("#e8e5dc"), {float(i) * 0.25f - 1.7f, 1.1f, 0});
        bar.set_basis(turn_z(0.07 * i - 0.3));
    }
    stage.look({0, 1.2f, 4.5f}, {0, 1.1f, 0}, 38);
    stage.save("plain");
    stage.view.smooth_edges = true;
    stage.save("smoothed");
    stage.view.scale_3d = 0.5f;
    stage.save("half");
    stage.view.scale_3d = 1;
    stage.view.smooth_edges = false;
    stage.view.samples = 2;
    stage.save("samples");
}
