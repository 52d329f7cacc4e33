#include "scripts/practice/timing_ring.h"

#include "scripts/platform/fitted_screen.h"
#include "scripts/platform/i18n.h"
#include "scripts/platform/ui_kit.h"

using namespace engine;

namespace timing_ring {

namespace {

constexpr Color GOLD = ui_kit::rgb(0xe4bc69), GREEN = ui_kit::rgb(0xa5ce9a), CHALK = ui_kit::rgb(0xf1ede3),
                CLAY = ui_kit::rgb(0xd9773f);
constexpr double LEAD = 0.95;                     // s before the release at which the ring begins to close
constexpr double SPREAD = 2.3;                    // radii that it begins outside
constexpr double LATEST = -0.14, PERFECT = 0.033;  // s
constexpr float TOP = -float(PI) / 2;

constexpr Color black(float alpha) { return {0, 0, 0, alpha}; }
float share_of(const Place& at) { return clamp(at.radius / 48, 0.72f, 1.6f); }  // by which strokes grow with it
float share(double value) { return float(clamp(value, 0.0, 1.0)); }

void paint_point(Canvas& canvas, const Place& at, const Color& arrow) {
    const float unit = share_of(at);
    canvas.ring(at.centre, 5 * unit, ui_kit::white(0.85f), 1.2f * unit);
    if (!at.beyond) return;
    const Vec2 across = Vec2(-at.way.y, at.way.x) * (4 * unit), foot = at.centre + at.way * (at.radius + 6 * unit);
    canvas.polygon({at.centre + at.way * (at.radius + 15 * unit), foot + across, foot - across}, arrow);
}

// Baseline of a line under the ring, or above it where that would leave the screen.
Vec2 beside(const Canvas& canvas, const Place& at, float width, float down) {
    const float low = at.centre.y + down, half = width / 2 + 8;
    return {clamp(at.centre.x, half, std::max(half, canvas.size().x - half)) - width / 2,
            low + 8 < canvas.size().y ? low : at.centre.y - at.radius - 14};
}

std::string spoken(Timing timing) {
    const std::string text = i18n::translated(words_for(timing));
    if (timing == Timing::perfect) return text + "!";
    if (timing == Timing::early) return text + "  ↑ " + i18n::translated("높음");
    if (timing == Timing::late) return text + "  ↓ " + i18n::translated("낮음");
    return text;
}

void paint_word(Canvas& canvas, const Place& at, Timing timing, const Color& tone) {
    const float unit = share_of(at);
    const bool good = timing == Timing::perfect || timing == Timing::accurate;
    const float size = std::max(at.letters, std::round((good ? 26 : 21) * unit));
    const std::string text = spoken(timing);
    const Font& font = *ui_kit::black();
    canvas.text(beside(canvas, at, font.width(text, size), 1.45f * at.radius + 26 * unit), text, font, size, tone,
                std::round(5 * unit), black(0.75f * tone.a));
}

}  // namespace

Place place(const Control& screen, const Camera& camera, const Vec3& world) {
    const Vec2 size = screen.size();
    Place at;
    at.radius = clamp(std::min(size.x, size.y) * 0.055f, 32.0f, 68.0f);
    at.letters = FittedScreen::legible_on(screen, 0);
    const bool behind = camera.is_behind(world);
    const Vec2 middle = screen.to_local(camera.screen_units() / 2.0f);
    Vec2 point = screen.to_local(camera.to_screen(world));
    Vec2 way = behind ? middle - point : point - middle;  // a point behind comes out mirrored
    at.way = glm::dot(way, way) < 0.01f ? Vec2(0, 1) : glm::normalize(way);
    const Rect limit = Rect({0, 0}, size).grown(-at.radius - 16);
    at.beyond = behind || !limit.contains(point);
    if (behind) point = middle + at.way * glm::length(size);
    at.centre = glm::clamp(point, limit.position, limit.end());
    return at;
}

float closing(double countdown) { return float(1 + clamp(countdown, LATEST, LEAD) / LEAD * SPREAD); }

void paint_power(Canvas& canvas, const Place& at, double power, std::string_view caption) {
    const float unit = share_of(at), filled = TOP + float(TAU) * share(power);
    paint_point(canvas, at, GOLD);
    canvas.ring(at.centre, at.radius, black(0.5f), 6 * unit);
    canvas.ring(at.centre, at.radius, ui_kit::white(0.35f), 2 * unit);
    if (power > 0.001) canvas.arc(at.centre, at.radius, TOP, filled, CHALK, 3.5f * unit);
    canvas.circle(at.centre + at.radius * Vec2(std::cos(filled), std::sin(filled)), 4 * unit, GOLD);
    if (caption.empty()) return;
    const std::string text = i18n::translated(caption);
    const float size = std::max(at.letters, std::round(17 * unit));
    const Font& font = *ui_kit::bold();
    canvas.text(beside(canvas, at, font.width(text, size), at.radius + 24 * unit), text, font, size, GOLD, 3);
}

void paint_release(Canvas& canvas, const Place& at, const Release& release) {
    if (!release.shown) return;
    paint_point(canvas, at, CLAY);
    const bool settled = release.timing != Timing::none;
    if (!release.winding_up && !settled) return;
    const float fade = settled ? share(1 - (release.age - 0.45) / 0.4) : 1;
    if (fade <= 0) return;
    const auto breadth = [&](double seconds) { return float(2 * at.radius * seconds / LEAD * SPREAD); };
    const float unit = share_of(at), band = breadth(release.window), ring = at.radius * closing(release.countdown);
    canvas.ring(at.centre, at.radius, black(0.42f * fade), band + 4 * unit);
    canvas.ring(at.centre, at.radius, CHALK.with_alpha(0.2f * fade), band);
    canvas.ring(at.centre, at.radius, CHALK.with_alpha(0.95f * fade), std::max(2.2f * unit, breadth(PERFECT)));
    if (!settled) {
        const float shown = share((LEAD - release.countdown) / 0.22);
        const bool now = std::abs(release.countdown) <= release.window;
        canvas.ring(at.centre, ring, black(0.45f * shown), 7 * unit);
        canvas.ring(at.centre, ring, (now ? CLAY : CHALK).with_alpha(0.96f * shown), 3.6f * unit);
        return;
    }
    const bool perfect = release.timing == Timing::perfect;
    const Color tone = perfect ? CHALK : release.timing == Timing::accurate ? GREEN : CLAY;
    canvas.ring(at.centre, ring, black(0.45f * fade), 7 * unit);
    canvas.ring(at.centre, ring, tone.with_alpha(fade), 4.4f * unit);
    if (const float burst = share(release.age / 0.32); perfect && burst < 1) {
        canvas.ring(at.centre, at.radius * (1 + 0.9f * burst), CHALK.with_alpha(0.9f * (1 - burst)),
                    (5 * (1 - burst) + 1) * unit);
    }
    paint_word(canvas, at, release.timing, tone.with_alpha(fade));
}

}  // namespace timing_ring
