// Rings at a point of the world: one that fills with power, one that closes on the moment of release. Beyond the border
// they keep to it, with an arrow. Paints and keeps nothing.
#pragma once

#include <string_view>

#include "engine/ui/canvas.h"
#include "engine/ui/control.h"
#include "engine/visual/visual_nodes.h"
#include "scripts/practice/timing.h"

namespace timing_ring {

struct Place {
    engine::Vec2 centre{0.0f};       // the screen's units
    float radius = 48;
    bool beyond = false;             // the point itself is out of sight
    engine::Vec2 way{0, 1};          // to it from the middle of the view, unit
    float letters = 0;               // least size of what is written about it
};
// screen: fills the part of the view in which the ring may lie. The radius goes with its smaller side.
Place place(const engine::Control& screen, const engine::Camera& camera, const engine::Vec3& world);

// The moment at which a pitch leaves the hand, and how near the player came to it.
struct Release {
    bool shown = false;              // until 0.9 s after the ball has left
    bool winding_up = false;         // with the ball still in the hand
    bool tapped = false;             // the player has let go
    double countdown = 0;            // s to the ideal moment; stands still once the player has tapped
    double window = 0.09;            // s either side that count as accurate
    Timing timing = Timing::none;    // of the tap
    double age = 0;                  // s since then
};
float closing(double countdown);     // radius of the closing ring, in radii of the one it meets

void paint_power(engine::Canvas& canvas, const Place& at, double power, std::string_view caption);
void paint_release(engine::Canvas& canvas, const Place& at, const Release& release);

}  // namespace timing_ring
