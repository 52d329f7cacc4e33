// What a catcher wears, on his body and in his hand.
#include "game/characters/player_body.h"
#include "scripts/characters/field_catcher_equipment.h"
#include "scripts/characters/pitch_pose.h"
#include "scripts/players/catcher_equipment.h"
#include "scripts/players/player_anatomy.h"

using namespace engine;

namespace {

constexpr double DT = 1.0 / 60;

// The rig and the helmet are made in the initialiser list because the mask needs the finished
// helmet in its setup. With the animation on manual, the pose moves on only when a test advances
// it, which keeps every run the same.
struct Catcher : PlayerBody {
    Catcher() : rig(*skeleton, hand_frames(*skeleton)), helmet(catcher_equipment::build(*skeleton)) {
        player_anatomy::install(*model);
        mask.setup(helmet);
        animation->set_manual(true);
        animation->play("Jog", 0, true);
    }
    PitchPose rig;
    MeshInstance& helmet;
    CatcherMask mask;
};

// Where the vertices of a skinned mesh are now, in the skeleton's space.
std::vector<Vec3> posed(const MeshInstance& shown) {
    const Skeleton& skeleton = *shown.skeleton();
    std::vector<Vec3> points;
    for (const Surface& surface : shown.mesh->surfaces) {
        const auto slots = size_t(surface.weights_per_vertex);
        for (size_t v = 0; v < surface.positions.size(); ++v) {
            Vec3& point = points.emplace_back(0.0f);
            // Each vertex owns a run of slots: with four per vertex, vertex 2 reads entries 8 to
            // 11.
            for (size_t i = v * slots; i < (v + 1) * slots; ++i) {
                // The number stored in the surface counts the skin's binds and not the skeleton's
                // bones; bound_bones translates it.
                const size_t bind = surface.bones[i];
                // The inverse rest takes a vertex from the rest pose into the bone's own space and
                // the global pose takes it out again, so a bone at rest leaves its vertices in
                // place.
                const Transform bone =
                    skeleton.global_pose(shown.bound_bones()[bind]) * shown.skin->binds[bind].inverse_rest;
                point += surface.weights[i] * (bone * surface.positions[v]);
            }
        }
    }
    return points;
}

}  // namespace

TEST(CatcherGear, CoversTheKneeHoweverDeepHeCrouches) {
    Catcher catcher;
    const auto &guard = *catcher.model->find_first<MeshInstance>("Protection_Shin.L"),
               &trousers = *catcher.model->find_first<MeshInstance>("Uniform_Pants");
    const Limb& leg = catcher.rig.bones.leg.left;
    for (const double block : {0.0, 0.5, 1.0}) {
        catcher.rig.catcher({0, 0.8f, 0.44f}, block);
        // The direction below adds the unit vectors that run to the knee from the hip and from the
        // foot. In a bent leg their sum points out of the bend; in a straight one they would
        // cancel and leave nothing to normalise, so this works only for a crouch.
        const Vec3 knee = catcher.origin(leg.lower);
        // Where the bent knee points.
        const Vec3 ahead = glm::normalize(glm::normalize(knee - catcher.origin(leg.upper)) +
                                          glm::normalize(knee - catcher.origin(leg.end)));
        // How far a garment stands out from the knee in that direction, from its vertices within
        // 0.15 of the joint. The guard has to lead the trousers by more than 0.008 and less than
        // 0.04, so it neither sinks in nor floats.
        const auto reach = [&](const MeshInstance& worn) {
            float most = 0;
            for (const Vec3& point : posed(worn)) {
                if (glm::distance(point, knee) < 0.15f) most = std::max(most, glm::dot(point - knee, ahead));
            }
            return most;
        };
        EXPECT_GT(reach(guard), reach(trousers) + 0.008f) << block;
        EXPECT_LT(reach(guard), reach(trousers) + 0.04f) << block;
    }
}

TEST(CatcherGear, BodiesOfOneProportionShareTheirGuards) {
    Catcher one, other;
    Skeleton shorter;
    for (int bone = 0; bone < one.skeleton->bone_count(); ++bone) {
        // Names, parents and rotations are copied and only the offsets shrink to 95 percent. Bones
        // are added in their old order, so the parent numbers remain right in the copy.
        const Transform& rest = one.skeleton->rest(bone);
        shorter.add_bone(one.skeleton->bone_name(bone), one.skeleton->bone_parent(bone),
                         {rest.basis, rest.origin * 0.95f});
    }
    for (const char* variant : {"base", "rare"}) {
        const auto fitted = catcher_equipment::fitted_mesh(*one.skeleton, "leg_guard_left_mobile", "L", variant);
        EXPECT_EQ(fitted, catcher_equipment::fitted_mesh(*other.skeleton, "leg_guard_left_mobile", "L", variant));
        EXPECT_NE(fitted, catcher_equipment::fitted_mesh(shorter, "leg_guard_left_mobile", "L", variant));
    }
    // Only the common set is grey all over.
    const auto colour = [](const Mesh& mesh, size_t surface) {
        // The cast to a reference throws when the material is of another type, so a wrong type
        // cannot pass for a colour.
        return dynamic_cast<const StandardMaterial&>(*mesh.surfaces[surface].material).albedo;
    };
    const auto plain = catcher_equipment::asset_mesh("chest_protector_mobile"),
               blue = catcher_equipment::asset_mesh("chest_protector_mobile", "rare");
    EXPECT_EQ(colour(*plain, 0), Color::hex("#4d555b"));
    EXPECT_EQ(colour(*plain, 0), colour(*plain, 1));
    EXPECT_NE(colour(*blue, 0), colour(*plain, 0));
}

TEST(CatcherMask, HandHoldsTheCageAllTheWayUp) {
    for (const bool crouching : {true, false}) {
        Catcher catcher;
        const Limb& arm = catcher.rig.bones.arm.right;
        // The grip is marked in the head's space. Brought into the helmet's own space once, it can
        // be turned into a world position in every later frame, wherever the helmet has moved.
        const Vec3 bar = catcher.helmet.transform().inverse() * catcher.helmet.marks.get<Vec3>("mask_grip_in_head");
        Vec3 last_hand(0.0f), last_elbow(0.0f);
        catcher.mask.remove();
        for (int frame = 0; frame < 90; ++frame) {
            if (crouching) catcher.rig.catcher({0, 0.8f, 0.44f});
            else catcher.animation->advance(DT);
            // Where the pose alone puts the hand. It has to be read after the frame's pose is set
            // and before apply_hand bends the arm, as it is the place the hand must return to.
            const Vec3 own = catcher.origin(arm.end);
            catcher.mask.advance(DT);
            catcher.mask.apply_hand(catcher.rig);
            const Vec3 hand = catcher.origin(arm.end), elbow = catcher.origin(arm.lower);
            const double age = catcher.mask.age();
            // Before 0.24 the hand is still on its way to the bar and is held only to the limits
            // on jumps below.
            if (age > 0.24 && age < CatcherMask::RELEASE_END) {
                EXPECT_LT(glm::distance(catcher.rig.ball_point(), catcher.helmet.to_world(bar)), 0.004f) << age;
            }
            if (age >= CatcherMask::REMOVE_END) {
                EXPECT_LT(glm::distance(hand, own), 0.001f);
            }
            if (frame > 0) {  // nothing jumps
                // At 60 frames a second, 0.14 a frame allows the hand a speed of 8.4 a second, and
                // 0.11 allows the elbow 6.6.
                EXPECT_LT(glm::distance(hand, last_hand), 0.14f) << age;
                EXPECT_LT(glm::distance(elbow, last_elbow), 0.11f) << age;
            }
            last_hand = hand;
            last_elbow = elbow;
        }
        EXPECT_EQ(catcher.mask.state(), CatcherMask::State::off);
    }
}

TEST(CatcherMask, HandThatIsNeededGoesThereWithoutAJump) {
    for (const double needed : {0.1, 0.4, 0.9, 1.2}) {
        Catcher catcher;
        const int bone = catcher.rig.bones.arm.right.end;
        Vec3 last(0.0f);
        catcher.mask.remove();
        for (int frame = 0; frame < 90; ++frame) {
            catcher.rig.catcher({0, 0.8f, 0.44f});
            const Vec3 own = catcher.origin(bone);
            catcher.mask.advance(DT);
            // The mask may use the hand until the needed moment. With 0.4 that is about the first
            // 24 frames; then the hand has a quarter of a second to get back, and from 0.65 on it
            // must be where the pose puts it.
            catcher.mask.apply_hand(catcher.rig, frame * DT < needed);
            const Vec3 hand = catcher.origin(bone);
            EXPECT_LT(frame > 0 ? glm::distance(hand, last) : 0, 0.13f) << needed << " " << frame;
            if (frame * DT > needed + 0.25) {
                EXPECT_LT(glm::distance(hand, own), 0.001f) << needed;
            }
            last = hand;
        }
    }
}

TEST(CatcherMask, ShowsEachPartInItsTime) {
    Catcher catcher;
    Node3D eye;
    Camera& camera = eye.make<Camera>("Eye");
    const MeshInstance& interior = catcher.mask.attach_first_person(camera);
    const auto& cage = *catcher.model->find_first<MeshInstance>("CatcherMaskLiftFirstPerson");
    // Starts afresh for every age, so the ages can be asked in any order. The second removal must
    // not restart the clock and the negative step must not turn it back: at 0.61 that would show
    // the state of 0.11. The answers are helmet, interior and cage.
    const auto at = [&](double age) {
        catcher.mask.reset();
        catcher.mask.remove();
        catcher.mask.advance(age);
        catcher.mask.remove();       // once is enough
        catcher.mask.advance(-0.5);  // time only goes on
        return std::array<bool, 3>{catcher.helmet.visible, interior.visible, cage.visible};
    };
    using Shown = std::array<bool, 3>;
    // The views overlap: at 0.5 the interior and the cage both show, at 0.61 the interior has
    // gone, and by 1.11 nothing is left.
    EXPECT_EQ(at(0.33), (Shown{true, true, false}));
    EXPECT_EQ(interior.transparency, 0);
    EXPECT_EQ(at(0.5), (Shown{true, true, true}));
    EXPECT_EQ(at(0.61), (Shown{true, false, true}));
    EXPECT_EQ(at(1.11), (Shown{false, false, false}));
    EXPECT_EQ(at(2), (Shown{false, false, false}));
    // The hand is needed for the ball: the mask is gone at once.
    EXPECT_EQ(at(0.4), (Shown{true, true, false}));
    // Called without advancing the time, so the hiding must happen in this very call.
    catcher.mask.apply_hand(catcher.rig, false);
    EXPECT_FALSE(catcher.helmet.visible || interior.visible);
    catcher.mask.reset();
    EXPECT_TRUE(catcher.helmet.visible && interior.visible);
}

TEST(FieldCatcherEquipment, MaskComesOffForBattedBallsOnly) {
    PlayerBody body;
    FieldCatcherEquipment gear;
    gear.setup(*body.model, hand_frames(*body.skeleton));
    EXPECT_FALSE(body.model->find_first<MeshInstance>("Head_Cap")->visible);
    const auto& mitt = *body.model->find_first<MeshInstance>("CatcherMitt");
    for (const bool batted : {false, true}) {
        gear.start(batted);
        // The flags are the same in both rounds, so only the argument of start decides about the
        // mask, while the mitt takes its shape either way.
        gear.advance(0.5, true, true);
        EXPECT_EQ(gear.mask.state(), batted ? CatcherMask::State::removing : CatcherMask::State::worn);
        EXPECT_EQ(mitt.shape_weight(0), 1);
    }
    gear.reset();
    EXPECT_EQ(gear.mask.state(), CatcherMask::State::worn);
    EXPECT_EQ(mitt.shape_weight(0), 0);
}
