// The human's fielder on a bare floor, stepped as a match steps him.
#include <gtest/gtest.h>

#include "engine/io/files.h"
#include "engine/scene/tree.h"
#include "scripts/characters/fp_arms.h"
#include "scripts/characters/player.h"
#include "support/checkout.h"
#include "support/patience.h"

using namespace engine;

// One step of the match, used for physics and picture alike; several tolerances below are given in
// multiples of it.
static constexpr double DT = 1.0 / 60;

static Player& enter(Tree& tree) {
    files::set_resource_root(checkout::folder());
    // The box is 2 m thick and its centre lies 1 m down, so its upper face is at height 0.
    tree.root().make<BoxShape>("Floor", Vec3(400, 2, 400)).set_position({0, -1, 0});
    Player& player = tree.root().make<Player>("Walker");
    // The tests call his steps themselves, so ticks of the tree must not move him a second time.
    player.step_from_outside(true);
    player.finish_loading();
    // Looks level along minus z, which is straight ahead in the tests below.
    player.set_view({0, 0, 0}, {0, 1.7f, -10});
    return player;
}

struct Fielder : testing::Test {
    Tree tree;
    Player& player = enter(tree);
    // Half a second to settle on the floor before a test begins.
    Fielder() { run(0.5); }
    void run(double seconds) {
        // Rounded rather than cut off, so that 0.5 s gives 30 steps even if the division comes out
        // just under.
        for (int i = 0; i < int(std::lround(seconds / DT)); ++i) {
            player.physics_step(DT);
            player.frame_step(DT);
        }
    }
    // Seconds until it holds, or infinity.
    template <class Holds> double until(Holds&& holds, double limit = 5) {
        for (double t = 0; t < limit; t += DT) {
            // Asked before stepping, so something that already holds gives 0. A condition that
            // never holds gives infinity, which fails the comparisons with a time.
            if (holds()) return t;
            run(DT);
        }
        return INFINITY;
    }
    Vec3 pocket() const { return player.avatar_skeleton()->world_pose(player.bones().pocket).origin; }
};

TEST_F(Fielder, RunsAsFastAsTheStickIsPushedAndStopsAtOnce) {
    player.steer({0, -1});
    run(1);
    const double full = -player.velocity.z;
    EXPECT_GT(full, 0.6 * Player::WALK_SPEED - 0.01);  // whatever the player has set
    player.steer({0, -0.5f});
    run(1);
    // The stick acts by a power of 1.6: pushed half way it gives about 0.33 of full speed.
    EXPECT_NEAR(-player.velocity.z, full * std::pow(0.5, 1.6), 0.01);
    player.steer({0, -1});
    run(1);
    player.clear_input();
    // He brakes by 28 m/s each second, so a speed of 5.6 would be gone in 0.2 s.
    EXPECT_NEAR(until([&] { return player.ground_speed() < 0.001; }), full / 28, 2 * DT);
    player.guide({1, 0});
    run(1);
    EXPECT_NEAR(player.velocity.x, full, 0.01);
    // So small a push gives hardly any speed, about 0.011 of full by the same power, but it is
    // enough to set the guidance aside.
    player.steer({0, 0.06f});  // his own hand goes first
    run(1);
    EXPECT_LT(player.ground_speed(), 0.1);
}

TEST_F(Fielder, LooksWhereHeIsTurnedAndNoFurther) {
    // A turn of 0.0026 rad for each unit makes 100 * 0.0026 = 0.26.
    player.look({100, 0});
    EXPECT_NEAR(player.yaw(), -0.26, 1e-4);  // to the right
    // Almost straight up. The small z keeps a direction ahead, and the pitch stops at its limit.
    player.set_view({0, 0, 0}, {0, 50, -0.01f});
    EXPECT_NEAR(player.pitch(), Player::MAX_PITCH, 1e-6);
    player.set_view({0, 0, 0}, {0, -50, -0.01f});
    EXPECT_NEAR(player.pitch(), Player::MIN_PITCH, 1e-6);
}

TEST(FielderCatches, AreChosenByWhereTheBallIs) {
    const struct {
        Vec3 ball;
        double speed;
        CatchKind kind;
    } cases[] = {{{0, 2.3f, 0}, 0, CatchKind::jump},     {{0, 1.9f, 0}, 0, CatchKind::overhead},
                 {{0.3f, 1, 0}, 0, CatchKind::backhand}, {{0, 0.5f, 0}, 2, CatchKind::charge},
                 {{0, 0.5f, 0}, 0, CatchKind::low},      {{-0.5f, 1.4f, 0}, 0, CatchKind::forehand},
                 {{0.5f, 1.4f, 0}, 0, CatchKind::plain}};
    // The same ball half a metre up is a charge at speed 2 and a low catch at speed 0.
    for (const auto& [at, speed, kind] : cases) EXPECT_EQ(select_catch(at, speed), kind);
}

TEST_F(Fielder, SeesWhereAFlyBallComesDown) {
    player.set_ball_flight({1, 1, -20}, {3, 10, 0}, 9.81);
    ASSERT_TRUE(player.predicted_landing_point());
    // The height 1 + 10t - 4.905t² reaches 0 at about 2.13 s, during which the ball drifts 3 m/s
    // to the side.
    EXPECT_NEAR(player.predicted_landing_point()->x, 1 + 3 * 2.13, 0.02);
    EXPECT_EQ(player.predicted_landing_point()->y, 0);
}

// The judges read the pocket, not the clock.
TEST_F(Fielder, BringsTheGloveToTheBall) {
    for (const CatchFacts& kind : all_catches()) {
        for (const Vec3& off : {Vec3(0.3f, 0, 0), Vec3(-0.3f, 0, 0), Vec3(0, 0.3f, 0), Vec3(0, -0.3f, 0)}) {
            // Plays one catch from the same start up to its moment of contact and returns where
            // the pocket is. Without a ball this shows where the animation alone would bring it.
            const auto catch_at = [&](std::optional<Vec3> ball) {
                player.set_view({0, 0, 0}, {0, 1.7f, -10});
                run(1);
                // Dives have a start of their own and take the ball only through set_dive_target
                // below.
                if (is_dive(kind.kind)) player.start_dive(kind.kind, 0);
                else player.play_catch(kind.kind, ball);
                if (ball) player.set_dive_target(*ball);
                EXPECT_TRUE(player.catching()) << kind.clip;
                // The jump is read at a fixed 0.35 s; the others at their contact, which is a
                // fraction of the duration.
                run(kind.kind == CatchKind::jump ? 0.35 : kind.contact * player.catching().duration);
                return pocket();
            };
            // The ball is put 30 cm away from where the glove would go by itself, so the arm has
            // to correct for it.
            const Vec3 ball = catch_at({}) + off;
            // The pose of this second catch is still on the skeleton when the arm is measured
            // below.
            const float miss = glm::distance(catch_at(ball), ball);
            const Limb& arm = player.bones().arm.left;
            const auto at = [&](int bone) { return player.avatar_skeleton()->global_pose(bone).origin; };
            const float length =
                glm::distance(at(arm.upper), at(arm.lower)) + glm::distance(at(arm.lower), at(arm.end));
            // Nearly straight, within 2 cm of its full length, the arm can reach no farther. Then
            // a miss as large as the shift itself is accepted, otherwise 10 cm.
            const bool stretched = glm::distance(at(arm.upper), at(arm.end)) > length - 0.02f;
            EXPECT_LT(miss, stretched ? 0.3f : 0.1f) << kind.clip << " " << off.x << " " << off.y;
        }
    }
}

TEST_F(Fielder, HoldsAPlainCatchForSixSecondsAndAFollowingOneForGood) {
    player.hold_catch(CatchKind::low);
    run(2);
    // A held catch stops at 0.34 of its length, however long it waits.
    EXPECT_NEAR(player.catching().time, 0.34 * player.catching().duration, 1e-6);
    player.release_catch();
    run(0.2);
    EXPECT_GT(player.catching().time, 0.34 * player.catching().duration + 0.1);
    run(2);
    EXPECT_FALSE(player.catching());

    player.hold_catch(CatchKind::low);
    // The limit is raised to 9 s, since the usual 5 would run out before the hold does.
    EXPECT_NEAR(until([&] { return !player.catching().held; }, 9), Player::CATCH_HOLD_MAX, 3 * DT);
    run(2);
    player.hold_catch(CatchKind::plain);
    // Longer than a low catch is held, yet this one still follows the ball.
    run(8);
    EXPECT_TRUE(player.catching().follows);
    player.set_receive_hint(Vec3(0, 0.3f, -1));
    run(DT);
    // A ball coming in at 0.3 m turns the waiting catch into a low one.
    EXPECT_EQ(player.catching().kind, CatchKind::low);
    run(0.5);  // the hint is stale: he looks ahead
    EXPECT_EQ(player.catching().kind, CatchKind::plain);
    player.release_catch();
    run(0.1);
    player.hold_catch(CatchKind::plain);  // pressed again: after the ball again
    EXPECT_TRUE(player.catching().follows);
}

TEST_F(Fielder, JumpsAndLands) {
    player.play_catch(CatchKind::jump);
    EXPECT_NEAR(until([&] { return !player.on_floor(); }), Player::JUMP_WINDUP, 2 * DT);
    float peak = 0;
    const double flight = until([&] {
        // The condition is asked once a step, which makes it a place to record the height as well.
        peak = std::max(peak, player.position().y);
        return player.on_floor();
    });
    EXPECT_NEAR(flight, 0.5, 2 * DT);
    // Height and time agree: half a second in the air under a pull of 20 m/s² gives 20 * 0.5² / 8
    // = 0.625 m.
    EXPECT_NEAR(peak, 0.625, 0.06);
    EXPECT_NEAR(until([&] { return !player.catching(); }), 0.55, 2 * DT);
    EXPECT_NEAR(player.position().y, 0, 0.001);
}

TEST_F(Fielder, ReleasesAHeldThrowOnce) {
    int released = 0;
    Vec3 from(0.0f), to(0.0f);
    player.throw_released.connect([&](Vec3 hand, Vec3 target) {
        ++released;
        from = hand;
        to = target;
    });
    ASSERT_TRUE(player.play_throw({10, 1.3f, -10}, {.turns = false, .held = true}));
    // A throw under way, even a held one, refuses another.
    EXPECT_FALSE(player.play_throw({10, 1.3f, -10}));
    run(3);
    // The arm waits 0.24 s before the release, where letting go leaves a short rest of the motion.
    EXPECT_NEAR(player.throwing().time, player.throwing().release - 0.24, 0.002);
    EXPECT_EQ(released, 0);
    player.release_throw();
    // Only physics runs here. The tick marks the release as pending, and the signal waits for the
    // next frame.
    for (Patience wait; wait(!player.throwing().release_pending);) player.physics_step(DT);
    player.physics_step(DT);  // a second tick before the frame
    EXPECT_EQ(released, 0);
    player.frame_step(DT);
    // Two ticks before one frame must still give one ball.
    EXPECT_EQ(released, 1);
    EXPECT_EQ(to, Vec3(10, 1.3f, -10));
    EXPECT_GT(from.y, 1.2f);
    run(2);
    EXPECT_EQ(released, 1);
    EXPECT_FALSE(player.throwing());

    player.play_throw({0, 1, -20});
    run(0.3);
    player.cancel_throw();
    run(2);
    // The count stays at one: a throw cancelled at 0.3 s never lets go.
    EXPECT_EQ(released, 1);
}

TEST_F(Fielder, TurnsACatchIntoADiveWhileItIsEarly) {
    const struct {
        CatchKind catching;
        bool held;
        double age;
        bool dives;
    } cases[] = {
        {CatchKind::low, false, 0.3, true}, {CatchKind::low, false, 0.5, false}, {CatchKind::plain, true, 2, true}};
    for (const auto& [catching, held, age, dives] : cases) {
        player.set_view({0, 0, 0}, {0, 1.7f, -10});
        run(0.2);
        if (held) player.hold_catch(catching);
        else player.play_catch(catching);
        run(age);
        // A low catch may still become a dive at 0.3 s but not at 0.5 s, while a held one may even
        // after 2 s.
        EXPECT_EQ(player.start_dive(CatchKind::dive_glove, 0), dives) << catch_facts(catching).clip << " " << age;
        player.release_catch();
    }
}

TEST_F(Fielder, CarriesHisRunIntoADive) {
    player.start_dive(CatchKind::dive_forward, 0);
    // How far ahead the dive reaches from a standstill, to be subtracted from the running one.
    const float standing = player.dive_reach()[0].z - player.position().z;
    player.set_view({0, 0, 0}, {0, 1.7f, -10});
    player.steer({0, -1});
    run(1);
    const double speed = player.ground_speed();
    ASSERT_TRUE(player.start_dive(CatchKind::dive_forward, 0));
    // The run dies away with a time constant of 0.3 s over 0.48 s, which makes the distance about
    // 0.24 times the speed: 1.2 m at 5 m/s. Ahead is minus z, hence the order of the subtraction.
    EXPECT_NEAR(player.position().z + standing - player.dive_reach()[0].z, speed * 0.3 * (1 - std::exp(-0.48 / 0.3)),
                0.01);

    // The view turns alone; the body follows when it is up again.
    const double yaw = player.yaw();
    player.clear_input();
    // At 0.0026 rad a unit this is one radian to the left. yaw keeps its old value until the dive
    // is over.
    player.look({-1.0f / 0.0026f, 0});
    run(1);
    EXPECT_NEAR(player.yaw(), yaw, 1e-4);
    until([&] { return !player.catching(); });
    EXPECT_NEAR(player.yaw(), yaw + 1, 1e-3);
}

TEST_F(Fielder, KeepsThePlaysApart) {
    player.take_ball();
    EXPECT_FALSE(player.begin_barehand());
    // Taken with true, the ball rules out a glove toss; taken again without it, the toss is
    // allowed.
    player.take_ball(true);
    EXPECT_FALSE(player.play_glove_toss({0, 1, -5}));
    player.take_ball();
    ASSERT_TRUE(player.play_glove_toss({0, 1, -5}));
    run(1);
    // Left alone for a second, the toss waits at 0.12 s, and during that wait no dive may start.
    EXPECT_NEAR(player.throwing().time, 0.12, 0.002);
    EXPECT_FALSE(player.start_dive(CatchKind::dive_glove, 0));
    player.new_play();  // in the middle of it
    run(0.1);
    EXPECT_FALSE(player.throwing());
}

// His own eye must not see into his neck, but a shirt goes up to it.
TEST_F(Fielder, SeesHimselfWithoutHeadAndArms) {
    const auto reaches = [&](const char* mesh) {
        float top = -INFINITY, side = 0;
        for (const MeshInstance* copy : player.meshes().torso) {
            if (copy->name != mesh) continue;
            for (const Surface& surface : copy->mesh->surfaces) {
                // Goes by the indices, so that only vertices used by a triangle count.
                for (const uint32_t vertex : surface.indices) {
                    top = std::max(top, surface.positions[vertex].y);
                    side = std::max(side, std::abs(surface.positions[vertex].x));
                }
            }
        }
        return Vec2(side, top);
    };
    const Vec2 shirt = reaches("Uniform_Shirt_FP"), skin = reaches("Body_FP");
    EXPECT_GT(shirt.y, 1.4f);
    // Nothing lies more than 30 cm from the middle, so the sleeves are gone.
    EXPECT_LT(shirt.x, 0.3f);
    EXPECT_LT(skin.y, 1.6f);

    // The calls depend on their order. The torso vanishes at -0.6 and is still hidden at -0.5,
    // where it was visible before; it comes back at -0.45. The gap keeps it from flickering near
    // one angle.
    const auto torso_shown = [&](double pitch) {
        player.set_pitch(pitch);
        run(DT);
        return player.meshes().torso.front()->visible;
    };
    EXPECT_TRUE(torso_shown(-0.5));
    EXPECT_FALSE(torso_shown(-0.6));
    EXPECT_FALSE(torso_shown(-0.5));
    EXPECT_TRUE(torso_shown(-0.45));
    player.stand(Player::Stance::upright);
    run(2);
    EXPECT_TRUE(torso_shown(-1.25)) << "upright he looks down at his shirt";
}

// What the picture's near edge cuts open looks like a shard.
TEST_F(Fielder, SeesNoArmPassThroughHisEyeWhenHeDives) {
    const FpArms& arms = *player.fp_arms();
    for (const auto& [dive, ball] : {std::pair(CatchKind::dive_glove, Vec3(-2.6f, 0.5f, -0.2f)),
                                     {CatchKind::dive_backhand, {2.6f, 0.5f, -0.3f}},
                                     {CatchKind::dive_forward, {0, 0.4f, -2.6f}},
                                     {CatchKind::slide, {-0.3f, 0.4f, -1.9f}}}) {
        player.end_catch();
        player.set_view(Vec3(0.0f), {0, 1.7f, -10});
        run(0.6);
        ASSERT_TRUE(player.start_dive(dive, 0));
        // The ball is given relative to the player and changed to world space, after the dive has
        // begun.
        player.set_dive_target(player.to_world(ball));
        float nearest = INFINITY;  // of all that lies before the eye
        for (double t = 0; t < 2.6; t += DT) {
            run(DT);
            for (const Side side : BOTH_SIDES) {
                const Limb& arm = arms.bones.arm[side];
                const Vec3 joints[] = {arms.bone_camera(arm.upper), arms.bone_camera(arm.lower),
                                       arms.bone_camera(arm.end)};
                for (int step = 0; step < 20; ++step) {
                    // Ten points on the upper arm, then ten on the forearm: step 13 lies 0.3 of
                    // the way from elbow to wrist.
                    const Vec3 point = lerp(joints[step / 10], joints[step / 10 + 1], step % 10 * 0.1);
                    // Points behind the eye have a positive z and cannot be cut by the picture's
                    // near edge.
                    if (point.z < 0) nearest = std::min(nearest, glm::length(point));
                }
            }
        }
        EXPECT_GT(nearest, 0.09f) << catch_facts(dive).clip;
    }
}

TEST_F(Fielder, SeesMoreGroundWhileALowBallComes) {
    const auto ground_height = [&](double seconds, auto&& each_tick) {
        for (double t = 0; t < seconds; t += DT) {
            // The hint goes stale, so it is given again before each tick.
            each_tick();
            tree.physics_tick(DT);  // only counts: he is stepped here
            run(DT);
        }
        // A fixed point 1 m below the eye and 4 m ahead, projected and divided by w. The higher it
        // appears, the more ground is in view.
        const Vec4 seen = player.camera()->projection(16.0f / 9) * Vec4(0, -1, -4, 1);
        return seen.y / seen.w;  // -1 is the lower edge
    };
    const auto low_ball = [&] { player.set_receive_hint(Vec3(0, 0.3f, -5)); };
    const float plain = ground_height(0.1, [] {});
    // The projected picture is 2 units high, from -1 to 1, so a shift given as a share of its
    // height counts twice.
    EXPECT_NEAR(ground_height(2, low_ball), plain + 2 * Player::GROUND_VIEW_SHIFT, 0.01);
    player.take_ball();
    // With the ball in hand the same hints no longer move the view.
    EXPECT_NEAR(ground_height(4, low_ball), plain, 0.01);
    player.lose_ball();
    // A known flight from high up outweighs the low hint, and the view stays as it was.
    EXPECT_NEAR(ground_height(2, [&] {
                    low_ball();
                    player.set_ball_flight({0, 9, -5}, {0, -8, 2}, 9.81);
                }), plain, 0.01);
}
