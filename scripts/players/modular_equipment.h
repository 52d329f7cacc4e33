// Makes a player's body one of the three athletes that the shop sells: his build, his face, his hair, and clothes that
// can be dyed and taken off one by one. It is the common model in other measures, so all that moves or holds him holds
// for the athletes, too. What is made is shared and kept for the run.
#pragma once

#include "engine/scene/node.h"
#include "scripts/profile/character_appearance.h"

namespace modular_equipment {

const character_appearance::Measures& build(std::string_view kind);  // neutral of everybody else

// After his body has its build. Whole bodies and the arms before a player's own eyes alike.
void dress(engine::Node& model, std::string_view kind, const WardrobeOptions& options);
void undress(engine::Node& model);

}  // namespace modular_equipment
