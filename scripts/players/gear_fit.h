// Lays what goes round a limb (a wristband, a glove's cuff, a necklace) close on the skin below it, whatever build the
// man has, and lets it bend with that skin: it neither floats nor cuts in. Meshes are shared and kept for the run.
#pragma once

#include <array>
#include <memory>
#include <span>
#include <string>

#include "engine/visual/visual_nodes.h"

namespace gear_fit {

struct Ring {
    std::shared_ptr<engine::Mesh> mesh;        // a ring about its own y
    engine::Vec2 made_for{0.0f};               // m: half axes of the limb, x and z, that its inside was made for
    engine::Vec2 middle{0.0f};                 // m: of that limb
    float over = 0;                            // m: what lies between it and the skin; below 0: it is worn under that
    float widest = 2;                          // most it is widened
};

struct Fitted {
    std::shared_ptr<engine::Mesh> mesh;        // skeleton space, the body at rest
    std::shared_ptr<engine::Skin> skin;
};
// place: of the ring, skeleton space. Hangs on these bones, parents first, as much as the skin there does.
using Bones = std::array<std::string, 3>;      // "": fewer
Fitted round_limb(const engine::Skeleton& skeleton, std::span<const engine::MeshInstance* const> skins,
                  const Ring& ring, const engine::Transform& place, const Bones& bones);

// Stiff, on one bone, but with the skin of a body that may be reshaped.
Fitted on_bone(const engine::Skeleton& skeleton, const std::shared_ptr<engine::Mesh>& prop,
               const engine::Transform& place, const std::string& bone);

// Hangs a mesh that lies in that place of the body at rest on these bones. All bodies alike share it.
std::shared_ptr<engine::Skin> skin_on(const engine::Skeleton& skeleton, std::span<const std::string> bones,
                                      const engine::Transform& place = {});

}  // namespace gear_fit
