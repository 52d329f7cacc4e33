/*
 * Shows a live picture of the game on screens in the park. A second camera films into a view of
 * its own, whose texture is the material of the screens given to setup. Each frame step first
 * checks whether the viewer is near a screen that is in view; if not, the view stops. Otherwise it
 * reads the state of play, adjusts size and rate to the quality, and at the due moment aims the
 * camera, writes the caption and requests one picture. Setup has to come first, since the other
 * steps use the view, camera and labels it makes.
 */
#include "scripts/ballpark/dugout_broadcast.h"

#include <algorithm>
#include <array>

#include "engine/core/text.h"
#include "scripts/platform/ui_kit.h"
#include "scripts/referee/match_rules.h"

using namespace engine;

namespace {

struct Tier {
    IVec2 size;
    int rate;  // pictures a second
};
// Indexed by quality from 0 to 3; the two highest share one size and rate.
constexpr std::array<Tier, 4> TIERS{{{{384, 216}, 10}, {{512, 288}, 12}, {{640, 360}, 15}, {{640, 360}, 15}}};

struct Shot {
    Vec3 from, target;
    float fov;
};
constexpr Shot HOME_PLATE{{0, 4.8f, -34}, {0, 1, 1}, 26};

}  // namespace

void DugoutBroadcast::setup(const std::vector<MeshInstance*>& shown_on, ReadPlay read_play) {
    screens = shown_on;
    _read_play = std::move(read_play);

    _view = &make<View>("LiveBroadcastViewport");
    _view->size = TIERS[1].size;
    _view->update = View::Update::never;
    _camera = &_view->make<Camera>("BroadcastCamera");
    _camera->far_plane = 300;
    _camera->make_current();
    _score_bar = &_view->make<ColorRect>("ScoreBar", Color(0.015f, 0.025f, 0.04f, 0.88f));
    _score_bar->set_rect({12, 12, 460, 31});
    _caption = &_view->make<Label>("Caption");
    _caption->set_rect({20, 13, 444, 28});
    _caption->set_text_color({0.94f, 0.96f, 1});

    auto picture = std::make_shared<StandardMaterial>();
    picture->unshaded = true;
    picture->cull = Cull::none;
    picture->albedo_texture = _view->texture();
    for (MeshInstance* screen : screens) {
        screen->layers = layers::screens;  // the broadcast's own camera does not see them
        screen->override_material = picture;
        screen->shadows = ShadowMode::off;
    }
    // An empty play gives the shot of home plate and the practice caption until a real one is
    // read.
    _aim({});
    _write_caption({});
    set_frame_priority(200);
    set_frame_steps(true);
}

void DugoutBroadcast::frame_step(double dt) {
    watching = false;
    const View* view = View::of(*this);
    Camera* viewer = view ? view->camera() : nullptr;
    if (!viewer) return;
    // Repeated in each step because another camera may have become the viewer's; without this
    // layer it would not see the screens.
    viewer->sees |= layers::screens;

    const Transform eye = viewer->eye();
    bool near = false;
    for (const MeshInstance* screen : screens) {
        const Vec3 way = screen->world_position() - eye.origin;
        const float distance = glm::length(way);
        near |= distance <= ACTIVE_DISTANCE && viewer->in_view(screen->world_position());
        // Stricter than being near: within 8 m and at most about 44 degrees off the line of sight.
        // The lower limit comes first and prevents a division by zero.
        watching |= distance > 0.05f && distance < 8 && glm::dot(way / distance, -eye.basis[2]) > 0.72f;
    }
    if (!near) {
        _view->update = View::Update::never;
        _since_picture = 0;
        return;
    }
    const BroadcastPlay play = _read_play ? _read_play() : BroadcastPlay{};
    _apply_quality(play.quality);
    _since_picture += dt;
    if (_since_picture < frame_interval) return;
    // At 15 pictures a second, 0.08 s leaves 0.013 s for the next. After a long pause one picture
    // is due, not several.
    _since_picture =
        std::fmod(_since_picture, frame_interval);  // what is left over counts: the rate holds at any frame time
    _aim(play);
    _write_caption(play);
    _view->request();
}

void DugoutBroadcast::_apply_quality(int quality) {
    if (quality == last_quality) return;
    last_quality = quality;
    const Tier& tier = TIERS[size_t(clamp(quality, 0, 3))];
    _view->size = tier.size;
    frame_interval = 1.0 / tier.rate;
    _score_bar->set_size({float(tier.size.x - 24), 28});
    // Whole-number division: a width of 640 gives 17, while 384 gives 10 and is raised to 11.
    _caption->set_font_size(float(std::max(11, tier.size.x / 36)));
}

void DugoutBroadcast::_aim(const BroadcastPlay& play) {
    Shot shot = HOME_PLATE;
    if (play.live && play.ball && play.ball->visible_in_tree()) {
        const Vec3 ball = play.ball->world_position();
        // Within 8 m of the plate the close shot stays; farther away the camera follows the ball
        // from above.
        if (glm::distance(ball, Vec3(0, 1, 0)) > 8) shot = {{20, 22, -18}, ball, 52};  // from high above first base
    }
    _camera->set_position(shot.from);
    _camera->fov = shot.fov;
    if (glm::distance(shot.from, shot.target) > 0.1f) _camera->look_at(shot.target);
}

void DugoutBroadcast::_write_caption(const BroadcastPlay& play) {
    _caption->set_font(ui_kit::regular());  // of the language that he has now
    if (!play.match) return _caption->set_text("LIVE  달보린 · 연습 중계");
    const GameState& now = *play.match;
    _caption->set_text(format("LIVE  %d회%s   원정 %d : %d 홈   %dB %dS %dO", now.inning, now.half == 0 ? "초" : "말",
                              now.score[0], now.score[1], now.balls, now.strikes, now.outs));
}
