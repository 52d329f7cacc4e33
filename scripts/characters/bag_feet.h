// How the feet of a runner meet a bag: steps that bring one down on it, shoes on its top instead of in it, the getting
// up from a slide over the foot that lies there. For every body that runs the bases, after its pose is written.
// Stateless.
#pragma once

#include <span>

#include "scripts/characters/base_contact.h"
#include "scripts/characters/locomotion.h"

namespace bag_feet {

// Steps grow a little longer or shorter before a bag: else some fly over it, and when he touches it is luck. Rate:
// strides a second.
void time_stride(Locomotion& gait, const engine::Vec3& at, const engine::Vec3& velocity, double stride_rate, double dt);

// Shoes stand on the ground and on the top of a bag. With both feet up there the whole body stands higher, else one
// knee bends. The model is a child of the node whose y is the ground; raised: m that it stands above.
void lift(engine::Node3D& model, engine::Skeleton& skeleton, const PlayerBones& bones,
          std::span<const base_contact::Marker> soles, double& raised, bool stands, double dt);

// The foot that is nearest goes to a point, so many m at most; weight: 0..1 of that.
void plant(engine::Skeleton& skeleton, const PlayerBones& bones, std::span<const base_contact::Marker> soles,
           const engine::Vec3& to, double farthest, double weight);

// Feet first on a bag, the heel lies on its edge: LYING m from the hips to its middle. Getting up by itself would take
// the foot back; so the foot stays, and the body comes forward over it. Answers by how many m it should have by now.
inline constexpr double LYING = 1.08;
double get_up(engine::Skeleton& skeleton, const PlayerBones& bones, double recovery);

}  // namespace bag_feet
