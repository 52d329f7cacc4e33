/*
 * Checks how reported facts of a play, such as touches, catches and tags, become outs. Between
 * open() and rule() facts are collected and then ruled on by their time, whatever the order of the
 * reports; outside a step a fact is ruled on at once. Rulings reach the listener in ruled, which
 * may itself report more or drop the rest. The questions about exposed or leaving runners also
 * count facts that still wait.
 */
#include "scripts/referee/field_facts.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

using Kind = FieldFact::Kind;

// A play with men on the given bases, the batter running. Runners are named by the base from which they started; 0 is
// the batter.
struct Play {
    // Must stay above facts, which is built from it.
    MatchRules rules;
    FieldFacts facts{rules};
    // Runner ids by starting base, with the batter at 0 and -1 where nobody stands.
    std::array<int, 4> men{-1, -1, -1, -1};
    std::vector<RuledFact> told;

    explicit Play(const std::vector<int>& occupied) {
        // Even with three men on, the six touches end at 0.06, well before the times used in the
        // cases.
        double clock = 0;
        // This needs the bases in rising order. The man for third goes first, so nobody has to
        // pass a runner ahead of him.
        for (auto base = occupied.rbegin(); base != occupied.rend(); ++base) {  // the lead man first
            rules.begin_pitch();
            const int id = men[size_t(*base)] = rules.start_live_ball();
            for (int touched = 1; touched <= *base; ++touched) rules.touch_base(id, touched, clock += 0.01);
            rules.end_play();
        }
        rules.begin_pitch();
        men[0] = rules.start_live_ball();
        // The listener keeps a pointer to this object, so a Play must not be copied or moved.
        facts.ruled = [this](const RuledFact& fact) { told.push_back(fact); };
    }
    // Turns a starting base into the id given by the rules; a fact without a runner stays negative
    // and is left alone.
    FieldFact with_id(FieldFact fact) const {
        if (fact.runner >= 0) fact.runner = men[size_t(fact.runner)];
        return fact;
    }
};

FieldFact touch(int from, int base, double time) {
    return {.kind = Kind::touch, .time = time, .runner = from, .base = base};
}
FieldFact leave(int from, double time) { return {.kind = Kind::leave, .time = time, .runner = from}; }
FieldFact caught(double time) { return {.kind = Kind::fly, .time = time}; }
// A held_since later than time says that the ball was not yet in hand at that instant. The default
// of 0 lies before all times in the cases.
FieldFact ball_at(int base, double time, double since = 0) {
    return {.kind = Kind::base_possession, .time = time, .base = base, .held_since = since};
}
FieldFact tagged(int from, double time, double since = 0) {
    return {.kind = Kind::out, .time = time, .runner = from, .held_since = since};
}
FieldFact guard(int from, bool is_protected, double time) {
    return {.kind = Kind::protection, .time = time, .runner = from, .is_protected = is_protected};
}

// The outs are named by starting base and listed in the order in which they are ruled.
struct Case {
    const char* what;
    std::vector<int> occupied;
    std::vector<FieldFact> before;  // earlier in the play
    std::vector<FieldFact> step;    // all of one step
    std::vector<std::pair<int, OutReason>> outs;
};

// The same facts come to the same outs, whoever reports first.
TEST(FieldFacts, TheInstantDecidesAndNotWhoReportsFirst) {
    using enum OutReason;
    // Brackets the tolerance: 9 microseconds apart still counts as the same instant, 20 does not.
    constexpr double AT = 10, AFTER = AT + 0.00002, TIED = AT + 0.000009;
    // With a man on first, a ball at second at 10 and a catch at TIED leave one out, as the catch
    // lifts the force. With the catch at AFTER the force came first, and both men are out.
    const std::vector<Case> cases = {
        {"foot and ball at once: safe", {}, {}, {ball_at(1, AT), touch(0, 1, TIED)}, {}},
        {"the ball was there first", {}, {}, {ball_at(1, AT), touch(0, 1, AFTER)}, {{0, batter_before_first}}},
        {"force at second", {1}, {}, {ball_at(2, AT), touch(1, 2, AFTER)}, {{1, force}}},
        {"foot on the bag, ball not yet in hand", {1}, {}, {ball_at(2, AT, AFTER), touch(1, 2, AT + 1)}, {}},
        {"a caught fly lifts the force", {1}, {}, {ball_at(2, AT), caught(TIED)}, {{0, fly}}},
        {"and the force comes before it", {1}, {}, {ball_at(2, AT), caught(AFTER)}, {{1, force}, {0, fly}}},
        {"who went too early must be back", {1}, {leave(1, 9)}, {ball_at(1, AT), caught(AT)},
         {{0, fly}, {1, appeal_tagup}}},
        {"who goes with the catch may go", {3}, {}, {leave(3, AT), caught(TIED), ball_at(3, AFTER)}, {{0, fly}}},
        {"tagged in the instant of leaving: safe", {2}, {}, {leave(2, AT), tagged(2, TIED)}, {}},
        {"tagged before he leaves", {2}, {}, {leave(2, AFTER), tagged(2, AT)}, {}},
        {"tagged off the bag", {2}, {leave(2, 9)}, {tagged(2, AT), touch(2, 3, AFTER)}, {{2, tag}}},
        {"his foot beats the tag", {2}, {leave(2, 9)}, {tagged(2, AT), touch(2, 3, TIED)}, {}},
        {"tagged with an empty glove", {2}, {leave(2, 9)}, {tagged(2, AT, AFTER)}, {}},
        {"over first and free", {}, {touch(0, 1, 8), leave(0, 9)}, {tagged(0, AT)}, {}},
        {"over first and on to second", {}, {touch(0, 1, 8), leave(0, 9)}, {tagged(0, AT), guard(0, false, TIED)},
         {{0, tag}}},
        {"one ball puts one man out", {1}, {touch(1, 3, 8), touch(0, 1, 8), touch(0, 3, 9)}, {ball_at(2, AT)},
         {{1, force}}},
        {"a run is taken back where he missed a base", {2}, {touch(2, 4, 8)}, {ball_at(3, AT)}, {{2, appeal_missed}}},
        {"forced home, scored, but never at second", {1, 2, 3}, {touch(1, 4, 8)}, {ball_at(2, AT)},
         {{1, appeal_missed}}},
    };
    for (const Case& one : cases) {
        for (const bool reversed : {false, true}) {
            SCOPED_TRACE(std::string(one.what) + (reversed ? ", reversed" : ""));
            Play play(one.occupied);
            // No step is open yet, so these are ruled on at once; told is cleared afterwards so
            // that it holds the rulings of the step alone.
            for (const FieldFact& fact : one.before) play.facts.report(play.with_id(fact));
            std::vector<FieldFact> step = one.step;
            if (reversed) std::ranges::reverse(step);
            play.told.clear();
            play.facts.open();
            for (const FieldFact& fact : step) play.facts.report(play.with_id(fact));
            EXPECT_EQ(play.rules.outs, 0) << "nothing is ruled on before the step's end";
            play.facts.rule();

            std::vector<std::pair<int, OutReason>> outs;
            for (const RuledFact& fact : play.told) {
                if (!fact.is_out) continue;
                // The place of the id in men is the starting base again.
                outs.emplace_back(int(std::ranges::find(play.men, fact.runner) - play.men.begin()), fact.reason);
            }
            EXPECT_EQ(outs, one.outs);
            EXPECT_EQ(play.rules.outs, int(one.outs.size()));
        }
    }
}

TEST(FieldFacts, AListenerMayAddOrEndThePlay) {
    Play play({1, 2});
    std::vector<double> ruled;
    play.facts.ruled = [&](const RuledFact& fact) {
        // While a fact is ruled on, now() gives the play's time; otherwise it hands back its
        // argument, here 99.
        ruled.push_back(play.facts.now(99));
        if (ruled.size() == 1) play.facts.report(play.with_id(touch(2, 3, 1)));  // long ago: ruled on now
        if (fact.fact.time == 12) play.facts.drop();
    };
    play.facts.open();
    for (const double time : {13, 10, 12}) play.facts.report(play.with_id(leave(time == 10 ? 2 : 1, time)));
    play.facts.rule();
    // The man from second leaves at 10, and the listener adds a touch dated 1. Time does not run
    // backwards within the step, so that touch is ruled on at 10. Then comes 12, where the drop
    // discards the fact waiting at 13.
    EXPECT_EQ(ruled, (std::vector<double>{10, 10, 12}));
    EXPECT_EQ(play.facts.now(99), 99);
    EXPECT_FALSE(play.facts.collecting());

    play.facts.report(play.with_id(touch(1, 2, 3)));  // between the steps: at once, and at its own time
    EXPECT_EQ(ruled.back(), 3);
}

// What waits counts for who looks for somebody to tag, and for who asks whether the play is over.
TEST(FieldFacts, AnswersCountWhatWaits) {
    Play play({2});
    play.facts.report(play.with_id(touch(0, 1, 5)));
    const int second = play.men[2], batter = play.men[0];
    EXPECT_FALSE(play.facts.exposed(second));
    EXPECT_FALSE(play.facts.danger());
    play.facts.open();
    // The fact is only waiting, but the answers below must already see the man off his base. The
    // id is a real one here, so with_id is not needed.
    play.facts.report(leave(second, 6));
    EXPECT_TRUE(play.facts.leaving(second));
    EXPECT_TRUE(play.facts.exposed(second));
    EXPECT_TRUE(play.facts.danger());
    play.facts.report(leave(batter, 6));
    EXPECT_FALSE(play.facts.exposed(batter)) << "he may run over first";
    // Losing the protection for running over first is what exposes the batter, not his leaving the
    // bag.
    play.facts.report(guard(batter, false, 6));
    EXPECT_TRUE(play.facts.exposed(batter));
    play.facts.drop();
    EXPECT_FALSE(play.facts.danger()) << "dropped facts have not happened";
}

}  // namespace
