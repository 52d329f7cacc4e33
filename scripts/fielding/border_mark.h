// A place in the world as a screen of play marks it: where it is seen, or with an arrow at the border of the view when
// it lies beyond. Values and functions only.
#pragma once

#include "scripts/platform/fitted_screen.h"

struct BorderMark {
    engine::Vec2 point;  // in the screen's units
    bool inside;         // of the view without its margin
    engine::Vec2 way;    // from the middle, unit
};

namespace border_mark {

BorderMark of(const engine::Vec3& place, const engine::Camera& camera, const FittedScreen& screen, float margin);
void arrow(engine::Canvas& canvas, const engine::Vec2& tip, const engine::Vec2& way, const engine::Color& color,
           float size);
// Points down at a place that is seen, its name above.
void pin(engine::Canvas& canvas, const engine::Vec2& at, std::string_view place, const engine::Color& color);

}  // namespace border_mark
