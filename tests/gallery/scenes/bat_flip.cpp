// The bat after a big hit: carried, tossed, dropped, and how it comes down.
#include "gallery/strip.h"
#include "scripts/characters/batter_runner.h"
#include "scripts/match/bat_flip.h"
#include "scripts/players/zentrofal_equipment.h"

using namespace gallery;

namespace {

// The step for runner and bat alike; run() goes in whole steps of it.
constexpr double DT = 1 / 60.0;

// A batter at the moment of the hit, and who runs for him.
struct Hit {
    Stage& stage;
    Node3D& batter;
    BatterRunner& runner;
    BatFlip& flip;
    // The velocity is measured from the way between two steps, and is zero until the first one.
    Vec3 last{0.0f}, velocity{0.0f};

    // Poses the batter in his swing, puts a bat into his hand, starts the runner and offers the
    // bat to the flip. The clip must be at its moment before the hand is read, or the bat would
    // start elsewhere.
    explicit Hit(Stage& s)
        : stage(s), batter(s.view.add(models::instance("assets/player/fielder.glb"))),
          runner(s.view.make<BatterRunner>("Runner")), flip(s.view.make<BatFlip>("BatFlip")) {
        batter.set_transform(Transform(turn_y(PI / 2), {-0.95f, 0, -0.1f}));
        auto* clips = batter.find_first<AnimationPlayer>();
        clips->play("FungoSwing");
        clips->seek(0.62);
        auto* skeleton = batter.find_first<Skeleton>();
        auto* built_in = batter.find_first<MeshInstance>("FungoBat");
        Transform bind;
        // The bind carries the built-in bat's mesh into the space of the hand. It may name its
        // bone by name or by index, so both are compared; without a match, bind stays as it was
        // made.
        for (const Skin::Bind& bound : built_in->skin->binds) {
            if (bound.bone == "Hand.R" || bound.bone_index == skeleton->find_bone("Hand.R")) bind = bound.inverse_rest;
        }
        auto& bat =
            stage.view.make<MeshInstance>("Bat", zentrofal_equipment::bat_mesh(BatFlip::KNOB, BatFlip::TIP, "Brown"));
        // Bone pose times bind is where skinning would draw the built-in bat, so the new one takes
        // its place exactly.
        bat.set_transform(skeleton->world_pose(skeleton->find_bone("Hand.R")) * bind);
        // run() steps the runner by hand, which keeps him and the flip on the same clock.
        runner.set_frame_steps(false);
        runner.reset();
        runner.go();
        // Read once he is at his start; otherwise the first velocity would include the way there
        // from zero.
        last = runner.world_position();
        flip.offer({0, 18, -36}, now(), bat, *skeleton);
        // The bat must last until offer has returned. The batter stays in the tree and is only
        // hidden.
        bat.free();
        batter.visible = false;
    }
    BatFlip::Runner now() const {
        // A runner who hardly moves has no direction to face, so the diagonal (1, 0, -1) stands
        // in.
        const Vec3 way = glm::length(velocity) > 0.1f ? velocity : Vec3(1, 0, -1);
        return {runner.skeleton, runner.world_position(), velocity, yaw_of(way.x, way.z), true, false};
    }
    void run(double seconds) {
        // Half a step less keeps summed rounding from adding one, and rounds to the nearest whole
        // step: 0.2 s takes 12 steps, 0.06 takes 4 and 0 none.
        for (double t = 0; t < seconds - DT / 2; t += DT) {
            runner.frame_step(DT);
            velocity = (runner.world_position() - last) / float(DT);
            last = runner.world_position();
            flip.advance(DT, now(), true);
        }
    }
};

}  // namespace

// Sets twelve moments side by side, as copies of runner and bat taken every step seconds. With
// toss the strip starts at the hit and the flip is triggered on the way; without it, the strip
// starts 1.7 s later and nothing is triggered.
static void draw_flip(Stage& stage, bool toss, double yaw, double step) {
    Hit hit(stage);
    hit.run(toss ? 0 : 1.7);
    constexpr int COLUMNS = 12;
    std::vector<std::unique_ptr<Node>> taken;
    for (int i = 0; i < COLUMNS; ++i) {
        // Columns are 1.9 apart around the middle, from -10.45 to 10.45.
        const float along = (float(i) - 0.5f * (COLUMNS - 1)) * 1.9f;
        const Vec3 at = hit.runner.world_position();
        // First the runner is moved to zero, then turned and set into his column. The bat goes
        // through the same transform and so keeps its place beside him.
        const Transform there = Transform(turn_y(yaw), {along, 0, 0}) * Transform(-at);
        auto body = models::duplicate(*hit.runner.model);
        body->set_transform(there * hit.runner.model->world_transform());
        taken.push_back(std::move(body));
        const Node3D& carried = *hit.flip.find_first<MeshInstance>();
        auto bat = models::duplicate(carried);
        bat->set_transform(there * carried.world_transform());
        if (hit.flip.visible) taken.push_back(std::move(bat));
        // The fourth column still shows him carrying, 0.15 s after the start at steps of 0.05.
        if (toss && i == 3) hit.flip.trigger();
        hit.run(step);
    }
    // The copies are the picture; the originals would stand among them.
    hit.runner.visible = hit.flip.visible = false;
    for (auto& node : taken) stage.view.add(std::move(node));
    stage.afternoon();
    stage.view.samples = 2;
    stage.view.size = {2000, 420};
    stage.put(shapes::flat_quad(160, 160), Color::hex("#8a6a4a"), {0, 0, 0});
    Camera& camera = stage.look({0, 6, 24}, {0, 1.5f, 0});
    // Without perspective the outer columns are seen from the same side as the middle. At 2000 x
    // 420 a height of 4.7 is about 22.4 wide, enough for all twelve.
    camera.orthographic = true;
    camera.height = 4.7f;
    stage.save();
}

SCENE(bat_flip_carry) { draw_flip(stage, true, 2.6, 0.05); }
SCENE(bat_flip_drop) { draw_flip(stage, false, 2.6, 0.1); }

// Through the runner's own eyes.
SCENE(bat_flip_eye) {
    Hit hit(stage);
    stage.afternoon();
    stage.view.samples = 2;
    stage.view.size = {640, 360};
    stage.put(shapes::flat_quad(160, 160), Color::hex("#8a6a4a"), {0, 0, 0});
    for (const char* hidden : {"Body", "Eyes", "Eyebrows", "Eyelashes", "Hair", "Head_Cap", "Head_Visor", "Cap_Brim"}) {
        if (std::string_view(hidden) != "Body") hit.runner.model->find_first<MeshInstance>(hidden)->visible = false;
    }
    const auto look = [&](const char* name) {
        // This needs a runner who moves, as a zero vector has no direction; hence the run before
        // the first look.
        const Vec3 way = glm::normalize(Vec3(hit.velocity.x, 0, hit.velocity.z));
        const Vec3 eye =
            hit.runner.skeleton->world_pose(hit.runner.bones.head).origin + Vec3(0, 0.07f, 0) + way * 0.13f;
        Camera& camera = stage.look(eye, eye + way + Vec3(0, -0.1f, 0), 76);
        // The eye sits close to arms and bat, which a farther near plane would cut open.
        camera.near_plane = 0.03f;
        stage.save(name);
    };
    hit.run(0.5);
    look("carried");
    hit.flip.trigger();
    // The pictures after the trigger come at 0.2, 0.35 and 0.55 s.
    hit.run(0.2);
    look("tossed");
    hit.run(0.15);
    look("gone");
    hit.run(0.2);
    look("flying");
}

// Its way from the hand to the ground, every 0.06 s.
SCENE(bat_flip_fall) {
    Hit hit(stage);
    stage.afternoon();
    stage.view.samples = 2;
    stage.view.size = {1200, 800};
    stage.put(shapes::flat_quad(160, 160), Color::hex("#8a6a4a"), {0, 0, 0});
    hit.run(0.6);
    hit.flip.trigger();
    hit.run(BatFlip::RELEASE);
    // Where the bat is at its release; the camera is placed from this point at the end.
    const Vec3 from = hit.flip.world_position();
    // Ends only when the bat rests and the clock has come to 0.5. Each round leaves a copy in the
    // view at the bat's place in the world, which the moving flip does not carry along.
    while (hit.flip.state != BatFlip::State::rest || hit.flip.clock < 0.5) {
        const Node3D& bat = *hit.flip.find_first<MeshInstance>();
        auto there = models::duplicate(bat);
        there->set_transform(bat.world_transform());
        stage.view.add(std::move(there));
        hit.run(0.06);
    }
    hit.runner.visible = false;
    stage.look(from + Vec3(4.2f, 0.4f, 3.2f), from + Vec3(0.9f, -0.5f, -0.3f), 42);
    stage.save();
}
