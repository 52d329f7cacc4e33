// Locks the base that a player with the ball looks at, and shows a ring with a column of light there. Owned by the
// match, which throws at the locked base; it never throws itself.
#pragma once

#include <span>

#include "engine/visual/visual_nodes.h"

// Where a throw may go.
struct ThrowCandidate {
    int base;              // 1 to 3, 4 home plate, 0 somebody who stands on none
    int receiver;          // the fielder who takes it there; -2 the human
    engine::Vec3 point;    // world, m
};

class ThrowLock : public engine::Node3D {
public:
    static constexpr double SWITCH_SECONDS = 0.14, RELEASE_SECONDS = 0.6;

    ThrowLock() : Node3D("ThrowLock") {}
    void on_enter_tree() override;

    int base = 0;            // locked; 0 none
    int switch_to = 0;       // that the look rests on instead
    double switch_age = 0;   // s
    double away_age = 0;     // s that he has looked far aside
    double shown = 0;        // 0..1, of the marker
    double pulse = 0;        // s, the marker's clock
    engine::MeshInstance *disc = nullptr, *beam = nullptr;

    // One step. Holding: he may throw now. The locked base.
    int advance(double dt, const engine::Camera* camera, std::span<const ThrowCandidate> candidates, bool holding);
    void clear();

    // Angles from the camera's look to a world point, rad: x positive to the left, y positive above.
    static engine::Vec2 offset_to(const engine::Camera& camera, const engine::Vec3& point);
    // The candidate nearest to the look, by shares of the limits (rad, x aside, y up); nullptr: none.
    static const ThrowCandidate* nearest(const engine::Camera& camera, std::span<const ThrowCandidate> candidates,
                                         const engine::Vec2& limits, bool only_within);

private:
    void _take(int new_base);
    void _show(double dt);
};
