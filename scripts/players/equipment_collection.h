// The ten bats and gloves that the shop sells by rarity: their meshes, and how a glove of theirs sits on a player's
// left hand. What it hands out is shared and kept for the run, but for the skins.
#pragma once

#include <memory>
#include <string_view>

#include "engine/visual/visual_nodes.h"
#include "scripts/profile/shop_catalog.h"

namespace equipment_collection {

bool has(std::string_view id);
std::shared_ptr<engine::Mesh> mesh(std::string_view id);  // none for any other id

// --- the glove's own frame: x towards the thumb, y to the fingertips, z out of the back of the hand; m
engine::Vec3 pocket_center(std::string_view id);
engine::Transform hand_transform(const engine::Skeleton& skeleton);  // on the hand, the body at rest; skeleton space
// Moved so that the glove's pocket lies where the game catches.
engine::Transform native_transform(const engine::Skeleton& skeleton, std::string_view id);

// A glove without bones, laid there and hung on the hand; articulated, its fingers and thumb on binds 1 and 2.
std::shared_ptr<engine::Mesh> hung_on_hand(const std::shared_ptr<engine::Mesh>& glove, const engine::Transform& place,
                                           bool articulated);
// Puts the glove over the one of the player's position.
void apply_native(engine::MeshInstance& glove, const engine::Skeleton& skeleton, std::string_view id);

// --- the shop's grade
std::string_view rarity_name(const ShopItem& item);
engine::Color rarity_color(const ShopItem& item);

}  // namespace equipment_collection
