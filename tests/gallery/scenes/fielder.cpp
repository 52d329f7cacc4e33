// The fielder that the human plays: what his own eye sees, and what others see of him.
#include "engine/physics/static_shapes.h"
#include "gallery/strip.h"
#include "scripts/characters/player.h"

using namespace gallery;

namespace {

constexpr double DT = 1.0 / 60;

// On a floor, and moved here and now, out of the tree's own steps.
struct Fielder {
    Stage& stage;
    Player& body;
    explicit Fielder(Stage& s) : stage(s), body(s.view.make<Player>("Walker")) {
        stage.view.make<BoxShape>("Floor", Vec3(400, 2, 400)).set_position({0, -1, 0});
        body.externally_stepped_physics = true;
        body.set_frame_steps(false);
        body.set_physics_steps(false);
        body.finish_loading();
        if (!stage.view.find_first<Environment>()) {  // only copies of it are to be seen, from outside
            body.visible = false;
            stage.view.set_camera(nullptr);
        }
        place();
    }
    void place(const Vec3& where = Vec3(0.0f)) {
        body.set_view(where, where + Vec3(0, 1.7f, -10));
        run(0.6);
    }
    void run(double seconds) {
        for (int i = 0; i < int(std::lround(seconds / DT)); ++i) {
            body.physics_step(DT);
            body.frame_step(DT);
        }
    }
    Vec3 pocket() const { return body.avatar_skeleton->world_pose(body.bones.pocket).origin; }
};

void ball(Stage& stage, const Vec3& place) { stage.put(shapes::sphere(0.0366f, 16, 8), Color::hex("#f6f2e8"), place); }

}  // namespace

SCENE(own_eyes) {
    stage.afternoon();
    stage.view.samples = 2;
    stage.view.size = {960, 540};
    stage.put(shapes::flat_quad(160, 160), Color::hex("#5d7a3c"), {0, 0, 0});
    Fielder fielder(stage);
    Player& body = fielder.body;
    for (const auto& [name, pitch] : {std::pair("level", 0.0), {"low", -0.45}, {"down", -0.8}, {"feet", -1.25}, {"up", 0.5}}) {
        body.pitch = pitch;
        fielder.run(0.8);
        stage.save(name);
    }
    body.ready_stance = false;
    for (const auto& [name, pitch] : {std::pair("standing_low", -0.5), {"standing_feet", -1.25}}) {
        body.pitch = pitch;
        fielder.run(0.8);
        stage.save(name);
    }
    body.move_input = {0, -1};
    for (const auto& [name, pitch] : {std::pair("running_low", -0.5), {"running_feet", -1.25}}) {
        body.pitch = pitch;
        fielder.run(0.8);
        stage.save(name);
    }
    body.pitch = -0.2;
    body.start_dive("DiveGlove", 0);
    body.clear_input();
    for (const char* name : {"dive_1", "dive_2", "dive_3", "dive_4", "dive_5", "dive_6"}) {
        fielder.run(0.4);
        stage.save(name);
    }
}

// Each catch as the ball meets the glove: where the clip has it, and with the ball 0.3 m off to each side, above and below.
SCENE(fielder_catches) {
    Strip strip{stage};
    strip.columns = 11;
    Fielder fielder(stage);
    Player& body = fielder.body;
    body.set_inspection(true);
    for (const Vec3& off : {Vec3(0.0f), Vec3(0.3f, 0, 0), Vec3(-0.3f, 0, 0), Vec3(0, 0.3f, 0), Vec3(0, -0.3f, 0)}) {
        for (int column = 0; column < strip.columns; ++column) {
            const Player::CatchKind& kind = Player::CATCH_KINDS[size_t(column)];
            const auto contact = [&](std::optional<Vec3> target) {
                fielder.place();
                if (Player::is_dive(kind.name)) body.start_dive(kind.name, 0);
                else body.play_catch(kind.name, target);
                if (target && body.is_diving()) body.set_dive_target(*target);
                const double length = kind.name == "CatchJump" ? 1.2 : body.action_duration;
                fielder.run(kind.contact * length);
            };
            contact({});
            const Vec3 target = fielder.pocket() + off;
            if (off != Vec3(0.0f)) contact(target);
            strip.copy(*body.avatar, column, PI + 0.6);
            const Vec3 place((float(column) - float(strip.columns - 1) / 2) * strip.spacing, 0, -strip.row_depth * float(strip.row));
            ball(stage, place + turn_y(PI + 0.6) * body.to_local(target));
            if (off != Vec3(0.0f)) {
                std::printf("%-14s off %4.1f %4.1f: glove %.3f m from the ball\n", kind.name.data(), off.x, off.y,
                            glm::distance(fielder.pocket(), target));
            }
        }
        ++strip.row;
    }
    strip.save();
}

// In true places, from the side: a low catch on the run, a jump, a throw, and dives that end on the ground and get up.
SCENE(fielder_plays) {
    Strip strip{stage};
    strip.columns = 13;
    Fielder fielder(stage);
    Player& body = fielder.body;
    body.set_inspection(true);
    struct Play {
        const char* kind;
        float speed;  // m/s at the start
        double turn, apart;  // rad, s between the copies
        float spread;        // m between the copies besides the way made
    };
    for (const Play& play : {Play{"SlideCatch", 5.2f, 0, 0.125, 0.7f}, {"DiveBackhand", 0, 0, 0.19, 1.1f}, {"DiveGlove", 0, 0, 0.19, 1.1f},
                             {"DiveForward", 5.2f, 0, 0.19, 0.75f}, {"Throw", 0, 0, 0.1, 1.1f}, {"ThrowRun", 5.2f, 0, 0.1, 0.75f},
                             {"CatchJump", 0, 0, 0.1, 1.1f}, {"CatchLow", 5.2f, 0, 0.08, 0.75f}}) {
        body._finish_action();
        body.throw_active = false;
        fielder.place();
        body.move_input = {0, play.speed > 0 ? -1.0f : 0.0f};
        fielder.run(0.7);
        const Vec3 start = body.position();
        const std::string_view kind = play.kind;
        if (kind.starts_with("Throw")) body.play_throw(start + Vec3(0, 1.3f, -30));
        else if (Player::is_dive(kind)) body.start_dive(kind, play.turn);
        else body.play_catch(kind, kind == "CatchLow" ? std::optional(start + Vec3(-0.1f, 0.2f, -2.9f)) : std::nullopt);
        if (Player::is_dive(kind)) body.clear_input();
        for (int column = 0; column < strip.columns; ++column) {
            auto twin = models::duplicate(*body.avatar);
            const Vec3 place(float(column) * play.spread - 6.9f, 0, -strip.row_depth * float(strip.row));
            Transform there = body.transform();
            there.origin -= start;
            twin->set_transform(Transform(turn_y(-PI / 2), place) * there * body.avatar->transform());
            stage.view.add(std::move(twin));
            fielder.run(play.apart);
        }
        ++strip.row;
    }
    strip.save();
}

SCENE(trial) {
    stage.afternoon();
    stage.view.size = {640, 360};
    stage.put(shapes::flat_quad(160, 160), Color::hex("#5d7a3c"), {0, 0, 0});
    Fielder fielder(stage);
    Player& body = fielder.body;
    for (const char* kind : {"DiveGlove", "DiveBackhand", "DiveForward", "SlideCatch"}) {
        fielder.place();
        body.start_dive(kind, 0);
        for (int i = 0; i < 12; ++i) {
            fielder.run(0.1);
            const Vec3 glove = body.camera->to_local(body.avatar_skeleton->world_pose(body.bones.pocket).origin);
            const Vec3 eye = body.camera->position();
            std::printf("%s %.1f head %.2f %.2f %.2f view %.2f %.2f %.2f glove from eye %.2f %.2f %.2f eye %.2f %.2f %.2f\n", kind, body.action_time, 0.0, 0.0, 0.0, body.dive_view.x, body.dive_view.y, body.dive_view.z, glove.x, glove.y, glove.z, eye.x, eye.y, eye.z);
            if (i % 2 == 1) stage.save(std::string(kind) + "_" + std::to_string(i));
        }
        body._finish_action();
    }
}
