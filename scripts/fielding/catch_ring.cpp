/*
 * Draws the closing catch ring and the word after a perfect catch from the state of CatchTiming,
 * which it does not change. The ring and the band share one mapping from time left to radius, so
 * the ring lies within the band exactly while a press counts. Both functions return without
 * drawing when there is nothing to show.
 */
#include "scripts/fielding/catch_ring.h"

#include "scripts/platform/i18n.h"
#include "scripts/platform/ui_kit.h"

using namespace engine;

namespace catch_ring {

static constexpr Color CHALK = ui_kit::rgb(0xf1ede3), CLAY = ui_kit::rgb(0xd9773f), GLASS{0.125f, 0.153f, 0.188f};
static constexpr double SPREAD = 2.3;  // radii outside the ball's own at which the ring begins

void draw(Canvas& canvas, const CatchTiming& timing, const Vec2& at, float distance) {
    if (!timing.showing || !Rect(Vec2(0.0f), canvas.size()).grown(60).contains(at)) return;
    const float base = clamp(520 / std::max(distance, 2.0f), 16.0f, 58.0f);
    // At share 1 the radius is 3.3 times base, at 0 it is base. The band's edges, 0.03 and 0.34 s
    // of 1.1, come to about 1.06 and 1.71 times base.
    const auto radius = [base](double share) { return base * float(1 + SPREAD * share); };
    const float inner = radius(CatchTiming::PERFECT_LATE / CatchTiming::LEAD),
                outer = radius(CatchTiming::PERFECT_EARLY / CatchTiming::LEAD);
    canvas.ring(at, (inner + outer) / 2, {0, 0, 0, 0.34f}, outer - inner + 4);
    canvas.ring(at, (inner + outer) / 2, CHALK.with_alpha(0.24f), outer - inner);
    canvas.ring(at, radius(timing.ring()), {0, 0, 0, 0.45f}, 6.5f);
    canvas.ring(at, radius(timing.ring()), timing.in_window() ? CLAY : CHALK, 3.4f);
    if (timing.armed > 0) canvas.ring(at, 0.92f * base, CHALK, 4.5f);
}

void draw_feedback(Canvas& canvas, const CatchTiming& timing) {
    const double age = timing.feedback_age;
    if (timing.feedback.empty() || age >= 1.1) return;
    // Opaque until 0.7 s, half at 0.9 s, gone at 1.1 s, where the early return takes over.
    const float alpha = float(1 - clamp((age - 0.7) / 0.4, 0.0, 1.0));
    const double pop = 1 + 0.28 * clamp(1 - age / 0.16, 0.0, 1.0);
    const auto line = [&](const std::string& text, float down, float size, const Color& color,
                          const std::shared_ptr<Font>& font, float outline) {
        const Vec2 at((canvas.size().x - font->width(text, size)) / 2, canvas.size().y * 0.34f + down);
        canvas.text(at, text, *font, size, color.with_alpha(alpha), outline, GLASS.with_alpha(0.9f * alpha));
    };
    line(i18n::translated(timing.feedback) + "!", 0, float(42 * pop), CHALK, ui_kit::black(), 9);
    line(i18n::translated("송구가 빨라집니다"), 30, 19, CLAY, ui_kit::bold(), 6);
}

}  // namespace catch_ring
