/*
 * Moves the first-person view like a weight on a damped spring. The kicks only add speed and send
 * a pulse; frame_step() turns that speed into an offset and hands it to both cameras until it has
 * died away. Levelling a tilted camera runs beside this under its own flag, which is cleared here
 * once the camera is level.
 */
#include "scripts/platform/impact_feel.h"

#include <algorithm>
#include <cmath>

#include "scripts/platform/haptics.h"

using engine::Vec2;

// Full power from 30 m/s, never under a quarter: 15 m/s gives 0.5 and a pulse of 24 ms. Catches
// below 1.9 m push the view down, higher ones push it up.
void ImpactFeel::catch_kick(double speed, double height) {
    const double power = std::clamp(speed / 30, 0.25, 1.0);
    velocity += Vec2(-0.24f, height < 1.9 ? -1.05f : 0.75f) * float(power);
    haptics::pulse(int(std::lround(14 + 20 * power)));
}

void ImpactFeel::throw_kick(double power) {
    power = std::clamp(power, 0.3, 1.0);
    velocity += Vec2(0.4f, -0.55f) * float(power);
    haptics::pulse(int(std::lround(8 + 8 * power)));
}

void ImpactFeel::frame_step(double dt) {
    const bool moving = offset != Vec2(0.0f) || velocity != Vec2(0.0f);
    if (!moving && !settling_roll) return;
    const StadiumState now = _stadium ? _stadium() : StadiumState{};
    // Without a fielder's camera the flag stays set and the levelling waits.
    if (settling_roll && now.fielder_camera) _settle_roll(*now.fielder_camera, dt);
    if (!moving) return;

    // A long frame counts as at most 1/30 s, since a large step would make the stiff spring
    // overshoot. Velocity is updated first and the offset uses the new value, which keeps the
    // swing steadier.
    const float step = float(std::min(dt, 1.0 / 30));
    velocity += (-offset * STIFFNESS - velocity * DAMPING) * step;
    offset = engine::limit_length(offset + velocity * step, LIMIT);
    // Snaps to exact zero because the test for movement above compares with exact zero. The
    // cameras are still written below, so they end up centred.
    if (glm::length(offset) < 0.0004f && glm::length(velocity) < 0.004f) offset = velocity = Vec2(0.0f);
    for (engine::Camera* camera : {now.fielder_camera, now.catching_camera}) {
        if (camera) camera->offset = offset;
    }
}

void ImpactFeel::_settle_roll(engine::Camera& camera, double dt) {
    engine::Vec3 turns = camera.rotation();
    // Takes off a share of the remaining tilt, so it would never quite reach zero; the threshold
    // below ends it.
    turns.z *= float(1 - engine::ease_fraction(7, dt));
    if (std::abs(turns.z) < 0.002f) {
        turns.z = 0;
        settling_roll = false;
    }
    camera.set_rotation(turns);
}
