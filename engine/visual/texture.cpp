#include "engine/visual/texture.h"

#include <map>
#include <mutex>

#include "engine/core/log.h"
#include "engine/visual/svg.h"

namespace engine {

std::shared_ptr<Texture> Texture::of(Image image) {
    auto texture = std::make_shared<Texture>();
    texture->image = std::move(image);
    return texture;
}

std::shared_ptr<Texture> Texture::load(const std::string& resource_name, bool display_colors, int svg_height) {
    // Also what could not be read is kept: it is told once.
    static std::map<std::string, std::shared_ptr<Texture>> cache;
    static std::mutex mutex;  // loading threads come here as well
    const bool drawing = resource_name.ends_with(".svg");
    const std::string key =
        resource_name + (display_colors ? "" : ":plain") + (drawing ? ":" + std::to_string(svg_height) : "");
    {
        const std::lock_guard lock(mutex);
        if (const auto known = cache.find(key); known != cache.end()) return known->second;
    }

    std::shared_ptr<Texture> texture;
    const auto file = files::read_resource(resource_name);
    Image image;
    if (!file) {
        log_warning("There is no picture " + resource_name);
    } else if (const Error error = drawing ? draw_svg(*file, svg_height, image) : Image::decode(*file, image);
               error != Error::ok) {
        log_warning("Cannot read the picture " + resource_name + ": " + error_name(error));
    } else {
        texture = of(std::move(image));
        texture->path = resource_name;
        texture->display_colors = display_colors;
    }
    const std::lock_guard lock(mutex);
    return cache.try_emplace(key, texture).first->second;  // who came first holds
}

}  // namespace engine
