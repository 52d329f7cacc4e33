// A person in the field who is exactly where a test puts him.
#pragma once

#include "scripts/defence/human_fielder.h"

// Answers from its fields alone, so the result of a test depends on nothing but the pose. Whatever
// the play asks of him leaves the fields as they are.
struct PosedFielder : HumanFielder {
    engine::Vec3 at{0.0f}, glove{0, 1, 0};
    std::vector<engine::Vec3> shoes;
    std::optional<double> caught;  // share of the step
    bool jumps = false;            // at the wall

    bool fields() const override { return true; }
    engine::Vec3 position() const override { return at; }
    std::vector<engine::Vec3> soles() const override { return shoes; }
    engine::Vec3 pocket() const override { return glove; }
    std::optional<double> catches(const engine::Vec3&, const engine::Vec3&, const engine::Vec3&) const override {
        // The paths given do not matter: empty means no catch, 0.5 one in the middle of the step.
        return caught;
    }
    bool robs_wall() const override { return jumps; }
    // He never arrives anywhere in time by himself.
    double time_to(const engine::Vec3&, double) const override { return INFINITY; }
    void take(CatchRecord&) override {}
    engine::Camera* camera() const override { return nullptr; }
    double arm() const override { return 1; }
    // Both throw calls refuse, so the ball never leaves him by a throw.
    bool begin_throw(const engine::Vec3&) override { return false; }
    bool release_throw(const engine::Vec3&) override { return false; }
    void cancel_throw() override {}
};
