/*
 * Feeds velocities to the gait blending of the player model and reads weights, body direction and
 * feet. Walker sets the gait up on the loaded skeleton and animation, and walk repeats update in
 * steps of a sixtieth. The blend needs time to settle, so tests run it for a while before they
 * read. One test adds the distance travelled to feet that move on the spot, and so finds how far
 * they slide.
 */
#include "scripts/characters/locomotion.h"

#include "game/characters/player_body.h"

using namespace engine;

namespace {

struct Walker : PlayerBody {
    Walker() { gait.setup(*skeleton, *animation); }
    void walk(const Vec3& velocity, double seconds, bool ready = false, double yaw_rate = 0, bool frozen = false) {
        // The small margin stops rounding in the sum of steps from adding one step too many.
        for (double t = 0; t < seconds - 1e-9; t += 1.0 / 60) gait.update(1.0 / 60, velocity, ready, yaw_rate, frozen);
    }
    Locomotion gait;
};

// How far a sole slides over the ground while it bears the body, the worst of all steps, m. A landing takes one
// recorded frame.
double foot_slip(Walker& body, const Vec3& velocity) {
    constexpr double DT = 1.0 / 240, LANDING = 1.0 / 30;
    constexpr Vec3 SOLE[] = {{0, -0.075f, -0.07f}, {0, -0.075f, 0.12f}};  // heel and ball, from the ankle
    struct Contact {
        double since = 0;
        Vec2 at{0.0f};
    } contacts[2][2];
    double worst = 0;
    for (int i = 0; i < 2400; ++i) {
        body.gait.update(DT, velocity, false, 0);
        // The first 480 of 2400 steps, 2 of 10 seconds, let the gait settle. They are updated but
        // not measured.
        if (i < 480) continue;
        const Vec3 travelled = velocity * float(i * DT);
        for (const Side side : BOTH_SIDES) {
            for (size_t part = 0; part < 2; ++part) {
                const Vec3 point = body.skeleton->global_pose(body.bones.leg[side].end) * SOLE[part];
                // The skeleton walks on the spot, so turning it into its heading and adding the
                // distance gives the point on the ground.
                const Vec3 world = turn_y(PI + body.gait.body_yaw) * point + travelled;
                Contact& contact = contacts[size_t(side)][part];
                // Within 4 mm of the floor a point counts as standing, and lifting it sets its
                // time back to 0.
                contact.since = world.y < 0.004f ? contact.since + DT : 0;
                // In the air and during the landing the anchor moves along. After 1/30 s, eight
                // steps, it stays put and the slip is measured from it.
                if (contact.since <= LANDING) contact.at = {world.x, world.z};
                worst =
                    std::max(worst, double(glm::distance(contact.at, Vec2(world.x, world.z))) * (contact.since > 0));
            }
        }
    }
    return worst;
}

}  // namespace

TEST(Locomotion, PlantedFeetStayWhereTheyAre) {
    const struct {
        const char* gait;
        Vec3 velocity;
    } cases[] = {{"Walk", {0, 0, -1.5f}},   {"Jog", {0, 0, -3}},        {"Run", {0, 0, -5}},
                 {"Sprint", {0, 0, -7.2f}}, {"BackWalk", {0, 0, 1.2f}}, {"BackPedal", {0, 0, 2.6f}},
                 {"ShuffleL", {-2, 0, 0}},  {"ShuffleR", {2, 0, 0}}};
    for (const auto& [name, velocity] : cases) {
        // A new body each time, so no blend is left over from the gait before.
        Walker body;
        EXPECT_LT(foot_slip(body, velocity), 0.02) << name;
    }
}

TEST(Locomotion, ChoosesGaitsByDirectionSpeedAndTurning) {
    // Walk, jog, run, sprint, back walk, back pedal, shuffle left, right.
    using Weights = std::array<double, Locomotion::GAITS>;
    // 3.0 lies 0.44 of the way from 2.6 to 3.5, where smoothstep gives about 0.417. That share
    // goes to the jog and 0.583 is left to the shuffle.
    const double lively = 1 - smoothstep(2.6, 3.5, 3.0);
    const struct {
        const char* motion;
        Vec3 velocity;
        double yaw_rate;
        Weights expected;
    } cases[] = {
        {"slow walk", {0, 0, -0.8f}, 0, {1}},
        {"between walk and jog", {0, 0, -2.25f}, 0, {0.5, 0.5}},
        {"jog turning into a run", {0, 0, -3}, 0, {0, 1}},
        {"half way to a sprint", {0, 0, -6.1f}, 0, {0, 0, 0.5, 0.5}},
        {"sideways at speed runs", {5, 0, 0}, 0, {0, 0, 1}},
        {"ahead and to the right", {1, 0, -1}, 0, {0.5, 0, 0, 0, 0, 0, 0, 0.5}},
        {"backwards", {0, 0, 1}, 0, {0, 0, 0, 0, 1}},
        {"left, not yet a run", {-3, 0, 0}, 0, {0, 1 - lively, 0, 0, 0, 0, lively}},
        {"turning left on the spot", {0, 0, 0}, 2, {0, 0, 0, 0, 0, 0, 0.44}},
        {"turning right on the move", {0, 0, -1}, -2, {1}},
    };
    for (const auto& [motion, velocity, yaw_rate, expected] : cases) {
        Walker body;
        body.walk(velocity, 2, false, yaw_rate);
        // Weights not listed in a row are 0, so gaits that should be silent are checked as well.
        for (size_t i = 0; i < expected.size(); ++i)
            EXPECT_NEAR(body.gait.weights[i], expected[i], 1e-3) << motion << ", gait " << i;
    }
}

TEST(Locomotion, TurnsTheBodyIntoARunAndSettlesWhenItStops) {
    Walker body;
    body.walk({5, 0, 0}, 2);
    EXPECT_NEAR(body.gait.body_yaw, -PI / 2, 1e-2);  // to the right
    const double phase = body.gait.phase;
    body.walk({5, 0, 0}, 0.5, false, 0, true);
    // Exactly equal, although the velocity is still passed in.
    EXPECT_EQ(body.gait.phase, phase);  // frozen in the stride
    body.walk({0, 0, 0}, 2, true);
    EXPECT_LT(body.gait.move_weight, 1e-4);
    EXPECT_EQ(body.gait.ready_weight, 1);
    EXPECT_NEAR(body.gait.body_yaw, 0, 1e-4);
    // The hips in the ready stance, against which the upright stance has to be at least 5 cm
    // higher.
    const double crouched = body.origin(body.bones.pelvis).y;
    body.walk({0, 0, 0}, 2, false);
    EXPECT_GT(body.origin(body.bones.pelvis).y, crouched + 0.05);
}
