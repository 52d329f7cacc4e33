// Two players whom nobody can choose yet: "female", and "photo_174_90", a sturdy man of 1.74 m. Their files hold the
// common player in other measures, and pictures only of their skin; each body shows them over its own meshes. What is
// read is kept for the run.
#pragma once

#include <memory>
#include <string_view>

#include "engine/visual/visual_nodes.h"

namespace custom_player_appearance {

// A whole body, or the actor that holds it. Any other character is the common player again. False: there is no such
// file, and nothing has changed.
bool apply(engine::Node& body, std::string_view character);
bool apply_first_person(engine::Node& arms, std::string_view character);  // those before a player's own eyes

// What was made to be worn over the common player's skin and clothes, laid over theirs; for anybody else as it is.
std::shared_ptr<engine::Mesh> laid_over(const std::shared_ptr<engine::Mesh>& worn, std::string_view character);
double leg_girth(std::string_view character);  // how much thicker than the common player's; 0 for anybody else

}  // namespace custom_player_appearance
