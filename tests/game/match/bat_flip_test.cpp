// Which hit lets him carry the bat, when it leaves his hand, and how it comes to lie.
#include "scripts/match/bat_flip.h"

#include "game/characters/player_body.h"
#include "scripts/ball/ball_physics.h"
#include "scripts/characters/bone_ik.h"

using namespace engine;
using State = BatFlip::State;

namespace {

constexpr double DT = 1 / 60.0;

// Builds a velocity with -z straight out from the plate and +x aside. launch(40, 30) gives 40 *
// sin 30 = 20 up and 40 * cos 30 = 34.6 out.
Vec3 launch(double speed, double rise, double aside = 0) {  // m/s, degrees
    const double up = rise * PI / 180, off = aside * PI / 180;
    return Vec3(std::cos(up) * std::sin(off), std::sin(up), -std::cos(up) * std::cos(off)) * float(speed);
}

// A runner with a bat in his right hand just after a hit, whether or not the hit is big enough to
// let him keep it.
struct AfterHit {
    PlayerBody body;
    BatFlip flip;
    MeshInstance bat;
    BatFlip::Runner runner;

    explicit AfterHit(const Vec3& from = {0.9f, 0, -0.1f}, const Vec3& hit = launch(40, 30)) {
        body.model->set_transform(Transform(turn_y(PI), from));
        // The hand's pose times the inverse of its rest carries a bat placed for the rest pose
        // over to where the hand is now.
        bat.set_transform(body.skeleton->world_pose(body.bones.arm.right.end) *
                          body.skeleton->global_rest(body.bones.arm.right.end).inverse());
        runner = {.skeleton = body.skeleton, .position = from, .velocity = {0, 0, -3}, .active = true};
        // offer() says whether he may carry the bat, which has to agree with big_hit().
        EXPECT_EQ(flip.offer(hit, runner, bat, *body.skeleton), BatFlip::big_hit(hit));
    }
    void step(bool allow = true) {
        // The body follows the runner and its pose is reset before the flip acts on it; otherwise
        // the flip would start from the arm that the step before had left.
        runner.position += runner.velocity * float(DT);
        body.model->set_position(runner.position);
        body.skeleton->reset_poses();  // the runner's own pose
        flip.advance(DT, runner, allow);
    }
    void run(double seconds) {
        // Half a step is taken off so that rounding cannot add one: 0.1 s makes six steps.
        for (double t = 0; t < seconds - DT / 2; t += DT) step();
    }
    // The bat's own origin lies midway between knob and tip, so a point given on the bat is first
    // counted from there.
    Vec3 end(const Vec3& of) const { return flip.to_world(of - (BatFlip::KNOB + BatFlip::TIP) * 0.5f); }
};

}  // namespace

TEST(BatFlip, IsForBigHitsOnly) {
    // Some cases sit close on both sides of a limit: 32.01 against 31.9 m/s, 44 against 46 degrees
    // aside. A ball straight back must fail, and so must NAN.
    const struct {
        Vec3 launch;
        bool big;
    } cases[] = {
        {launch(32.01, 20.1), true},  {launch(31.9, 30), false},    {launch(40, 15), false},
        {launch(40, 60), false},      {launch(40, 30, 44), true},   {launch(40, 30, 46), false},
        {launch(40, 30, -46), false}, {launch(40, 30, 180), false}, {{0, NAN, -40}, false},
    };
    for (const auto& [hit, big] : cases) EXPECT_EQ(BatFlip::big_hit(hit), big) << hit.x << ' ' << hit.y << ' ' << hit.z;
}

TEST(BatFlip, StaysInTheHandUntilItIsTossedOnce) {
    AfterHit run;
    Vec3 tip = run.end(BatFlip::TIP);
    for (double t = 0; t < 1; t += DT) {
        run.step();
        const Vec3 now = run.end(BatFlip::TIP),
                   hand = run.body.skeleton->world_pose(run.body.bones.arm.right.end).origin;
        // 0.2 m in a step would be 12 m/s, so a bat that jumps in the hand shows here.
        EXPECT_LT(glm::distance(now, tip), 0.2f) << t;
        EXPECT_LT(glm::distance(run.end(BatFlip::KNOB), hand), 0.2f) << t;
        tip = now;
    }
    EXPECT_TRUE(run.flip.trigger());
    EXPECT_FALSE(run.flip.trigger());
    // One step past the release, so that the bat has left the hand.
    run.run(BatFlip::RELEASE + DT);
    EXPECT_EQ(run.flip.state, State::flying);
    EXPECT_GT(run.flip.velocity.y, 2);
    EXPECT_FALSE(run.flip.trigger());
}

TEST(BatFlip, IsDroppedWhenTimeIsUpOrHeSlides) {
    AfterHit slow;
    // 1.95 s and then 0.1 more: his time runs out between the two, and the bat falls with hardly
    // any upward speed, unlike a toss.
    slow.run(1.95);
    EXPECT_TRUE(slow.flip.available());
    slow.run(0.1);
    EXPECT_EQ(slow.flip.state, State::flying);
    EXPECT_LT(slow.flip.velocity.y, 0.2f);
    AfterHit sliding;
    sliding.run(0.3);
    sliding.runner.sliding = true;
    sliding.step();
    EXPECT_EQ(sliding.flip.state, State::flying);
    AfterHit caught;
    caught.step(false);
    EXPECT_EQ(caught.flip.state, State::flying);
}

TEST(BatFlip, ComesToLieFlatOnAnyGround) {
    for (const Vec3 from : {Vec3(0.9f, 0, -0.1f), Vec3(-1.5f, 0, -15)}) {  // beside the mound's middle
        enum class After { single, home_run, toss };
        for (const After after : {After::single, After::home_run, After::toss}) {
            // A hit of 30 m/s at 5 degrees is no big one, so the bat is not carried. The home run
            // carries it until the time is up, and the toss ends that early.
            AfterHit run(from, after == After::single ? launch(30, 5) : launch(40, 30));
            run.run(0.5);
            if (after == After::toss) run.flip.trigger();
            Vec3 ends[2] = {run.end(BatFlip::KNOB), run.end(BatFlip::TIP)};
            double leans = 0;  // s with one end on the ground and the other in the air
            // Goes on until the bat rests and its clock has reached 2.9 s; 0.2 s later it must be
            // gone. A bat that does not settle fails at 9 s.
            for (double t = 0; run.flip.clock < 2.9 || run.flip.state != State::rest; t += DT) {
                ASSERT_LT(t, 9);
                run.step();
                const Vec3 now[2] = {run.end(BatFlip::KNOB), run.end(BatFlip::TIP)};
                for (int i = 0; i < 2; ++i) {
                    // Each end is held against the ground under itself, since the mound is not
                    // level.
                    EXPECT_GT(now[i].y, ball_physics::ground_height(now[i].x, now[i].z) + 0.03) << t;
                    EXPECT_LT(glm::distance(now[i], ends[i]), 0.12f) << t;
                    ends[i] = now[i];
                }
                const float ground = ball_physics::ground_height(now[0].x, now[0].z);
                const float low = std::min(now[0].y, now[1].y) - ground, high = std::max(now[0].y, now[1].y) - ground;
                // Adds up the time in which one end is below 5 cm and the other above 10 cm, as
                // with a bat that balances on its end.
                leans += low < 0.05f && high > 0.1f ? DT : 0;
            }
            EXPECT_LT(leans, 0.6) << int(after);
            EXPECT_NEAR(ends[0].y, ends[1].y, 0.001);
            run.run(0.2);
            EXPECT_EQ(run.flip.state, State::idle);
            EXPECT_FALSE(run.flip.visible);
        }
    }
}
