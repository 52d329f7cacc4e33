// The gallery's pages drawn without a graphics chip, into tests/out, and what must be true of any of them.
#include <gtest/gtest.h>

#include "engine/ui/software_picture.h"
#include "gallery/ui_scenes.h"

namespace engine {

TEST(UiPicture, every_page_shows_something_in_a_few_batches) {
    files::set_resource_root(SOURCE_DIR);
    const std::filesystem::path out = std::filesystem::path(SOURCE_DIR) / "tests/out";
    std::filesystem::create_directories(out);
    for (const gallery::UiScene& scene : gallery::ui_scenes()) {
        SCOPED_TRACE(scene.name);
        Tree tree;
        auto& view = tree.root().make<View>("Main");
        view.size = {1600, 900};
        scene.build(view);
        CanvasList list;
        ASSERT_TRUE(view.draw_canvas);
        view.draw_canvas(view, list);
        EXPECT_GT(list.vertices.size(), 500u);
        EXPECT_LT(list.batches.size(), 60u);
        EXPECT_EQ(testing::SoftwarePicture::of(view).save_png(out / ("ui_" + scene.name + ".png")), Error::ok);
    }
}

}  // namespace engine
