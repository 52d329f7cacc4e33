/*
 * Plays out baseball situations against MatchRules and checks the outs, runs and bases it decides.
 * Game is the rules object itself with a clock and short cuts for setting up runners. A play runs
 * from begin_pitch, through touches, departures and outs with their times, to end_play, which
 * settles bases, score and the change of half; projected_score tells the runs before that. Setup
 * uses small times, so tests that name times such as 100 come after it.
 */
#include "scripts/referee/match_rules.h"

#include <gtest/gtest.h>

namespace {

// A game in which a situation is quickly set up through the referee's own operations.
struct Game : MatchRules {
    double now = 0.0;
    double tick() { return now += 1.0; }

    // One runner stands on the base, his play closed. The lead runner goes first.
    int runner_on(int base) {
        // start_live_ball gives the id of the batter, who becomes the runner. He touches the bases
        // in order, since a skipped one would be noted as missed.
        begin_pitch();
        const int id = start_live_ball();
        for (int b = 1; b <= base; ++b) touch_base(id, b, tick());
        end_play();
        return id;
    }
    // ids[0] is the man on first. Third is filled first, so nobody has to pass a man ahead of him.
    void loaded(std::array<int, 3>& ids) {
        for (const int base : {3, 2, 1}) ids[size_t(base) - 1] = runner_on(base);
    }
    int hit() {
        begin_pitch();
        return start_live_ball();
    }
    void run(int id, int from, int to) {
        leave_base(id, tick());
        for (int base = from + 1; base <= to; ++base) touch_base(id, base, tick());
    }
    // The side at bat is out.
    void three_out() {
        // finished is asked as well, since the last out may end the game.
        const int before = half_serial;
        while (half_serial == before && !finished) {
            begin_pitch();
            pitch(PitchCall::strike, true, tick());
            end_play();
        }
    }
    // Throws the same pitch several times and leaves the last play open, so the caller can look at
    // it and has to call end_play before the next pitch.
    Ruling last_pitch(PitchCall call, bool caught, int times) {
        Ruling event = Ruling::ignored;
        for (int i = 0; i < times; ++i) {
            if (i > 0) end_play();
            begin_pitch();
            event = pitch(call, caught, tick());
        }
        return event;
    }
};

TEST(Rules, TheCountEndsAPlate) {
    Game game;
    EXPECT_EQ(game.last_pitch(PitchCall::ball, true, 3), Ruling::ball);
    game.end_play();
    EXPECT_EQ(game.last_pitch(PitchCall::swing, true, 2), Ruling::strike);
    // A foul adds no third strike, however often it is repeated.
    for (int i = 0; i < 3; ++i) {
        game.end_play();
        game.hit();
        game.foul_ball(game.tick());
        EXPECT_EQ(game.strikes, 2);
    }
    game.end_play();
    game.begin_pitch();
    EXPECT_EQ(game.pitch(pitch_call_from("BALL"), true, game.tick()), Ruling::walk);
    EXPECT_EQ(game.pitch(PitchCall::ball, true, game.tick()), Ruling::ignored);
    game.end_play();
    EXPECT_EQ(game.bases[0], 1);
    EXPECT_EQ(game.batting_order[0], 1);
    EXPECT_EQ(game.begin_plate(), 2);
    EXPECT_EQ(game.balls + game.strikes, 0);
    EXPECT_EQ(game.pitch(pitch_call_from("balk"), true, game.tick()), Ruling::unknown_pitch);
}

TEST(Rules, AWalkPushesOnlyTheForced) {
    // on lists the lead runner first, as runner_on needs. With men on third and first the walk
    // moves the man on first to second, and third stays put; with the bases full the man on third
    // is pushed home.
    const struct {
        std::vector<int> on;
        std::array<bool, 3> after;
        int runs;
    } cases[] = {
        {{}, {true, false, false}, 0},
        {{3, 1}, {true, true, true}, 0},
        {{3, 2}, {true, true, true}, 0},
        {{3}, {true, false, true}, 0},
        {{3, 2, 1}, {true, true, true}, 1},
    };
    for (const auto& c : cases) {
        Game game;
        for (const int base : c.on) game.runner_on(base);
        game.last_pitch(PitchCall::ball, true, 4);
        EXPECT_EQ(game.projected_score()[0], c.runs);
        EXPECT_EQ(game.end_play().runs_scored, c.runs);
        for (size_t i = 0; i < 3; ++i) EXPECT_EQ(game.bases[i] >= 0, c.after[i]) << c.on.size() << " " << i;
        EXPECT_EQ(game.outs, 0);
    }
}

TEST(Rules, ADroppedThirdStrikeCountsWhereFirstIsEmptyOrTwoAreOut) {
    // runner is the base held, 0 for none. With a man on first, a dropped pitch is a strikeout at
    // one out and lets the batter run at two.
    const struct {
        int outs, runner;
        bool caught;
        Ruling event;
    } cases[] = {
        {0, 0, false, Ruling::dropped_third}, {0, 0, true, Ruling::strikeout},     {1, 1, false, Ruling::strikeout},
        {2, 1, false, Ruling::dropped_third}, {1, 2, false, Ruling::dropped_third},
    };
    for (const auto& c : cases) {
        Game game;
        if (c.runner) game.runner_on(c.runner);
        game.outs = c.outs;
        EXPECT_EQ(game.last_pitch(PitchCall::swing, c.caught, 3), c.event);
        EXPECT_EQ(game.force_target(game.active_batter), c.event == Ruling::dropped_third ? 1 : 0);
        game.end_play();
        EXPECT_EQ(game.outs, (c.outs + (c.event == Ruling::strikeout)) % 3);
    }
}

TEST(Rules, ForcesEndWhereTheRowBreaks) {
    Game game;
    const int third = game.runner_on(3), first = game.runner_on(1), batter = game.hit();
    EXPECT_EQ(game.force_target(batter), 1);
    EXPECT_EQ(game.force_target(first), 2);
    // Second is empty, so the row of forced men ends with the one from first.
    EXPECT_EQ(game.force_target(third), 0);
    EXPECT_EQ(game.retire(third, OutReason::force, 4, game.tick()), Ruling::not_forced);
    game.leave_base(first, game.tick());
    EXPECT_EQ(game.retire(batter, OutReason::batter_before_first, 1, game.tick()), Ruling::out);
    // With the batter out nobody pushes this runner any more, so he has to be tagged.
    EXPECT_EQ(game.retire(first, OutReason::force, 2, game.tick()), Ruling::not_forced);
    EXPECT_EQ(game.retire(first, OutReason::tag, 0, game.tick()), Ruling::out);
    EXPECT_EQ(game.retire(99, OutReason::tag, 0, game.tick()), Ruling::ignored);
}

TEST(Rules, TheThirdOutDecidesWhichRunsCount) {
    // The man from third touches home at 110 with two out. A force, the batter out before first or
    // a caught fly wipes out the run even at 111 or 112. A tag goes by time: at 110.1 the run
    // stands, at 109.9 and at 110.0 it does not.
    enum Out { force, late_tag, early_tag, same_time_tag, batter, caught_past_first };
    const struct {
        Out out;
        int runs;
    } cases[] = {{force, 0}, {late_tag, 1}, {early_tag, 0}, {same_time_tag, 0}, {batter, 0}, {caught_past_first, 0}};
    for (const auto& c : cases) {
        Game game;
        const int third = game.runner_on(3), first = game.runner_on(1);
        game.outs = 2;
        const int at_bat = game.hit();
        game.leave_base(third, 100);
        game.leave_base(first, 100);
        game.touch_base(third, 4, 110);
        switch (c.out) {
            case force: game.retire(first, OutReason::force, 2, 111); break;
            case batter: game.retire(at_bat, OutReason::batter_before_first, 1, 111); break;
            case caught_past_first:
                game.touch_base(at_bat, 1, 111);
                game.caught_fly(112);
                break;
            default:
                // Having reached second he is no longer forced. These times lie before the 110
                // told above, so the ruling must go by the given times and not by the order of the
                // calls.
                game.touch_base(first, 2, 105);
                game.leave_base(first, 106);
                game.retire(first, OutReason::tag, 0, c.out == late_tag ? 110.1 : c.out == early_tag ? 109.9 : 110.0);
        }
        EXPECT_EQ(game.outs, 3);
        EXPECT_EQ(game.projected_score()[0], c.runs) << c.out;
        const PlayEnd end = game.end_play();
        EXPECT_TRUE(end.half_changed);
        EXPECT_EQ(end.runs_scored, c.runs) << c.out;
        EXPECT_EQ(game.score[0], c.runs);
    }
}

TEST(Rules, LeavingEarlyOnACaughtFlyIsAppealed) {
    for (const int outs : {0, 1, 2}) {
        Game game;
        const int third = game.runner_on(3);
        game.outs = outs;
        game.hit();
        game.leave_base(third, 100);
        game.caught_fly(103);  // with two out before: the third
        // With fewer than two out the run shows until the appeal takes it away. With two out the
        // catch was already the third; the appeal is still granted, but outs stays at 3.
        if (outs < 2) {
            EXPECT_EQ(game.touch_base(third, 4, 104), Ruling::home_touch);
            EXPECT_TRUE(game.runner(third)->retouch_required);
            EXPECT_EQ(game.projected_score()[0], 1);
        }
        EXPECT_EQ(game.retire(third, OutReason::appeal_tagup, 3, 106), Ruling::out);
        EXPECT_EQ(game.outs, std::min(outs + 2, 3));
        EXPECT_EQ(game.end_play().runs_scored, 0);
    }
}

TEST(Rules, WhoIsOnHisBaseAtTheCatchMayGo) {
    // Leaves and touches take turns. The catch is at 103: off at 100 and back at 101 is good, and
    // so is going at 103 itself, but a man who leaves again at 102 is away.
    const struct {
        std::vector<double> leaves, touches;  // of second base
        bool retouch;
    } cases[] = {
        {{}, {}, false}, {{100}, {}, true}, {{100}, {101}, false}, {{103}, {}, false}, {{100, 102}, {101}, true},
    };
    for (const auto& c : cases) {
        Game game;
        const int second = game.runner_on(2);
        game.hit();
        for (size_t i = 0; i < c.leaves.size(); ++i) {
            game.leave_base(second, c.leaves[i]);
            if (i < c.touches.size()) game.touch_base(second, 2, c.touches[i]);
        }
        game.caught_fly(103);
        EXPECT_EQ(game.runner(second)->retouch_required, c.retouch);
        const Ruling appeal = game.retire(second, OutReason::appeal_tagup, 2, 104);
        EXPECT_EQ(appeal, c.retouch ? Ruling::out : Ruling::no_appeal);
    }
}

TEST(Rules, AFourthOutCancelsARun) {
    Game game;
    const int third = game.runner_on(3), second = game.runner_on(2);
    game.outs = 1;
    game.hit();
    game.leave_base(third, 100);
    game.leave_base(second, 104);
    // The catch is the second out. The man on third left at 100, too early; the man on second left
    // at 104, told before the catch but later in time.
    game.caught_fly(103);
    game.touch_base(third, 4, 105);
    game.retire(second, OutReason::tag, 0, 106);
    EXPECT_EQ(game.outs, 3);
    EXPECT_EQ(game.projected_score()[0], 1);
    EXPECT_EQ(game.retire(second, OutReason::tag, 0, 107), Ruling::ignored);
    // A plain tag after the third out is ignored, an appeal is not. It takes the place of the
    // third out at 106, which had let the run of 105 count.
    EXPECT_EQ(game.retire(third, OutReason::appeal_tagup, 3, 107), Ruling::out);
    EXPECT_EQ(game.outs, 3);
    EXPECT_EQ(game._third_out->runner, third);
    EXPECT_EQ(game.end_play().runs_scored, 0);
}

TEST(Rules, AMissedBaseAsTheThirdOutStopsThoseBehind) {
    for (const bool forced : {false, true}) {
        Game game;
        const int lead = game.runner_on(3), slow = game.runner_on(1);
        game.outs = 2;
        const int batter = game.hit();
        game.run(lead, 3, 4);
        game.leave_base(slow, game.tick());
        // When not forced he touches second and skips third; when forced he skips second. The
        // skipped base is noted once he touches the one beyond it.
        if (!forced) game.touch_base(slow, 2, game.tick());
        game.touch_base(slow, forced ? 3 : 4, game.tick());
        game.run(batter, 0, forced ? 2 : 4);
        const int missed = forced ? 2 : 3;
        EXPECT_EQ(game.runner(slow)->missed, std::vector<int>{missed});
        EXPECT_EQ(game.retire(slow, OutReason::appeal_missed, 1, game.tick()), Ruling::no_appeal);
        game.retire(slow, OutReason::appeal_missed, missed, game.tick());
        // Out at the base he was forced to, no run counts at all.
        EXPECT_EQ(game.end_play().scored_runner_ids, forced ? std::vector<int>{} : std::vector<int>{lead});
    }
}

TEST(Rules, AMissedForceStaysOneAfterTheRun) {
    Game game;
    const int lead = game.runner_on(3), slow = game.runner_on(1);
    game.outs = 2;
    const int batter = game.hit();
    game.run(lead, 3, 4);
    game.leave_base(slow, game.tick());
    game.touch_base(slow, 3, game.tick());
    game.touch_base(slow, 4, game.tick());
    game.run(batter, 0, 4);
    EXPECT_EQ(game.projected_score()[0], 3);
    // The batter has long passed first, yet the appeal at second still counts as a force, so all
    // three runs fall away.
    game.retire(slow, OutReason::appeal_missed, 2, game.tick());
    EXPECT_EQ(game.end_play().runs_scored, 0);
}

TEST(Rules, LeavingEarlyAsTheThirdOutStopsThoseBehind) {
    Game game;
    const int third = game.runner_on(3), second = game.runner_on(2), first = game.runner_on(1);
    game.outs = 1;
    game.hit();
    game.leave_base(second, 100);
    game.caught_fly(101);
    game.leave_base(third, 102);
    game.leave_base(first, 102);
    game.touch_base(third, 4, 103);
    for (const int base : {3, 4}) game.touch_base(second, base, 103 + base);
    for (const int base : {2, 3, 4}) game.touch_base(first, base, 105 + base);
    // The man from second left before the catch and is now the third out. The man from third was
    // ahead of him and scores; the man from first was behind and does not, though he touched home
    // at 109.
    EXPECT_EQ(game.retire(second, OutReason::appeal_tagup, 2, 120), Ruling::out);
    EXPECT_EQ(game.end_play().scored_runner_ids, std::vector<int>{third});
}

TEST(Rules, AnInfieldFlyThatDriftsFoulIsTakenBack) {
    Game game;
    const int second = game.runner_on(2), first = game.runner_on(1);
    const int batter = game.hit();
    ASSERT_TRUE(game.declare_infield_fly(game.tick()));
    EXPECT_FALSE(game.declare_infield_fly(game.tick()));
    EXPECT_EQ(game.outs, 1);
    // The batter is out by the call alone, so the man on first is no longer forced.
    EXPECT_EQ(game.force_target(first), 0);
    game.leave_base(second, game.tick());
    // The foul takes back the out and counts a strike instead. The plate goes on with the same
    // batter id, and both men are on their bases again.
    EXPECT_EQ(game.foul_ball(game.tick()), Ruling::foul);
    EXPECT_EQ(game.outs, 0);
    EXPECT_EQ(game.strikes, 1);
    EXPECT_FALSE(game.plate_complete);
    game.end_play();
    EXPECT_EQ(game.begin_plate(), batter);
    EXPECT_EQ(game.bases, (std::array<int, 3>{first, second, -1}));
    EXPECT_TRUE(game.runner(second)->on_base);
    game.outs = 2;
    game.hit();
    EXPECT_FALSE(game.declare_infield_fly(game.tick()));
}

TEST(Rules, OfTwoOnABaseItBelongsToTheManAhead) {
    Game game;
    const int ahead = game.runner_on(2), behind = game.runner_on(1);
    game.begin_pitch();
    // No ball was hit, so nobody is forced and the man ahead keeps second.
    game.leave_base(behind, game.tick());
    game.touch_base(behind, 2, game.tick());
    EXPECT_TRUE(game.entitled_to_base(ahead));
    EXPECT_FALSE(game.entitled_to_base(behind));
    EXPECT_EQ(game.bases[1], ahead);
    EXPECT_EQ(game.retire(ahead, OutReason::tag, 2, game.tick()), Ruling::protected_runner);
    EXPECT_EQ(game.retire(behind, OutReason::tag, 2, game.tick()), Ruling::out);
    game.end_play();
    // Forced on, he loses it to the man behind.
    const int pusher = game.runner_on(1);
    game.hit();
    game.leave_base(pusher, game.tick());
    game.touch_base(pusher, 2, game.tick());
    EXPECT_EQ(game.bases[1], pusher);
    EXPECT_EQ(game.retire(ahead, OutReason::tag, 2, game.tick()), Ruling::out);
}

// Time was called while he was beside his bag; he has walked back to it by the next pitch.
TEST(Rules, WhoKeepsABaseStandsOnItOnceThePlayIsOver) {
    Game game;
    const int man = game.runner_on(1);
    game.begin_pitch();
    game.leave_base(man, game.tick());
    // He is off the bag here. end_play has to put him back, or the catch in the next play would
    // leave him open to an appeal.
    game.end_play();
    game.hit();
    EXPECT_TRUE(game.entitled_to_base(man) || game.force_target(man) == 2);
    game.caught_fly(game.tick());
    EXPECT_EQ(game.retire(man, OutReason::appeal_tagup, 1, game.tick()), Ruling::no_appeal);
    EXPECT_EQ(game.retire(man, OutReason::tag, 0, game.tick()), Ruling::protected_runner);
}

TEST(Rules, OverrunningFirstIsSafe) {
    Game game;
    const int batter = game.hit();
    game.touch_base(batter, 1, game.tick());
    // Going past first right after touching it leaves him protected until the flag is cleared.
    game.leave_base(batter, game.tick());
    EXPECT_EQ(game.retire(batter, OutReason::tag, 0, game.tick()), Ruling::protected_runner);
    game.set_overrun_protection(batter, false);  // he turned towards second
    EXPECT_EQ(game.retire(batter, OutReason::tag, 0, game.tick()), Ruling::out);
}

TEST(Rules, AWinningHitCountsWhatItNeedsAHomeRunAll) {
    for (const bool over_the_wall : {false, true}) {
        Game game;
        // Five scoreless halves lead to the bottom of the third, where a lead for the side at bat
        // ends the game.
        for (int half = 0; half < 5; ++half) game.three_out();
        ASSERT_EQ(game.inning, 3);
        ASSERT_EQ(game.half, 1);
        std::array<int, 3> on;
        game.loaded(on);
        const int batter = game.hit();
        if (over_the_wall) {
            EXPECT_EQ(game.home_run(game.tick()), Ruling::home_run);
        } else {
            // Two men cross the plate, but one run is enough to win and one counts; the home run
            // brings in all four.
            game.run(on[2], 3, 4);
            game.run(on[1], 2, 4);
            game.run(on[0], 1, 2);
            game.run(batter, 0, 1);
        }
        const PlayEnd end = game.end_play();
        EXPECT_EQ(end.runs_scored, over_the_wall ? 4 : 1);
        EXPECT_EQ(game.line_score[1], (std::vector<int>{0, 0, over_the_wall ? 4 : 1}));
        EXPECT_TRUE(game.finished);
        EXPECT_EQ(game.winner, 1);
        EXPECT_EQ(game.last_event, Ruling::walkoff);
        // Once the game is finished these calls have no effect, and end_play does not score the
        // runs again.
        EXPECT_EQ(game.begin_plate(), -1);
        EXPECT_EQ(game.pitch(PitchCall::ball, true, 0), Ruling::ignored);
        EXPECT_EQ(game.end_play().runs_scored, 0);
    }
}

TEST(Rules, AGameEndsWhenItIsDecided) {
    // The earlier halves are played at 0 : 0 and cannot decide the game, as score is set just
    // before the last one. max_innings 0 sets no limit: 1 : 1 after ten halves is a tie with 5 and
    // goes on with 0.
    const struct {
        std::array<int, 2> score;  // before the last half-inning played
        int halves, max_innings, winner;
        bool finished;
    } cases[] = {
        {{1, 2}, 5, 0, 1, true},    // home leads after the top of the third
        {{2, 1}, 6, 0, 0, true},    // away leads after the bottom
        {{1, 1}, 6, 5, -1, false},  // extra innings
        {{1, 1}, 10, 5, -1, true},  // a tie
        {{1, 1}, 10, 0, -1, false},
    };
    for (const auto& c : cases) {
        Game game;
        game.max_innings = c.max_innings;
        for (int half = 1; half < c.halves; ++half) game.three_out();
        game.score = c.score;
        game.three_out();
        EXPECT_EQ(game.finished, c.finished) << c.halves;
        EXPECT_EQ(game.winner, c.winner);
        EXPECT_EQ(game.last_event == Ruling::game_over, c.finished);
    }
}

TEST(Rules, TheChosenSlotBatsEarlyInEveryHalf) {
    for (int due = 0; due < 9; ++due) {
        Game game;
        game.guaranteed_team = 1;
        game.guaranteed_slot = 0;
        game.batting_order = {5, due};
        game.three_out();
        // From 7 the side bats 7, 8, 0, so slot 0 comes among the first three men anyway; from 1
        // to 6 it would not, and the order is moved to 0.
        EXPECT_EQ(game.batting_order[1], due == 7 || due == 8 ? due : 0);
    }
}

TEST(Rules, ABallThrownAwayAwardsBases) {
    Game game;
    const int first = game.runner_on(1);
    const int batter = game.hit();
    game.run(first, 1, 4);
    game.run(batter, 0, 2);
    EXPECT_EQ(game.projected_score()[0], 1);
    // When the throw left the hand they were on first and at home.
    game.award_bases(2, game.tick(), false, {{first, 1}, {batter, 0}});
    // Two bases are counted from where they stood: the runner goes to third, the batter to second,
    // and the run already made is taken back.
    EXPECT_EQ(game.projected_score()[0], 0);
    game.end_play();
    EXPECT_EQ(game.bases, (std::array<int, 3>{-1, batter, first}));

    game.begin_pitch();
    game.award_bases(1, game.tick());  // a loose pitch
    EXPECT_EQ(game.end_play().scored_runner_ids, std::vector<int>{first});
    EXPECT_EQ(game.bases, (std::array<int, 3>{-1, -1, batter}));
    // The loose pitch moves the men but completes no plate; the two are the plates of the runner
    // and the batter above.
    EXPECT_EQ(game.completed_plates, 2);
}

TEST(Rules, APitchOnTheBody) {
    // A pitch in the zone is a strike unless it bounced first. A batter who did not try to avoid
    // the pitch gets a ball instead of first base, which with three balls already makes a walk.
    const struct {
        BodyPitch contact;
        int balls, strikes;
        Ruling event;
        Verdict call;
    } cases[] = {
        {{}, 0, 0, Ruling::hit_by_pitch, Verdict::hit_by_pitch},
        {{.swung = true, .in_zone = true}, 0, 2, Ruling::strikeout, Verdict::dead_ball_strike},
        {{.in_zone = true}, 0, 0, Ruling::strike, Verdict::dead_ball_strike},
        {{.in_zone = true, .bounces = 1}, 0, 0, Ruling::hit_by_pitch, Verdict::hit_by_pitch},
        {{.attempt_to_avoid = false}, 3, 0, Ruling::walk, Verdict::dead_ball_walk},
        {{.attempt_to_avoid = false}, 1, 0, Ruling::ball, Verdict::dead_ball_ball},
    };
    for (const auto& c : cases) {
        Game game;
        const int second = game.runner_on(2);
        game.begin_pitch();
        // Set after begin_pitch, since a new plate starts with an empty count.
        game.balls = c.balls;
        game.strikes = c.strikes;
        game.leave_base(second, game.tick());
        game.touch_base(second, 3, game.tick());  // a steal that does not count
        const BodyPitchAnswer answer = game.resolve_body_pitch(c.contact, game.tick());
        EXPECT_EQ(answer.event, c.event);
        EXPECT_EQ(answer.call, c.call);
        EXPECT_EQ(answer.award_first, c.event == Ruling::walk || c.event == Ruling::hit_by_pitch);
        EXPECT_FALSE(game.live);
        EXPECT_EQ(game.resolve_body_pitch(c.contact, game.tick()).event, Ruling::ignored);
        game.end_play();
        // The ball is dead, so the man who had gone to third is back on second.
        EXPECT_EQ(game.bases[1], second);
    }
}

TEST(Rules, CaughtStealingForTheThirdOutLeavesTheBatterDue) {
    Game game;
    const int first = game.runner_on(1);
    game.outs = 2;
    game.begin_pitch();
    game.leave_base(first, game.tick());
    game.pitch(PitchCall::strike, true, game.tick());
    // This out cuts the plate off at one strike. The runner was slot 0, so slot 1 stays due and
    // comes up in his side's next half with an empty count.
    game.retire(first, OutReason::tag, 2, game.tick());
    EXPECT_TRUE(game.end_play().half_changed);
    EXPECT_EQ(game.batting_order[0], 1);
    game.three_out();
    game.begin_plate();
    EXPECT_EQ(game.runner(game.active_batter)->slot, 1);
    EXPECT_EQ(game.strikes, 0);
}

}  // namespace
