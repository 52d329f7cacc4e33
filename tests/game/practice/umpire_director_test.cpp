// The four officials together: who gets which verdict, and when he makes the call.
#include "scripts/practice/umpire_director.h"

#include <gtest/gtest.h>

#include "engine/io/files.h"
#include "engine/scene/tree.h"
#include "engine/visual/view.h"
#include "scripts/fielding/fungo.h"

using namespace engine;
using Stage = UmpireDirector::Stage;
using Kind = UmpireDirector::Practice::Kind;

namespace {

constexpr double DT = 1 / 60.0;

struct Officials : testing::Test {
    Tree tree;
    Fungo* fungo;
    UmpireDirector* director;
    UmpireDirector::Game game{.ready = true};

    Officials() {
        files::set_resource_root(SOURCE_DIR);
        View& view = tree.root().make<View>("View");
        auto& fielder = view.make<Player>("Walker");
        fungo = &view.make<Fungo>("FungoSession");
        fungo->setup(fielder);
        director = &view.add(std::make_unique<UmpireDirector>());
        director->setup(fielder, *fungo, [this] { return game; });
    }
    void run(double seconds) {
        for (double t = 0; t < seconds - DT / 2; t += DT) director->frame_step(DT);
    }
    // As the match does it.
    void call(const char* value, int base) {
        game.match->last_call = value;
        game.match->call_base = base;
        director->match_verdict(value, base, ++game.match->call_serial);
    }
};

}  // namespace

TEST_F(Officials, ShowEachVerdictInItsTurnAndPlace) {
    game.match.emplace();
    run(0.1);
    call("strike", 0);
    call("strikeout", 0);
    call("out", 2);
    call("safe", 1);
    call("score", 4);
    run(0.1);
    EXPECT_EQ(director->plate->call_kind, UmpireCall::none);  // he sees it first
    run(0.1);
    EXPECT_EQ(director->plate->last_event, 1);
    EXPECT_EQ(director->second->call_kind, UmpireCall::out);
    EXPECT_EQ(director->base->call_kind, UmpireCall::safe);
    EXPECT_EQ(director->third->call_kind, UmpireCall::none);
    run(0.5);
    EXPECT_EQ(director->plate->last_event, 1);
    call("out", 4);  // the one who is free before his turn still waits for those before him
    run(0.2);
    EXPECT_EQ(director->plate->last_event, 2);
    run(0.7);
    EXPECT_EQ(director->plate->last_event, 6);
    EXPECT_EQ(director->plate->call_kind, UmpireCall::out);
}

TEST_F(Officials, CatchUpWithAMissedVerdictButNotWithTheLastMatch) {
    game.match.emplace();
    game.match->last_call = "out";
    game.match->call_serial = 40;
    run(0.2);
    EXPECT_EQ(director->plate->call_kind, UmpireCall::none);
    game.match->last_call = "foul";
    game.match->call_serial = 41;
    run(0.2);
    EXPECT_EQ(director->plate->call_kind, UmpireCall::foul);

    game.match->skipping = true;
    for (int pitch = 0; pitch < 9; ++pitch) call(pitch % 2 ? "ball" : "strike", 0);
    game.match->skipping = false;
    run(1.4);
    EXPECT_EQ(director->plate->last_event, 41);  // what fell while time flew is over
    call("ball", 0);
    run(0.2);
    EXPECT_EQ(director->plate->last_event, 51);
}

TEST_F(Officials, CallAPracticePitchOnceAndStandStillWhenFrozen) {
    auto& pitching = game.practice.emplace(UmpireDirector::Practice{.kind = Kind::pitching, .stage = Stage::windup});
    run(1);
    EXPECT_TRUE(director->plate->visible && director->plate->observing);
    EXPECT_FALSE(director->base->visible);
    pitching.stage = Stage::pitch;
    pitching.strike = true;
    run(0.15);
    EXPECT_EQ(director->plate->call_kind, UmpireCall::none);
    run(0.1);
    EXPECT_EQ(director->plate->call_kind, UmpireCall::strike);
    pitching.frozen = true;
    const double age = director->plate->call_age;
    run(1);
    EXPECT_EQ(director->plate->call_age, age);
    pitching.frozen = false;
    run(3);
    EXPECT_GT(director->plate->call_age, 3);  // not called again
    pitching = {.kind = Kind::pitching, .stage = Stage::windup};
    run(0.1);
    pitching.stage = Stage::pitch;
    pitching.strike = false;
    run(0.3);
    EXPECT_EQ(director->plate->call_kind, UmpireCall::ball);
}

TEST_F(Officials, ComeForThePlaysThatNeedThem) {
    run(0.1);
    EXPECT_FALSE(director->plate->visible);
    fungo->relayed.emit("wild", "");
    fungo->relayed.emit("out", "");  // a play has one end
    EXPECT_EQ(director->base->call_kind, UmpireCall::safe);

    auto& catching = game.practice.emplace(UmpireDirector::Practice{.kind = Kind::catching});
    run(0.1);
    EXPECT_TRUE(director->plate->visible);
    EXPECT_FALSE(director->second->visible);
    catching.steal_throw = true;
    catching.stage = Stage::result;
    catching.result = "도루 아웃!";
    run(0.1);
    EXPECT_TRUE(director->second->visible);
    EXPECT_EQ(director->base->call_kind, UmpireCall::out);
    director->rest();
    EXPECT_FALSE(director->second->visible || director->frame_steps());
}
