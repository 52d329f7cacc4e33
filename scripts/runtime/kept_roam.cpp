/*
 * Captures free roam in the constructor and puts it back in resume: the fielder's pose and flags,
 * the camera in use, the coach and the assist. The camera is held through a handle, so resume
 * skips it if it no longer exists.
 */
#include "scripts/runtime/kept_roam.h"

#include "engine/visual/view.h"
#include "scripts/characters/fp_arms.h"
#include "scripts/fielding/fielder_ai.h"
#include "scripts/fielding/fungo.h"
#include "scripts/runtime/stadium.h"

using namespace engine;

KeptRoam::KeptRoam(const Stadium& root)
    : _place(root.walker->world_transform()), _pitch(root.walker->pitch()), _camera(View::of(root)->camera()),
      _coached(root.fungo->running), _coach_waits(root.fungo_resume), _assisted(root.assist->enabled),
      _walks(root.walker->physics_steps()), _seen_whole(root.walker->inspecting()),
      _body_shown(root.walker->avatar()->visible) {
    if (_camera) _eye = _camera->world_transform();
}

void KeptRoam::resume(Stadium& root) const {
    Player& fielder = *root.walker;
    fielder.set_physics_steps(_walks);
    // The target lies one unit ahead along negative z at height 1.7, which restores the heading;
    // pitch is set separately.
    fielder.set_view(_place.origin, _place.origin + Vec3(0, 1.7f, 0) - _place.basis[2]);
    fielder.set_pitch(_pitch);
    fielder.set_inspection(_seen_whole);
    fielder.avatar()->visible = _body_shown;
    fielder.fp_arms()->visible = _body_shown && !_seen_whole;
    fielder.reset_first_person_pose();
    if (const Handle<Camera> camera = _camera) {
        // A camera other than the fielder's own needs its stored transform back.
        if (camera.get() != fielder.camera()) camera->set_world_transform(_eye);
        camera->make_current();
    }
    root.assist->enabled = _assisted;
    root.fungo_resume = _coach_waits;
    if (_coached) root.fungo->start();
}
