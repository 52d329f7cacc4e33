// Many moments of one view in one picture, in rows.
#pragma once

#include <algorithm>
#include <filesystem>

#include "gallery/gallery.h"

namespace gallery {

// Gathers pictures of the stage's view with add() and lays them out row by row in save(). columns
// must be above zero.
struct Sheet {
    Stage& stage;
    int columns = 4;
    std::vector<Image> pictures;

    void add() {
        stage.renderer.draw(stage.view);
        pictures.push_back(stage.renderer.read_back(stage.view));
    }
    void save(const std::string& file) const {
        if (pictures.empty()) return;
        const int width = pictures[0].width, height = pictures[0].height;
        // Rounded up: 9 pictures in 4 columns give (9 + 3) / 4 = 3 rows.
        const int rows = (int(pictures.size()) + columns - 1) / columns;
        Image sheet(width * columns, height * rows);
        // Cell size comes from the first picture, so all must be equally large. Pixels are 4 bytes
        // each, hence the factors of 4.
        for (size_t i = 0; i < pictures.size(); ++i) {
            const int left = int(i) % columns * width, top = int(i) / columns * height;
            for (int y = 0; y < height; ++y)
                std::copy_n(pictures[i].pixels.begin() + long(y) * width * 4, width * 4,
                            sheet.pixels.begin() + (long(top + y) * sheet.width + left) * 4);
        }
        sheet.save_png(std::filesystem::path(SOURCE_DIR) / "tests/out" / (file + ".png"));
    }
};

}  // namespace gallery
