// How a match is kept in its checkpoint, and goes on from it.
#include "scripts/match/demo_match.h"
#include "scripts/match/live_scoreboard.h"
#include "scripts/match/pitcher_book.h"
#include "scripts/match/plate_cycle.h"
#include "scripts/match/play_ending.h"
#include "scripts/match/runner_role.h"
#include "scripts/practice/batting.h"
#include "scripts/profile/demo_profile.h"
#include "scripts/referee/match_checkpoint.h"

void DemoMatch::save_checkpoint() {
    if (is_kept()) _checkpoint().save();
}

// From here on the match is over, whatever happens to the program: who finds it enters it in the player's records.
MatchSummary DemoMatch::save_result() {
    // The finished mark goes on the copy alone, so this match's own rules stay untouched. The
    // summary is returned even where is_kept() forbids writing.
    MatchCheckpoint result = _checkpoint();
    result.rules.finished = true;
    if (is_kept()) result.save();
    return result.summary();
}

// Both saves ask this first: one failing condition, such as a negative user_position, and nothing
// is written.
bool DemoMatch::is_kept() const {
    return ordinary() && !coop && user_position >= 0 && !stage.profile.read_only;
}

MatchCheckpoint DemoMatch::_checkpoint() const {
    MatchCheckpoint saved;
    saved.rules = rules;
    // A negative position cast to size_t would index far outside POSITIONS, so without one the
    // role keeps its default.
    if (user_position >= 0) saved.role = POSITIONS[size_t(user_position)];
    saved.character = character_id;
    saved.match_id = match_id;
    saved.difficulty = difficulty;
    saved.stamina = pitcher_book->stamina;
    saved.age = age;
    saved.rng_state = rng.state();
    saved.pitch_count = pitcher_book->pitch_count;
    saved.completed_frames = completed_frames;
    saved.pitch_release_serial = pitcher_book->release_serial;
    saved.user = user;
    saved.pitchers = pitcher_book->states;
    saved.pitcher_hits = pitcher_book->hits;
    saved.pitcher_recovery = pitcher_book->recovery.snapshot();
    saved.grip_mode = stage.batting.grip_mode;
    // Filled only while he walks back. Its presence decides in resume_checkpoint between finishing
    // that walk and starting a new plate.
    if (runner->returning_to_dugout) {
        const FpRunner& body = *runners->runner;
        saved.dugout_return = {body.world_position(), {float(body.look_pitch), float(body.look_yaw), 0}};
    }
    return saved;
}

// No field of the match changes until the checks have passed. _start comes before the restoring,
// so that the saved values overwrite those of a fresh match and not the other way round.
bool DemoMatch::resume_checkpoint() {
    const std::optional<MatchCheckpoint> saved = MatchCheckpoint::read();
    if (!saved || saved->rules.finished) return false;
    const bool playable = balance_rules::is_playable(saved->character);
    // An owned character that is not playable does not stop the match: it goes on with the
    // profile's gameplay character instead.
    if (!playable && std::ranges::count(stage.profile.owned, saved->character) == 0) return false;
    _start(saved->role, playable ? saved->character : stage.profile.gameplay_character_id());
    // Only the MatchState part is assigned; whatever rules holds beyond it stays as _start left
    // it.
    static_cast<MatchState&>(rules) = saved->rules;
    match_id = saved->match_id;
    difficulty = saved->difficulty;
    age = saved->age;
    rng.set_state(saved->rng_state);
    completed_frames = saved->completed_frames;
    user = saved->user;
    // Needs rules and user restored already: the batter is looked up in the one, and assigning the
    // other later would wipe out the insert.
    const RunnerRecord* batter = rules.runner(rules.active_batter);  // one in the middle of his plate has been counted
    if (batter && own_runner(*batter)) user.counted_batters.insert(batter->id);
    pitcher_book->stamina = saved->stamina;
    pitcher_book->pitch_count = saved->pitch_count;
    pitcher_book->release_serial = saved->pitch_release_serial;
    pitcher_book->states = saved->pitchers;
    pitcher_book->hits = saved->pitcher_hits;
    pitcher_book->recovery.restore(saved->pitcher_recovery);
    stage.batting.grip_mode = stage.profile.grip_mode = saved->grip_mode;
    if (saved->dugout_return) {
        plate.batter = rules.active_batter;
        runners->sync();
        enter(MatchPhase::between);
        phase_age = ending->between_delay;  // the next plate comes as soon as he is there
        runner->walk_back_from(saved->dugout_return->position, saved->dugout_return->view);
    } else {
        plate_cycle->new_plate();
    }
    scoreboard->refresh();
    say("경기 재개", 1.8);
    return true;
}
