/*
 * Keeps a small off-screen scene with its own lamps and an orthographic camera, and asks for a new
 * picture when something in it changes. StudioWindow reports its size in pixels and the time
 * passed to seen() on each frame it is visible; seen() resizes the picture, runs the moves
 * callback at a limited rate and asks for a drawing. Framing, zoom and the picture's shape meet in
 * _fit(), which works out the camera height from them. The window holds the studio by a handle and
 * tests it before each use.
 */
#include "scripts/lobby/studio.h"

#include <algorithm>

#include "engine/scene/tree.h"

using namespace engine;

static constexpr double BETWEEN_MOVES = 1.0 / 30, LONGEST_MOVE = 0.1;  // s
static constexpr float TURN = 0.012f;          // rad a unit of a drag

const StudioLook StudioLook::PORTRAIT{
    .pixels = {224, 224},
    .ambient = Color::hex("#ede5d6"),
    .ambient_energy = 0.65f,
    .key = {-35, -25, Color::hex("#fff0d7"), 1.8f},
    .fill = {-15, 150, {1, 1, 1}, 0.65f},
};
const StudioLook StudioLook::SHOP{
    .key = {-35, -30, Color::hex("#fff1dd"), 1.65f, true},
    .fill = {-10, 140, Color::hex("#9cbed8"), 0.78f},
};
const StudioLook StudioLook::OUTFIT{
    .ambient = Color::hex("#bcc9d8"),
    .ambient_energy = 0.58f,
    .key = {-30, -35, Color::hex("#fff0dc"), 1.7f},
    .fill = {-10, 140, Color::hex("#a7c6e6"), 0.85f},
};
const StudioLook StudioLook::DELIVERY{
    .ground = Color::hex("#12291c"),
    .ambient = Color::hex("#dce5ef"),
    .ambient_energy = 0.6f,
    .key = {-45, -35, {1, 1, 1}, 1.5f, true},
    .fill = {-20, 140, {1, 1, 1}, 0.6f},
};

Studio::Studio(const StudioLook& look)
    : View("Studio"),
      table(&make<Node3D>("Table")),
      ground(look.ground),
      _camera(&make<Camera>("Camera")),
      _fixed_size(look.pixels.x > 0) {
    own_world = smooth_edges = transparent = true;
    // A look that names its pixels keeps that size for good; otherwise seen() sets the size from
    // the window.
    if (_fixed_size) size = look.pixels;
    else samples = 2;
    shadow_settings.splits = 2;
    shadow_settings.distance = 8;
    shadow_settings.map_size = 512;
    Environment& air = make<Environment>("Air");
    air.background_color = {0, 0, 0, 0};
    air.ambient_color = look.ambient;
    air.ambient_energy = look.ambient_energy;
    air.tone = ToneCurve::filmic;
    for (const StudioLook::Lamp& lamp : {look.key, look.fill}) {
        Light& light = make<Light>("Lamp");
        light.set_rotation(Vec3(lamp.pitch, lamp.yaw, 0) * float(PI / 180));
        light.color = lamp.color;
        light.energy = lamp.energy;
        light.shadows = lamp.shadows;
    }
    _camera->orthographic = true;
    _camera->near_plane = 0.03f;
    set_camera(_camera);
    frame({0, 1, 0}, {0, 1, 4}, 2.24f);
}

void Studio::frame(const Vec3& at, const Vec3& from, float height, float width) {
    _camera->set_position(from);
    _camera->look_at(at);
    _height = height;
    _width = width;
    _fit();
}

// Measures the visible meshes as they stand now, so it has to be called again after the contents
// change. A box 2 m tall gets 2.54 m of picture; one 0.05 m tall would get 0.0635 m and is held at
// LEAST.
void Studio::frame_all(const Vec3& aside) {
    constexpr float MARGIN = 1.27f, LEAST = 0.12f;  // m
    Aabb box = Aabb::empty();
    for (const MeshInstance* mesh : table->all<MeshInstance>()) {
        if (mesh->mesh && mesh->visible) box.merge(mesh->world_bounds());
    }
    frame(box.centre(), box.centre() + aside, std::max(LEAST, box.size().y * MARGIN), box.size().x * MARGIN);
}

void Studio::_fit() {
    // The width counts as the height it needs in this shape: 3 m in a 400 by 200 picture needs 1.5
    // m, so a _height of 2 wins, and a zoom of 1.25 leaves 1.6.
    _camera->height = std::max(_height, _width * float(size.y) / float(size.x)) / _zoom;
    redraw();
}

void Studio::turn(float by) {
    table->set_rotation(table->rotation() + Vec3(0, by, 0));
    redraw();
}

void Studio::zoom(float factor) {
    _zoom = clamp(_zoom * factor, 0.65f, 1.65f);
    _fit();
}

void Studio::seen(double dt, const Vec2& pixels) {
    // The lower bound also keeps size.x from being zero when _fit() divides by it.
    const IVec2 wanted = glm::clamp(IVec2(pixels), IVec2(16), IVec2(1400));
    if (!_fixed_size && size != wanted) {
        size = wanted;
        _fit();
    }
    if (!moves) return;
    _since_moved += dt;
    if (_since_moved < BETWEEN_MOVES) return;
    // Passes on the time gathered over the skipped frames, so speed does not depend on the frame
    // rate. After a stall of half a second the move still gets only 0.1 s.
    moves(std::min(_since_moved, LONGEST_MOVE));
    _since_moved = 0;
    redraw();
}

StudioWindow::StudioWindow(Studio& studio) : Control("StudioWindow"), _studio(studio) {
    if (studio.ground.a > 0) add(std::make_unique<ColorRect>(studio.ground)).fill_parent();
    add(std::make_unique<Picture>(studio.texture())).fill_parent();
    // The children let the pointer through, so that drags and the wheel reach the window itself.
    for (const auto& child : children()) static_cast<Control&>(*child).pointer_use = PointerUse::ignore;
    // Read only here, so a studio that must not turn has to say so before its window is made.
    if (!studio.turns) pointer_use = PointerUse::ignore;
}

void StudioWindow::on_enter_tree() { set_frame_steps(true); }

void StudioWindow::frame_step(double dt) {
    if (!_studio || !visible_in_tree()) return;
    // Turns view units into window pixels: a window 1440 high over a view 720 high gives 2, and a
    // rect 300 wide asks for 600.
    const float pixels = tree()->window_size.y / std::max(1.0f, tree()->view_size.y);
    _studio->seen(dt, global_rect().size * pixels);
}

void StudioWindow::on_pointer(PointerEvent& event) {
    if (event.kind == PointerEvent::Kind::wheel) {
        event.handled = _studio && _studio->zooms;
        // The two factors are inverses, so a step in and a step out cancel unless zoom() hits a
        // limit.
        if (event.handled) _studio->zoom(event.relative.y < 0 ? 1.1f : 1 / 1.1f);
    }
    if (event.kind == PointerEvent::Kind::move && event.held && _studio) _studio->turn(event.relative.x * TURN);
}
