/*
 * Plays the catch animations and effects on copies in a small separate view, so that they have
 * been drawn before play needs them. run() builds the stage, adds the copies, starts the effects,
 * steps through sampled poses with one frame for each, and goes on until the longest effect has
 * had its time. The view this node belongs to draws no 3D meanwhile. Results gather in _report,
 * which is not reset here, so a second run would add to the first.
 */
#include "scripts/fielding/catch_warmup.h"

#include <set>

#include "engine/os/device.h"
#include "engine/scene/tree.h"
#include "engine/visual/model.h"
#include "engine/visual/particle_burst.h"
#include "engine/visual/view.h"
#include "scripts/characters/fp_arms.h"
#include "scripts/characters/player.h"

using namespace engine;

namespace {

View& make_stage(Node& owner) {
    View& view = owner.make<View>("CatchPrewarmViewport");
    view.size = {256, 256};
    view.own_world = true;
    view.update = View::Update::always;
    // Matches the sample count of the shown view, since render pipelines are tied to it.
    if (const View* shown = View::of(*owner.parent())) view.samples = shown->samples;
    view.shadow_settings.map_size = 256;  // nobody looks closely
    Camera& camera = view.make<Camera>("Eye");
    camera.near_plane = 0.03f;
    camera.sees |= layers::first_person;
    camera.set_position({0, 1.35f, 1.6f});
    camera.set_rotation({-0.12f, 0, 0});
    view.set_camera(&camera);
    Light& sun = view.make<Light>("Sun");
    sun.shadows = true;
    sun.set_rotation({float(-PI / 4), float(-25 * PI / 180), 0});
    auto& air = view.make<Environment>("Air");
    air.background_color = {0.12f, 0.15f, 0.18f};
    air.ambient_energy = 0.6f;
    view.make<MeshInstance>("Floor", Mesh::of(shapes::flat_quad(6, 6)));
    return view;
}

// A copy that is posed by hand.
AnimationPlayer* add_copy(View& view, const Node3D& model, const Vec3& place) {
    Node3D& copy = view.add(models::duplicate(model));
    copy.visible = true;
    copy.set_position(place);
    auto* animation = copy.find_first<AnimationPlayer>();
    // The copy stays in the view even without an animation player; null just means it cannot be
    // posed.
    if (!animation) return nullptr;
    animation->set_active(true);
    animation->set_manual(true);
    return animation;
}

// The park behind the loading screen need not be drawn meanwhile. Given back also where the warm-up is broken off.
class HiddenPark {
public:
    explicit HiddenPark(View* view) : _view(view), _drawn(view && view->draws_3d) {
        if (view) view->draws_3d = false;
    }
    ~HiddenPark() {
        if (_view) _view->draws_3d = _drawn;
    }
    HiddenPark(const HiddenPark&) = delete;
    HiddenPark& operator=(const HiddenPark&) = delete;

private:
    Handle<View> _view;
    bool _drawn;
};

}  // namespace

Task<void> CatchWarmup::_render_frame() {
    // Headless runs wait for a plain frame, which counts as sampled but not as rendered.
    if (device().headless) {
        co_await tree()->next_frame();
    } else {
        co_await tree()->next_drawn();
        ++_report.rendered_frames;
    }
    ++_report.sampled_frames;
}

double CatchWarmup::_start_effects(Player& player, View& view) {
    // A set, because a burst below the player may also be in the group and should be copied once.
    std::set<ParticleBurst*> found;
    for (ParticleBurst* burst : player.all<ParticleBurst>()) found.insert(burst);
    for (Node* node : tree()->group("catch_effects")) {
        if (auto* burst = dynamic_cast<ParticleBurst*>(node)) found.insert(burst);
    }
    double longest = 0;
    for (const ParticleBurst* burst : found) {
        auto& copy = view.make<ParticleBurst>("Effect");
        copy.mesh = burst->mesh;
        copy.override_material = burst->override_material;
        copy.lifetime = burst->lifetime;
        copy.set_position({0, 1, 0});
        copy.restart();
        ++_report.effects;
        longest = std::max(longest, burst->lifetime / 2);
    }
    return longest;
}

Task<CatchWarmup::Report> CatchWarmup::run(Player& player) {
    constexpr std::array KINDS{CatchKind::plain, CatchKind::low, CatchKind::jump};
    // Lives in the coroutine's frame, so the view is given back when the coroutine ends or is
    // destroyed early.
    const HiddenPark hidden(View::of(*this));
    View& view = make_stage(*this);
    AnimationPlayer* body = add_copy(view, *player.avatar(), {0.7f, 0, -0.3f});
    AnimationPlayer* arms = add_copy(view, *player.fp_arms()->model, {-0.5f, 0, 0});
    const double longest = _start_effects(player, view);
    for (int i = 0; _report.effects > 0 && i < 3; ++i) co_await _render_frame();

    const double start = clocks::seconds();
    for (size_t kind = 0; kind < KINDS.size(); ++kind) {
        for (size_t i = 0; i < POSE_SAMPLES.size(); ++i) {
            for (AnimationPlayer* copy : {body, arms}) {
                // A missing copy or clip is skipped, but the frame is still awaited and the pose
                // still reported.
                if (!copy || !copy->play(catch_facts(KINDS[kind]).clip)) continue;
                copy->seek(POSE_SAMPLES[i] * copy->current_length());
            }
            co_await _render_frame();
            _report.poses[KINDS[kind]].push_back(POSE_SAMPLES[i]);
            // With 3 kinds and, say, 4 samples, the second sample of the second kind gives (1 +
            // 0.5) / 3 = 0.5.
            progress_changed.emit((double(kind) + double(i + 1) / double(POSE_SAMPLES.size())) / double(KINDS.size()));
        }
        _report.animations[KINDS[kind]] = 1;
    }
    while (clocks::seconds() - start < longest) co_await _render_frame();
    // Frees the copies with the stage; body and arms must not be used after this.
    view.free();
    _report.finished = true;
    co_return _report;
}
