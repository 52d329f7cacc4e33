// Nobody stands in another: how a person's feet give way to the computer's players who come too near him, as fast as
// one steps aside. Stateless. World frame, m.
#pragma once

#include "engine/core/math.h"

class MatchField;

// The step for this moment. eye: who stoops has it far before his feet; velocity: his own, m/s.
engine::Vec3 elbow_room(const MatchField& field, const engine::Vec3& feet, const engine::Vec3& eye,
                        const engine::Vec3& velocity, double dt);
