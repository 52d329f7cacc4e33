/*
 * Checks which throw a fielder chooses, how it flies and what outs come of it. The first tests ask
 * FieldThrows directly: worth puts a number on a choice, and choose picks one for runners placed
 * by hand. The later ones let LivePlay run from the hit and read the outs, the throws and where
 * the batter ended. Two put a person in the field, who moves as the test says, to see that the
 * ball goes to him when it should. Where timing matters, the play is repeated at 30, 60 and 120
 * steps a second.
 */
#include "scripts/defence/field_throws.h"

#include <gtest/gtest.h>

#include "engine/io/files.h"
#include "engine/scene/tree.h"
#include "scripts/ball/flat.h"
#include "scripts/defence/baserunning_read.h"
#include "scripts/referee/slots.h"
#include "support/checkout.h"
#include "support/live_play.h"
#include "support/patience.h"
#include "support/posed_fielder.h"

using namespace engine;

namespace {

using slots::SECOND, slots::SHORT, slots::CENTRE;

// The play in a world of its own.
struct Field {
    Tree tree;
    LivePlay play;
    // The tree has to exist, and the resource root has to be set, before LivePlay is built in it.
    explicit Field(int outs = 0) : play((files::set_resource_root(checkout::folder()), tree.root()), outs) {}
};

TEST(Throws, TheBestOutIsPlayed) {
    const ThrowChoice force{.base = 2, .forced = true, .margin = 0.5}, tag{.base = 3, .margin = 0.5};
    // With the same margin the force is worth 1.6 more than the tag, 2.65 against 1.05.
    EXPECT_NEAR(FieldThrows::worth(force, 2), 2.65, 1e-9);
    EXPECT_NEAR(FieldThrows::worth(tag, 2), 1.05, 1e-9);
    EXPECT_GT(FieldThrows::worth({.base = 1, .appeal = true, .margin = 0.5}, 0), FieldThrows::worth(force, 0));
    const ThrowChoice at_third{.base = 3, .forced = true, .margin = 0.5};  // two are turned by way of second
    EXPECT_GT(FieldThrows::worth(force, 0), FieldThrows::worth(at_third, 0));
    // A runner who is as good as there is hardly worth a try.
    const ThrowChoice late{.base = 2, .forced = true, .margin = -1}, in_time{.base = 1, .forced = true};
    EXPECT_LT(FieldThrows::worth(late, 0), FieldThrows::worth(in_time, 0) - 2);
}

// Runners are forced to second and third. The one to third falls back: from when on is he the better out?
double lead_at_which_third_is_played(bool winds_up) {
    // Returns by how much third is worth more than second at the moment the choice changes.
    // Without a wind-up that is about nothing; with one, third has to be better by some 0.38
    // first.
    Field field;
    LivePlay& play = field.play;
    const int to_third = play.put_on(2), to_second = play.put_on(1);
    const int batter = play.hit({0, 0, -1});
    auto& bodies = play.runners.ai_runners;
    const auto put = [&](int id, int from, double share) {
        // A share of 0.69 from first puts him 69 hundredths of the way to second.
        bodies.at(id).body->set_world_position(Vec3(lerp(BAGS[size_t(from)], BAGS[size_t(from) + 1], share)));
    };
    put(batter, 0, 0.9);
    put(to_second, 1, 0.69);
    put(to_third, 2, 0.9);
    play.field.receive(SHORT, false);
    play.field.play.gather = 1;
    // One step with the ball in hand starts the wind-up for the throw that he favours now; the
    // runner to third is moved only after that.
    if (winds_up) play.field.throws.advance_holder(1.0 / 60);
    const ThrowChoice second = play.field.throws.choose();
    EXPECT_EQ(second.base, 2);
    // He is taken back by half a hundredth of the way at a time, which makes third an easier out
    // at each step, until it is chosen.
    for (double share = 0.9; share > 0; share -= 0.005) {
        put(to_third, 2, share);
        const ThrowChoice choice = play.field.throws.choose();
        if (choice.base == 3) return FieldThrows::worth(choice, 0) - FieldThrows::worth(second, 0);
    }
    // Third was never chosen; no expected value is near this, so the test fails.
    return INFINITY;
}

TEST(Throws, AWindUpIsKeptUnlessAnotherOutIsMuchBetter) {
    EXPECT_NEAR(lead_at_which_third_is_played(false), 0.0, 0.06);
    EXPECT_NEAR(lead_at_which_third_is_played(true), 0.38, 0.03);
}

// Any throw to a computer fielder who has to get there himself.
struct Flight {
    bool caught = false;
    double late = 0;  // s after the planned instant
};
// Launches the throw itself, past any choice or wind-up, so that only the flight and the
// receiver's run are measured.
Flight fly(double dt, const Vec3& from, int thrower, int base) {
    Field field;
    LivePlay& play = field.play;
    MatchField& defence = play.field;
    play.hit({0, 0, -1});
    // He is placed before he receives, so that he has the ball at the spot it is thrown from.
    defence.actors[size_t(thrower)]->place(from);
    defence.receive(thrower, false);
    const int receiver = defence.throws.receiver_for(base);
    const Vec3 hand = from + Vec3(0.2f, 1.8f, 0);
    const double distance = glm::distance(hand, Vec3(BAGS[size_t(base)]));
    defence.throws.launch_throw({hand, receiver, base, baserunning_read::throw_speed(distance, thrower >= 6), {}, {}});
    // Read straight after the launch, before the age moves on, as the duration counts from there.
    const double arrives = play.scene.age + defence.play.throw_duration;
    for (Patience wait; wait(defence.play.throwing);) play.step(dt);
    // Negative when the ball is caught ahead of the plan; the test allows 0.03 s either way.
    return {defence.holds(receiver), defence.play.last_catch.time - arrives};
}

TEST(Throws, OfEveryDistanceArriveAtAnyRate) {
    Random any(7);
    for (int i = 0; i < 40; ++i) {
        const int base = int(any.integer(1, 4));
        const bool deep = i % 2;
        // Odd throws come from 55 to 95 m out and up to 40 m aside, even ones from 8 to 35 m and
        // up to 18 m aside.
        const double out = deep ? any.range(55, 95) : any.range(8, 35), aside = any.range(-1, 1) * (deep ? 40 : 18);
        const Vec3 from(float(aside), 0, -float(out));
        for (const int rate : {30, 60, 120}) {
            const Flight flight = fly(1.0 / rate, from, deep ? CENTRE : SHORT, base);
            EXPECT_TRUE(flight.caught) << from.x << " " << from.z << " to " << base << " at " << rate;
            EXPECT_NEAR(flight.late, 0, 0.03);
        }
    }
}

// Six, four, three: a hard grounder and one of the slower men at bat.
TEST(Throws, TurnADoublePlay) {
    for (const int rate : {30, 60, 120}) {
        Field field;
        LivePlay& play = field.play;
        const int first = play.put_on(1), batter = play.hit({-17.6, -3.6, -37.8});
        // Set after the hit, as the batter is a runner only from then on.
        play.runners.ai_runners.at(batter).body->top_speed = 7.15;
        play.play(1.0 / rate);
        const std::vector<RuledFact> outs = play.outs();
        // Stops here if the count is wrong, as the lines below read both outs by index.
        ASSERT_EQ(outs.size(), 2u) << rate;
        EXPECT_EQ(outs[0].runner, first);
        EXPECT_EQ(outs[0].reason, OutReason::force);
        EXPECT_EQ(outs[0].fact.fielder, SECOND);
        EXPECT_EQ(outs[1].runner, batter);
        EXPECT_EQ(outs[1].reason, OutReason::batter_before_first);
        EXPECT_EQ(outs[1].fact.time, play.field.play.last_catch.time);  // his foot was on the bag before the ball came
    }
}

// One, four, three: however fast it comes back to the pitcher, and whichever side of him.
TEST(Throws, TurnEveryComebackerIntoTwoOuts) {
    for (int i = 0; i < 24; ++i) {
        Field field;
        LivePlay& play = field.play;
        play.put_on(1);
        // From -2.4 to 2.2 across, with three downward speeds and ten forward ones mixed. Ball 4
        // gets -1.6, -4.5 and -34, as 28 % 10 is 8.
        play.hit({-2.4 + 0.2 * i, -3.5 - i % 3, -26.0 - i * 7 % 10});
        play.play(1.0 / 60);
        EXPECT_EQ(play.outs().size(), 2u) << i;
        // Two outs with more or fewer throws would not be the play that is meant.
        EXPECT_EQ(play.field.play.throw_count, 2) << i;
    }
}

TEST(Throws, FromTheOutfieldGoAheadOfWhoRuns) {
    const struct {
        const char* what;
        std::vector<int> on;
        int outs;
        DVec3 hit;
        int base;     // to which the first throw goes
        int batter;   // where he ends, 0 out
    } cases[] = {
        {"a single", {}, 0, {1.1, 8.3, -31.1}, 2, 1},
        {"a single with a man on first", {1}, 0, {1.1, 8.3, -31.1}, 2, 1},
        {"a single with a man on second", {2}, 2, {9.2, 9.1, -28.3}, HOME, 1},
        {"a ball between the outfielders", {}, 0, {-9.5, 13.6, -38.2}, 3, 2},
        {"a fly with a man on first, who is back long before", {1}, 0, {3.2, 14.1, -36.7}, 2, 0},
        {"a fly with a man on third, who goes home", {3}, 0, {3.2, 14.1, -36.7}, HOME, 0},
    };
    for (const auto& c : cases) {
        Field field(c.outs);
        LivePlay& play = field.play;
        for (const int base : c.on) play.put_on(base);
        const int batter = play.hit(c.hit);
        int first = 0;
        play.each_step = [&] {
            // Zero means no throw yet, so later throws in the same play don't overwrite the first.
            if (first == 0 && play.field.play.throwing) first = play.field.play.throw_base;
        };
        play.play();
        const RunnerRecord& man = *play.scene.rules.runner(batter);
        EXPECT_EQ(first, c.base) << c.what;
        // An out counts as 0 whatever base his record still names.
        EXPECT_EQ(man.out ? 0 : man.base, c.batter) << c.what;
    }
}

// He covers second from his own place, and may be there a moment after the ball.
TEST(Throws, AUserOnHisWayToTheBagGetsTheBallThere) {
    constexpr double STEP = 1.0 / 60;
    constexpr float RUNS = 5;  // m/s
    Field field;
    LivePlay& play = field.play;
    play.put_on(1);
    play.hit({0, 0, -1});
    PosedFielder user;
    const Vec3 bag(BAGS[2]), from = bag + Vec3(6, 0, 5);
    play.scene.user_position = SECOND;
    play.field.take_position(SECOND, &user);
    play.field.receive(SHORT, false);
    user.at = from;
    const auto run = [&](double seconds) {
        const Vec3 way = bag - user.at;
        // The share is cut at 1 so that he stops on the bag, and the length is kept from zero for
        // when he is there already.
        user.at += way * std::min(1.0f, RUNS * float(seconds) / std::max(glm::length(way), 0.01f));
        user.glove = user.at + Vec3(0, 1.2f, 0);
    };
    for (Patience wait; wait(!play.field.play.throwing);) {
        // He moves before the play does, so the field sees him where he is in this step.
        run(STEP);
        play.step(STEP);
    }
    // Moves him on by the whole flight at once, to where he will be when the ball arrives.
    run(play.field.play.throw_duration);
    // He must still be short of the bag, or a throw to the bag itself would pass too. The target
    // is then compared on the ground, without its height.
    EXPECT_GT(glm::distance(user.at, bag), 0.7f);
    EXPECT_LT(glm::distance(flat(play.field.play.throw_target), flat(user.at)), 0.4f);
}

TEST(Throws, AUserGetsTheBallThatHeCallsFor) {
    const struct {
        const char* what;
        Vec3 user;
        double batter;       // share of his way to first
        const char* answer;  // that the user reads
        bool thrown;
    } cases[] = {
        {"nothing at stake", {0, 0, -45}, 1, "송구 온다!", true},
        {"an out to be made", {0, 0, -45}, 0.2, "아웃 플레이 우선", false},
        {"too far away", {40, 0, -70}, 1, "송구받을 거리로 이동하세요", false},
    };
    for (const auto& c : cases) {
        Field field;
        LivePlay& play = field.play;
        PosedFielder user;
        user.at = c.user;
        user.glove = c.user + Vec3(0, 1.2f, 0);
        const int batter = play.hit({0, 0, -1});
        // Home is the origin, so a share of first base's position is that share of the way there.
        play.runners.ai_runners.at(batter).body->set_world_position(Vec3(BAGS[1] * c.batter));
        // Being at the bag isn't enough: the touch has to be reported, or the batter could still
        // be put out at first.
        if (c.batter == 1) play.scene.facts.report({.kind = FieldFact::Kind::touch, .runner = batter, .base = 1});
        play.scene.user_position = CENTRE;
        play.field.take_position(CENTRE, &user);
        play.field.receive(SHORT, false);
        std::string answer;
        // Connected before the call, since the answer comes as a message.
        play.field.message.connect([&](const char* text, double) { answer = text; });
        // The call is accepted in each of the three cases; whether he gets the ball shows in the
        // message and in the throw.
        EXPECT_TRUE(play.field.throws.request_ball());
        EXPECT_FALSE(play.field.throws.can_request_ball()) << "one call is enough";
        // A second and a half for the holder to throw; a throw to somebody else ends the wait too,
        // which is why the receiver is checked.
        for (int i = 0; i < 90 && !play.field.play.throwing; ++i) play.step(1.0 / 60);
        EXPECT_EQ(play.field.play.throwing && play.field.play.receiver == CENTRE, c.thrown) << c.what;
        EXPECT_EQ(answer, c.answer) << c.what;
    }
}

}  // namespace
