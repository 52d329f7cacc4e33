// Where a throw goes that is aimed by looking alone: to a base near the look, a little towards where he looks, else
// straight along it. Stateless.
#pragma once

#include "scripts/characters/throw_lock.h"

namespace manual_throw_aim {

inline constexpr double FILL_SECONDS = 0.55;  // of holding, until the power is full

struct Aim {
    engine::Vec3 target{0.0f};  // world, m
    int base = 0;               // 0: not assisted
    int receiver = -1;          // -1: not assisted
    bool assisted = false;
    double power = 0;           // 0..1, as given
    bool locked = false;        // set by the caller when he throws at a locked base
};

Aim solve(const engine::Camera& camera, std::span<const ThrowCandidate> candidates, double power);

}  // namespace manual_throw_aim
