// When a shoe is on a bag: the soles of a body as points, the bags and the plate as volumes, and the moment within a
// tick at which one meets the other. World frame of the ballpark, m. Moments are shares (0..1) of the tick; infinity:
// not in this tick. Stateless.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "scripts/players/player_bones.h"

namespace base_contact {

inline constexpr double BAG_HALF = 0.2286;     // m, of an 18-inch bag
inline constexpr double SHOE_MARGIN = 0.025;   // m of rubber around the sole

struct Marker {
    int bone;
    engine::Vec3 local;  // in the bone's frame
    bool sole;           // else a hand
    Side side;
};
// Nine on each sole, found once for each model and kept on it; none where the model has no shoes.
std::vector<Marker> markers(engine::Node3D& model, const engine::Skeleton& skeleton, bool include_hands = false);
std::vector<engine::Vec3> points(const engine::Skeleton& skeleton, std::span<const Marker> markers);  // world

struct Interval {
    double enter, exit;  // of the way inside the volume
};
// Bags are numbered 1 to 3, home plate is 4.
std::optional<Interval> interval(const engine::Vec3& from, const engine::Vec3& to, const engine::Vec3& bag, int number);
bool current(std::span<const engine::Vec3> points, const engine::Vec3& bag, int number);  // any of them is inside now

struct Contact : Interval {
    engine::Vec3 point;  // at the entry
    int marker;          // place in the list
};
// A point that went further than the limit was put there, it did not run: only its new place counts.
std::vector<Contact> contacts(std::span<const engine::Vec3> before, std::span<const engine::Vec3> after,
                              const engine::Vec3& bag, int number, double teleport_limit = 1.2);
// When a point that moves relative to a sphere's centre first reaches it; 0 when it is inside already.
double sphere_entry(const engine::Vec3& relative_start, const engine::Vec3& relative_end, double radius);

}  // namespace base_contact
