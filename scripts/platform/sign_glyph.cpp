/*
 * Paints the hand from back to front, wrist, fingers, palm and thumb, with all measures taken as
 * shares of the size.
 */
#include "scripts/platform/sign_glyph.h"

#include <algorithm>

namespace sign_glyph {

using engine::Color;
using engine::Rect;
using engine::Vec2;

void paint(engine::Canvas& canvas, const Vec2& centre, double size, int fingers) {
    static const Color SKIN = Color::hex("#d9a07a"), SHADE = Color::hex("#a96e4f"), LINE = Color::hex("#3a2416");
    const float s = float(size), w = 0.62f * s, h = 0.42f * s;
    const Vec2 palm = centre - Vec2(w, s) * 0.5f;

    canvas.rounded({centre - Vec2(0.3f * w, 0.62f * s), {0.6f * w, 0.2f * s}}, SHADE, 0.05f * s);  // wrist
    // The outline is a larger dark shape under the filled one, at least one unit wide however
    // small the hand.
    const auto outlined = [&](const Rect& rect, const Color& fill, float radius) {
        const float width = std::max(1.0f, 0.025f * s);
        canvas.rounded(rect.grown(width), LINE, radius + width);
        canvas.rounded(rect, fill, radius);
    };

    const float slot = w / 4;
    for (int i = 0; i < 4; ++i) {
        // Fingers count from the left, and those not shown are short, darker stubs. Zero shows
        // none, and more than four shows all four.
        const bool shown = i < fingers, middle = i == 1 || i == 2;
        const float length = !shown ? 0.12f : middle ? 0.48f : 0.42f;
        // Each finger begins 0.1 of the size inside the palm, which is painted later and hides its
        // root.
        const Rect finger(palm + Vec2(slot * (float(i) + 0.12f), h - 0.1f * s), {0.76f * slot, (length + 0.08f) * s});
        outlined(finger, shown ? SKIN : SHADE, 0.38f * slot);
    }
    outlined({palm, {w, h}}, SKIN, 0.12f * s);
    outlined({palm + Vec2(-0.1f * w, 0.35f * h), {0.42f * w, 0.3f * h}}, SHADE, 0.14f * h);  // thumb
}

}  // namespace sign_glyph
