/*
 * Loads the common model once, turns it by yaw and finds its skeleton, animation player and bones,
 * so that a derived body can play and bend it.
 */
#include "scripts/characters/computer_body.h"

#include "engine/visual/model.h"
#include "scripts/players/bare_left_hand.h"
#include "scripts/players/player_materials.h"

using namespace engine;

bool ComputerBody::_take_model(double yaw, LeftHand left) {
    if (model) return false;
    auto body = models::instance("assets/player/fielder.glb");
    if (!body) return false;
    model = &add(std::move(body));
    model->set_rotation({0, float(yaw), 0});
    skeleton = model->find_first<Skeleton>();
    animation = model->find_first<AnimationPlayer>();
    // The model is already a child here, so it stays even when this fails.
    if (!skeleton || !animation) return false;
    if (left == LeftHand::bare) bare_left_hand::add(*model);
    bones = PlayerBones(*skeleton);
    join_group("players");
    player_materials::apply(*model);
    return true;
}
