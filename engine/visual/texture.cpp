/*
 * Creates textures from finished pictures or from files, and shares those loaded by name. A PNG or
 * JPEG keeps its encoded file and is decoded when pixels() is asked, so let_pixels_go() can drop
 * the pixels again; an SVG is drawn at once and has no file to fall back on. Texture::load keeps
 * results, failures too, in a cache that lasts as long as the program.
 */
#include "engine/visual/texture.h"

#include <map>
#include <mutex>

#include "engine/core/log.h"
#include "engine/io/kept_resource.h"
#include "engine/visual/loaded_pictures.h"
#include "engine/visual/svg.h"

namespace engine {

std::shared_ptr<Texture> Texture::of(Image image) {
    auto texture = std::make_shared<Texture>();
    texture->image = std::move(image);
    return texture;
}

std::shared_ptr<Texture> Texture::of_file(Bytes file, Error& error) {
    auto texture = std::make_shared<Texture>();
    error = Image::decode(file, texture->image, Image::Part::size);
    if (error != Error::ok) return nullptr;
    // Set only after the head was read, and the bytes are moved, not copied. Having this file is
    // what lets the pixels be dropped and decoded again.
    texture->_file = std::make_shared<const Bytes>(std::move(file));
    return texture;
}

const Image& Texture::pixels() const {
    // A failed decode leaves a blank picture of pixels, so it is not tried again on the next call.
    if (image.pixels.empty() && _file && Image::decode(*_file, image) != Error::ok)
        image = Image(image.width, image.height);  // only its head was sound
    return image;
}

void Texture::let_pixels_go() const {
    // Swapping with an empty vector frees the memory, which clear() would not. Width and height
    // stay valid.
    if (_file) std::vector<uint8_t>().swap(image.pixels);
}

// svg_height 0: a picture. Nothing, and one warning, where there is none.
static std::shared_ptr<Texture> read_picture(const std::string& resource_name, int svg_height) {
    // A drawing may be asked for in several sizes.
    auto file = svg_height ? files::read_resource(resource_name) : files::read_to_keep(resource_name);
    if (!file) return log_warning("There is no picture " + resource_name), nullptr;
    Error error = Error::ok;
    std::shared_ptr<Texture> texture;
    if (svg_height) {
        Image image;
        error = draw_svg(*file, svg_height, image);
        if (error == Error::ok) texture = Texture::of(std::move(image));
    } else {
        texture = Texture::of_file(std::move(*file), error);
    }
    if (!texture) log_warning("Cannot read the picture " + resource_name + ": " + error_name(error));
    return texture;
}

std::shared_ptr<Texture> Texture::load(const std::string& resource_name, bool display_colors, int svg_height) {
    // Also what could not be read is kept: it is told once.
    static std::map<std::string, std::shared_ptr<Texture>> cache;
    static std::mutex mutex;  // loading threads come here as well
    // Height means nothing to other formats, so it must not split their cache entries.
    if (!resource_name.ends_with(".svg")) svg_height = 0;
    // "a.svg" at 128 has the key "a.svg:128", or "a.svg:plain:128" without display colours.
    const auto key_for = [&](bool colors) {
        return resource_name + (colors ? "" : ":plain") + (svg_height ? ":" + std::to_string(svg_height) : "");
    };
    const std::string key = key_for(display_colors);
    std::shared_ptr<Texture> texture;
    {
        const std::lock_guard lock(mutex);
        // May be a stored null from an earlier failure, which is returned without reading again.
        if (const auto known = cache.find(key); known != cache.end()) return known->second;
        const auto twin = cache.find(key_for(!display_colors));  // of the same file
        if (twin != cache.end() && twin->second) texture = std::make_shared<Texture>(*twin->second);
    }
    // Read without the lock, so that a slow file does not hold up other threads. Two threads may
    // then read the same picture, which try_emplace settles below.
    if (!texture) texture = read_picture(resource_name, svg_height);
    if (texture) {
        // A copied twin still carries the other colour setting, so this is set in both cases.
        texture->path = resource_name;
        texture->display_colors = display_colors;
    }
    const std::lock_guard lock(mutex);
    const auto [at, first] = cache.try_emplace(key, texture);  // who came first holds
    // Only the thread whose entry went in registers it; the others drop theirs and return the
    // stored one.
    if (first && texture) loaded_pictures::add(texture);
    return at->second;
}

}  // namespace engine
