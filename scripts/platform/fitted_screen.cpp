/*
 * Fits a control into the safe part of the view and scales it so that its content counts in units
 * of the reference picture. _fit runs on entering the tree, on a resized view and on a changed
 * band above; it sets rectangle and scale first, because size_letters and place_all build on them.
 * The other methods use that scale to convert between units, window pixels and the world.
 */
#include "scripts/platform/fitted_screen.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/os/device.h"
#include "engine/scene/tree.h"
#include "engine/visual/view.h"
#include "scripts/platform/ui_kit.h"
#include "scripts/platform/ui_safe_area.h"

using namespace engine;

static Vec2 view_size(const Control& control) {
    const View* const view = View::of(control);
    return view ? view->view_units() : control.tree()->view_size;
}

FittedScreen::FittedScreen(std::string node_name, const Vec2& reference)
    : Control(std::move(node_name)), _reference(reference) {}

void FittedScreen::on_enter_tree() {
    set_theme(ui_kit::theme());
    tree()->view_resized.connect(*this, [this] { _fit(); });
    _fit();
}

void FittedScreen::_fit() {
    Rect safe = ui_safe_area::rect(*this);
    // Uses the full height, so it must come before the height shrinks: a share of 0.1 of 1000
    // moves the top by 100 and leaves 900.
    safe.position.y += _above * safe.size.y;
    safe.size.y *= 1 - _above;
    const Vec2 shares = safe.size / _reference;
    // The tighter side decides: 2000 x 900 for 1600 x 900 gives shares of 1.25 and 1, so the scale
    // is 1 and the screen is 2000 units wide. The lower bound keeps the division below from zero.
    const float scale = std::max(0.01f, std::min(shares.x, shares.y));
    set_rect({safe.position, safe.size / scale});
    set_scale(Vec2(scale), {0, 0});
    size_letters();
    place_all();
}

void FittedScreen::leave_room_above(float share) {
    // Outside the tree the share is only stored; on_enter_tree fits with it later.
    if (std::exchange(_above, share) != share && is_inside_tree()) _fit();
}

Rect FittedScreen::whole_view() const { return {to_local({0, 0}), view_size(*this) / scale()}; }

float FittedScreen::pixel() const {
    // A view height of 1080 on a window of 720 gives 1.5, and at a scale of 1.5 and a fineness of
    // 1 that is one unit per pixel.
    return float(device().fineness) * tree()->view_size.y / std::max(1.0f, tree()->window_size.y) / scale().y;
}

float FittedScreen::legible(float size, float least) const { return std::max(size, std::ceil(least * pixel())); }

float FittedScreen::legible_on(const Control& control, float size) {
    // The search begins with the control itself; with no such screen above it, the size comes back
    // unchanged.
    for (const Node* at = &control; at; at = at->parent()) {
        if (const auto* screen = dynamic_cast<const FittedScreen*>(at)) return screen->legible(size);
    }
    return size;
}

const Camera* FittedScreen::camera() const {
    const View* const view = View::of(*this);
    return view ? view->camera() : nullptr;
}

std::optional<Vec2> FittedScreen::seen_at(const Camera& camera, const Vec3& world) const {
    if (camera.is_behind(world)) return {};
    return to_local(camera.to_screen(world));
}
