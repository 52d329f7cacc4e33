// What an umpire calls, and what came of a pitch or a play. Whoever wants to know compares these; the words for the
// player stand in one table and decide nothing.
#pragma once

#include <cstdint>

enum class Verdict : uint8_t {
    none, ball, strike, strikeout, walk, fair, foul, out, safe,
    hit_by_pitch, dead_ball_strike, dead_ball_ball, dead_ball_walk,  // time first, then what the dead ball counts as
    play_ball,
};

struct Call {
    Verdict verdict = Verdict::none;
    int base = 0;        // 0 at the plate, 4 home
    int64_t serial = 0;  // rises by one with each, through all matches of a run
};

// In matches and practices.
enum class PlayResult : uint8_t {
    none,
    ball, strike, swing_missed, strikeout, walk, foul,
    hit_by_pitch, hit_ball, hit_strike, hit_strikeout,  // the batter was hit: he goes to first, or it counted as this
    home_run, one_base, two_bases,                      // awarded
    overran_first,                                      // and may go back there unharmed
    side_retired, over, time_called,
    runner_stays,                                       // on his base, as the user asked
    picked_off, back_in_time,
    challenge_over,                                     // no time left for a situation
    batted, grounder, liner, fly, off_wall,             // still open
    out, hit, safe,
    caught, missed, thrown_out,                         // by the catcher: a pitch, a runner who steals
};
const char* words_for(PlayResult result);
