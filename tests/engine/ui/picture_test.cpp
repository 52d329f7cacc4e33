// The gallery's pages drawn without a graphics chip, into tests/out, and what must be true of any of them.
#include <gtest/gtest.h>

#include "engine/ui/software_picture.h"
#include "gallery/ui_scenes.h"
#include "support/checkout.h"

namespace engine {

// Fills one list per page for the counts; the saved picture comes from a second drawing inside
// SoftwarePicture::of().
TEST(UiPicture, every_page_shows_something_in_a_few_batches) {
    files::set_resource_root(checkout::folder());
    const std::filesystem::path out = std::filesystem::path(checkout::folder()) / "tests/out";
    std::filesystem::create_directories(out);
    for (const gallery::UiScene& scene : gallery::ui_scenes()) {
        SCOPED_TRACE(scene.name);
        Tree tree;
        auto& view = tree.root().make<View>("Main");
        view.size = {1600, 900};
        scene.build(view);
        CanvasList list;
        // A page whose view has nothing to draw with ends the whole test here, before the call
        // below.
        ASSERT_TRUE(view.draw_canvas);
        view.draw_canvas(view, list);
        EXPECT_GT(list.vertices.size(), 500u);
        EXPECT_LT(list.batches.size(), 60u);
        EXPECT_EQ(testing::SoftwarePicture::of(view).save_png(out / ("ui_soft_" + scene.name + ".png")), Error::ok);
    }
}

// Letters that change their size with every picture, as a growing word does.
TEST(UiPicture, glyph_pages_are_filled_anew_and_never_under_a_picture_that_uses_them) {
    // Twelve letters are asked for at 400 sizes, from 40 to 139.75, while the same letters at size
    // 22 must keep their place throughout. Old sizes have to make room, or the page count would
    // pass its limit.
    files::set_resource_root(checkout::folder());
    const auto font = Font::load("assets/ui_black.otf");
    GlyphStore store;
    const auto text = font->shape("완벽한포구홈런아웃세이프");
    std::vector<GlyphStore::Place> kept;  // of a line that stands there all the time
    for (int picture = 0; picture < 400; ++picture) {
        store.begin_picture();
        std::vector<GlyphStore::Place> now;
        // The standing line is looked up in each picture, before the growing letters, so its page
        // counts as used when room is needed.
        for (const auto& glyph : text->glyphs) now.push_back(store.find(*glyph.font, glyph.id, 22, 0));
        const float size = 40 + float(picture) * 0.25f;
        for (const auto& glyph : text->glyphs) store.find(*glyph.font, glyph.id, size, picture & 3);
        for (const GlyphStore::Place& outline : store.find_outline(text, size, 0, 8)) EXPECT_GE(outline.page, 0);
        store.end_picture();
        // The first picture sets the places that all later ones are compared with.
        if (kept.empty()) kept = now;
        for (size_t i = 0; i < kept.size(); ++i) {
            ASSERT_EQ(now[i].page, kept[i].page);
            ASSERT_EQ(now[i].x, kept[i].x);
        }
    }
    EXPECT_LE(store.page_count(), GlyphStore::MAX_PAGES);
}

TEST(UiPicture, a_new_letter_changes_a_few_rows_of_its_page) {
    GlyphStore store;
    const Font& font = *Font::built_in();
    const auto draw = [&](const char* text) {
        store.begin_picture();
        const auto shaped = font.shape(text);
        // The page is looked up by number only after end_picture(), so the version read is that of
        // the finished picture.
        const int page = store.find(font, shaped->glyphs.front().id, 20, 0).page;
        store.end_picture();
        return store.page(page);
    };
    // The number is kept, not the page: the second "A" must find the letter already there and
    // leave the version alone, while "B" raises it by exactly one.
    const uint32_t version = draw("A")->version;
    EXPECT_EQ(draw("A")->version, version);
    const auto page = draw("B");
    EXPECT_EQ(page->version, version + 1);
    // A letter of size 20 may touch fewer than 24 rows; a page marked as changed from top to
    // bottom would fail.
    EXPECT_LT(page->changed_rows.y - page->changed_rows.x, 24);
}

// Forms cover what they should: areas counted in pixels, smooth edges included.
TEST(UiPicture, forms_cover_their_area) {
    // The area is in square units of the view, worked out by hand from the same numbers that
    // draw() uses.
    struct Case {
        const char* name;
        float area;
        std::function<void(Canvas&)> draw;
    };
    const Color white;
    const std::vector<Vec2> dart = {{50, 5}, {90, 95}, {50, 60}, {10, 95}};
    // The same corners backwards: the direction in which a polygon is listed must not matter. Its
    // area is the outer triangle, 80 * 90 / 2 = 3600, less the notch, 80 * 35 / 2 = 1400.
    const std::vector<Vec2> turned(dart.rbegin(), dart.rend());
    const std::vector<Case> cases = {
        {"rectangle", 40 * 30,
         [&](Canvas& c) {
             c.rect({10, 20, 40, 30}, white);
         }},
        {"disc", float(PI) * 900,
         [&](Canvas& c) {
             c.circle({50, 50}, 30, white);
         }},
        {"ring", float(PI) * 2 * 30 * 6,
         [&](Canvas& c) {
             c.ring({50, 50}, 30, white, 6);
         }},
        {"quarter arc", float(PI) * 0.5f * 30 * 6,
         [&](Canvas& c) {
             c.arc({50, 50}, 30, 1, 1 + float(PI) / 2, white, 6);
         }},
        {"thin line", 40,
         [&](Canvas& c) {
             c.line({10, 10}, {90, 10}, white, 0.5f);
         }},
        {"slanted line", 100 * 5,
         [&](Canvas& c) {
             c.line({10, 10}, {70, 90}, white, 5);
         }},
        {"sharp corner", 2 * 80 * 4 - 64,
         [&](Canvas& c) {
             // Two strokes of about 80 by 4 overlap in a wedge 32 long and 4 wide, which counts
             // once: 640 - 64 = 576. A tip drawn out to where the outer edges meet would exceed
             // the tolerance of about 18.
             c.polyline({{10, 40}, {90, 45}, {10, 50}}, white, 4);
         }},
        {"dart", 2200, [&](Canvas& c) { c.polygon(dart, white); }},
        {"dart the other way round", 2200, [&](Canvas& c) { c.polygon(turned, white); }},
        {"pill", 60 * 20 + float(PI) * 100,
         [&](Canvas& c) {
             // The radius is cut to half the height, 10, which leaves a middle of 60 by 20 and two
             // half discs.
             c.rounded({10, 10, 80, 20}, white, 999);
         }},
        {"frame", 2 * 4 * (80 + 32),
         [&](Canvas& c) {
             // The border lies inside the rectangle: 80 * 40 - 72 * 32 = 896.
             c.rounded({10, 10, 80, 40}, {0, 0, 0, 0}, 0, white, 4);
         }},
    };
    for (const Case& form : cases) {
        SCOPED_TRACE(form.name);
        Tree tree;
        auto& view = tree.root().make<View>("Main");
        view.size = {200, 200};
        // Two pixels to a unit, so four pixels to a square unit; hence the division by 4 below.
        view.units = {100, 100};
        view.make<gallery::Drawn>("Drawn", form.draw);
        const Image image = testing::SoftwarePicture::of(view, {0, 0, 0, 1});
        double covered = 0;
        // White on black makes the red byte a measure of cover: a smooth edge at 128 adds about
        // half a pixel.
        for (size_t i = 0; i < image.pixels.size(); i += 4) covered += image.pixels[i] / 255.0;
        // The extra 1 gives small forms some room: the thin line may miss its 40 by 2.2.
        EXPECT_NEAR(covered / 4, double(form.area), double(form.area) * 0.03 + 1);
    }
}

}  // namespace engine
