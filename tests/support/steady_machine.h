// What a game takes from the machine comes out the same at every run while this node lives, so that its pictures can be
// compared: the seeds of its generators, and the clocks, which go by the frames of the node's tree.
#pragma once

#include "engine/core/system_seed.h"
#include "engine/os/device.h"
#include "engine/scene/node.h"

class SteadyMachine : public engine::Node {
public:
    SteadyMachine() {
        run_mode = engine::RunMode::always;
        set_frame_priority(FIRST);
        set_frame_steps(true);
        engine::set_system_seed(1);
        frame_step(0);
    }
    ~SteadyMachine() override {
        engine::set_system_seed({});
        engine::clocks::use_system_time();
    }
    void frame_step(double dt) override {
        _now += dt;
        engine::clocks::set_test_time(_now, BEGIN + _now);
    }

private:
    static constexpr int FIRST = -1000;
    static constexpr double BEGIN = 1'800'000'000;  // an afternoon in Korea
    double _now = 0;
};
