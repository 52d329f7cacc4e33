/*
 * Holds a fixed table of parks and one active choice among them, and answers geometry questions
 * from that choice. select turns an id into a table row and resets what was derived from the
 * former park; the queries then read the shared Active state. Fair territory uses a closed
 * formula, while foul territory interpolates a list of distances that is traced when a park first
 * needs it and then kept. Until select is called, the answers are those of the classic park.
 */
#include "scripts/ball/stadium_definitions.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

#include "engine/io/files.h"
#include "engine/io/json.h"

using engine::Color;
using engine::DVec2;
using engine::DVec3;

namespace stadium_definitions {
namespace {

const Park CLASSIC = {
    .name = "미렌탈", .line = 100.0, .center = 122.0, .wall = 3.25, .foul_wall = 1.15, .backstop = 20.0,
    .foul_width = 24.0, .foul_tangent = 1.0, .grass_roll = 4.6, .dirt_roll = 2.6, .grass_bounce = 0.33,
    .dirt_bounce = 0.4, .grass_keep = 0.7, .dirt_keep = 0.8, .grass_tint = {}, .soil_tint = {}, .roof = false,
};

// Size and surface of the classic park, another look.
Park night_park() {
    Park park = CLASSIC;
    park.name = "시티 나이트 파크";
    park.grass_tint = Color(1.04f, 1.02f, 1.0f);
    park.soil_tint = Color(1.03f, 1.0f, 0.96f);
    return park;
}

// Rows stand in the order of IDS, since index_of's result is used directly as a row. The table is
// built once and never moves, so the pointer kept in Active stays valid.
const std::array<Park, IDS.size()>& parks() {
    static const std::array<Park, IDS.size()> table = {{
        CLASSIC,
        {
            .name = "리버사이드 파크", .line = 92.0, .center = 110.0, .wall = 2.4, .foul_wall = 1.15,
            .backstop = 14.0, .foul_width = 18.0, .foul_tangent = 0.85, .grass_roll = 5.2, .dirt_roll = 2.8,
            .grass_bounce = 0.29, .dirt_bounce = 0.37, .grass_keep = 0.67, .dirt_keep = 0.79,
            .grass_tint = {1.08f, 1.02f, 0.9f}, .soil_tint = {1.08f, 1.01f, 0.92f}, .roof = false,
        },
        {
            .name = "센트럴 돔", .line = 100.0, .center = 120.0, .wall = 4.0, .foul_wall = 1.3, .backstop = 17.0,
            .foul_width = 22.0, .foul_tangent = 0.96, .grass_roll = 3.7, .dirt_roll = 2.6, .grass_bounce = 0.39,
            .dirt_bounce = 0.4, .grass_keep = 0.77, .dirt_keep = 0.8, .grass_tint = {0.98f, 0.98f, 1.01f},
            .soil_tint = {0.94f, 0.93f, 0.94f}, .roof = true,
        },
        night_park(),
    }};
    return table;
}

// An unknown id becomes row 0 instead of an error, so callers can index with the result unchecked.
size_t index_of(std::string_view id) {
    const auto found = std::find(IDS.begin(), IDS.end(), id);
    return found == IDS.end() ? 0 : size_t(found - IDS.begin());
}

constexpr int OUTLINE_STEPS = 1350;  // tenths of a degree from the foul pole round to straight behind home
constexpr double DEGREES = 180.0 / engine::PI;

// The foul wall is a cubic curve from the foul pole to the backstop. Solved once per park by direction.
std::vector<double> trace_outline(const Park& park) {
    const DVec2 pole = DVec2(park.line, -park.line) / std::numbers::sqrt2;
    // In the classic park the curve leaves the pole at (70.7, -70.7) towards (77.6, -52.9); a
    // larger foul_tangent holds that direction longer.
    const DVec2 bend = pole + DVec2(6.9, 17.77) * park.foul_tangent;
    // The last two control points share one z, so the curve arrives behind home running along x
    // and meets its mirror image without a corner.
    const DVec2 corner(park.foul_width, park.backstop), behind(0.0, park.backstop);
    std::vector<double> outline(OUTLINE_STEPS + 1);
    for (int i = 0; i <= OUTLINE_STEPS; ++i) {
        const double target = 45.0 + 0.1 * i;
        double low = 0.0, high = 1.0;
        DVec2 point(0.0);
        // Bisection on the curve parameter, which needs the park angle to grow along the curve.
        // After 22 halvings the parameter is known to about 2.4e-7.
        for (int round = 0; round < 22; ++round) {
            const double t = (low + high) / 2.0, s = 1.0 - t;
            point = pole * (s * s * s) + bend * (3.0 * s * s * t) + corner * (3.0 * s * t * t) + behind * (t * t * t);
            (std::atan2(point.x, -point.y) * DEGREES < target ? low : high) = t;
        }
        outline[size_t(i)] = glm::length(point);
    }
    // Bisection only comes near the ends, so they are set exactly. At 45 degrees the outline then
    // meets the fair arc, whose radius there is line.
    outline.front() = park.line;
    outline.back() = park.backstop;
    return outline;
}

// The active park, with what the ball asks for at every sub-step close at hand.
struct Active {
    size_t index = 0;
    std::string id{IDS[0]};
    const Park* park = &parks()[0];
    double center_excess = park->center - park->line;
    const std::vector<double>* outline = nullptr;  // traced on first use
    // Valid only while outline is set.
    double nearest = 0.0;
};
Active& active() {
    static Active state;
    return state;
}

const std::vector<double>& trace_active() {
    static std::array<std::vector<double>, IDS.size()> traced;
    Active& now = active();
    std::vector<double>& outline = traced[now.index];
    if (outline.empty()) outline = trace_outline(*now.park);
    // The fair radius runs between line and center, so its minimum is one of the two and needs no
    // sampling.
    now.nearest = std::min({*std::min_element(outline.begin(), outline.end()), now.park->line, now.park->center});
    now.outline = &outline;
    return outline;
}

// Between the foul lines, the lines included.
bool in_fair_arc(double x, double z) { return std::abs(x) <= -z; }

}  // namespace

std::string valid_id(std::string_view id) { return std::string(IDS[index_of(id)]); }

Park get_park(std::string_view id) { return parks()[index_of(id)]; }

// The reference is to a table row, so one taken before a select goes on naming the earlier park.
const Park& current() { return *active().park; }

const std::string& active_id() { return active().id; }

void select(std::string_view id) {
    Active& now = active();
    now.index = index_of(id);
    now.id = IDS[now.index];
    now.park = &parks()[now.index];
    now.center_excess = now.park->center - now.park->line;
    // Without this reset, foul distances and nearest would still be those of the former park.
    now.outline = nullptr;
}

std::string saved_id(const std::filesystem::path& path) {
    std::string text;
    if (engine::files::read_text(path, text) != engine::Error::ok) return valid_id("");
    const std::optional<engine::Json> profile = engine::json::parse(text);
    return valid_id(profile ? engine::json::text(engine::json::at(*profile, "stadium_id")) : "");
}

std::string saved_id() { return saved_id(engine::files::user_path("demo_profile.json")); }

double radius(double x, double z) {
    const Active& now = active();
    if (in_fair_arc(x, z)) {
        // line + excess * cos(2a), without the angle. Home plate itself has no direction: centre field.
        const double xx = x * x, zz = z * z;
        // In the classic park (50, -100) gives 100 + 22 * 0.6 = 113.2 m.
        return now.park->line + now.center_excess * (xx + zz > 0.0 ? (zz - xx) / (zz + xx) : 1.0);
    }
    const std::vector<double>& outline = foul_outline();
    // The absolute value folds the left side onto the right, as only one side is traced. An angle
    // of 112.34 gives index 673.4, four tenths of the way from entry 673 to 674.
    const double angle = std::abs(std::atan2(x, -z)) * DEGREES;
    const double index = engine::clamp((angle - 45.0) * 10.0, 0.0, double(OUTLINE_STEPS));
    // Stops one short of the last entry so that low + 1 exists; at 180 degrees low is 1349 and the
    // weight 1.
    const size_t low = std::min(size_t(index), size_t(OUTLINE_STEPS - 1));
    return engine::lerp(outline[low], outline[low + 1], index - double(low));
}

double wall_height(double x, double z) { return in_fair_arc(x, z) ? current().wall : current().foul_wall; }

double nearest_wall() {
    // Called for its side effect: it makes nearest valid after a select.
    foul_outline();
    return active().nearest;
}

const std::vector<double>& foul_outline() {
    const std::vector<double>* outline = active().outline;
    return outline ? *outline : trace_active();
}

double roof_height(double x, double z) {
    if (!current().roof) return std::numeric_limits<double>::infinity();
    // Scaled by the radii, the rim becomes the unit circle. Above home plate squared is 0.1296,
    // which puts the roof at about 83.3 m.
    const DVec2 q = DVec2(x - ROOF_CENTER.x, z - ROOF_CENTER.z) / ROOF_RADII;
    const double squared = glm::dot(q, q);
    if (squared >= 1.0) return std::numeric_limits<double>::infinity();
    return ROOF_CENTER.y + ROOF_RISE * std::sqrt(1.0 - squared);
}

DVec3 roof_normal(double x, double z) {
    const double y = roof_height(x, z);
    if (!std::isfinite(y)) return {0.0, 1.0, 0.0};
    const DVec3 radii(ROOF_RADII.x, ROOF_RISE, ROOF_RADII.y);
    // The gradient of the ellipsoid's equation: each offset from the centre is divided by its
    // radius squared, not just by the radius.
    return glm::normalize((DVec3(x, y, z) - ROOF_CENTER) / (radii * radii));
}

}  // namespace stadium_definitions
