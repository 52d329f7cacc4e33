// The part of the screen that no notch or rounded corner covers, in view units, and places within it. Keeps nothing.
#pragma once

#include "engine/ui/control.h"

namespace ui_safe_area {

engine::Rect rect(const engine::Control& control);  // of the view it stands in
// safe: in window pixels. Without a usable area the whole view is safe.
engine::Rect from_pixels(const engine::Vec2& view, const engine::Vec2& window, const engine::Rect& safe);
// The upper left corner, or the middle, moved until the control lies inside. What is too large keeps to the left and
// top.
engine::Vec2 clamp_control(const engine::Vec2& position, const engine::Vec2& size, const engine::Rect& safe);
engine::Vec2 clamp_center(const engine::Vec2& centre, const engine::Vec2& half_size, const engine::Rect& safe);

}  // namespace ui_safe_area
