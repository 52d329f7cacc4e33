// Movement in one picture: copies of a body side by side.
#pragma once

#include <algorithm>

#include "gallery/gallery.h"

namespace gallery {

// Rows of copies on a lawn. Further rows stand behind.
struct Strip {
    Stage& stage;
    int columns = 10;
    float spacing = 1.15f, row_depth = 6.5f;
    // The caller raises it after each row. copy() reads it as the index of the present row, save()
    // as the number of rows, so it must also be raised after the last.
    int row = 0;

    void copy(const Node3D& model, int column, double yaw) {
        auto twin = models::duplicate(model);
        // Centred on x = 0: with 10 columns, column 0 stands at -4.5 * 1.15 = -5.175 and column 9
        // at 5.175.
        const Vec3 place((float(column) - float(columns - 1) / 2) * spacing, 0, -row_depth * float(row));
        twin->set_transform(Transform(turn_y(yaw), place) * model.transform());
        stage.view.add(std::move(twin));
    }
    void save() {
        stage.afternoon();
        stage.view.samples = 2;
        // The camera looks down by about 18.5 degrees, so a row 6.5 further back appears about
        // 2.07 higher; hence 2.1 a row. One row of ten gives 12.2 by 2.3 and a picture of 1600 x
        // 301.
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

// The same through one eye: pictures of the stage's view, row after row.
struct Sheet {
    Stage& stage;
    IVec2 size{256, 144};  // of one picture
    int columns = 0;       // pictures a row; 0: until end_row()
    // One empty row from the start, since add() needs a rows.back().
    std::vector<std::vector<Image>> rows{1};

    Image shoot() {
        stage.view.size = size;
        stage.renderer.draw(stage.view);
        return stage.renderer.read_back(stage.view);
    }
    void add() { add(shoot()); }
    void add(Image picture) {
        // Breaks before adding and not after, so a row that is just full leaves no empty one
        // behind it.
        if (columns > 0 && int(rows.back().size()) == columns) end_row();
        rows.back().push_back(std::move(picture));
    }
    void end_row() { rows.emplace_back(); }
    void save(const std::string& name = {}) {
        // Drops the row that a last end_row() opened.
        if (rows.back().empty()) rows.pop_back();
        constexpr int GAP = 2;
        size_t columns = 0;
        for (const auto& row : rows) columns = std::max(columns, row.size());
        // Black beneath everything: it shows in the gaps and where a row is shorter than the
        // widest.
        Image all((size.x + GAP) * int(columns), (size.y + GAP) * int(rows.size()), Color(0, 0, 0, 1));
        for (size_t row = 0; row < rows.size(); ++row) {
            for (size_t column = 0; column < rows[row].size(); ++column) {
                const uint8_t* line = rows[row][column].pixels.data();
                // Copies by size, so every picture must have the size that is set at this moment.
                for (int y = 0; y < size.y; ++y, line += 4 * size.x) {
                    const int down = int(row) * (size.y + GAP) + y, across = int(column) * (size.x + GAP);
                    std::copy_n(line, 4 * size.x, all.pixels.begin() + 4 * (down * all.width + across));
                }
            }
        }
        stage.save(all, name);
    }
};

}  // namespace gallery
