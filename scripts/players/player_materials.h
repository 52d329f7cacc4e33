// Gives a loaded player model the game's own leather, skin, cloth and hair in place of the file's plain materials.
// Every model passes here once, before it is posed, dressed or coloured. Models of one file share what is made; meshes
// are left as they are.
#pragma once

#include "engine/visual/visual_nodes.h"

namespace player_materials {

// First person: for arms before their owner's own eye.
void apply(engine::Node& root, bool first_person = false);

// The game's own skin, cloth with folds, letters on it, and hair, from a file's plain ones.
std::shared_ptr<engine::Material> skin(const engine::StandardMaterial& own, bool first_person);
std::shared_ptr<engine::Material> garment(const engine::StandardMaterial& own, const engine::ShaderValue& tint,
                                          bool first_person);
std::shared_ptr<engine::Material> letters(std::shared_ptr<engine::Texture> picture, const engine::Color& color);
std::shared_ptr<engine::Material> hair();

}  // namespace player_materials
