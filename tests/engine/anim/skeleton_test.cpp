/*
 * Checks a three-bone arm from its raw poses to what is drawn and what clips do to it. The first
 * test reads poses through bones and attached nodes right after writing them, the second lets a
 * modifier work over several frames, and the third drives the middle bone with an AnimationPlayer.
 * Bones are addressed by their order of adding: 0, 1 and 2 from the shoulder to the hand.
 */
#include "engine/anim/skeleton.h"

#include <gtest/gtest.h>

#include "engine/anim/animation_player.h"
#include "engine/scene/tree.h"

using namespace engine;

namespace {

// Three bones in a row, one metre each, upwards.
std::unique_ptr<Skeleton> arm() {
    auto skeleton = std::make_unique<Skeleton>("Armature");
    skeleton->add_bone("Upper", -1, Transform());
    skeleton->add_bone("Lower", 0, Transform(Vec3(0, 1, 0)));
    skeleton->add_bone("Hand", 1, Transform(Vec3(0, 1, 0)));
    return skeleton;
}

// Turns the middle bone about z from rest to the given radians within one second. The keys are
// written x, y, z, w, while the constructor of Quat takes w first.
std::shared_ptr<Clip> bend(const char* name, double to) {
    auto clip = std::make_shared<Clip>();
    clip->name = name;
    clip->length = 1;
    const Quat end = glm::angleAxis(float(to), Vec3(0, 0, 1));
    clip->tracks.push_back({"Lower", Track::Kind::rotation, {0, 1}, {{0, 0, 0, 1}, {end.x, end.y, end.z, end.w}}});
    return clip;
}

// Position is relative to the bone's parent, so the hand's 1 becomes 0.75 and its drawn height
// 1.75 instead of 2.
struct Shorter : SkeletonModifier {
    void modify(const Skeleton&, std::vector<BonePose>& poses) override { poses[2].position.y -= 0.25f; }
};

}  // namespace

TEST(Skeleton, APoseIsThereForEverythingBelowInTheLineAfterTheWrite) {
    auto skeleton = arm();
    auto& glove = skeleton->make<BoneAttachment>("Glove", "Hand");
    auto& tip = glove.make<Node3D>("Tip");
    tip.set_position({0, 0.5f, 0});
    EXPECT_NEAR(tip.world_position().y, 2.5, 1e-5);
    // Reading between the writes would show a pose that was worked out once and kept too long.
    for (int i = 0; i < 3; ++i) {  // write, read, write, read
        skeleton->set_pose_rotation(0, glm::angleAxis(float(PI / 2) * float(i), Vec3(0, 0, 1)));
        const Vec3 hand = skeleton->global_pose(2).origin;
        EXPECT_NEAR(glm::length(hand - turn_z(PI / 2 * i) * Vec3(0, 2, 0)), 0, 1e-5);
        EXPECT_NEAR(glm::length(tip.world_position() - turn_z(PI / 2 * i) * Vec3(0, 2.5, 0)), 0, 1e-5);
    }
    skeleton->set_global_pose(2, Transform(Vec3(3, 0, 0)));
    EXPECT_NEAR(skeleton->global_pose(2).origin.x, 3, 1e-5);
    // A bone added after poses were read must still follow its parent: the hand now lies at height
    // 0, so the finger is at 0.1.
    const int finger = skeleton->add_bone("Finger", 2, Transform(Vec3(0, 0.1f, 0)));
    EXPECT_NEAR(skeleton->global_pose(finger).origin.y, 0.1, 1e-5);
}

TEST(Skeleton, ModifiersChangeWhatIsDrawnAndNeverAddUp) {
    Tree tree;
    auto& skeleton = static_cast<Skeleton&>(tree.root().add(std::unique_ptr<Node>(arm())));
    skeleton.make<Shorter>("Shorter");
    int told = 0;
    skeleton.pose_updated.connect([&] { ++told; });
    for (int i = 0; i < 5; ++i) {
        // The rotation is the same each time, yet the write alone makes the frame tell of an
        // update. Had the modifier changed the pose itself, the second round would draw 1.5.
        skeleton.set_pose_rotation(0, Quat(1, 0, 0, 0));
        tree.frame(0.016);
        EXPECT_NEAR(skeleton.drawn_pose(2).origin.y, 1.75, 1e-6);
        EXPECT_NEAR(skeleton.global_pose(2).origin.y, 2, 1e-6);
    }
    EXPECT_EQ(told, 5);
    // Nothing was written since the last frame, so nobody is told.
    tree.frame(0.016);
    EXPECT_EQ(told, 5);
}

TEST(AnimationPlayer, FadesSeeksAndHoldsTheEndOfAClip) {
    Node3D model;
    auto& skeleton = static_cast<Skeleton&>(model.add(std::unique_ptr<Node>(arm())));
    auto& player = model.make<AnimationPlayer>("Player");
    player.add_clip(bend("Bend", PI / 2), "lib");
    player.add_clip(bend("Back", 0));
    // A turn by a about z has z = sin(a/2) and w = cos(a/2), so this gives the angle back.
    const auto angle = [&] { return 2 * std::atan2(skeleton.pose(1).rotation.z, skeleton.pose(1).rotation.w); };

    EXPECT_FALSE(player.play("Nothing"));
    ASSERT_TRUE(player.play("Bend"));
    EXPECT_EQ(player.current(), "lib/Bend");
    player.advance(0.5);
    EXPECT_NEAR(angle(), PI / 4, 1e-3);
    player.advance(5);
    EXPECT_NEAR(angle(), PI / 2, 1e-3);
    EXPECT_FALSE(player.playing());

    player.play("Back", 0.4);
    player.advance(0.2);
    // After 0.2 of 0.4 seconds the pose is midway between the held PI/2 and the 0 of the new clip.
    EXPECT_NEAR(angle(), PI / 4, 1e-3);  // half faded
    player.seek(0.1);
    EXPECT_NEAR(angle(), 0, 1e-3);       // a seek shows the pose itself
    player.set_active(false);
    // A player that is not active must leave a pose set by hand alone, though its clip is still
    // under way.
    skeleton.set_pose_rotation(1, glm::angleAxis(1.0f, Vec3(0, 0, 1)));
    player.advance(0.1);
    EXPECT_NEAR(angle(), 1.0, 1e-3);
}
