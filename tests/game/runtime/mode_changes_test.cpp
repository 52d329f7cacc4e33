// From mode to mode, as build/dev/tests/tour changes does for long.
#include "support/mode_changes.h"

#include <gtest/gtest.h>

#include "scripts/ball/pitch_physics.h"
#include "scripts/fielding/hud.h"
#include "scripts/match/scripted_player.h"
#include "scripts/platform/impact_feel.h"
#include "scripts/practice/batting_practice.h"
#include "scripts/practice/catching_practice.h"
#include "scripts/practice/field_practice.h"
#include "scripts/practice/pitching_practice.h"
#include "scripts/practice/umpire_mode.h"
#include "support/patience.h"

using namespace engine;

// Goes through the modes in different orders and holds the node count and the memory of one round
// against those of a later one.
TEST(ModeChanges, NoModeLeavesAnythingToTheNext) {
    Visitor visitor;
    visitor.enter_lobby();
    ModeChanges changes(visitor);
    const auto expect_clean = [](const std::vector<std::string>& faults) {
        for (const std::string& fault : faults) ADD_FAILURE() << fault;
    };
    const auto go_round = [&](int stride) {                // each mode comes after another one than before
        // With 7 modes and a stride of 5 the order is 0, 5, 3, 1, 6, 4, 2: each comes once, but
        // after another one than with a stride of 1.
        for (size_t i = 0; i < changes.modes(); ++i) {
            expect_clean(changes.enter(i * size_t(stride) % changes.modes(), 60));
            // Going home after every second mode only tries both ways: through the lobby, and
            // straight from one mode into the next.
            if (i % 2 == 0) expect_clean(changes.go_home());
        }
        // Each round ends with the same mode and then at home, whatever its stride, so that the
        // node counts can be compared.
        changes.enter(0, 60);                              // some keep their men until the next one comes
        changes.go_home();
        return changes.held().nodes;
    };
    // The count of this first round is dropped, since what is made once at first use would look
    // like something left over.
    go_round(1);
    const int64_t nodes = go_round(1);
    // A stride that divides the number of modes would come back to the same few. With 15 modes, 5
    // divides and is passed over, and 7 is taken.
    int stride = 5;
    while (changes.modes() % size_t(stride) == 0) stride += 2;
    EXPECT_EQ(go_round(stride), nodes);

    // Both readings of the memory are taken right after such a visit, so that they compare like
    // with like; one megabyte of growth is let through.
    changes.see_another_park();
    const double megabytes = changes.held().in_use;
    go_round(1);
    changes.see_another_park();
    EXPECT_LT(changes.held().in_use, megabytes + 1);
}

// Goes through each mode with the back key, the escape key and the buttons of the pause page, and
// at last asks the same of the lobby.
TEST(ModeChanges, TheBackKeyPausesWhateverIsPlayedAndTheWaysOnAndOutCanBePressed) {
    Visitor visitor;
    visitor.enter_lobby();
    ModeChanges changes(visitor);
    const Stadium& stadium = *visitor.stadium;
    // A practice tells by itself whether it is paused; where there is none, the match does, by
    // being frozen.
    const auto stands = [&] { return stadium.practice() ? stadium.practice()->paused() : stadium.demo_match->frozen; };
    const auto back = [&] {
        visitor.tree.back_requested.emit();
        visitor.step(2);
    };
    // Stops at the first text that could be pressed, so one call presses one button at most. The
    // texts are a choice because the modes word the same button differently.
    const auto press_one = [&](std::initializer_list<const char*> texts) {
        return std::ranges::any_of(texts, [&](const char* text) { return visitor.press(text); });
    };
    for (size_t mode = 0; mode < changes.modes(); ++mode) {
        SCOPED_TRACE(changes.name(mode));
        changes.enter(mode, 60);
        if (changes.name(mode) == "free roam") continue;   // has its way out on the screen
        EXPECT_FALSE(stands());
        // The second round is the point: back must leave a paused mode paused and not switch it on
        // again.
        for (int i = 0; i < 2; ++i) {
            back();
            EXPECT_TRUE(stands()) << "a thumb that strokes it twice starts no play";
        }
        EXPECT_TRUE(press_one({"경기 계속", "계속 훈련", "계속하기"}));
        EXPECT_FALSE(stands());
        back();
        // Unlike back, escape is expected to go both ways, so here it ends the pause that back
        // began.
        InputEvent escape = InputEvent::key_press(Key::escape);
        visitor.tree.send(escape);
        visitor.step(2);
        EXPECT_FALSE(stands()) << "a computer's key, pressed by somebody at the controls";
        back();
        EXPECT_TRUE(press_one({"로비로", "훈련장으로 나가기", "메인으로"}));
        // After the way out some page has to be open, whichever it is.
        EXPECT_NE(visitor.page(), "");
    }
    changes.go_home();
    back();
    // The press comes first and the question is looked at after it, so this checks that the button
    // has closed it.
    EXPECT_TRUE(visitor.press("계속") && !stadium.demo_menu->asks());
}

namespace {

// Being a visitor itself, the fixture lets the tests call its steps directly, and starts each of
// them in the lobby with the course skipped.
struct AtHisGame : testing::Test, Visitor {
    using Kind = destination::SkillPractice::Kind;
    AtHisGame() {
        enter_lobby();
        skip_course();
    }
    void go(const Destination& where) {
        stadium->routes.go(where);
        step();
    }
    // Call it only after going to that practice: the cast throws std::bad_cast when another kind
    // is open.
    template <class Practice> Practice& practice() { return dynamic_cast<Practice&>(*stadium->practice()); }
    // The condition is asked before each step, so one that holds already takes no step. It may
    // also act each time, as the tests of the mitt and the throw do.
    template <class Holds> void until(const Holds& holds) {
        for (Patience wait(3000); wait(!holds());) step();
    }
    // Whoever has his body and his rigs meanwhile leaves in them what he likes.
    void others_play() {
        // A match and the way home come first, and then the shared rigs are filled with values
        // that the user never chose.
        go(destination::Match{"C"});
        step(30);
        stadium->routes.home();
        Pitching& pitching = *stadium->pitching;
        // The cast assigns only the part that holds the choices and leaves the rest of the rig
        // alone, which is why the stamina is set on its own line. The catching tally below is done
        // in the same way.
        static_cast<PitchChoices&>(pitching) = {.aim = {-0.4, 0.3}, .kind = 1};
        pitching.stamina = 7;
        stadium->batting->swing_strength = 0.1;
        stadium->batting->pitcher->delivery_style = 0;
        static_cast<CatchingTally&>(*stadium->catching) = {.caught = 70, .blocked_count = 70};
        stadium->fungo->stats = {.caught = 70, .total = 70};
        stadium->fungo->stats_throw = {};
        stadium->fungo->rng.reseed(70);
        stadium->hud->show_texts(true);
    }
};

}  // namespace

// Each entry makes a choice, lets others spoil the rigs, comes back to the same place and expects
// to read the same numbers.
TEST_F(AtHisGame, WhatHeChoseAndCountedIsThereAgain) {
    using Choice = std::vector<double>;
    // The two functions belong together: what one changes, the other must show, or the entry fails
    // before the others have played.
    struct Lasting {
        const char* what;
        Destination where;
        std::function<void()> choose;
        std::function<Choice()> now;
    };
    const auto pitch = [&] {
        const Pitching& rig = *stadium->pitching;
        // Flags, indices and positions all become doubles, so that one comparison of two lists
        // serves every entry.
        return Choice{double(rig.full), double(rig.kind), rig.aim.x, rig.aim.y};
    };
    const Lasting all[] = {
        {"how hard he swings", destination::SkillPractice{Kind::batting},
         [&] { stadium->batting->set_swing_strength(0.9); }, [&] { return Choice{stadium->batting->swing_strength}; }},
        {"his pitches in practice", destination::SkillPractice{Kind::pitching},
         [&] {
             Pitching& rig = *stadium->pitching;
             rig.select_effort(true);
             rig.select_kind(2);
             rig.set_aim({0.5, 0.4});
             practice<PitchingPractice>().begin();
             until([&] { return practice<PitchingPractice>().total == 1; });
         },
         [&] {
             Choice now = pitch();
             // Rounded because the lists are compared exactly, and a small change of stamina on
             // the way back would count as a loss.
             now.push_back(std::round(stadium->pitching->stamina));
             now.push_back(practice<PitchingPractice>().total);
             return now;
         }},
        {"his effort in a match", destination::Match{"P"}, [&] { stadium->pitching->select_effort(true); }, pitch},
        {"his pitches at bat", destination::SkillPractice{Kind::batting},
         [&] {
             practice<BattingPractice>().next_pitch();
             until([&] { return stadium->batting->phase == Batting::Phase::result; });
         },
         [&] { return Choice{double(practice<BattingPractice>().total)}; }},
        {"what he catches", destination::SkillPractice{Kind::catching},
         [&] {
             auto& mine = practice<CatchingPractice>();
             mine.cycle_style();
             mine.cycle_base();
             mine.next_pitch();
             until([&] { return mine.over(); });
             // Comes after the pitch is over, so the chosen drill and the counted pitch have to
             // last side by side.
             mine.cycle_drill();
         },
         [&] {
             const auto& mine = practice<CatchingPractice>();
             const Catching& rig = mine.rig;
             // The sum covers a ball caught, blocked or missed, so the entry needn't know how the
             // pitch ends.
             return Choice{double(mine.drill), double(mine.base()), double(mine.underhand()),
                           double(rig.caught + rig.blocked_count + rig.missed)};
         }},
        {"his best as an umpire", destination::SkillPractice{Kind::umpire},
         [&] {
             auto& mine = practice<UmpireMode>();
             until([&] { return mine.can_call(); });
             // Calls what the pitch really was, since the best is expected to have changed by this
             // one call.
             mine.call_pitch(mine.rig.pitch.strike);
         },
         [&] { return Choice{double(practice<UmpireMode>().best)}; }},
        {"free roam", destination::FreeRoam{},
         [&] {
             stadium->hud->screen_button->fire();
             stadium->fungo->start();
             until([&] { return stadium->fungo->stats.total == 1; });
         },
         [&] {
             const Fungo& fungo = *stadium->fungo;
             // The state of the random numbers is compared too, so that the balls to come go on
             // from where they were.
             return Choice{double(stadium->hud->ui_visible), double(fungo.stats.total), double(fungo.stats.caught),
                           double(fungo.rng.state())};
         }},
    };
    // The entries share one stadium and run in this order, so a later one finds what earlier ones
    // chose; that is why each reads its own state before it chooses.
    for (const Lasting& one : all) {
        SCOPED_TRACE(one.what);
        go(one.where);
        const Choice before = one.now();
        one.choose();
        const Choice chosen = one.now();
        // Without this a choice that does nothing would pass, as the same numbers would be there
        // before and after.
        EXPECT_NE(chosen, before);
        others_play();
        go(one.where);
        EXPECT_EQ(one.now(), chosen);
    }
    go(destination::Match{"SS"});
    // The first entry chose 0.9 and each round of the others put 0.1 on the rig, so entering a
    // match must have brought his own back.
    EXPECT_EQ(stadium->batting->swing_strength, 0.9) << "the same bat";
}

TEST_F(AtHisGame, NoDrillCountsInFreeRoamAndNoPitcherKeepsAnothersDelivery) {
    go(destination::FieldDrill{.kind = DrillKind::grounder});
    practice<FieldPractice>().press();
    // One counted ball is needed first, else the zero in free roam would prove nothing.
    until([&] { return stadium->fungo->stats.total > 0; });
    go(destination::FreeRoam{});
    EXPECT_EQ(stadium->fungo->stats.total, 0);
    go(destination::SkillPractice{Kind::catching});
    // Changes the style in the catching practice, so that the 0 expected in the match isn't just
    // what was there before.
    practice<CatchingPractice>().cycle_style();
    go(destination::Match{"SS"});
    EXPECT_EQ(stadium->batting->pitcher->delivery_style, 0);
}

TEST_F(AtHisGame, FeelsTheBallInTheMittAndAsItLeavesHisHand) {
    const ImpactFeel& feel = *stadium->impact_feel;
    go(destination::SkillPractice{Kind::catching});
    Catching& rig = *stadium->catching;
    practice<CatchingPractice>().next_pitch(DVec2(0, 0.9));
    until([&] {
        // Once the ball is no longer incoming only a held one ends the wait; a missed one goes on
        // to the end of the patience and fails below.
        if (rig.phase != Catching::Phase::incoming) return rig.phase == Catching::Phase::held;
        // Worked out anew before each step, because the pocket moves with the body and so does the
        // plane in which the ball must be met.
        const float plane = rig.body->pocket_world().z;
        rig.aim = Vec2(DVec2(pitch_physics::crossing_state(stadium->batting->ball->state, plane).point));
        return false;
    });
    EXPECT_LT(feel.velocity.y, -0.1f);

    go(destination::Situation{"double_play"});
    DemoMatch& match = *stadium->demo_match;
    ScriptedPlayer hands(match, 1, ScriptedPlayer::skill_for("double_play"));
    bool threw = false;
    stadium->walker->throw_released.connect(*stadium, [&](const Vec3&, const Vec3&) { threw = true; });
    until([&] {
        // The player acts only until the ball has left the hand, and the feel is read before
        // another step can wear it down.
        if (!threw) hands.step(DT);
        return threw;
    });
    EXPECT_GT(feel.velocity.x, 0.1f);
}

TEST_F(AtHisGame, WearsWhatHeBoughtWhereverHeIs) {
    DemoProfile& profile = *stadium->demo_profile;
    profile.add_diamonds(200);
    // Equipping is tried only after the purchase went well, and without both there is nothing to
    // look for on the body.
    ASSERT_TRUE(profile.shop_buy("wrist_short").ok && profile.shop_equip("wrist_short").ok);
    go(destination::FreeRoam{});
    // The whole figure and the separate arms are different models, and both must wear it; the
    // casts give the list one type.
    for (const Node* body : {static_cast<const Node*>(stadium->walker->avatar()),
                             static_cast<const Node*>(stadium->walker->arms_model)})
        EXPECT_TRUE(body->find("Gear0240_wrist_Forearm.R"));
}
