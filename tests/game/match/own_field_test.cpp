// The user in the field in whole matches, looked at in every step: through his own eye and from outside.
#include <gtest/gtest.h>

#include "engine/core/text.h"
#include "scripts/ball/bags.h"
#include "scripts/ball/flat.h"
#include "scripts/characters/player.h"
#include "scripts/defence/match_field.h"
#include "scripts/match/ball_return.h"
#include "scripts/match/base_awards.h"
#include "scripts/match/fielder_role.h"
#include "scripts/match/match_controls.h"
#include "scripts/match/scripted_player.h"
#include "scripts/match/user_role.h"
#include "scripts/referee/slots.h"
#include "support/bare_match.h"
#include "support/match_watch.h"
#include "support/own_body.h"
#include "support/patience.h"
#include "support/slide_to_second.h"

using namespace engine;

namespace {

constexpr double DT = 1.0 / 60;

// Keeps the largest value seen and the words that go with it, so a failure can name the moment. It
// starts at zero: if nothing greater comes, the text stays empty.
struct Worst {
    float size = 0;
    std::string when;
    void see(float now, const std::string& what) {
        if (now > size) size = now, when = what;
    }
};

// With the user at short.
DemoMatch& first_live_ball(BareMatch& bare) {
    // No scripted player is stepped here, so the user has touched nothing when the ball becomes
    // live. The fixed seed brings the same ball to each test that starts from here.
    DemoMatch& match = bare.match();
    match.seed = 3;
    match.start_match("SS");
    for (Patience wait; wait(match.phase != MatchPhase::live);) match.advance(DT);
    return match;
}

}  // namespace

TEST(OwnField, ShowsHandsBatBallAndGloveWhereTheyAre) {
    OwnBody::Seen catches, hits, runs;
    // Adds one position's counts to the sums over all positions: the number of looks, and for each
    // shape the number of looks that showed it.
    const auto add = [](OwnBody::Seen& to, const OwnBody::Seen& more) {
        to.of += more.of;
        for (size_t i = 0; i < to.in.size(); ++i) to.in[i] += more.in[i];
    };
    for (const char* position : {"SS", "CF", "C", "P"}) {
        SCOPED_TRACE(position);
        BareMatch bare;
        DemoMatch& match = bare.match();
        // One observer per position gathers over both seeds. It needs begin() after each
        // start_match(), and after_step() once the match has advanced.
        OwnBody own(match);
        for (const int seed : {5, 6}) {
            match.seed = seed;
            match.start_match(position);
            own.begin(seed);
            ScriptedPlayer player(match, seed, {});
            for (Patience wait; wait(match.phase != MatchPhase::finished);) {
                player.step(DT);
                match.advance(DT);
                own.after_step();
            }
        }
        add(catches, own.catches);
        add(hits, own.hits);
        add(runs, own.runs);
        for (const std::string& when : own.glove_hidden) ADD_FAILURE() << "before his glove: " << when;
        for (const std::string& when : own.ball_hidden) ADD_FAILURE() << "before the ball: " << when;
        for (const std::string& when : own.lost) ADD_FAILURE() << "the ball was lost behind " << when;
        for (const std::string& when : own.never_shown) ADD_FAILURE() << "no ball in his glove: " << when;
        for (const OwnBody::Leap& leap : own.all) ADD_FAILURE() << leap.size << " m: " << leap.when;
        EXPECT_LT(own.ball_off.size, OwnBody::IN_HAND) << own.ball_off.when;
    }
    // The shares below are measured against these totals. With no catches at all, the share of
    // catches would pass on zero of zero, so enough of them must have been seen first.
    EXPECT_GT(catches.of, 20);
    EXPECT_GT(hits.of, 5);
    for (const int shape : catches.in) EXPECT_GE(shape, 0.95 * catches.of);
    // At a hit each shape has to be in the picture each time, while catches may miss five percent
    // and running needs only more than half.
    for (const int shape : hits.in) EXPECT_EQ(shape, hits.of);
    for (const int shape : runs.in) EXPECT_GT(shape, 0.5 * runs.of);
}

TEST(OwnField, SeesPitcherAndBatterPastWhoeverHoldsHimAtFirst) {
    BareMatch bare;
    DemoMatch& match = bare.match();
    int looked = 0;
    // At most ten matches, seeds 5 to 14, are played until sixty steps with him on first have been
    // looked at.
    for (int64_t seed = 5; looked < 60 && seed < 15; ++seed) {  // until he is on first
        match.seed = seed;
        match.start_match("RF");
        ScriptedPlayer player(match, seed, {});
        for (Patience wait; wait(looked < 60 && match.phase != MatchPhase::finished);) {
            player.step(DT);
            match.advance(DT);
            // The lookup can give null, so the record is tested before its base is read. Only
            // steps in which he runs, stands on first and a pitch is under way are looked at.
            const RunnerRecord* man = match.rules.runner(match.runners->human_runner_id);
            if (match.mode != UserMode::running || match.phase != MatchPhase::pitch || !man || man->base != 1) continue;
            ++looked;
            const Vec3 eye = match.role()->camera()->world_position();
            const auto way_to = [&](const Vec3& at) { return yaw_of(at.x - eye.x, at.z - eye.z); };
            // Directions are compared as yaw from his eye, so heights do not matter. wrap_angle is
            // needed where the circle closes: 3.1 and -3.1 are 6.2 apart as numbers but only about
            // 0.08 as directions. The first baseman must stand more than 0.2 rad, some 11 degrees,
            // off both the rubber and the plate.
            const double holds = way_to(match.field->actors[slots::FIRST]->world_position());
            for (const Vec3 seen : {Vec3(RUBBER), Vec3(0.0f)})
                ASSERT_GT(std::abs(wrap_angle(way_to(seen) - holds)), 0.2) << match.age;
        }
    }
    // Without this the test would also pass if he had never reached first.
    EXPECT_EQ(looked, 60);
}

TEST(OwnField, MarksWhereAFlyComesDown) {
    int flies = 0;
    for (const char* position : {"LF", "CF"}) {
        BareMatch bare;
        DemoMatch& match = bare.match();
        Baseball& ball = *match.active_ball;
        // Connected before the match is played, so that it hears each bounce. Only a ball that
        // carries a marker and has not bounced more than once is compared, since the mark tells
        // where it comes down, not where it hops afterwards.
        ball.bounced.connect(match, [&](const Vec3& at, double, bool) {
            const std::optional<Vec3> marked = ball.marker();
            if (!marked || ball.state.bounces > 1) return;
            EXPECT_LT(std::hypot(marked->x - at.x, marked->z - at.z), 0.5f) << position << " at " << match.age;
            ++flies;
        });
        match_run::Order order{.role = position, .seed = 11, .difficulty = 1, .told = {}};
        order.skill.habit = PlayerHabits::Kind::idle;  // he lets them fall
        bare.play(order);
    }
    EXPECT_GE(flies, 4);
}

// By itself, as the others' gloves do: he only has to stand in the way, and sees it.
TEST(OwnField, ReachesDownToARunnerWhoSlidesPast) {
    BareMatch bare;
    DemoMatch& match = bare.match();
    slide_to_second(match);
    const int outs = match.rules.outs;
    Player& body = match.stage.walker;
    float lowest = INFINITY;
    // He has one second, sixty steps, for the tag, and the loop ends at the out. The pocket's
    // lowest height on the way shows that the glove really went down.
    for (int taken = 0; taken < 60 && match.rules.outs == outs; ++taken) {
        match.advance(DT);
        lowest = std::min(lowest, body.avatar_skeleton()->world_pose(body.bones().pocket).origin.y);
    }
    EXPECT_EQ(match.rules.outs, outs + 1);
    EXPECT_LT(lowest, 0.8f);
    const Camera& eye = *body.camera();
    // The pocket in clip space, before the division by w. A point is inside the picture's edges
    // when x and y are both smaller in size than w, and that also rules out a point behind the
    // eye, where w would be negative.
    const Vec4 seen = eye.projection(16 / 9.0f) * Vec4(eye.to_local(body.glove_pocket_world()), 1);
    EXPECT_LT(std::max(std::abs(seen.x), std::abs(seen.y)), seen.w);
}

// Out of his reach, and he only holds the glove up: the ball will not come to him.
TEST(OwnField, LeavesABallThatLiesBesideHimToTheOthers) {
    BareMatch bare;
    DemoMatch& match = first_live_ball(bare);
    // The ball rests 1.6 m to his side, just above the ground and without any speed, so only
    // somebody walking to it can end the loop. Possession is below zero until a fielder has it,
    // and ten seconds are allowed.
    const DVec3 beside = DVec3(match.fielder->position()) + DVec3(1.6, 0.04, 0);
    match.active_ball->launch(beside, DVec3(0.0));
    match.stage.walker.hold_catch(CatchKind::plain);
    for (int taken = 0; taken < 600 && match.field->play.possession < 0; ++taken) match.advance(DT);
    EXPECT_GE(match.field->play.possession, 0);
}

// He may aim as he lies, but the arm waits until he is up.
TEST(OwnField, EndsADiveOnTheGroundBeforeHeThrows) {
    BareMatch bare;
    DemoMatch& match = first_live_ball(bare);
    const Player& body = match.stage.walker;
    const auto head = [&] { return body.avatar_skeleton()->world_pose(body.bones().head).origin.y; };
    match.controls->dive({1, 0});
    // After 0.4 s he is still in his dive. The ball is then put into his hands directly, so the
    // test does not depend on a catch.
    for (int taken = 0; taken < 24; ++taken) match.advance(DT);
    match.field->receive(match.user_position, false);
    match.controls->throw_begin();
    match.advance(DT);
    EXPECT_TRUE(match.controls->throwing.throw_holding);
    // The release is accepted while he is down, but the throw does not begin with it. The loop
    // runs on until play.throwing is set.
    EXPECT_TRUE(match.controls->throw_release());
    float lowest = INFINITY;
    for (Patience wait; wait(match.phase == MatchPhase::live && !match.field->play.throwing);) {
        match.advance(DT);
        lowest = std::min(lowest, head());
    }
    EXPECT_TRUE(match.field->play.throwing);
    // His head must have been below 0.6 m, so he really lay on the ground, and above 1.2 m again
    // in the step in which the throw begins.
    EXPECT_LT(lowest, 0.6f);
    EXPECT_GT(head(), 1.2f);
}

// Who touches nothing looks where he looked; only for a new plate he may be put in his place.
TEST(OwnField, LeavesTheViewToThePlayer) {
    BareMatch bare;
    DemoMatch& match = bare.match();
    match.seed = 3;
    match.start_match("SS");
    Worst turned;
    // A zero vector lies at distance 1 from any direction, so the first step has to end in the
    // ready phase, where nothing is measured.
    Vec3 last(0.0f);
    for (Patience wait; wait(match.rules.half_serial == 0 && match.phase != MatchPhase::finished);) {
        match.advance(DT);
        // The third axis of the camera's basis points straight back. Between two unit vectors so
        // close together the distance is practically the angle in radians, so 0.0005 allows hardly
        // any turn in a step.
        const Vec3 back = match.stage.walker.camera()->world_transform().basis[2];
        if (match.phase != MatchPhase::ready) turned.see(glm::distance(back, last), format("at %.2f", match.age));
        // Kept up in the ready phase too; otherwise a turn made there would be charged to the
        // first step after it.
        last = back;
    }
    EXPECT_LT(turned.size, 0.0005f) << turned.when;
}

TEST(OwnField, NobodyWaitsForAFielderFarFromHisPlace) {
    BareMatch bare;
    DemoMatch& match = first_live_ball(bare);
    Player& body = match.stage.walker;
    const Vec3 home = match.field->actors[slots::SHORT]->home();
    for (Patience wait; wait(match.phase != MatchPhase::ready);) {
        // Set again in each step, so whatever brings him nearer meanwhile is undone until the next
        // plate is due.
        body.set_world_position({-20, 0, -80});
        match.advance(DT);
    }
    // Once the match is ready he must have been put back, within half a metre of home, and told so
    // by the message.
    ASSERT_TRUE(match.plate.goes_on);
    EXPECT_LT(glm::distance(body.world_position(), home), 0.5f);
    EXPECT_EQ(match.message, "수비 위치로");
    for (Patience wait; wait(match.phase == MatchPhase::ready);) {
        // Now he walks off through the controls. The ready phase still has to end within 8 s.
        match.controls->set_move({0, 1});  // and away again
        match.advance(DT);
        ASSERT_LT(match.phase_age, 8);
    }
}

// A single comes to him, and he throws it to nobody: who looks to second goes back to first in the end.
TEST(OwnField, KeepsNobodyBetweenTwoBasesByHoldingTheBall) {
    BareMatch bare;
    DemoMatch& match = bare.match();
    int singles = 0;
    // Each further seed is drawn from the match's own generator. The series of matches is
    // therefore the same in every run, however many are needed for three singles.
    for (match.seed = 1; singles < 3; match.seed = match.rng.next()) {
        match.start_match("RF");
        // A fair ball that has touched the ground, its batter within 4 m of first, and the ball
        // more than 50 m from the plate, which lies at the origin.
        const auto single = [&] {
            const auto batter = match.runners->where(match.plate.batter);
            return match.phase == MatchPhase::live && match.play.fair && match.play.ground_touched && batter &&
                   flat_distance(batter->position, Vec3(BAGS[1])) < 4 &&
                   glm::length(match.active_ball->world_position()) > 50;
        };
        for (Patience wait; wait(!single() && match.rules.half == 0);) match.advance(DT);
        // The half may end without a single; then the next seed is tried and this one does not
        // count.
        if (!single()) continue;
        ++singles;
        // The ball is handed to the user in right field and no control is touched after that, so
        // he holds it for good. The play must end within 25 s all the same.
        match.field->receive(slots::RIGHT, false);
        const double since = match.age;
        for (Patience wait; wait(match.phase == MatchPhase::live);) {
            match.advance(DT);
            ASSERT_LT(match.age - since, 25);
        }
    }
}

TEST(OwnField, KeepsABallThatIsCalledFoul) {
    BareMatch bare;
    DemoMatch& match = first_live_ball(bare);
    // He has to hold the ball before the foul is called, for the test is about what becomes of a
    // ball already in a glove.
    match.field->receive(slots::SHORT, false);
    match.rules.foul_ball(match.age);
    match.awards->begin(PlayResult::foul);
    for (Patience wait; wait(!match.ball_return->tosses());) {
        match.advance(DT);
        match.active_ball->frame_step(DT);
        // The next pitch may not be prepared before the ball is on its way back. Until then it has
        // to be seen, within half a metre of the shortstop's pocket.
        ASSERT_NE(match.phase, MatchPhase::ready) << "he never threw it in";
        EXPECT_TRUE(match.active_ball->visible);
        EXPECT_LT(glm::distance(match.active_ball->world_position(), match.field->pocket(slots::SHORT)), 0.5f);
    }
}

// All controls at random, also those that do not apply, with pauses between them.
TEST(OwnField, IsNeverStuckWhateverIsPressed) {
    BareMatch bare;
    DemoMatch& match = bare.match();
    for (const char* position : {"2B", "CF"}) {
        const match_run::Order order{.role = position, .seed = 11, .told = {}};
        match.seed = order.seed;
        MatchWatch watch(match, order);
        match.start_match(position);
        ScriptedPlayer elsewhere(match, 1, {});
        // A generator of its own with a fixed seed, so the same presses come in every run and a
        // failure can be repeated.
        Random random(7);
        const auto stick = [&] { return Vec2(random.range(-1, 1), random.range(-1, 1)); };
        for (Patience wait; wait(match.phase != MatchPhase::finished && !watch.stuck);) {
            MatchControls& controls = *match.controls;
            const bool defends = match.mode == UserMode::fielding;
            // Only 24 of some 400 numbers press anything, so about one step in seventeen does,
            // three or four in a second. The rest are the pauses. When he does not field, -1 leads
            // to the default and no random number is drawn.
            switch (defends ? random.integer(0, 400) : -1) {
                case 0: controls.catch_press(CatchKind::plain); break;
                case 1: controls.catch_press(CatchKind::jump); break;
                case 2: controls.catch_release(); break;
                case 3: controls.dive(stick()); break;
                case 4: controls.slide_catch(stick()); break;
                case 5: controls.barehand_begin(); break;
                case 6: controls.request_ball(); break;
                // The range begins below zero on purpose for the test: a number that stands for no
                // base has to be borne as well.
                case 7: controls.select_throw_base(int(random.integer(-1, 6))); break;
                case 8: case 9: case 10: controls.throw_begin(); break;
                case 11: case 12: controls.throw_release(); break;
                case 13: controls.throw_cancel(); break;
                case 14: controls.glove_toss_begin(); break;
                case 15: controls.begin_home_control(); break;
                case 16: controls.drag_home_control(stick() * 200.0f); break;
                case 17: controls.end_home_control(); break;
                case 18: controls.call_time(); break;
                case 19: case 20: case 21: controls.set_move(stick()); break;
                case 22: controls.drag_look(stick() * 300.0f); break;
                case 23:
                    match.toggle_pause();
                    // A pause has to let go of whatever was held: a raised glove, a throw being
                    // aimed, a throw already decided.
                    EXPECT_FALSE(match.stage.walker.catching().held || controls.throwing.throw_holding ||
                                 controls.throwing.committed);
                    match.advance(DT);
                    match.toggle_pause();
                    break;
                default: break;
            }
            // At bat and on the bases a scripted player takes over, so the match moves on to the
            // next half.
            if (!defends) elsewhere.step(DT);
            match.advance(DT);
            watch.after_step(DT);
        }
        watch.finish();
        for (const std::string& fault : watch.report.faults) ADD_FAILURE() << fault;
    }
}
