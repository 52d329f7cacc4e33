// Speed of posing bodies, one body an item.
#include <benchmark/benchmark.h>

#include "engine/visual/model.h"
#include "engine/io/files.h"
#include "engine/scene/tree.h"
#include "scripts/characters/bone_ik.h"
#include "scripts/characters/locomotion.h"
#include "scripts/characters/pitch_pose.h"
#include "scripts/characters/player.h"
#include "support/checkout.h"
#include "tests/support/standing_fielder.h"

using namespace engine;

namespace {

// Finds the skeleton and the animation player once, so that no timed loop has to search the model.
// Both are plain pointers into the nodes that model owns and are good only as long as this Body
// lives.
struct Body {
    Body() {
        // Has to come before the model, whose path is relative to this root.
        files::set_resource_root(checkout::folder());
        model = models::instance("assets/player/fielder.glb");
        skeleton = model->find_first<Skeleton>();
        animation = model->find_first<AnimationPlayer>();
        bones = PlayerBones(*skeleton);
        animation->set_manual(true);
    }
    // Every bone's place is read, as drawing does.
    void read() const {
        for (int bone = 0; bone < skeleton->bone_count(); ++bone) {
            Transform pose = skeleton->global_pose(bone);
            // Nobody uses the pose, so without this the compiler could drop the reading that is to
            // be measured.
            benchmark::DoNotOptimize(pose);
        }
    }
    std::unique_ptr<Node3D> model;
    Skeleton* skeleton;
    AnimationPlayer* animation;
    PlayerBones bones;
};

void played_clip(benchmark::State& state) {
    Body body;
    body.animation->play("FieldStance");
    for (auto _ : state) {
        body.animation->advance(1.0 / 60);
        body.read();
    }
}
BENCHMARK(played_clip)->Unit(benchmark::kMicrosecond);

void gait(benchmark::State& state) {
    Body body;
    Locomotion gait;
    gait.setup(*body.skeleton, *body.animation);
    for (auto _ : state) {
        gait.update(1.0 / 60, {0.8f, 0, -2.9f}, true, 0);  // nearly all gaits at once
        body.read();
    }
}
BENCHMARK(gait)->Unit(benchmark::kMicrosecond);

// A body of 60 bones: the player's with fingers on the other hand as well.
void fifteen_reaches(benchmark::State& state) {
    Body body;
    // Done before the timed loop, so adding bones costs the measure nothing. A skeleton that
    // already has 60 or more is left as it is.
    while (body.skeleton->bone_count() < 60)
        body.skeleton->add_bone("Extra", body.bones.arm.left.end, Transform(Vec3(0, 0.1f, 0)));
    float sway = 0;
    for (auto _ : state) {
        // Climbs by 0.01 and wraps below 0.2, so the targets move a little each time and repeat
        // after about twenty iterations.
        sway = std::fmod(sway + 0.01f, 0.2f);
        // Each iteration starts from the same pose; otherwise a reach would begin where the last
        // iteration had left the limb, and could have less to do.
        body.skeleton->reset_poses();
        // Five rounds of three limbs make the fifteen reaches.
        for (int i = 0; i < 5; ++i) {
            bone_ik::reach(*body.skeleton, body.bones.leg.left, {0.2f, 0.075f + sway, 0.1f}, {0.2f, 0.5f, 1});
            bone_ik::reach(*body.skeleton, body.bones.arm.left, {0.3f, 1.2f + sway, 0.4f}, {0.6f, 0.8f, 0});
            bone_ik::reach(*body.skeleton, body.bones.arm.right, {-0.3f, 1.2f, 0.3f + sway}, {-0.6f, 0.8f, 0});
        }
        body.read();
    }
}
BENCHMARK(fifteen_reaches)->Unit(benchmark::kMicrosecond);

// What the player sees of himself, and its new fit when screen or glove change.
struct FirstPerson {
    // The tree owns the fielder; arms is only borrowed from it, so it may not be used after the
    // tree is gone.
    FirstPerson() {
        files::set_resource_root(checkout::folder());
        arms = tree.root().add(std::make_unique<StandingFielder>()).arms;
    }
    Tree tree;
    FpArms* arms;
};
void first_person_throw(benchmark::State& state) {
    FirstPerson eye;
    double time = 0;
    for (auto _ : state) {
        // Wraps before the end of the throw and carries the rest over: 104 steps give 1.733 s, and
        // the next, 1.75 s, becomes 0.01 s. So the figure is a mean over the whole throw, not the
        // cost of one moment.
        time = std::fmod(time + 1.0 / 60, 1.74);
        eye.arms->update_throw(time, 1.74, 1.1);
    }
}
BENCHMARK(first_person_throw)->Unit(benchmark::kMicrosecond);
void first_person_fit(benchmark::State& state) {
    FirstPerson eye;
    for (auto _ : state) eye.arms->fit_ready();
}
BENCHMARK(first_person_fit)->Unit(benchmark::kMicrosecond);

void pitching_delivery(benchmark::State& state) {
    Body body;
    PitchPose rig(*body.skeleton, hand_frames(*body.skeleton));
    double time = 0;
    for (auto _ : state) {
        // About 354 iterations go through one delivery of 5.9 s, and then it starts again.
        time = std::fmod(time + 1.0 / 60, 5.9);
        rig.delivery(time, true);
        body.read();
    }
}
BENCHMARK(pitching_delivery)->Unit(benchmark::kMicrosecond);

// The human's fielder, tick and frame, body and arms, on an empty field: running, and holding a low catch.
void own_fielder(benchmark::State& state) {
    files::set_resource_root(checkout::folder());
    Tree tree;
    // A box 2 high with its centre at -1, so that its top lies at height 0.
    tree.root().make<BoxShape>("Floor", Vec3(1e6, 2, 1e6)).set_position({0, -1, 0});
    Player& player = tree.root().make<Player>("Walker");
    player.step_from_outside(true);
    player.finish_loading();
    const bool catching = state.range(0);
    player.steer({0.3f, catching ? 0.0f : -1.0f});
    if (catching) player.hold_catch(CatchKind::plain);
    for (auto _ : state) {
        if (catching) player.set_receive_hint(Vec3(0, 0.3f, -1));
        player.physics_step(1.0 / 60);
        player.frame_step(1.0 / 60);
    }
}
// Runs twice, as catching:0 and catching:1; the number arrives as state.range(0).
BENCHMARK(own_fielder)->ArgName("catching")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

}  // namespace

BENCHMARK_MAIN();
