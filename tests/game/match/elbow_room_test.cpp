/*
 * Stands people too close to one another and checks that somebody gives way. elbow_room returns a
 * shift for one frame from the feet, the eye, the velocity and the step; one test adds it up
 * itself, while others advance the user's fielder, runner or catcher, or the computer's men, and
 * then measure the distance on the ground. It is taken at the head where a body stoops, slides or
 * dives. Against these stand the limits of giving way: a path that is already clear, a foot on the
 * bag, a wall behind.
 */
#include "scripts/match/elbow_room.h"

#include <gtest/gtest.h>

#include "scripts/ball/ball_physics.h"
#include "scripts/ball/flat.h"
#include "scripts/characters/player.h"
#include "scripts/defence/match_field.h"
#include "scripts/defence/support_plan.h"
#include "scripts/match/catcher_role.h"
#include "scripts/match/fielder_role.h"
#include "scripts/match/match_controls.h"
#include "scripts/match/runner_role.h"
#include "scripts/practice/batting.h"
#include "scripts/practice/catching.h"
#include "scripts/referee/slots.h"
#include "support/bare_match.h"
#include "support/patience.h"

using namespace engine;

// He stoops for a low ball, and his head is far before his feet.
TEST(ElbowRoom, IsKeptByTheHeadOfWhoStoops) {
    constexpr double DT = 1.0 / 60;
    BareMatch bare;
    DemoMatch& match = bare.match();
    match.start_match("1B");
    const Vec3 other = match.field->actors[5]->world_position();
    // The head is 0.35 m from the other man when he stoops by 0.4, and 0.75 m when he is upright.
    // The feet start at 0.75 m in both cases, so the push must come from the head.
    for (const float stoops : {0.0f, 0.4f}) {
        Vec3 feet = other + Vec3(0.75f, 0, 0);
        const Vec3 head(-stoops, 1.2f, 0);
        for (int i = 0; i < 30; ++i) feet += elbow_room(*match.field, feet, feet + head, Vec3(0.0f), DT);
        EXPECT_GT(flat_distance(feet + head, other), 0.5f);
        EXPECT_EQ(feet.x > other.x + 0.76f, stoops > 0) << "who stands upright has room enough";
    }
}

// He slid, and is out: who tagged him bends over him.
TEST(ElbowRoom, IsKeptByWhoLiesThereAndIsOut) {
    constexpr double DT = 1.0 / 60;
    BareMatch bare;
    DemoMatch& match = bare.match();
    match.start_match("SS");
    match.take_role(UserMode::running);
    match.runner->walk_back_from({-19, 0, -19}, {0, 0, 0});
    match.runners->runner->sliding = true;
    const Camera& eye = *match.runner->camera();
    // One step first, so that the camera is down where a sliding man's head is before the other
    // man is put 5 cm from it.
    match.runner->advance(DT);
    MatchFielder& other = *match.field->actors[slots::THIRD];
    other.set_world_position(flat(eye.world_position()) + Vec3(0.05f, 0, 0));
    for (int i = 0; i < 30; ++i) match.runner->advance(DT);
    EXPECT_GT(flat_distance(eye.world_position(), other.world_position()), 0.45);
}

// Who gave way to the catcher ran past the plate, and slid into him on his way back.
TEST(ElbowRoom, IsLeftByACatcherWhoWaitsForNoBall) {
    constexpr Vec3 PLATE{0, 0, -0.216f};
    BareMatch bare;
    DemoMatch& match = bare.match();
    match.start_match("SS");
    SupportScene around;
    for (const MatchFielder* fielder : match.field->actors)
        around.positions[size_t(fielder->slot)] = DVec3(fielder->world_position());
    around.holder = slots::SECOND;
    constexpr std::array BASES{HOME};
    around.threatened = BASES;
    // Asks where the catcher waits when the second baseman holds the ball and home is threatened,
    // so that he can be put there.
    const SupportPlan plan = support_plan::plan(around);
    ASSERT_EQ(plan.covers[HOME], slots::CATCHER);
    match.field->actors[slots::CATCHER]->set_world_position(Vec3(plan.duties[slots::CATCHER].goal));
    const Vec3 way = glm::normalize(PLATE - Vec3(BAGS[3]));
    // From 3 m before the plate to nearly half a metre past it in steps of 0.1 m. The shift has to
    // be exactly zero at each of them, so the runner's path must be clear of where the catcher
    // waits.
    for (float left = 3; left > -0.5f; left -= 0.1f) {
        const Vec3 feet = PLATE - way * left, eye = feet + way * 0.28f + Vec3(0, 1.7f, 0);
        EXPECT_EQ(elbow_room(*match.field, feet, eye, way * 8.2f, 1.0 / 60), Vec3(0.0f)) << left;
    }
}

// He was out at the base that the user holds, and walks off.
TEST(ElbowRoom, IsKeptFromWhoIsOutAndLeaves) {
    BareMatch bare;
    DemoMatch& match = bare.match();
    match.start_match("SS");
    const Vec3 user = match.fielder->position();
    match.runners->spawn(900, user + Vec3(0.1f, 0, 0)).body->visible = true;
    match.runners->send_off(900);
    const MatchRunner& man = *match.runners->leaving().front().body;
    // Only the user is advanced here. The man leaving is not moved, so what room there is the user
    // has made.
    for (int i = 0; i < 30; ++i) match.fielder->advance(1 / 60.0);
    EXPECT_GT(flat_distance(match.fielder->position(), man.world_position()), 0.5);
}

// A home run, and one runs close behind the other.
TEST(ElbowRoom, IsKeptByTwoWhoComeHomeTogether) {
    constexpr double DT = 1.0 / 60;
    constexpr std::array MEN{900, 901};
    BareMatch bare;
    DemoMatch& match = bare.match();
    match.start_match("SS");
    match.enter(MatchPhase::between);
    MatchRunners& runners = *match.runners;
    std::array<const MatchRunner*, 2> bodies{};
    for (size_t i = 0; i < MEN.size(); ++i) {
        // Half way from third and 2 percent of the base path apart, some 0.55 m, with the second
        // man behind. Both have the same top speed, so speed alone does not close the gap.
        MatchRunner& body = *runners.spawn(MEN[i], Vec3(BAGS[3]) * (0.5f + 0.02f * float(i))).body;
        body.top_speed = 7.5;
        body.run_to(HOME, false);
        bodies[i] = &body;
    }
    double together = 0;  // s
    for (double t = 0; t < 5; t += DT) {
        runners.advance_leaving(DT);
        for (const int id : MEN) {
            // send_off takes a man out of ai_runners, so he is looked up by id each frame. The
            // pointers in bodies have to stay good after that, as the distance is still measured
            // through them.
            const auto man = runners.ai_runners.find(id);
            if (man != runners.ai_runners.end() && man->second.body->advance(DT)) runners.send_off(id);
        }
        if (glm::distance(bodies[0]->world_position(), bodies[1]->world_position()) < 0.3f) together += DT;
    }
    // Both must have come home, or the next check could pass because they never met there.
    EXPECT_EQ(runners.leaving().size(), 2u);
    EXPECT_LT(together, 0.3);
}

// He strays to the plate between the pitches, where the computer's men stand.
TEST(ElbowRoom, IsKeptFromWhoWaitsForThePitch) {
    BareMatch bare;
    DemoMatch& match = bare.match();
    match.seed = 3;
    match.start_match("SS");
    for (Patience wait; wait(match.phase != MatchPhase::ready);) match.advance(1 / 60.0);
    const Batting& plate = match.stage.batting;
    for (const Node3D* man : std::initializer_list<const Node3D*>{plate.body, plate.catcher, plate.pitcher}) {
        ASSERT_TRUE(man->visible);
        match.stage.walker.set_view(flat(man->world_position()) + Vec3(0.1f, 0, 0), {0, 1.6f, 0});
        for (int i = 0; i < 30; ++i) match.fielder->advance(1 / 60.0);
        EXPECT_GT(flat_distance(match.fielder->position(), man->world_position()), 0.5);
    }
}

// He walks there before the pitch.
TEST(ElbowRoom, IsKeptFromWhoBatsByACatcher) {
    BareMatch bare;
    DemoMatch& match = bare.match();
    match.seed = 1;
    match.start_match("C");
    const auto waits = [&] { return match.mode == UserMode::catching && match.phase == MatchPhase::ready; };
    for (Patience wait; wait(!waits());) match.advance(1 / 60.0);
    const Vec3 batter = match.stage.batting.body->world_position();
    double nearest = INFINITY;
    for (int i = 0; i < 180; ++i) {
        // move_input is relative to where he looks, so the way to the batter is turned back by the
        // angle of the view.
        const Vec3 way = turn_y(-match.stage.catching.view.x) * flat(batter - match.catcher->position());
        // Full input until 0.1 m is left: 0.5 m gives 5, cut to 1, and 0.05 m gives 0.5.
        match.catcher->move_input = limit_length(Vec2(way.x, way.z) * 10.0f, 1.0f);
        match.catcher->advance(1 / 60.0);
        // Taken in each of the 180 steps, because the distance at the end would not tell whether
        // he had walked through the batter.
        nearest = std::min(nearest, double(flat_distance(match.catcher->position(), batter)));
    }
    EXPECT_GT(nearest, 0.4);
}

// He stands at the wall, and somebody comes nearer and nearer.
TEST(ElbowRoom, PushesNobodyThroughTheWall) {
    constexpr double DT = 1.0 / 60;
    BareMatch bare;
    DemoMatch& match = bare.match();
    match.start_match("SS");
    match.take_role(UserMode::running);
    match.runner->walk_back_from({0, 0, 19}, {0, 0, 0});
    const FpRunner& man = *match.runners->runner;
    MatchFielder& other = *match.field->actors[slots::THIRD];
    for (int i = 0; i < 240; ++i) {
        // Put back each frame 0.3 m on the field side of him, so that the push toward the wall
        // never lets up.
        other.set_world_position(man.world_position() - Vec3(0, 0, 0.3f));
        match.runner->advance(DT);
    }
    EXPECT_LT(man.world_position().z, ball_physics::wall_radius(0, 1));
}

// He dived, and gets up where a runner stands.
TEST(ElbowRoom, IsKeptByWhoDivedOnceThePlayIsOver) {
    constexpr double DT = 1.0 / 60;
    BareMatch bare;
    DemoMatch& match = bare.match();
    match.seed = 3;
    match.start_match("SS");
    for (Patience wait; wait(match.phase != MatchPhase::live);) match.advance(DT);
    match.controls->dive({1, 0});
    for (int i = 0; i < 40; ++i) match.advance(DT);
    match.enter(MatchPhase::between);
    const Camera& eye = *match.fielder->camera();
    MatchFielder& other = *match.field->actors[slots::THIRD];
    other.set_world_position(flat(eye.world_position()) + Vec3(0.05f, 0, 0));
    other.velocity = Vec3(0.0f);
    for (int i = 0; i < 20; ++i) match.fielder->advance(DT);
    // Still in the dive, so the room has to be made before he is on his feet.
    ASSERT_TRUE(match.stage.walker.is_diving());
    EXPECT_GT(flat_distance(eye.world_position(), other.world_position()), 0.45);
}

// He comes back from a play in the field while the user takes his stance.
TEST(ElbowRoom, IsKeptByACatcherOnHisWayBackPastWhoBats) {
    BareMatch bare;
    DemoMatch& match = bare.match();
    match.seed = 1;
    match.start_match("SS");
    const auto stands_in = [&] { return match.mode == UserMode::batting && match.phase == MatchPhase::ready; };
    for (Patience wait; wait(!stands_in());) match.advance(1 / 60.0);
    MatchFielder& catcher = *match.field->actors[slots::CATCHER];
    const Vec3 eye = match.role()->camera()->world_position();
    for (const float from : {-4.0f, -2.5f, -0.5f, 0.5f, 2.5f}) {
        catcher.set_world_position({from, 0, -2});
        // Set by hand, as no play has just ended. advance_ready takes its step inside the
        // condition of the loop below and returns true when it is done, so nearest is measured
        // after each step but the last.
        match.field->returning_to_ready = true;
        double nearest = INFINITY;
        for (Patience wait; wait(!match.field->advance_ready(1 / 60.0));)
            nearest = std::min(nearest, double(flat_distance(catcher.world_position(), eye)));
        EXPECT_GT(nearest, 0.7) << from;
    }
}

// The ball is on its way, and the runner comes over the bag.
TEST(ElbowRoom, LeavesHisFootOnTheBagToWhoCoversIt) {
    constexpr double DT = 1.0 / 60;
    BareMatch bare;
    DemoMatch& match = bare.match();
    match.seed = 3;
    match.start_match("1B");
    for (Patience wait; wait(match.phase != MatchPhase::live);) match.advance(DT);
    const Vec3 bag(BAGS[1]), way = glm::normalize(bag);
    // He stands 0.4 m from first with a catch under way, and the 20 steps give his foot time to
    // find the bag.
    match.stage.walker.set_view(bag + Vec3(-0.4f, 0, 0), {0, 1.6f, 0});
    match.controls->catch_press(CatchKind::plain);
    for (int i = 0; i < 20; ++i) match.fielder->advance(DT);
    MatchFielder& other = *match.field->actors[slots::RIGHT];
    double farthest = 0;
    // A frame at 8 m/s is 0.133 m, which agrees with the velocity given below, so he passes like a
    // real runner from 3 m before the bag to 3 m beyond.
    for (float past = -3; past < 3; past += 8 * float(DT)) {
        other.set_world_position(bag + way * past);
        other.velocity = way * 8.0f;
        match.fielder->advance(DT);
        farthest = std::max(farthest, double(flat_distance(match.fielder->position(), bag)));
        EXPECT_EQ(match.field->contacts.base_of(slots::FIRST), 1) << past;
    }
    EXPECT_LT(farthest, 0.75);
}
