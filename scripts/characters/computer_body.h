// A player whom the computer moves: the common model, dressed, with its bones found. Base of the bodies that know how
// to play.
#pragma once

#include "engine/anim/animation_player.h"
#include "engine/visual/visual_nodes.h"
#include "scripts/players/player_bones.h"

class ComputerBody : public engine::Node3D {
public:
    using engine::Node3D::Node3D;
    engine::Node3D* model = nullptr;
    engine::Skeleton* skeleton = nullptr;
    engine::AnimationPlayer* animation = nullptr;
    PlayerBones bones;

protected:
    enum class LeftHand : uint8_t { gloved, bare };
    // yaw: of the model against the node. False when it has one already, or where the model is missing or not whole.
    bool _take_model(double yaw, LeftHand left = LeftHand::gloved);
};
