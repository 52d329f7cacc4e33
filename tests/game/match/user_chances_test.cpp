// What the user gets to do in the field: soon for who learns, in time for everybody, and nothing more on a bad day.
#include "scripts/match/user_chances.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>

#include "engine/core/text.h"
#include "scripts/fielding/fielding_opportunities.h"
#include "scripts/match/scripted_player.h"
#include "scripts/practice/batting.h"
#include "scripts/referee/slots.h"
#include "support/bare_match.h"
#include "support/patience.h"

using namespace engine;

namespace {

// One frame at 60 frames a second, in seconds; every match here is advanced by it.
constexpr double STEP = 1 / 60.0;

// The ball is taken to start a metre above the origin, the same start that the tests hand to
// steer, so a steered velocity is judged along the path it was made for.
bool comes_to(const DemoMatch& match, const DVec3& velocity) {
    return fielding_opportunities::toward(DVec3(0, 1, 0), velocity, DVec3(match.field->position(match.user_position)));
}

}  // namespace

TEST(UserChances, FirstMatchesBringTheFirstHitToHimOnEveryLevel) {
    BareMatch bare;
    DemoMatch& match = bare.match();
    DemoProfile& profile = match.stage.profile;
    profile.games = 0;
    for (int finished = 0; finished < 5; ++finished) {
        for (int level = 0; level < 3; ++level) {
            // Level 0 is helped in all five rounds, levels 1 and 2 only with fewer than three
            // matches behind him: after 2 finished matches they expect 4 balls of 4, after 3 none.
            const bool learns = level == 0 || finished < 3;
            int his = 0;
            for (const std::string_view position : {"1B", "3B", "LF", "RF"}) {
                profile.set_difficulty(level);
                match.seed = 1;
                match.start_match(position);
                for (Patience wait; wait(match.phase != MatchPhase::pitch);) match.advance(STEP);
                // Who stands at positive x gets a ball towards x = -30, about 68 degrees off the
                // middle of the field and so well outside the foul line at 45. Only a turn by
                // steer can bring it to him.
                const double far_side = match.field->position(match.user_position).x > 0 ? -30 : 30;
                const DVec3 foul{far_side, 5, -12};  // on the other side
                his += comes_to(match, match.chances->steer({0, 1, 0}, foul));
            }
            EXPECT_EQ(his, learns ? 4 : 0) << "level " << level << " after " << finished << " matches";
        }
        // Recorded after all three levels have been tried, so that they share one number of
        // finished matches.
        profile.record_match("loss", format("match %d", finished), 0, 0);
    }
}

TEST(UserChances, WhoStandsAtALineIsNotSentTheSameBallAgainAndAgain) {
    constexpr int MATCHES = 24;
    BareMatch bare;
    DemoMatch& match = bare.match();
    match.stage.profile.set_difficulty(0);
    for (const std::string_view position : {"1B", "3B"}) {
        std::map<long, int> ways;  // by degree
        for (int seed = 0; seed < MATCHES; ++seed) {
            match.seed = seed;
            match.start_match(position);
            for (Patience wait; wait(match.phase != MatchPhase::pitch);) match.advance(STEP);
            const DVec3 sent = match.chances->steer({0, 1, 0}, {0, 5, -30});
            // Zero is straight out along negative z and 45 is the foul line. The sign is dropped,
            // so both corners are measured on one scale.
            const double way = std::abs(glm::degrees(std::atan2(sent.x, -sent.z)));
            EXPECT_LT(way, 45) << position << " seed " << seed;
            ++ways[std::lround(way)];
        }
        // Of 24 balls at most 12 may share a whole degree; a steering that always chose the same
        // way would put all 24 there.
        for (const auto& [way, balls] : ways) EXPECT_LE(balls, MATCHES / 2) << position << " at " << way;
    }
}

TEST(UserChances, WhoLetsEverythingPassIsSentNothingThatBringsRunnersHome) {
    int later = 0, his = 0;  // hits with a runner on base, once he has missed one
    for (const std::string_view position : {"1B", "SS", "CF"}) {
        BareMatch bare;
        DemoMatch& match = bare.match();
        match.stage.profile.set_difficulty(0);
        match.seed = 3;
        match.start_match(position);
        ScriptedPlayer player(match, 3, {.idleness = 1});
        int half = -1, batter = -1, outs = 0;
        bool for_him = false, missed = false;
        // A ball is judged when the next one is struck, for only then do batter and outs show what
        // became of it. Until they are set anew below, for_him, batter and outs still describe the
        // ball before.
        match.stage.batting.ball_struck.connect(match, [&](const Batting::Struck&) {
            if (match.user_team_bats()) return;
            const bool same_half = std::exchange(half, match.rules.half_serial) == match.rules.half_serial;
            const bool fair = match.plate.batter != batter, out = match.rules.outs > outs;
            // Once set, it lasts until the half changes. A new batter with no more outs than
            // before means that the ball for him was played and nobody was put out; the same
            // batter is taken as a foul.
            missed = same_half && (missed || (for_him && fair && !out));
            for_him = comes_to(match, match.active_ball->velocity());
            const bool costs = missed && std::ranges::any_of(match.rules.bases, [](int runner) { return runner >= 0; });
            later += costs;
            his += costs && for_him;
            batter = match.plate.batter;
            outs = match.rules.outs;
        });
        for (Patience wait; wait(match.phase != MatchPhase::finished);) {
            player.step(STEP);
            match.advance(STEP);
        }
    }
    EXPECT_GE(later, 5);
    // The division drops the rest: of 5 such hits 1 may come to him, of 8 only 2. The minimum
    // above keeps the test from passing on too few hits.
    EXPECT_LE(his, later / 4);
}
