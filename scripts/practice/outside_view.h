// A player seen from outside, while he practises: a camera that a drag leads round him. Kept by the practice.
#pragma once

#include "engine/visual/visual_nodes.h"

class OutsideView {
public:
    struct From {
        engine::Vec3 focus, offset;            // from his feet, m; the offset is turned round him
        double height;                         // m that the camera rises, looking down from above
        double fov = 48, lowest = -0.08, start = 0.1;  // degrees, rad
    };
    OutsideView(engine::Node3D& practice, const From& from);

    void begin();                              // as it was made, and now the current camera
    void look(const engine::Vec2& drag);       // pixels
    void follow(const engine::Vec3& feet);     // in every step

private:
    From _from;
    engine::Camera* _camera;
    double _yaw = 0, _pitch = 0;               // rad
};
