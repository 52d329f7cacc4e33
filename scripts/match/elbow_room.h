// Nobody stands in another: how a person's feet give way to the computer's players who come too near him, as fast as
// one steps aside. Stateless. World frame, m.
#pragma once

#include <initializer_list>

#include "engine/core/math.h"

namespace engine {
class Node3D;
}

class MatchField;

// The step for this moment. eye: who stoops has it far before his feet; velocity: his own, m/s. at_the_plate: those
// whom the field does not know, who stand there for a pitch.
engine::Vec3 elbow_room(const MatchField& field, const engine::Vec3& feet, const engine::Vec3& eye,
                        const engine::Vec3& velocity, double dt,
                        std::initializer_list<const engine::Node3D*> at_the_plate = {});
