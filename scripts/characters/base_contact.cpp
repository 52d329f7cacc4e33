/*
 * Finds out when shoes or hands touch a bag or the plate. markers picks points on the soles and
 * hands, points carries them into the world for the current pose, and contacts compares two such
 * lists to find where each point entered the bag on its way. interval does the geometry, with bag
 * and plate as sets of half-spaces. The order of the markers must stay the same between frames,
 * because points are paired by index.
 */
#include "scripts/characters/base_contact.h"

#include <algorithm>
#include <limits>

#include "engine/visual/visual_nodes.h"
#include "scripts/ball/bags.h"
#include "scripts/players/surface_parts.h"

using namespace engine;

namespace base_contact {
namespace {

constexpr const char* CACHE = "base_contact_sole_markers";
constexpr float SOLE_DEPTH = 0.025f;    // m above the lowest point of the shoe
constexpr float BOUND_TO_FOOT = 0.65f;  // least weight of a shoe's vertex on the foot

// Inside: normal . point <= limit for all.
struct HalfSpace {
    Vec3 normal;
    double limit;
};
constexpr double SIDE = BAG_HALF + SHOE_MARGIN;
// The diagonal normals below have length √2, so the margin is scaled to match. A square's sharp
// corner would give 2 times BAG_HALF; 1.88 cuts it off a little.
constexpr double CORNER = BAG_HALF * 1.88 + SHOE_MARGIN * std::numbers::sqrt2;
constexpr HalfSpace BAG[] = {
    {{1, 0, 0}, SIDE},    {{-1, 0, 0}, SIDE},    {{0, 0, 1}, SIDE},     {{0, 0, -1}, SIDE},     {{0, 1, 0}, 0.16},
    {{1, 0, 1}, CORNER},  {{1, 0, -1}, CORNER},  {{-1, 0, 1}, CORNER},  {{-1, 0, -1}, CORNER},  {{0, -1, 0}, 0.03},
};
// In the plate's own frame, with no turn. The two diagonals run together at +z and form its point;
// the wide edge lies at -0.4568.
constexpr HalfSpace PLATE[] = {
    {{1, 0, 0}, 0.2409},   {{-1, 0, 0}, 0.2409},   {{0, 0, 1}, 0.025}, {{0, 0, -1}, 0.4568},
    {{1, 0, 1}, 0.03536},  {{-1, 0, 1}, 0.03536},  {{0, 1, 0}, 0.085}, {{0, -1, 0}, 0.03},
};

// The shoe's vertices that hang on the foot, in the foot's frame.
std::vector<Vec3> shoe_points(const MeshInstance& shoes, const std::string& foot) {
    std::vector<Vec3> found;
    if (!shoes.mesh || !shoes.skin) return found;
    const auto& binds = shoes.skin->binds;
    const auto bind = std::find_if(binds.begin(), binds.end(), [&](const Skin::Bind& b) { return b.bone == foot; });
    if (bind == binds.end()) return found;
    std::vector<bool> on_foot(binds.size());
    on_foot[size_t(bind - binds.begin())] = true;
    for (const Surface& surface : shoes.mesh->surfaces) {
        // on_foot marks the one bind of this foot, so vertices with less than 0.65 of their weight
        // on it, such as those that follow another bone, are left out.
        const std::vector<bool> hung = surface_parts::hung_on(surface, on_foot, BOUND_TO_FOOT);
        for (size_t vertex = 0; vertex < hung.size(); ++vertex)
            if (hung[vertex]) found.push_back(bind->inverse_rest * surface.positions[vertex]);
    }
    return found;
}

// Adds nine markers for a shoe: the middle of its sole and the outermost point in eight
// directions. One vertex may win several directions and then appears more than once. The shoe must
// not be empty.
void add_sole(std::vector<Marker>& markers, const std::vector<Vec3>& shoe, const Skeleton& skeleton, int bone,
              Side side) {
    const Transform& rest = skeleton.global_rest(bone);
    float lowest = std::numeric_limits<float>::infinity();
    for (const Vec3& point : shoe) lowest = std::min(lowest, (rest * point).y);
    std::vector<Vec3> sole;
    // Chosen in the rest pose, where the shoe's lowest part is its sole. The lowest point itself
    // always passes, so the division by the size below is never by zero.
    std::copy_if(shoe.begin(), shoe.end(), std::back_inserter(sole),
                 [&](const Vec3& p) { return (rest * p).y < lowest + SOLE_DEPTH; });
    Vec3 middle(0.0f);
    for (const Vec3& point : sole) middle += point / float(sole.size());
    markers.push_back({bone, middle, true, side});
    for (const Vec3 way : {Vec3(1, 0, 0), Vec3(-1, 0, 0), Vec3(0, 0, 1), Vec3(0, 0, -1), Vec3(1, 0, 1), Vec3(1, 0, -1),
                           Vec3(-1, 0, 1), Vec3(-1, 0, -1)}) {
        const auto outermost = std::max_element(sole.begin(), sole.end(), [&](const Vec3& a, const Vec3& b) {
            return glm::dot(rest * a, way) < glm::dot(rest * b, way);
        });
        markers.push_back({bone, *outermost, true, side});
    }
}

}  // namespace

// Soles are searched for once for each model and stored on it, even when none are found. The
// stored markers hold bone indices, so a model has to be used with the same skeleton afterwards.
std::vector<Marker> markers(Node3D& model, const Skeleton& skeleton, bool include_hands) {
    if (!model.marks.has(CACHE)) {
        std::vector<Marker> soles;
        const MeshInstance* shoes = model.find_first<MeshInstance>("Cleat_Pair");
        for (const Side side : BOTH_SIDES) {
            const std::string foot = side == Side::L ? "Foot.L" : "Foot.R";
            const int bone = skeleton.find_bone(foot);
            if (!shoes || bone < 0) continue;
            if (const std::vector<Vec3> shoe = shoe_points(*shoes, foot); !shoe.empty())
                add_sole(soles, shoe, skeleton, bone, side);
        }
        model.marks.set(CACHE, std::move(soles));
    }
    // A copy, so that the hands added below don't end up in the store and a later call without
    // hands gets soles alone.
    auto found = model.marks.get<std::vector<Marker>>(CACHE);
    for (const Side side : BOTH_SIDES) {
        const int hand = include_hands ? skeleton.find_bone(side == Side::L ? "Hand.L" : "Hand.R") : -1;
        // A hand is a single point at its bone's origin, marked as no sole.
        if (hand >= 0) found.push_back({hand, Vec3(0.0f), false, side});
    }
    return found;
}

std::vector<Vec3> points(const Skeleton& skeleton, std::span<const Marker> markers) {
    std::vector<Vec3> world;
    world.reserve(markers.size());
    for (const Marker& marker : markers)
        world.push_back(skeleton.to_world(skeleton.global_pose(marker.bone) * marker.local));
    return world;
}

std::optional<Interval> interval(const Vec3& from, const Vec3& to, const Vec3& bag, int number) {
    if (!is_finite(from) || !is_finite(to) || number < 1 || number > 4) return {};
    static const Basis square = turn_y(-PI / 4);  // a bag's sides look along the foul lines
    const Vec3 a = number == HOME ? from - bag : square * (from - bag);
    const Vec3 way = (number == HOME ? to - bag : square * (to - bag)) - a;
    // Clips the path against each half-space in turn; what is left between enter and exit lies
    // inside all of them. Starting from 0 and 1 keeps the answer on the path from one point to the
    // other.
    double enter = 0, exit = 1;
    for (const HalfSpace& side : number == HOME ? std::span<const HalfSpace>(PLATE) : std::span<const HalfSpace>(BAG)) {
        const double outside = glm::dot(side.normal, a) - side.limit, speed = glm::dot(side.normal, way);
        // A path along a side never crosses it: it is either outside for good or not limited by
        // this side. This also covers a point that does not move, and avoids a division by zero.
        if (std::abs(speed) < 0.000001) {
            if (outside > 0) return {};
            continue;
        }
        // Falling from 0.36 to -0.04 over a bag with its limit at 0.16: outside is 0.2, speed
        // -0.4, and the crossing 0.5. A negative speed leads in and can only raise enter; a
        // positive one leads out and can only lower exit.
        const double crossing = -outside / speed;
        if (speed < 0) enter = std::max(enter, crossing);
        else exit = std::min(exit, crossing);
        if (enter > exit) return {};
    }
    return Interval{clamp(enter, 0.0, 1.0), clamp(exit, 0.0, 1.0)};
}

bool current(std::span<const Vec3> points, const Vec3& bag, int number) {
    // A path of no length turns interval into a plain test for being inside.
    return std::any_of(points.begin(), points.end(),
                       [&](const Vec3& point) { return interval(point, point, bag, number).has_value(); });
}

std::vector<Contact> contacts(std::span<const Vec3> before, std::span<const Vec3> after, const Vec3& bag, int number,
                              double teleport_limit) {
    std::vector<Contact> found;
    for (size_t i = 0; i < after.size(); ++i) {
        // A point that jumped farther than the limit, or has no earlier place, is tested where it
        // is now. Otherwise a reset across the field would touch each bag on its line.
        const bool ran = i < before.size() && glm::distance(before[i], after[i]) <= teleport_limit;
        const Vec3& from = ran ? before[i] : after[i];
        if (const auto inside = interval(from, after[i], bag, number))
            found.push_back({*inside, lerp(from, after[i], inside->enter), int(i)});
    }
    return found;
}

// Share of the way at which a path enters a sphere round the origin: 0 when it starts inside,
// infinity when it misses or would enter beyond the end.
double sphere_entry(const Vec3& start, const Vec3& end, double radius) {
    const double gap = glm::dot(start, start) - radius * radius;
    if (gap <= 0) return 0;
    const Vec3 way = end - start;
    const double length2 = glm::dot(way, way), half = glm::dot(start, way);
    // half is half of the usual middle term, so the factors 4 and 2 drop out. From x 3 to -1 with
    // radius 1: gap 8, length2 16, half -12, root 16, and the entry is (12 - 4) / 16 = 0.5, at x
    // 1.
    const double root = half * half - length2 * gap;
    if (length2 < 0.00000001 || root < 0) return std::numeric_limits<double>::infinity();
    const double entry = (-half - std::sqrt(root)) / length2;
    return entry >= 0 && entry <= 1 ? entry : std::numeric_limits<double>::infinity();
}

}  // namespace base_contact
