/*
 * Hangs pictures along the curved edge of the park and raises two boards above it. setup walks the
 * tables of angles; for each strip add_strip bends a row of flat facets along the edge, while
 * _wing_board puts a framed board on posts. All positions come from the root's edge and outward
 * direction, so the park's definition and its materials have to be ready before setup.
 */
#include "scripts/ballpark/stadium_ads.h"

#include <map>

#include "scripts/ballpark/ballpark.h"
#include "scripts/ballpark/stadium_finish.h"

using namespace engine;

namespace {

// For the wings the angle is the middle of the board, not its beginning.
struct Place {
    double angle;  // where it begins, park degrees
    const char* art;
};
// Spans have to be whole multiples of FACET, since add_strip lays facets of exactly 2 degrees: 3
// for a wall strip, 6 for one at the backstop.
constexpr double WALL_SPAN = 6, BACKSTOP_SPAN = 12, FACET = 2;  // degrees
// Each strip is followed by 2 degrees of bare wall, and 6 degrees stay free in the middle, from -3
// to 3.
constexpr Place WALL[] = {{-41, "wordmark"}, {-33, "site"}, {-25, "stores"}, {-17, "slogan"}, {-9, "career"},
                          {3, "wordmark"},   {11, "site"},  {19, "stores"},  {27, "slogan"},  {35, "career"}};
constexpr Place BACKSTOP[] = {{155, "stores"}, {167, "wordmark"}, {181, "site"}, {193, "slogan"}};
constexpr Place WINGS[] = {{-11, "wing_left"}, {11, "wing_right"}};

std::shared_ptr<StandardMaterial> picture(const std::string& art) {
    auto made = stadium_finish::material({1, 1, 1}, 0.88);
    // stadium_finish::material turns vertex tints on, but the surfaces made here carry no colours.
    made->vertex_color = false;
    made->specular = 0.15f;
    made->albedo_texture = Texture::load("assets/ads/" + art + ".png");
    if (made->albedo_texture) made->albedo_texture->repeat = false;  // its upper edge would show at the lower one
    return made;
}

// Follows the wall 3.5 cm before it. The picture reads from left to right for who stands on the field.
void add_strip(Surface& strip, const Ballpark& root, double start, double span, double bottom, double top) {
    constexpr double OFFSET = -0.035;
    const int facets = int(std::lround(span / FACET));
    // Outward cross up is the right hand of someone on the field who looks at the wall.
    const Vec3 right = glm::cross(root.outward(start + span / 2), Vec3(0, 1, 0));
    // Negative when growing angles run to the viewer's left. Then u is counted backwards: over 3
    // facets the edges get 1, 0.67, 0.33 and 0, and the lettering still reads forwards.
    const bool mirrored = glm::dot(root.at_edge(start + span, OFFSET) - root.at_edge(start, OFFSET), right) < 0;
    for (int k = 0; k < facets; ++k) {
        const double a0 = start + FACET * k, a1 = a0 + FACET;
        const auto u = [&](int edge) {
            return mirrored ? 1 - float(edge) / float(facets) : float(edge) / float(facets);
        };
        const uint32_t first = uint32_t(strip.positions.size());
        // Every facet has four corners of its own, because its normal differs from that of its
        // neighbour.
        strip.positions.insert(strip.positions.end(),
                               {root.at_edge(a0, OFFSET, bottom), root.at_edge(a0, OFFSET, top),
                                root.at_edge(a1, OFFSET, top), root.at_edge(a1, OFFSET, bottom)});
        strip.uvs.insert(strip.uvs.end(), {{u(k), 1}, {u(k), 0}, {u(k + 1), 0}, {u(k + 1), 1}});
        strip.normals.insert(strip.normals.end(), 4, -root.outward(a0 + FACET / 2));
        // Seen from the field the winding depends on which way the angles run; the material is
        // drawn from both sides, so either shows.
        for (const uint32_t corner : {0, 1, 2, 0, 2, 3}) strip.indices.push_back(first + corner);
    }
}

}  // namespace

void StadiumAds::setup(const Ballpark& root) {
    // Each stands for itself: a picture is as large as its nearest copy is seen, and none spans the field.
    std::map<std::string, std::shared_ptr<StandardMaterial>> pictures;
    const auto add = [&](const Place& place, double span, double bottom, double top) {
        // The first strip with a picture makes its material and later ones share it.
        auto& shown = pictures[place.art];
        if (!shown) shown = picture(place.art);
        Surface strip;
        add_strip(strip, root, place.angle, span, bottom, top);
        strip.material = shown;
        make<MeshInstance>(std::string("Ad_") + place.art, Mesh::of(std::move(strip))).shadows = ShadowMode::off;
    };
    // Keeps 15 cm below the top of a low wall: one of 2.5 m gives 2.35, and from 3.09 m upwards
    // the limit is 2.94.
    for (const Place& place : WALL) add(place, WALL_SPAN, 0.26, std::min(2.94, root.stadium_definition.wall - 0.15));
    for (const Place& place : BACKSTOP) add(place, BACKSTOP_SPAN, 0.1, 1.04);
    if (root.stadium_id == "community") return;
    for (const Place& place : WINGS) _wing_board(root, place.angle, place.art);
}

void StadiumAds::_wing_board(const Ballpark& root, double angle, const char* art) {
    // The middle of the frame, 12 m behind the edge and 15.6 m up.
    const Vec3 middle = root.at_edge(angle, 12, 15.6);
    const double yaw = root.yaw_at(angle);
    const auto steel_box = [&](const char* part, const Vec3& size, const Vec3& at) -> MeshInstance& {
        Surface box = shapes::box(size);
        box.material = root.materials.at("darksteel");
        auto& made = make<MeshInstance>(part, Mesh::of(std::move(box)));
        made.set_transform({turn_y(yaw), at});
        return made;
    };
    steel_box("AdWingFrame", {14.8f, 7.7f, 0.7f}, middle);

    Surface face = shapes::upright_quad(14.2f, 7.1f);
    // picture makes a new material at each call, so going unshaded here leaves the strips lit.
    auto lit_from_within = picture(art);
    lit_from_within->unshaded = true;
    lit_from_within->albedo = {0.94f, 0.94f, 0.94f};
    face.material = lit_from_within;
    auto& board = make<MeshInstance>(std::string("Ad_") + art, Mesh::of(std::move(face)));
    board.shadows = ShadowMode::off;
    // The frame reaches 0.35 m towards the field from its middle; at 0.38 m the picture stands 3
    // cm clear of it and does not flicker. The added half turn makes it face the field.
    board.set_transform({turn_y(yaw + PI), middle - root.outward(angle) * 0.38f});

    for (const float side : {-5.2f, 5.2f}) {
        // The posts are 12 m high about a middle at 6 m, so they stand from 0 to 12 and end 25 cm
        // inside the frame, whose lower edge is at 11.75.
        steel_box("AdWingPost", {0.5f, 12, 0.5f}, middle + Vec3(0, -9.6f, 0) + turn_y(yaw) * Vec3(side, 0, 0)).shadows =
            ShadowMode::off;
    }
}
