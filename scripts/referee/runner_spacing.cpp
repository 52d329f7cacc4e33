#include "scripts/referee/runner_spacing.h"

#include <algorithm>
#include <cmath>

#include "scripts/ball/bags.h"
#include "scripts/ball/flat.h"

using engine::DVec3;

namespace runner_spacing {
namespace {

constexpr double LANE = 0.68;       // m, half width of a runner's way
constexpr double SEES_A_PERSON = 6.0;  // m
constexpr double PASSING = 0.54;    // m aside for one who comes the other way

DVec3 direction(const DVec3& v) {
    const double length = glm::length(flat(v));
    return length > 1e-6 ? flat(v) / length : DVec3(0.0);
}

bool runs_somewhere(const SpacingRow& row) { return row.goal >= 1 && row.goal <= HOME; }

// What the others on the field leave to one runner who would like to cover the free distance.
SpacingLimit limit_for(const SpacingRow& row, const std::vector<SpacingRow>& rows,
                       const std::map<int, SpacingLimit>& solved, double dt) {
    const double free = dt * row.top_speed;
    SpacingLimit limit{free, DVec3(0.0)};
    if (row.human || row.fielder || !runs_somewhere(row)) return limit;
    const DVec3 to_bag = BAGS[size_t(row.goal)] - row.position;
    DVec3 forward = direction(row.direction);
    if (forward == DVec3(0.0)) forward = direction(to_bag);
    if (forward == DVec3(0.0)) return limit;
    const DVec3 right(-forward.z, 0.0, forward.x);

    for (const SpacingRow& other : rows) {
        const DVec3 apart = flat(other.position - row.position);
        if (other.id == row.id || glm::length(apart) > (other.fielder ? SEES_A_PERSON : 3.0) + free) continue;
        const double along = glm::dot(apart, forward);
        const double side = glm::dot(apart, right);
        const double lateral = std::abs(side);
        if (other.fielder) {
            const double off_way = side + glm::dot(row.lane, right), aside = PERSONS_ROOM - std::abs(off_way);
            if (along > -PERSONS_ROOM && aside > 0.0) limit.lane_offset = right * (off_way > 0.05 ? -aside : aside);
            continue;
        }

        const bool must_go_there = row.retouch || row.force == row.goal;
        if (must_go_there && other.on_base && other.base == row.goal && glm::length(flat(to_bag)) <= 2.9) {
            limit.lane_offset = right * (side > 0.0 ? -SHARE_LANE : SHARE_LANE);
            continue;
        }
        if (glm::dot(direction(other.direction), forward) < -0.3 && lateral < 0.9 && std::abs(along) < 2.7) {
            limit.lane_offset = right * PASSING;
            if (lateral < 0.52 && along > 0.0) {
                limit.max_distance = std::min(limit.max_distance, std::max(1.8 * dt, along - 0.58));
            }
            continue;
        }
        // One whom he leaves behind as he turns round is not in his way.
        const bool ahead = std::min(along, glm::dot(apart, direction(to_bag))) > -0.05;
        if (ahead && lateral < LANE && (other.human || precedes(other, row))) {
            double progress = other.moving ? glm::dot(other.velocity, forward) * dt : 0.0;
            if (const auto known = solved.find(other.id); known != solved.end()) {
                progress = std::min(progress, known->second.max_distance);
            }
            limit.max_distance = std::min(limit.max_distance, std::max(0.0, along - CLEARANCE + progress));
        }
    }
    return limit;
}

}  // namespace

int human_goal(const DVec3& position, const DVec3& velocity) {
    if (glm::length(flat(velocity)) <= 0.1) return 0;
    const DVec3 ahead = position + direction(velocity) * 2.0;
    int nearest = 1;
    for (int base = 2; base <= HOME; ++base) {
        const auto distance = [&](int to) { return glm::length(flat(BAGS[size_t(to)] - ahead)); };
        if (distance(base) < distance(nearest)) nearest = base;
    }
    return nearest;
}

bool precedes(const SpacingRow& a, const SpacingRow& b) {
    const int a_start = a.start_base >= 0 ? a.start_base : a.base, b_start = b.start_base >= 0 ? b.start_base : b.base;
    return a_start != b_start ? a_start > b_start : a.id < b.id;
}

std::map<int, SpacingLimit> solve(const std::vector<SpacingRow>& rows, double dt) {
    std::vector<const SpacingRow*> order;
    for (const SpacingRow& row : rows) order.push_back(&row);
    std::sort(order.begin(), order.end(), [](const SpacingRow* a, const SpacingRow* b) { return precedes(*a, *b); });
    std::map<int, SpacingLimit> solved;
    for (const SpacingRow* row : order) {
        const SpacingLimit limit = limit_for(*row, rows, solved, std::max(dt, 0.0));
        solved[row->id] = limit;
    }
    return solved;
}

}  // namespace runner_spacing
