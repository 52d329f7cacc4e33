// Runs a first-person runner about the bases as a player would: he looks where he wants to go and pushes the stick
// ahead.
#pragma once

#include "scripts/ball/bags.h"
#include "scripts/characters/fp_runner.h"

struct BaseRun {
    FpRunner& body;
    std::function<void()> each_step;  // after every step of 1/60 s
    double look_rate = 6;             // rad/s

    static engine::Vec3 bag(int base) { return engine::Vec3(BAGS[size_t(base)]); }
    double away(const engine::Vec3& point) const {
        const engine::Vec3 way = point - body.world_position();
        return glm::length(engine::Vec2(way.x, way.z));
    }
    void step() {
        body.advance(1.0 / 60);
        if (each_step) each_step();
    }
    void wait(double seconds) {
        for (int i = 0; i < int(std::lround(seconds * 60)); ++i) step();
    }
    // Until he is that near, or at most 10 s.
    void run_to(const engine::Vec3& point, double near) {
        for (int i = 0; i < 600 && away(point) > near; ++i) {
            const engine::Vec3 way = point - body.world_position();
            body.look_yaw = engine::move_toward_angle(body.look_yaw, engine::yaw_of(way.x, way.z), look_rate / 60);
            body.set_move({0, -1});
            step();
        }
    }
};
