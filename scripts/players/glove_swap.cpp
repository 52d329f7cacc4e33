#include "scripts/players/glove_swap.h"

#include "scripts/players/glove_fit.h"
#include "scripts/players/look_layers.h"
#include "scripts/profile/shop_catalog.h"

using namespace engine;
using look_layers::Layer;

namespace shop_catalog {

void apply_glove(Node* model) {
    if (!model || model->find_child("ModularEquipment")) return;  // a wardrobe dresses its own glove
    for (MeshInstance* glove : model->all<MeshInstance>()) {
        if (!glove->name.starts_with("Glove_Left")) continue;
        look_layers::take_off(*glove, Layer::shop_glove);
        if (const Skeleton* skeleton = glove->skeleton()) glove_fit::native(*glove, *skeleton);
    }
}

}  // namespace shop_catalog
