// Plays whole matches without a picture and looks for what must never be: a play that does not end, a score that the
// log does not bear out, a place that is no number, a man who stands still for ever. Used by the tests, by the program
// play_matches and by whoever looks for a fault.
#pragma once

#include <array>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "scripts/match/scripted_player.h"
#include "scripts/referee/match_summary.h"
#include "support/trick_watch.h"

namespace match_run {

// What happened in one match or in many. Plain numbers: may be added up, and handed from process to process.
struct Tally {
    int matches = 0, halves = 0, steps = 0, pitches = 0, plays = 0, faults = 0;
    double seconds = 0;                                   // of match clock
    std::array<int, 2> runs{}, hits{}, home_runs{};       // by team
    int strikeouts = 0, walks = 0, hit_batters = 0;
    int grounders = 0, grounder_outs = 0;                 // fair, and somebody out by one
    int liners = 0, liners_caught = 0, flies = 0, flies_caught = 0;
    int double_plays = 0, steals = 0, caught_stealing = 0;
    int grounders_for_two = 0, turned_two = 0;            // with a man on first and less than two out
    std::array<int, 3> singles{}, two_bases{};            // with a man on that base; he came two bases further
    int forced_on_hits = 0;                               // at second by an outfielder, on a ball that fell before him
    int passed = 0, passed_advances = 0;                  // live pitches that the catcher lost; somebody went on
    int throws = 0, wild_throws = 0;                      // wild: nobody caught it
    int doubles = 0, triples = 0;
    int thrown_behind = 0, restless = 0;                  // to first, for nothing; fielders without a plan
    int fouls = 0, dead_balls = 0;
    int cut_idle = 0, cut_long = 0;                       // plays ended by a watchdog: nobody did anything, or too long
    int batters = 0, contacts = 0;                        // plates; balls that a bat met
    std::array<int, 181> launches{}, in_play{};           // of them, by degree from -90; those not foul
    int user_bats = 0, user_hits = 0, user_home_runs = 0, user_wins = 0;  // bats: without walks
    int user_hit_matches = 0;                             // in which he had a hit
    std::array<int, 301> waits{};                         // by second, of the user between two things that he does
    int outs = 0;                                         // but for strikeouts
    int in_the_eye = 0;                                   // moments at which the user looked into a body
    double nearest = INFINITY;                            // m that one was from his eye
    TrickTally tricks;
    Tally& operator+=(const Tally& other);
};
std::string table(const Tally& tally);                    // for people
std::string of_user(const Tally& tally);                  // in a line: what he hit, how long he waited

struct Report {
    MatchSummary summary;
    Tally tally;
    std::vector<std::string> faults;                      // with the match clock; empty: all is well
    uint32_t fingerprint = 0;                             // of the referee's log: the same seed gives the same
};
struct Order {
    std::string_view role;                                // empty: nobody plays, the computer does
    int64_t seed = 1;
    double step = 1.0 / 60;                               // s
    double longest = 7200;                                // s of match clock
    ScriptedPlayer::Skill skill{};                        // of the user,
    std::optional<int> difficulty;                        // and what he chose; none: what he has
    bool newcomer = false;                                // it is his first match
    std::function<void(const std::string&)> told;         // a line a play
};
Report play(DemoMatch& match, const Order& order);

// Not a match, only the moment for the user's trick: he pitches with a runner on that base, runs from there, or bats.
TrickTally try_trick(DemoMatch& match, const Order& order, int base);

// One set piece to its end; idle: he only watches. None: it went on for ever. fault: of the people on the field.
std::optional<MatchSummary> practise(DemoMatch& match, std::string_view situation, int64_t seed, bool idle,
                                     double step, const std::function<void(const std::string&)>& fault =
                                                      [](const std::string&) {});

}  // namespace match_run
