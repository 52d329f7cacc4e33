// Two whole games: every way out of a match of two leaves both as they were.
#include "scripts/coop/battery_coop.h"

#include <gtest/gtest.h>

#include "support/coop_pair.h"

using test_support::CoopPair;
using enum CoopPair::Who;
using Where = CoopStatus::Where;
using Wish = CoopPair::Wish;

namespace {

// Both games run in this one process over a simulated line, and what the tests know of a player is
// the status that his own game shows.
struct TwoFriends : testing::Test {
    CoopPair pair{{.seed = 3, .weather = {.delay = 0.05}}};
    bool is(CoopPair::Who who, Where where) const { return pair.seen(who).where == where; }
    bool says(CoopPair::Who who, const char* text) const {
        return std::string(pair.seen(who).badge).find(text) != std::string::npos;
    }
    // Starts a new match and returns once both are on the field, unheld, and the catcher has seen
    // more than 120 ticks, so that a test begins with a match already flowing between them.
    void begin(int64_t seed, double calls_after = 0.5) {
        pair.again(seed, calls_after);
        ASSERT_TRUE(pair.until([&] {
            return is(PITCHER, Where::field) && is(CATCHER, Where::field) && pair.seen(CATCHER).seen.tick > 120 &&
                   !pair.seen(PITCHER).held && !pair.seen(CATCHER).held;
        }));
    }
    // Takes one player out and checks what he leaves behind: the lobby within 2 s, his files as
    // before, and saving at work again. It asks nothing of the other player or of the line, so it
    // also serves while the line is down.
    void leave(CoopPair::Who who, Wish way = Wish::leave) {
        pair.wish(who, Wish::idle);
        // One step at idle parts this wish from whatever he was doing before.
        pair.step();
        pair.wish(who, way);
        EXPECT_TRUE(pair.until([&] { return is(who, Where::lobby); }, 2));
        EXPECT_TRUE(pair.files_as_before(who)) << who;
        EXPECT_TRUE(pair.saves_again(who)) << who;
        pair.wish(who, Wish::idle);
    }
};

}  // namespace

TEST_F(TwoFriends, WaitForEachOtherAndLeaveAsTheyLike) {
    begin(4);
    pair.wish(CATCHER, Wish::pause);
    // One player's pause has to hold both games, not just his own.
    ASSERT_TRUE(pair.until([&] { return pair.seen(PITCHER).held && pair.seen(CATCHER).held; }, 2));
    EXPECT_TRUE(pair.until([&] { return says(PITCHER, "친구가 일시정지 중"); }, 1)) << pair.seen(PITCHER).badge;
    pair.wish(PITCHER, Wish::pause);                     // he cannot go on alone
    // An until that must fail watches the whole time: for 2 s the pitcher stays held, whatever he
    // pressed. Only the catcher's own second press lets both go on.
    EXPECT_FALSE(pair.until([&] { return !pair.seen(PITCHER).held; }, 2));
    pair.wish(CATCHER, Wish::pause);
    ASSERT_TRUE(pair.until([&] { return !pair.seen(PITCHER).held && !pair.seen(CATCHER).held; }, 2));

    for (const double seconds : {5, 120}) {              // the server misses them after ten
        pair.line().weather.down = true;
        // A condition that is never true simply lets the given time pass. The two lengths lie on
        // either side of the ten seconds, so the match has to survive both a short gap and one in
        // which the server has given them up.
        pair.until([] { return false; }, seconds);
        for (const CoopPair::Who who : {PITCHER, CATCHER}) EXPECT_TRUE(says(who, "연결 복구 중")) << pair.seen(who).badge;
        pair.line().weather.down = false;
        ASSERT_TRUE(pair.until([&] { return !pair.seen(PITCHER).held && !pair.seen(CATCHER).held; }, 6)) << seconds;
    }
    // A frozen line is a different fault from one that is down. Here only the recovery counts,
    // within 6 s of its end.
    pair.line().weather.frozen = true;
    pair.until([] { return false; }, 3);
    pair.line().weather.frozen = false;
    ASSERT_TRUE(pair.until([&] { return !pair.seen(PITCHER).held && !pair.seen(CATCHER).held; }, 6));

    // The pitcher's leaving closes the room for the catcher, while the catcher's leaving, further
    // down, merely holds the pitcher.
    leave(PITCHER);
    ASSERT_TRUE(pair.until([&] { return says(CATCHER, "방이 닫혔습니다"); }, 6)) << pair.seen(CATCHER).badge;
    leave(CATCHER);

    begin(5);                                            // another room, as if nothing had been
    leave(CATCHER);
    ASSERT_TRUE(pair.until([&] { return pair.seen(PITCHER).held; }, 15));
    pair.line().weather.down = true;                     // the server is gone for good
    // Leaving may not wait for an answer: with the line down he still has to reach the lobby
    // within 2 s and get his files back.
    leave(PITCHER);
    pair.line().weather.down = false;

    begin(6);
    // This time the whole game is closed instead of the match being left, and the files are
    // compared once both are gone.
    EXPECT_TRUE(pair.close(CATCHER));
    ASSERT_TRUE(pair.until([&] { return pair.seen(PITCHER).held; }, 6));
    EXPECT_TRUE(pair.close(PITCHER));
    for (const CoopPair::Who who : {PITCHER, CATCHER}) EXPECT_TRUE(pair.files_as_before(who)) << who;
}

// Three things happen, in any order. Then both look, the line holds, and each goes on where he reads that he can.
TEST_F(TwoFriends, NeverWaitForEachOtherForEver) {
    begin(12);
    // Watching is one of the five things below, so the test first waits for a moment when the
    // pitcher may do it.
    ASSERT_TRUE(pair.until([&] { return pair.seen(PITCHER).can_watch && !pair.seen(PITCHER).held; }, 240));
    // Both stop playing on their own, so that what changes from here on comes from the table.
    for (const CoopPair::Who who : {PITCHER, CATCHER}) pair.wish(who, Wish::idle);
    pair.step();
    struct Happens {
        const char* what;
        CoopPair::Who who;
        Wish wish;                                       // none: the line breaks
    };
    constexpr Happens ALL[] = {
        {"he who pitches pauses", PITCHER, Wish::pause},         {"he who catches pauses", CATCHER, Wish::pause},
        {"he who pitches watches", PITCHER, Wish::watch}, {"he who pitches looks away", PITCHER, Wish::look_away},
        {"the line breaks", PITCHER, Wish::none},
    };
    constexpr int COUNT = int(std::size(ALL));
    const auto pass = [&](double seconds) { pair.until([] { return false; }, seconds); };
    const auto plays = [&] { return !pair.seen(PITCHER).held && !pair.seen(CATCHER).held; };
    // The number is read as three digits to the base five: 38 is 1, 2, 3, so the catcher pauses,
    // then the pitcher watches, then he looks away. Of the 125 numbers those with a repeated digit
    // are skipped, which leaves 60 orders. All of them run in the same match, so each must end in
    // play before the next can start.
    for (int order = 0; order < COUNT * COUNT * COUNT; ++order) {
        const int three[] = {order / COUNT / COUNT, order / COUNT % COUNT, order % COUNT};
        if (three[0] == three[1] || three[1] == three[2] || three[0] == three[2]) continue;
        std::string told;
        for (const int one : three) {
            const auto& [what, who, wish] = ALL[one];
            told += std::string(what) + ", ";
            if (wish == Wish::none) pair.line().weather.down = true;
            else pair.wish(who, wish);
            // Looking away and a broken line get 1.7 s to take effect, the key presses 0.3 s, so
            // the later events fall into a state that the earlier ones have already changed.
            pass(wish == Wish::look_away || wish == Wish::none ? 1.7 : 0.3);
        }
        // The same wish a second time makes him look again, as the round needs before it can go
        // on.
        for (const int one : three) if (ALL[one].wish == Wish::look_away) pair.wish(ALL[one].who, Wish::look_away);
        pair.line().weather.down = false;
        // The players know no more than their badges. Each presses only while his own badge ends
        // with the offer of the pause key: back if he is watching, pause if not. If neither badge
        // offers it while both are held, nobody moves and the 12 s run out.
        const bool goes_on = pair.until([&] {
            for (const CoopPair::Who who : {PITCHER, CATCHER}) {
                const bool can = std::string_view(pair.seen(who).badge).ends_with("· 일시정지");
                if (can && !pair.seen(who).watches) pair.wish(who, Wish::pause);
                if (can && pair.seen(who).watches) pair.wish(who, Wish::back);
            }
            return plays();
        }, 12);
        ASSERT_TRUE(goes_on) << told << pair.seen(PITCHER).badge << " / " << pair.seen(CATCHER).badge;
    }
}

// The line turns bad just before the pitcher ends the match, and he leaves without waiting for the
// catcher. The result still has to reach the catcher once the line is good again.
TEST_F(TwoFriends, BothReadHowItEndedHoweverSoonThePitcherLeaves) {
    struct Case {
        test_support::SlowLine::Weather weather;
        double seconds;                                  // so long it is like that
    };
    constexpr Case CASES[] = {{{.delay = 0.3, .jitter = 0.04}, 5},
                              {{.delay = 0.1, .loss = 0.4}, 15},
                              {{.delay = 0.05, .down = true}, 20},
                              {{.delay = 0.05, .frozen = true}, 5}};
    for (const auto& [weather, seconds] : CASES) {
        begin(13);
        // Taken before the match ends, so the time spent on the result and on leaving is part of
        // the bad weather: with 20 s of a dead line, the wait further down only fills up the rest.
        const double until = pair.now + seconds;
        pair.line().weather = weather;
        pair.wish(PITCHER, Wish::end);
        // He gets his result within a second even with the line down, so it cannot depend on an
        // answer.
        ASSERT_TRUE(pair.until([&] { return is(PITCHER, Where::result); }, 1));
        const std::string result = pair.seen(PITCHER).result;
        leave(PITCHER, Wish::back);
        pair.until([&] { return pair.now >= until; });
        pair.line().weather = {.delay = 0.05};
        // The text must be the very one the pitcher read, not merely some ending.
        EXPECT_TRUE(pair.until([&] { return pair.seen(CATCHER).result == result; }, 8)) << pair.seen(CATCHER).badge;
        ASSERT_TRUE(pair.until([&] { return is(CATCHER, Where::lobby); }, 5));
    }
}

TEST_F(TwoFriends, LeaveThePanelByTheBackKeyBeforeTheMatchAndAfterIt) {
    using enum CoopStatus::Where;
    // Two rounds with the keys swapped, so each player leaves once by either key, both from the
    // room and from the result.
    constexpr Wish KEYS[][2] = {{Wish::escape, Wish::back}, {Wish::back, Wish::escape}};
    for (const auto& [pitchers, catchers] : KEYS) {
        pair.again(7);
        // The room is ready to be left once the pitcher's code has appeared.
        ASSERT_TRUE(pair.until([&] { return is(PITCHER, room) && is(CATCHER, room) && pair.seen(PITCHER).code[0]; }));
        leave(CATCHER, catchers);
        leave(PITCHER, pitchers);

        begin(8);
        pair.wish(PITCHER, Wish::end);
        ASSERT_TRUE(pair.until([&] { return is(PITCHER, result) && is(CATCHER, result); }, 1));
        const std::string read = pair.seen(CATCHER).room;
        leave(PITCHER, pitchers);
        pair.until([] { return false; }, 0.5);
        EXPECT_EQ(pair.seen(CATCHER).room, read) << "he reads how it ended, though the room is gone";
        leave(CATCHER, catchers);
    }
}

TEST_F(TwoFriends, GoOnWhereTheyWereWhenTheCatcherComesBackByTheSameCode) {
    begin(9);
    // Sends presses one at a time and waits until the pitcher has heard each. The count is read
    // once at the start, so after the third press it must be exactly three higher: a lost press or
    // one heard twice fails.
    const auto press = [&](int64_t times) {
        for (int64_t heard = pair.seen(PITCHER).heard, i = 1; i <= times; ++i) {
            pair.wish(CATCHER, Wish::pick_up);
            ASSERT_TRUE(pair.until([&] { return pair.seen(PITCHER).heard == heard + i; }, 2)) << i;
        }
    };
    press(3);
    const int pitches = pair.seen(PITCHER).pitches;
    leave(CATCHER);
    const auto plays = [&] { return is(CATCHER, Where::field) && !pair.seen(PITCHER).held; };
    ASSERT_TRUE(pair.until(plays, 30)) << pair.seen(PITCHER).badge;
    // Being back on the field is not enough. The pitcher's count has to pass the one from before
    // the break, and one more press must then get through.
    ASSERT_TRUE(pair.until([&] { return pair.seen(PITCHER).pitches > pitches && !pair.seen(CATCHER).held; }, 60));
    press(1);
}

// A sign given before the catcher left must not be used after he returns. The pitcher holds back
// the second pitch until its sign has surely arrived, and the catcher leaves with that sign still
// unused.
TEST_F(TwoFriends, WaitForAnotherSignOfOneWhoLeftAfterHisLast) {
    begin(11, 2);
    const auto pitches = [&] { return pair.seen(PITCHER).own_pitches; };
    ASSERT_TRUE(pair.until([&] { return pitches() == 1; }, 30));
    pair.wish(PITCHER, Wish::idle);
    ASSERT_TRUE(pair.until([&] { return pair.seen(CATCHER).signs == 2; }, 30));
    pair.until([] { return false; }, 0.5);               // the pitcher has it
    leave(CATCHER);
    ASSERT_TRUE(pair.until([&] { return pair.seen(PITCHER).held; }, 2));
    // The same wish again sets him going, which the last expectation relies on; from here only the
    // lack of a valid sign may keep him from pitching.
    pair.wish(PITCHER, Wish::idle);
    // A slower line stretches the moment between the catcher's return and his new sign, in which a
    // pitcher with the old sign would throw.
    pair.line().weather.delay = 0.5;
    ASSERT_TRUE(pair.until([&] { return is(CATCHER, Where::field); }, 30));
    pair.wish(CATCHER, Wish::idle);
    // For 5 s the catcher gives no sign, and the old one may not lead to a pitch. Once he is set
    // going again, his new sign must.
    EXPECT_FALSE(pair.until([&] { return pitches() > 1; }, 5));
    pair.wish(CATCHER, Wish::idle);
    EXPECT_TRUE(pair.until([&] { return pitches() > 1; }, 20));
}

TEST_F(TwoFriends, PitchOncePerSignHoweverLongTheCatcherThinks) {
    begin(10, 3);
    ASSERT_TRUE(pair.until([&] {
        // Checked inside the wait and so at each look, not just at the end: a pitch ahead of its
        // sign is caught even if the sign follows a moment later. HasFailure then ends the wait at
        // the first such case.
        EXPECT_LE(pair.seen(PITCHER).own_pitches, pair.seen(CATCHER).signs);
        return pair.seen(PITCHER).own_pitches >= 5 || HasFailure();
    }, 240));
    // The signs may lead by one, for the pitch still to come, so the catcher does not pile them up
    // either.
    EXPECT_LE(pair.seen(CATCHER).signs, pair.seen(PITCHER).own_pitches + 1);
}

TEST_F(TwoFriends, SeeNobodyLeapHoweverFarTheyAre) {
    // The reference is taken once and read through both matches, so it shows the present state
    // each time.
    const CoopStatus& guest = pair.seen(CATCHER);
    begin(14);
    // Men are judged on the worse line, with heavy jitter and loss; the ball is judged in the
    // second match, on a line with 0.3 s of delay and little jitter.
    pair.line().weather = {.delay = 0.5, .jitter = 0.2, .loss = 0.05};
    pair.until([] { return false; }, 120);
    // Without this a match that stood still would pass, since nothing leaps where nothing moves.
    EXPECT_GT(guest.seen.plates, 3);
    EXPECT_EQ(guest.jumps, 0) << "men, by " << guest.jump << " m";
    leave(PITCHER);
    leave(CATCHER);
    begin(15);
    pair.line().weather = {.delay = 0.3, .jitter = 0.04};
    pair.until([] { return false; }, 120);
    EXPECT_GT(guest.seen.plates, 3);
    EXPECT_EQ(guest.leaps, 0) << "the ball, by " << guest.leap << " m";
}

// Each of the two closes his game or is cut off, in the room and in the match: what the other one reads.
TEST(OneOfTwoFriends, ReadsWhatBecameOfTheOther) {
    enum Way { closes, crashes };
    struct Case {
        Where where;
        CoopPair::Who gone;
        Way way;
        const char* read;
    };
    // Whoever closes his game says goodbye, so the other reads that he left; after a crash he
    // reads of a broken connection. If the pitcher closes, the catcher reads that the room is
    // gone. Some texts are just the beginning of a longer one, as they are searched for and not
    // compared.
    constexpr Case CASES[] = {
        {Where::field, CATCHER, closes, "친구가 나갔습니다"},   {Where::field, CATCHER, crashes, "친구의 연결이 끊어졌습니다"},
        {Where::field, PITCHER, closes, "방이 닫혔습니다"},     {Where::field, PITCHER, crashes, "친구의 연결이 끊어졌습니다"},
        {Where::room, CATCHER, closes, "포수가 나갔습니다"},    {Where::room, CATCHER, crashes, "포수의 연결이 끊어졌습니다"},
        {Where::room, PITCHER, closes, "방이 종료되었거나"},    {Where::room, PITCHER, crashes, "투수의 연결이 끊어졌습니다"},
    };
    for (const auto& [where, gone, way, read] : CASES) {
        CoopPair pair({.seed = 3, .weather = {.delay = 0.05}});
        const CoopPair::Who left = gone == PITCHER ? CATCHER : PITCHER;
        // In the room the other player must already be shown as connected, or there would be
        // nobody whose loss could be reported.
        const auto both_there = [&] {
            const CoopStatus& other = pair.seen(left);
            return pair.seen(gone).where == where && other.where == where && !other.held &&
                   (where == Where::field || std::string(other.room).find("연결됨") != std::string::npos);
        };
        ASSERT_TRUE(pair.until(both_there, 30)) << read << ": " << pair.seen(left).room;
        if (way == closes) EXPECT_TRUE(pair.close(gone));
        else pair.kill(gone);
        const auto reads = [&] {
            const CoopStatus& seen = pair.seen(left);
            // On the field the news stands in the badge, in the room in the room's own text.
            return std::string(where == Where::field ? seen.badge : seen.room).find(read) != std::string::npos;
        };
        // A goodbye has to arrive within 1.5 s. A crash can only be noticed by silence, which gets
        // 11 s.
        EXPECT_TRUE(pair.until(reads, way == closes ? 1.5 : 11)) << read << ": " << pair.seen(left).badge << " / "
                                                                << pair.seen(left).room;
    }
}
