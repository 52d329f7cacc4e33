/*
 * Carries one ball through flight, being held and being hidden, and draws it. launch starts a
 * flight that advance steps through ball_physics, sending bounces and wall hits on as signals;
 * hold swaps the flight for a short glide onto a holder, and hide_ball ends either. frame_step
 * moves no flight on: it sizes the ball and lays shadow and trail by the position that advance
 * left. The meshes are made in on_enter_tree and used elsewhere without a check, so the node must
 * enter the tree before it is launched, held or marked.
 */
#include "scripts/ball/baseball.h"

#include <algorithm>

#include "engine/visual/view.h"
#include "scripts/ball/ball_locator.h"

using namespace engine;

constexpr float CAPTURE_REACH = 0.16f;                         // m, longest glide onto a holder
constexpr double CAPTURE_TIME = 0.06;                          // s
constexpr float OVER_FINGERS = 0.06f;                          // m: a ball that rolls in, not through the leather
constexpr double READABLE = 5, MOST_ENLARGED = 2.4;            // px across; times its size
constexpr double TRAIL_SPEED = 9;                              // m/s

void Baseball::on_enter_tree() {
    name = "Baseball";
    // On a second entry the meshes exist already; returning here also keeps the ball's state,
    // which hide_ball below would reset.
    if (_ball) return;
    const auto part = [this](const char* part_name, Surface surface, std::shared_ptr<Material> material,
                             bool on_ground) -> MeshInstance* {
        surface.material = std::move(material);
        auto& made = make<MeshInstance>(part_name, Mesh::of(std::move(surface)));
        made.shadows = ShadowMode::off;
        // Shadow, marker and trail are given world coordinates later, so they must not follow the
        // ball's own transform.
        made.set_top_level(on_ground);
        return &made;
    };
    _leather = std::make_shared<ShaderMaterial>("baseball");
    _ball = part("Ball", shapes::sphere(float(RADIUS), 24, 12), _leather, false);
    _ball->layers = layers::world | layers::first_person;
    _shade = std::make_shared<ShaderMaterial>("ball_shadow");
    _ring = std::make_shared<ShaderMaterial>("landing_marker");
    _shade->blend = _ring->blend = Blend::alpha;
    _shadow = part("Shadow", shapes::flat_quad(1, 1), _shade, true);
    _marker = part("LandingMarker", shapes::flat_quad(1, 1), _ring, true);
    _marker->set_scale(Vec3(2.6f));

    auto air = std::make_shared<StandardMaterial>();
    // _update_trail writes the fade into the vertex alphas, so the material has to read vertex
    // colours and blend.
    air->unshaded = air->vertex_color = true;
    air->blend = Blend::alpha;
    air->cull = Cull::none;
    Surface strip;
    strip.strip = true;
    _ribbon = part("Trail", std::move(strip), air, true);

    make<CanvasLayer>("BallOverlay", 2).make<BallLocator>("BallLocator").ball = this;
    set_frame_priority(100);
    set_frame_steps(true);
    hide_ball();
}

Camera* Baseball::_camera() const {
    if (view_camera) return view_camera.get();
    const View* view = View::of(*this);
    return view ? view->camera() : nullptr;
}

void Baseball::launch(const DVec3& from, const DVec3& velocity) {
    state = ball_physics::make_state(from, velocity);
    live = true;
    holder = nullptr;
    set_world_position(Vec3(from));
    // Starts equal to the new position, so whoever compares the two sees no jump from where the
    // ball was before.
    previous_position = Vec3(from);
    _clear_trail();
    visible = _ball->visible = _shadow->visible = true;
}

void Baseball::deflect(const DVec3& velocity) {
    state.v = velocity;
    // A ball that rolled or lay still moves freely again.
    state.rolling = state.stopped = false;
}

// The getter is called at once, so it must not be empty. A hidden ball stays hidden, as visible is
// not turned on here.
void Baseball::hold(Holder getter) {
    live = false;
    holder = std::move(getter);
    const Vec3 off = limit_length(world_position() - holder(), CAPTURE_REACH);
    // The lift to OVER_FINGERS can make the offset too long again, hence the second limit: (0.16,
    // 0, 0) becomes (0.16, 0.06, 0), 0.171 m long, and is cut back to about (0.150, 0.056, 0).
    capture_from = limit_length({off.x, std::max(off.y, OVER_FINGERS), off.z}, CAPTURE_REACH);
    capture_t = 0;
    _clear_trail();
    _shadow->visible = false;
}

void Baseball::hide_ball() {
    live = false;
    holder = nullptr;
    visible = _shadow->visible = _marker->visible = false;
    _clear_trail();
}

void Baseball::show_marker(const Vec3& at) {
    // The marker lies 12 mm above the ground and the shadow 8 mm, so that they do not flicker
    // against the ground or each other.
    _marker->set_position({at.x, float(ball_physics::ground_height(at.x, at.z)) + 0.012f, at.z});
    _marker->visible = true;
    marker_time = 0;
}

void Baseball::hide_marker() { _marker->visible = false; }

std::optional<Vec3> Baseball::marker() const {
    return _marker->visible ? std::optional(_marker->position()) : std::nullopt;
}

// A ball neither live nor held stays where it is. A held one gains dt / CAPTURE_TIME of its glide,
// a third for 0.02 s.
void Baseball::advance(double dt) {
    previous_position = world_position();
    if (!live) {
        if (!holder) return;
        capture_t = std::min(1.0, capture_t + dt / CAPTURE_TIME);
        return _follow_holder();
    }
    const BallEvents events = ball_physics::step(state, dt);
    // The node moves before the signals go out, so a listener finds the ball where the step ended,
    // while event.at tells where it struck.
    set_world_position(Vec3(state.p));
    for (const BallEvent& event : events) {
        if (event.kind == BallEvent::bounce) bounced.emit(Vec3(event.at), event.speed, event.dirt);
        if (event.kind == BallEvent::wall) hit_wall.emit(Vec3(event.at));
    }
}

void Baseball::_follow_holder() {
    // The caught offset shrinks from all of it at capture_t 0 through half at 0.5 to nothing at 1.
    set_world_position(holder() + capture_from * float(1 - smoothstep(0, 1, capture_t)));
}

void Baseball::frame_step(double dt) {
    // The holder may have moved since the last advance. Only the place is renewed here; capture_t
    // waits for advance.
    if (!live && holder) _follow_holder();
    if (!visible) return;
    const Camera* camera = _camera();
    const Vec3 at = world_position();
    // Without a camera the 1 m stays below every distance threshold here, so the ball gets neither
    // boost nor glow.
    const double distance = camera ? glm::length(at - camera->world_position()) : 1;

    double visual = 1;
    if (camera && live) {
        const View* view = View::of(*camera);
        const double height = std::max(1, view ? view->size.y : 1);
        const double metres_a_pixel = 2 * distance * std::tan(camera->fov * PI / 360) / height;
        const double pixels = 2 * RADIUS / std::max(metres_a_pixel, 1e-6);
        // A ball 4 px across is drawn 1.25 times its size; one of 2 px would need 2.5 and gets
        // 2.4.
        visual = clamp(READABLE / std::max(pixels, 0.01), 1.0, MOST_ENLARGED);
    }
    const bool boost = highlight && live && distance > 4;
    // The boost grows from nothing at 4 m to 60 percent at 20 m, 30 percent at 12 m, and
    // multiplies the enlargement above: 2.4 * 1.6 = 3.84 at most.
    _ball->set_scale(Vec3(float(visual * (boost ? 1 + 0.6 * smoothstep(4, 20, distance) : 1))));
    _leather->set("glow", boost ? 1.0f : live ? float(0.45 * smoothstep(14, 45, distance)) : 0.0f);

    if (live) {
        const double ground = ball_physics::ground_height(at.x, at.z), height = std::max(0.0, at.y - ground);
        // Higher balls throw a wider, fainter shadow: at 10 m the size is 0.46, and the strength,
        // 0.6 / 5.5 = 0.109, is held at 0.12.
        const float size = float(0.11 + 0.035 * height);
        _shadow->set_transform(
            {Basis(Vec3(size, 0, 0), Vec3(0, 1, 0), Vec3(0, 0, size)), {at.x, float(ground) + 0.008f, at.z}});
        _shade->set("strength", float(clamp(0.6 / (1 + 0.45 * height), 0.12, 0.6)));
        _update_trail(camera, visual);
    }
    if (_marker->visible) {
        marker_time += dt;
        _ring->set("pulse", float(marker_time));
    }
}

void Baseball::_clear_trail() {
    _trail.clear();
    _ribbon->visible = false;
}

// Keeps the newest stretch of a path, of the given length.
static void clip_path(std::vector<Vec3>& path, double length) {
    double walked = 0;
    for (size_t i = 1; i < path.size(); ++i) {
        const double part = glm::length(path[i] - path[i - 1]);
        // Points that coincide would make the division below fail.
        if (part < 1e-6) continue;
        if (walked + part >= length) {
            // The cut falls inside this part: with length 1, 0.8 walked and a part of 0.5, the
            // path ends 0.4 of the way along it.
            path[i] = lerp(path[i - 1], path[i], (length - walked) / part);
            path.resize(i + 1);
            return;
        }
        walked += part;
    }
}

void Baseball::_update_trail(const Camera* camera, double visual) {
    _ribbon->visible = false;
    if (!camera || glm::length(state.v) <= TRAIL_SPEED) return _trail.clear();
    const Vec3 at = world_position();
    // Frames can come between two advances; a ball that has not moved adds no second point.
    if (_trail.empty() || glm::length(_trail.front() - at) > 0.001f) _trail.insert(_trail.begin(), at);
    clip_path(_trail, TRAIL_LENGTH);
    if (_trail.size() < 2) return;

    const Transform eye = camera->eye();
    const float clear = std::max(camera->near_plane + 0.15f, 0.35f);
    double nearest = std::numeric_limits<double>::infinity();
    for (const Vec3& point : _trail) {
        // The camera looks along its negative third axis, so the negated product is the depth in
        // front of it. One point too near drops the whole trail.
        if (-(glm::dot(point - eye.origin, eye.basis[2])) < clear)
            return _trail.clear();  // not through the viewer's face
        nearest = std::min(nearest, double(glm::length(point - eye.origin)));
    }
    const double proximity = smoothstep(0.8, 2.0, nearest);
    if (proximity <= 0.001) return;

    Surface& strip = _ribbon->mesh->surfaces[0];
    strip.positions.clear();
    strip.colors.clear();
    const size_t last = _trail.size() - 1;
    for (size_t i = 0; i <= last; ++i) {
        // Direction of the path from the neighbours on both sides; an end point stands in for its
        // own missing neighbour. Crossed with the way to the eye it gives the side on which the
        // ribbon faces the camera.
        const Vec3 along = _trail[i ? i - 1 : 0] - _trail[std::min(i + 1, last)];
        const Vec3 across = glm::cross(along, glm::normalize(eye.origin - _trail[i]));
        // Where the path runs straight at the eye the cross product vanishes, and the camera's own
        // sideways axis takes over.
        const Vec3 side = glm::dot(across, across) <= 1e-6f ? eye.basis[0] : glm::normalize(across);
        // Width and opacity both run out towards the oldest point: 1, 0.5, 0 for three points.
        const double fade = 1 - double(i) / double(last);
        const Vec3 out = side * float(RADIUS * std::min(visual, 1.8) * 0.62 * fade);
        strip.positions.insert(strip.positions.end(), {_trail[i] + out, _trail[i] - out});
        strip.colors.insert(strip.colors.end(), 2, {1, 1, 1, float(0.4 * fade * proximity)});
    }
    _ribbon->mesh->surfaces_changed();
    _ribbon->visible = true;
}
