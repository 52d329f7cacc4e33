/*
 * Turns PNG and JPEG files into RGBA images of four bytes a pixel, shrinks them, writes PNG, and
 * paints gradients. Decoding checks the size a header claims before any pixels are allocated, and
 * replaces the caller's image only on success. Shrinking leaves as many halvings as it can to the
 * JPEG decoder and does the rest by averaging blocks of pixels.
 */
#include <png.h>
#include <turbojpeg.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <memory>

#include "engine/visual/texture.h"

namespace engine {

namespace {

// Clamping comes first, or 1.2 would become 306 and wrap to 50 in a byte.
uint8_t to_byte(float value) { return uint8_t(std::lround(clamp(value, 0.0f, 1.0f) * 255.0f)); }

// Stops must be sorted by place. The first stop at or past the point and the one before it are
// blended: between stops at 0.2 and 0.6, a point at 0.3 is a quarter of the way. Points outside
// the stops take the nearest end's color, and two stops at one place make a hard edge.
Color gradient_at(const std::vector<ColorStop>& stops, float at) {
    if (stops.empty()) return {0, 0, 0, 0};
    const auto next = std::find_if(stops.begin(), stops.end(), [at](const ColorStop& stop) { return stop.at >= at; });
    if (next == stops.begin()) return next->color;
    if (next == stops.end()) return stops.back().color;
    const ColorStop& before = *std::prev(next);
    return lerp(before.color, next->color, (at - before.at) / std::max(next->at - before.at, 1e-6f));
}

}  // namespace

// The sides are widened before multiplying, so the byte count isn't worked out in int.
Image::Image(int w, int h, const Color& fill) : width(w), height(h), pixels(size_t(w) * size_t(h) * 4) {
    const uint8_t value[4] = {to_byte(fill.r), to_byte(fill.g), to_byte(fill.b), to_byte(fill.a)};
    for (size_t i = 0; i < pixels.size(); i += 4) std::memcpy(&pixels[i], value, 4);
}

Color Image::at(int x, int y) const {
    if (x < 0 || y < 0 || x >= width || y >= height) return {0, 0, 0, 0};
    const uint8_t* p = &pixels[(size_t(y) * size_t(width) + size_t(x)) * 4];
    return {float(p[0]) / 255, float(p[1]) / 255, float(p[2]) / 255, float(p[3]) / 255};
}

void Image::set(int x, int y, const Color& color) {
    if (x < 0 || y < 0 || x >= width || y >= height) return;
    uint8_t* p = &pixels[(size_t(y) * size_t(width) + size_t(x)) * 4];
    p[0] = to_byte(color.r), p[1] = to_byte(color.g), p[2] = to_byte(color.b), p[3] = to_byte(color.a);
}

namespace {

constexpr int LARGEST = 8192;  // pixels a side: what a small file may claim

// Takes 64 bits so that PNG's unsigned sides can't turn negative on the way in. The largest image
// allowed needs 8192 * 8192 * 4 bytes, 256 MiB.
bool fits(int64_t width, int64_t height) { return width > 0 && height > 0 && width <= LARGEST && height <= LARGEST; }

Error decode_png(const Bytes& file, Image& out, Image::Part part) {
    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_memory(&png, file.data(), file.size())) return Error::corrupt;
    // Leaving before png_image_finish_read means freeing what the header read allocated; the
    // finishing call frees it itself, even when it fails.
    if (!fits(png.width, png.height)) return png_image_free(&png), Error::too_large;
    // Only the sides are filled in and pixels stays empty, so such an image isn't for at or set,
    // which check against the sides alone.
    if (part == Image::Part::size) {
        out = Image();
        out.width = int(png.width), out.height = int(png.height);
        return png_image_free(&png), Error::ok;
    }
    png.format = PNG_FORMAT_RGBA;
    png.flags |= PNG_IMAGE_FLAG_16BIT_sRGB;
    Image read(int(png.width), int(png.height));
    if (!png_image_finish_read(&png, nullptr, read.pixels.data(), 0, nullptr)) return Error::corrupt;
    out = std::move(read);
    return Error::ok;
}

// shrunk: sides halved so often while reading, up to 3.
Error decode_jpeg(const Bytes& file, Image& out, Image::Part part, int shrunk = 0) {
    const std::unique_ptr<void, int (*)(tjhandle)> reader(tjInitDecompress(), tjDestroy);
    int width = 0, height = 0, sampling = 0, colors = 0;
    if (tjDecompressHeader3(reader.get(), file.data(), file.size(), &width, &height, &sampling, &colors) != 0)
        return Error::corrupt;
    if (!fits(width, height)) return Error::too_large;
    if (part == Image::Part::size) {
        out = Image();
        out.width = width, out.height = height;
        return Error::ok;
    }
    // The decoder offers 1/1, 1/2, 1/4 and 1/8 among its factors, which is why shrunk ends at 3.
    // TJSCALED rounds up: 1001 at an eighth gives 126. The buffer must be sized by this same
    // formula, as the decoder fills that many pixels.
    const tjscalingfactor scale{1, 1 << shrunk};
    width = TJSCALED(width, scale), height = TJSCALED(height, scale);
    Image read(width, height);
    if (tjDecompress2(reader.get(), file.data(), file.size(), read.pixels.data(), width, 0, height, TJPF_RGBA, 0) != 0)
        return Error::corrupt;
    out = std::move(read);
    return Error::ok;
}

bool is_jpeg(const Bytes& file) { return file.size() > 1 && file[0] == 0xff && file[1] == 0xd8; }

// Display values as light, and back by a table fine enough for the darkest of them.
struct LightTables {
    static constexpr int STEPS = 8192;
    std::array<float, 256> light;
    // Indexed by light in steps of 1/8192, with one extra entry for full light. Each entry is the
    // display value whose light is nearest; value only ever moves up, since light rises with it,
    // so one pass fills the table.
    std::array<uint8_t, STEPS + 1> display;
    LightTables() {
        for (size_t i = 0; i < light.size(); ++i) light[i] = to_linear(float(i) / 255);
        size_t value = 0;
        for (size_t i = 0; i < display.size(); ++i) {
            const float wanted = float(i) / STEPS;
            while (value < 255 && wanted > (light[value] + light[value + 1]) / 2) ++value;
            display[i] = uint8_t(value);
        }
    }
};

}  // namespace

Error Image::decode(const Bytes& file, Image& out, Part part) {
    if (file.size() < 8) return Error::corrupt;
    return is_jpeg(file) ? decode_jpeg(file, out, part) : decode_png(file, out, part);
}

// Five halvings of a JPEG become three in the decoder and two in halved; a PNG gets all five from
// halved. display_colors affects only the latter.
Error Image::decode_smaller(const Bytes& file, int halvings, bool display_colors, Image& out) {
    const int at_once = is_jpeg(file) ? std::min(halvings, 3) : 0;
    const Error error = at_once ? decode_jpeg(file, out, Part::all, at_once) : decode(file, out);
    for (int i = at_once; i < halvings && error == Error::ok; ++i) out = out.halved(display_colors);
    return error;
}

// Averages blocks of two by two, so an odd last row or column is dropped: 5 wide becomes 2.
Image Image::halved(bool display_colors) const {
    static const LightTables tables;
    Image out;
    out.width = std::max(width / 2, 1), out.height = std::max(height / 2, 1);
    out.pixels.resize(size_t(out.width) * size_t(out.height) * 4);
    // A side of one pixel stays: it is read twice.
    const size_t right = width > 1 ? 4 : 0, below = height > 1 ? size_t(width) * 4 : 0;
    uint8_t* to = out.pixels.data();
    for (int y = 0; y < out.height; ++y) {
        const uint8_t* from = &pixels[size_t(height > 1 ? y * 2 : 0) * size_t(width) * 4];
        for (int x = 0; x < out.width; ++x, from += 2 * right, to += 4) {
            for (size_t k = 0; k < 4; ++k) {
                const uint8_t four[] = {from[k], from[k + right], from[k + below], from[k + below + right]};
                if (display_colors && k < 3) {
                    float light = 0;
                    for (const uint8_t one : four) light += tables.light[one];
                    // Two black and two white pixels average to light 0.5, entry 4096. The plain
                    // average of bytes below gives (510 + 2) / 4 = 128 instead. Alpha takes that
                    // path always, being no light.
                    to[k] = tables.display[size_t(light / 4 * LightTables::STEPS + 0.5f)];
                } else {
                    to[k] = uint8_t((four[0] + four[1] + four[2] + four[3] + 2) / 4);
                }
            }
        }
    }
    return out;
}

Bytes Image::encode_png() const {
    if (empty()) return {};
    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    png.width = png_uint_32(width), png.height = png_uint_32(height);
    png.format = PNG_FORMAT_RGBA;
    png.flags |= PNG_IMAGE_FLAG_FAST;  // packing tighter costs more than drawing what is packed
    png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(png);
    Bytes file(size);
    // size goes in as the room available and comes back as the bytes written, hence the resize
    // after.
    if (!png_image_write_to_memory(&png, file.data(), &size, 0, pixels.data(), 0, nullptr)) return {};
    file.resize(size);
    return file;
}

Error Image::save_png(const std::filesystem::path& path) const {
    const Bytes file = encode_png();
    return file.empty() ? Error::invalid_parameter : files::write_whole(path, file, {.flush_to_disk = false});
}

Image linear_gradient(int width, int height, const std::vector<ColorStop>& stops, bool vertical) {
    Image image(width, height);
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            // Dividing by one less than the length puts the first pixel at 0 and the last at 1:
            // five pixels fall at 0, 0.25, 0.5, 0.75 and 1. A single pixel gets 0.
            const int place = vertical ? y : x, last = (vertical ? height : width) - 1;
            image.set(x, y, gradient_at(stops, float(place) / float(std::max(last, 1))));
        }
    }
    return image;
}

Image radial_gradient(int size, const std::vector<ColorStop>& stops) {
    Image image(size, size);
    const float middle = float(size) * 0.5f;
    for (int y = 0; y < size; ++y) {
        for (int x = 0; x < size; ++x) {
            // Measured from pixel centers, with 1 at the middle of each side. At size 4 a corner
            // pixel lies at about 1.06, beyond a last stop at 1, and takes its color.
            image.set(x, y,
                      gradient_at(stops, std::hypot(float(x) + 0.5f - middle, float(y) + 0.5f - middle) / middle));
        }
    }
    return image;
}

}  // namespace engine
