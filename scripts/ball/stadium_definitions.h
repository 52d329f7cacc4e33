// The four parks: their sizes and surfaces, which one is played in, and how far and how high wall and roof stand in
// any direction. One park is active for the whole run of the main scene; it is chosen through
// ball_physics::configure_stadium. Builds and draws nothing.
//
// World frame: metres, home plate at the origin, y up, centre field along -z. The park angle of a ground point (x, z)
// is atan2(x, -z) in degrees: 0 centre field, +45 the right-field line, 180 behind home. Every park is symmetric.
#pragma once

#include <array>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/color.h"
#include "engine/core/math.h"

struct Park {
    std::string name;            // as shown
    double line = 0.0;           // m, home plate to the wall along the foul lines
    double center = 0.0;         // m, to the wall in centre field
    double wall = 0.0;           // m, height of the outfield wall
    double foul_wall = 0.0;      // m, height of the wall round foul territory
    double backstop = 0.0;       // m, home plate to the wall behind it
    double foul_width = 0.0;     // m, x of the third control point of the foul wall's curve
    double foul_tangent = 0.0;   // length factor of that curve's tangent at the foul pole
    double grass_roll = 0.0;     // m/s², slowing of a rolling ball
    double dirt_roll = 0.0;
    double grass_bounce = 0.0;   // share of the vertical speed kept by a bounce
    double dirt_bounce = 0.0;
    double grass_keep = 0.0;     // share of the horizontal speed kept by a steep bounce
    double dirt_keep = 0.0;
    engine::Color grass_tint;
    engine::Color soil_tint;
    bool roof = false;
};

namespace stadium_definitions {

inline constexpr std::array<std::string_view, 4> IDS = {"classic", "community", "dome", "urban_night"};

// The dome's inner surface: the upper half of an ellipsoid on a rim at ROOF_CENTER.y.
inline constexpr engine::DVec3 ROOF_CENTER{0.0, 32.0, -45.0};
inline constexpr engine::DVec2 ROOF_RADII{148.0, 125.0};  // m, along x and z
inline constexpr double ROOF_RISE = 55.0;                 // m, crown above the rim

// The id itself, or "classic" for one that is not in IDS.
std::string valid_id(std::string_view id);
Park get_park(std::string_view id);
const Park& current();
const std::string& active_id();
void select(std::string_view id);

// Park saved in the player's profile; "classic" whatever is wrong with the file.
std::string saved_id(const std::filesystem::path& path);
std::string saved_id();

// Of the active park, in the direction of (or above) the ground point.
double radius(double x, double z);       // m from home plate to the wall
double wall_height(double x, double z);  // m
double roof_height(double x, double z);  // m, +infinity where there is no roof
engine::DVec3 roof_normal(double x, double z);  // unit, up and outwards; straight up where there is no roof

// No wall of the active park stands nearer to home plate than this, in any direction.
double nearest_wall();

// Distance to the foul wall at the park angles 45, 45.1, ... 180 degrees: 1351 entries.
const std::vector<double>& foul_outline();

}  // namespace stadium_definitions
