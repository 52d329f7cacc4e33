#include "scripts/practice/pitch_aim.h"

#include "engine/visual/view.h"
#include "scripts/ball/pitch_physics.h"
#include "scripts/platform/ui_kit.h"
#include "scripts/practice/pitching.h"

using namespace engine;

static constexpr double RELEASE_STANDS = 0.9;  // s after the ball has left

PitcherView view_of(Pitching& rig, bool resting) {
    using Phase = Pitching::Phase;
    const bool ready = rig.phase == Phase::ready, winds_up = rig.phase == Phase::windup;
    const Pitching::Delivery& delivery = rig.delivery;
    const bool tapped = !ready && std::isfinite(delivery.timing);
    PitcherView view{.shows = ready || winds_up || resting,
                     .can_aim = ready && !resting && !rig.frozen,
                     .aim = rig.aim,
                     .swayed = rig.effective_aim(),
                     .stamina = rig.stamina,
                     .control_radius = rig.control_radius(),
                     .now = winds_up && !tapped && rig.in_release_window(),
                     .too_early = winds_up && !tapped && rig.input_hint > 0,
                     .path = {}, .release = {}};
    if (!resting) {
        for (const DVec3& point : rig.preview_trajectory()) view.path.emplace_back(point);
    }
    timing_ring::Release& release = view.release;
    const double since_launch = rig.released() ? rig.clock - delivery.launch_clock : 0;
    release.shown = ready || winds_up || since_launch < RELEASE_STANDS;
    release.winding_up = winds_up;
    release.tapped = tapped;
    release.countdown = ready    ? Pitching::RELEASE
                        : tapped ? Pitching::RELEASE - delivery.release_at
                                 : Pitching::RELEASE - rig.clock;
    release.window = pitch_physics::timing_window(ready ? rig.full : delivery.full);
    if (tapped) release.timing = rig.release_timing();
    release.age = tapped ? rig.clock - delivery.release_at : since_launch;
    return view;
}

// --- aiming

using namespace pitch_physics;

static constexpr DVec2 MIDDLE(0, (PitchAim::LOW + PitchAim::HIGH) / 2);
static constexpr Color CREAM = ui_kit::rgb(0xe7d5b4), TIRED = ui_kit::rgb(0xf18863);
static constexpr Vec2 LEAST_AREA(240, 270);

PitchAim::PitchAim() {
    began.connect(*this, [this](const Touch& touch) {
        _finger = touch.at - position();
        if (!touch.from_finger) _drag(touch);
    });
    moved.connect(*this, [this](const Touch& touch) { _drag(touch); });
    ended.connect(*this, [this](const Touch&) { _finger.reset(); });
}

bool PitchAim::has_point(const Vec2& own_point) const { return _view.can_aim && area().contains(own_point); }

void PitchAim::show(PitcherView view) {
    _view = std::move(view);
    request_redraw();
}

const Camera* PitchAim::_camera() const {
    const View* const view = View::of(*this);
    return view ? view->camera() : nullptr;
}

std::optional<Vec2> PitchAim::seen_at(const DVec2& course) const {
    const Camera* camera = _camera();
    const Vec3 point(course.x, course.y, 0);
    if (!camera || camera->is_behind(point)) return {};
    return to_local(camera->to_screen(point));
}

std::optional<DVec2> PitchAim::course_at(const Vec2& own_point) const {
    const Camera* camera = _camera();
    if (!camera) return {};
    const Camera::Ray ray = camera->ray(to_view(own_point));
    if (std::abs(ray.direction.z) < 0.0001f) return {};
    const float distance = -ray.origin.z / ray.direction.z;
    if (distance <= 0) return {};
    const Vec3 hit = ray.origin + ray.direction * distance;
    return DVec2(clamp(double(hit.x), -X, X), clamp(double(hit.y), LOW, HIGH));
}

Rect PitchAim::area() const {
    const Rect screen({0, 0}, size());
    const auto middle = seen_at(MIDDLE), low = seen_at({-X, LOW}), high = seen_at({X, HIGH});
    if (!middle || !low || !high || !screen.contains(*middle)) return {};
    const Vec2 wide = glm::max(glm::abs(*high - *low), LEAST_AREA);
    return Rect(*middle - wide / 2.0f, wide).intersected(screen);
}

Vec2 PitchAim::gain() const {
    const Rect taken = area();
    const auto left = seen_at({-X, MIDDLE.y}), right = seen_at({X, MIDDLE.y}), low = seen_at({0, LOW}),
               high = seen_at({0, HIGH});
    if (!taken.has_area() || !left || !right || !low || !high) return Vec2(1);
    return glm::clamp(Vec2(std::abs(right->x - left->x), std::abs(high->y - low->y)) / taken.size, 0.05f, 1.0f);
}

void PitchAim::_drag(const Touch& touch) {
    if (!_finger || !_view.can_aim) return;
    const Vec2 at = touch.at - position(), by = at - std::exchange(*_finger, at);
    std::optional<DVec2> course;
    if (!touch.from_finger) {
        course = course_at(at);
    } else if (const auto mark = seen_at(_view.aim)) {
        course = course_at(*mark + by * gain());
    }
    if (!course) return;
    _view.aim = *course;  // several motions may come before the next picture
    aimed.emit(*course);
}

// --- its picture

void PitchAim::draw(Canvas& canvas) {
    const auto target = seen_at(_view.swayed);
    if (_view.shows && target && seen_at({-ZONE_HALF_WIDTH, ZONE_LOW}) && seen_at({ZONE_HALF_WIDTH, ZONE_HIGH})) {
        const Color color = _view.stamina < 35 ? TIRED : CREAM;
        _draw_zone(canvas);
        _draw_path(canvas, color);
        _draw_control(canvas, color);
        if (const auto set = seen_at(_view.aim); set && glm::distance(*set, *target) > 3) {
            canvas.line(*set, *target, color.with_alpha(0.4f), 1.5f);
            canvas.circle(*set, 2, color.with_alpha(0.7f));
        }
        canvas.circle(*target, 10, color.with_alpha(0.14f));
        canvas.ring(*target, 10, color, 2);
        canvas.circle(*target, 2, color);
        if (_finger) _draw_magnifier(canvas);
    }
    if (const Camera* camera = _camera())
        timing_ring::paint_release(
            canvas, timing_ring::place(*this, *camera, Vec3(_view.swayed.x, _view.swayed.y, 0)), _view.release);
}

// Nine cells, from corner to corner.
static void paint_cells(Canvas& canvas, const std::array<Vec2, 4>& corners, float width) {
    const auto between = [](const Vec2& a, const Vec2& b, int third) { return a + (b - a) * (float(third) / 3); };
    for (int third = 1; third < 3; ++third) {
        canvas.line(between(corners[0], corners[1], third), between(corners[3], corners[2], third),
                    ui_kit::white(0.2f), width);
        canvas.line(between(corners[0], corners[3], third), between(corners[1], corners[2], third),
                    ui_kit::white(0.2f), width);
    }
    canvas.polyline(corners, {0, 0, 0, 0.3f}, width * 2.6f, true);
    canvas.polyline(corners, ui_kit::white(0.7f), width * 1.5f, true);
}

void PitchAim::_draw_zone(Canvas& canvas) const {
    std::array<Vec2, 4> corners;
    const std::array<DVec2, 4> courses{{{-ZONE_HALF_WIDTH, ZONE_LOW}, {ZONE_HALF_WIDTH, ZONE_LOW},
                                        {ZONE_HALF_WIDTH, ZONE_HIGH}, {-ZONE_HALF_WIDTH, ZONE_HIGH}}};
    for (size_t i = 0; i < corners.size(); ++i) corners[i] = seen_at(courses[i]).value_or(Vec2(0.0f));
    paint_cells(canvas, corners, 1);
}

void PitchAim::_draw_path(Canvas& canvas, const Color& color) const {
    const Camera* camera = _camera();
    std::vector<Vec2> points;
    for (const Vec3& point : _view.path) {
        if (!camera->is_behind(point)) points.push_back(to_local(camera->to_screen(point)));
    }
    if (points.size() < 2) return;
    canvas.polyline(points, color.with_alpha(0.13f), 7);
    canvas.polyline(points, color.with_alpha(0.7f), 1.8f);
    Vec2 last = points.front();
    for (size_t i = 3; i + 1 < points.size(); i += 5) {  // arrowheads along it; far off they would lie on each other
        const Vec2 step = points[i + 1] - points[i];
        if (glm::length(step) < 0.5f || glm::distance(points[i], last) < 16) continue;
        last = points[i];
        const Vec2 way = glm::normalize(step), across(-way.y, way.x), back = points[i] - way * 7.0f;
        canvas.polyline({back + across * 3.0f, points[i], back - across * 3.0f}, color.with_alpha(0.7f), 1.8f);
    }
}

// Where the ball may go, as well as he throws now.
void PitchAim::_draw_control(Canvas& canvas, const Color& color) const {
    constexpr size_t STEPS = 32;
    if (_view.control_radius <= 0) return;
    std::array<Vec2, STEPS> circle;
    for (size_t i = 0; i < STEPS; ++i) {
        const double angle = TAU * double(i) / STEPS;
        const auto at = seen_at(_view.swayed + _view.control_radius * DVec2(std::cos(angle), std::sin(angle)));
        if (!at) return;
        circle[i] = *at;
    }
    canvas.polygon(circle, color.with_alpha(0.06f));
    for (size_t i = 0; i < STEPS; i += 2) canvas.line(circle[i], circle[(i + 1) % STEPS], color.with_alpha(0.6f), 1.5f);
}

// Over the finger, which hides the zone itself.
void PitchAim::_draw_magnifier(Canvas& canvas) const {
    constexpr Vec2 BOX(210, 230), ZONE(134, 180), INSET(38, 22);
    const Vec2 corner(clamp(_finger->x - BOX.x / 2, 12.0f, std::max(12.0f, size().x - BOX.x - 12)),
                      clamp(_finger->y - BOX.y - 74, 130.0f, std::max(130.0f, size().y - BOX.y - 12)));
    const Rect box(corner, BOX), zone(corner + INSET, ZONE);
    canvas.rounded(box, ui_kit::NAVY_GLASS, 12, ui_kit::white(0.22f), 1);
    const Vec2 low = zone.end(), high = zone.position;
    paint_cells(canvas, {Vec2(high.x, low.y), low, Vec2(low.x, high.y), high}, 1);
    const Vec2 share((_view.aim.x + ZONE_HALF_WIDTH) / (2 * ZONE_HALF_WIDTH),
                     (ZONE_HIGH - _view.aim.y) / (ZONE_HIGH - ZONE_LOW));
    const Rect room = box.grown(-8);
    const Vec2 at = glm::clamp(zone.position + share * zone.size, room.position, room.end());
    canvas.ring(at, 11, CREAM, 2);
    canvas.circle(at, 6, CREAM);
}
