// Dugouts, scoreboard, light towers, and the end of the architecture.

#include "scripts/ballpark/ballpark.h"
#include "scripts/ballpark/stadium_ads.h"
#include "scripts/ballpark/stadium_asset_pack.h"
#include "scripts/ballpark/urban_stadium.h"
#include "scripts/ballpark/venue_architecture.h"

using namespace engine;

void Ballpark::_dugouts() {
    for (const double angle : {DUGOUT_AWAY_ANGLE, DUGOUT_HOME_ANGLE}) stadium_asset_pack::dugout(*this, angle);
}

void Ballpark::_scoreboard() {
    const bool small = stadium_id == "community";
    // One scale shrinks the board, its picture and its supports together, while the height and
    // offset of its centre are chosen apart. The full board is 32 m wide with its lower edge at
    // 18.8 - 8.15 = 10.65 m; at 0.42 it is 13.4 m wide and begins about 4.6 m up.
    const float s = small ? 0.42f : 1.0f;
    const double height = small ? 8.0 : 18.8, offset = small ? 8.0 : 12.0, yaw = yaw_at(0);
    const Vec3 middle = at_edge(0, offset, height);
    build->box("darksteel", middle, Vec3(32.0f, 16.3f, 1.1f) * s, yaw);
    build->box("steel", middle + Vec3(0, 8.35f, 0) * s, Vec3(32.3f, 0.18f, 1.2f) * s, yaw);

    Surface board = shapes::upright_quad(30.9f, 15.45f);
    auto picture = std::make_shared<StandardMaterial>();
    picture->unshaded = true;
    picture->cull = Cull::none;
    picture->albedo_texture = Texture::load("assets/surfaces/scoreboard.png");
    board.material = picture;
    auto& face = make<MeshInstance>("PracticeScoreboard", Mesh::of(std::move(board)));
    face.shadows = ShadowMode::off;
    // Half the box's depth is 0.55, so 0.61 holds the picture 0.06 m (times the scale) clear of
    // its front. In the same plane the two would flicker.
    face.set_transform({turn_y(yaw + PI) * s, middle - outward(0) * (0.61f * s)});

    // What bears it stands behind it: nothing hides the score.
    const auto behind = [&](double across, double up) {
        return middle + turn_y(yaw) * (Vec3(DVec3(across, up, 1.05)) * s);
    };
    for (const double side : {-1.0, 1.0}) {
        const Vec3 head = behind(12.4 * side, 0);
        build->beam("darksteel", {head.x, 0, head.z}, head, 0.46 * double(s), 8);
        // The two passes run in opposite directions, so these braces cross in an X between the
        // posts.
        build->beam("darksteel", behind(-10 * side, -17), behind(10 * side, -8.4), 0.13 * double(s), 6);
    }
    build->beam("darksteel", behind(-15, -8.4), behind(15, -8.4), 0.14 * double(s), 6);
}

void Ballpark::_furniture() {
    for (const double angle : {-38.0, 38.0, DUGOUT_AWAY_ANGLE, DUGOUT_HOME_ANGLE}) {
        // The towers must clear the stands. Behind the infield the roof ends about 37.7 m beyond
        // the wall, so 41 m is free; in the outfield the back wall stands at about 12.6 m, so 20 m
        // will do.
        const Vec3 foot = at_edge(angle, std::abs(wrap_degrees(angle)) < 46 ? 20 : 41);
        const double yaw = yaw_at(angle);
        const Basis turned = turn_y(yaw);
        const Vec3 top = foot + Vec3(0, 34, 0);
        build->beam("steel", foot, top, 0.4, 10);
        build->box("darksteel", top, {8, 4.8f, 0.3f}, yaw);
        for (int row = 0; row < 4; ++row) {
            for (int col = 0; col < 8; ++col) {
                // Lamp centres run from -3.5 to 3.5 m across and from 32.2 to 35.5 m up, which
                // keeps the 32 lamps of a tower within its 8 by 4.8 m panel. Negative z is the
                // field side.
                const Vec3 lamp = foot + turned * Vec3(-3.5f + float(col), 32.2f + 1.1f * float(row), -0.25f);
                build->box("steel", lamp, {0.64f, 0.72f, 0.45f}, yaw);
                build->box("chalk", lamp + turned * Vec3(0, 0, -0.26f), {0.51f, 0.57f, 0.04f}, yaw);
            }
        }
    }
}

void Ballpark::_surroundings() {
    if (stadium_id == "community") return venue_architecture::community_surroundings(*this);
    if (stadium_id == "dome") return venue_architecture::dome_enclosure(*this);
    if (stadium_id == "urban_night") return urban_stadium::build_city(*this);
    _furniture();
}

// Comes after everything that adds to the builder. The loop below looks for the nodes that the
// commit has just made, by label and material key, so renaming either one silently brings their
// shadows back.
void Ballpark::_finish_architecture() {
    static_triangles = build->triangle_count;
    build->commit_to(*this, "Architecture");
    make<StadiumAds>("AdBoards").setup(*this);
    for (const auto& child : children()) {
        // Chalk, beams too thin for the shadow maps, and the hall that would shut out its own sun.
        const auto is = [&](const char* start) { return child->name.starts_with(start); };
        if (!is("Architecture_chalk") && !is("Architecture_steel") && !is("Architecture_darksteel") &&
            !is("Architecture_dome_"))
            continue;
        if (auto* mesh = dynamic_cast<VisualNode*>(child.get())) mesh->shadows = ShadowMode::off;
    }
}
