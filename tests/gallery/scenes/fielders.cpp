// The nine computer fielders of a match: in place for a pitch, meeting the ball, on their way to it.
#include "gallery/strip.h"
#include "scripts/ballpark/ballpark.h"
#include "scripts/players/team_appearance.h"
#include "support/live_play.h"

using namespace gallery;

namespace {

constexpr double DT = 1.0 / 60;

void build_field(Stage& stage) {
    stage.afternoon();
    stage.view.samples = 2;
    stage.view.make<Ballpark>("Park").build_field("classic");
}

// By speed (m/s), angle upwards and to the right (degrees).
DVec3 hit(double speed, double up, double aside) {
    const double lift = up * PI / 180, turn = aside * PI / 180;
    return DVec3(std::cos(lift) * std::sin(turn), std::sin(lift), -std::cos(lift) * std::cos(turn)) * speed;
}

// Only its ball is wanted.
void clear_plate(LivePlay& play) {
    for (const auto& child : play.batting.children()) {
        if (Node3D* body = child->node3d(); body && body != play.scene.active_ball) body->visible = false;
    }
}

}  // namespace

// From home plate, and one by one, in the colours of either team. Pitcher and catcher stand for a play.
SCENE(fielders_ready) {
    build_field(stage);
    LivePlay play(stage.view);
    clear_plate(play);
    play.field.start();
    for (int i = 0; i < 40; ++i) {
        for (MatchFielder* actor : play.field.actors) actor->stand(DT);
    }
    stage.view.size = {1600, 600};
    stage.look({0, 9, 13}, {0, 0, -30}, 34);
    stage.save("all");
    Sheet sheet{stage, {300, 380}, 9};
    for (const bool guests : {false, true}) {
        for (MatchFielder* actor : play.field.actors) {
            team_appearance::apply(actor->model, guests);
            const Vec3 at = actor->world_position(), side = actor->transform().basis * Vec3(1.1f, 0, -3.0f);
            stage.look(at + side + Vec3(0, 1.3f, 0), at + Vec3(0, 0.85f, 0), 36);
            sheet.add();
        }
    }
    sheet.save("each");
}

// Ten pictures a second round the moment at which the ball is in the glove, from the side of its flight.
SCENE(fielders_catch) {
    build_field(stage);
    Sheet sheet{stage, {250, 250}, 9};
    const DVec3 balls[] = {hit(26, 0, -27), hit(31, 10, 36),     hit(30.6, 5.3, -29.5), hit(47.1, 5.8, -28.9),
                           hit(35, 8.1, 20), hit(26, 46, -33), hit(36.5, 55, 18)};
    for (const DVec3& ball : balls) {
        int caught_at = 0;
        for (const bool shown : {false, true}) {
            LivePlay play(stage.view);
            clear_plate(play);
            play.hit(ball);
            for (int i = 0; shown ? i <= caught_at + 24 : play.field.play.possession < 0; ++i) {
                play.step(DT);
                if (!shown) caught_at = i;
                if (!shown || i < caught_at - 24 || (i - caught_at) % 6 != 0) continue;
                const FieldPlay& now = play.field.play;
                const Vec3 at = play.field.position(now.possession < 0 ? now.chase.selected : now.possession);
                const Vec3 across = glm::normalize(Vec3(-ball.z, 0, ball.x));
                play.scene.active_ball->frame_step(0);
                stage.look(at + across * 4.0f + Vec3(0, 1.4f, 0), at + Vec3(0, 1.05f, 0), 40);
                sheet.add();
            }
            for (Node* part : std::initializer_list<Node*>{&play.field, &play.runners, &play.batting}) part->free();
        }
    }
    sheet.save();
}

// Ways to balls in the air, seen from above: five places a second of the one who goes, and of the ball.
SCENE(fielders_way) {
    build_field(stage);
    stage.view.size = {1300, 1150};
    LivePlay play(stage.view);
    constexpr const char* COLORS[] = {"#ff3020", "#ffd000", "#2050ff", "#ff70e0", "#20e0ff", "#ff9030"};
    const DVec3 balls[] = {hit(34, 40, -30), hit(40, 50, 8),   hit(33, 28, 33),
                           hit(26, 52, 20),  hit(25, 47, -42), hit(38, 32, -8)};
    for (size_t i = 0; i < std::size(balls); ++i) {
        play.hit(balls[i]);
        for (int step = 0; step < 700 && play.field.play.possession < 0; ++step) {
            play.step(DT);
            const int slot = std::max(play.field.play.chase.selected, play.field.play.possession);
            if (step % 12 != 0 || slot < 0) continue;
            const Vec3 man = play.field.position(slot), ball = play.scene.active_ball->world_position();
            stage.put(shapes::cylinder(0.6f, 0.6f, 0.1f), Color::hex(COLORS[i]), {man.x, 0.3f, man.z});
            stage.put(shapes::cylinder(0.25f, 0.25f, 0.1f), Color::hex("#ffffff"), {ball.x, 0.3f, ball.z});
        }
    }
    Camera& camera = stage.look({0, 200, -56}, {0, 0, -56.1f});
    camera.orthographic = true;
    camera.height = 128;
    camera.far_plane = 300;
    stage.save();
}
