// Two team-mates who wait before a dugout's bench. Child of the stadium root, one a dugout; costs nothing from afar.
#pragma once

#include <array>

#include "engine/anim/animation_player.h"
#include "engine/visual/visual_nodes.h"

class DugoutCrew : public engine::Node3D {
public:
    using engine::Node3D::Node3D;
    bool away = false;
    // The middle of the dugout's floor and the turn that brings -z towards the field.
    void setup(const engine::Vec3& center, double yaw, bool opponent);
    void frame_step(double dt) override;

private:
    struct Actor {
        engine::Node3D* holder = nullptr;
        engine::AnimationPlayer* animation = nullptr;  // none: he has no idle clip and stands still
        double clock = 0;                              // s of his clip
    };
    void _dress(engine::Node3D& model) const;
    std::array<Actor, 2> _actors;
    double _timer = 0;                                 // s since the last pose
};
