/*
 * Fills a patch with copies of one small cell of grass blades and keeps it under the camera while
 * that is low. The constructor builds mesh, material and instances once; after that frame_step
 * decides each frame whether the patch shows and moves it when the eye has gone far enough.
 */
#include "scripts/ballpark/turf_detail.h"

#include "engine/core/random.h"
#include "engine/visual/view.h"

using namespace engine;

constexpr int CELLS = 8, BLADES = 48;  // cells each way, blades a cell
constexpr float CELL = 2;              // m
constexpr float HIGHEST_EYE = 7;       // m

TurfDetail::TurfDetail() {
    Surface blade;
    blade.positions = {{-0.0035f, 0, 0}, {0.0006f, 0.024f, 0.004f}, {0.0035f, 0, 0},
                       {-0.0035f, 0, 0}, {-0.0006f, 0.024f, 0.004f}, {0.0006f, 0.024f, 0.004f}};
    blade.normals.assign(6, {0, 1, 0});
    _material = std::make_shared<ShaderMaterial>("turf_detail");
    _material->cull = Cull::none;
    blade.material = _material;
    mesh = Mesh::of(std::move(blade));
    shadows = ShadowMode::off;
    fixed_bounds = Aabb{{-8, -0.1f, -8}, {8, 0.2f, 8}};

    Random random(413);
    std::vector<Instance> prototypes(BLADES);
    for (Instance& blade_instance : prototypes) {
        const float x = float(random.range(0, CELL)), z = float(random.range(0, CELL));
        const Basis turned = turn_y(random.range(0, TAU));
        const float height = float(random.range(0.65, 1.25));
        // Scaling just the upright column makes blades 15.6 to 30 mm tall without making them
        // wider.
        blade_instance.transform = {Basis(turned[0], turned[1] * height, turned[2]), {x, 0.002f, z}};
        for (int i = 0; i < 3; ++i) blade_instance.custom[i] = float(random.uniform());
        blade_instance.custom.w = 1;
    }
    std::vector<Instance> all;
    all.reserve(CELLS * CELLS * BLADES);
    for (int cell = 0; cell < CELLS * CELLS; ++cell) {
        // Each cell repeats the same 48 blades, custom values included, so a shift by 2 m puts
        // blades exactly where others stood. Cells that differed would show the move.
        for (Instance copy : prototypes) {
            copy.transform.origin +=
                Vec3(float(cell % CELLS - CELLS / 2) * CELL, 0, float(cell / CELLS - CELLS / 2) * CELL);
            all.push_back(copy);
        }
    }
    set_instances(std::move(all));
    set_frame_steps(true);
}

void TurfDetail::set_tint(const Vec3& grass_tint) { _material->set("park_grass_tint", grass_tint); }

void TurfDetail::frame_step(double) {
    const View* view = View::of(*this);
    const Camera* camera = view ? view->camera() : nullptr;
    visible = enabled && camera && camera->world_position().y < HIGHEST_EYE;
    if (!visible) return;
    const Vec2 eye(camera->world_position().x, camera->world_position().z);
    // After a snap the eye is at most 1.41 m from the centre, so it can't flip between two cells
    // at the 2 m limit. An eye at x 2.9 gives a centre at 2.
    if (_center && glm::length(eye - *_center) < CELL) return;
    _center = glm::round(eye / CELL) * CELL;
    set_position({_center->x, 0, _center->y});
}
