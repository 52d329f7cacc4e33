// The catcher at work, as strips: what he does with each pitch, the throws, the loose ball; from outside and through
// his own eye.
#include "gallery/strip.h"
#include "scripts/characters/catcher_actions.h"
#include "scripts/characters/fp_arms.h"
#include "scripts/players/catcher_mitt.h"

using namespace gallery;

namespace {

// Moves a catcher frame by frame through receiving, blocking, returning, throwing and picking up,
// and takes pictures at chosen instants. Film keeps one hidden catcher and copies his pose, with a
// ball where there is one, into the next cell of a strip. OwnEye instead places him in the world
// and looks out through a camera at his head, with separate arms and mitt before it. Poses build
// on the ones before, so the scenes reset his reaction and let him settle before a new action.
constexpr double DT = 1.0 / 60;

// One catcher, moved here and now, and copied into the picture every few frames. The pitcher stands where the camera
// is.
struct Film {
    // The yaw turns the copies and not the catcher himself, so scenes may change it between shots
    // without disturbing his movement.
    explicit Film(Stage& s, double turned = 0.55, int columns = 10, float spacing = 1.25f)
        : strip{s, columns, spacing}, yaw(turned) {
        body = &s.view.make<PracticeCatcher>("Catcher");
        body->setup(HandFrames{Basis(1.0f), Basis(1.0f)});
        body->visible = false;
    }
    // The ball as it is now, skeleton space; none where it is far off.
    void shot(std::optional<Vec3> ball = {}) {
        strip.copy(*body->model, column, yaw);
        const Vec3 place((float(column) - float(strip.columns - 1) / 2) * strip.spacing, 0,
                         -strip.row_depth * float(strip.row));
        // Uses the place and turn of the copied body, so a ball given in skeleton space lands in
        // the right cell.
        if (ball) strip.stage.put(shapes::sphere(0.0366f, 16, 8), Color::hex("#f6f2e8"), place + turn_y(yaw) * *ball);
        // Goes on to the next row by itself. An action that is to fill one row must therefore take
        // as many shots as there are columns, ten by default.
        if (++column < strip.columns) return;
        column = 0;
        ++strip.row;
    }
    Vec3 pocket() const { return body->skeleton->to_local(body->pocket_world()); }
    Vec3 hand() const { return body->skeleton->to_local(body->hand_world()); }

    Strip strip;
    double yaw;
    int column = 0;
    PracticeCatcher* body;
};

// A pitch that arrives after 0.45 s, at these instants from its arrival.
void receive(Film& film, const Vec3& to, std::initializer_list<double> shots, bool blocked = false) {
    PracticeCatcher& body = *film.body;
    body.reset_reaction();
    // One second of frames lets him settle into his crouch before the pitch.
    for (int i = 0; i < 60; ++i) body.pose({0, 0.72f, 0.44f}, 0, DT);
    auto shot = shots.begin();
    bool met = false;
    for (double t = -0.45; shot != shots.end(); t += DT) {
        // The catch or block is started once, on the first frame at or after arrival; met then
        // also ends the flying state given to pose.
        if (t >= 0 && !met) {
            met = true;
            blocked ? body.receive_block() : body.receive();
        }
        body.pose(to, 0, DT, !met);
        // Half a frame of tolerance picks the frame nearest to the wanted instant: for -0.4 the
        // limit is -0.408, so the frame at -0.417 is passed over and the one at -0.4 taken. At
        // most one shot is taken per frame, so the instants must ascend.
        if (t < *shot - DT / 2) continue;
        ++shot;
        // Before arrival t is negative, which puts the ball in front and a little above: at -0.45
        // it is 16.2 ahead and 0.225 up.
        const Vec3 coming = to + Vec3(0, -0.5 * t, -36 * t);
        film.shot(met ? (blocked ? body.skeleton->to_local(body.block_point()) : film.pocket()) : coming);
    }
}

}  // namespace

SCENE(catcher_receive) {
    Film film(stage);
    for (const Vec3 to : {Vec3(0, 0.8f, 0.5f), Vec3(0.05f, 1.2f, 0.5f), Vec3(0.5f, 0.8f, 0.5f), Vec3(-0.5f, 0.8f, 0.5f),
                          Vec3(0.1f, 0.52f, 0.5f)})
        receive(film, to, {-0.45, -0.3, -0.2, -0.1, 0, 0.05, 0.1, 0.25, 0.5, 1.2});
    film.strip.save();
}

SCENE(catcher_block) {
    Film film(stage);
    for (const float x : {0.0f, 0.4f, -0.4f})
        receive(film, {x, 0.12f, 0.5f}, {-0.45, -0.4, -0.35, -0.3, -0.2, 0, 0.1, 0.3, 0.5, 0.8}, true);
    film.strip.save();
}

SCENE(catcher_return) {
    Film film(stage);
    PracticeCatcher& body = *film.body;
    for (const double yaw : {0.5, 1.4}) {
        film.yaw = yaw;
        body.reset_reaction();
        for (int i = 0; i < 60; ++i) body.pose({0, 0.8f, 0.5f}, 0, DT);
        body.receive();
        for (int i = 0; i < 60; ++i) body.pose({0, 0.8f, 0.5f}, 0, DT);
        const std::array<double, 10> shots = {0.05, 0.15, 0.25, 0.4, 0.6, 0.7, 0.78, 0.95, 1.3, 2.2};
        size_t next = 0;
        for (double t = DT; next < shots.size(); t += DT) {
            // The second argument carries the time of the return; while he crouches or receives it
            // stays at 0.
            body.pose({0, 0.8f, 0.5f}, t, DT);
            if (t < shots[next] - DT / 2) continue;
            ++next;
            // The ball goes from pocket to hand to free flight. The flight is measured from where
            // the hand is now: at 0.95 the ball is 0.17 * 20 = 3.4 ahead of it.
            film.shot(t < 0.25    ? film.pocket()
                      : t <= 0.78 ? film.hand()
                                  : film.hand() + Vec3(0, 1, 20) * float(t - 0.78));
        }
    }
    film.strip.save();
}

SCENE(catcher_throw) {
    Film film(stage);
    for (const double yaw : {0.5, 1.4}) {
        film.yaw = yaw;
        PracticeCatcher& body = *film.body;
        body.reset_reaction();
        for (int i = 0; i < 60; ++i) body.pose({0, 0.8f, 0.5f}, 0, DT);
        body.receive();
        for (int i = 0; i < 12; ++i) body.pose({0, 0.8f, 0.5f}, 0, DT);
        // Taken once, before the throw moves the mitt, and handed unchanged to each frame of the
        // throw.
        const Vec3 start = film.pocket();
        const std::array<double, 10> shots = {0, 0.12, 0.22, 0.3, 0.42, 0.6, 0.75, 0.94, 1.1, 1.4};
        size_t next = 0;
        for (double t = 0; next < shots.size(); t += DT) {
            catcher_actions::throw_pose(body, t, start);
            if (t < shots[next] - DT / 2) continue;
            ++next;
            // Past the release the ball is drawn ahead of the hand, for example 0.16 * 29 = 4.64
            // at 1.1.
            film.shot(t <= catcher_actions::PICKUP    ? film.pocket()
                      : t <= catcher_actions::RELEASE ? film.hand()
                                                      : film.hand() + Vec3(0, 0.3f, 29) * float(t - 0.94));
        }
    }
    film.strip.save();
}

// One crouch from four sides, near.
SCENE(catcher_near) {
    Film film(stage, 0, 5, 1.45f);
    PracticeCatcher& body = *film.body;
    // One pose is copied five times under different yaws, which fills exactly one row of this
    // strip.
    const auto turn_round = [&](auto&& ball) {
        for (const double yaw : {0.0, 0.7, 1.57, 3.14, -0.9}) {
            film.yaw = yaw;
            film.shot(ball);
        }
    };
    body.pose({0, 0.72f, 0.44f}, 0, 1);
    turn_round(std::optional<Vec3>());
    body.sign_count = 1;
    for (int i = 0; i < 60; ++i) body.pose({0, 0.72f, 0.44f}, 0, DT);
    turn_round(std::optional<Vec3>());
    body.sign_count = 0;
    body.reset_reaction();
    // The same low height as in catcher_block, with the ball still flying.
    for (int i = 0; i < 40; ++i) body.pose({0.1f, 0.12f, 0.44f}, 0, DT, true);
    turn_round(std::optional<Vec3>());
    film.strip.save();
}

// Down for a ball that lies in front of him, after a block and out of the crouch; then up again with it.
SCENE(catcher_pick_up) {
    Film film(stage, 0.9);
    PracticeCatcher& body = *film.body;
    body.manual_control = true;
    const Vec3 ready(0, 0.84f, 0.76f);
    for (const bool after_block : {true, false}) {
        const Vec3 ball(after_block ? 0.15f : -0.2f, 0.037f, 0.55f);
        body.reset_reaction();
        for (int i = 0; i < 60; ++i) body.pose(ready, 0, DT);
        body.manual_block = after_block;
        for (int i = 0; i < 30; ++i) body.pose(after_block ? Vec3(0, 0.14f, 0.42f) : ready, 0, DT, true);
        body.manual_block = false;
        const std::array<double, 10> shots = {-0.02, 0.07, 0.15, 0.25, 0.38, 0.45, 0.55, 0.65, 0.8, 1.2};
        size_t next = 0;
        // Starts just below 0, where neither branch below poses him, so the first picture shows
        // him as the 30 frames before left him.
        for (double t = -0.02; next < shots.size(); t += DT) {
            const bool up = t > 0.4;
            // True on a single frame, the first one past 0.4: the frames fall at 0.397 and 0.413,
            // and he receives at the second. After that the ball is drawn in the pocket.
            if (up && t - DT <= 0.4) body.receive();
            if (up) body.pose(ready, 0, DT);
            else if (t > 0) catcher_actions::recover_pose(body, ball, t);
            if (t < shots[next] - DT / 2) continue;
            ++next;
            film.shot(up ? film.pocket() : ball);
        }
    }
    film.strip.save();
}

namespace {

// A player behind the plate, before his own eye.
struct OwnEye : Node3D, FpArmsOwner {
    explicit OwnEye(Stage& s) : stage(s), body(s.view.make<PracticeCatcher>("Catcher")) {
        stage.afternoon();
        stage.view.samples = 2;
        stage.view.size = {800, 450};
        stage.put(shapes::flat_quad(200, 200), Color::hex("#5d7a3c"), {0, 0, 0});
        stage.put(shapes::flat_quad(9, 9), Color::hex("#a9744c"), {0, 0.01f, 0});
        stage.put(shapes::box({0.43f, 0.02f, 0.43f}), Color::hex("#f4f1e6"), {0, 0.01f, -0.22f});
        ball = &stage.put(shapes::sphere(0.0366f, 32, 16), Color::hex("#f6f2e8"), {0, 0, 0});
        body.set_position({0, 0, 1.08f});
        // Turned half round, he looks along -z. Targets for pose in catcher_view are therefore
        // world places in front of z = 1.08.
        body.set_rotation({0, PI, 0});
        body.setup(HandFrames{Basis(1.0f), Basis(1.0f)});
        body.manual_control = true;
        for (MeshInstance* mesh : body.all<MeshInstance>()) {
            const bool below = mesh->name.find("Pants") != std::string::npos || mesh->name == "Cleat_Pair";
            // The eye sees the world and first person layers. Trousers and shoes stay visible when
            // he looks down, while his own head, trunk and arms are kept out of the picture.
            mesh->layers = below ? layers::world : layers::third_person;
        }
        // Set before the node enters the tree, where the arms are made.
        _skeleton = body.skeleton;
    }
    void on_enter_tree() override {
        camera = &make<Camera>("Eye");
        camera->fov = 74;
        camera->near_plane = 0.03f;
        camera->sees = layers::world | layers::first_person;
        camera->make_current();
        arms = &camera->make<FpArms>("Arms");
        // The glove on the arms is hidden, since the catcher's mitt is built on the same hand
        // below.
        for (MeshInstance* mesh : arms->model->all<MeshInstance>())
            mesh->visible = mesh->visible && !mesh->name.starts_with("Glove");
        mitt = &catcher_mitt::build(*arms->skeleton, arms->hand_frames.left);
        mitt->layers = layers::first_person;
        mitt->shadows = ShadowMode::off;
        body.mask.attach_first_person(*camera);
    }
    void see(const std::string& name, std::optional<Vec3> at) {
        camera->set_position(body.skeleton->world_pose(body.bones.head).origin + Vec3(0, 0.065f, -0.12f));
        camera->set_rotation({-0.25f, 0, 0});
        body.mask.fit_first_person(*camera);
        // Once he has acted this stays set for the pictures that follow.
        hand_at_face = hand_at_face || body.acted > 0;  // the ball passes close by
        arms->update_pose(CatchKind::none, 0, 0);
        arms->follow_body(1);
        // The mitt before the eye is a mesh of its own, so its closing is copied from the one on
        // the body.
        mitt->set_shape_weight(0, body.mitt->shape_weight(0));
        ball->visible = at.has_value();
        if (at) ball->set_position(*at);
        stage.save(name);
    }
    Stage& stage;
    PracticeCatcher& body;
    MeshInstance *ball, *mitt = nullptr;
    Camera* camera = nullptr;
    FpArms* arms = nullptr;
};

}  // namespace

SCENE(catcher_view) {
    OwnEye& eye = stage.view.make<OwnEye>("Eye", stage);
    PracticeCatcher& body = eye.body;
    // 1.08 - 0.76 = 0.32 in the world is 0.76 in front of him, as far as the ready pose in
    // catcher_pick_up.
    const auto at = [](float x, float y) { return Vec3(x, y, 1.08f - 0.76f); };  // x to his right
    const auto settle = [&](const Vec3& to, int frames, bool flying = false) {
        for (int i = 0; i < frames; ++i) body.pose(to, 0, DT, flying);
    };
    for (const auto& [name, to] : {std::pair("01_waits", at(0, 0.84f)), std::pair("02_right", at(0.5f, 0.8f)),
                                   std::pair("03_left", at(-0.5f, 0.8f)), std::pair("04_high", at(0, 1.3f)),
                                   std::pair("05_low", at(0, 0.45f))}) {
        body.reset_reaction();
        settle(to, 60, true);
        eye.see(name, {});
    }
    settle(at(0, 0.84f), 60, true);
    body.receive();
    settle(at(0, 0.84f), 5);
    eye.see("06_caught", body.pocket_world());
    settle(at(0, 0.84f), 60);
    eye.see("07_holds", body.pocket_world());
    // The throw takes its start in skeleton space, unlike the targets of pose.
    const Vec3 start = body.skeleton->to_local(body.pocket_world());
    int shot = 8;
    for (double t = 0; t < 1.3; t += DT) {
        catcher_actions::throw_pose(body, t, start);
        const double shots[] = {0.3, 0.6, 0.8, 0.94, 1.2};
        // The number of the picture also picks the instant: picture 8 reads shots[0], and stopping
        // at 13 keeps the index within the five values.
        if (shot < 13 && t >= shots[shot - 8] - DT / 2) {
            // One digit is padded to keep the names in order. The picture for 0.94 is taken on the
            // frame at 0.933 and still has the ball in his hand; the one at 1.2 has none.
            eye.see((shot < 10 ? "0" : "") + std::to_string(shot) + "_throws",
                    t < 0.94 ? std::optional(body.hand_world()) : std::nullopt);
            ++shot;
        }
    }
    settle(at(0, 0.84f), 60);
    body.manual_block = true;
    settle({0, 0.14f, 0.66f}, 30, true);
    eye.see("13_blocks", Vec3(0.1f, 0.037f, 0.5f));
    body.manual_block = false;
    for (double t = 0; t < 0.4; t += DT) catcher_actions::recover_pose(body, {0.1f, 0.037f, 0.5f}, t);
    eye.see("14_picks_up", Vec3(0.1f, 0.037f, 0.5f));
}
