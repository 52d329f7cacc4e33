/*
 * Checks pictures on their way through files and memory: PNG there and back, shrinking while
 * decoding, textures loaded by resource path, and small SVG icons. Decoders fill an Image handed
 * to them and return an Error, so the result is asserted before pixels are looked at. The resource
 * root is shared by the whole process, and tests that need a file to be there set it first.
 */
#include <gtest/gtest.h>

#include "engine/core/log.h"
#include "engine/visual/svg.h"
#include "support/checkout.h"
#include "support/temporary_folder.h"

using namespace engine;

namespace {

Bytes bytes(std::string_view text) { return {text.begin(), text.end()}; }

TEST(Picture, ComesBackFromItsFile) {
    const Image made = radial_gradient(16, {{0, {1, 0.5f, 0, 1}}, {1, {0, 0, 1, 0}}});
    Image read;
    ASSERT_EQ(Image::decode(made.encode_png(), read), Error::ok);
    EXPECT_EQ(read.pixels, made.pixels);
    EXPECT_GT(made.at(8, 8).r, 0.9f);
    EXPECT_LT(made.at(15, 8).a, 0.15f);
    EXPECT_EQ(made.at(0, 0).a, 0);  // beyond the last stop
}

// Halved, a picture stays as bright as it looks from afar: half white, half black is lighter than half the value.
TEST(Picture, ComesSmallerFromItsFile) {
    Image stripes(64, 32, {0, 0, 0, 1});
    // White on even columns and black on odd ones: the first halving mixes one of each into an
    // even grey, which the second leaves as it is.
    for (int y = 0; y < stripes.height; ++y) {
        for (int x = 0; x < stripes.width; x += 2) stripes.set(x, y, {1, 1, 1, 1});
    }
    const Bytes file = stripes.encode_png();
    Image read;
    ASSERT_EQ(Image::decode_smaller(file, 2, true, read), Error::ok);
    EXPECT_EQ(IVec2(read.width, read.height), IVec2(16, 8));
    EXPECT_NEAR(read.at(5, 5).r, to_display(0.5f), 0.005f);
    ASSERT_EQ(Image::decode_smaller(file, 2, false, read), Error::ok);
    // With false the stored numbers themselves are averaged, so the grey stays at 0.5. The margin
    // of 0.005 leaves room for rounding to one of 256 steps.
    EXPECT_NEAR(read.at(5, 5).r, 0.5f, 0.005f);
    ASSERT_EQ(Image::decode_smaller(file, 6, true, read), Error::ok);  // one side has come to one pixel before
    EXPECT_EQ(IVec2(read.width, read.height), IVec2(1, 1));

    files::set_resource_root(checkout::folder());
    const Bytes photo = files::read_resource("assets/menu/parks/dome.jpg").value();
    // Averages the second of the four channels: it starts at index 1, takes every fourth value,
    // and a quarter of the size is the number of pixels.
    const auto mean = [](const Image& image) {
        double sum = 0;
        for (size_t i = 1; i < image.pixels.size(); i += 4) sum += image.pixels[i];
        return sum * 4 / double(image.pixels.size());
    };
    Image whole;
    ASSERT_EQ(Image::decode(photo, whole), Error::ok);
    for (const int halvings : {1, 3, 5}) {
        ASSERT_EQ(Image::decode_smaller(photo, halvings, true, read), Error::ok);
        // Shifting rounds down, so an odd side loses its last pixel: 75 >> 1 is 37.
        EXPECT_EQ(IVec2(read.width, read.height), IVec2(whole.width >> halvings, whole.height >> halvings));
        EXPECT_NEAR(mean(read), mean(whole), 3) << halvings;
    }
}

TEST(Picture, DamagedFilesAreErrors) {
    const Bytes whole = Image(8, 8, {1, 0, 0}).encode_png();
    Image image;
    EXPECT_EQ(Image::decode({}, image), Error::corrupt);
    EXPECT_EQ(Image::decode(bytes("no picture"), image), Error::corrupt);
    // A PNG has 8 bytes of signature and 25 of header chunk, so 30 bytes end inside the header's
    // checksum.
    EXPECT_EQ(Image::decode(Bytes(whole.begin(), whole.begin() + 30), image), Error::corrupt);
    Bytes huge = whole;
    // The width takes bytes 16 to 19, highest first, so 8 becomes 0x00ff0008. The header's
    // checksum no longer fits either, which is why any error will do.
    huge[17] = 0xff;  // 16 million pixels wide
    EXPECT_NE(Image::decode(huge, image), Error::ok);
}

// In a browser a file is emptied once it was read.
TEST(Picture, IsReadOnceForColoursAndForPlainNumbers) {
    const TemporaryFolder folder;
    files::set_resource_root(folder.path);
    Image(8, 4, {1, 0, 0}).save_png(folder.path / "read_once.png");
    const auto colours = Texture::load("read_once.png");
    // The second load finds no file and can succeed only from what the first one kept, though it
    // must give a texture of its own.
    files::remove(folder.path / "read_once.png");
    const auto plain = Texture::load("read_once.png", false);
    // Set back before the ASSERT, which leaves the test when it fails; the root would otherwise
    // still point at the temporary folder in later tests.
    files::set_resource_root(checkout::folder());
    ASSERT_TRUE(colours && plain);
    EXPECT_TRUE(colours->display_colors);
    EXPECT_FALSE(plain->display_colors);
    EXPECT_NE(colours->id(), plain->id());
    EXPECT_EQ(plain->pixels().at(7, 3).r, 1);
}

TEST(Picture, WhatIsMissingIsToldOnce) {
    LogCapture log;
    EXPECT_EQ(Texture::load("assets/no_such_picture.png"), nullptr);
    EXPECT_EQ(Texture::load("assets/no_such_picture.png"), nullptr);
    EXPECT_EQ(log.lines.size(), 1u);
}

TEST(Picture, DrawsIcons) {
    Image image;
    // A ring with its middle cut out, a stroke, and a relative path with an arc.
    ASSERT_EQ(draw_svg(bytes(R"(<?xml version="1.0"?><!-- icon --><svg viewBox="0 0 40 20"><g fill="#ff0000">
        <path fill-rule="evenodd" d="M0,0H20V20H0ZM5 5h10v10h-10z"/></g>
        <line x1="22" y1="10" x2="28" y2="10" stroke="#0000ff" stroke-width="4"/>
        <path d="M30 10a5 5 0 1010 0z" fill="#00ff00"/></svg>)"),
                       40, image),
              Error::ok);
    // The view box is 40 by 20 and a height of 40 was asked for, so one unit is two pixels and the
    // width comes to 80.
    ASSERT_EQ(image.width, 80);
    const auto expect = [&](int x, int y, Color wanted) { EXPECT_EQ(image.at(x, y), wanted) << x << ", " << y; };
    expect(4, 4, {1, 0, 0});
    // This is (10, 10) in the view box, inside the inner square from 5 to 15 that the even-odd
    // rule leaves open.
    EXPECT_EQ(image.at(20, 20).a, 0);
    expect(50, 20, {0, 0, 1});
    // This is 13 in the view box; the stroke is 4 wide around 10 and ends at 12.
    EXPECT_EQ(image.at(50, 26).a, 0);
    expect(70, 24, {0, 1, 0});  // the arc runs below its ends
    EXPECT_EQ(image.at(70, 16).a, 0);
    EXPECT_EQ(draw_svg(bytes("<svg"), 40, image), Error::corrupt);
    // A view box without size gives no scale to draw by.
    EXPECT_EQ(draw_svg(bytes("<svg viewBox='0 0 0 0'><path d='M0 0'/></svg>"), 40, image), Error::corrupt);
}

}  // namespace
