// One recorded motion beside the bones of one body, found once. Whoever poses the body decides what becomes of each
// sample.
#pragma once

#include "scripts/characters/motion_frames.h"

struct BodyMotion {
    BodyMotion() = default;
    BodyMotion(std::shared_ptr<const MotionFrames> motion, const engine::Skeleton& skeleton)
        : frames(std::move(motion)) {
        for (const std::string& bone : frames->turned) turned.push_back(skeleton.find_bone(bone));
        for (const std::string& bone : frames->moved) moved.push_back(skeleton.find_bone(bone));
    }
    explicit operator bool() const { return frames != nullptr; }
    double length() const { return frames->length; }  // s

    // turn(bone, rotation) and move(bone, position), local to the parent bone, for each bone that the body has. Held at
    // both ends.
    template <class Turn, class Move> void sample(double time, Turn&& turn, Move&& move) const {
        const auto [low, high, way] = frames->place(time);
        const engine::Quat *from = frames->rotation_row(low), *to = frames->rotation_row(high);
        for (size_t i = 0; i < turned.size(); ++i) {
            if (turned[i] >= 0) turn(turned[i], engine::slerp(from[i], to[i], way));
        }
        const engine::Vec3 *start = frames->position_row(low), *end = frames->position_row(high);
        for (size_t i = 0; i < moved.size(); ++i) {
            if (moved[i] >= 0) move(moved[i], engine::lerp(start[i], end[i], way));
        }
    }

    std::shared_ptr<const MotionFrames> frames;
    std::vector<int> turned, moved;  // bones of the body, -1 where it has none
};
