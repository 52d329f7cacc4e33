/*
 * Plays routine and delivery in a loop on one clock, which restart() sets back to zero. Each step
 * reads the form afresh, so an edit shows at the next one. Without a mannequin there is no pose,
 * and only the clay is seen.
 */
#include "scripts/lobby/pitch_form_preview.h"

#include <algorithm>
#include <cmath>

#include "scripts/lobby/mannequin.h"
#include "scripts/players/character_shape.h"

using namespace engine;

static constexpr Vec3 AT{0, 1, 0.45f}, EYE{3.6f, 1.6f, 4.5f};  // m, of its camera
static constexpr int UNDERHAND = 3;            // of PitchFormProfile::ARM_SLOTS

PitchFormPreview::PitchFormPreview(std::string_view body_kind) : Studio(StudioLook::DELIVERY) {
    turns = false;
    frame(AT, EYE, 2.65f);
    auto clay = std::make_shared<StandardMaterial>();
    clay->albedo = Color::hex("#b9774a");
    clay->roughness = 1;
    Surface ground = shapes::flat_quad(8, 8);
    ground.material = clay;
    const float to_eye = std::atan2(EYE.x - AT.x, EYE.z - AT.z);
    make<MeshInstance>("Clay", Mesh::of(std::move(ground))).set_rotation({0, to_eye, 0});

    const std::optional<Mannequin> pitcher = Mannequin::on(*this);
    if (!pitcher) return;
    character_shape::apply(&pitcher->model, body_kind);
    _pose.emplace(pitcher->skeleton, hand_frames(pitcher->skeleton));
    moves = [this](double dt) { advance(dt); };
    advance(0);
}

void PitchFormPreview::advance(double dt) {
    if (!_pose) return;
    const double before = form.routine > 0 ? ROUTINE : 0;
    // With a routine the loop lasts 7.7 s, else 6.5. At 0.6 s the routine is half done and the
    // delivery is held at its start; at 3 s the delivery is at 1.8. Past its duration the last
    // pose is held until the loop ends.
    _clock = std::fmod(_clock + dt, LOOP + before);
    _pose->custom_form = form;
    _pose->delivery_style = form.arm_slot == UNDERHAND;
    _pose->delivery(clamp(_clock - before, 0.0, PitchPose::DURATION));
    if (_clock < before) _pose->routine(form.routine, _clock / before);
}
