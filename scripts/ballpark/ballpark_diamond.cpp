// Bases, plate, mound, chalk, and the wall round the field.

#include "engine/core/text.h"
#include "engine/os/arrival.h"
#include "engine/physics/static_shapes.h"
#include "engine/visual/model.h"
#include "scripts/ball/bags.h"
#include "scripts/ballpark/ballpark.h"
#include "scripts/ballpark/stadium_asset_pack.h"

using namespace engine;

namespace {

constexpr float CHALK_HEIGHT = 0.028f;  // of the mesh; the shader lays it down
constexpr float PROUD = 0.006f;         // m that plate and rubber stand out of the dirt
// MOUND_TOP is the 0.286 rise in _mound less its 0.02 sinking; change them together, or rubber and
// collision part from the mesh.
constexpr float MOUND_RADIUS = 2.7432f, MOUND_SLOPE = 1.95f, MOUND_TOP = 0.266f;
constexpr float WALL_DEPTH = 0.24f;
const Color MODEL_PAD = Color::hex("#27372f");  // the model is made for this colour of the walls
const Vec3 MOUND_CENTER{0, 0, -17.9832f};
const Vec3 UP{0, 1, 0};

// The named node stands in the tree at once and the model is hung under it by the callback. If no
// model comes, the node stays empty. The callback holds its own copy of asset, so it does not
// depend on the caller's string.
void place(Node& parent, const std::string& asset, const std::string& name, const Transform& at) {
    auto& piece = parent.make<Node3D>(name);
    piece.set_transform(at);
    arrival::then(piece, [&piece, asset] {
        if (auto model = models::instance("assets/zentrofal/" + asset + ".glb")) piece.add(std::move(model));
    });
}

}  // namespace

void Ballpark::_diamond() {
    for (int base = 1; base < HOME; ++base) _realistic_base(Vec3(BAGS[size_t(base)]));
    place(*this, "Home_Plate", "ZentrofalHomePlate", Transform(Vec3(0, PROUD, 0)));

    // s mirrors everything in the loop: -1 is the third-base side, +1 the first-base side.
    for (const float s : {-1.0f, 1.0f}) {
        const Vec3 along = glm::normalize(Vec3(s, 0, -1));
        // The foul line starts at z = -1.4025, the outer front edge of the batter's box chalk
        // (1.37 + 0.0325), so the two meet without a gap.
        const Vec3 start(s * 1.4025f, CHALK_HEIGHT, -1.4025f), end = along * 100.0f + Vec3(0, CHALK_HEIGHT, 0);
        // side is half the line's width across its direction. level is longer by the root of 2,
        // because the near end is cut parallel to x while the line runs at 45 degrees; the width
        // stays 0.085 m.
        const Vec3 side = glm::cross(along, UP) * 0.0425f, level(0.0425f * std::numbers::sqrt2_v<float>, 0, 0);
        build->quad("chalk", start - level, start + level, end + side, end - side, UP);
        _batter_box(s * 0.91);
        // Two strokes parallel to the foul line, about 2.6 and 5.2 m into foul ground.
        _line({s * 21.0f, 0, -17.3f}, {s * 27.0f, 0, -23.3f}, 0.07);
        _line({s * 22.8f, 0, -15.5f}, {s * 28.8f, 0, -21.5f}, 0.07);
        for (int i = 0; i < 48; ++i) {  // on-deck circle
            const auto rim = [&](int k) { return Vec3(s * 10, 0, 5) + turn_y(TAU * k / 48) * Vec3(0, 0, 0.8f); };
            _line(rim(i), rim(i + 1), 0.06);
        }
    }
    _mound();
    place(*this, "Pitching_Rubber", "ZentrofalPitchingRubber",
          Transform(Vec3(0, MOUND_TOP + PROUD, float(-(PITCH_DISTANCE + 0.0762)))));
}

void Ballpark::_realistic_base(const Vec3& position) {
    // Only x tells the bases apart, with a margin of 1 m either side of the centre line for second
    // base.
    const std::string number = position.x > 1 ? "1" : position.x < -1 ? "3" : "2";
    Transform at(turn_y(PI / 4), {position.x, 0.018f, position.z});
    // Only the two level axes are widened, so the bag keeps its height.
    at.basis[0] *= 1.2f;
    at.basis[2] *= 1.2f;
    place(*this, "Base_" + number, "ZentrofalBase" + number, at);
}

// The ends are cut square and a and b must differ on the ground, or there is no direction to
// normalize. Their heights are replaced by the chalk's, so callers pass 0.
void Ballpark::_line(Vec3 a, Vec3 b, double width) {
    const Vec3 side = glm::cross(glm::normalize(b - a), UP) * float(width / 2);
    a.y = b.y = CHALK_HEIGHT;
    build->quad("chalk", a - side, a + side, b + side, b - side, UP);
}

void Ballpark::_batter_box(double center_x) {
    const auto corners = [&](double by) {
        const float x = float(center_x), w = float(0.61 + by), near = float(0.46 + by), far = float(-1.37 - by);
        return std::array<Vec3, 4>{Vec3(x - w, CHALK_HEIGHT, near), Vec3(x + w, CHALK_HEIGHT, near),
                                   Vec3(x + w, CHALK_HEIGHT, far), Vec3(x - w, CHALK_HEIGHT, far)};
    };
    // The chalk is centred on the nominal box: growing and shrinking it by 0.0325 leaves a band
    // 0.065 m wide. Its four pieces meet at mitred corners and do not overlap.
    const auto outer = corners(0.0325), inner = corners(-0.0325);
    for (size_t i = 0; i < 4; ++i) {
        const size_t next = (i + 1) % 4;
        build->quad("chalk", outer[i], outer[next], inner[next], inner[i], UP);
    }
}

void Ballpark::_mound() {
    constexpr int RINGS = 9, SIDES = 64;
    // A builder of its own, because the mound becomes a separate mesh that takes the field
    // material.
    MeshBuilder mound;
    const auto point = [](int ring, int side) {
        const float r = MOUND_RADIUS * float(ring) / RINGS;
        // Flat out to a radius of 0.793 m, then a straight slope to 0.02 m below field level at
        // the rim. Ring 2 is still at 0.266, ring 3 at about 0.248.
        const float height = 0.286f * clamp((MOUND_RADIUS - r) / MOUND_SLOPE, 0.0f, 1.0f) - 0.02f;
        const double t = TAU * side / SIDES;
        return MOUND_CENTER + Vec3(float(std::sin(t)) * r, height, float(std::cos(t)) * r);
    };
    for (int ring = 0; ring < RINGS; ++ring) {
        for (int side = 0; side < SIDES; ++side) {
            const Vec3 a = point(ring, side), b = point(ring + 1, side), c = point(ring + 1, side + 1),
                       d = point(ring, side + 1);
            // In the innermost ring a and d are the same point, so the normal is taken from a, b
            // and c, which stay distinct.
            mound.quad("mound", a, b, c, d, glm::normalize(glm::cross(b - a, c - a)));
        }
    }
    make<MeshInstance>("Mound", mound.as_mesh()).override_material = field_material;

    auto& shape = make<MoundShape>("MoundCollision");
    shape.set_position(MOUND_CENTER);
    // The same profile as the mesh: flat top, straight slope, rim at -0.02. A change to one needs
    // the same change in the other.
    shape.top_radius = MOUND_RADIUS - MOUND_SLOPE;
    shape.rim_radius = MOUND_RADIUS;
    shape.top = MOUND_TOP;
    shape.rim = -0.02f;
    shape.bottom = -0.2f;
}

// Goes once round the park in 180 sections of 2 degrees, starting at the left foul pole. Models
// are collected and placed as two batches, while quads and beams go into the shared build.
void Ballpark::_boundary() {
    std::vector<Transform> pads, frames;
    for (int i = 0; i < 180; ++i) {
        const double a0 = 2 * i - 45, a1 = a0 + 2, middle = a0 + 1;
        const auto near = [&](double angle) { return std::abs(wrap_degrees(middle - angle)) < 4.1; };
        // Leaves out five sections at each dugout, for instance from 243 to 253 degrees, together
        // with their collision.
        if (near(DUGOUT_HOME_ANGLE) || near(DUGOUT_AWAY_ANGLE)) continue;
        const bool outfield = std::abs(wrap_degrees(middle)) < 45;
        const double m = middle * PI / 180;
        // Height is asked at the middle of the section, since the ends can lie on a foul line,
        // where it jumps between outfield and foul wall.
        const float height = float(stadium_definitions::wall_height(std::sin(m), -std::cos(m)));
        const Vec3 a = at_edge(a0, 0), b = at_edge(a1, 0), along = b - a, out = outward(middle), up(0, height, 0);
        const Vec3 a_back = at_edge(a0, WALL_DEPTH), b_back = at_edge(a1, WALL_DEPTH);
        const double yaw = std::atan2(-along.z, along.x);
        const float length = glm::length(along);

        // wide and high are the model's own size, stretched to the section; depth is left alone
        // and deep only moves the piece outwards. At centre field in the classic park a pad is
        // widened by 4.26 / 1.2, about 3.55 times.
        const auto stretched = [&](float wide, float high, float deep) {
            const Basis turned = turn_y(yaw);
            return Transform({turned[0] * (length / wide), turned[1] * (height / high), turned[2]},
                             (a + b) * 0.5f + out * deep);
        };
        pads.push_back(stretched(1.2f, 1.8165f, 0.0925f));
        frames.push_back(stretched(3.6f, 1.95f, 0.18f));

        if (outfield) {
            const Vec3 band(0, height - 0.18f, 0);
            build->quad("yellow", a + band, a + up, b + up, b + band, -out);
            build->beam("darksteel", a + Vec3(0, 0.15f, 0), a + Vec3(0, height - 0.06f, 0), 0.025, 4);
        }
        build->quad("pad", b_back, b_back + up, a_back + up, a_back, out);
        build->quad(outfield ? "yellow" : "pad", a + up, a_back + up, b_back + up, b + up, UP);
        const Vec3 rail(0, height + 0.04f, 0);
        build->beam(outfield ? "yellow" : "darksteel", a + rail, b + rail, 0.035, 6);
        // The extra 0.08 m makes neighbouring boxes overlap at the joints, where the wall bends.
        // The box is centred on the wall line, so it reaches 0.14 m into the field.
        add_box_collision((a + b) * 0.5f + up * 0.5f, {length + 0.08f, height, 0.28f}, yaw);
    }
    const Color pad = static_cast<ShaderMaterial&>(*materials.at("pad")).get<Color>("tint");
    const Color hue(pad.r / MODEL_PAD.r, pad.g / MODEL_PAD.g, pad.b / MODEL_PAD.b);
    // A hue of luminance 1.2 gets the factor 0.7. The pad tint must not be black, as this divides
    // by its luminance.
    const float even = 0.84f / hue.luminance();  // as dark in every park: the ball flies before it
    stadium_asset_pack::batch(*this, "Fence_Padding", pads, hue * Color(even, even, even));
    stadium_asset_pack::batch(*this, "Fence_Frame", frames);

    const Vec3 low(0, float(stadium_definition.foul_wall), 0), high(0, float(stadium_definition.wall), 0);
    for (const double angle : {-45.0, 45.0}) {
        const Vec3 p = wall_point(angle), rear = at_edge(angle, WALL_DEPTH);
        // Closes the step beside the pole where the low foul wall meets the outfield wall, from
        // 1.15 to 3.25 m in the classic park.
        build->quad("pad", p + low, rear + low, rear + high, p + high);
        // Points into fair ground at right angles to the foul line; the yaw turns the model's x
        // axis onto it.
        const Vec3 wing = glm::normalize(Vec3(angle < 0 ? 1 : -1, 0, -1));
        stadium_asset_pack::spawn(*this, "Foul_Pole", p, std::atan2(-wing.z, wing.x));
    }

    // The outer signs hang 2 degrees inside the poles but show the distance at the line itself.
    for (const auto& [angle, distance] : {std::pair{-43.0, stadium_definition.line},
                                          {0.0, stadium_definition.center},
                                          {43.0, stadium_definition.line}}) {
        add_text(format("%.0f", distance), at_edge(angle, -0.145, 1.5), 0.013, Color::hex("#e0dcc5"),
                 yaw_at(angle) + PI, 1.4);
    }

    // Eight modules of 9.5 degrees cover 142 to 218, evenly about straight behind home. Each is
    // stretched from 6 m to its chord, so neighbours share their end points.
    for (int i = 0; i < 8; ++i) {
        const Vec3 p0 = at_edge(142 + 9.5 * i, -0.35, 1.2), p1 = at_edge(151.5 + 9.5 * i, -0.35, 1.2), along = p1 - p0;
        Node3D& module =
            stadium_asset_pack::spawn(*this, "Backstop_Module", (p0 + p1) * 0.5f, std::atan2(-along.z, along.x));
        module.set_scale({glm::length(along) / 6.0f, 1, 1});
    }
}
