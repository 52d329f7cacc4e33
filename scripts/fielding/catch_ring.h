// Paints the catch timing for a screen: a ring that closes on the ball and meets the bright band when a press is rewarded, and the
// word after a perfect catch. Stateless; the timing is the match's.
#pragma once

#include "engine/ui/canvas.h"
#include "engine/visual/visual_nodes.h"
#include "scripts/fielding/catch_timing.h"

namespace catch_ring {

// The canvas covers the view of the camera.
void draw(engine::Canvas& canvas, const CatchTiming& timing, const engine::Camera& camera, const engine::Vec3& ball);
void draw_feedback(engine::Canvas& canvas, const CatchTiming& timing);

}  // namespace catch_ring
