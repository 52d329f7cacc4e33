// Computer-controlled bodies at work, as strips: one body, copied into the picture every few frames.
#include "gallery/gallery.h"
#include "scripts/characters/batter_runner.h"
#include "scripts/characters/first_baseman.h"
#include "scripts/characters/home_tag.h"

using namespace gallery;

namespace {

constexpr double DT = 1.0 / 60;

// Rows of copies on a lawn. Further rows stand behind.
struct Strip {
    Stage& stage;
    float spacing = 1.0f, row_depth = 2.6f;
    int columns = 10;

    void copy(const Node3D& model, int column, int row, double yaw = 0) {
        auto twin = models::duplicate(model);
        const Transform place(turn_y(yaw), {(float(column) - float(columns - 1) / 2) * spacing, 0, -row_depth * float(row)});
        twin->set_transform(place * Transform(model.transform().basis, model.position()));
        stage.view.add(std::move(twin));
    }
    void save(const char* name, int rows) {
        stage.afternoon();
        stage.view.samples = 2;
        stage.view.size = {1600, 260 + 190 * rows};
        const float depth = row_depth * float(rows - 1) / 2;
        stage.put(shapes::flat_quad(120, 120), Color::hex("#5d7a3c"), {0, 0, 0});
        stage.look({0, 5.5f + depth, 11.5f}, {0, 0.75f, -depth}, 20 + 4 * float(rows));
        stage.save(name);
    }
};

// A fielder that is moved here and now, out of the tree's own steps.
template <class Body> Body& body(Stage& stage) {
    Body& made = stage.view.make<Body>("Body");
    made.set_frame_steps(false);
    if (made.animation) made.animation->set_manual(true);
    made.visible = false;
    return made;
}

}  // namespace

SCENE(gaits) {
    Strip strip{stage, 1.15f};
    int row = 0;
    const auto show = [&](Vec3 velocity, double seconds_apart) {
        FirstBaseman& fielder = body<FirstBaseman>(stage);
        Locomotion gait;
        gait.setup(*fielder.skeleton, *fielder.animation);
        for (int i = 0; i < 60; ++i) gait.update(DT, velocity, false, 0);
        for (int column = 0; column < strip.columns; ++column) {
            for (double t = 0; t < seconds_apart - 1e-6; t += DT) gait.update(DT, velocity, false, 0);
            fielder.model->set_rotation({0, PI + gait.body_yaw, 0});
            strip.copy(*fielder.model, column, row, -PI / 2);  // runs to the right
        }
        ++row;
    };
    show({0, 0, -1.5f}, 0.1);
    show({0, 0, -3.0f}, 0.083);
    show({0, 0, -5.0f}, 0.066);
    show({0, 0, -7.2f}, 0.066);
    strip.save("ahead", row);
}
