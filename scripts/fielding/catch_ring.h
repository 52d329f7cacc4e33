// Paints the catch timing for a screen: a ring that closes on the ball and meets the bright band when a press is
// rewarded, and the word after a perfect catch. Stateless; the timing is the match's.
#pragma once

#include "engine/ui/canvas.h"
#include "scripts/fielding/catch_timing.h"

namespace catch_ring {

// at: where the ball is seen, in the canvas's units. distance: m from the eye to it.
void draw(engine::Canvas& canvas, const CatchTiming& timing, const engine::Vec2& at, float distance);
void draw_feedback(engine::Canvas& canvas, const CatchTiming& timing);

}  // namespace catch_ring
