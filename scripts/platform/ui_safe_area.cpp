/*
 * Converts the device's cover-free area from window pixels to view units and moves controls into
 * it. rect picks the sizes that fit a control's view and hands them to from_pixels, while
 * clamp_center goes through clamp_control, so both treat oversized controls alike.
 */
#include "scripts/platform/ui_safe_area.h"

#include <algorithm>

#include "engine/os/device.h"
#include "engine/scene/tree.h"
#include "engine/visual/view.h"

namespace ui_safe_area {

using engine::Rect;
using engine::Vec2;

Rect rect(const engine::Control& control) {
    const engine::Tree* const tree = control.tree();
    if (!tree) return {};
    const engine::View* const view = engine::View::of(control);
    const Vec2 size = view ? view->view_units() : tree->view_size;
    const engine::Device& device = engine::device();
    return device.is_android() || device.is_web() ? from_pixels(size, tree->window_size, device.safe_area)
                                                  : Rect({0, 0}, size);
}

Rect from_pixels(const Vec2& view, const Vec2& window, const Rect& safe) {
    const Rect clipped = safe.intersected({{0, 0}, window});
    if (!safe.has_area() || !clipped.has_area()) return {{0, 0}, view};
    const Vec2 scale = view / window;
    return {clipped.position * scale, clipped.size * scale};
}

Vec2 clamp_control(const Vec2& position, const Vec2& size, const Rect& safe) {
    // The inner max keeps the upper bound from falling below the lower one: in an area from 0 to
    // 100, a size of 120 gives 0, not -20.
    return glm::clamp(position, safe.position, glm::max(safe.position, safe.end() - size));
}

Vec2 clamp_center(const Vec2& centre, const Vec2& half_size, const Rect& safe) {
    return clamp_control(centre - half_size, 2.0f * half_size, safe) + half_size;
}

}  // namespace ui_safe_area
