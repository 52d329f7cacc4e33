/*
 * Decides each frame whether the ball gets a ring, an arrow or no mark, then paints that. _locate
 * does all the deciding and leaves its result in members; draw only reads them, so a mark changes
 * through frame_step alone.
 */
#include "scripts/ball/ball_locator.h"

#include "engine/visual/view.h"
#include "scripts/ball/baseball.h"

using namespace engine;

constexpr float AT_HAND = 1.4f;  // m: nobody needs to be told where that ball is

BallLocator::BallLocator(std::string node_name) : Control(std::move(node_name)) {
    pointer_use = PointerUse::ignore;
    set_frame_priority(101);     // after the ball has found its place
    set_frame_steps(true);
}

void BallLocator::frame_step(double dt) {
    const Shown before = _shown;
    _gives_way = std::max(0.0, _gives_way - dt);
    _locate();
    // The second condition gives one more redraw after a mark ends, to wipe it off.
    if (_shown != Shown::nothing || before != Shown::nothing) request_redraw();
}

void BallLocator::_locate() {
    _shown = Shown::nothing;
    const View* view = View::of(*this);
    const Camera* camera = view ? view->camera() : nullptr;
    if (!camera || !ball || !ball->visible_in_tree() || !ball->live || _gives_way > 0) return;
    const Vec3 world = ball->world_position(), local = camera->eye().inverse() * world;
    if (glm::length(local) < AT_HAND) return;

    const Vec2 screen = size(), centre = screen * 0.5f, aside(local.x, -local.y);
    const bool behind = camera->is_behind(world);
    const Rect safe(screen * Vec2(0.07f, 0.14f), screen * Vec2(0.86f, 0.65f));
    // Behind the camera to_screen would mirror the point, so the offset in the camera's frame
    // gives the side instead, with y turned over because screens count downwards.
    _point = behind ? centre + aside : camera->to_screen(world);
    if (!behind && safe.contains(_point)) {
        _shown = Shown::ring;
        _radius = clamp(0.009f * std::min(screen.x, screen.y), 7.0f, 11.0f);
        return;
    }
    _shown = Shown::arrow;
    const Vec2 way = behind ? aside : _point - centre;
    _direction = glm::dot(way, way) < 0.001f ? Vec2(1, 0) : glm::normalize(way);
    // Distance along the arrow to each pair of edges; the nearer one wins. With half sizes 100 and
    // 50 and direction (0.8, 0.6) that is 125 and 83.3, so the arrow sits at (66.7, 50) from the
    // middle, on the lower edge.
    const Vec2 reach = safe.size * 0.5f / glm::max(glm::abs(_direction), Vec2(0.0001f));
    _point = safe.centre() + _direction * std::min(reach.x, reach.y);
}

void BallLocator::draw(Canvas& canvas) {
    if (_shown == Shown::ring) {
        canvas.ring(_point, _radius, {0, 0, 0, 0.55f}, 3.5f);
        canvas.ring(_point, _radius, {1, 0.87f, 0.54f, 0.8f}, 1.4f);
    } else if (_shown == Shown::arrow) {
        const Vec2 d = _direction, p(-d.y, d.x);
        const std::array<Vec2, 4> dart{_point + d * 11.0f, _point - d * 8.0f + p * 7.0f, _point - d * 5.0f,
                                       _point - d * 8.0f - p * 7.0f};
        canvas.polygon(dart, {0.93f, 0.77f, 0.37f, 0.88f});
        canvas.polyline(dart, {0, 0, 0, 0.7f}, 2, true);
    }
}
