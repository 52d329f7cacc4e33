// Dresses a prepared model for a body kind: "normal", "thin", "stocky", one of the three athletes, any other character
// of the profile, one of custom_player_appearance; "custom:" before it for the user's own man, in his personal look. The
// arms before his own eyes follow his body.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "scripts/players/body_sculpt.h"

namespace character_shape {

// That kind as the user's own man: in what he has bought, whether or not he has a look of his own. For who plays him.
std::string own(std::string_view kind);

// A model, or the actor that holds it. An unknown kind gives the normal body.
void apply(engine::Node* model, std::string_view kind = "normal",
           const Appearance& look = character_appearance::active());
// What an apply of this kind would have to work out first: who must not wait has it built elsewhere and kept before.
std::vector<body_sculpt::Job> to_sculpt(engine::Node& model, std::string_view kind);
// Has the thin and the stocky body ready before they are asked for; the model looks as before.
void warmup(engine::Node* model);
// How much thicker than the common player's the legs of this body are, from the knee up.
double leg_girth(const engine::Node& model);
// Arms that cross it must be posed round it.
bool has_wide_trunk(const engine::Skeleton& body);
// A mesh for this instance in the build that its body has now.
std::shared_ptr<engine::Mesh> in_shape(const engine::MeshInstance& instance, std::shared_ptr<engine::Mesh> mesh);
// Gives a piece that is worn over a body's mesh the build of that.
void follow_build(engine::MeshInstance& piece, const engine::MeshInstance& worn_over);

}  // namespace character_shape
