// A person behind the plate without a picture: what his mitt takes, what becomes of a ball that it doesn't, and that
// nothing of him leaps from the crouch to his feet and back.
#include "scripts/practice/catching.h"

#include <gtest/gtest.h>

#include "engine/io/files.h"
#include "engine/scene/tree.h"
#include "engine/visual/view.h"
#include "scripts/ball/baseball.h"
#include "scripts/ball/pitch_physics.h"
#include "scripts/characters/fp_arms.h"
#include "scripts/platform/impact_feel.h"
#include "support/checkout.h"

using namespace engine;

namespace {

using Phase = Catching::Phase;
// Where he throws in most of these tests: shoulder high at second base, 38.8 m out along -z.
constexpr Vec3 SECOND{0, 1.3f, -38.8f};

// Only a ball and the catcher, with no pitcher or practice around them. step() does what a game
// would do between the two, and tests change dt to try other tick rates.
struct OwnCatcher : testing::Test {
    Tree tree;
    View& view = tree.root().make<View>("View");
    Baseball* ball;
    Catching* rig;
    double dt = 1.0 / 60;
    std::optional<Vec3> thrown;
    Catching::Meeting met = Catching::Meeting::none;
    // If set, called at the end of each step, once all has moved; NeverLeaps looks at him through
    // it.
    std::function<void()> each_step;

    OwnCatcher() {
        files::set_resource_root(checkout::folder());
        ball = &view.make<Baseball>("Ball");
        rig = &view.add(std::make_unique<Catching>());
        rig->recovery = {3.6, 0.28, 1.0, 0.75};
        start();
    }
    // Also called in the middle of tests, to begin again with the same catcher but with no throw
    // left over from the case before.
    void start() {
        rig->start(*ball, {0, 0, 1.2f});
        thrown.reset();
        met = {};
    }
    void step() {
        // The ball's place before the step goes to meet(), which can then judge the whole way it
        // has come. At 42 m/s and 30 Hz that is 1.4 m, far more than a mitt.
        const Vec3 before = ball->world_position();
        // advance() gives a point only on the step in which the ball leaves his hand. It is
        // launched from there and flies from the next step on.
        if (const auto left = rig->advance(dt)) {
            thrown = left;
            ball->launch(*left, {0, 3.5, -30});
        } else if (ball->live) {
            ball->advance(dt);
        }
        // None is not stored, so met keeps the last thing that really happened until start().
        if (const auto now = rig->meet(before); now != Catching::Meeting::none) met = now;
        if (each_step) each_step();
    }
    void wait(double seconds) {
        // Rounded, not cut off: a division that comes out a hair under 15 must still give 15
        // steps.
        for (int i = 0; i < int(std::lround(seconds / dt)); ++i) step();
    }
    void pitch(const DVec3& to, double speed = 38) {
        const DVec3 from(-0.5, 1.9, -16.6);
        rig->new_pitch();
        // Straight to the incoming ball, without a windup. The flight is aimed so that it passes
        // through the point asked for at the speed given.
        rig->enter_phase(Phase::incoming);
        ball->launch(from, pitch_physics::aim_velocity(from, to, speed, 0));
        ball->state = pitch_physics::state(from, ball->velocity(), 0);
    }
};

}  // namespace

// Whatever the ticks: a still mitt has what comes to it, and no more; one that moves has what it crosses.
TEST_F(OwnCatcher, CatchesWhatTheMittCrosses) {
    for (const double rate : {30.0, 60.0, 120.0, 240.0}) {
        dt = 1 / rate;
        int caught = 0, swept = 0;
        for (int i = 0; i <= 20; ++i) {
            // 21 pitches from half a meter on one side to half a meter on the other, 5 cm apart,
            // at a mitt that keeps still. Exactly six are caught at each rate, a width of about 30
            // cm.
            start();
            wait(0.5);
            pitch({-0.5 + 0.05 * i, 0.85, 0}, 42);
            wait(0.7);
            caught += met == Catching::Meeting::caught;
        }
        for (const float way : {-1.0f, 1.0f}) {
            for (int i = 0; i < 6; ++i) {
                start();
                rig->aim = {-0.6f * way, 0.84f};
                wait(0.6);
                pitch({0, 0.85, 0}, 42);
                // From 7 to 12 thirtieths of a second, which are whole steps at all four rates, so
                // the mitt starts across at the same time in each. Of these twelve tries, three
                // must meet the ball.
                wait((7 + i) / 30.0);
                rig->aim.x = 0.6f * way;  // the mitt passes the middle as the ball comes
                wait(0.4);
                swept += met == Catching::Meeting::caught;
            }
        }
        EXPECT_EQ(caught, 6) << rate;
        EXPECT_EQ(swept, 3) << rate;
    }
}

TEST_F(OwnCatcher, BlocksAndGetsWhatHeDoesNotCatch) {
    for (const bool blocks : {true, false}) {
        for (const double x : {-0.3, 0.0, 0.3}) {
            start();
            rig->block_pressed = blocks;
            rig->aim = {float(x), 0.84f};
            // 12 cm over the ground at the plate, while the mitt waits at 84: too low to catch, so
            // only blocking stops it.
            pitch({x, 0.12, 0}, 34);
            wait(0.8);
            ASSERT_EQ(met, blocks ? Catching::Meeting::blocked : Catching::Meeting::passed) << x;
            rig->block_pressed = false;
            rig->standing = true;
            for (int i = 0; i < 60 * 12 && rig->phase != Phase::held && !rig->lost(); ++i) {
                const Vec3 way = ball->world_position() - rig->body->world_position();
                // He tries to go down for the ball and runs after it only when he can't yet.
                // Farther than 72.5 cm off he runs at the full 5.8 m/s, nearer in proportion. The
                // height is left out, as he runs on the ground.
                if (!rig->recover()) rig->walk(limit_length(Vec3(way.x, 0, way.z) * 8.0f, 5.8f), dt);
                step();
            }
            EXPECT_EQ(rig->phase, Phase::held) << blocks << x;
        }
    }
    // He does not go down for one that flies past him.
    start();
    rig->enter_phase(Phase::loose);
    ball->launch({0.5, 0.6, 0.8}, {6, 8, 20});
    EXPECT_FALSE(rig->can_recover());
    // Where he may not go nothing waits for him for ever.
    start();
    // The ball lies 4 m out and rolls on away, while he may go no farther than 1.8 m that way. It
    // has to be given up as lost.
    rig->ground = {{-2.2f, -1.8f}, {2.2f, 3.0f}};
    rig->enter_phase(Phase::loose);
    ball->launch({0, 0.05, -4}, {0, 0, -0.3});
    wait(1.5);
    EXPECT_TRUE(rig->lost());
}

TEST_F(OwnCatcher, ThrowsWhenHeLetsGo) {
    const struct {
        double hold, timing, away;
    } cases[] = {{0.55, 0, 0.94}, {0.2, -0.35, 0.94}, {1.0, 0.45, 1.34}, {9, 0.9, 1.79}};
    for (const double rate : {30.0, 60.0, 120.0}) {
        dt = 1 / rate;
        for (const auto& [hold, timing, away] : cases) {
            start();
            ball->launch({0, 0.8, 0.4}, {0, 0, 1});
            rig->receive();
            wait(0.4);
            ASSERT_TRUE(rig->begin_throw(SECOND));
            for (int i = 0; !thrown && i * dt < 3; ++i) {
                // Half a step less, so he lets go on the step nearest to the hold whatever the
                // rate.
                if (i * dt > hold - dt / 2) rig->release_throw();
                step();
            }
            ASSERT_TRUE(thrown) << hold;
            EXPECT_NEAR(rig->snap.timing, timing, 1.01 * dt) << hold << " at " << rate;
            // pop_time runs from the catch, so the 0.4 s he waited before the throw are in it.
            EXPECT_NEAR(rig->pop_time, 0.4 + away, 2.01 * dt) << hold << " at " << rate;
            wait(0.6);
            EXPECT_EQ(rig->phase, Phase::loose);
        }
    }
    start();
    rig->receive();
    EXPECT_TRUE(rig->begin_throw(SECOND));
    // Too short to count: a press of 0.2 s above is a throw, however poor, but this one leaves the
    // ball in the mitt.
    wait(0.1);
    rig->release_throw();
    EXPECT_EQ(rig->phase, Phase::held);  // only touched
}

// Each joint, the eye, the mitt in the picture and the ball in it, through everything he does.
TEST_F(OwnCatcher, NeverLeaps) {
    std::vector<Vec3> last;
    Vec3 eye(0.0f);
    std::string doing;
    rig->camera->make_current();
    each_step = [&] {
        const Skeleton& skeleton = *rig->body->skeleton;
        std::vector<Vec3> now;
        for (int i = 0; i < skeleton.bone_count(); ++i) now.push_back(skeleton.world_pose(i).origin);
        // Nothing is compared on the first step, when last is still empty. After that no bone may
        // move 25 cm in one step, nor the eye 12.
        for (size_t i = 0; i < last.size(); ++i)
            EXPECT_LT(glm::distance(now[i], last[i]), 0.25f) << skeleton.bone_name(int(i)) << ", " << doing;
        const Vec3 seen = rig->camera->world_position();
        if (!last.empty()) {
            EXPECT_LT(glm::distance(seen, eye), 0.12f) << doing;
        }
        last = now;
        eye = seen;
        // The ball is checked against its seat only when somebody holds it and it has settled
        // there. This comes after the poses are stored, or they would go stale while the ball
        // flies.
        if (ball->live || !ball->holder || ball->capture_t < 1) return;
        const FpArms& arms = *rig->fp_arms;
        // Once it has changed hands its place is the right hand, until then the pocket of the
        // mitt, both of the arms he sees himself.
        const bool in_hand = rig->snap.transferred;
        const Vec3 seat = in_hand ? arms.right_hand_world() : arms.skeleton->world_pose(arms.bones.pocket).origin;
        EXPECT_LT(glm::distance(ball->world_position(), seat), 0.01f) << doing;
    };
    const auto act = [&](const char* what, double seconds) {
        doing = what;
        wait(seconds);
    };
    const auto walk = [&](const char* what, const Vec3& velocity, double seconds) {
        doing = what;
        for (int i = 0; i < int(seconds / dt); ++i) {
            rig->walk(velocity, dt);
            step();
        }
    };
    for (const Vec2 to : {Vec2(0, 0.8f), Vec2(0.5f, 0.9f), Vec2(-0.5f, 0.7f), Vec2(0, 1.3f), Vec2(0.1f, 0.4f)}) {
        rig->aim = to;
        // Time for the mitt to get to its new place, or the pitch would find it on the way there.
        act("waiting", 0.4);
        pitch({to.x, to.y + 0.06, 0});
        act("the pitch", 0.9);
        EXPECT_EQ(met, Catching::Meeting::caught) << to.x << ", " << to.y;
        rig->begin_throw({-19.4f, 1.3f, -19.4f});
        act("the transfer", 0.7);
        rig->release_throw();
        act("the throw", 1.5);
    }
    rig->block_pressed = true;
    pitch({0.1, 0.12, 0});
    act("the block", 0.8);
    rig->block_pressed = false;
    act("getting up", 0.15);
    EXPECT_TRUE(rig->recover());
    act("the pick-up", 1.2);
    EXPECT_EQ(rig->phase, Phase::held);
    rig->standing = true;
    walk("running with the ball", {3, 0, -4}, 1.2);
    rig->begin_throw(SECOND);
    act("the transfer on his feet", 0.7);
    rig->release_throw();
    act("the throw on his feet", 1.2);
    rig->view.x = 2.6f;
    walk("running back", {-3, 0, 4}, 1.2);
    rig->view.x = 0;
    // The awaited throw is set before him in his own space, then the ball is launched from that
    // very point, so the catch needs no flight.
    rig->coming = rig->body->to_world({0.1f, 1.4f, 0.6f});
    act("waiting for a throw", 0.6);
    ball->launch(DVec3(*rig->coming), {0, 0, 1});
    rig->receive();
    rig->home_tag.set_input({-0.5f, 0.8f}, true);
    rig->home_tag.command(rig->body->world_position(), {0, 0, -1}, {1, 0, 0});
    act("the tag", 0.8);
    rig->home_tag.held = false;
    rig->standing = false;
    act("squatting again", 1);
    EXPECT_LT(rig->up, 0.001);
}

TEST_F(OwnCatcher, IsAsBeforeOnceWarmedUp) {
    // The fixture has started him already; he is stopped so that he is found hidden, as he would
    // be before his game.
    rig->stop();
    view.make<Camera>("Eye").make_current();
    // The layers of all his meshes, in order: they decide which camera sees which, so equal lists
    // mean that no mesh was left shown or hidden by the warm-up.
    const auto seen = [&] {
        std::vector<uint32_t> layers;
        for (const MeshInstance* mesh : rig->all<MeshInstance>()) layers.push_back(mesh->layers);
        return layers;
    };
    const auto layers_before = seen();
    const Vec3 place = rig->body->world_position(), eye = rig->camera->world_position();
    rig->run(rig->warmup());
    EXPECT_TRUE(rig->visible);
    EXPECT_NE(seen(), layers_before) << "his own body is hidden from a player's eye";
    for (int i = 0; i < 4; ++i) tree.frame(dt);
    EXPECT_FALSE(rig->visible);
    EXPECT_EQ(seen(), layers_before);
    EXPECT_EQ(rig->body->world_position(), place);
    EXPECT_EQ(rig->camera->world_position(), eye);
}

TEST_F(OwnCatcher, HisMaskFillsTheEdgesHoweverACatchKicksHisView) {
    const Camera& eye = *rig->camera;
    const MeshInstance& mask = *eye.find_first<MeshInstance>("CatcherMaskInterior");
    Vec2 least(0.0f), most(0.0f);
    // The outline of the mask as a box in its own plane, from all its points, so the test holds
    // for another mesh too.
    for (const Vec3& point : mask.mesh->surfaces[0].positions)
        least = glm::min(least, Vec2(point)), most = glm::max(most, Vec2(point));
    for (const IVec2 size : {IVec2(1600, 900), {2400, 1080}, {1600, 1200}}) {
        view.size = size;
        view.units = Vec2(size);
        // Half a second for the camera and mask to follow the new shape of the picture.
        wait(0.5);
        for (int way = 0; way < 16; ++way) {
            // The hardest kick there is, in sixteen directions 22.5 degrees apart.
            rig->camera->offset = ImpactFeel::LIMIT * Vec2(std::cos(TAU * way / 16), std::sin(TAU * way / 16));
            // The screen counts y downward, so the mask's top left corner is its least x with its
            // greatest y. Both corners must lie outside the picture, or its edge would show past
            // the mask.
            const Vec2 low = eye.to_screen(mask.to_world({least.x, most.y, 0})),
                       high = eye.to_screen(mask.to_world({most.x, least.y, 0}));
            EXPECT_TRUE(low.x < 0 && low.y < 0 && high.x > float(size.x) && high.y > float(size.y))
                << size.x << " x " << size.y << ", kicked " << way << "/16 round";
        }
        rig->camera->offset = Vec2(0.0f);
    }
}
