// Where a fielder stands by a bag: beside the ways of all who run there or on from there, near enough to set a foot to
// its edge. Stateless. World frame, metres, on the ground; bases 1 to 4.
#pragma once

#include <array>

#include "scripts/ball/bags.h"

namespace cover_places {

struct Place {
    engine::DVec3 feet, edge;  // of the bag, for the nearer foot
};
// Before first to third on the side of the mound, at home behind the plate on the side of third.
inline constexpr std::array<Place, 5> PLACES = [] {
    constexpr double FEET = 0.8, EDGE = 0.27;
    constexpr std::array<engine::DVec3, 4> INSIDE = {engine::DVec3(0.0), {-1, 0, 0}, {0, 0, 1}, {1, 0, 0}};
    std::array<Place, 5> places{};
    for (size_t base = 1; base <= 3; ++base) {
        places[base] = {BAGS[base] + INSIDE[base] * FEET, BAGS[base] + INSIDE[base] * EDGE};
    }
    places[HOME] = {{-0.4, 0, 0.2}, {-0.1, 0, -0.11}};
    return places;
}();
inline engine::Vec3 feet(int base) { return engine::Vec3(PLACES[size_t(base)].feet); }
inline engine::Vec3 edge(int base) { return engine::Vec3(PLACES[size_t(base)].edge); }

}  // namespace cover_places
