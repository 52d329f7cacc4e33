// What a batter needs beyond the common player model, cut from that model's own skin and cloth: a left hand with fingers to close
// round a bat, and arms alone before his own eye. Called once a body, when it is built and before it is shaped. The pieces are shared by
// all bodies of one model and kept for the run; meshes that others show are left as they are.
#pragma once

#include "engine/visual/visual_nodes.h"

namespace batter_meshes {

// Mirrors the right arm onto the left side, beside "Body" as "BatHand_Left", and takes the old left arm off "Body". The skeleton gains
// the 15 bones "Finger1_1.L" to "Finger5_3.L". Nothing happens to a body that has them, or that lacks the right ones.
void make_left_hand(engine::Node3D& model, engine::Skeleton& skeleton);
// "ArmSleeve_L" becomes the mirror image of "ArmSleeve_R". Nothing happens without both.
void mirror_left_sleeve(engine::Node3D& model, engine::Skeleton& skeleton);

// What the instance shows of the arms, as a copy beside it named "..._BatFP": for the first-person layer, posed by another skeleton with
// the same bones. None where it shows nothing of them.
engine::MeshInstance* add_arm_copy(engine::MeshInstance& source, engine::Skeleton& poses);

}  // namespace batter_meshes
