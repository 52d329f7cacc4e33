// What is known of a model's clips besides their poses: the speed of a gait, when a throw leaves the hand, where a dive
// ends. Read once from the motion table; whoever reads a fact brings his own fallback.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "engine/core/math.h"
#include "scripts/players/catch_kinds.h"

struct MotionFacts {
    std::optional<double> speed;            // m/s over the ground
    std::optional<double> release;          // s from the start
    std::optional<engine::Vec2> throw_dir;  // x right, y forward negative
    std::vector<engine::Vec2> root;         // x, z travelled, 30 a second, m
    std::optional<engine::Vec3> reach, reach_low;  // of the glove at contact, body frame, m

    // Of the path, held at both ends; none where there is no path.
    engine::Vec2 root_at(double time) const;
};

// By the clip's name after its last "/".
const MotionFacts& motion_facts(std::string_view clip);
const MotionFacts& motion_facts(CatchKind kind);
