// Lets the player feel catches and throws: kicks the first-person view on a damped spring, with a pulse to match, and
// brings a tilted camera back to level. Owned by the stadium root.
#pragma once

#include "engine/scene/node.h"
#include "scripts/platform/stadium_state.h"

class ImpactFeel : public engine::Node {
public:
    static constexpr float STIFFNESS = 260;  // 1/s²
    static constexpr float DAMPING = 22;     // 1/s
    static constexpr float LIMIT = 0.05f;    // m, of the view's offset

    ImpactFeel() : Node("ImpactFeel") { set_frame_steps(true); }
    void setup(ReadStadium stadium) { _stadium = std::move(stadium); }
    void catch_kick(double speed, double height = 1.2);  // m/s; m above the feet
    void throw_kick(double power = 1);                   // 0..1

    engine::Vec2 offset{0.0f}, velocity{0.0f};  // m, m/s; x right, y up
    bool settling_roll = false;                 // the fielder's camera is being levelled

    void frame_step(double dt) override;

private:
    void _settle_roll(engine::Camera& camera, double dt);
    ReadStadium _stadium;
};
