/*
 * Compares the ball's direction along the ground with the bearing of the defender and, if a roll
 * allows, turns the ball towards him. Both work on the same Lie, which holds speeds, distance and
 * angles seen from the origin. A ball that fails a check is returned as it came.
 */
#include "scripts/fielding/fielding_opportunities.h"

#include <algorithm>
#include <array>
#include <cmath>

using engine::clamp;
using engine::DVec3;

namespace fielding_opportunities {
namespace {

constexpr std::array<std::string_view, 7> ROLES = {"1B", "2B", "3B", "SS", "LF", "CF", "RF"};
constexpr double DEGREES = engine::PI / 180.0;
constexpr double SLOWEST = 8.0;  // m/s along the ground

// Angles on the ground: 0 towards centre field, positive towards first base.
double angle_of(double x, double z) { return std::atan2(x, -z); }

struct Lie {
    double speed, distance;  // m/s along the ground; m to the defender
    double spray, bearing;   // rad
    Lie(const DVec3& origin, const DVec3& velocity, const DVec3& defender)
        : speed(std::hypot(velocity.x, velocity.z)),
          distance(std::hypot(defender.x - origin.x, defender.z - origin.z)),
          spray(angle_of(velocity.x, velocity.z)),
          bearing(angle_of(defender.x - origin.x, defender.z - origin.z)) {}
};

// By need and difficulty.
constexpr double CHANCE[3][3] = {{0.55, 0.45, 0.35}, {0.85, 0.8, 0.72}, {0.97, 0.97, 0.97}};
constexpr double WINDOW[3] = {28.0, 60.0, 90.0};  // degrees between ball and defender

}  // namespace

bool toward(const DVec3& origin, const DVec3& velocity, const DVec3& defender) {
    const Lie lie(origin, velocity, defender);
    if (lie.speed < SLOWEST || lie.distance < 1.0) return false;
    // The difference is wrapped, since two directions on either side of straight back would
    // otherwise seem a full turn apart.
    return std::abs(engine::wrap_angle(lie.spray - lie.bearing)) < 9.0 * DEGREES;
}

DVec3 launch_velocity(const DVec3& origin, const DVec3& velocity, const DVec3& defender, std::string_view role,
                      int difficulty, engine::Random& random, int need) {
    if (need <= 0 || std::find(ROLES.begin(), ROLES.end(), role) == ROLES.end()) return velocity;
    const Lie lie(origin, velocity, defender);
    if (lie.speed < SLOWEST || lie.distance < 12.0 || lie.distance > 100.0) return velocity;
    const double launch = std::atan2(velocity.y, lie.speed);
    if (std::abs(lie.spray) > 44.0 * DEGREES || std::abs(lie.bearing) > 50.0 * DEGREES || launch > 52.0 * DEGREES) {
        return velocity;
    }
    const size_t row = size_t(std::min(need, 3) - 1);
    const double bearing = clamp(lie.bearing, -41.0 * DEGREES, 41.0 * DEGREES);
    if (std::abs(bearing - lie.spray) > WINDOW[row] * DEGREES) return velocity;
    // The first draw from the generator: a ball turned down by the checks above leaves its
    // sequence untouched.
    if (random.uniform() > CHANCE[row][clamp(difficulty, 0, 2)]) return velocity;

    const double aim = bearing + random.range(-0.1, 0.1);
    const double most = (need == 1 ? 20.0 : 60.0) * DEGREES;
    // At need 1 the ball goes four fifths of the way, 20 degrees at most. Straight up the middle
    // with the aim at 20 degrees, it leaves at 16.
    const double change = clamp((aim - lie.spray) * (need == 1 ? 0.8 : 1.0), -most, most);
    const double spray = clamp(lie.spray + change, -44.0 * DEGREES, 44.0 * DEGREES);
    // Undoes angle_of, so the speed along the ground stays the same.
    return {std::sin(spray) * lie.speed, velocity.y, -std::cos(spray) * lie.speed};
}

}  // namespace fielding_opportunities
