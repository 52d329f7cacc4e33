/*
 * Draws a small world into a texture and shows that as a picture. The first successful show()
 * loads the body, later ones only reshape it; frame_step() moves the animation and asks for a new
 * picture at most thirty times a second. A new shape or a drag fills up the waiting time, so that
 * the next visible frame draws at once. Without a body, stepping and turning do nothing.
 */
#include "scripts/lobby/player_preview.h"

#include <algorithm>

#include "engine/scene/tree.h"
#include "engine/visual/model.h"
#include "scripts/characters/natural_posture.h"
#include "scripts/platform/ui_kit.h"
#include "scripts/players/character_shape.h"
#include "scripts/players/player_materials.h"

using namespace engine;

static constexpr double BETWEEN_PICTURES = 1.0 / 30;  // s
static constexpr float TURN = 0.012f;                 // rad a unit of a drag

PlayerPreview::PlayerPreview() : Control("PlayerPreview") {
    _view = &make<View>("View");
    _view->own_world = _view->transparent = _view->smooth_edges = true;
    _view->samples = 2;
    // The view draws only when frame_step() requests it, so a hidden player asks for no pictures.
    _view->update = View::Update::never;
    Environment& air = _view->make<Environment>("Air");
    air.background_color = {0, 0, 0, 0};
    air.ambient_color = Color::hex("#c5d2dc");
    air.ambient_energy = 0.62f;
    _light({-35, -30, 0}, Color::hex("#fff1dd"), 1.65f);
    _light({-10, 140, 0}, Color::hex("#9cbed8"), 0.78f);
    _picture = &make<Picture>("Picture", _view->texture(), Picture::Fit::fit);
    _picture->fill_parent();
}

void PlayerPreview::_light(const Vec3& degrees, const Color& color, float energy) {
    Light& light = _view->make<Light>("Light");
    light.set_rotation(degrees * float(PI / 180));
    light.color = color;
    light.energy = energy;
}

void PlayerPreview::on_enter_tree() {
    set_frame_steps(true);
    Camera& camera = _view->make<Camera>("Camera");
    camera.orthographic = true;
    camera.height = 2.24f;
    camera.set_position({0, 1, 4});
    camera.look_at({0, 1, 0});
    _view->set_camera(&camera);
}

void PlayerPreview::show(const std::string& character) {
    if (!_body) {
        auto body = models::instance("assets/player/fielder.glb");
        // The body stays null, so the next call tries to load it again.
        if (!body) return;
        _body = &_view->add(std::move(body));
        _skeleton = _body->find_first<Skeleton>();
        _animation = _body->find_first<AnimationPlayer>();
        _bones = PlayerBones(*_skeleton);
        player_materials::apply(*_body);
        for (const char* hidden : {"FungoBat", "Hand_Left"}) {
            if (auto* mesh = _body->find_first<MeshInstance>(hidden)) mesh->visible = false;
        }
        _body->set_rotation({0, 0.3f, 0});
        _animation->set_manual(true);
        _animation->play("Idle");
    }
    character_shape::apply(_body, "custom:" + character);
    _since_drawn = BETWEEN_PICTURES;
}

void PlayerPreview::frame_step(double dt) {
    if (!_body || !visible_in_tree()) return;
    _since_drawn += dt;
    if (_since_drawn < BETWEEN_PICTURES) return;
    // The animation is manual and gets all the time gathered since the last picture, but at most
    // 0.1 s, so it does not leap after a stall. The shoulders come after it, as it would overwrite
    // them.
    _animation->advance(std::min(_since_drawn, 0.1));
    _since_drawn = 0;
    natural_posture::relax_shoulders(*_skeleton, _bones);
    // Screen pixels to a unit of the interface: a window 1800 high over a view of 900 gives 2, so
    // a control 400 wide is drawn 800 wide. The clamp bounds the cost and avoids an empty texture.
    const float pixels = tree()->window_size.y / std::max(1.0f, tree()->view_size.y);
    _view->size = glm::clamp(IVec2(global_rect().size * pixels), IVec2(16), IVec2(1400));
    _view->request();
}

void PlayerPreview::on_pointer(PointerEvent& event) {
    if (event.kind == PointerEvent::Kind::wheel) event.handled = false;
    if (event.kind != PointerEvent::Kind::move || !event.held || !_body) return;
    _body->set_rotation(_body->rotation() + Vec3(0, event.relative.x * TURN, 0));
    _since_drawn = BETWEEN_PICTURES;
}
