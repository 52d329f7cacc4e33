// The models of assets/zentrofal/, made on the common player skeleton, as the game uses them: props in one piece, role
// gloves on any body, bats between two points. What it hands out is shared and kept for the run, unless said.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/visual/visual_nodes.h"

namespace zentrofal_equipment {

std::unique_ptr<engine::Node3D> instance_asset(const std::string& name);  // the caller's own; none without its file

// --- props
std::shared_ptr<engine::Mesh> in_one_piece(const engine::Node3D& model);  // all its meshes, in the model's own space
std::shared_ptr<engine::Mesh> prop_mesh(
    const std::string& name);  // of all the model's pieces; an empty one without its file
// Hangs a prop on a bone. The placement is in the skeleton's space, the body at rest.
engine::MeshInstance& attach_prop(engine::Skeleton& skeleton, const std::string& bone, const std::string& asset,
                                  const engine::Transform& placement, const std::string& name,
                                  uint32_t layers = engine::layers::world);

// --- models with a look of their own: umpires
bool is_new_model(const engine::Node& root);
// In place of the players' materials. A body that is no umpire's gets its necklace.
void prepare_materials(engine::Node& root, bool first_person);

// --- role gloves
struct GloveRow {
    std::shared_ptr<engine::Mesh> mesh;
    std::shared_ptr<engine::Skin> skin;
    std::vector<std::string> bones;  // of the glove's own skeleton, in its order
};
const GloveRow& glove_row(const std::string& variant);  // "Pitcher_Glove", "FirstBase_Mitt", "Fielder_Glove"
// The glove's skin for another body. A bone that it lacks gives way to its pelvis. Bodies with the same bones share
// one.
std::shared_ptr<engine::Skin> fitted_skin(const GloveRow& row, const engine::Skeleton& skeleton,
                                          const std::string& key);
// The glove that goes with the position: "P", "1B", any other the fielder's. Nothing happens where it is already on.
void set_glove(engine::Node* root, std::string_view role);
// While the game starts, those of pitcher and first baseman may wait: nobody in the lobby wears them. With false, all
// who were to have one put it on.
void let_gloves_wait(bool wait);

// --- bats, from knob to tip; thickness does not stretch
// Colour: "Natural", "Brown", "Orange", or a bat of the shop's collection; any other is natural.
std::shared_ptr<engine::Mesh> bat_mesh(const engine::Vec3& knob, const engine::Vec3& tip,
                                       const std::string& colour = "Natural");
// Hangs on the right hand by the given skin; the caller's own.
std::shared_ptr<engine::Mesh> skinned_bat(const engine::Vec3& knob, const engine::Vec3& tip, const std::string& colour,
                                          const engine::Skin& skin);

}  // namespace zentrofal_equipment
