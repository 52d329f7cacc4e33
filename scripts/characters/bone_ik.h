// Puts hands and feet where they belong, over whatever pose a body has. Points, directions and turns are in skeleton
// space (m, y up). Stateless; allocates nothing.
#pragma once

#include "scripts/players/player_bones.h"

namespace bone_ik {

// Places one bone; what hangs on it moves along. The local scale stays.
void set_pose(engine::Skeleton& skeleton, int bone, const engine::Transform& pose);
// The same for the orientation alone.
void set_rotation(engine::Skeleton& skeleton, int bone, const engine::Basis& rotation);
// Turns a bone about its own origin.
void turn(engine::Skeleton& skeleton, int bone, const engine::Quat& by);

// Bends the limb so that its end comes to the target, the middle joint towards the pole. Segments keep their posed
// lengths; a target out of reach is approached to 8 mm short of the stretched limb. The end bone turns with the limb:
// the answer is by how much.
engine::Quat solve(engine::Skeleton& skeleton, const Limb& limb, const engine::Vec3& target, const engine::Vec3& pole);
// As solve, but the end bone keeps the orientation it had.
void reach(engine::Skeleton& skeleton, const Limb& limb, const engine::Vec3& target, const engine::Vec3& pole);

// Turns the elbow of an arm that leans on the ground up out of it. `up`: a unit vector; `floor`: how far along it.
void lift_elbow(engine::Skeleton& skeleton, const Limb& arm, float floor, const engine::Vec3& up = {0, 1, 0});

// Puts a foot there in its shoe, or on the level floor where the shoe would be in it. The knee stays on its side of the
// leg, also of one that is drawn up behind; a straight leg bends ahead.
void step(engine::Skeleton& skeleton, const Limb& leg, const engine::Transform& foot, float floor = 0);
float sole_height(const engine::Transform& foot);  // m, of the lowest edge of its shoe

// A forearm turns with its hand: takes so much (0..1) of what the hand is twisted against it.
void share_twist(engine::Skeleton& skeleton, const Limb& arm, double share);

}  // namespace bone_ik
