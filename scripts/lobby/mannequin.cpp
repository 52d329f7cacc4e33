/*
 * Puts the common player's model on a studio's table and poses it. on() loads it and takes its
 * clips out of automatic play; standing() then holds one moment of the idle clip and corrects the
 * posture. The corrections build on the pose the clip left, so the clip has to move first.
 */
#include "scripts/lobby/mannequin.h"

#include "engine/visual/model.h"
#include "scripts/characters/natural_posture.h"
#include "scripts/players/player_materials.h"

using namespace engine;

static constexpr double POSED_AT = 0.35;  // s into the idle clip
// rad, of neck and head each: the clip looks at his shoes. With more one sees his cap's peak edge-on.
static constexpr float CHIN_UP = 0.045f;

std::optional<Mannequin> Mannequin::on(Studio& studio) {
    auto model = models::instance("assets/player/fielder.glb");
    if (!model) return {};
    Node3D& body = studio.table->add(std::move(model));
    Skeleton& skeleton = *body.find_first<Skeleton>();
    const Mannequin made{body, skeleton, *body.find_first<AnimationPlayer>(), PlayerBones(skeleton)};
    player_materials::apply(body);
    made.clips.set_manual(true);
    return made;
}

std::optional<Mannequin> Mannequin::standing(Studio& studio) {
    std::optional<Mannequin> man = on(studio);
    if (!man) return {};
    if (man->clips.play("Idle")) man->clips.seek(POSED_AT);
    man->relax();
    return man;
}

void Mannequin::relax() const {
    natural_posture::relax_shoulders(skeleton, bones);
    for (const int bone : {bones.neck, bones.head}) {
        if (bone < 0) continue;
        // Turns the bone from its present pose, so a second call without a clip move between would
        // add up. Neck and head together give 0.09 rad, about 5 degrees.
        skeleton.set_pose_rotation(bone, skeleton.pose(bone).rotation * glm::angleAxis(-CHIN_UP, Vec3(1, 0, 0)));
    }
}

void Mannequin::hide(std::initializer_list<const char*> meshes) const {
    for (const char* name : meshes) {
        // A name the model lacks is passed over.
        if (auto* mesh = model.find_first<MeshInstance>(name)) mesh->visible = false;
    }
}
