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

    canvas.rect({centre - Vec2(0.3f * w, 0.62f * s), {0.6f * w, 0.16f * s}}, SHADE);  // wrist
    const auto outlined = [&](const Rect& rect, const Color& fill, float width) {
        canvas.rect(rect, fill);
        canvas.rect_outline(rect.grown(width * 0.5f), LINE, width);
    };
    outlined({palm, {w, h}}, SKIN, std::max(1.0f, 0.025f * s));

    const float slot = w / 4;
    for (int i = 0; i < 4; ++i) {
        const bool shown = i < fingers, middle = i == 1 || i == 2;
        const float length = !shown ? 0.12f : middle ? 0.48f : 0.42f;
        const Rect finger(palm + Vec2(slot * (float(i) + 0.12f), h - 0.02f * s), {0.76f * slot, length * s});
        outlined(finger, shown ? SKIN : SHADE, std::max(1.0f, 0.02f * s));
    }
    canvas.rect({palm + Vec2(-0.1f * w, 0.35f * h), {0.4f * w, 0.3f * h}}, SHADE);  // thumb
}

}  // namespace sign_glyph
