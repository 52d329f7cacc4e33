// Where things are that a player on the field does not see, or would look for: bags, the falling ball, the dugout.
#include "engine/core/text.h"
#include "scripts/ball/bags.h"
#include "scripts/fielding/border_mark.h"
#include "scripts/fielding/catch_ring.h"
#include "scripts/hud/match_ink.h"
#include "scripts/platform/fitted_screen.h"

using namespace engine;
using namespace match_ink;
using ui_kit::white;

namespace match_graphics {

static constexpr Color ARROW = ui_kit::ACCENT;

void on_base_tag(const MatchPicture& picture) {
    const int base = picture.view.on_base;
    if (base < 1 || base > 4) return;
    constexpr float GAP = 8;
    const Rect above = pitcher_line_box(picture);
    const float unit = growth(picture, 18);
    Rect tag(picture.layout.on_base.position, picture.layout.on_base.size * unit);
    tag.position.y = std::max(tag.position.y, (above.has_area() ? above : picture.layout.score).end().y + GAP);
    picture.canvas.rounded(tag, glass(0.78f), 8, ui_kit::BALL.with_alpha(0.65f), 1);
    Line(base == HOME ? "홈 밟는 중" : format("%d루 밟는 중", base), 18 * unit)
        .fit(tag.size.x - 20)
        .draw_in(picture.canvas, tag, white(1));
}

// --- ways

// As on a compass held flat: ahead is up.
static Vec2 compass(const Camera& camera, const Vec3& to) {
    const Vec3 way = camera.world_transform().inverse() * to;
    const Vec2 flat(way.x, way.z);
    return glm::length(flat) > 0.001f ? glm::normalize(flat) : Vec2(0, -1);
}

static std::string base_name(int base) { return base == HOME ? "홈" : format("%d루", base); }

// Where he has to turn first.
static const char* turn_to(const Vec2& way) {
    constexpr float AHEAD = 0.42f, BEHIND = 0.7f;  // of the unit circle: 25 degrees aside; 45 behind
    if (way.y > BEHIND) return "뒤로  ";
    if (std::abs(way.x) < AHEAD) return "";
    return way.x > 0 ? "오른쪽으로  " : "왼쪽으로  ";
}

static void dugout_pin(Canvas& canvas, const Vec2& at) {
    for (const auto& [color, width] : {std::pair(black(0.4f), 5.0f), {ARROW.lightened(0.2f), 2.5f}}) {
        canvas.ring(at, 12, color, width);
        canvas.line(at + Vec2(0, 12), at + Vec2(0, 24), color, width);
    }
}

void way_card(const MatchPicture& picture) {
    const std::optional<MatchView::Way>& way = picture.view.way;
    const Camera* camera = picture.screen.camera();
    if (!way || !camera) return;
    const bool to_dugout = way->base == 0;
    const float unit = growth(picture, 17);
    const Vec2 size = (to_dugout ? Vec2(250, 70) : Vec2(328, 76)) * unit;
    const Rect card({(picture.screen.size().x - size.x) / 2, picture.screen.size().y - 150}, size);
    Canvas& canvas = picture.canvas;
    canvas.rounded(card, {0.06f, 0.06f, 0.065f, to_dugout ? 0.76f : 0.72f}, 12, ui_kit::rgb(0x70634b), 1);
    const Vec2 needle(card.position.x + 38 * unit, card.centre().y);
    const Vec2 aside = compass(*camera, way->to);
    arrow(canvas, needle, aside, ARROW.lightened(0.15f), 18 * unit, 12 * unit, 11 * unit, 6 * unit);
    const float left = 76 * unit, room = size.x - left - 14;
    const std::string goal = to_dugout ? "덕아웃 입구" : (way->awarded ? "밟을 곳 " : "다음 ") + base_name(way->base);
    Line(goal, 21 * unit).fit(room).draw(canvas, card.position + Vec2(left, size.y / 2 - 3 * unit), ui_kit::WHITE);
    Line(format("%s%.0f m", turn_to(aside), way->distance), 17 * unit)
        .fit(room)
        .draw(canvas, card.position + Vec2(left, size.y / 2 + 21 * unit), ui_kit::MUTED);
    const std::optional<Vec2> seen = picture.screen.seen_at(*camera, way->to + Vec3(0, 0.3f, 0));
    const float lowest = std::min(picture.screen.size().y - 160, captions_begin(picture) - 12);
    if (!seen || !Rect(100, 100, picture.screen.size().x - 200, lowest - 100).contains(*seen)) return;
    if (to_dugout) dugout_pin(canvas, *seen);
    else border_mark::pin(canvas, *seen, base_name(way->base), ui_kit::WHITE);
}

// --- a fly

namespace {
struct Edge {
    Vec2 at, way;
};
}  // namespace

// Where the border is met on the way to it.
static Edge edge_towards(const MatchPicture& picture, const Camera& camera, const Vec3& spot, const Rect& frame) {
    const Vec3 own = camera.world_transform().inverse() * spot;
    Vec2 way(own.x, -own.y);
    if (camera.is_behind(spot)) way = {std::abs(own.x) > 0.1f ? std::copysign(0.6f, own.x) : 0.0f, 1};
    else if (glm::length(way) < 0.001f) way = *picture.screen.seen_at(camera, spot) - frame.centre();
    way = glm::length(way) > 0.001f ? glm::normalize(way) : Vec2(0, 1);
    const Vec2 reach = frame.size / 2.0f / glm::max(glm::abs(way), Vec2(1e-4f));
    return {frame.centre() + way * std::min(reach.x, reach.y), way};
}

void landing_guide(const MatchPicture& picture) {
    const MatchView& view = picture.view;
    const Camera* camera = picture.screen.camera();
    if (view.mode != UserMode::fielding || view.phase != MatchPhase::live || !view.landing || view.has_ball || !camera)
        return;
    const Vec3 spot = *view.landing, off = spot - camera->world_position();
    const float distance = std::hypot(off.x, off.z);
    const Vec2 size = picture.screen.size();
    const float lowest = std::min(size.y - 140, captions_begin(picture) - 44);
    const Rect frame(70, 110, size.x - 140, lowest - 110);
    const std::optional<Vec2> seen = picture.screen.seen_at(*camera, spot);
    Canvas& canvas = picture.canvas;
    if (seen && frame.contains(*seen)) {
        if (distance > 2)
            Line(format("%.0f m", distance), picture.screen.legible(19), ui_kit::bold(), false)
                .draw(canvas, *seen + Vec2(0, 28), ui_kit::WHITE, Align::middle, 4);
        return;
    }
    const Rect above_thumbs(frame.position, {frame.size.x, std::min(frame.size.y, size.y - 450)});
    const Edge edge = edge_towards(picture, *camera, spot, above_thumbs);
    canvas.circle(edge.at, 30, glass(0.8f));
    canvas.ring(edge.at, 30, CLAY, 3);
    arrow(canvas, edge.at, edge.way, CLAY, 22, 14, 9, 6);
    const Line words((seen ? "낙구 " : "뒤로 ") + format("%.0f m", distance), picture.screen.legible(18));
    const float half = words.width() / 2;
    Vec2 place = edge.at - edge.way * Vec2(half + 44, 56);  // clear of the circle on every side
    constexpr float RING = 75;                              // that tells when to catch
    const Vec2 from_middle = glm::abs(place - picture.screen.whole_view().centre());
    if (from_middle.x < half + RING && from_middle.y < RING)
        place = edge.at + Vec2(std::copysign(half + 44, edge.way.x), 0);
    words.draw(canvas, {clamp(place.x, half + 12, size.x - half - 12), place.y + 6}, ui_kit::WHITE, Align::middle, 4);
}

// --- the eye

void crosshair(const MatchPicture& picture) {
    const Vec2 middle = picture.screen.whole_view().centre();
    if (picture.view.mode == UserMode::running && picture.mouse_captured)
        picture.canvas.circle(middle, 3, white(0.85f));
    if (picture.view.mode != UserMode::fielding) return;
    constexpr Color LIGHT(1, 0.98f, 0.92f);
    for (const auto& [color, dot, width] : {std::tuple(glass(0.85f), 4.0f, 4.0f), {LIGHT, 2.1f, 1.6f}}) {
        picture.canvas.circle(middle, dot, color);
        for (const Vec2 way : {Vec2(1, 0), {-1, 0}, {0, 1}, {0, -1}})
            picture.canvas.line(middle + way * 7.0f, middle + way * 13.0f, color, width);
    }
}

void catch_timing(const MatchPicture& picture) {
    const MatchView& view = picture.view;
    if (view.mode != UserMode::fielding) return;
    catch_ring::draw_feedback(picture.canvas, view.catch_timing);
    const Camera* camera = picture.screen.camera();
    if (!view.ball || !camera) return;
    if (const std::optional<Vec2> at = picture.screen.seen_at(*camera, *view.ball))
        catch_ring::draw(picture.canvas, view.catch_timing, *at, glm::distance(camera->world_position(), *view.ball));
}

// --- about the thumb

void thumb_arc(const MatchPicture& picture) {
    const MatchView& view = picture.view;
    const Vec2 corner = picture.screen.size();
    if (!view.duel && (view.mode == UserMode::pitching || view.mode == UserMode::fielding)) {
        constexpr int DASHES = 22;
        const float size = picture.layout.of(MatchButton::catch_ball, view).rect.size.x / 196, quarter = float(PI) / 2;
        for (int i = 0; i < DASHES; ++i) {
            const float from = float(PI) + quarter * (float(i) + 0.15f) / DASHES;
            picture.canvas.arc(corner, 440 * size, from, from + quarter * 0.4f / DASHES, white(0.16f), 2);
        }
    }
    for (const MatchButton main :
         {MatchButton::catch_ball, MatchButton::throw_ball, MatchButton::pitch, MatchButton::slide_to_base}) {
        if (!picture.faces[main].shown) continue;
        const MatchLayout::Place& place = picture.layout.of(main, view);
        picture.canvas.ring(place.rect.centre(), place.rect.size.x / 2 + 5, white(0.18f * place.opacity), 8);
    }
}

}  // namespace match_graphics
