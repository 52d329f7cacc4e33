// The four officials together: who gets which verdict, and when he makes the call.
#include "scripts/practice/umpire_director.h"

#include <gtest/gtest.h>

#include "engine/io/files.h"
#include "engine/scene/tree.h"
#include "engine/visual/view.h"
#include "scripts/fielding/fungo.h"
#include "support/checkout.h"

using namespace engine;
using Stage = UmpireDirector::Stage;
using Kind = UmpireDirector::Practice::Kind;

namespace {

// Feeds the umpire director a game held by the fixture and checks which official shows which
// verdict, and how soon. The director asks for that game through the function given in setup(), so
// a test changes the fields and then runs frames. Match verdicts go through call(), practice
// verdicts through the fields of game.practice, and the ends of fielding plays through the fungo's
// relayed signal. The tree isn't ticked: time passes for the director alone, in run().
constexpr double DT = 1 / 60.0;

struct Officials : testing::Test {
    Tree tree;
    Fungo* fungo;
    UmpireDirector* director;
    // Ready, but with neither match nor practice until a test puts one in.
    UmpireDirector::Game game{.ready = true};

    Officials() {
        files::set_resource_root(checkout::folder());
        View& view = tree.root().make<View>("View");
        auto& fielder = view.make<Player>("Walker");
        fungo = &view.make<Fungo>("FungoSession");
        fungo->setup(fielder);
        director = &view.add(std::make_unique<UmpireDirector>());
        director->setup(fielder, *fungo, [this] { return game; });
    }
    // The half step keeps rounding from adding a frame: 0.1 seconds are six steps, though six
    // times DT may sum to a little less.
    void run(double seconds) {
        for (double t = 0; t < seconds - DT / 2; t += DT) director->frame_step(DT);
    }
    // As the match does it.
    void call(Verdict verdict, int base) {
        // Needs a match in the game. Each call takes the next serial, so two equal verdicts in a
        // row are still two events.
        Call& last = game.match->last_call;
        last = {verdict, base, last.serial + 1};
        director->match_verdict(last);
    }
};

}  // namespace

TEST_F(Officials, ShowEachVerdictInItsTurnAndPlace) {
    game.match = UmpireDirector::Match{};
    run(0.1);
    // Serials 1 to 4. The first two are for the plate and have to queue there; the other two go to
    // one official each.
    call(Verdict::strike, 0);
    call(Verdict::strikeout, 0);
    call(Verdict::out, 2);
    call(Verdict::safe, 1);
    run(0.1);
    EXPECT_EQ(director->plate->call_kind, Verdict::none);  // he sees it first
    run(0.1);
    // The first verdict shows between 0.1 and 0.2 seconds after the call. The officials at the
    // bases don't wait for the plate's queue.
    EXPECT_EQ(director->plate->last_event, 1);
    EXPECT_EQ(director->second->call_kind, Verdict::out);
    EXPECT_EQ(director->base->call_kind, Verdict::safe);
    EXPECT_EQ(director->third->call_kind, Verdict::none);
    run(0.5);
    // Half a second later the strike still stands, with the strikeout behind it.
    EXPECT_EQ(director->plate->last_event, 1);
    // Base 4 belongs to the plate, so serial 5 queues behind 2: the strikeout shows 0.2 seconds
    // from here, the out 0.7 after that.
    call(Verdict::out, 4);  // the one who is free before his turn still waits for those before him
    run(0.2);
    EXPECT_EQ(director->plate->last_event, 2);
    run(0.7);
    EXPECT_EQ(director->plate->last_event, 5);
    EXPECT_EQ(director->plate->call_kind, Verdict::out);
}

TEST_F(Officials, CatchUpWithAMissedVerdictButNotWithTheLastMatch) {
    game.match = UmpireDirector::Match{};
    // A verdict already there when the director first sees the match is taken as old, whatever its
    // serial.
    game.match->last_call = {Verdict::out, 0, 40};
    run(0.2);
    EXPECT_EQ(director->plate->call_kind, Verdict::none);
    // Set without telling the director, who must notice the higher serial by himself.
    game.match->last_call = {Verdict::foul, 0, 41};
    run(0.2);
    EXPECT_EQ(director->plate->call_kind, Verdict::foul);

    game.match->skipping = true;
    // Serials 42 to 50 fall while the match skips. None may show afterwards, so the next one to
    // appear is 51.
    for (int pitch = 0; pitch < 9; ++pitch) call(pitch % 2 ? Verdict::ball : Verdict::strike, 0);
    game.match->skipping = false;
    run(1.4);
    EXPECT_EQ(director->plate->last_event, 41);  // what fell while time flew is over
    call(Verdict::ball, 0);
    run(0.2);
    EXPECT_EQ(director->plate->last_event, 51);
}

TEST_F(Officials, CallAPracticePitchOnceAndStandStillWhenFrozen) {
    // The reference stays good to the end, because later changes are assigned into the same
    // practice.
    auto& pitching = game.practice.emplace(UmpireDirector::Practice{.kind = Kind::pitching, .stage = Stage::windup});
    run(1);
    EXPECT_TRUE(director->plate->visible && director->plate->observing);
    EXPECT_FALSE(director->base->visible);
    pitching.stage = Stage::pitch;
    pitching.at_plate = Verdict::strike;
    // Here too he waits: nothing after 0.15 seconds, the call by 0.25.
    run(0.15);
    EXPECT_EQ(director->plate->call_kind, Verdict::none);
    run(0.1);
    EXPECT_EQ(director->plate->call_kind, Verdict::strike);
    pitching.frozen = true;
    const double age = director->plate->call_age;
    run(1);
    EXPECT_EQ(director->plate->call_age, age);
    pitching.frozen = false;
    // The verdict still stands in the practice all this time. A second call would set the age
    // back, so more than 3 shows there was one.
    run(3);
    EXPECT_GT(director->plate->call_age, 3);  // not called again
    // Replaces the whole practice, which clears the old verdict and returns to the windup, so that
    // the next pitch can be called.
    pitching = {.kind = Kind::pitching, .stage = Stage::windup};
    run(0.1);
    pitching.stage = Stage::pitch;
    pitching.at_plate = Verdict::ball;
    run(0.3);
    EXPECT_EQ(director->plate->call_kind, Verdict::ball);
}

TEST_F(Officials, ComeForThePlaysThatNeedThem) {
    run(0.1);
    EXPECT_FALSE(director->plate->visible);
    // Neither match nor practice is on, yet a play's end is called. The wild throw comes first and
    // gives safe, and the out after it changes nothing.
    fungo->relayed.emit("wild", "");
    fungo->relayed.emit("out", "");  // a play has one end
    EXPECT_EQ(director->base->call_kind, Verdict::safe);

    auto& catching = game.practice.emplace(UmpireDirector::Practice{.kind = Kind::catching});
    run(0.1);
    EXPECT_TRUE(director->plate->visible);
    EXPECT_FALSE(director->second->visible);
    // A throw on a steal brings out the official at second, while the verdict at the bases is
    // shown by base, whose earlier safe turns to out.
    catching.steal_throw = true;
    catching.stage = Stage::result;
    catching.at_bases = Verdict::out;
    run(0.1);
    EXPECT_TRUE(director->second->visible);
    EXPECT_EQ(director->base->call_kind, Verdict::out);
    // Rest sends them off and also ends the director's own frame steps.
    director->rest();
    EXPECT_FALSE(director->second->visible || director->frame_steps());
}
