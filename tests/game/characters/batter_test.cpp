// Whole swings at pitches all over the zone, as the batting node plays them.
#include <gtest/gtest.h>

#include <map>

#include "engine/io/files.h"
#include "game/characters/batter_box.h"
#include "scripts/players/personal_look.h"
#include "scripts/players/team_appearance.h"
#include "support/checkout.h"

using namespace engine;

namespace {

// Each test gets a new tree and batter. The resource root is set before the actor is made, and the
// tree owns the actor, so the pointer is good as long as the fixture.
struct Batter : testing::Test {
    Batter() {
        files::set_resource_root(checkout::folder());
        batter = &tree.root().make<BatterActor>("Batter");
    }
    // In the skeleton's frame, in which the tests also use bat_local, so the two can be subtracted
    // directly.
    Transform bone(int index) const { return batter->skeleton->global_pose(index); }
    Tree tree;
    BatterActor* batter;
};

// Begins the swing so that it is late by that share of the window.
void swing_at(BatterBox& box, const DVec2& target, double late) {
    const BattingSwing::Batter& who = box.swing.batter;
    const double window = batting_physics::timing_window(who.difficulty, {target, 0}, who.short_grip ? 1.06 : 1);
    // The ball starts as far away in time as the bat needs from load to contact, less the wanted
    // delay. Were that 0.20 s and the window 0.04 s, a share of 0.5 would begin the swing with the
    // ball 0.18 s away. Negative shares swing early. The window depends on the difficulty, so that
    // has to be set before this call.
    box.pitch(target, (BattingSwing::CONTACT - BattingSwing::LOAD) / box.swing.nominal_rate() - late * window);
    box.begin_swing();
}

}  // namespace

TEST_F(Batter, MeetsEveryPitchThatIsInReachAndInTime) {
    for (const bool right : {true, false}) {
        for (const bool short_grip : {true, false}) {
            BatterBox box(*batter, right, short_grip);
            for (const int difficulty : {0, 2}) {
                for (const DVec2& target :
                     {DVec2(0, 0.875), DVec2(0.32, 0.6), DVec2(-0.32, 1.15), DVec2(0.2, 1.26), DVec2(-0.2, 0.45)}) {
                    // Just inside both ends of the window, and its middle. With both sides, both
                    // grips, two difficulties and five targets this makes 120 swings.
                    for (const double late : {-0.95, 0.0, 0.95}) {
                        box.swing.batter.difficulty = difficulty;
                        swing_at(box, target, late);
                        EXPECT_TRUE(box.swing.timing_reach);
                        // Long enough to carry the ball past the contact plane; the box keeps the
                        // hit it finds on the way.
                        box.run(0.35);
                        // Ends the test on a miss, since the next line reads the hit.
                        ASSERT_TRUE(box.hit)
                            << target.x << " " << target.y << " late " << late << " difficulty " << difficulty;
                        EXPECT_NEAR(box.hit->u, BatterActor::SWEET_SPOT, 0.03);
                    }
                }
            }
            // Beyond the window on either side the bat must miss. The difficulty is still 2 here,
            // left over from the last round of the loop above.
            for (const double late : {-1.3, 1.3}) {
                swing_at(box, {0, 0.875}, late);
                box.run(0.35);
                EXPECT_FALSE(box.hit) << late;
            }
        }
    }
}

TEST_F(Batter, KeepsBothHandsOnTheBatAndHisFeetOnTheGround) {
    const PlayerBones& bones = batter->bones;
    for (const bool right : {true, false}) {
        BatterBox box(*batter, right);
        for (const DVec2& target :
             {DVec2(0, 0.875), DVec2(0.2, 1.2), DVec2(-0.2, 1.2), DVec2(0.2, 0.55), DVec2(-0.2, 0.55)}) {
            swing_at(box, target, 0);
            Vec3 planted(0.0f);
            std::vector<BonePose> last;
            // 110 frames are about 1.8 s, enough to take in the follow-through as well as the
            // contact.
            for (int frame = 0; frame < 110; ++frame) {
                box.run(1.0 / 60);
                const Vec3 knob = batter->bat_local * BatterActor::KNOB;
                // The bat's axis as a unit vector from knob to tip. Everything below is measured
                // from the knob, either along this axis or square to it.
                const Vec3 along = glm::normalize(batter->bat_local * BatterActor::TIP - knob);
                const double time = box.swing.sample_time;
                for (const Side side : BOTH_SIDES) {
                    // The palm lies on the handle and every finger but the thumb round it.
                    for (size_t finger = 1; finger < 5; ++finger) {
                        const Vec3 tip = bone(bones.fingers[side][finger].end).origin - knob;
                        // Slide takes away the part along the axis, so the length left is the
                        // fingertip's distance from the middle line of the handle.
                        EXPECT_LT(glm::length(slide(tip, along)), 0.05f) << finger << " at " << time;
                    }
                    const Transform hand = bone(bones.arm[side].end);
                    const Vec3 palm = hand * (batter->hand_frames[side] * Vec3(0, 0.095f, 0.03f)) - knob;
                    EXPECT_LT(glm::length(slide(palm, along)), 0.015f) << time;
                    // The hand on the guard side holds the bat 9 cm from the knob and the other
                    // one 18 cm, so the hands sit one above the other and do not overlap.
                    EXPECT_NEAR(glm::dot(palm, along), side == batter->guard_side() ? 0.09f : 0.18f, 0.02f) << time;
                    // The lower leg begins at the knee, which must not sink to the ground.
                    EXPECT_GT(bone(bones.leg[side].lower).origin.y, 0.2f) << time;
                }
                const Vec3 skull = bone(bones.head).origin + Vec3(0, 0.04f, 0.02f);
                // The point of the bat closest to the skull. The clamp keeps it between the knob
                // and 0.81 m along, so that the endless line beyond the bat does not count.
                const Vec3 nearest = knob + along * clamp(glm::dot(skull - knob, along), 0.0f, 0.81f);
                EXPECT_GT(glm::distance(skull, nearest), 0.15f) << "the bat in his head at " << time;
                // The lead foot carries him from the stride to the follow-through.
                const Vec3 foot = bone(bones.leg[batter->guard_side()].end).origin;
                // Until 0.52 the mark follows the foot, so the check below compares the foot with
                // itself. From then to 1.2 the mark stands still and the foot may stray 2 cm from
                // it; later the foot is free.
                if (time < 0.52) planted = foot;
                if (time < 1.2) {
                    EXPECT_LT(glm::distance(foot, planted), 0.02f) << time;
                }
                // No joint flips over.
                for (size_t i = 0; i < last.size(); ++i) {
                    // The dot product of two unit quaternions is the cosine of half the angle
                    // between them, and cos 40° is about 0.77. The absolute value is needed
                    // because q and -q are the same rotation.
                    const float same = std::abs(glm::dot(last[i].rotation, batter->skeleton->pose(int(i)).rotation));
                    EXPECT_GT(same, 0.77f) << batter->skeleton->bone_name(int(i)) << " at " << time;  // 80 degrees
                }
                last = batter->skeleton->poses();
            }
        }
    }
}

TEST_F(Batter, WhoBuntsHoldsTheBarrelAndComesBackWithoutALeap) {
    for (const bool right : {true, false}) {
        BatterBox box(*batter, right);
        const Side upper = other(batter->guard_side());
        // Also checks on each call that the hand lies within 2 cm of the bat's axis, as a distance
        // along the bat means little otherwise.
        const auto held = [&] {  // m from the knob
            const Vec3 knob = batter->bat_local * BatterActor::KNOB,
                       along = glm::normalize(batter->bat_local * BatterActor::TIP - knob),
                       hand = batter->handle_in(upper) - knob;
            EXPECT_LT(glm::length(slide(hand, along)), 0.02f);
            return glm::dot(hand, along);
        };
        box.pitch({0.1, 0.9}, 0.44);
        box.swing.bunt(box.clock);
        // Stops 0.09 s before the ball arrives, when the bunt is already held.
        box.run(0.35);
        float last = held();
        EXPECT_NEAR(last, 0.44f, 0.03f);
        // The first round compares the waiting pose at age 0 with the bunt itself, so a leap at
        // the change of pose would show too. The hand then slides from 0.44 m to 0.2 m within 40
        // frames, by no more than 3 cm in each.
        for (int frame = 0; frame < 40; ++frame) {
            box.wait(frame / 60.0);
            const float now = held();
            EXPECT_NEAR(now, last, 0.03f) << frame;
            last = now;
        }
        EXPECT_NEAR(last, 0.2f, 0.02f);
    }
}

TEST_F(Batter, RightHanderIsTheLeftHandersMirrorImage) {
    std::map<std::string, Vec3> left;
    const auto each = [&](auto&& look) {
        for (int i = 0; i < batter->skeleton->bone_count(); ++i) look(batter->skeleton->bone_name(i), bone(i).origin);
    };
    batter->stand(false, {0, 0, 0});
    // The hand offset is mirrored in x as well, -0.1 here and 0.1 for the right-hander; otherwise
    // the two poses could not match.
    batter->pose(0.6, true, {-0.1f, 0.1f, 0.05f});
    each([&](const std::string& name, const Vec3& at) { left[name] = at; });
    const Vec3 tip = batter->bat_local * BatterActor::TIP;
    batter->stand(true, {0, 0, 0});
    batter->pose(0.6, true, {0.1f, 0.1f, 0.05f});
    // Takes the name by value because it swaps the side in it. Bones without a side suffix are
    // compared with themselves.
    each([&](std::string name, const Vec3& at) {
        if (name.ends_with(".L")) name.back() = 'R';
        else if (name.ends_with(".R")) name.back() = 'L';
        EXPECT_LT(glm::distance(left[name] * Vec3(-1, 1, 1), at), 0.002f) << name;
    });
    EXPECT_LT(glm::distance(tip * Vec3(-1, 1, 1), batter->bat_local * BatterActor::TIP), 0.002f);
    EXPECT_FALSE(batter->bat_local.mirrored());  // its letters stay readable
}

TEST_F(Batter, HasAWholeLeftArmWithItsOutsideOut) {
    int fingers = 0;
    for (int i = 0; i < batter->skeleton->bone_count(); ++i) {
        const std::string& name = batter->skeleton->bone_name(i);
        fingers += name.starts_with("Finger") && name.ends_with(".L");
    }
    EXPECT_EQ(fingers, 15);
    const auto* arm = batter->model->find_first<MeshInstance>("BatHand_Left");
    ASSERT_TRUE(arm);
    // Corners are matched by rounded position and not by index, since a vertex may be stored
    // several times where normals or texture coordinates differ.
    std::map<std::pair<std::array<int, 3>, std::array<int, 3>>, int> edges;  // by where their ends lie, 0.1 mm
    float volume = 0;
    int wrong = 0;
    for (const Surface& surface : arm->mesh->surfaces) {
        for (size_t i = 0; i < surface.indices.size(); i += 3) {
            const uint32_t* corner = &surface.indices[i];
            const Vec3 &a = surface.positions[corner[0]], &b = surface.positions[corner[1]],
                       &c = surface.positions[corner[2]];
            const Vec3 face = glm::cross(b - a, c - a);
            // Signed volumes of the tetrahedra from the origin to each triangle. For a closed
            // surface they add up to its volume, and to a negative number if it is turned inside
            // out.
            volume += glm::dot(a, face) / 6;
            // Counts triangles whose winding disagrees with their stored normals; a few are
            // tolerated below.
            wrong += glm::dot(face,
                              surface.normals[corner[0]] + surface.normals[corner[1]] + surface.normals[corner[2]]) < 0;
            for (size_t k = 0; k < 3; ++k) {
                const auto place = [&](size_t at) {
                    const Vec3 p = glm::round(surface.positions[corner[at % 3]] * 10000.0f);
                    return std::array{int(p.x), int(p.y), int(p.z)};
                };
                // Ordering the two ends gives both neighbours of an edge the same key. Minmax
                // returns references to temporaries, so its result has to go into the key within
                // this statement.
                ++edges[std::minmax(place(k), place(k + 1))];
            }
        }
    }
    EXPECT_GT(volume, 0.001f);  // m³
    EXPECT_LT(wrong, 20);
    int open = 0;
    // An edge with a single triangle is the rim of a hole.
    for (const auto& [edge, triangles] : edges) open += triangles == 1;
    EXPECT_EQ(open, 0);
}

TEST_F(Batter, WearsOneSkinAndOneShirtWhateverHeIsDressedIn) {
    // Gives -1, which is no colour, when the surface has no shader material.
    const auto tint = [&](const char* name) {
        const auto* mesh = batter->model->find_first<MeshInstance>(name);
        const auto* material = dynamic_cast<const ShaderMaterial*>(mesh->active_material(0).get());
        return material ? material->get<Vec3>("tint") : Vec3(-1);
    };
    // Returns the parameter as it is stored, because a shirt's tint need not be a plain colour. A
    // mesh with another kind of material throws here.
    const auto cloth = [&](const char* name) {
        const auto* mesh = batter->model->find_first<MeshInstance>(name);
        return dynamic_cast<const ShaderMaterial&>(*mesh->active_material(0)).parameters.at("tint");
    };
    Appearance own;
    own.enabled = true;
    character_appearance::apply(batter->model, own);
    team_appearance::apply(batter->model, true);
    for (const char* part : {"BatHand_Left", "Body_BatFP", "BatHand_Left_BatFP"})
        EXPECT_EQ(tint(part), tint("Body")) << part;
    EXPECT_TRUE(cloth("Uniform_Shirt_BatFP") == cloth("Uniform_Shirt"));
    EXPECT_TRUE(std::holds_alternative<Color>(cloth("Uniform_Shirt")));  // the other team's red
}

TEST_F(Batter, SeesOfHimselfOnlyArmsBatAndGuard) {
    // Lists the meshes that are shown and share a layer with the camera. Each name ends in a
    // space, so counting spaces counts meshes, and "Body " does not match "Body_BatFP".
    const auto seen_by = [&](uint32_t camera) {
        std::string names;
        for (const MeshInstance* mesh : batter->all<MeshInstance>()) {
            if (mesh->visible_in_tree() && (mesh->layers & camera)) names += mesh->name + " ";
        }
        return names;
    };
    const uint32_t own = layers::world | layers::first_person, others = layers::world | layers::third_person;
    const auto count = [](const std::string& names, std::string_view part) {
        int found = 0;
        for (size_t at = names.find(part); at != std::string::npos; at = names.find(part, at + 1)) ++found;
        return found;
    };
    EXPECT_EQ(count(seen_by(own), "_BatFP "), 4) << seen_by(own);
    EXPECT_EQ(count(seen_by(own), " "), 4 + 1 + 3) << seen_by(own);  // bat; shell and straps
    EXPECT_EQ(count(seen_by(others), "_BatFP"), 0);
    EXPECT_EQ(count(seen_by(others), "Body "), 1);
    // The steps from here on build on each other: first the whole shirt replaces the sleeves in
    // his own view, then first person ends altogether, then the guard comes off.
    batter->set_award_fp_culling(true);
    EXPECT_EQ(count(seen_by(own), "Uniform_Shirt "), 1);
    EXPECT_EQ(count(seen_by(own), "Uniform_Shirt_BatFP"), 0);
    batter->set_first_person(false);
    EXPECT_EQ(count(seen_by(own), "_BatFP"), 0);
    EXPECT_EQ(count(seen_by(own), "Body "), 1);
    batter->set_batting_equipment({.shin_guard = false});
    EXPECT_EQ(count(seen_by(others), "Strap"), 0);
}
