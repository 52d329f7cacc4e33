/*
 * Reads a list of resource names and loads each by its prefix or ending; what fits no other case
 * is a texture.
 */
#include "engine/app/preload.h"

#include "engine/audio/sound.h"
#include "engine/core/text.h"
#include "engine/visual/model.h"

namespace engine {

std::vector<std::string> Preload::read_list(const std::string& resource_name) {
    std::vector<std::string> names;
    for (const std::string& line : split(files::read_resource_text(resource_name).value_or(""), "\n")) {
        if (const std::string name = trimmed(line); !name.empty() && name.front() != '#') names.push_back(name);
    }
    return names;
}

void Preload::read(const std::string& name) {
    // Tested before the endings: "needed:a.glb" is loaded as "a.glb", and only this form records a
    // failure.
    if (name.starts_with("needed:")) {
        if (!models::original(name.substr(7))) _lacks_needed = true;
    } else if (name.ends_with(".glb")) {
        models::original(name);
    } else if (name.ends_with(".wav") || name.ends_with(".ogg")) {
        Sound::load(name);
    } else if (name.starts_with("plain:")) {
        Texture::load(name.substr(6), false);
    } else {
        Texture::load(name);
    }
}

// An empty list counts as finished, which also avoids 0/0; 3 of 4 gives 0.75.
double Preload::fraction() const { return _names.empty() ? 1.0 : double(_done) / double(_names.size()); }

}  // namespace engine
