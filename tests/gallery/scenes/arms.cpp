// What a fielder sees of his own arms: each play at its telling instant, on three screens, looking level, up and down, with each
// role's glove. The sheets show many small pictures; `arms_look` writes single ones.
#include "engine/anim/animation_player.h"
#include "gallery/gallery.h"
#include "scripts/characters/fp_arms.h"
#include "scripts/players/player_materials.h"
#include "scripts/players/zentrofal_equipment.h"

using namespace gallery;

namespace {

// A body that stands on the infield with an eye in its head.
class Fielder : public Node3D, public FpArmsOwner {
public:
    void on_enter_tree() override {
        if (arms) return;
        Node3D& body = add(models::instance("assets/player/fielder.glb"));
        player_materials::apply(body);
        body.set_rotation({0, PI, 0});
        for (VisualNode* mesh : body.all<VisualNode>()) mesh->layers = layers::third_person;
        auto* clips = body.find_first<AnimationPlayer>();
        if (clips->play("Idle")) clips->seek(0);
        clips->pause();
        avatar_skeleton = body.find_first<Skeleton>();
        raw_eye = {0, 1.62f, -0.1f};
        eye = &make<Camera>("Eye");
        eye->set_position(raw_eye);
        eye->fov = 76;
        eye->near_plane = 0.03f;
        eye->far_plane = 450;
        eye->sees = layers::world | layers::first_person;
        eye->make_current();
        arms = &eye->make<FpArms>("FPArms");
        zentrofal_equipment::set_glove(arms->model, "SS");
    }
    void look_up(double angle) {
        pitch = angle;
        eye->set_rotation({angle, 0, 0});
        arms->shoulder_offset = {};
    }
    Vec3 manual_receive_reference() const override { return to_world({-0.12f, 1.0f, -0.6f}); }

    Camera* eye = nullptr;
    FpArms* arms = nullptr;
};

struct Play {
    const char* name;
    void (*pose)(Fielder&);
    enum class Ball { none, glove, hand } ball = Ball::none;
};

void catch_ball(Fielder& fielder, const char* kind, double after_contact) {
    fielder.action_kind = kind;
    fielder.arms->update_pose(kind, FpArms::contact_time(kind) + after_contact, 1.1);
}

const Play PLAYS[] = {
    {"ready", [](Fielder& f) { f.arms->update_pose("", 0, 0); }},
    {"hold", [](Fielder& f) { f.arms->pose_hold(0); }, Play::Ball::glove},
    {"catch", [](Fielder& f) { catch_ball(f, "Catch", 0); }, Play::Ball::glove},
    {"catch_covered", [](Fielder& f) { catch_ball(f, "Catch", 0.3); }, Play::Ball::glove},
    {"catch_low", [](Fielder& f) { catch_ball(f, "CatchLow", 0); }, Play::Ball::glove},
    {"throw_take", [](Fielder& f) { f.arms->update_throw(0.3, 1.74, 1.1); }, Play::Ball::hand},
    {"throw_cocked", [](Fielder& f) { f.arms->update_throw(0.86, 1.74, 1.1); }, Play::Ball::hand},
    {"throw_release", [](Fielder& f) { f.arms->update_throw(1.1, 1.74, 1.1); }, Play::Ball::hand},
    {"throw_through", [](Fielder& f) { f.arms->update_throw(1.32, 1.74, 1.1); }},
    {"toss", [](Fielder& f) { f.arms->update_glove_toss(0.36, 0.36); }, Play::Ball::glove},
    {"pick_up", [](Fielder& f) { f.arms->update_barehand(f.eye->to_world({0.14f, -0.45f, -0.45f}), false); }, Play::Ball::hand},
    {"bare_hold", [](Fielder& f) { f.arms->update_barehand({}, true); }, Play::Ball::hand},
    {"pitch_ready", [](Fielder& f) { f.arms->pose_pitch_ready(); }, Play::Ball::glove},
};

struct Set {
    explicit Set(Stage& s) : stage(s), fielder(s.view.make<Fielder>("Fielder")) {
        stage.afternoon();
        stage.view.samples = 2;
        stage.put(shapes::flat_quad(200, 200), Color::hex("#5d7a3c"), {0, 0, 0});
        stage.put(shapes::flat_quad(26, 12), Color::hex("#a9744c"), {0, 0.01f, -4});
        ball = &stage.put(shapes::sphere(0.0366f, 32, 16), Color::hex("#f6f2e8"), {0, 0, 0});
    }
    void show(const Play& play) {
        fielder.arms->pose_delta = 1;  // no fade is left
        play.pose(fielder);
        play.pose(fielder);
        ball->visible = play.ball != Play::Ball::none;
        const auto& arms = *fielder.arms;
        if (play.ball == Play::Ball::glove) ball->set_position(arms.skeleton->world_pose(arms.bones.pocket).origin);
        if (play.ball == Play::Ball::hand) ball->set_position(arms.right_hand_world());
    }
    void picture(const Play& play, IVec2 size, const std::string& name) {
        stage.view.size = size;
        show(play);
        stage.save(name);
    }
    Stage& stage;
    Fielder& fielder;
    MeshInstance* ball = nullptr;
};

}  // namespace

SCENE(arms) {
    Set set(stage);
    for (const Play& play : PLAYS) set.picture(play, {960, 540}, play.name);
}

SCENE(arms_screens) {
    Set set(stage);
    for (const auto& [shape, size] : {std::pair("4_3", IVec2(720, 540)), std::pair("20_9", IVec2(1200, 540))}) {
        for (const Play& play : PLAYS) set.picture(play, size, std::string(shape) + "_" + play.name);
    }
}

SCENE(arms_up_down) {
    Set set(stage);
    for (const auto& [look, angle] : {std::pair("up", 0.8), std::pair("down", -0.8)}) {
        set.fielder.look_up(angle);
        for (const Play& play : PLAYS) set.picture(play, {960, 540}, std::string(look) + "_" + play.name);
    }
}

SCENE(arms_gloves) {
    Set set(stage);
    for (const char* role : {"P", "1B", "SS"}) {
        zentrofal_equipment::set_glove(set.fielder.arms->model, role);
        for (const int play : {0, 1, 2}) set.picture(PLAYS[play], {960, 540}, std::string(role) + "_" + PLAYS[play].name);
    }
}
