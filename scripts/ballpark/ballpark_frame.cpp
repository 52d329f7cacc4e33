// The order of the build, and the frame that all its steps share.

#include "engine/physics/static_shapes.h"
#include "engine/ui/label3d.h"
#include "scripts/ball/ball_physics.h"
#include "scripts/ballpark/ballpark.h"

using namespace engine;

double wrap_degrees(double angle) { return wrap_angle(angle * PI / 180) * 180 / PI; }

// Reseeding first makes each build draw the same random numbers. The park must be selected before
// the other steps, because the wall line is read from the active park, and _boundary needs the pad
// material to be in the table.
void Ballpark::build_field(const std::string& park_id) {
    rng.reseed(20261028);
    _select_park(park_id);
    _materials();
    _begin_architecture();
    _lighting();
    _ground();
    _diamond();
    _boundary();
}

void Ballpark::build_venue() {
    _park_stands();
    _dugouts();
    _scoreboard();
    _surroundings();
    _finish_architecture();
    _seats_and_crowds();
}

// Asks the active park, not the stadium_definition member, so the two must name the same park.
double Ballpark::wall_radius(double angle) const {
    const double a = angle * PI / 180;
    return stadium_definitions::radius(std::sin(a), -std::cos(a));
}

Vec3 Ballpark::wall_point(double angle) const {
    const double a = angle * PI / 180;
    return Vec3(DVec3(std::sin(a), 0, -std::cos(a)) * wall_radius(angle));
}

// Takes the wall's direction from two points 0.7 degrees apart and turns it a quarter. At centre
// field the wall runs along +x, which gives -z. Where the wall has a kink, as at a foul pole, this
// averages both sides.
Vec3 Ballpark::outward(double angle) const {
    const Vec3 along = glm::normalize(wall_point(angle + 0.35) - wall_point(angle - 0.35));
    return {along.z, 0, -along.x};
}

// The offset follows the wall's normal, not the ray from home, and a negative one leads into the
// field.
Vec3 Ballpark::at_edge(double angle, double offset, double y) const {
    const Vec3 at = wall_point(angle) + outward(angle) * float(offset);
    return {at.x, float(y), at.z};
}

double Ballpark::yaw_at(double angle) const {
    const Vec3 out = outward(angle);
    return std::atan2(out.x, out.z);
}

Vec3 Ballpark::dugout_center(bool away) const { return at_edge(away ? DUGOUT_AWAY_ANGLE : DUGOUT_HOME_ANGLE, 3.2); }

// Steps of at most 1.5 degrees: 10 degrees take 7. An empty range still gives one.
static int ring_steps(double a0, double a1) { return std::max(1, int(std::ceil(std::abs(a1 - a0) / 1.5))); }

void Ballpark::add_ring(std::string_view key, double a0, double a1, double offset0, double offset1, double y0,
                         double y1, Vec3 normal, const Color& tint) {
    const int steps = ring_steps(a0, a1);
    for (int i = 0; i < steps; ++i) {
        // Both ends come from the same formula, so the end of one piece is exactly the start of
        // the next and no crack opens.
        const double l = lerp(a0, a1, double(i) / steps), r = lerp(a0, a1, double(i + 1) / steps);
        build->quad(key, at_edge(l, offset0, y0), at_edge(r, offset0, y0), at_edge(r, offset1, y1),
                    at_edge(l, offset1, y1), normal, tint);
    }
}

// The upright counterpart of add_ring: one offset, two heights, and a normal for each piece that
// faces the field.
void Ballpark::add_wall_ring(std::string_view key, double a0, double a1, double offset, double bottom, double top,
                          const Color& tint) {
    const int steps = ring_steps(a0, a1);
    for (int i = 0; i < steps; ++i) {
        const double l = lerp(a0, a1, double(i) / steps), r = lerp(a0, a1, double(i + 1) / steps);
        build->quad(key, at_edge(l, offset, bottom), at_edge(l, offset, top), at_edge(r, offset, top),
                    at_edge(r, offset, bottom), -outward((l + r) / 2), tint);
    }
}

void Ballpark::add_box_collision(const Vec3& center, const Vec3& size, double yaw) {
    auto& box = make<BoxShape>("Collision", size);
    box.set_transform({turn_y(yaw), center});
}

Node3D& Ballpark::add_text(const std::string& message, const Vec3& position, double pixel_size, const Color& color,
                           double yaw, double near_fade) {
    auto& label = make<Label3D>("Text");
    label.set_font(Font::load("assets/ui_font.otf"));
    label.set_font_size(64);
    label.set_pixel_size(float(pixel_size));
    label.set_color(color);
    label.set_text(message);
    label.set_transform({turn_y(yaw), position});
    // With 0 the label keeps its own limits.
    if (near_fade > 0) {
        label.near_limit = float(near_fade);
        label.near_fade = 0.6f;
    }
    return label;
}
