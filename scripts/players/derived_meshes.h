// Meshes that were worked out of others, by whatever tells them apart. Each is kept as long as those others live: a
// body that is made anew brings meshes of its own.
#pragma once

#include <algorithm>
#include <map>
#include <memory>
#include <vector>

#include "engine/visual/mesh.h"

template <class Key> class DerivedMeshes {
public:
    using Sources = std::vector<std::shared_ptr<const engine::Mesh>>;

    // make: only where there is none yet.
    template <class Make> std::shared_ptr<engine::Mesh> get(const Key& key, const Sources& sources, const Make& make) {
        if (const auto known = _known.find(key); known != _known.end()) return known->second.mesh;
        std::erase_if(_known, [](const auto& entry) {
            return std::ranges::any_of(entry.second.sources, [](const auto& source) { return source.expired(); });
        });
        const std::shared_ptr<engine::Mesh> mesh = make();
        _known[key] = {{sources.begin(), sources.end()}, mesh};
        return mesh;
    }

private:
    struct Known {
        std::vector<std::weak_ptr<const engine::Mesh>> sources;
        std::shared_ptr<engine::Mesh> mesh;
    };
    std::map<Key, Known> _known;
};
