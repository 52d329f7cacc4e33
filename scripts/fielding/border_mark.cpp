/*
 * Finds where a world point lies on the screen, or slides it to the border in its direction when
 * it is out of view, and draws the marks for both cases. of() does the geometry without drawing;
 * pin() reuses arrow() with a direction straight down. Screen y grows downwards.
 */
#include "scripts/fielding/border_mark.h"

#include <algorithm>
#include <array>

#include "scripts/platform/ui_kit.h"

using namespace engine;

BorderMark border_mark::of(const Vec3& place, const Camera& camera, const FittedScreen& screen, float margin) {
    const bool behind = camera.is_behind(place);
    const Rect view = screen.whole_view();
    const Vec2 middle = view.centre(), room = view.size * 0.5f - margin, at = screen.to_local(camera.to_screen(place));
    const Vec2 off = behind ? middle - at : at - middle;  // a point behind comes out mirrored
    if (!behind && std::abs(off.x) <= room.x && std::abs(off.y) <= room.y) return {at, true, {0, 1}};
    const Vec2 way = glm::length(off) > 0.001f ? glm::normalize(off) : Vec2(0, 1);
    // The nearer border limits the reach: room (400, 200) and way (0.8, 0.6) give min(500, 333),
    // so the mark sits on the lower edge.
    const float reach =
        std::min(room.x / std::max(std::abs(way.x), 0.0001f), room.y / std::max(std::abs(way.y), 0.0001f));
    return {middle + way * reach, false, way};
}

void border_mark::arrow(Canvas& canvas, const Vec2& tip, const Vec2& way, const Color& color, float size) {
    const Vec2 across = Vec2(-way.y, way.x) * (0.8f * size), back = tip - way * (2 * size),
               notch = tip - way * (1.5f * size);
    const std::array<Vec2, 4> form{tip, back + across, notch, back - across};
    canvas.polygon(form, color);
    canvas.polyline(form, Color(0, 0, 0, 0.55f * color.a), 2, true);
}

void border_mark::pin(Canvas& canvas, const Vec2& at, std::string_view place, const Color& color) {
    arrow(canvas, at, {0, 1}, color, 12);
    ui_kit::text(canvas, place, at - Vec2(0, 32), 22, color, Align::middle, nullptr, 4);
}
