// The game's own player model for tests, without a picture.
#pragma once

#include <gtest/gtest.h>

#include "engine/anim/animation_player.h"
#include "engine/io/files.h"
#include "engine/visual/model.h"
#include "scripts/players/player_bones.h"
#include "support/checkout.h"

// The model owns its nodes, so the skeleton and animation pointers hold only while this object
// lives.
struct PlayerBody {
    PlayerBody() {
        // The order counts: the root before the model is loaded, the model before its nodes are
        // found, and the skeleton before its bones are looked up.
        engine::files::set_resource_root(checkout::folder());
        model = engine::models::instance("assets/player/fielder.glb");
        skeleton = model->find_first<engine::Skeleton>();
        animation = model->find_first<engine::AnimationPlayer>();
        bones = PlayerBones(*skeleton);
    }
    engine::Vec3 origin(int bone) const { return skeleton->global_pose(bone).origin; }

    std::unique_ptr<engine::Node3D> model;
    engine::Skeleton* skeleton;
    engine::AnimationPlayer* animation;
    PlayerBones bones;
};
