// A human pitcher who stands still and looks in to home plate sees it nearer, until he moves or the pitch is under way.
// A match or practice owns one and asks it in each frame. It changes a camera's field of view and nothing else.
#pragma once

#include "engine/visual/visual_nodes.h"

class WaitingFocus {
public:
    static constexpr double LENS = 34;  // degrees

    // The human in this frame.
    struct Pitcher {
        engine::Camera* camera = nullptr;  // his eyes; none unless he is the pitcher and looks through them
        bool ready = false;                // nobody has begun the pitch, nothing is frozen or introduced
        engine::Vec2 stick{0.0f}, move_input{0.0f};  // of the defence; of the fielder
        double speed = 0;                  // m/s over the ground
        bool wanted = true;                // the player's preference
    };
    void advance(const Pitcher& pitcher, double dt);
    void reset();                          // gives the camera its own view back, at once

    engine::Handle<engine::Camera> camera; // the one that is being changed
    double base_fov = 76;                  // degrees, its own
    double still_time = 0, exit_time = 0;  // s of waiting, and of not waiting any more
    bool focused = false;

private:
    bool _watches_home() const;
};
