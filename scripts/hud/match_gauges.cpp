// How far and how strong: the pad that moves the mitt, the power of a throw and the base it goes to.
#include "engine/core/text.h"
#include "scripts/hud/match_ink.h"
#include "scripts/platform/fitted_screen.h"
#include "scripts/platform/i18n.h"
#include "scripts/practice/timing_ring.h"

using namespace engine;
using namespace match_ink;
using ui_kit::white;

namespace match_graphics {

// --- mitt

// Round, with the notch between thumb and fingers that the web fills.
static constexpr float NOTCH = -2.2f, NOTCH_WIDTH = 0.26f;  // its angles
static Vec2 on_mitt(float angle, float reach) { return reach * Vec2(0.94f * std::cos(angle), std::sin(angle)); }

static void paint_mitt(Canvas& canvas, const Vec2& centre, float radius, const Color& leather, const Color& seam,
                       float width) {
    std::array<Vec2, 64> outline;
    for (size_t i = 0; i < outline.size(); ++i) {
        const float angle = float(TAU) * float(i) / float(outline.size()) - float(PI);
        const float off = (angle - NOTCH) / NOTCH_WIDTH;
        outline[i] = centre + on_mitt(angle, radius * (1 - 0.26f * std::exp(-off * off * off * off)));
    }
    canvas.polygon(outline, leather);
    canvas.polyline(outline, seam, width, true);
    // Laces of the web, each from edge to edge of the notch.
    for (const auto& [out, share] : {std::pair(0.79f, 0.66f), {0.86f, 0.88f}, {0.93f, 1.06f}}) {
        const float side = NOTCH_WIDTH * share;
        canvas.line(centre + on_mitt(NOTCH - side, out * radius), centre + on_mitt(NOTCH + side, out * radius), seam,
                    width * 0.7f);
    }
}

void mitt_pad(const MatchPicture& picture) {
    const MatchView& view = picture.view;
    if (view.mode != UserMode::catching || view.duel || view.plays_ball) return;
    const Rect& pad = picture.layout.mitt;
    const Vec2 centre = pad.centre();
    const float radius = 0.42f * pad.size.x;
    Canvas& canvas = picture.canvas;
    paint_mitt(canvas, centre, radius, {0.55f, 0.33f, 0.16f, 0.34f}, white(0.5f), 3);
    canvas.ring(centre + Vec2(0, 0.1f * radius), 0.48f * radius, white(0.18f), 2);
    const Vec2 knob = centre + picture.mitt * radius;
    paint_mitt(canvas, knob, 0.36f * radius, {0.85f, 0.47f, 0.25f, 0.85f}, white(0.4f), 1.5f);
    Line("미트", picture.screen.legible(17))
        .fit(0.66f * radius)
        .draw_in(canvas, {knob - radius / 2, Vec2(radius)}, ui_kit::WHITE);
}

// --- throw

static const char* base_name(int base) {
    constexpr std::array NAMES{"1루", "2루", "3루", "홈"};
    return NAMES[size_t(clamp(base, 1, 4) - 1)];
}

// Brackets round the base that his look has locked, with its name.
static void lock_tag(const MatchPicture& picture, const MatchView::Throw& throwing, const Rect& panel, bool ringed) {
    const Camera* camera = picture.screen.camera();
    if (!camera || !throwing.target) return;
    const std::optional<Vec2> at = picture.screen.seen_at(*camera, *throwing.target);
    if (!at) return;
    const float distance = glm::distance(camera->world_position(), *throwing.target);
    const float half = clamp(900 / std::max(distance, 4.0f), 26.0f, 74.0f) *
                       float(1.35 - 0.35 * clamp(throwing.lock_shown, 0.0, 1.0));
    const Line name(base_name(throwing.locked_base), picture.screen.legible(22), ui_kit::black());
    const Vec2 size(name.width() + 24, name.size + 8);
    const float ring = ringed ? timing_ring::place(picture.screen, *camera, *throwing.target).radius : 0;
    const Rect pill({at->x - size.x / 2, at->y - std::max(half, ring) - size.y - 8}, size);
    // At the picture's edge and about the panel its own words are enough.
    constexpr float TOP_LINE = 70;
    const Rect all = Rect(*at - half, Vec2(2 * half)).merged(pill);
    const Rect free({0, TOP_LINE}, picture.screen.size() - Vec2(0, TOP_LINE));
    if (!free.contains(all.position) || !free.contains(all.end()) || all.intersected(panel).has_area()) return;
    Canvas& canvas = picture.canvas;
    for (const auto& [color, width] : {std::pair(black(0.55f), 7.0f), {CHALK, 3.5f}}) {
        for (const Vec2 corner : {Vec2(-1, -1), {1, -1}, {1, 1}, {-1, 1}}) {
            const Vec2 point = *at + corner * half, leg = corner * (0.42f * half);
            canvas.polyline({point - Vec2(leg.x, 0), point, point - Vec2(0, leg.y)}, color, width);
        }
    }
    canvas.rounded(pill, CLAY, size.y / 2);
    name.draw_in(canvas, pill, ui_kit::rgb(0x12291c));
}

// Not where it would lie under the panel or a button; its caption neither.
static void power_ring(const MatchPicture& picture, const MatchView::Throw& throwing, const Rect& panel) {
    const Camera* camera = picture.screen.camera();
    if (!camera || !throwing.target) return;
    const timing_ring::Place at = timing_ring::place(picture.screen, *camera, *throwing.target);
    std::vector<Rect> taken{panel, {picture.layout.stick - picture.layout.stick_radius,
                                    Vec2(2 * picture.layout.stick_radius)}};
    for (size_t i = 0; i < picture.faces.buttons.size(); ++i) {
        if (picture.faces.buttons[i].shown) taken.push_back(picture.layout.of(MatchButton(i), picture.view).rect);
    }
    const Rect below(at.centre + Vec2(-70, at.radius), {140, 36});
    bool room = below.end().y < captions_begin(picture);
    for (const Rect& place : taken) {
        if (place.grown(at.radius).contains(at.centre)) return;
        room = room && !place.intersected(below).has_area();
    }
    timing_ring::paint_power(picture.canvas, at, throwing.power, room ? "송구 방향" : "");
}

static void meter(Canvas& canvas, const Rect& bar, double power, bool in_use) {
    const float filled = bar.size.x * float(clamp(power, 0.0, 1.0));
    canvas.rounded(bar, white(0.12f), 5);
    if (filled > 1) canvas.rounded({bar.position, {filled, bar.size.y}}, in_use ? ui_kit::ACCENT : white(0.15f), 5);
    if (in_use) canvas.rect({bar.position + Vec2(filled - 2, -5), {4, bar.size.y + 10}}, ui_kit::WHITE);
}

void throw_gauge(const MatchPicture& picture) {
    const MatchView& view = picture.view;
    if (!picture.defends() || view.duel || view.phase != MatchPhase::live) return;
    const bool loading = view.throwing.loading, released = !loading && picture.last_throw.left > 0;
    if (!loading && !released && !view.has_ball) return;
    const MatchView::Throw& throwing = released ? picture.last_throw.thrown : view.throwing;
    const bool in_use = loading || released;
    const double power = in_use ? throwing.power : 0;
    const int locked = released ? 0 : throwing.locked_base;
    const bool catches = view.mode == UserMode::catching;
    const Rect& panel = catches ? picture.layout.throw_panel_catching : picture.layout.throw_panel;
    if (locked > 0) lock_tag(picture, throwing, panel, in_use);
    if (in_use) power_ring(picture, throwing, panel);

    constexpr float INSET = 20;
    const float room = panel.size.x - 2 * INSET;
    Canvas& canvas = picture.canvas;
    canvas.rounded(panel, glass(0.92f), 14, white(0.28f), 1);
    Line title(locked > 0 ? i18n::translated("송구") + " → " + i18n::translated(base_name(locked))
                          : i18n::translated("송구 힘"),
               picture.screen.legible(22), ui_kit::bold(), false);
    title.fit(room - 80).draw(canvas, panel.position + Vec2(INSET, 36), ui_kit::WHITE);
    Line(format("%.0f%%", power * 100), picture.screen.legible(25), ui_kit::black(), false)
        .draw(canvas, panel.position + Vec2(panel.size.x - INSET, 37), ui_kit::ACCENT.lightened(0.25f), Align::end);
    meter(canvas, {panel.position + Vec2(INSET, 54), {room, 22}}, power, in_use);
    Line(released     ? "놓은 힘"
         : loading    ? "놓으면 송구"
         : locked > 0 ? "베이스 고정됨 · 꾹 눌러 송구"
                      : "베이스를 바라보면 고정",
         picture.screen.legible(17))
        .fit(room)
        .draw(canvas, panel.position + Vec2(INSET, 111), ui_kit::MUTED);
}

}  // namespace match_graphics
