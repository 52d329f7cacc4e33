#include "engine/app/preload.h"

#include <algorithm>
#ifdef __GLIBC__
#include <malloc.h>
#endif

#include "engine/audio/sound.h"
#include "engine/core/text.h"
#include "engine/visual/model.h"

namespace engine {

Preload::Preload(std::vector<std::string> resource_names) : _names(std::move(resource_names)) {
    const unsigned threads = std::clamp(std::thread::hardware_concurrency(), 1u, 6u);
    for (unsigned i = 0; i < threads; ++i) _threads.emplace_back([this] { work(); });
}

Preload::~Preload() {
    _next = _names.size();
    for (std::thread& thread : _threads) thread.join();
}

std::vector<std::string> Preload::read_list(const std::string& resource_name) {
    std::vector<std::string> names;
    for (const std::string& line : split(files::read_resource_text(resource_name).value_or(""), "\n")) {
        if (const std::string name = trimmed(line); !name.empty() && name.front() != '#') names.push_back(name);
    }
    return names;
}

void Preload::work() {
    for (size_t i; (i = _next++) < _names.size(); ++_done) {
        const std::string& name = _names[i];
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
}

void Preload::give_back_memory() {
#ifdef __GLIBC__
    malloc_trim(0);
#endif
}

double Preload::fraction() const { return _names.empty() ? 1.0 : double(_done) / double(_names.size()); }

}  // namespace engine
