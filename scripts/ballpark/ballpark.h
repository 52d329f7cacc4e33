// The ballpark in code: field, diamond, walls, stands, seats, people, scoreboard and lights of the selected park, built
// once when the main scene starts. Base of the stadium root, which runs the steps in order and owns everything that
// plays in here.
//
// World frame: metres, y up, the back point of home plate at the origin, centre field along -z, first base on the +x
// side. A park angle (degrees) names the direction (sin a, 0, -cos a): 0 centre field, +45 the right-field line, 180
// behind home.
#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "engine/core/random.h"
#include "scripts/ball/stadium_definitions.h"
#include "scripts/ballpark/mesh_builder.h"

class Ballpark : public engine::Node3D {
public:
    using engine::Node3D::Node3D;

    static constexpr double DUGOUT_AWAY_ANGLE = 112, DUGOUT_HOME_ANGLE = 248;  // park angles
    static constexpr double CROWD_FRACTION = 0.12;      // of the seats, on the average
    static constexpr double CROWD_NEAR = 18, SEAT_NEAR = 34, CROWD_MID = 46;  // m at which detail changes

    std::string stadium_id = "classic";
    Park stadium_definition;
    engine::Random rng{20261028};
    MaterialTable materials;
    std::unique_ptr<MeshBuilder> build;                 // of the architecture
    engine::Environment* env = nullptr;
    engine::Light* sun = nullptr;
    std::shared_ptr<engine::ShaderMaterial> field_material;
    std::vector<engine::MeshInstance*> dugout_tv_screens;  // the visitors' first
    engine::Node3D* crowd_root = nullptr;
    int seat_count = 0, crowd_count = 0, static_triangles = 0;

    // --- the wall line, by park angle
    double wall_radius(double angle) const;             // m from home plate
    engine::Vec3 wall_point(double angle) const;        // at ground level
    engine::Vec3 outward(double angle) const;           // unit, level, away from the field
    engine::Vec3 at_edge(double angle, double offset, double y = 0) const;  // so far beyond the wall, at that height
    double yaw_at(double angle) const;                  // turns -z towards the field
    engine::Vec3 dugout_center(bool away = false) const;

    // --- pieces along it
    void add_ring(std::string_view key, double a0, double a1, double offset0, double offset1, double y0, double y1,
               engine::Vec3 normal = {0, 1, 0}, const engine::Color& tint = {});
    void add_wall_ring(std::string_view key, double a0, double a1, double offset, double bottom, double top,
                    const engine::Color& tint = {});
    void add_box_collision(const engine::Vec3& center, const engine::Vec3& size, double yaw = 0);
    engine::Node3D& add_text(const std::string& message, const engine::Vec3& position, double pixel_size,
                          const engine::Color& color, double yaw = 0, double near_fade = 0);

    // --- the build, in two halves so that a loading screen may move on between them
    void build_field(const std::string& park_id);  // makes the park the active one
    void build_venue();

private:
    void _select_park(const std::string& id);
    void _materials();
    void _begin_architecture();
    void _lighting();
    void _ground();
    void _diamond();
    void _boundary();
    void _park_stands();
    void _dugouts();
    void _scoreboard();
    void _surroundings();
    void _finish_architecture();
    void _seats_and_crowds();

    struct Tier;  // one bank of seats
    void _furniture();
    void _line(engine::Vec3 a, engine::Vec3 b, double width);
    void _batter_box(double center_x);
    void _realistic_base(const engine::Vec3& position);
    void _mound();
    void _stands(double start, double finish, int lower_rows, int upper_rows);
    void _rows(double start, double finish, const Tier& tier);
    int _places_across(double a0, double a1, double offset) const;  // for seats, along one row of a section
    void _upper_deck(double start, double finish, int rows, double back, double top);
    void _rails(double start, double finish, double offset, double floor);
    std::vector<double> _section_breaks(double start, double finish) const;
    void _populate_seats(double start, double finish, const Tier& tier);
    double _dugout_opening_bottom(double angle, double offset) const;

    std::vector<engine::Transform> _seat_transforms;
    std::vector<engine::Color> _seat_colors;
    std::array<std::vector<engine::Transform>, 5> _crowd_transforms;  // by the colour of the shirt
};

// A park angle in (-180, 180].
double wrap_degrees(double angle);
