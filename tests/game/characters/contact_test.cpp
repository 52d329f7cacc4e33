/*
 * Checks the contact rules with fixed points and a body at rest, without running any frames. The
 * swept tests take positions before and after a step and give the share of the step at which
 * contact begins. Tags and plate contacts that do not happen come back as infinity, a missed pitch
 * as an empty optional.
 */
#include "game/characters/player_body.h"
#include "scripts/ball/bags.h"
#include "scripts/characters/base_contact.h"
#include "scripts/characters/home_contact.h"
#include "scripts/characters/pitch_body_contact.h"

using namespace engine;

static constexpr double NEVER = std::numeric_limits<double>::infinity();

TEST(BaseContact, KnowsTheShapeOfBagsAndPlate) {
    // Used for both x and z it gives a point on the diagonal at the full distance: 0.25 times this
    // on each axis lies 0.25 m from the middle.
    const float diagonal = float(1 / std::numbers::sqrt2);
    const struct {
        int base;
        Vec3 from_bag;
        bool inside;
    } cases[] = {
        {1, {0, 0.05f, 0}, true},
        {1, {0, 0.25f, 0}, false},
        {2, {0.25f * diagonal, 0, 0.25f * diagonal}, true},  // the middle of a side
        {2, {0.26f * diagonal, 0, 0.26f * diagonal}, false},
        {3, {0.32f, 0, 0}, true},  // a corner
        {3, {0.33f, 0, 0}, false},
        {4, {0, 0, 0.02f}, true},
        {4, {0, 0, -0.45f}, true},
        {4, {0.2f, 0, -0.02f}, false},  // beside the back point
        {4, {0, 0.1f, -0.2f}, false},
        {5, {0, 0, 0}, false},
    };
    for (const auto& [base, from_bag, inside] : cases) {
        // There is no fifth base. The index is capped so that the lookup stays in range while the
        // number 5 itself still reaches the function, which must say no.
        const Vec3 bag(BAGS[size_t(std::min(base, 4))]);
        const Vec3 point = bag + from_bag;
        EXPECT_EQ(base_contact::current({&point, 1}, bag, base), inside)
            << base << " " << from_bag.x << " " << from_bag.z;
    }
}

TEST(BaseContact, TellsWhenARunnersSoleComesOverTheBagButNotWhenItWasPutThere) {
    const Vec3 bag(BAGS[4]);
    const Vec3 before(0, 0.02f, 0.525f), after(0, 0.02f, -0.475f);  // a metre straight over the plate
    const auto ran = base_contact::contacts({&before, 1}, {&after, 1}, bag, 4);
    ASSERT_EQ(ran.size(), 1u);
    // From z 0.525 to -0.475 is one metre, so half the step is z 0.025, where the sole first
    // touches.
    EXPECT_NEAR(ran[0].enter, 0.5, 1e-4);
    EXPECT_NEAR(ran[0].exit, 0.9818, 1e-4);
    EXPECT_NEAR(ran[0].point.z, 0.025, 1e-4);
    // This contact began at 0.5, before the given start of 0.9, so it is not reported although it
    // lasts until 0.98.
    EXPECT_TRUE(base_contact::contacts({&before, 1}, {&after, 1}, bag, 4, 0.9).empty());
    EXPECT_NEAR(home_contact::plate_fraction({&before, 1}, {&after, 1}), 0.5, 1e-4);
    EXPECT_EQ(home_contact::plate_fraction({&before, 1}, {&before, 1}), NEVER);
}

TEST(BaseContact, FindsBothSolesOfThePlayer) {
    PlayerBody body;
    // The second round asks the same model again and must find the same markers.
    for (int again = 0; again < 2; ++again) {
        const auto markers = base_contact::markers(*body.model, *body.skeleton, true);
        ASSERT_EQ(markers.size(), 20u);
        const std::vector<Vec3> points = base_contact::points(*body.skeleton, markers);
        // The first 18 markers are the soles, close to the ground; the left foot is on the +x
        // side.
        for (size_t i = 0; i < 18; ++i) {
            EXPECT_LT(points[i].y, 0.03f);
            EXPECT_EQ(points[i].x > 0, markers[i].side == Side::L);
        }
        EXPECT_GT(points[3].z, points[4].z + 0.2f);  // from heel to toe
        EXPECT_FALSE(markers[19].sole);
    }
}

TEST(HomeContact, ATagCountsFromTheBallInTheGloveOn) {
    PlayerBody body;
    const auto runner = home_contact::body(*body.skeleton, body.bones);
    const Vec3 chest = body.origin(body.bones.chest);
    const Vec3 away = chest + Vec3(0, 0, 1), touching = chest + Vec3(0, 0, 0.2f);
    const double touch = home_contact::tag_fraction(away, touching, runner, runner);
    // The glove covers 0.8 m, from 1 m to 0.2 m before the chest, and touches with 0.265 m left:
    // 0.735 / 0.8 is about 0.92.
    EXPECT_NEAR(touch, (1 - 0.265) / 0.8, 0.02);
    // The ball comes at 0.95, after the glove has touched, so the tag counts from then. At 1.5 it
    // comes after the step and there is no tag.
    EXPECT_NEAR(home_contact::tag_fraction(away, touching, runner, runner, 0.95), 0.95, 1e-9);
    EXPECT_EQ(home_contact::tag_fraction(away, away + Vec3(0, 0, 1), runner, runner), NEVER);
    EXPECT_EQ(home_contact::tag_fraction(away, touching, runner, runner, 1.5), NEVER);
}

TEST(PitchBodyContact, FindsThePartThatThePitchMeetsFirst) {
    PlayerBody body;
    const BodyPoints batter = body_points(*body.skeleton, body.bones);
    const Vec3 shin = lerp(batter[SHIN_L], batter[FOOT_L], 0.5);
    const auto pitch_at = [&](const Vec3& target, std::optional<Side> guard = {}) {
        // Six metres straight along -z with the target halfway; the batter is the same before and
        // after, so he stands still.
        return pitch_body_contact::sweep(target + Vec3(0, 0, 3), target - Vec3(0, 0, 3), batter, batter, guard);
    };
    EXPECT_STREQ(pitch_at(batter[HEAD])->region, "head");
    EXPECT_STREQ(pitch_at(lerp(batter[PELVIS], batter[CHEST], 0.5))->region, "torso");
    // Contact comes 0.1716 m before the centre of the head, the two radii together: 2.8284 / 6 is
    // about 0.471.
    EXPECT_NEAR(pitch_at(batter[HEAD])->f, (3 - 0.135 - 0.0366) / 6, 1e-3);
    // 11.5 cm beside the shin the ball passes a bare leg but meets a guard, and only one worn on
    // that leg.
    EXPECT_FALSE(pitch_at(shin + Vec3(0.115f, 0, 0)));
    EXPECT_STREQ(pitch_at(shin + Vec3(0.115f, 0, 0), Side::L)->region, "shin_L");
    EXPECT_FALSE(pitch_at(shin + Vec3(0.115f, 0, 0), Side::R));
}

TEST(PitchBodyContact, TheZoneStandsOverTheWholePlate) {
    // The plate narrows towards its back point at z 0: 0.25 m to the side is a strike at z -0.3,
    // while 0.18 m is already a ball at z -0.05.
    const struct {
        Vec3 ball;
        bool strike;
    } cases[] = {{{0, 0.9f, -0.2f}, true},       {{0, 1.7f, -0.2f}, false},    {{0, 1.22f, -0.2f}, true},
                 {{0, 1.25f, -0.2f}, false},     {{0.25f, 0.9f, -0.3f}, true}, {{0.26f, 0.9f, -0.3f}, false},
                 {{0.18f, 0.9f, -0.05f}, false}, {{0, 0.9f, 0.03f}, true}};
    for (const auto& [ball, strike] : cases)
        EXPECT_EQ(pitch_body_contact::in_strike_zone(ball), strike) << ball.x << " " << ball.y << " " << ball.z;
}
