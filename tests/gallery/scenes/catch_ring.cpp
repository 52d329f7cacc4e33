// The ring that closes on a ball on its way to the glove: far, near, in the rewarded moment, and after a press.
#include "gallery/gallery.h"
#include "scripts/fielding/catch_ring.h"

#include "engine/ui/controls.h"

using namespace gallery;

namespace {

// Draws the closing ring over a ball placed by hand at five moments of its flight, from a second
// out to the catch. One timing object is carried through all five pictures, so they must run from
// far to near.
struct Ring : Control {
    CatchTiming timing;
    const Camera* camera = nullptr;
    Vec3 ball{0.0f};
    void draw(Canvas& canvas) override {
        catch_ring::draw(canvas, timing, camera->to_screen(ball), glm::distance(camera->world_position(), ball));
        catch_ring::draw_feedback(canvas, timing);
    }
};

}  // namespace

SCENE(catch_ring) {
    stage.afternoon();
    stage.view.size = {800, 450};
    stage.view.units = stage.tree.view_size = {1600, 900};
    stage.put(shapes::flat_quad(160, 160), Color::hex("#5d7a3c"), {0, 0, 0});
    Ring& ring = stage.view.make<Ring>("Ring");
    ring.fill_parent();
    ring.camera = &stage.look({0, 1.7f, 0}, {0, 1.9f, -10}, 76);
    const Vec3 glove(-0.1f, 1.6f, -0.5f);
    MeshInstance& ball = stage.put(shapes::sphere(0.0366f, 16, 8), Color::hex("#f6f2e8"), glove);
    for (const auto& [name, seconds] :
         {std::pair("far", 1.0), {"near", 0.6}, {"now", 0.25}, {"pressed", 0.15}, {"caught", 0.0}}) {
        ring.ball = glove + Vec3(0.4f, 0.8f, -18) * float(seconds);
        // The speed fits the place: under a fall of 9.8 the ball meets the glove exactly. At 1
        // second it is 0.8 above and rises at 4.1, and 4.1 - 4.9 = -0.8.
        ring.timing.advance(0.1, DVec3(ring.ball), DVec3(-0.4, -0.8 + 4.9 * seconds, 18), DVec3(glove), true);
        if (ring.timing.in_window()) ring.timing.press();
        if (seconds == 0) ring.timing.caught();
        ball.set_position(ring.ball);
        ring.request_redraw();
        stage.save(name);
    }
}
