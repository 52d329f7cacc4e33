// Fades from the pose that a skeleton had over to the ones that are written now. Owned by whoever poses the body.
#pragma once

#include <vector>

#include "engine/anim/skeleton.h"

class PoseTransition {
public:
    std::vector<engine::BonePose> source;  // local poses at begin; empty: nothing fades
    double age = 0;                        // s since begin
    double duration = 0.14;                // s

    void begin(const engine::Skeleton& skeleton, double seconds = 0.14);  // from the pose that is there now
    void clear() { source.clear(); }
    bool running() const { return !source.empty(); }
    void apply(engine::Skeleton& skeleton, double dt);  // after this step's pose was written
};
