// Computer fielders in a play: who goes where, seen from above; a glove that comes down on a sliding runner.
#include "gallery/strip.h"
#include "scripts/ballpark/ballpark.h"
#include "support/live_play.h"

using namespace gallery;

namespace {

constexpr double DT = 1.0 / 60;

void build_field(Stage& stage) {
    Ballpark& park = stage.view.make<Ballpark>("Park");
    park.build_field("classic");
}

// A disc lies under everybody, in the colour of his task.
struct Discs {
    Stage& stage;
    LivePlay& play;
    std::vector<MeshInstance*> discs{};

    void put(const Vec3& at, const char* color, float size = 1.6f) {
        discs.push_back(&stage.put(shapes::cylinder(size, size, 0.1f), Color::hex(color), {at.x, 0.3f, at.z}));
    }
    void show() {
        for (MeshInstance* disc : discs) disc->free();
        discs.clear();
        const FieldPlay& now = play.field.play;
        constexpr const char* COLORS[] = {"#f0b000", "#505458", "#0030e0", "#ff5000", "#7000d0"};
        for (int slot = 0; slot < 9; ++slot) {
            const bool waits = now.throwing && now.receiver == slot;
            const bool has = waits || now.possession == slot || now.chase.selected == slot;
            const auto task = play.field.support_plan.duties[size_t(slot)].task;
            put(play.field.position(slot), COLORS[has ? 0 : size_t(task)]);
        }
        for (const auto& [id, runner] : play.runners.ai_runners) put(runner.body->world_position(), "#d00000");
        put(play.scene.active_ball->world_position(), "#ffffff", 0.8f);
    }
};

}  // namespace

// Yellow has the ball, goes for it or waits for it; blue covers, orange relays, violet backs up, grey holds; red runs.
SCENE(defence_relay) {
    build_field(stage);
    LivePlay play(stage.view);
    Discs discs{stage, play};
    Sheet sheet{stage, {520, 520}, 3};
    play.put_on(1);
    play.hit({-24, 15, -35});
    Camera& camera = stage.look({-14, 150, -50}, {-14, 0, -50.1f});
    camera.orthographic = true;
    camera.height = 122;
    camera.far_plane = 300;
    for (int second = 0; second < 9; ++second) {
        for (int i = 0; i < 65; ++i) play.step(DT);
        discs.show();
        sheet.add();
    }
    sheet.save();
}

// The catcher throws, second waits on the bag for the man who steals it. Ten pictures a second.
SCENE(defence_tag) {
    build_field(stage);
    stage.afternoon();
    LivePlay play(stage.view);
    Sheet sheet{stage, {480, 300}, 4};
    play.steal(play.put_on(1), 1.45);
    stage.look({-3.2f, 1.5f, -34.2f}, {0.7f, 0.7f, -38.1f}, 46);
    while (play.field.play.age < 1.95) play.step(DT);
    for (int i = 0; i < 12; ++i) {
        sheet.add();
        for (int step = 0; step < 5; ++step) play.step(DT);
    }
    sheet.save();
}

// Short picks up a grounder and throws it to second; then the same man at the bag throws on to first.
SCENE(defence_double_play) {
    build_field(stage);
    stage.afternoon();
    LivePlay play(stage.view);
    Sheet sheet{stage, {400, 300}, 6};
    play.put_on(1);
    play.hit({-17.6, -3.6, -37.8});
    const auto film = [&](const Vec3& from, const Vec3& at, double until) {
        stage.look(from, at, 40);
        while (play.field.play.age < until) {
            sheet.add();
            for (int step = 0; step < 5; ++step) play.step(DT);
        }
        sheet.end_row();
    };
    while (play.field.play.age < 0.85) play.step(DT);
    film({-8.5f, 1.5f, -21.5f}, {-12, 0.9f, -26}, 2.0);
    film({3.5f, 1.5f, -33.5f}, {0.4f, 0.9f, -38.2f}, 3.7);
    sheet.save();
}
