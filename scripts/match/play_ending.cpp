#include "scripts/match/play_ending.h"

#include <algorithm>

#include "engine/core/text.h"
#include "scripts/ball/bags.h"
#include "scripts/match/ball_return.h"
#include "scripts/match/base_awards.h"
#include "scripts/match/bench.h"
#include "scripts/match/commentary.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/match_controls.h"
#include "scripts/match/match_partner.h"
#include "scripts/match/match_pickoff.h"
#include "scripts/match/match_recorder.h"
#include "scripts/match/match_situation.h"
#include "scripts/match/pitcher_book.h"
#include "scripts/match/pitcher_role.h"
#include "scripts/match/plate_cycle.h"
#include "scripts/match/rulings.h"
#include "scripts/match/runner_role.h"
#include "scripts/platform/stadium_audio.h"
#include "scripts/practice/batting.h"
#include "scripts/practice/catching.h"
#include "scripts/practice/pitching.h"
#include "scripts/referee/slots.h"

using engine::Vec3;

namespace {

constexpr double APPEAL_TIME = 1.0;                           // s after a third out
constexpr double MAKES_UP_HIS_MIND = 1.25;                    // s that the user has on a base
constexpr double STRAYS = 4;                                  // s that he may stand beside one
constexpr double COMPUTER_IDLE = 5, PERSON_IDLE = 8, LONGEST = 22;  // s of a play in which nothing is at stake
constexpr double LONGEST_RUN = 40;                            // s that everybody waits for a user who runs about

}  // namespace

void PlayEnding::advance(double dt) {
    if (_third_out_stands()) return end_play(PlayResult::side_retired);
    if (_match.pickoff->active()) _match.pickoff->settle(dt);
    else if (_settled()) return _end_settled();
    if (!_stuck()) return;
    end_play(PlayResult::time_called);
    _match.say("타임!", 1.0);
}

bool PlayEnding::_third_out_stands() {
    if (_match.rules.outs < 3) return false;
    if (_match.play.third_out_at < 0) _match.play.third_out_at = _match.age;
    return _match.age - _match.play.third_out_at >= APPEAL_TIME && !_appealing();
}

// One more out may take a run away; without one there is nothing to appeal for.
bool PlayEnding::_appealing() const {
    if (_match.rules.projected_score() == _match.rules.score) return false;
    const FieldPlay& defence = _match.field->play;
    if (!defence.throwing) return defence.possession >= 0 && _match.field->throws.choose().appeal;
    return std::ranges::any_of(_match.rules.runners, [&](const auto& entry) {
        const RunnerRecord& man = entry.second;
        const bool owes = man.retouch_required && man.tagup_base == defence.throw_base;
        return !man.out && (owes || std::ranges::count(man.missed, defence.throw_base) > 0);
    });
}

bool PlayEnding::_settled() {
    const PlayFacts& play = _match.play;
    if (_match.batted() && !play.fair && !play.fly_caught) return false;
    if (_match.field->play.possession < 0 || _match.facts.danger()) {
        _match.play.user_stands_since = -1;
        return false;
    }
    if (_match.coop && (!_match.coop->settled() || _match.controls->throwing.under_way())) return false;
    if (!_user_stands()) return false;
    return !_match.ball_return->holds_play();
}

bool PlayEnding::_user_stands() {
    if (_match.mode != UserMode::running) return true;
    double& since = _match.play.user_stands_since;
    if (_match.runner->in_motion()) since = -1;
    else if (since < 0) since = _match.age;
    return since >= 0 && _match.age - since >= MAKES_UP_HIS_MIND;
}

// He ran through first and may go back there unharmed.
bool PlayEnding::_user_overran() const {
    const int id = _match.runners->human_runner_id;
    const RunnerRecord* man = _match.rules.runner(id);
    return man && man->running() && man->overrun_protected && !_match.runners->on_bag(id, man->base);
}

void PlayEnding::_end_settled() {
    if (_user_overran()) _match.awards->begin(PlayResult::overran_first);
    else end_play(PlayResult::over);
}

// Time is called, and he walks back to his bag.
bool PlayEnding::_user_strays() {
    const int id = _match.runners->human_runner_id;
    const RunnerRecord* man = _match.rules.runner(id);
    const bool only_exposed = man && man->running() && man->base > 0 && man->force_target == 0 &&
                              !man->retouch_required && man->missed.empty() && _match.facts.exposed(id);
    double& since = _match.play.user_strays_since;
    if (_match.mode != UserMode::running || !only_exposed || _match.runner->in_motion() || _match.facts.danger(id) ||
        _match.field->play.possession < 0) {
        since = -1;
    } else if (since < 0) {
        since = _match.age;
    }
    return since >= 0 && _match.age - since >= STRAYS;
}

bool PlayEnding::_stuck() {
    if (_user_strays()) return true;
    const bool waits = _match.phase_age < LONGEST_RUN;
    const bool user_runs = waits && _match.mode == UserMode::running && _match.runner->in_motion();
    const int ignored = waits ? -1 : _match.runners->human_runner_id;
    if (_match.kind == MatchKind::situation || _match.facts.danger(ignored) || user_runs) {
        _match.play.idle_since = -1;
        return false;
    }
    const FieldPlay& defence = _match.field->play;
    const bool person_holds = _match.field->person(defence.possession);
    if (_match.phase_age > LONGEST && !person_holds) return true;
    if (defence.possession < 0 || defence.throwing) _match.play.idle_since = -1;
    else if (_match.play.idle_since < 0) _match.play.idle_since = _match.age;
    const double idle = _match.play.idle_since < 0 ? 0 : _match.age - _match.play.idle_since;
    return idle > (person_holds ? PERSON_IDLE : COMPUTER_IDLE);
}

void PlayEnding::end_play(PlayResult result) {
    using enum MatchPhase;
    _match.pickoff->finish();
    if (!_match.active || _match.phase == between || _match.phase == finished || _match.phase == recovery) return;
    MatchRules& rules = _match.rules;
    _match.play.result = result;
    _match.rulings->credit_hit();
    _match.pitcher_book->end_plate();
    const Before before{rules.inning, rules.half, rules.outs, rules.runs_in_play()};
    const RunnerMap runners = rules.runners;
    const PlayEnd end = rules.end_play();
    if (end.runs_scored > 0 && _match.stage.audio) {
        _match.stage.audio->respond(true, before.half == MatchScene::TEAM);
    }
    _credit_runs(end, runners);
    _match.commentary->play_ended({end.half_changed, before.half, end.runs_scored});
    const std::string notice = _notice(words_for(result), before, end);
    if (!_match.situation->in_the_air()) _match.recorder->finish(notice);
    _match.field->stop();
    if (_match.kind == MatchKind::situation) {
        return _match.situation->play_ended(before.outs, end.runs_scored, notice);
    }
    if (!_is_held(end)) _match.active_ball->hide_ball();
    if (end.half_changed || rules.finished) _walk_off(1 - before.half);
    const bool at_bat = _match.mode == UserMode::running || _match.mode == UserMode::batting;
    if (end.half_changed && at_bat) _match.take_role(UserMode::bench);
    if (rules.finished) return finish_match();
    _match.enter(between);
    between_delay = _pause();
    _match.say(notice, before.outs >= 3 || before.pending > 0 ? 2.3 : 1.5);
    if (_match.runner->returning_to_dugout) _match.save_checkpoint();
}

// Who has the ball keeps it for now; one that lies about is gone.
bool PlayEnding::_is_held(const PlayEnd& end) const {
    const bool by_catcher = _match.mode == UserMode::catching && _match.stage.catching.phase == Catching::Phase::held;
    return _match.field->play.possession >= 0 || by_catcher || (_match.pitcher->gets_ball_back() && !end.half_changed);
}

// To their dugout; who has won the match comes together at the mound first.
void PlayEnding::_walk_off(int team) {
    constexpr double RING = 1.8;  // m
    _match.runners->send_off_all();
    if (!_match.ordinary()) return;
    _match.plate_cycle->send_battery_out();
    const bool won = _match.rules.finished && _match.rules.winner == team;
    const Vec3 goal = won ? Vec3(RUBBER) : _match.runners->dugouts[size_t(team)];
    for (int slot = 0; slot < slots::COUNT; ++slot) {
        _match.field->posts[slot] = goal + engine::turn_y(engine::TAU * slot / slots::COUNT) * Vec3(0, 0, RING);
    }
}

void PlayEnding::_credit_runs(const PlayEnd& end, const RunnerMap& runners) {
    for (const int id : end.scored_runner_ids) {
        const auto man = runners.find(id);
        if (man != runners.end() && _match.own_runner(man->second)) _match.user.credit_run(id);
    }
}

std::string PlayEnding::_notice(const char* words, const Before& before, const PlayEnd& end) const {
    std::string runs;
    if (end.runs_scored > 0) runs = engine::format("%d득점", end.runs_scored);
    if (before.outs < 3) return runs.empty() ? words : runs;
    if (before.pending > end.runs_scored) runs = "득점 무효! 쓰리아웃";
    return engine::format("%s%s%d회 %s 종료%s", runs.c_str(), runs.empty() ? "" : " · ", before.inning,
                          before.half == 0 ? "초" : "말", _match.rules.finished ? "" : "  공수 교대");
}

// The pitcher's motion is played to its end, at least.
double PlayEnding::_pause() const {
    if (_match.pitcher->gets_ball_back())
        return std::max(1.45, PitchPose::DURATION + 0.05 - _match.stage.pitching.clock);
    const bool quick = _match.plate_cycle->quick_tempo();
    return std::max(quick ? 1.0 : 1.45, (quick ? 3.5 : 4.3) - _match.stage.batting.clock);
}

void PlayEnding::finish_match() {
    if (_match.coop) return _match.coop->finish();
    if (_match.phase == MatchPhase::finished) return;
    _match.enter(MatchPhase::finished);
    _match.bench->end_skipping();
    _match.controls->clear();
    _match.field->stop();
    const MatchSummary summary = _match.save_result();
    _match.say(summary.outcome == "win" ? "승리" : summary.outcome == "loss" ? "패배" : "무승부", 999);
    _match.commentary->match_ended();
    _match.match_finished.emit(summary);
}
