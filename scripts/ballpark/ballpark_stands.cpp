// Stands, seats and the people in them.

#include <algorithm>
#include <tuple>

#include "scripts/ballpark/ballpark.h"
#include "scripts/ballpark/stadium_asset_pack.h"

using namespace engine;

namespace {

// These set the slope of the decks: about 26 degrees below and 29 above. Steps, seats and aisle
// rails all derive from them, so they move together.
constexpr double TREAD = 0.84, LOWER_RISE = 0.405, UPPER_RISE = 0.47;  // m, of a row
constexpr double SECTION_LENGTH = 13, SEAT_WIDTH = 0.54;              // m
const Vec3 UP{0, 1, 0};

// The position in this list is also the number of the crowd group. A change in its length must be
// matched by the range drawn in _populate_seats and by the size of _crowd_transforms.
const std::array<Color, 5> SHIRTS = {Color::hex("#b7b2a4"), Color::hex("#496175"), Color::hex("#835d51"),
                                     Color::hex("#d1cebe"), Color::hex("#4b5d50")};
// Whatever is thin or seen through gaps keeps near the seats' own tone: it would glitter from afar.
const Color BETWEEN_SEATS(0.24f, 0.28f, 0.36f), UNDER_SEATS(0.16f, 0.19f, 0.25f), AISLE(0.43f, 0.44f, 0.46f),
    CONCOURSE(0.5f, 0.5f, 0.5f), RAIL(0.2f, 0.22f, 0.26f);
const Color SKIN = Color::hex("#c39b7c"), HAIR = Color::hex("#382e28"), TROUSERS = Color::hex("#35414a");

}  // namespace

// The measurements of one block of rows. The same object goes to _rows, which builds the steps,
// and to _populate_seats, which fills them, and that keeps the seats on their treads.
struct Ballpark::Tier {
    int rows;
    double front;   // m beyond the wall of the first row
    double base;    // height of its tread
    double rise;    // m a row
    bool aisles;

    int free_ends() const { return aisles ? 2 : 1; }  // places without a seat at either end of a section's row
    // Seats stand a little behind the middle of the tread. With a front of 2.3 the first row sits
    // at 2.3 + 0.55 * 0.84 = 2.76 m beyond the wall.
    double seat_line(int row) const { return front + (row + 0.55) * TREAD; }
};

// Angles from 45 to 315 are the infield side, the rest the outfield. The last argument does more
// than count rows: zero makes _stands leave out the upper deck, the aisles and the dugout
// openings.
void Ballpark::_park_stands() {
    if (stadium_id == "community") return stadium_asset_pack::community_stands(*this);
    const bool dome = stadium_id == "dome";
    _stands(45, 315, dome ? 12 : 20, dome ? 8 : 14);
    _stands(-45, 45, dome ? 13 : 9, 0);
}

double Ballpark::_dugout_opening_bottom(double angle, double offset) const {
    for (const double dugout : {DUGOUT_AWAY_ANGLE, DUGOUT_HOME_ANGLE}) {
        // The test below looks at the sideways distance alone, which can also be small on the far
        // side of the park. This limit rules such places out.
        if (std::abs(wrap_degrees(angle - dugout)) > 20) continue;
        // The inverse of this frame turns a point of the park into the dugout's own coordinates,
        // where x runs along its front.
        const Transform frame(turn_y(yaw_at(dugout)), at_edge(dugout, 3.2));
        // The wall ends inside the dugout's side walls and its roof slab: none of it reaches into the room.
        if (std::abs((frame.inverse() * at_edge(angle, offset)).x) < 6.45f) return 2.5;
    }
    return 0.1;
}

void Ballpark::_stands(double start, double finish, int lower_rows, int upper_rows) {
    const bool infield = upper_rows > 0;
    const double front = infield ? 2.3 : 1.5, first = infield ? 2.65 : 3.6;
    if (infield) {
        for (double a = start; a < finish; a += 0.5) {
            // Each half degree is tested at its middle, so the edge of an opening is accurate to
            // about a quarter of a degree. Longer pieces would cut into the dugout or leave a hole
            // beside it.
            add_wall_ring("shadow", a, a + 0.5, front, _dugout_opening_bottom(a + 0.25, front), first);
        }
    } else {
        add_wall_ring("shadow", start, finish, front, 0.1, first);
    }
    const Tier lower{lower_rows, front, first, LOWER_RISE, infield};
    _rows(start, finish, lower);
    // These give the end of the last tread and the floor behind it. For 20 infield rows that is
    // 2.3 + 16.8 = 19.1 m beyond the wall and 2.65 + 8.1 = 10.75 m up. The upper deck is measured
    // from here.
    const double back = front + lower_rows * TREAD, top = first + lower_rows * LOWER_RISE;
    add_ring("concrete", start, finish, back, back + 3.5, top, top, UP, CONCOURSE);
    // As high as the rail before it, which would break into dashes against the sky.
    add_wall_ring("concrete_dark", start, finish, back + 3.5, 0, top + 1.1, CONCOURSE);
    _populate_seats(start, finish, lower);
    _rails(start, finish, front, first);
    _rails(start, finish, back + 3.2, top);
    if (infield) _upper_deck(start, finish, upper_rows, back, top);
}

// How many seat widths fit on the straight line between two angles: 13 m gives 24. It is at least
// 1, because the callers divide by it. _rows and _populate_seats must both use it, or the aisle
// colours would drift away from the seats.
int Ballpark::_places_across(double a0, double a1, double offset) const {
    return std::max(1, int(glm::length(at_edge(a0, offset) - at_edge(a1, offset)) / SEAT_WIDTH));
}

// Treads and risers, up to the floor behind the last row. Little light comes down between the seats.
void Ballpark::_rows(double start, double finish, const Tier& tier) {
    constexpr double OVERLAP = 0.02;  // m: rows are cut at other places than their neighbours, and no gap may show
    const std::vector<double> breaks = _section_breaks(start, finish);
    for (size_t s = 0; s + 1 < breaks.size(); ++s) {
        const double a0 = breaks[s], a1 = breaks[s + 1];
        for (int row = 0; row < tier.rows; ++row) {
            const double at = tier.front + row * TREAD, back = at + TREAD, height = tier.base + row * tier.rise;
            // The angle of the strip at either end that is coloured as aisle. It is half a place
            // narrower than the unseated part: with 24 places, 6 degrees and aisles it is 6 * 1.5
            // / 24 = 0.375 degrees, so the dark tone reaches a little past the last seat.
            const double end = (a1 - a0) * (tier.free_ends() - 0.5) / _places_across(a0, a1, tier.seat_line(row));
            for (const auto& [from, to, seats] :
                 {std::tuple(a0, a0 + end, false), {a0 + end, a1 - end, true}, {a1 - end, a1, false}}) {
                add_ring("concrete", from, to, at, back + OVERLAP, height, height, UP, seats ? UNDER_SEATS : AISLE);
                // The riser stands at the back of its tread and leads up to the next one. That of
                // the last row ends level with the floor behind the block.
                add_wall_ring("concrete", from, to, back, height - OVERLAP, height + tier.rise,
                           seats ? BETWEEN_SEATS : AISLE);
            }
        }
    }
}

// Continues from the back and top of the lower deck. With 20 rows below, a walkway spans 19.4 to
// 21.7 m beyond the wall at a height of 13.57 m, some 2.8 m above the lower concourse, and the
// first row starts at 21.7 m and 13.75 m.
void Ballpark::_upper_deck(double start, double finish, int rows, double back, double top) {
    add_wall_ring("shadow", start, finish, back + 1.3, top + 0.1, top + 2.4);
    const double front = back + 2.6, base = top + 3.0;
    add_ring("concrete", start, finish, front - 2.3, front, base - 0.18, base - 0.18);
    add_wall_ring("navy", start, finish, front - 2.3, base - 0.18, base + 0.55);
    const Tier upper{rows, front, base, UPPER_RISE, true};
    // Closes the face below the first tread, which stands 0.18 m higher than the walkway. _rows
    // builds risers behind its treads only.
    add_wall_ring("concrete", start, finish, front, base - UPPER_RISE, base);
    _rows(start, finish, upper);
    const double end = front + rows * TREAD, crest = base + rows * UPPER_RISE;
    add_ring("concrete", start, finish, end, end + 2.4, crest, crest, UP, CONCOURSE);
    add_wall_ring("concrete_dark", start, finish, end + 2.4, 0, crest + 1.3, CONCOURSE);
    _populate_seats(start, finish, upper);
    _rails(start, finish, front - 1.2, base);

    // The roof falls 0.75 m from its front edge to its back, and stops 9 degrees short of either
    // end of the stand. What hangs below it repeats both figures and has to change with them.
    add_ring("roof", start + 9, finish - 9, front - 1.9, end + 4.2, crest + 6, crest + 5.25);
    // Its underside: sheets on purlins.
    const double lip = front - 1.9, eaves = end + 4.2;
    add_ring("dome_panel", start + 9, finish - 9, lip, eaves, crest + 5.83, crest + 5.08, {0, -1, 0});
    // The count is rounded down, so the spacing comes out a little wider than 2.6 m. A depth of
    // 17.86 m gives 6 bays of about 2.98 m with five purlins between them; the two edges get none
    // here.
    const int purlins = int((eaves - lip) / 2.6);
    for (int i = 1; i < purlins; ++i) {
        // The height is interpolated with the same share as the depth, so the purlins follow the
        // slope of the sheets and touch them from below.
        const double share = double(i) / purlins, under = crest + lerp(5.83, 5.08, share);
        add_wall_ring("steel", start + 9, finish - 9, lerp(lip, eaves, share), under - 0.2, under);
    }
    add_wall_ring("steel", start + 9, finish - 9, front - 1.9, crest + 5.83, crest + 6);
    // One frame each 12 degrees. Its column stands 1 m behind the last row, out of the way of the
    // seats, and carries the roof forward on an arm with two braces.
    for (int a = int(std::floor(start + 12)); a < int(std::floor(finish - 10)); a += 12) {
        const auto column = [&](double height) { return at_edge(a, end + 1, height); };
        const Vec3 tip = at_edge(a, front - 2, crest + 5.8);
        build->beam("steel", column(0), column(crest + 5.4), 0.24, 8);
        build->beam("steel", column(crest + 5.4), tip, 0.15, 6);
        build->beam("steel", column(crest + 1.6), tip, 0.1, 6);
        build->beam("steel", column(crest + 3.3), at_edge(a, front + 4, crest + 5.7), 0.075, 6);
    }
}

// Rails are straight between posts, so a stretch covers at most 3 degrees to stay close to the
// curve. Each stretch sets the post at its beginning; the far end of the line has none.
void Ballpark::_rails(double start, double finish, double offset, double floor) {
    const int sections = int(std::ceil((finish - start) / 3));
    for (int i = 0; i < sections; ++i) {
        const double a = lerp(start, finish, double(i) / sections), b = lerp(start, finish, double(i + 1) / sections);
        build->beam("steel", at_edge(a, offset, floor), at_edge(a, offset, floor + 1), 0.027, 5, RAIL);
        build->beam("steel", at_edge(a, offset, floor + 1), at_edge(b, offset, floor + 1), 0.03, 5, RAIL);
        build->beam("steel", at_edge(a, offset, floor + 0.5), at_edge(b, offset, floor + 0.5), 0.018, 4, RAIL);
    }
}

// Divides the stand into sections of equal length, not equal angle, since the wall's distance
// changes along the way. The same two angles give the same breaks, which is why _rows and
// _populate_seats can each ask for them.
std::vector<double> Ballpark::_section_breaks(double start, double finish) const {
    const int count = int(std::ceil((finish - start) * 4));
    // Samples lie at most a quarter of a degree apart. The lambda also takes fractions of a
    // sample.
    const auto angle = [&](double i) { return lerp(start, finish, i / count); };
    std::vector<double> reached{0};  // m along the line 5 m beyond the wall
    for (int i = 1; i <= count; ++i)
        reached.push_back(reached.back() + glm::length(at_edge(angle(i), 5) - at_edge(angle(i - 1), 5)));
    // Rounded up, so that no section exceeds 13 m: 100 m gives 8 sections of 12.5 m.
    const int sections = std::max(1, int(std::ceil(reached.back() / SECTION_LENGTH)));
    std::vector<double> breaks{start};
    for (int j = 1; j < sections; ++j) {
        const double target = reached.back() * j / sections;
        // The first length is 0 and the target lies strictly between 0 and the total, so the index
        // found is at least 1 and the sample before it exists.
        const size_t at = size_t(std::lower_bound(reached.begin(), reached.end(), target) - reached.begin());
        // Interpolates between two samples. A target of 12.5 m, between 12.2 at sample 30 and 12.6
        // at sample 31, falls on sample 30.75.
        breaks.push_back(angle(double(at - 1) + (target - reached[at - 1]) / (reached[at] - reached[at - 1])));
    }
    breaks.push_back(finish);
    return breaks;
}

// Only records seats and people; _seats_and_crowds makes them visible. Each place draws from the
// generator in a fixed order, and an occupied one draws once more, so an added or removed draw
// changes all that follows.
void Ballpark::_populate_seats(double start, double finish, const Tier& tier) {
    const std::vector<double> breaks = _section_breaks(start, finish);
    const int margin = tier.free_ends();
    for (int s = 0; s + 1 < int(breaks.size()); ++s) {
        const double a0 = breaks[size_t(s)], a1 = breaks[size_t(s) + 1], aisle = a0 + 0.6;
        // One section in four is fuller, which makes the crowd look uneven. On average (1.3 + 3 *
        // 0.8) / 4 = 0.925 of the fraction applies.
        const double taken = CROWD_FRACTION * (s % 4 == 1 ? 1.3 : 0.8);
        for (int r = 0; r < tier.rows; ++r) {
            const double depth = tier.seat_line(r), floor = tier.base + r * tier.rise;
            const int count = _places_across(a0, a1, depth);
            // With 24 places and a margin of 2, columns 2 to 21 get seats. A section too narrow
            // for both margins stays empty.
            for (int col = margin; col < count - margin; ++col) {
                const double angle = lerp(a0, a1, (col + 0.5) / count);
                const Transform seat(turn_y(yaw_at(angle)), at_edge(angle, depth, floor));
                const float shade = float(rng.range(0.83, 1.18));
                _seat_transforms.push_back(seat);
                _seat_colors.emplace_back(shade, shade, shade);
                ++seat_count;
                // The chair is recorded by now, so an unoccupied place still shows one.
                if (rng.uniform() >= taken) continue;
                const size_t group = size_t(rng.integer(0, 4));
                // A number from 0 to 28 worked out from the place itself, without the generator.
                // Column 5, row 2, section 1 gives 110 % 29 = 23, hence a height factor of about
                // 1.04.
                const int build_of = (17 * col + 7 * r + 11 * s) % 29;
                Basis turned = seat.basis * turn_y(0.1 * std::sin(13 * col + 19 * r));
                // Scales the upward axis alone: people become taller or shorter, not wider. Their
                // origin is on the tread, so the feet stay down.
                turned[1] *= float(0.94 + 0.12 * build_of / 28);
                _crowd_transforms[group].push_back({turned, seat.origin});
                ++crowd_count;
            }
            if (!tier.aisles) continue;
            // A half step in the aisle: its top is 0.2 m above the tread, about half a rise.
            build->box("concrete", at_edge(aisle, depth - 0.22 * TREAD, floor + 0.1), {1.15, 0.2, 0.5 * TREAD},
                       yaw_at(aisle), AISLE);
        }
        if (!tier.aisles) continue;
        build->beam("steel", at_edge(aisle, tier.front + 1, tier.base + 0.9),
                    at_edge(aisle, tier.front + tier.rows * TREAD - 0.4, tier.base + (tier.rows - 1) * tier.rise + 0.9),
                    0.025, 5, RAIL);
        for (int r = 0; r < tier.rows; r += 4) {
            const Vec3 foot = at_edge(aisle, tier.front + (r + 0.5) * TREAD, tier.base + r * tier.rise);
            build->beam("steel", foot, foot + UP * 0.9f, 0.025, 5, RAIL);
        }
    }
}

// --- one seat, one person; -z towards the field, origin on the tread

namespace {

const Color SEAT_SHADE(0.8f, 0.8f, 0.8f);  // what one sits on lies between two backs

std::shared_ptr<Mesh> chair_mesh(const MaterialTable& materials) {
    MeshBuilder chair(&materials);
    chair.box("darksteel", {0, 0.22f, 0.1f}, {0.07f, 0.42f, 0.06f});
    chair.box("navy", {0, 0.44f, -0.035f}, {0.43f, 0.075f, 0.4f}, 0, SEAT_SHADE);
    // Bends the backrest around the sitter: 0.18 m behind the origin in the middle and 0.215 m at
    // the sides. Four flat strips follow it, 0.04 m thick.
    const auto curve = [](float x) { return 0.18f + 0.14f * (x / 0.43f) * (x / 0.43f); };
    for (int i = 0; i < 4; ++i) {
        const float x0 = -0.215f + 0.1075f * float(i), x1 = x0 + 0.1075f, z0 = curve(x0), z1 = curve(x1);
        chair.quad("navy", {x0, 0.48f, z0}, {x0, 0.95f, z0 + 0.07f}, {x1, 0.95f, z1 + 0.07f}, {x1, 0.48f, z1},
                   {0, 0, -1});
        chair.quad("navy", {x0, 0.48f, z0 + 0.04f}, {x1, 0.48f, z1 + 0.04f}, {x1, 0.95f, z1 + 0.11f},
                   {x0, 0.95f, z0 + 0.11f}, {0, 0, 1});
        chair.quad("navy", {x0, 0.95f, z0 + 0.07f}, {x0, 0.95f, z0 + 0.11f}, {x1, 0.95f, z1 + 0.11f},
                   {x1, 0.95f, z1 + 0.07f}, UP);
    }
    return chair.as_mesh();
}

// Two flat faces in place of the whole chair. They keep the height and width of the backrest, so
// that the change of mesh shows little.
std::shared_ptr<Mesh> chair_far_mesh(const MaterialTable& materials) {
    MeshBuilder chair(&materials);
    chair.quad("navy", {-0.215f, 0.48f, 0.2f}, {-0.215f, 0.95f, 0.27f}, {0.215f, 0.95f, 0.27f}, {0.215f, 0.48f, 0.2f},
               {0, 0, -1});
    chair.quad("navy", {-0.215f, 0.44f, -0.23f}, {-0.215f, 0.44f, 0.17f}, {0.215f, 0.44f, 0.17f},
               {0.215f, 0.44f, -0.23f}, UP, SEAT_SHADE);
    return chair.as_mesh();
}

// The shirt is a vertex colour, so each shirt needs a mesh of its own while all share the "people"
// material.
std::shared_ptr<Mesh> human_mesh(const MaterialTable& materials, const Color& shirt) {
    MeshBuilder person(&materials);
    const auto beam = [&](const Color& color, Vec3 a, Vec3 b, double radius) {
        person.beam("people", a, b, radius, 6, color);
    };
    person.ellipsoid("people", {0, 0.83f, -0.03f}, {0.42f, 0.63f, 0.26f}, shirt, 5, 8);
    person.ellipsoid("people", {0, 1.25f, -0.05f}, {0.22f, 0.27f, 0.23f}, SKIN, 5, 8);
    person.ellipsoid("people", {0, 1.34f, -0.025f}, {0.225f, 0.15f, 0.23f}, HAIR, 3, 8);
    for (const float s : {-1.0f, 1.0f}) {
        beam(shirt, {0.16f * s, 1.02f, -0.02f}, {0.22f * s, 0.76f, -0.15f}, 0.067);
        beam(SKIN, {0.22f * s, 0.76f, -0.15f}, {0.13f * s, 0.64f, -0.3f}, 0.045);
        beam(TROUSERS, {0.11f * s, 0.56f, -0.02f}, {0.14f * s, 0.52f, -0.4f}, 0.09);
        beam(TROUSERS, {0.14f * s, 0.52f, -0.4f}, {0.14f * s, 0.14f, -0.42f}, 0.07);
        person.ellipsoid("people", {0.14f * s, 0.09f, -0.48f}, {0.14f, 0.13f, 0.25f}, Color::hex("#dedacb"), 3, 6);
    }
    return person.as_mesh();
}

// The same pose with fewer sides, one piece for each arm and no shoes. Body and legs keep nearly
// the same measurements, or people would jump at the change of distance.
std::shared_ptr<Mesh> human_mid_mesh(const MaterialTable& materials, const Color& shirt) {
    MeshBuilder person(&materials);
    const auto beam = [&](const Color& color, Vec3 a, Vec3 b, double radius) {
        person.beam("people", a, b, radius, 4, color);
    };
    person.ellipsoid("people", {0, 0.83f, -0.03f}, {0.42f, 0.63f, 0.26f}, shirt, 4, 6);
    person.ellipsoid("people", {0, 1.25f, -0.05f}, {0.22f, 0.27f, 0.23f}, SKIN, 5, 6);
    person.ellipsoid("people", {0, 1.32f, -0.025f}, {0.23f, 0.17f, 0.24f}, HAIR, 3, 6);
    for (const float s : {-1.0f, 1.0f}) {
        beam(shirt, {0.17f * s, 1.0f, -0.03f}, {0.15f * s, 0.64f, -0.3f}, 0.062);
        beam(TROUSERS, {0.11f * s, 0.56f, -0.02f}, {0.14f * s, 0.52f, -0.4f}, 0.088);
        beam(TROUSERS, {0.14f * s, 0.52f, -0.4f}, {0.14f * s, 0.12f, -0.42f}, 0.07);
    }
    return person.as_mesh();
}

std::shared_ptr<Mesh> human_far_mesh(const std::shared_ptr<Material>& drawn, const Color& shirt) {
    // Without a table the key names no material, so the surface gets its own below.
    MeshBuilder person(nullptr);
    person.quad("person", {-0.28f, 0.45f, 0}, {-0.28f, 1.45f, 0}, {0.28f, 1.45f, 0}, {0.28f, 0.45f, 0}, {0, 0, 1},
                shirt);
    auto mesh = person.as_mesh();
    mesh->surfaces[0].material = drawn;
    return mesh;
}

// Made once and shared by the five shirts, whose colour comes with the mesh instead. The quad
// turns towards the viewer while staying upright.
std::shared_ptr<Material> far_people() {
    auto made = std::make_shared<ShaderMaterial>("spectator");
    made->blend = Blend::alpha;
    made->cull = Cull::none;
    made->billboard = Material::Billboard::upright;
    made->set("skin", SKIN);
    made->set("hair", HAIR);
    made->set("trousers", TROUSERS);
    return made;
}

struct Band {
    double near, far;  // m from the camera; 0: open
};

// In chunks that are small and stand close together, so that each has a distance of its own.
void make_multimesh(const std::shared_ptr<Mesh>& mesh, const std::vector<Transform>& placements,
                    const std::vector<Color>& colors, Node& parent, const std::string& label, Band band,
                    size_t chunk_size) {
    // Instances are taken in the order of the list, so neighbours have to be listed together. A
    // jump beyond this distance closes the chunk even when it is not full.
    constexpr float WIDEST = 28;  // m from the first of a chunk
    int chunk = 0;
    for (size_t first = 0, last; first < placements.size(); first = last) {
        Vec3 middle(0.0f);
        // The first placement is 0 m from itself, so a chunk holds at least one. That keeps the
        // outer loop moving and the division below away from zero, provided the chunk size is not
        // zero.
        for (last = first; last < std::min(first + chunk_size, placements.size()); ++last) {
            if (glm::distance(placements[first].origin, placements[last].origin) > WIDEST) break;
            middle += placements[last].origin;
        }
        middle /= float(last - first);
        std::vector<MultiMesh::Instance> instances;
        for (size_t i = first; i < last; ++i) {
            // Positions are relative to the chunk's middle, where the node is put below. The sum
            // is the old place again, but the node now has a position of its own among its people
            // or seats.
            MultiMesh::Instance instance{{placements[i].basis, placements[i].origin - middle}};
            // The colours are either empty or as many as the placements, in the same order.
            if (!colors.empty()) instance.color = colors[i].vec4();
            instances.push_back(instance);
        }
        // What is blended covers what was drawn before it: rows go from the field backwards.
        if (mesh->surfaces[0].material && mesh->surfaces[0].material->blend == Blend::alpha)
            std::reverse(instances.begin(), instances.end());
        auto& node = parent.make<MultiMesh>(label + "_" + std::to_string(chunk++));
        node.mesh = mesh;
        node.set_position(middle);
        node.set_instances(std::move(instances));
        node.near_limit = float(band.near);
        node.far_limit = float(band.far);
        node.shadows = ShadowMode::off;
    }
}

}  // namespace

// Comes after the stands have recorded their places. Each place goes into several meshes whose
// distance bands meet at the same limit, so that one takes over where the other ends.
void Ballpark::_seats_and_crowds() {
    auto& seats = make<Node3D>("NavySeats");
    make_multimesh(chair_mesh(materials), _seat_transforms, _seat_colors, seats, "SeatsNear", {0, SEAT_NEAR}, 384);
    make_multimesh(chair_far_mesh(materials), _seat_transforms, _seat_colors, seats, "SeatsFar", {SEAT_NEAR, 0}, 384);
    crowd_root = &make<Node3D>("SparseAudience");
    const auto far = far_people();
    for (size_t i = 0; i < SHIRTS.size(); ++i) {
        const std::vector<Transform>& people = _crowd_transforms[i];
        const std::string group = std::to_string(i);
        make_multimesh(human_mesh(materials, SHIRTS[i]), people, {}, *crowd_root, "PeopleNear" + group, {0, CROWD_NEAR},
                       96);
        make_multimesh(human_mid_mesh(materials, SHIRTS[i]), people, {}, *crowd_root, "PeopleFar" + group,
                       {CROWD_NEAR, CROWD_MID}, 96);
        make_multimesh(human_far_mesh(far, SHIRTS[i]), people, {}, *crowd_root, "PeopleDot" + group, {CROWD_MID, 0},
                       96);
    }
    // The lists were needed only to build the instances. Left filled, they would be drawn a second
    // time by another call.
    _seat_transforms.clear();
    _seat_colors.clear();
    for (auto& people : _crowd_transforms) people.clear();
}
