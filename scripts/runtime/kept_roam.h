// Free roam as the player left it for a practice. He finds it so again: his place and look, the coach, the camera.
#pragma once

#include "engine/visual/visual_nodes.h"

class Stadium;

class KeptRoam {
public:
    explicit KeptRoam(const Stadium& root);  // as it is now
    void resume(Stadium& root) const;        // once it is open again

private:
    engine::Transform _place, _eye;          // of the fielder, of the camera
    double _pitch;                           // rad that he looks up
    engine::Handle<engine::Camera> _camera;
    bool _coached, _coach_waits, _assisted, _walks, _seen_whole, _body_shown;
};
