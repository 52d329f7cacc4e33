#include <png.h>
#include <turbojpeg.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <memory>

#include "engine/visual/texture.h"

namespace engine {

namespace {

uint8_t to_byte(float value) { return uint8_t(std::lround(clamp(value, 0.0f, 1.0f) * 255.0f)); }

Color gradient_at(const std::vector<ColorStop>& stops, float at) {
    if (stops.empty()) return {0, 0, 0, 0};
    const auto next = std::find_if(stops.begin(), stops.end(), [at](const ColorStop& stop) { return stop.at >= at; });
    if (next == stops.begin()) return next->color;
    if (next == stops.end()) return stops.back().color;
    const ColorStop& before = *std::prev(next);
    return lerp(before.color, next->color, (at - before.at) / std::max(next->at - before.at, 1e-6f));
}

}  // namespace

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

bool fits(int64_t width, int64_t height) { return width > 0 && height > 0 && width <= LARGEST && height <= LARGEST; }

Error decode_png(const Bytes& file, Image& out, Image::Part part) {
    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_memory(&png, file.data(), file.size())) return Error::corrupt;
    if (!fits(png.width, png.height)) return png_image_free(&png), Error::too_large;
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

Error decode_jpeg(const Bytes& file, Image& out, Image::Part part) {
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
    Image read(width, height);
    if (tjDecompress2(reader.get(), file.data(), file.size(), read.pixels.data(), width, 0, height, TJPF_RGBA, 0) != 0)
        return Error::corrupt;
    out = std::move(read);
    return Error::ok;
}

}  // namespace

Error Image::decode(const Bytes& file, Image& out, Part part) {
    if (file.size() < 8) return Error::corrupt;
    return file[0] == 0xff && file[1] == 0xd8 ? decode_jpeg(file, out, part) : decode_png(file, out, part);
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
            image.set(x, y,
                      gradient_at(stops, std::hypot(float(x) + 0.5f - middle, float(y) + 0.5f - middle) / middle));
        }
    }
    return image;
}

}  // namespace engine
