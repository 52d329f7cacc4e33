#include <stb/stb_image.h>
#include <stb/stb_image_write.h>

#include <algorithm>
#include <cmath>
#include <cstring>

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

Error Image::decode(const Bytes& file, Image& out) {
    if (file.size() > size_t(1) << 30) return Error::too_large;
    int width = 0, height = 0, channels = 0;
    stbi_uc* read = stbi_load_from_memory(file.data(), int(file.size()), &width, &height, &channels, 4);
    if (!read) return Error::corrupt;
    out.width = width, out.height = height;
    out.pixels.assign(read, read + size_t(width) * size_t(height) * 4);
    stbi_image_free(read);
    return Error::ok;
}

Bytes Image::encode_png() const {
    Bytes file;
    if (empty()) return file;
    const auto add = [](void* to, void* data, int size) {
        const auto* bytes = static_cast<const uint8_t*>(data);
        static_cast<Bytes*>(to)->insert(static_cast<Bytes*>(to)->end(), bytes, bytes + size);
    };
    stbi_write_png_to_func(add, &file, width, height, 4, pixels.data(), width * 4);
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
            image.set(x, y, gradient_at(stops, std::hypot(float(x) + 0.5f - middle, float(y) + 0.5f - middle) / middle));
        }
    }
    return image;
}

}  // namespace engine
