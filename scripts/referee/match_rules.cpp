/*
 * Keeps the state of one baseball game and works out what each reported fact does to it. A play
 * opens through begin_pitch, begin_pickoff or start_live_ball, which save the runners in
 * _play_start; touches, catches and outs then change the runners, and forces and base holders are
 * derived anew. Runs wait in _pending_runs until end_play adds them to the score, moves the
 * batting order and changes sides. end_play has to follow a completed plate appearance or a third
 * out, since begin_pitch refuses to go on before it. Events leave through _log.
 */
#include "scripts/referee/match_rules.h"

#include <algorithm>

#include "engine/core/text.h"
#include "scripts/ball/bags.h"
#include "scripts/ball/ball_rules.h"

namespace {

// Plus infinity stands for a time that has not come, and its negative for one before any clock
// reading, so plain comparisons need no extra flag.
constexpr double NEVER = std::numeric_limits<double>::infinity();

// Indexed by the enum value. The assert below checks only the count, so two swapped names would
// pass it. Note that protected_runner is spelled "protected" here.
constexpr std::array<std::string_view, 29> RULING_NAMES = {
    "play_ball", "batter", "pickoff", "ball", "strike", "foul", "walk", "hit_by_pitch", "dropped_third",
    "ball_in_play", "base_left", "retouch", "base_touch", "home_touch", "fly_out", "infield_fly", "out", "home_run",
    "base_award", "run", "walkoff", "game_over", "half_inning",
    "strikeout", "ignored", "not_forced", "protected", "no_appeal", "unknown_pitch",
};
static_assert(RULING_NAMES.size() == size_t(Ruling::unknown_pitch) + 1, "name the new ruling here, in their order");

constexpr std::array<std::string_view, 9> OUT_REASON_NAMES = {
    "strikeout", "fly", "infield_fly", "tag", "force", "batter_before_first", "appeal_tagup", "appeal_missed",
    "out_of_baseline",
};
static_assert(OUT_REASON_NAMES.size() == size_t(OutReason::out_of_baseline) + 1,
              "name the new reason here, in their order");

// PitchCall::unknown has no name; pitch_call_from falls back to it when the text matches none of
// these.
constexpr std::array<std::string_view, 4> PITCH_CALL_NAMES = {"ball", "strike", "swing", "hbp"};

// The position in the table is the enum value: "swing" is found at index 2 and becomes
// PitchCall(2). The match is exact, which is why pitch_call_from lowers the case first.
template <class Enum, size_t COUNT>
std::optional<Enum> from_name(const std::array<std::string_view, COUNT>& names, std::string_view name) {
    const auto found = std::find(names.begin(), names.end(), name);
    if (found == names.end()) return std::nullopt;
    return Enum(found - names.begin());
}

bool is_appeal(OutReason reason) { return reason == OutReason::appeal_missed || reason == OutReason::appeal_tagup; }

bool has_missed(const RunnerRecord& runner, int base) {
    return std::find(runner.missed.begin(), runner.missed.end(), base) != runner.missed.end();
}

void add_missed(RunnerRecord& runner, int base) {
    if (!has_missed(runner, base)) runner.missed.push_back(base);
}

// False for 0 and 4, the two ends at home: nobody can stay there, and bases has slots only for 1
// to 3.
bool on_field_base(int base) { return base >= 1 && base <= 3; }

}  // namespace

std::string_view ruling_name(Ruling ruling) { return RULING_NAMES[size_t(ruling)]; }
std::optional<Ruling> ruling_from(std::string_view name) { return from_name<Ruling>(RULING_NAMES, name); }
std::string_view out_reason_name(OutReason reason) { return OUT_REASON_NAMES[size_t(reason)]; }
std::optional<OutReason> out_reason_from(std::string_view name) { return from_name<OutReason>(OUT_REASON_NAMES, name); }
PitchCall pitch_call_from(std::string_view name) {
    return from_name<PitchCall>(PITCH_CALL_NAMES, engine::lower_ascii(std::string(name))).value_or(PitchCall::unknown);
}

void MatchRules::reset(int regulation) {
    // Assigning only the MatchState part clears the game, its events and the id counter, while
    // guaranteed_team, guaranteed_slot, max_innings and recorded keep their values.
    // _body_touch_play lies outside that part and is cleared separately.
    static_cast<MatchState&>(*this) = MatchState();
    regulation_innings = std::max(regulation, 1);
    _body_touch_play = -1;
}

// --- the course of a game

int MatchRules::begin_plate() {
    if (_closed()) return -1;
    // A batter already at the plate is kept with his count, so this may be called before every
    // pitch.
    if (runner(active_batter)) return active_batter;
    RunnerRecord batter;
    // Ids rise in the order of batting. _entitled and _legal_runs rely on it: the smaller id is
    // the man ahead.
    batter.id = _next_id++;
    batter.team = half;
    batter.slot = batting_order[size_t(half)];
    active_batter = batter.id;
    balls = strikes = 0;
    plate_complete = false;
    runners[batter.id] = batter;
    _log({.event = Ruling::batter, .runner = batter.id, .slot = batter.slot});
    return active_batter;
}

bool MatchRules::begin_pitch() {
    if (_closed() || plate_complete) return false;
    begin_plate();
    if (!live) _begin_play();
    // Noted again even when a pickoff has already opened the play, because a dropped third strike
    // is judged by first base and the outs as this pitch began.
    _pitch_first_occupied = bases[0] >= 0;
    _pitch_outs = outs;
    return true;
}

void MatchRules::take_back_pitch() {
    if (!live || plate_complete) return;
    _restore_play_start();
    live = false;
}

// Only between plays. The play opened here may go on to carry the pitch, as begin_pitch joins a
// live play.
bool MatchRules::begin_pickoff() {
    if (_closed() || plate_complete || live) return false;
    begin_plate();
    _begin_play();
    _log({.event = Ruling::pickoff});
    return true;
}

PlayEnd MatchRules::end_play() {
    PlayEnd end;
    if (finished) return end;
    const size_t side = size_t(half);
    // Taken before the score moves, because _legal_runs works out from the old score how many runs
    // a walk-off needs.
    const std::vector<PendingRun> runs = _legal_runs(_third_out);
    std::vector<int>& line = line_score[side];
    if (line.size() < size_t(inning)) line.resize(size_t(inning), 0);
    for (const PendingRun& run : runs) {
        score[side] += 1;
        line[size_t(inning) - 1] += 1;
        end.scored_runner_ids.push_back(run.runner);
        _log({.event = Ruling::run, .runner = run.runner, .team = half, .time = run.time});
    }
    _pending_runs.clear();
    live = false;

    // Only a completed plate appearance moves the order on, slot 8 being followed by 0. If a
    // pickoff makes the third out, the same slot stays due for the team's next half-inning.
    if (plate_complete) {
        batting_order[side] = (batting_order[side] + 1) % 9;
        completed_plates += 1;
        active_batter = -1;
        balls = strikes = 0;
        plate_complete = false;
    }

    // The home lead is tested before the outs, so a walk-off ends the game even with fewer than
    // three out. After a top half that leaves the home team ahead, no bottom half is played.
    const bool last_inning = inning >= regulation_innings;
    const bool home_leads = score[1] > score[0];
    if (last_inning && half == 1 && home_leads) {
        _finish(1, Ruling::walkoff);
    } else if (outs >= 3) {
        if (last_inning && half == 0 && home_leads) {
            _finish(1, Ruling::game_over);
        } else if (last_inning && half == 1 && score[0] != score[1]) {
            // A home lead was dealt with above, so unequal scores here mean that the away team
            // won.
            _finish(0, Ruling::game_over);
        } else if (half == 1 && max_innings > 0 && inning >= max_innings && score[0] == score[1]) {
            _finish(-1, Ruling::game_over);
        } else {
            _begin_half();
            end.half_changed = true;
        }
    }
    if (!finished && !end.half_changed) {
        // Men out or scored leave the map only now, since appeals, awards and _legal_runs look
        // them up while the play lasts.
        std::erase_if(runners, [](const auto& entry) { return entry.second.out || entry.second.scored; });
        // Who keeps a base stands on it, though time was called while he was beside it.
        for (auto& [id, man] : runners) man.on_base = on_field_base(man.base);
        _update_forces();
        _update_bases();
    }
    _forget_play();
    end.runs_scored = int(runs.size());
    return end;
}

void MatchRules::_begin_play() {
    live = true;
    // The new serial marks the events of this play and lets resolve_body_pitch accept one touch in
    // each play.
    play_serial += 1;
    _forget_play();
    for (auto& [id, man] : runners) {
        if (man.out || man.scored) continue;
        man.start_base = man.tagup_base = man.base;
        man.retouch_required = false;
        // Chosen for the test in caught_fly: a man on his base does not count as away until
        // leave_base gives a time, and one already off it counts as gone before any catch.
        man.tagup_departure = man.on_base ? NEVER : -NEVER;
        man.tagup_last_touch = -NEVER;
        if (on_field_base(man.base)) man.overrun_protected = false;
        man.force_target = 0;
        // Copied after the fields above are set, so a restored man has them as they were when the
        // play began.
        _play_start[id] = man;
    }
    _pitch_first_occupied = bases[0] >= 0;
    _pitch_outs = outs;
}

// Runs at both ends of a play, so an old third out cannot cancel the runs of the next one.
void MatchRules::_forget_play() {
    _pending_runs.clear();
    _play_outs.clear();
    _play_start.clear();
    _third_out.reset();
    _fly_caught = _infield_fly = _home_run_award = false;
    _body_touch_play = -1;
}

// A dead ball: nothing of this play has happened.
void MatchRules::_restore_play_start() {
    // A fourth-out appeal did not raise outs, so only the others are taken off. With one out
    // before the play and two in it, 3 goes back to 1.
    for (const OutRecord& record : _play_outs) {
        if (!record.fourth_out_appeal) outs = std::max(0, outs - 1);
    }
    // _play_start stays filled, because the same play may go on, as in resolve_body_pitch, and
    // forces are worked out from it. The score needs no undoing, since runs reach it only in
    // end_play.
    for (const auto& [id, man] : _play_start) runners[id] = man;
    _pending_runs.clear();
    _play_outs.clear();
    _third_out.reset();
    _fly_caught = _infield_fly = false;
    _update_forces();
    _update_bases();
}

void MatchRules::_begin_half() {
    if (half == 1) inning += 1;
    half = 1 - half;
    half_serial += 1;
    outs = balls = strikes = 0;
    active_batter = -1;
    plate_complete = false;
    runners.clear();
    bases = {-1, -1, -1};
    std::vector<int>& line = line_score[size_t(half)];
    if (line.size() < size_t(inning)) line.resize(size_t(inning), 0);
    if (half == guaranteed_team && guaranteed_slot >= 0 && guaranteed_slot <= 8) {
        int& due = batting_order[size_t(half)];
        // Counts the batters who come before the chosen slot. If 7 is due and 0 chosen, (0 - 7 +
        // 9) % 9 = 2, within the window, and the order stands. If 3 is due and 1 chosen, the
        // result is 7, so slot 1 becomes due at once.
        if ((guaranteed_slot - due + 9) % 9 > GUARANTEED_WINDOW) due = guaranteed_slot;
    }
    _log({.event = Ruling::half_inning});
}

// who is the winning team, or -1 for a tie. Runners and bases are left as they stood, unlike at a
// change of sides.
void MatchRules::_finish(int who, Ruling kind) {
    finished = true;
    winner = who;
    _log({.event = kind});
}

// --- pitches

Ruling MatchRules::pitch(PitchCall call, bool caught, double time) {
    // begin_pitch is tried last because it changes the state: it opens a play when none is under
    // way.
    if (_closed() || plate_complete || (!live && !begin_pitch())) return Ruling::ignored;
    return _apply_pitch(call, caught, time);
}

Ruling MatchRules::_apply_pitch(PitchCall call, bool caught, double time) {
    const int batter = active_batter;
    switch (call) {
        case PitchCall::unknown:
            // The count is unchanged and the play stays open, so the pitch can be reported again
            // with a known call.
            return Ruling::unknown_pitch;
        case PitchCall::hbp:
            _award_first(Ruling::hit_by_pitch, time);
            return Ruling::hit_by_pitch;
        case PitchCall::ball:
            balls += 1;
            if (balls < 4) {
                _log({.event = Ruling::ball, .time = time});
                return Ruling::ball;
            }
            _award_first(Ruling::walk, time);
            return Ruling::walk;
        case PitchCall::strike:
        case PitchCall::swing:
            break;
    }
    strikes += 1;
    if (strikes < 3) {
        _log({.event = Ruling::strike, .time = time});
        return Ruling::strike;
    }
    plate_complete = true;
    // caught matters only here. The batter may run if first was empty or two were out when the
    // pitch began; with first taken and one out, he is out even though the ball was dropped.
    if (!caught && (!_pitch_first_occupied || _pitch_outs == 2)) {
        runners[batter].live_runner = true;
        _update_forces();
        _log({.event = Ruling::dropped_third, .runner = batter, .time = time});
        return Ruling::dropped_third;
    }
    retire(batter, OutReason::strikeout, 0, time);
    return Ruling::strikeout;
}

void MatchRules::_award_first(Ruling kind, double time) {
    const int batter = active_batter;
    plate_complete = true;
    runners[batter].live_runner = true;
    size_t pushed = 0;  // runners in an unbroken row from first
    while (pushed < bases.size() && bases[pushed] >= 0) ++pushed;
    // A copy, since each touch_base below rewrites bases.
    const std::array<int, 3> holders = bases;
    _update_forces();
    // The man furthest ahead moves first. With the bases loaded, third goes home, second to third
    // and first to second. With only first and third held, the row is 1 long and the man on third
    // stays.
    for (size_t i = pushed; i > 0; --i) touch_base(holders[i - 1], int(i) + 1, time);
    touch_base(batter, 1, time);
    // The ball is dead, but plate_complete stays set for end_play, which also counts a run forced
    // in.
    live = false;
    _log({.event = kind, .runner = batter, .time = time});
}

BodyPitchAnswer MatchRules::resolve_body_pitch(const BodyPitch& contact, double time) {
    if (_closed() || plate_complete || _body_touch_play == play_serial || (!live && !begin_pitch())) return {};
    _body_touch_play = play_serial;
    // Runners who set off with the pitch go back first, so an award pushes them on from their old
    // bases.
    _restore_play_start();

    const bool strike = ball_rules::hit_is_strike(contact.swung, contact.in_zone, contact.bounces);
    const PitchCall call = strike                     ? PitchCall::strike
                           : contact.attempt_to_avoid ? PitchCall::hbp
                                                      : PitchCall::ball;
    // Passed as caught, so a third strike is an out and not a dropped third. With two strikes
    // already, a strike answers strikeout and shows dead_ball_strike.
    const Ruling event = _apply_pitch(call, true, time);
    live = false;
    const Verdict shown = event == Ruling::walk           ? Verdict::dead_ball_walk
                          : event == Ruling::hit_by_pitch ? Verdict::hit_by_pitch
                          : strike                        ? Verdict::dead_ball_strike
                                                          : Verdict::dead_ball_ball;
    return {event, shown, event == Ruling::walk || event == Ruling::hit_by_pitch};
}

// --- the ball in play

int MatchRules::start_live_ball() {
    if (_closed()) return -1;
    begin_plate();
    if (!live) _begin_play();
    // Set as soon as the ball is hit, so end_play brings up the next batter; foul_ball takes it
    // back.
    plate_complete = true;
    runners[active_batter].live_runner = true;
    _update_forces();
    _log({.event = Ruling::ball_in_play, .runner = active_batter});
    return active_batter;
}

bool MatchRules::leave_base(int id, double time) {
    RunnerRecord* man = _runner(id);
    if (!live || !man || !man->running()) return false;
    // on_base is cleared below, so a repeated report keeps the first tagup_departure until he
    // touches the base again.
    if (man->on_base && man->base == man->tagup_base) man->tagup_departure = time;
    man->on_base = false;
    man->departure_time = time;
    _update_bases();
    _log({.event = Ruling::base_left, .runner = id, .base = man->base, .time = time});
    return true;
}

void MatchRules::set_overrun_protection(int id, bool is_protected) {
    if (RunnerRecord* man = _runner(id)) man->overrun_protected = is_protected;
}

Ruling MatchRules::touch_base(int id, int base, double time) {
    RunnerRecord* found = _runner(id);
    if (_closed() || !found || base < 1 || base > HOME || !found->running()) return Ruling::ignored;
    RunnerRecord& man = *found;
    if (base == man.tagup_base) man.tagup_last_touch = time;
    const bool retouch = base == man.base;
    // Whoever goes further than the next base, forwards or back, has passed the ones between.
    const auto [low, high] = std::minmax({base, man.base});
    for (int passed = low + 1; passed < high; ++passed) add_missed(man, passed);
    // A later touch clears an earlier miss, and with it the ground for an appeal there. Running
    // from 1 to 3 lists 2; coming back to 2 removes it.
    std::erase(man.missed, base);
    man.base = base;
    man.on_base = base < HOME;
    man.last_touch_time = time;
    if (base == man.tagup_base) man.retouch_required = false;
    if (!retouch) {
        if (base == 1) {
            // Given once, to a batter who reaches first in the play he began at the plate.
            // Touching another base ends it.
            if (!man.first_touched && man.start_base == 0) man.overrun_protected = true;
            man.first_touched = true;
        } else {
            man.overrun_protected = false;
        }
        if (base == HOME) {
            man.scored = true;
            man.score_time = time;
            // Only pending: a later out or award can still take this run away.
            _pending_runs.push_back({id, time});
        }
    }
    _update_forces();
    _update_bases();
    const Ruling event = retouch ? Ruling::retouch : base == HOME ? Ruling::home_touch : Ruling::base_touch;
    _log({.event = event, .runner = id, .base = base, .time = time});
    return event;
}

Ruling MatchRules::caught_fly(double time) {
    if (!live || _closed()) return Ruling::ignored;
    // Set before the forces are worked out, since a catch lifts them all.
    _fly_caught = true;
    const int batter = active_batter;
    for (const auto& [id, start] : _play_start) {
        RunnerRecord* man = _runner(id);
        if (id == batter || !man || man->out) continue;
        man->tagup_base = start.base;
        // Off his base at the catch: gone before it and not back since.
        const bool away = man->tagup_departure < time && man->tagup_last_touch <= man->tagup_departure;
        // Left at 2.0, back at 3.0, caught at 4.0: not away. If he leaves again at 3.5, he is away
        // and open to appeal_tagup until he touches his starting base.
        if (on_field_base(start.base) && away) man->retouch_required = true;
    }
    _update_forces();
    // After a declared infield fly the batter is out already and retire ignores this, so the catch
    // adds no second out.
    retire(batter, OutReason::fly, 0, time);
    _log({.event = Ruling::fly_out, .runner = batter, .time = time});
    return Ruling::fly_out;
}

bool MatchRules::declare_infield_fly(double time) {
    if (!live || _closed() || _infield_fly || outs >= 2) return false;
    // Judged by the bases held when the play began; runners who have moved since make no
    // difference.
    std::array<bool, 4> held{};
    for (const auto& [id, start] : _play_start) {
        if (start.base < HOME) held[size_t(start.base)] = true;
    }
    if (!held[1] || !held[2]) return false;
    _infield_fly = true;
    const int batter = active_batter;
    retire(batter, OutReason::infield_fly, 0, time);
    _log({.event = Ruling::infield_fly, .runner = batter, .time = time});
    return true;
}

Ruling MatchRules::foul_ball(double time) {
    // Tests finished and not _closed(), because a third out made during this play is undone with
    // the rest.
    if (!live || finished) return Ruling::ignored;
    _restore_play_start();
    plate_complete = false;
    // From 0 it becomes 1, but 2 stays 2, so a foul here does not strike the batter out.
    strikes = std::min(2, strikes + 1);
    live = false;
    _log({.event = Ruling::foul, .time = time});
    return Ruling::foul;
}

Ruling MatchRules::retire(int id, OutReason reason, int base, double time) {
    RunnerRecord* found = _runner(id);
    const bool appeal = is_appeal(reason);
    if (finished || !found || found->out) return Ruling::ignored;
    // Appeals get through where other outs do not: after the third out, and against a man who has
    // touched home.
    if ((outs >= 3 || found->scored) && !appeal) return Ruling::ignored;
    RunnerRecord& man = *found;
    const bool forced_here = man.force_target != 0 && base == man.force_target;
    if (reason == OutReason::force && !forced_here) return Ruling::not_forced;
    if (reason == OutReason::tag && (_entitled(man) || man.overrun_protected)) return Ruling::protected_runner;
    if (reason == OutReason::appeal_tagup && !man.retouch_required) return Ruling::no_appeal;
    if (reason == OutReason::appeal_missed && !has_missed(man, base)) return Ruling::no_appeal;

    OutRecord record{.runner = id, .reason = reason, .base = base, .time = time};
    // A tag on a man still forced on counts as a force, so as the third out it cancels the runs of
    // the play.
    record.force = reason == OutReason::force || (reason == OutReason::tag && man.force_target != 0) ||
                   (reason == OutReason::appeal_missed && forced_here);
    // A high fly may come down after the batter has run past first: caught, he never got there.
    const bool at_bat = reason == OutReason::fly || reason == OutReason::infield_fly || reason == OutReason::strikeout;
    record.batter_before_first = id == active_batter && (at_bat || !man.first_touched);
    record.fourth_out_appeal = outs >= 3;
    // Counted before he is marked out, to weigh a fourth out below. Say a run came in at 5.0 and a
    // plain tag made the third out at 6.0: the run counts. An appeal that then wins a force takes
    // the runs from 1 to 0 and replaces the third out.
    const size_t runs_before = _legal_runs(_third_out).size();
    if (!record.fourth_out_appeal) outs += 1;
    record.number = outs;
    man.out = true;
    // His entry may stay in _pending_runs, because _legal_runs passes over men who are out.
    man.scored = man.on_base = man.overrun_protected = false;
    if (id == active_batter) plate_complete = true;
    _play_outs.push_back(record);
    // The defence may choose a fourth out in place of the third, where that cancels runs.
    if (outs >= 3 && (!record.fourth_out_appeal || _legal_runs(record).size() < runs_before)) _third_out = record;
    _update_forces();
    _update_bases();
    _log({.event = Ruling::out, .runner = id, .base = base, .time = time, .out = record});
    return Ruling::out;
}

Ruling MatchRules::home_run(double time) {
    if (_closed() || (!live && start_live_ball() < 0)) return Ruling::ignored;
    // Keeps _legal_runs from cutting the runs down to the winning one.
    _home_run_award = true;
    // Goes by id, so the men ahead move first. Each touch brings a man one base on until he
    // scores, which ends his loop.
    for (const auto& [id, man] : runners) {
        while (man.running()) touch_base(id, man.base + 1, time);
    }
    live = false;
    _log({.event = Ruling::home_run, .time = time});
    return Ruling::home_run;
}

Ruling MatchRules::award_bases(int count, double time, bool from_pitch, const std::map<int, int>& origins) {
    if (count <= 0 || finished || (!live && start_live_ball() < 0)) return Ruling::ignored;
    for (auto& [id, man] : runners) {
        if (!man.live_runner || man.out) continue;
        const auto given = origins.find(id);
        // An origin given for him goes before the other two. Two bases from first lead to third;
        // from third, min(5, 4) stops at home.
        const int origin = given != origins.end() ? given->second : from_pitch ? man.start_base : man.base;
        const int destination = std::min(origin + count, HOME);
        if (destination < HOME && man.base >= destination) {
            // He is on his awarded base or past it, so he is placed there, and a run he had
            // touched in is withdrawn.
            man.base = destination;
            man.on_base = true;
            man.scored = man.overrun_protected = false;
            man.score_time = NEVER;
            std::erase_if(_pending_runs, [id = id](const PendingRun& run) { return run.runner == id; });
        } else {
            // The test for ignored ends the loop when three are out: touch_base then refuses and
            // his base no longer changes.
            while (man.running() && man.base < destination && touch_base(id, man.base + 1, time) != Ruling::ignored) {}
        }
    }
    _update_forces();
    _update_bases();
    live = false;
    _log({.event = Ruling::base_award, .count = count, .time = time});
    return Ruling::base_award;
}

// --- who may stay where

// Forced are the batter, and everyone whom the men behind him push on, from their bases at the start of the play.
void MatchRules::_update_forces() {
    for (auto& [id, man] : runners) man.force_target = 0;
    RunnerRecord* batter = _runner(active_batter);
    // With the batter out or the fly caught, nobody pushes from behind and the targets stay 0.
    if (_fly_caught || _infield_fly || !batter || !batter->live_runner || batter->out) return;
    if (!batter->first_touched) batter->force_target = 1;
    for (int origin = 1; origin <= 3; ++origin) {
        const auto start = std::find_if(_play_start.begin(), _play_start.end(),
                                        [&](const auto& entry) { return entry.second.base == origin; });
        RunnerRecord* man = start == _play_start.end() ? nullptr : _runner(start->first);
        // An empty base or a man put out breaks the chain. With first and third held at the start,
        // the man from first is forced to second, but the man from third is free.
        if (!man || man->out) return;
        const int next = origin + 1;
        // Who missed it on his way home is still forced to it.
        if (man->base < next || has_missed(*man, next)) man->force_target = next;
    }
}

// Of two on one base it belongs to the man ahead, unless he is forced on.
bool MatchRules::_entitled(const RunnerRecord& man) const {
    // A man whose target lies beyond his base has no claim to it. If ids 4 and 5 stand on second,
    // it belongs to 4; once 4 is forced to third, 3 > 2 and it belongs to 5.
    const auto holds = [](const RunnerRecord& who) {
        return who.on_base && on_field_base(who.base) && who.force_target <= who.base;
    };
    if (man.out || man.scored || !holds(man)) return false;
    return std::none_of(runners.begin(), runners.end(), [&](const auto& entry) {
        const RunnerRecord& other = entry.second;
        return other.id < man.id && other.base == man.base && !other.out && !other.scored && holds(other);
    });
}

void MatchRules::_update_bases() {
    bases = {-1, -1, -1};
    for (const auto& [id, man] : runners) {
        if (!man.running() || !on_field_base(man.base)) continue;
        int& holder = bases[size_t(man.base) - 1];
        // A man who has stepped off still counts as holder. The lower id is entered first, and a
        // man entitled to the base replaces him.
        if (holder < 0 || _entitled(man)) holder = id;
    }
}

// --- runs

std::vector<PendingRun> MatchRules::_legal_runs(const std::optional<OutRecord>& third_out) const {
    std::vector<PendingRun> runs;
    // These third outs void the runs even if they came in earlier.
    if (third_out && (third_out->force || third_out->batter_before_first)) return runs;
    for (const PendingRun& run : _pending_runs) {
        const RunnerRecord* man = runner(run.runner);
        if (!man || man->out) continue;
        // A run at the very moment of the out does not count.
        if (third_out && run.time >= third_out->time) continue;
        // An appeal as the third out also stops everyone who followed.
        if (third_out && is_appeal(third_out->reason) && run.runner > third_out->runner) continue;
        runs.push_back(run);
    }
    // The cut below drops from the end, so the latest runs have to stand there; equal times keep
    // the order of touching.
    std::ranges::stable_sort(runs, {}, &PendingRun::time);
    if (half == 1 && inning >= regulation_innings && !_home_run_award) {
        // Trailing 2 to 3, the home team needs 3 - 2 + 1 = 2 runs, and a third is dropped. With
        // the score level it needs 1.
        const size_t needed = size_t(std::max(1, score[0] - score[1] + 1));
        if (runs.size() > needed) runs.resize(needed);
    }
    return runs;
}

// --- questions

RunnerRecord* MatchRules::_runner(int id) {
    const auto found = runners.find(id);
    return found == runners.end() ? nullptr : &found->second;
}

// _runner only looks the id up, so casting const away changes nothing.
const RunnerRecord* MatchRules::runner(int id) const { return const_cast<MatchRules*>(this)->_runner(id); }

int MatchRules::force_target(int id) const {
    const RunnerRecord* man = runner(id);
    return man ? man->force_target : 0;
}

bool MatchRules::entitled_to_base(int id) const {
    const RunnerRecord* man = runner(id);
    return man && _entitled(*man);
}

bool MatchRules::forced_out() const { return std::ranges::any_of(_play_outs, &OutRecord::force); }

// Counts with the same _legal_runs as end_play, so a run shown here disappears again if a later
// out cancels it.
std::array<int, 2> MatchRules::projected_score() const {
    std::array<int, 2> projected = score;
    projected[size_t(half)] += int(_legal_runs(_third_out).size());
    return projected;
}

// Only the GameState part of *this is copied; events, pending runs and the saved runners are left
// out.
RulesSnapshot MatchRules::snapshot() const { return {*this, projected_score()}; }

// Stamps the event with the inning, half and play of this moment, so state is changed before
// logging: half_inning already carries the new half.
void MatchRules::_log(RulesEvent event) {
    event.inning = inning;
    event.half = half;
    event.play = play_serial;
    last_event = event.event;
    events.push_back(event);
    if (events.size() > EVENT_LIMIT) events.pop_front();
    recorded.emit(event);
}
