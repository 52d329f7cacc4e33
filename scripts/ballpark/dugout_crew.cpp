/*
 * Sets two waiting players before a bench and moves their idle clips on by hand instead of letting
 * them play. setup dresses the models and gives each actor a clock; frame_step gathers time in
 * _timer and, once a camera is near enough and a pose is due, seeks each clip to its clock. setup
 * has to come first, as it fills _actors and turns the frame steps on as its last act.
 */
#include "scripts/ballpark/dugout_crew.h"

#include "engine/core/text.h"
#include "engine/visual/model.h"
#include "engine/visual/view.h"
#include "scripts/players/player_materials.h"
#include "scripts/players/shirt_number.h"
#include "scripts/players/team_appearance.h"

using namespace engine;

constexpr float SEEN = 42, FADE = 3, NEAR = 22;       // m from the camera
constexpr double NEAR_POSE = 1 / 30.0, FAR_POSE = 0.1;  // s between poses

// Takes the bare name or one behind a slash: "Body/Idle" fits, "LongIdle" does not. Empty when the
// player has neither.
static std::string idle_clip(const AnimationPlayer& animation) {
    for (const std::string& name : animation.clip_names()) {
        if (name == "Idle" || name.ends_with("/Idle")) return name;
    }
    return {};
}

void DugoutCrew::setup(const Vec3& center, double yaw, bool opponent) {
    away = opponent;
    name = away ? "AwayDugoutCrew" : "HomeDugoutCrew";
    set_transform({turn_y(yaw), center});
    for (int i = 0; i < 2; ++i) {
        auto model = models::instance("assets/player/fielder.glb");
        if (!model) return;
        Actor& actor = _actors[size_t(i)];
        actor.holder = &make<Node3D>(format("WaitingPlayer%d", i));
        actor.holder->set_position(i == 0 ? Vec3(-3.75f, 0.03f, 1.03f) : Vec3(4.25f, 0.03f, 0.67f));
        // The half turn sits on the model, not on the holder, because frame_step overwrites the
        // holder's basis with the sway.
        model->set_basis(turn_y(PI));
        Node3D& player = actor.holder->add(std::move(model));
        player_materials::apply(player);
        team_appearance::apply(&player, away);
        shirt_number::wear(&player, shirt_number::of(away, 9 + i));
        _dress(player);

        // Four different starts, 0 and 1.21 s at home, 1.7 and 2.91 s away, keep the waiting
        // players out of step.
        actor.clock = 1.21 * i + (away ? 1.7 : 0);
        auto* animation = player.find_first<AnimationPlayer>();
        const std::string idle = animation ? idle_clip(*animation) : "";
        if (idle.empty()) continue;
        actor.animation = animation;
        animation->set_manual(true);
        animation->play(idle);
        animation->seek(positive_mod(actor.clock, animation->current_length()));
    }
    set_frame_steps(true);
}

void DugoutCrew::_dress(Node3D& model) const {
    for (VisualNode* mesh : model.all<VisualNode>()) {
        mesh->far_limit = SEEN;
        mesh->far_fade = FADE;
        mesh->shadows = ShadowMode::off;
    }
}

void DugoutCrew::frame_step(double dt) {
    _timer += dt;
    const View* view = View::of(*this);
    const Camera* camera = view ? view->camera() : nullptr;
    if (!camera) return;
    const float distance = glm::distance(camera->world_position(), world_position());
    // Out of range the timer is not reset, so the first frame back within 42 m poses at once.
    if (distance > SEEN || _timer < (distance <= NEAR ? NEAR_POSE : FAR_POSE)) return;
    // After a long absence the clips go on by 0.12 s, not by all the time gone. The usual 0.1 s
    // between far poses stays uncut.
    const double step = std::min(_timer, 0.12);
    _timer = 0;
    for (size_t i = 0; i < _actors.size(); ++i) {
        Actor& actor = _actors[i];
        if (!actor.animation) continue;
        actor.clock += step;
        actor.animation->seek(positive_mod(actor.clock, actor.animation->current_length()));
        // Sways by 0.055 rad, about 3 degrees, to either side in some 30 s; the index shifts the
        // second man by 1 rad.
        actor.holder->set_basis(turn_y(0.055 * std::sin(0.21 * actor.clock + double(i))));
    }
}
