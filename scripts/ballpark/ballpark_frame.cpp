// The order of the build, and the frame that all its steps share.

#include "engine/physics/static_shapes.h"
#include "engine/ui/label3d.h"
#include "scripts/ball/ball_physics.h"
#include "scripts/ballpark/ballpark.h"

using namespace engine;

double wrap_degrees(double angle) { return wrap_angle(angle * PI / 180) * 180 / PI; }

void Ballpark::_build_field(const std::string& park_id) {
    rng.reseed(20261028);
    _select_park(park_id);
    _materials();
    _begin_architecture();
    _lighting();
    _ground();
    _diamond();
    _boundary();
}

void Ballpark::_build_venue() {
    _park_stands();
    _dugouts();
    _scoreboard();
    _surroundings();
    _finish_architecture();
    _seats_and_crowds();
}

double Ballpark::_radius(double angle) const {
    const double a = angle * PI / 180;
    return stadium_definitions::radius(std::sin(a), -std::cos(a));
}

Vec3 Ballpark::_point(double angle) const {
    const double a = angle * PI / 180;
    return Vec3(DVec3(std::sin(a), 0, -std::cos(a)) * _radius(angle));
}

Vec3 Ballpark::_outward(double angle) const {
    const Vec3 along = glm::normalize(_point(angle + 0.35) - _point(angle - 0.35));
    return {along.z, 0, -along.x};
}

Vec3 Ballpark::_edge(double angle, double offset, double y) const {
    const Vec3 at = _point(angle) + _outward(angle) * float(offset);
    return {at.x, float(y), at.z};
}

double Ballpark::_yaw(double angle) const {
    const Vec3 out = _outward(angle);
    return std::atan2(out.x, out.z);
}

Vec3 Ballpark::dugout_center(bool away) const { return _edge(away ? DUGOUT_AWAY_ANGLE : DUGOUT_HOME_ANGLE, 3.2); }

static int ring_steps(double a0, double a1) { return std::max(1, int(std::ceil(std::abs(a1 - a0) / 1.5))); }

void Ballpark::_ring(std::string_view key, double a0, double a1, double offset0, double offset1, double y0, double y1,
                     Vec3 normal, const Color& tint) {
    const int steps = ring_steps(a0, a1);
    for (int i = 0; i < steps; ++i) {
        const double l = lerp(a0, a1, double(i) / steps), r = lerp(a0, a1, double(i + 1) / steps);
        build->quad(key, _edge(l, offset0, y0), _edge(r, offset0, y0), _edge(r, offset1, y1), _edge(l, offset1, y1),
                    normal, tint);
    }
}

void Ballpark::_wall_ring(std::string_view key, double a0, double a1, double offset, double bottom, double top,
                          const Color& tint) {
    const int steps = ring_steps(a0, a1);
    for (int i = 0; i < steps; ++i) {
        const double l = lerp(a0, a1, double(i) / steps), r = lerp(a0, a1, double(i + 1) / steps);
        build->quad(key, _edge(l, offset, bottom), _edge(l, offset, top), _edge(r, offset, top),
                    _edge(r, offset, bottom), -_outward((l + r) / 2), tint);
    }
}

void Ballpark::_box_collision(const Vec3& center, const Vec3& size, double yaw) {
    auto& box = make<BoxShape>("Collision", size);
    box.set_transform({turn_y(yaw), center});
}

Node3D& Ballpark::_text(const std::string& message, const Vec3& position, double pixel_size, const Color& color,
                        double yaw, double near_fade) {
    auto& label = make<Label3D>("Text");
    label.set_font(Font::load("assets/ui_font.otf"));
    label.set_font_size(64);
    label.set_pixel_size(float(pixel_size));
    label.set_color(color);
    label.set_text(message);
    label.set_transform({turn_y(yaw), position});
    if (near_fade > 0) {
        label.near_limit = float(near_fade);
        label.near_fade = 0.6f;
    }
    return label;
}
