// 20,000 seats in one draw, each with a tint of its own, some above 1.
#include "engine/core/random.h"
#include "gallery/gallery.h"

using namespace gallery;

// Builds one seat mesh from two boxes and sets 80 rows of 250 of them in rings round the origin,
// to be drawn as one MultiMesh. Seats lie 0.55 m apart along the arc, so the angle shrinks as the
// radius grows: row 0 at 22 m reaches from -3.125 rad to almost the same on the other side, nearly
// a full circle, while row 79 at 85.2 m covers only about 0.8 rad to either side.
SCENE(crowd) {
    stage.afternoon();
    stage.view.samples = 2;
    Surface seat = shapes::box({0.44f, 0.06f, 0.42f});
    seat.append(shapes::box({0.44f, 0.4f, 0.05f}), Transform(Vec3(0, 0.2f, 0.2f)));
    auto navy = std::make_shared<StandardMaterial>();
    navy->albedo = Color::hex("#1d4a7a");
    navy->roughness = 0.79f;
    navy->vertex_color = true;
    seat.material = navy;
    MultiMesh& seats = stage.view.make<MultiMesh>("Seats");
    seats.mesh = Mesh::of(std::move(seat));
    Random random(20261028);
    std::vector<MultiMesh::Instance> places;
    for (int row = 0; row < 80; ++row) {
        for (int column = 0; column < 250; ++column) {
            const double angle = (column - 125) * 0.55 / (22 + row * 0.8), away = 22 + row * 0.8;
            const float tint = float(random.range(0.83, 1.18));
            places.push_back({{turn_y(-angle),
                               Vec3(float(std::sin(angle) * away), float(row) * 0.42f, -float(std::cos(angle) * away))},
                              Vec4(tint, tint, tint, 1),
                              Vec4(0.0f)});
        }
    }
    seats.set_instances(std::move(places));
    stage.put(shapes::flat_quad(200, 200), Color::hex("#b2b2a7"), {0, -0.4f, 0});
    stage.look({0, 6, 4}, {0, 11, -40}, 60);
    stage.save();
}
