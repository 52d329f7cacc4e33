// The common player's model as the lobby's studios show it. Kinds of body and what is worn come after it
// (character_shape).
#pragma once

#include <initializer_list>
#include <optional>

#include "engine/anim/animation_player.h"
#include "scripts/lobby/studio.h"
#include "scripts/players/player_bones.h"

struct Mannequin {
    engine::Node3D& model;
    engine::Skeleton& skeleton;
    engine::AnimationPlayer& clips;  // moved by the studio alone
    PlayerBones bones;

    static std::optional<Mannequin> on(Studio& studio);        // none without the model's file
    static std::optional<Mannequin> standing(Studio& studio);  // at ease
    void relax() const;                                        // once after each move of the clips
    void hide(std::initializer_list<const char*> meshes) const;
};
