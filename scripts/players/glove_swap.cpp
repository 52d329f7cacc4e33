/*
 * Lays the glove chosen in active_glove over each skinned left-hand glove of a model. What an
 * earlier call laid on comes off first; then the collection, the branded glove or the plain role
 * glove takes its turn, in that order. The branded one is read once, together with its place
 * relative to the hand in its own file.
 */
#include "scripts/players/glove_swap.h"

#include "engine/visual/model.h"
#include "scripts/players/equipment_collection.h"
#include "scripts/players/gear_fit.h"
#include "scripts/players/glove_fit.h"
#include "scripts/players/look_layers.h"
#include "scripts/profile/shop_catalog.h"

using namespace engine;
using look_layers::Layer;

namespace shop_catalog {

namespace {

struct Branded {
    std::shared_ptr<Mesh> mesh;
    Transform in_hand;  // the rest frame of Hand.L
};

const Branded& branded() {
    static const Branded kept = [] {
        const auto model = models::instance("assets/player/branded_glove.glb");
        const auto* glove = model ? model->find_first<MeshInstance>("Equipment_Glove") : nullptr;
        const auto* skeleton = model ? model->find_first<Skeleton>() : nullptr;
        const int hand = skeleton ? skeleton->find_bone("Hand.L") : -1;
        // The empty result is kept as well: the file is not tried again in this run, and
        // put_on_branded then leaves the role glove showing.
        if (!glove || hand < 0) return Branded{};
        const Transform rest = transform_below(*skeleton, *model) * skeleton->global_rest(hand);
        return Branded{glove->mesh, rest.inverse() * transform_below(*glove, *model)};
    }();
    return kept;
}

void put_on_branded(MeshInstance& glove, const Skeleton& skeleton) {
    const int hand = skeleton.find_bone("Hand.L");
    if (!branded().mesh || hand < 0) return;
    const Transform &rest = skeleton.global_rest(hand), &place = glove.transform();
    const auto skin = gear_fit::skin_on(skeleton, std::array<std::string, 1>{"Hand.L"}, place);
    // From right to left: the sold mesh into its own hand's frame, the kesto correction, out
    // through this skeleton's resting hand, and into the frame of the glove instance.
    const Transform laid = place.inverse() * rest * glove_fit::correction("kesto") * branded().in_hand;
    const auto mesh = equipment_collection::hung_on_hand(branded().mesh, laid, false);
    look_layers::put_on(glove, Layer::shop_glove, {.mesh = mesh, .skin = skin, .another_model = true});
}

}  // namespace

std::shared_ptr<Mesh> glove_mesh() { return branded().mesh; }

void apply_glove(Node* model) {
    if (!model) return;
    for (MeshInstance* glove : model->all<MeshInstance>()) {
        const Skeleton* skeleton = glove->name.starts_with("Glove_Left") ? glove->skeleton() : nullptr;
        if (!skeleton) continue;
        // This must come before the choice: native fits whatever mesh the instance holds, and that
        // has to be the role glove again.
        look_layers::take_off(*glove, Layer::shop_glove);
        if (equipment_collection::has(active_glove))
            equipment_collection::apply_native(*glove, *skeleton, active_glove);
        else if (active_glove == "kesto") put_on_branded(*glove, *skeleton);
        else glove_fit::native(*glove, *skeleton);
    }
}

}  // namespace shop_catalog
