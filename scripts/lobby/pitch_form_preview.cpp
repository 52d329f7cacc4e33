#include "scripts/lobby/pitch_form_preview.h"

#include <algorithm>
#include <cmath>

#include "engine/anim/animation_player.h"
#include "engine/visual/model.h"
#include "scripts/players/character_shape.h"
#include "scripts/players/player_materials.h"

using namespace engine;

static constexpr int UNDERHAND = 3;            // of PitchFormProfile::ARM_SLOTS

PitchFormPreview::PitchFormPreview(std::string_view body_kind) : Studio(StudioLook::DELIVERY) {
    turns = false;
    frame({0, 1, 0.45f}, {3.6f, 1.6f, 4.5f}, 2.65f);
    auto clay = std::make_shared<StandardMaterial>();
    clay->albedo = Color::hex("#b9774a");
    clay->roughness = 1;
    Surface ground = shapes::flat_quad(8, 8);
    ground.material = clay;
    make<MeshInstance>("Clay", Mesh::of(std::move(ground)));

    auto model = models::instance("assets/player/fielder.glb");
    if (!model) return;
    Node3D& body = table->add(std::move(model));
    player_materials::apply(body);
    character_shape::apply(&body, body_kind);
    for (const char* away : {"FungoBat", "Hand_Left"}) {
        if (auto* mesh = body.find_first<MeshInstance>(away)) mesh->visible = false;
    }
    for (AnimationPlayer* clips : body.all<AnimationPlayer>()) clips->set_manual(true);
    Skeleton& skeleton = *body.find_first<Skeleton>();
    _pose.emplace(skeleton, hand_frames(skeleton));
    moves = [this](double dt) { advance(dt); };
    advance(0);
}

void PitchFormPreview::advance(double dt) {
    if (!_pose) return;
    const double before = form.routine > 0 ? ROUTINE : 0;
    _clock = std::fmod(_clock + dt, LOOP + before);
    _pose->custom_form = form;
    _pose->delivery_style = form.arm_slot == UNDERHAND;
    _pose->delivery(clamp(_clock - before, 0.0, PitchPose::DURATION));
    if (_clock < before) _pose->routine(form.routine, _clock / before);
}
