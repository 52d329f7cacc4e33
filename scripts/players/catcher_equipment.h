// What a catcher wears against the ball: helmet with its cage, chest protector and leg guards, fitted to the
// proportions of any player's skeleton and bending with it. Meshes are shared and kept for the run. Hides nothing:
// whoever dresses a catcher puts away his cap and his gloves.
#pragma once

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "engine/visual/visual_nodes.h"

namespace catcher_equipment {

// Hangs all four pieces on the body, the plain grey ones. The answer is the helmet, which comes off as a mask.
engine::MeshInstance& build(engine::Skeleton& skeleton);

// --- a piece by the name of its file, in a variant: "base" is plain grey, "normal" and "rare" are the shop's
// The piece as it was made; an empty mesh without its file.
std::shared_ptr<engine::Mesh> asset_mesh(const std::string& stem, const std::string& variant = "base");
// Chest protector or leg guard (side "L" or "R") as this body wears it, for the skin that build gave the piece.
std::shared_ptr<engine::Mesh> fitted_mesh(const engine::Skeleton& skeleton, const std::string& stem,
                                          const std::string& side, const std::string& variant = "base");

}  // namespace catcher_equipment
