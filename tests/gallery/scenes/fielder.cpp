// The fielder that the human plays: what his own eye sees, and what others see of him.
#include "engine/physics/static_shapes.h"
#include "gallery/gallery.h"
#include "scripts/characters/player.h"

using namespace gallery;

namespace {

constexpr double DT = 1.0 / 60;

struct Lawn {
    Stage& stage;
    Player& fielder;
    explicit Lawn(Stage& s) : stage(s), fielder(ground(s).view.make<Player>("Walker")) {
        fielder.externally_stepped_physics = true;
        fielder.set_frame_steps(false);
        fielder.set_physics_steps(false);
        fielder.finish_loading();
        fielder.set_view({0, 0, 0}, {0, 1.7f, -10});
        run(0.6);
    }
    static Stage& ground(Stage& stage) {
        stage.afternoon();
        stage.view.samples = 2;
        stage.view.size = {960, 540};
        stage.put(shapes::flat_quad(160, 160), Color::hex("#5d7a3c"), {0, 0, 0});
        BoxShape& floor = stage.view.make<BoxShape>("Floor", Vec3(160, 2, 160));
        floor.set_position({0, -1, 0});
        return stage;
    }
    void step() {
        fielder.physics_step(DT);
        fielder.frame_step(DT);
    }
    void run(double seconds) {
        for (double t = 0; t < seconds; t += DT) step();
    }
    void save(const char* name) {
        fielder.camera->make_current();
        stage.save(name);
    }
};

}  // namespace

SCENE(own_eyes) {
    Lawn lawn(stage);
    for (const auto& [name, pitch] : {std::pair("level", 0.0), {"low", -0.45}, {"down", -0.8}, {"feet", -1.25}, {"up", 0.5}}) {
        lawn.fielder.pitch = pitch;
        lawn.run(0.8);
        lawn.save(name);
    }
}
