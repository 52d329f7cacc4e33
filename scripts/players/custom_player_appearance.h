// Two players whom nobody can choose yet: "female", and "photo_174_90", a sturdy man of 1.74 m. Their files hold the
// common player in other measures, and pictures only of their skin; each body shows them over its own meshes. What is
// read is kept for the run.
#pragma once

#include "engine/scene/node.h"
#include "scripts/profile/character_appearance.h"

namespace custom_player_appearance {

// A whole body, or the actor that holds it. Any other character is the common player again. False: there is no such
// file, and nothing has changed.
bool apply(engine::Node& body, std::string_view character);
bool apply_first_person(engine::Node& arms, std::string_view character);  // those before a player's own eyes

// What is worn over these bodies is made for the common player's: the measures in which it goes round them.
const character_appearance::Measures* room_for(std::string_view character);  // none: somebody else

}  // namespace custom_player_appearance
