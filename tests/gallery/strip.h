// Movement in one picture: copies of a body side by side.
#pragma once

#include "gallery/gallery.h"

namespace gallery {

// Rows of copies on a lawn. Further rows stand behind.
struct Strip {
    Stage& stage;
    int columns = 10;
    float spacing = 1.15f, row_depth = 6.5f;
    int row = 0;

    void copy(const Node3D& model, int column, double yaw) {
        auto twin = models::duplicate(model);
        const Vec3 place((float(column) - float(columns - 1) / 2) * spacing, 0, -row_depth * float(row));
        twin->set_transform(Transform(turn_y(yaw), place) * model.transform());
        stage.view.add(std::move(twin));
    }
    void save() {
        stage.afternoon();
        stage.view.samples = 2;
        const float width = spacing * float(columns) + 0.7f, height = 2.1f * float(row) + 0.2f;
        stage.view.size = {1600, int(1600 * height / width)};
        stage.put(shapes::flat_quad(160, 160), Color::hex("#5d7a3c"), {0, 0, 0});
        const float middle = row_depth * float(row - 1) / 2;
        Camera& camera = stage.look({0, 9, 24 - middle}, {0, 0.95f, -middle});
        camera.orthographic = true;
        camera.height = height;
        stage.save();
    }
};

}  // namespace gallery
