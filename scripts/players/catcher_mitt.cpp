/*
 * Hangs the mitt's mesh on the left hand bone, turned by palm and moved to the receiving pocket.
 */
#include "scripts/players/catcher_mitt.h"

#include "engine/os/arrival.h"
#include "scripts/players/catcher_equipment.h"

using namespace engine;

namespace catcher_mitt {

MeshInstance& build(Skeleton& skeleton, const Basis& palm) {
    auto& mitt = skeleton.make<BoneAttachment>("CatcherMitt_Attach", "Hand.L").make<MeshInstance>("CatcherMitt");
    arrival::then(mitt, [&mitt] { mitt.mesh = catcher_equipment::asset_mesh("catcher_mitt_modern"); });
    const int hand = skeleton.find_bone("Hand.L"), pocket = skeleton.find_bone("ReceivePocket");
    Vec3 place(0.0f);
    // The pocket's rest place is carried into the hand bone's frame; without either bone the mitt
    // stays at the hand's origin.
    if (hand >= 0 && pocket >= 0) place = skeleton.global_rest(hand).inverse() * skeleton.global_rest(pocket).origin;
    mitt.set_transform({palm, place});
    return mitt;
}

}  // namespace catcher_mitt
