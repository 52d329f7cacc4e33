/*
 * Hides the fielder's cap and glove and builds the catcher's gear on his skeleton. Each frame the
 * mask's clock moves on before its hand is laid over the body's pose, and the mitt closes by a
 * shape weight. Without a skeleton the rig and the mitt stay unset, which later calls check.
 */
#include "scripts/characters/field_catcher_equipment.h"

#include <algorithm>

#include "scripts/players/catcher_equipment.h"
#include "scripts/players/catcher_mitt.h"

using namespace engine;

void FieldCatcherEquipment::setup(Node3D& catcher, const HandFrames& frames) {
    auto* skeleton = catcher.find_first<Skeleton>();
    if (!skeleton) return;
    static constexpr std::string_view AWAY[] = {"Cap_Brim", "Head_Cap", "Head_CapButton", "Head_Visor"};
    for (MeshInstance* mesh : catcher.all<MeshInstance>()) {
        if (mesh->name.starts_with("Glove") || std::ranges::find(AWAY, mesh->name) != std::end(AWAY))
            mesh->visible = false;
    }
    mask.setup(catcher_equipment::build(*skeleton));
    _rig = std::make_unique<PitchPose>(*skeleton, frames);
    _mitt = catcher_mitt::build(*skeleton, frames.left);
}

void FieldCatcherEquipment::reset() {
    mask.reset();
    if (_mitt) _mitt->set_shape_weight(0, 0);
}

void FieldCatcherEquipment::start(bool batted) {
    // A mask still off from the last play is put on again before its removal can begin anew.
    reset();
    if (batted) mask.remove();
}

void FieldCatcherEquipment::advance(double dt, bool allow_hand, bool holding) {
    mask.advance(dt);
    if (_rig && _rig->skeleton) mask.apply_hand(*_rig, allow_hand);
    if (_mitt) _mitt->set_shape_weight(0, holding ? 1.0f : 0.0f);
}
