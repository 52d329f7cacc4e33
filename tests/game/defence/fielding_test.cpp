/*
 * Plays batted balls through a whole live field and checks who gets them, when, and how the
 * fielders move meanwhile. Field owns the world; until_held hits a ball and steps the play until
 * somebody has it, it is out of play or 15 s are over, and calls back after each step so that a
 * test can measure on the way. What came of it is then read from the field's play, above all
 * possession and last_catch. The random balls come from fixed seeds, so a failure comes again with
 * the same number.
 */
#include <gtest/gtest.h>

#include "engine/io/files.h"
#include "engine/scene/tree.h"
#include "scripts/defence/defense_assignments.h"
#include "support/checkout.h"
#include "support/live_play.h"
#include "support/posed_fielder.h"

using namespace engine;

namespace {

struct Field {
    // The comma sets the resource root before LivePlay is built, and tree is declared ahead of
    // play because play lives in it. The stadium is named here so that the walls don't depend on
    // an earlier test.
    Field() : play((files::set_resource_root(checkout::folder()), tree.root())) { ball_physics::configure_stadium("classic"); }
    MatchField& field() { return play.field; }
    // Until somebody has the ball or it has left the field.
    template <class EachStep> void until_held(const DVec3& velocity, double dt, EachStep&& each_step) {
        play.hit(velocity);
        const BallState& ball = play.scene.active_ball->state;
        // A possession below zero means that nobody has the ball.
        for (double t = 0; t < 15 && field().play.possession < 0 && !ball.out_of_play; t += dt) {
            play.step(dt);
            each_step();
        }
    }
    Tree tree;
    LivePlay play;
};

// Of any speed, height and direction that stays fair.
DVec3 any_ball(Random& random) {
    const double speed = random.range(12, 48);
    const double up = random.range(-10, 60) * PI / 180, aside = random.range(-44, 44) * PI / 180;
    // Straight ahead is -z. At 20 m/s, 30 degrees up and none aside this gives (0, 10, -17.3). The
    // foul lines are at 45 degrees, so 44 to either side stays between them.
    return DVec3(std::cos(up) * std::sin(aside), std::sin(up), -std::cos(up) * std::cos(aside)) * speed;
}

// By how much the soonest fielder would be under a fly before it comes down to his glove, s.
double time_to_spare(const MatchField& field, BallState ball) {
    // Stays at minus infinity when the ball never comes within reach before it bounces or leaves
    // the field.
    double best = -INFINITY;
    constexpr double STEP = 1.0 / 60;
    // Steps a copy of the ball, so the one in play isn't touched.
    for (double time = 0; ball.bounces == 0 && !ball.out_of_play; time += STEP, ball_physics::step(ball, STEP)) {
        if (ball.p.y > 2 || ball.v.y > 0) continue;
        for (const MatchFielder* actor : field.actors) {
            if (actor->slot == 1) continue;
            // The way goes to where his feet would have to be for the glove to meet the ball, not
            // to the ball itself.
            const Vec3 way = actor->posture(Vec3(ball.p), Vec3(ball.v)).feet - actor->world_position();
            const double run = defense_assignments::run_time(std::hypot(way.x, way.z), 0, field.top_speed, 8);
            // A ball that is at the glove after 3 s, with a run of 2.2 s and a reaction of 0.3 s,
            // leaves 0.5 s. The maximum goes over the fielders and over each point of the last
            // descent.
            best = std::max(best, time - run - field.reaction);
        }
    }
    return best;
}

}  // namespace

TEST(Fielding, SomebodyHasEveryBallAndRunsThereAsAManDoes) {
    Field stage;
    Random random(5);
    int flies = 0;
    for (int i = 0; i < 200; ++i) {
        const DVec3 ball = any_ball(random);
        std::array<Vec3, 9> places;
        std::array<BodyPoints, 9> joints;
        const auto note = [&] {
            for (const MatchFielder* actor : stage.field().actors) {
                places[size_t(actor->slot)] = actor->world_position();
                joints[size_t(actor->slot)] = body_points(*actor->skeleton, actor->bones);
            }
        };
        double spare = -INFINITY;
        float farthest = 0, leap = 0, nearest = 9;
        std::string who;
        stage.until_held(ball, 1.0 / 60, [&] {
            // Minus infinity marks that no forecast has been made. It is made in the first call,
            // while the fielders are still about where they started; comparing with the step
            // before can begin only after that, once note has filled the arrays.
            if (spare == -INFINITY) {
                spare = time_to_spare(stage.field(), ball_physics::make_state({0, 0.9, -0.4}, ball));
            } else {
                for (const MatchFielder* actor : stage.field().actors) {
                    const Vec3 moved = actor->world_position() - places[size_t(actor->slot)];
                    farthest = std::max(farthest, glm::length(moved));
                    const BodyPoints now = body_points(*actor->skeleton, actor->bones);
                    for (const MatchFielder* other : stage.field().actors) {
                        const float apart = glm::distance(actor->world_position(), other->world_position());
                        if (other != actor) nearest = std::min(nearest, apart);
                    }
                    for (size_t joint = 0; joint < BODY_POINTS; ++joint) {
                        // The old joint is carried along by the man's own movement, so what
                        // remains is how far the limb went relative to him. A fast run alone
                        // doesn't count as a leap.
                        const float by = glm::distance(now[joint], joints[size_t(actor->slot)][joint] + moved);
                        if (by <= leap) continue;
                        leap = by;
                        who = "joint " + std::to_string(joint) + " of " + std::to_string(actor->slot);
                    }
                }
            }
            note();
        });
        const FieldPlay& play = stage.field().play;
        if (stage.play.scene.active_ball->state.out_of_play) continue;
        EXPECT_GE(play.possession, 0) << "ball " << i;
        // In a step of 1/60 s, 0.15 m is a speed of 9 m/s.
        EXPECT_LT(farthest, 0.15f) << "ball " << i;
        EXPECT_LT(leap, 0.25f) << "ball " << i << ", " << who;
        EXPECT_GT(nearest, 0.5f) << "ball " << i;
        // A ball may drop only if the soonest fielder had less than 0.1 s in hand. With 0.3 s to
        // spare and no catch on the fly, the test fails.
        EXPECT_TRUE(play.last_catch.fly || spare < 0.1) << "ball " << i << ", " << spare << " s to spare";
        flies += play.last_catch.fly;
    }
    // Without enough flies among the 200 balls the check above would prove little.
    EXPECT_GT(flies, 50);
}

TEST(Fielding, IsTheSameAtEveryTickRate) {
    Field stage;
    Random random(8);
    int same = 0;
    constexpr int BALLS = 80;
    for (int i = 0; i < BALLS; ++i) {
        const DVec3 ball = any_ball(random);
        std::array<CatchRecord, 3> caught;
        for (size_t rate = 0; rate < 3; ++rate) {
            // Catch times are compared between the runs, so each has to start from the same clock.
            stage.play.scene.age = 0;
            // The shift gives 30, 60 and 120 steps a second.
            stage.until_held(ball, 1.0 / (30 << rate), [] {});
            caught[rate] = stage.field().play.last_catch;
        }
        const auto alike = [&](size_t a, size_t b) {
            return caught[a].actor == caught[b].actor && caught[a].fly == caught[b].fly &&
                   std::abs(caught[a].time - caught[b].time) < 0.1;
        };
        // Each rate is compared with the next finer one; a ball counts once, and only if both
        // pairs agree on the man, the kind of catch and the time.
        same += alike(0, 1) && alike(1, 2);
    }
    EXPECT_GE(same, BALLS - 3);  // a ball that just tips a glove may go either way
}

namespace {

// Stands beside the shortstop and has his glove in the same place, a little later or not.
struct Neighbour : PosedFielder {
    explicit Neighbour(const MatchFielder& man) : shortstop(man) {}
    // He stands a metre away so that the two are apart, while the glove below is in the very same
    // place: whoever gets the ball, it isn't because he was nearer.
    Vec3 position() const override { return shortstop.world_position() + Vec3(1, 0, 0); }
    Vec3 pocket() const override { return shortstop.pocket_world(); }
    // Asks the shortstop's own catch and adds the delay to its share of the step. Where the
    // shortstop misses, so does he.
    std::optional<double> catches(const Vec3& before, const Vec3& ball, const Vec3&) const override {
        const auto share = shortstop.catches(before, ball);
        return share ? std::optional(*share + later) : std::nullopt;
    }
    const MatchFielder& shortstop;
    double later = 0;
};

}  // namespace

TEST(Fielding, OfTwoGlovesTheFirstHasItAndAPersonWinsTheTie) {
    // With no delay it is a tie and the person in place 4 has the ball; a hundredth of a step
    // later it is the shortstop's, place 5.
    for (const auto& [later, taker] : {std::pair(0.0, 4), {0.01, 5}}) {
        Field stage;
        Neighbour person(*stage.field().actors[5]);
        person.later = later;
        stage.field().take_position(4, &person);
        stage.until_held({-14.5, 1, -28}, 1.0 / 60, [] {});
        EXPECT_EQ(stage.field().play.possession, taker);
        EXPECT_FALSE(stage.field().actors[4]->visible);
        // The person goes out of scope before the stage does, so the place is given back while he
        // still exists.
        stage.field().take_position(4, nullptr);
    }
}

// The harder the match, the sooner the opponents have a ball; the user's own side is always the same.
TEST(Fielding, OpponentsGoByTheDifficulty) {
    for (const bool opponents : {true, false}) {
        std::array<double, 3> held;
        for (int difficulty = 0; difficulty < 3; ++difficulty) {
            Field stage;
            // The half decides who is in the field: in one the opponents, in the other the user's
            // own side.
            stage.play.scene.rules.half = opponents ? MatchScene::TEAM : 1 - MatchScene::TEAM;
            stage.play.scene.difficulty = difficulty;
            stage.until_held({9, 3, -30}, 1.0 / 60, [] {});
            held[size_t(difficulty)] = stage.field().play.age;
        }
        // Times until the ball is held. For the opponents each must be strictly shorter than the
        // one before; for the user's side a higher difficulty must not make it shorter.
        EXPECT_EQ(held[0] > held[1], opponents);
        EXPECT_EQ(held[1] > held[2], opponents);
    }
}

TEST(Fielding, EverybodyIsBackInPlaceBeforeTheNextPitch) {
    Field stage;
    stage.until_held({20, 20, -28}, 1.0 / 60, [] {});
    MatchField& field = stage.field();
    // Ends the play, after which advance_ready is called step by step until it reports that the
    // field is ready. The 20 s keep a man who never arrives from hanging the test.
    field.stop();
    double time = 0;
    while (!field.advance_ready(1.0 / 60) && time < 20) time += 1.0 / 60;
    // A shorter time would mean that they were put back rather than walked.
    EXPECT_GT(time, 1);
    EXPECT_LT(time, 9);
    for (const MatchFielder* actor : field.actors) {
        EXPECT_LT(glm::distance(actor->world_position(), actor->home()), 0.08f) << actor->slot;
        // A man looks along his own -z, and the plate is at the origin, so the way to it is the
        // negative of his place. A product above 0.9 allows about 26 degrees.
        const Vec3 ahead = actor->transform().basis * Vec3(0, 0, -1), home = glm::normalize(-actor->home());
        EXPECT_GT(glm::dot(ahead, home), 0.9f) << actor->slot;
    }
}

// A match is the same whatever was played before.
TEST(Fielding, NothingOfAPlayIsLeftInWhoIsPlacedAnew) {
    Field stage;
    const auto gloves = [&] {
        std::vector<Vec3> at;
        // The same reset and half a second of standing come before both measurements, so the play
        // between them is the one difference.
        stage.field().reset(false);
        for (MatchFielder* actor : stage.field().actors) {
            for (int i = 0; i < 30; ++i) actor->stand(1.0 / 60);
            at.push_back(actor->pocket_world());
        }
        return at;
    };
    const std::vector<Vec3> before = gloves();
    stage.until_held({20, 20, -28}, 1.0 / 60, [] {});
    const std::vector<Vec3> after = gloves();
    for (size_t slot = 0; slot < before.size(); ++slot)
        EXPECT_LT(glm::distance(after[slot], before[slot]), 1e-4f) << slot;
}

// Also in the corners, where nobody can stand close to it.
TEST(Fielding, FetchesABallThatLiesAtTheFootOfTheWall) {
    constexpr double RADIUS = 0.04;
    Field stage;
    std::vector<DVec3> places = {{29.34, RADIUS, 3.71}};
    for (double angle = 0; angle < 2 * PI; angle += PI / 12) {
        const DVec3 way(std::sin(angle), 0, -std::cos(angle));
        // The centre is one radius inside the wall and one above the ground, so the ball touches
        // both. The directions go round in steps of 15 degrees.
        places.push_back(way * (ball_physics::wall_radius(way.x, way.z) - RADIUS) + DVec3(0, RADIUS, 0));
    }
    for (const DVec3& at : places) {
        stage.play.hit(DVec3(0.0), at);
        for (double t = 0; t < 15 && stage.field().play.possession < 0; t += 1.0 / 30) stage.play.step(1.0 / 30);
        EXPECT_GE(stage.field().play.possession, 0) << at.x << ", " << at.z;
    }
}

// Nobody is left but the third baseman to cover home, and the man on third goes there with him.
TEST(Fielding, NobodyRunsInsideARunner) {
    constexpr double STEP = 1.0 / 60;
    constexpr float IN_EACH_OTHER = 0.4f;  // m
    Field stage;
    LivePlay& play = stage.play;
    play.scene.rules.outs = 2;
    PosedFielder catcher;
    // Far enough behind the plate that he can't cover it himself.
    catcher.at = {-9, 0, 9};
    stage.field().take_position(slots::CATCHER, &catcher);
    const int man = play.put_on(3);
    play.hit({12, -2, -12});
    MatchFielder& third = *stage.field().actors[slots::THIRD];
    // He starts on the bag where the runner stands, so the two are in each other at first; that is
    // why the limit below isn't zero.
    third.place(Vec3(BAGS[3]));
    double together = 0;  // m that they run so
    for (double t = 0; t < 4; t += STEP) {
        play.step(STEP);
        const auto runner = play.runners.where(man);
        const bool meet = runner && glm::distance(third.world_position(), runner->position) < IN_EACH_OTHER;
        // Adds up the distance run while they overlap, not the time, so standing together costs
        // nothing.
        if (meet) together += third.speed() * STEP;
    }
    EXPECT_LT(together, 0.6);
    EXPECT_LT(glm::length(third.world_position()), 8) << "home is his to cover";
}
