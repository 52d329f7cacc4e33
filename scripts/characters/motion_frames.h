// Recorded motion as evenly spaced rows, the form that is quickest to sample. Read once and shared by all bodies; never
// written after that.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/anim/clip.h"

struct MotionFrames {
    double length = 0;  // s
    double rate = 30;   // rows a second
    int rows = 0;
    std::vector<std::string> turned, moved;     // bones with a rotation, bones with a position
    std::vector<engine::Quat> rotations;        // row after row; neighbours lie in one hemisphere
    std::vector<engine::Vec3> positions;        // m, in the parent's frame
    std::vector<engine::Vec2> root;             // x, z travelled at each row, m; may be empty

    // The row at or before the time, the next one, and the way between them. Held at both ends.
    struct Place {
        int low, high;
        float way;
    };
    Place place(double time) const;
    const engine::Quat* rotation_row(int row) const { return &rotations[size_t(row) * turned.size()]; }
    const engine::Vec3* position_row(int row) const { return &positions[size_t(row) * moved.size()]; }

    // Of a model's clip; all bodies with that clip share one. Scales are left out.
    static std::shared_ptr<const MotionFrames> of(const std::shared_ptr<const engine::Clip>& clip);
};

// All motions of one resource file by name, read at the first asking. Empty (and one warning) where the file is missing
// or damaged; a motion with rows of a wrong width is left out.
using MotionLibrary = std::map<std::string, std::shared_ptr<const MotionFrames>, std::less<>>;
const MotionLibrary& motion_library(std::string_view resource);
