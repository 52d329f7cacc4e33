// The whole plate without a picture: windup, flight, swing, contact, mitt; and what the batter does when he is hit.
#include "scripts/practice/batting.h"

#include <gtest/gtest.h>

#include "engine/io/files.h"
#include "engine/scene/tree.h"
#include "engine/visual/view.h"
#include "scripts/profile/shop_catalog.h"
#include "support/checkout.h"
#include "support/patience.h"

using namespace engine;
using Phase = Batting::Phase;
using Kind = Batting::Result::Kind;

namespace {

// Length of the swing's phase from load to contact, divided by the rate at which it runs. The
// tests take it off pitch.arrival_clock, so a swing begun at that instant has the bat at contact
// just as the ball arrives.
constexpr double SWING =
    (BattingSwing::CONTACT - BattingSwing::LOAD) / BattingSwing::RATE;  // s from its start to the ball

// Each test gets its own tree and rig. Nothing here runs the tree's frames by itself: the tests
// move the rig on with advance(), and learn what came of a pitch from three signals, whose last
// values are kept in the optionals below.
struct Plate : testing::Test {
    Tree tree;
    Batting* rig;
    // What came of the last pitch: one of these.
    std::optional<Batting::Struck> struck;
    std::optional<Batting::Result> result;
    std::optional<Batting::Touched> touched;

    Plate() {
        // Comes before the rig is made and started, so that whatever it loads is looked for in the
        // checkout.
        files::set_resource_root(checkout::folder());
        rig = &tree.root().make<Batting>("Batting");
        // The three listeners are connected before start(), so no outcome can slip by unheard.
        // They overwrite and never clear; who wants to know about one pitch alone must reset the
        // optionals first, as pitch() does.
        rig->pitch_resolved.connect([this](const Batting::Result& now) { result = now; });
        rig->ball_struck.connect([this](const Batting::Struck& now) { struck = now; });
        rig->body_pitch_contact.connect([this](const Batting::Touched& now) { touched = now; });
        rig->start();
    }
    // A pitch ends in one of two phases: batted when the ball was hit into play, result for the
    // rest, a hit batter among them. The loops below run until this holds.
    bool over() const { return rig->phase == Phase::result || rig->phase == Phase::batted; }
    // late: s that he swings after the right instant; none: he lets it go. Steps of dt, in which he may begin at 30
    // instants a second.
    void pitch(const ComputerPitcher::Order& order, std::optional<double> late = {}, double dt = 1.0 / 60) {
        rig->ready();
        // Forgets the pitch before, or the count of outcomes at the end would take in an old one.
        struck.reset(), result.reset(), touched.reset();
        ASSERT_TRUE(rig->throw_pitch(order));
        // While one pitch is under way a second is refused, and the refusal must leave the first
        // as it was, since the loop goes on to play it.
        EXPECT_FALSE(rig->throw_pitch(order));
        // Rounded to thirtieths because these are steps at 30, 60 and 120 Hz alike: a swing wanted
        // at 1.234 s gives 37.02, so 37, so 1.2333 s at each rate. Without a lateness the 9 puts
        // the swing beyond the 6 s that a pitch may last, so he never begins it.
        const double due = std::round((rig->pitch.arrival_clock - SWING + late.value_or(9)) * 30) / 30;
        for (int i = 0; !over(); ++i) {
            // The small allowance keeps a clock summed from many steps from missing its instant by
            // a rounding error and swinging a step late. From then on the call is repeated on each
            // step until the pitch is over.
            if (rig->clock >= due - 1e-9) rig->swing();
            rig->advance(dt);
            ASSERT_TRUE(is_finite(rig->ball->world_position()));
            ASSERT_LT(i * dt, 6) << "a pitch without an end";
        }
        // The three bools add up as numbers: exactly one outcome per pitch, so neither silence nor
        // two answers for the same ball will pass.
        EXPECT_EQ(struck.has_value() + result.has_value() + touched.has_value(), 1);
    }
    // Degrees from straightaway center, which is -z; the height of the launch does not matter. A
    // velocity of (10, 5, -10) gives 45, the first base line, and (-10, 5, -10) gives -45, the
    // third base line.
    static double spray(const DVec3& launch) {
        return glm::degrees(std::atan2(launch.x, -launch.z));
    }  // positive to first base
};

}  // namespace

TEST_F(Plate, EndsEveryPitch) {
    // A fixed seed: the same thousand pitches on each run, so the shares below can't fail by
    // chance.
    Random random(7);
    int balls = 0, strikes = 0, swung = 0, missed = 0, fair = 0, caught = 0;
    for (int i = 0; i < 1000; ++i) {
        if (i % 9 == 0) rig->next_batter({.right = random.uniform() < 0.65, .timed = false});
        const DVec2 target(random.range(-0.4, 0.4), random.range(0.4, 1.4));
        // He aims at the target with a small error, about 3 cm to each side and in height. Batters
        // that aren't timed are used here, so where the bat is held counts as well as when it
        // comes.
        rig->aim = target + DVec2(random.normal(0, 0.03), random.normal(0, 0.03));
        // Every other pitch is swung at: 500 swings, and 500 pitches let go, from which the called
        // balls and strikes come.
        const bool swings = i % 2;
        pitch({int(random.integer(0, 14)), target, 0.9}, swings ? std::optional(random.normal(0, 0.02)) : std::nullopt);
        // An ASSERT inside pitch() leaves only that function. Without this check the loop would go
        // on counting pitches that broke off halfway.
        if (HasFatalFailure()) return;
        swung += swings;
        caught += result && result->caught;
        balls += result && result->kind == Kind::ball;
        strikes += result && result->kind == Kind::called_strike;
        missed += result && result->kind == Kind::swinging_strike;
        // Judged by direction alone: a ball is fair when it leaves within 45 degrees of center,
        // wherever it may come down.
        fair += struck && std::abs(spray(struck->velocity)) < 45;
    }
    // The two expected numbers share out the 500 pitches he lets go, 225 in the zone and 275
    // outside it.
    EXPECT_NEAR(strikes, 225, 40);  // the zone's share of where they are thrown
    EXPECT_NEAR(balls, 275, 40);
    // The sum is of all pitches that reached the catcher without being struck or touching the
    // batter; he may drop fewer than three in a hundred. The two shares after it are of the 500
    // swings: 0.3 of misses allows from 90 to 210.
    EXPECT_GT(caught, 0.97 * (balls + strikes + missed));
    EXPECT_NEAR(double(missed) / swung, 0.3, 0.12);
    EXPECT_NEAR(double(fair) / swung, 0.35, 0.12);
}

TEST_F(Plate, SendsEarlySwingsToThePulledSideAndLateOnesAcross) {
    for (const bool right : {true, false}) {
        double last = -90;
        for (const double late : {-0.06, -0.035, 0.0, 0.035, 0.06}) {
            rig->next_batter({.right = right});
            // Set after next_batter(), and again for each batter, so that nothing the change of
            // batter does to it can get into the angles compared.
            rig->difficulty = 0;
            double sum = 0;
            for (const double height : {0.7, 0.9, 1.1}) {
                pitch({0, {0, height}, 0.9}, late);
                ASSERT_TRUE(struck) << late;
                // The mean of three heights, a third each, so that one odd contact does not
                // decide. For a left-hander the sign is turned: his pulled side is first base, and
                // with it negative for both, one rising order serves right and left.
                sum += spray(struck->velocity) * (right ? 1 : -1) / 3;
            }
            // Each later swing must send the ball at least 5 degrees farther toward the opposite
            // field than the one before. The start of -90 lets the earliest one through if it is
            // above -85.
            EXPECT_GT(sum, last + 5) << late;
            last = sum;
        }
        EXPECT_GT(last, 20);
    }
}

// Who is told that he was on time has hit it well, however hard he swings; who was clearly off has not. All of his
// strength drives a ball farther that he meets, and hardly one that he does not.
TEST_F(Plate, TellsOfASwingWhatTheBallDoes) {
    // One entry for each strength in the loop's order, so index 1 is 0.65 and index 2 is full
    // strength; the comparisons at the end rely on it.
    std::vector<double> met, mistimed;                         // m/s, by strength
    for (const double strength : {0.0, 0.65, 1.0}) {
        rig->swing_strength = strength;
        rig->next_batter({});
        // They start at the far ends so that the first speed of their kind replaces them.
        double well = INFINITY, badly = 0;                     // m/s: the slowest, the fastest
        for (int late = -27; late <= 27; late += 3) {
            rig->ready();
            struck.reset();
            ASSERT_TRUE(rig->throw_pitch({0, {0, 0.88}, 0.9}));
            // Its own loop instead of pitch(), which rounds the swing to thirtieths of a second
            // and would make most of these 3 ms steps the same. Even 240 Hz has steps of about 4
            // ms, so the error judged below is the one the stroke measured, not the one asked for.
            for (Patience wait; wait(!over());) {
                if (rig->clock >= rig->pitch.arrival_clock - SWING + late / 1000.0) rig->swing();
                rig->advance(1.0 / 240);
            }
            ASSERT_TRUE(struck) << late;
            const double speed = glm::length(struck->velocity), error = 1000 * rig->stroke.timing_error;
            const Timing told = rig->stroke.timing();
            const bool clearly_off = std::abs(error) > 19;
            // Two bounds with a gap between them. Under 5 ms off he must be told accurate; over 19
            // ms he must be told early or late, by the sign. At 12 ms either word passes, at -24
            // ms only early does.
            EXPECT_TRUE(told == Timing::accurate || std::abs(error) >= 5) << error;
            EXPECT_TRUE(told == (error < 0 ? Timing::early : Timing::late) || !clearly_off) << error;
            // The worst ball of those told accurate is set against the best of those clearly off.
            // Swings in the gap that were not called accurate count for neither.
            if (told == Timing::accurate) well = std::min(well, speed);
            else if (clearly_off) badly = std::max(badly, speed);
        }
        EXPECT_GT(well, 1.25 * badly) << strength;
        EXPECT_GT(well, 30) << strength;
        met.push_back(well);
        mistimed.push_back(badly);
    }
    // From 0.65 to full strength a met ball must gain more than 3 m/s, a mistimed one less than
    // 1.5: strength is no cure for bad timing.
    EXPECT_GT(met[2], met[1] + 3);
    EXPECT_LT(mistimed[2], mistimed[1] + 1.5);
}

// A computer's bat: under the ball it goes up, over it down.
TEST_F(Plate, LetsTheCollisionDecideForTheComputer) {
    rig->next_batter({.timed = false});
    double last = 90;
    // From a bat 3.5 cm under the ball to one 3.5 cm over it, so the launch angle has to fall by
    // more than 5 degrees each time.
    for (const double above : {-0.035, -0.015, 0.015, 0.035}) {
        rig->ready();
        rig->aim = {0, 0.9 + above};
        ASSERT_TRUE(rig->throw_pitch({0, {0, 0.9}, 0.9}));
        // Aimed anew after the throw, because only then is the real point of arrival known. With
        // offsets of 1.5 cm, a small gap between the target and that point would spoil the
        // comparison.
        rig->aim.y = rig->pitch.arrival.y + above;
        // The swing is set for the right instant in the pitch itself instead of by calling
        // swing(), so height is the only thing that differs between the four.
        rig->pitch.swing_at = rig->pitch.arrival_clock - SWING;
        for (Patience wait; wait(!over());) rig->advance(1.0 / 60);
        ASSERT_TRUE(struck) << above;
        EXPECT_LT(struck->launch_angle, last - 5) << above;
        last = struck->launch_angle;
    }
}

TEST_F(Plate, HitsAlikeAtAnyTickRate) {
    for (const bool timed : {true, false}) {
        for (const double late : {0.0, timed ? 0.03 : 0.01}) {
            // The run at 30 Hz becomes the yardstick, and the finer rates are held against it.
            std::optional<Batting::Struck> first;
            DVec3 flown{0.0};
            for (const double rate : {30.0, 60.0, 120.0}) {
                rig->next_batter({.timed = timed});
                rig->aim = {0.04, 0.92};
                pitch({0, {0.05, 0.9}, 0.9}, late, 1 / rate);
                ASSERT_TRUE(struck) << timed << late;
                // Contact comes on different clocks at different rates, so the flights are brought
                // to one common instant before they are compared: 2.2 s is 66, 132 and 264 steps.
                // The allowance stops rounding from adding another.
                for (Patience wait; wait(rig->clock < 2.2 - 1e-9);) {  // from the next step on the ball is the host's
                    rig->advance(1 / rate);
                    rig->ball->advance(1 / rate);
                }
                if (!first) {
                    first = struck;
                    flown = rig->ball->state.p;
                }
                EXPECT_LT(glm::distance(struck->velocity, first->velocity), 0.02) << rate;
                EXPECT_LT(glm::distance(rig->ball->state.p, flown), 0.02) << rate;
            }
        }
    }
}

TEST_F(Plate, KeepsTheBallInTheHandUntilTheReleaseAndInTheMittAfterIt) {
    for (const int style : {0, 1}) {
        rig->pitcher->delivery_style = style;
        rig->ready();
        rig->throw_pitch({2, {0.1, 0.8}, 0.9});
        Vec3 last = rig->ball->world_position();
        // Each round looks before it steps, so last ends up as the ball's place just before the
        // step that releases it.
        for (Patience wait; wait(rig->phase == Phase::windup);) {
            EXPECT_LT(glm::distance(rig->ball->world_position(), rig->pitcher->ball_point()), 0.01f) << rig->clock;
            last = rig->ball->world_position();
            rig->advance(1.0 / 240);
        }
        // At 240 steps a second 16 cm are 38.4 m/s, about what a pitch covers in that time; a ball
        // set anywhere but at the hand would exceed it.
        EXPECT_LT(glm::distance(rig->ball->world_position(), last), 0.16f);  // of one step, no leap
        for (Patience wait; wait(!over());) rig->advance(1.0 / 60);
        ASSERT_TRUE(result && result->caught);
        for (int i = 0; i < 30; ++i) rig->advance(1.0 / 60);
        EXPECT_LT(glm::distance(rig->ball->world_position(), rig->catcher->pocket_world()), 0.001f);
    }
}

// Windup, swing, back in the stance, next pitch, the way to first: nobody leaps from one pose to another.
TEST_F(Plate, LetsABallGetAwayFromACatcherWithoutLuck) {
    // pitch() throws and plays to the end in one go, so the catcher's luck can only be changed
    // from a signal in between. It is set as the ball leaves the hand, before he has to catch it.
    rig->pitch_launched.connect([this](const PitchRelease&) { rig->pitch.catchers_luck = 0.0079; });
    pitch({.target = {0, 0.9}});
    ASSERT_TRUE(result);
    EXPECT_FALSE(result->caught);
    for (int i = 0; i < 60; ++i) rig->advance(1.0 / 60);
    EXPECT_TRUE(rig->ball->live);
    // The field lies toward -z and the catcher's side toward +z. A second later the ball must
    // still be flying or rolling, over 3 m behind the plate.
    EXPECT_GT(rig->ball->state.p.z, 3) << "behind him";
}

TEST_F(Plate, MovesTheBatterWithoutALeap) {
    const auto joints = [&] { return body_points(*rig->body->skeleton, rig->body->bones); };
    // Far too early, on time, and not at all: 9 s late lies beyond what is played here, so he
    // takes both pitches.
    for (const double late : {-0.2, 0.0, 9.0}) {
        rig->next_batter({.timed = false});
        // A step of no time puts the new batter in his pose before the first points are taken;
        // otherwise his taking over could count as a leap.
        rig->advance(0);
        BodyPoints before = joints();
        const auto run = [&](double seconds) {
            for (double t = 0; t < seconds; t += 1.0 / 120) {
                if (rig->clock >= rig->pitch.arrival_clock - SWING + late) rig->swing();
                rig->advance(1.0 / 120);
                const BodyPoints now = joints();
                // 16 cm in 1/120 s is about 19 m/s for any point of the body. The points before
                // are kept from one run to the next, so the seams count too: ready(), the second
                // throw and the start of the walk.
                for (size_t i = 0; i < BODY_POINTS; ++i)
                    EXPECT_LT(glm::distance(now[i], before[i]), 0.16f) << i << " at " << rig->clock;
                before = now;
            }
        };
        rig->throw_pitch({0, {0.3, 1.35}, 0.9});
        run(2.6);
        rig->ready();
        run(0.5);
        rig->throw_pitch({0, {0.3, 1.35}, 0.9});
        run(2.6);
        rig->award->begin(AwardPresentation::Kind::walk);
        run(3.2);
    }
}

TEST_F(Plate, StridesWithTheReleaseAndComesBackWithBothFeetOnTheGround) {
    for (const bool right : {true, false}) {
        rig->next_batter({.right = right, .timed = false});
        const auto lifted = [&] {
            const Limb& leg = rig->body->bones.leg[rig->body->guard_side()];
            return rig->body->skeleton->world_pose(leg.end).origin.y;
        };
        // His height at rest is taken off all later ones, so the limits are of the lift alone,
        // whatever the build of the leg.
        const float stands = lifted();
        float highest = 0, afterwards = 0;
        double strides_at = 0;
        rig->throw_pitch({0, {0, 0.9}, 0.9});
        while (rig->clock < 4.5) {
            rig->advance(1.0 / 60);
            const float now = lifted() - stands;
            // The lift is kept in two parts: up to the result the highest point and its time,
            // which must lie near the release; after it whatever still rises, which must stay
            // under 3 cm.
            if (rig->phase == Phase::result) afterwards = std::max(afterwards, now);
            else if (now > highest) highest = now, strides_at = rig->clock;
        }
        EXPECT_GT(highest, 0.08f);
        EXPECT_NEAR(strides_at, PitchPose::RELEASE, 0.15);
        EXPECT_LT(afterwards, 0.03f);
    }
}

TEST_F(Plate, HitsHimWhenHeStandsInTheWay) {
    for (const bool right : {true, false}) {
        rig->next_batter({.right = right});
        // A right-hander stands on the -x side and a left-hander on the other, so the pitch goes
        // 85 cm off the middle toward the man himself, and he doesn't swing.
        pitch({0, {right ? -0.85 : 0.85, 1.2}, 0.9});
        ASSERT_TRUE(touched);
        EXPECT_FALSE(touched->ruling.swung || touched->ruling.in_zone);
        EXPECT_FALSE(rig->ball->visible);
        EXPECT_EQ(rig->phase, Phase::result);
    }
}

TEST_F(Plate, LaysGuardAndBatDownBeforeHeGoes) {
    using Award = AwardPresentation::Kind;
    const struct {
        Award kind;
        bool guard;
        // Seconds the whole scene takes. Laying the guard down costs 1.5 s: the walk lasts 3.05
        // with it and 1.55 without.
        double seconds;
    } scenes[] = {{Award::walk, true, 3.05},
                  {Award::walk, false, 1.55},
                  {Award::hit_by_pitch, true, 3.35},
                  {Award::body_contact, true, 0.65}};
    for (const bool right : {true, false}) {
        for (const auto& scene : scenes) {
            rig->next_batter({.right = right});
            rig->body->shin_guard_equipped = scene.guard;
            rig->advance(0.1);
            ASSERT_TRUE(rig->award->begin(scene.kind, Vec3(0, 1, 0)));
            // A scene already running refuses another; the first must go on, for its length is
            // measured next.
            EXPECT_FALSE(rig->award->begin(Award::walk));
            double age = 0;
            for (; !rig->award->completed; age += 1.0 / 120) rig->advance(1.0 / 120);
            EXPECT_NEAR(age, scene.seconds, 0.02);
            const bool goes = scene.kind != Award::body_contact;
            // The lower of the bat's two ends, so it doesn't matter which way round he laid it.
            const auto lowest = [&] {
                return std::min(rig->body->bat->to_world(BatterActor::KNOB).y,
                                rig->body->bat->to_world(BatterActor::TIP).y);
            };
            // Whose child the bat is tells whether he still holds it: his own body's after mere
            // body contact, another's once he goes.
            EXPECT_EQ(rig->body->bat->parent() == rig->body, !goes);
            if (goes) {
                EXPECT_NEAR(lowest(), 0.04f, 0.002f);
            }
            if (goes && scene.guard) {
                EXPECT_NEAR(rig->body->shin_guard->world_position().y, 0.09f, 0.001f);
            }
            // finish() and ready() together must undo the scene: bat and guard back on him, both
            // ends of the bat over 80 cm up. Otherwise the next scene would begin with his things
            // on the ground.
            rig->award->finish();
            rig->ready();
            EXPECT_EQ(rig->body->bat->parent(), rig->body);
            EXPECT_TRUE(rig->body->guard_attached);
            EXPECT_GT(lowest(), 0.8f);
        }
    }
}

TEST_F(Plate, PutsABoughtGuardOnALegThatAnotherHasBared) {
    // The gear is chosen in the catalog and not on the rig, so it would outlast this test; it is
    // set back to the default once the last batter has been dressed.
    shop_catalog::activate_gear({{"leg_guard", "leg_guard_black"}}, {});
    rig->next_batter({.right = false, .timed = false});
    rig->award->begin(AwardPresentation::Kind::walk);
    for (Patience wait; wait(!rig->award->completed);) rig->advance(1.0 / 60);
    rig->next_batter({.right = false}, "custom:normal");
    shop_catalog::activate_gear(shop_catalog::default_gear(), {});
    const std::string shin = "Gear0240_leg_Shin." + std::string(rig->body->guard_side() == Side::L ? "L" : "R");
    const auto* worn = rig->body->find_first<MeshInstance>(shin);
    ASSERT_TRUE(worn);
    // Looked at before the first frame and again after later ones, since a frame's update could
    // bring the wrong mesh back. One guard only may be seen: the bought one on the shin, with the
    // loose guard's own mesh hidden.
    for (int frame = 0; frame < 3; ++frame) {
        EXPECT_TRUE(worn->visible);
        EXPECT_FALSE(rig->body->shin_guard->find_first<MeshInstance>("Gear0240_leg")->visible);
        tree.frame(1.0 / 60);
    }
}

TEST_F(Plate, TakesAPersonsChoicesBetweenPitchesOnly) {
    EXPECT_TRUE(rig->set_grip_mode("short"));
    EXPECT_FALSE(rig->set_grip_mode("none"));
    EXPECT_FALSE(rig->set_swing_strength(NAN));
    rig->set_guess_kind(2);
    // The same guess a second time takes it back, leaving -1 for none. So the guess of 3 below is
    // a fresh one, and it matches the kind that is then thrown.
    rig->set_guess_kind(2);
    EXPECT_EQ(rig->guess_kind, -1);
    rig->set_guess_kind(3);
    rig->throw_pitch({3, {0, 0.9}, 0.9});
    EXPECT_TRUE(rig->prediction_visible());
    EXPECT_TRUE(rig->stroke.batter.short_grip);
    // Both calls must say no while the pitch is under way. Since || goes on after a false, the
    // second is really tried.
    EXPECT_FALSE(rig->set_grip_mode("long") || rig->set_swing_strength(1));
    for (Patience wait; wait(!over());) rig->advance(1.0 / 60);
    EXPECT_FALSE(rig->prediction_visible());
    EXPECT_NEAR(glm::distance(*rig->pitch.crossing, rig->pitch.expected), 0, 0.01);
    // The new batter is not timed by a person: he takes no grip, does not bunt, and must not
    // inherit the short grip of the one before.
    rig->next_batter({.timed = false});
    EXPECT_FALSE(rig->set_grip_mode("long") || rig->bunt() || rig->stroke.batter.short_grip);
}

TEST_F(Plate, BuntsSoftlyIntoTheField) {
    for (const double height : {0.65, 0.9, 1.1}) {
        rig->ready();
        struck.reset();
        // Armed anew for each pitch, as contact uses it up. No swing is called: the armed bunt
        // alone meets the ball.
        EXPECT_TRUE(rig->bunt());
        rig->throw_pitch({0, {0.1, height}, 0.9});
        for (Patience wait; wait(!over());) rig->advance(1.0 / 60);
        ASSERT_TRUE(struck) << height;
        EXPECT_FALSE(rig->bunt_armed);
        // exit_speed is in km/h, hence the 3.6: 8.6 m/s are about 31 km/h. The velocity after it
        // is in m/s, and -z is toward the field.
        EXPECT_LT(rig->exit_speed, 8.6 * 3.6);
        EXPECT_LT(struck->velocity.z, -3);
    }
}

TEST_F(Plate, IsAsBeforeOnceWarmedUp) {
    View& view = tree.root().make<View>("View");
    view.make<Camera>("Eye").make_current();
    auto& other = view.add(std::make_unique<Batting>());
    const Transform box = other.body->transform();
    // While it warms up the rig is shown without its pitcher. Four frames later it must have
    // hidden itself, shown its men again and put the batter back in his box.
    other.run(other.warmup());
    EXPECT_TRUE(other.visible && !other.pitcher->visible);
    for (int i = 0; i < 4; ++i) tree.frame(1.0 / 60);
    EXPECT_TRUE(!other.visible && other.pitcher->visible && other.catcher->visible);
    EXPECT_EQ(other.body->transform().origin, box.origin);

    const Transform rubber = other.pitcher->transform(), behind = other.catcher->transform();
    // The second warm-up turns it round: the batter is hidden and the pitcher moved, so both
    // places are noted first and compared after the frames.
    other.run(other.warmup_battery());
    EXPECT_TRUE(other.visible && !other.body->visible);
    EXPECT_NE(other.pitcher->transform().origin, rubber.origin);
    for (int i = 0; i < 4; ++i) tree.frame(1.0 / 60);
    EXPECT_TRUE(!other.visible && other.body->visible);
    EXPECT_EQ(other.pitcher->transform().origin, rubber.origin);
    EXPECT_EQ(other.catcher->transform().origin, behind.origin);
}
