// What the screen of free roam paints over the picture.
#include "scripts/characters/first_baseman.h"
#include "scripts/characters/player.h"
#include "scripts/fielding/border_mark.h"
#include "scripts/fielding/fungo.h"
#include "scripts/fielding/hud.h"
#include "scripts/platform/ui_kit.h"

using namespace engine;

static constexpr Color GOLD = ui_kit::STRIKE, PALE = ui_kit::rgb(0xfff3bd), YELLOW = ui_kit::rgb(0xffe27a);
static constexpr Color ORANGE = ui_kit::rgb(0xff9a45), RED = ui_kit::OUT, SHADE{0, 0, 0, 0.55f};

// The ball and aim marks need a camera to turn places into screen points; the power bar and the
// centre dot do not.
void Hud::draw(Canvas& canvas) {
    if (!ui_visible || places->visible()) return;
    if (const Camera* eye = camera()) {
        if (_fungo.ball_live()) {
            _draw_ball(canvas, *eye);
            if (!_walker.is_diving()) _draw_ground_help(canvas, *eye);
        }
        if (_throwing()) _draw_aim(canvas, *eye);
    }
    if (_throwing()) {
        _draw_power(canvas);
    } else {
        const Vec2 middle = whole_view().centre();
        // The dark disc under the light one keeps the dot readable on a bright background.
        canvas.circle(middle, 4.5f, {0, 0, 0, 0.3f});
        canvas.circle(middle, 3, ui_kit::white(0.55f));
    }
}

void Hud::_draw_ball(Canvas& canvas, const Camera& camera) const {
    const Vec3 ball = _fungo.ball->world_position();
    const BorderMark mark = border_mark::of(ball, camera, *this, 60);
    if (!mark.inside) return border_mark::arrow(canvas, mark.point, mark.way, GOLD, 17);
    const float distance = glm::distance(ball, camera.world_position());
    if (distance <= 4) return;
    // The ring is invisible at 4 m, has 0.4 at 8 m and stays at 0.7 from 11 m on, so it does not
    // cover a ball close by.
    const float alpha = clamp((distance - 4) / 10, 0.0f, 0.7f);
    canvas.ring(mark.point, 15, {0, 0, 0, alpha * 0.6f}, 4);
    canvas.ring(mark.point, 15, PALE.with_alpha(alpha), 2);
}

// Where a ball along the ground will come past.
void Hud::_draw_ground_help(Canvas& canvas, const Camera& camera) const {
    const bool on_ground = _fungo.ball_bounced || _fungo.current == "grounder" || _fungo.current == "dive_grounder";
    // The test for an intercept comes first, since the later ones read through it.
    if (!_fungo.intercept || !on_ground || _fungo.intercept_time > 1.6 || _fungo.intercept->y > 0.75f) return;
    // Fades in as the ball nears: nothing at 1.6 s, half strength at 1.3 s, full from 1.0 s on.
    const float alpha = 0.85f * float(clamp(1.6 - _fungo.intercept_time, 0.0, 0.6) / 0.6);
    const Vec3 place(_fungo.intercept->x, 0.02f, _fungo.intercept->z);
    const Color color = GOLD.with_alpha(alpha);
    const BorderMark mark = border_mark::of(place, camera, *this, 20);
    if (!mark.inside) {
        // Two chevrons at the lower edge stand in for the ring while the place is out of view.
        for (const float up : {58.0f, 80.0f}) {
            const Vec2 tip(size().x / 2, size().y - up);
            canvas.polyline({tip + Vec2(-20, -14), tip, tip + Vec2(20, -14)}, color, 5);
        }
        return;
    }
    Vec3 right = camera.world_transform().basis[0];
    right.y = 0;
    // Projects a point 25 cm to the side of the place and takes its distance on the screen, so the
    // ring shrinks with distance like a thing on the ground. The limits keep it between 10 and 90.
    const float radius = clamp(
        glm::distance(to_local(camera.to_screen(place + normalized_or(right, {1, 0, 0}) * 0.25f)), mark.point), 10.0f,
        90.0f);
    // A level view gives 0.25, raised to 0.3, a flat ellipse; looking down 30 degrees gives 0.75,
    // and from about 49 degrees the ring is round.
    const float squash = clamp(float(std::abs(std::sin(_walker.pitch()))) + 0.25f, 0.3f, 1.0f);
    std::array<Vec2, 36> ring;
    for (size_t i = 0; i < ring.size(); ++i) {
        const double angle = double(i) * TAU / double(ring.size());
        ring[i] = mark.point + Vec2(std::cos(angle), std::sin(angle) * squash) * radius;
    }
    canvas.polyline(ring, {0, 0, 0, alpha * 0.5f}, 7, true);
    canvas.polyline(ring, color, 3.5f, true);
}

void Hud::_draw_aim(Canvas& canvas, const Camera& camera) const {
    const bool on_target = _fungo.aim_on_target();
    const Color color = on_target ? GOLD : PALE;
    const Vec2 middle = whole_view().centre();
    const float radius = on_target ? 22 : 16;
    // The wide dark pass comes first, leaving a dark rim around the coloured one.
    for (const auto& [tone, width] : {std::pair(SHADE, 6.0f), {color, 3.0f}}) {
        canvas.ring(middle, radius, tone, width);
        for (const Vec2 way : {Vec2(1, 0), {-1, 0}, {0, 1}, {0, -1}}) {
            canvas.line(middle + way * (radius + 6), middle + way * (radius + 18), tone, width);
        }
    }
    const BorderMark base = border_mark::of(_fungo.first_baseman->catch_point(), camera, *this, 70);
    if (base.inside) return;
    border_mark::arrow(canvas, base.point, base.way, GOLD, 20);
    // Set back from the arrow against its direction, so the label lies towards the middle and not
    // beyond the edge.
    ui_kit::text(canvas, "1루", base.point - base.way * 68.0f + Vec2(0, 9), 26, GOLD, Align::middle, nullptr, 4);
}

void Hud::_draw_power(Canvas& canvas) const {
    const Rect button = catch_buttons[0]->rect();
    const Rect bar(button.position.x - 46, button.position.y - 10, 26, button.size.y + 150);
    // Turns a share of power into a piece of the bar. Screen y grows downwards, so shares are
    // measured up from the lower end: on a bar 278 high, 0.5 to 0.75 starts 208.5 above the bottom
    // and is 69.5 high.
    const auto part = [&](double from, double to) {
        return Rect(bar.position.x, bar.end().y - bar.size.y * float(to), bar.size.x, bar.size.y * float(to - from));
    };
    canvas.rounded(bar.grown(4), {0.04f, 0.06f, 0.08f, 0.72f}, 6, ui_kit::white(0.4f), 1.5f);
    canvas.rect(part(Fungo::POWER_OK, Fungo::POWER_ZONE_FROM), YELLOW.with_alpha(0.35f));
    canvas.rect(part(Fungo::POWER_ZONE_FROM, Fungo::POWER_ZONE_TO), GOLD.with_alpha(0.8f));
    // Shown as 0 without a charge, because charge_time keeps its last value after a release.
    const double power = _fungo.charging ? _fungo.power() : 0;
    // Uses the same limits as power_band, so the colour tells which band a release would get now.
    const Color fill = power < Fungo::POWER_OK          ? ORANGE
                       : power < Fungo::POWER_ZONE_FROM ? YELLOW
                       : power <= Fungo::POWER_ZONE_TO  ? GOLD
                                                        : RED;
    canvas.rect(part(0, power), fill);
    // Drawn after the fill, or a rising bar would hide the borders of the zone.
    for (const double edge : {Fungo::POWER_ZONE_FROM, Fungo::POWER_ZONE_TO})
        canvas.rect(part(edge - 0.004, edge + 0.004), ui_kit::white(0.9f));
    const float top = bar.end().y - bar.size.y * float(power);
    if (power > 0) canvas.line({bar.position.x - 5, top}, {bar.end().x + 5, top}, ui_kit::WHITE, 3);
}
