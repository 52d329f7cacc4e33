/*
 * Decides in a browser which input events a screen gets to see, and corrects drags on the way.
 * Touches and drags keep a map of the fingers that are down and push a deadline ahead; mouse
 * events pass only once that map is empty and the deadline is over.
 */
#include "scripts/platform/web_touch_guard.h"

#include <algorithm>

#include "engine/os/device.h"

using engine::InputEvent;
using engine::Vec2;

namespace {
constexpr int64_t MOUSE_REST = 400;  // ms after a touch in which a browser may still send its mouse events
}

WebTouchGuard::WebTouchGuard() : enabled(engine::device().is_web()) {}

bool WebTouchGuard::filter_event(InputEvent& event, const Vec2& viewport) {
    if (!enabled) return true;
    // Positions stored under another viewport size cannot be compared with new ones. The zero
    // start value keeps the first event from counting as a change.
    if (viewport_size != viewport && viewport_size != Vec2(0.0f)) reset();
    viewport_size = viewport;

    const int64_t now = engine::clocks::milliseconds();
    switch (event.kind) {
        case InputEvent::Kind::touch:
            ignore_mouse_until = now + MOUSE_REST;
            if (event.pressed && !event.cancelled) {
                positions[event.index] = event.position;
            } else {
                positions.erase(event.index);
            }
            return true;
        case InputEvent::Kind::drag: {
            ignore_mouse_until = now + MOUSE_REST;
            // A drag of an unknown finger is entered at its own position, so its first motion is
            // zero.
            const auto [last, is_new] = positions.try_emplace(event.index, event.position);
            const Vec2 motion = event.position - last->second;
            last->second = event.position;
            // In a view of 1000 by 600 the limit is 240; below a short side of 240 the 96 takes
            // over.
            const float length = glm::length(motion), limit = std::max(96.0f, 0.4f * std::min(viewport.x, viewport.y));
            event.relative = length <= limit ? motion : Vec2(0.0f);  // one that is no number is not within either
            return true;
        }
        case InputEvent::Kind::mouse_button:
        case InputEvent::Kind::mouse_motion:
            return positions.empty() && now >= ignore_mouse_until && !event.from_touch;
        default: return true;
    }
}

void WebTouchGuard::reset(int preserve) {
    const int64_t now = engine::clocks::milliseconds();
    // Must be read before the fingers are erased below.
    const bool touched = !positions.empty() || now < ignore_mouse_until;  // else nothing is sent on its behalf
    std::erase_if(positions, [&](const auto& finger) { return finger.first != preserve; });
    if (touched) ignore_mouse_until = now + MOUSE_REST;
}
