// What worn gear asks of the actor whose model wears it. A batter and the first-person runner are one of these too;
// every other model is dressed for the field. The actor answers, the gear only reads.
#pragma once

#include "scripts/players/player_bones.h"

class GearOwner {
public:
    enum class Play : uint8_t { batting, running };
    virtual Play gear_play() const = 0;

    // --- of a batter
    virtual Side guard_side() const { return Side::L; }                 // his front arm and leg
    virtual bool sees_own_gear() const { return false; }                // his own eye is in use
    virtual engine::Node3D* own_shin_guard() const { return nullptr; }  // gives way to a bought one

protected:
    ~GearOwner() = default;
};
