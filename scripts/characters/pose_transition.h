// Fades from the pose that a skeleton had over to the ones that are written now. Owned by whoever poses the body.
#pragma once

#include <vector>

#include "engine/anim/skeleton.h"

// Leaves the given share (0..1) of the poses and takes the rest from the others, bone by bone; scales stay.
void blend_from(const std::vector<engine::BonePose>& from, std::vector<engine::BonePose>& poses, double share);

class PoseTransition {
public:
    std::vector<engine::BonePose> source;  // local poses at begin; empty: nothing fades
    double age = 0;                        // s since begin
    double duration = 0.14;                // s

    void begin(const engine::Skeleton& skeleton, double seconds = 0.14);  // from the pose that is there now
    void clear() { source.clear(); }
    bool running() const { return !source.empty(); }
    double share() const { return engine::smoothstep(0, duration, age); }  // 0..1 of the new pose
    void apply(engine::Skeleton& skeleton, double dt);  // after this step's pose was written

private:
    std::vector<engine::BonePose> _apart;  // from the first pose after begin to the source, bone by bone
};
