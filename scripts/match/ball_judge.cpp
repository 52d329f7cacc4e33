/*
 * Decides whether a ball is fair, foul, a home run, dead or an infield fly, and passes the
 * decision on to the rules, the rulings and the awards. Signals from the bat, the ball and the
 * fielders set the facts of the play, while advance() follows the ball between them. A ball once
 * found fair stays fair; until then _goes_on() keeps asking with the latest stretch of its path.
 * Whether it has touched the ground or a fielder decides which of the endings applies.
 */
#include "scripts/match/ball_judge.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "scripts/ball/ball_rules.h"
#include "scripts/match/ball_return.h"
#include "scripts/match/base_awards.h"
#include "scripts/match/bat_flip.h"
#include "scripts/match/commentary.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/match_recorder.h"
#include "scripts/match/rulings.h"
#include "scripts/match/runner_role.h"
#include "scripts/practice/batting.h"
#include "scripts/referee/slots.h"

using namespace engine;

namespace {

// The chance is the first number divided by the bunts seen so far: 16% on the first, 8% on the
// second, 4% on the fourth.
constexpr double SURPRISED = 0.16, ON_HEELS = 1.1;  // share of the first bunts, s
constexpr float COMES_IN = 0.6f;                    // of the way from home to where first and third baseman stand

bool is_fair(const Vec3& point) { return batting_physics::fair(DVec3(point)); }

}  // namespace

// Hooks up to the stage, the ball and the field at once, so the match must have them before it
// makes its judge.
BallJudge::BallJudge(DemoMatch& match) : _match(match) {
    match.stage.batting.ball_struck.connect(*this, [this](const Batting::Struck& struck) { _struck(struck); });
    match.active_ball->bounced.connect(*this, [this](const Vec3& at, double, bool) { _bounced(at); });
    match.active_ball->hit_wall.connect(*this, [this](const Vec3& at) { _hit_wall(at); });
    match.field->possessed.connect(*this, [this](const CatchRecord& taken) { _possessed(taken); });
}

void BallJudge::_struck(const Batting::Struck& struck) {
    if (!_match.active || _match.phase != MatchPhase::pitch) return;
    if (_match.human_batting()) {
        _match.user.best_exit_speed = std::max(_match.user.best_exit_speed, _match.stage.batting.exit_speed);
    }
    _match.rules.start_live_ball();
    _match.send_batter();
    _match.begin_play({.outs_before = _match.rules.outs, .launch_angle = struck.launch_angle});
    // Now and then it finds them all on their heels, each time less often.
    if (_bunts() && ++_seen_bunts * _match.rng.uniform() < SURPRISED) _match.field->reaction += ON_HEELS;
    _match.say(_match.user_team_bats() ? "달려!" : "타구!", 1.6);
    _match.commentary->contact(struck.point, struck.velocity);
    // What follows carries the swing over into the runner's body and offers the bat flip, which
    // only makes sense when the batter is the runner the player controls.
    if (_match.runners->human_runner_id != _match.plate.batter) return;
    const BatterActor& batter = *_match.stage.batting.body;
    _match.runner->swing_out();
    _match.bat_flip->offer(Vec3(struck.velocity), _match.runner->carrier(), *batter.bat, *batter.skeleton);
}

bool BallJudge::_bunts() const { return _match.human_batting() && _match.stage.batting.stroke.bunt_active; }

// Who is known for it finds first and third baseman on their way in.
void BallJudge::await_bunt() {
    // The first bunt always meets them at their usual posts.
    if (_seen_bunts == 0 || !_bunts()) return;
    for (const int slot : {slots::FIRST, slots::THIRD}) {
        // Home is the origin, so scaling the post moves it straight towards the plate: from 30 m
        // out to 18 m.
        _match.field->posts[slot] = _match.field->actors[size_t(slot)]->home() * COMES_IN;
    }
}

bool BallJudge::_untouched() const {
    return _match.active && _match.phase == MatchPhase::live && !_match.field->play.touched;
}

void BallJudge::_bounced(const Vec3& at) {
    if (!_untouched()) return;
    // The first bounce is judged as a point, because the flight before it does not count; later
    // ones are judged by the stretch since the previous position.
    const bool first = !std::exchange(_match.play.ground_touched, true);
    _goes_on(first ? at : _match.active_ball->previous_position, at);
}

// A ball that meets the wall is judged at the wall. It then counts as having touched the ground,
// so if it still leaves the park, advance() makes it a dead ball and not a home run.
void BallJudge::_hit_wall(const Vec3& at) {
    if (!_untouched()) return;
    if (!_match.play.fair && !is_fair(at)) return _foul();
    _fair();
    _match.play.ground_touched = true;
}

// One that was picked up before anybody knew is what it is where he has it.
void BallJudge::_possessed(const CatchRecord& taken) {
    if (_match.phase != MatchPhase::live) return;
    _match.recorder->mark(PlayRecording::Mark::caught, 0, taken.time);
    if (_match.field->person(taken.actor) && _match.is_user_defender(taken.actor) && !_match.ball_return->tosses()) {
        _credit_catch(taken);
    }
    const Vec3 ball = _match.active_ball->world_position();
    // Being held ends its way, so the judgement cannot stay open. A ball caught in the air is not
    // judged here.
    if (_match.play.ground_touched) _goes_on(ball, ball, true);
}

void BallJudge::_credit_catch(const CatchRecord& taken) {
    ++_match.user.catches;
    _match.user.highlight(_match.rules.inning, taken.spectacular ? "호수비" : "포구");
    if (taken.wall_robbery) _match.say("홈런 훔치기", 2.0);
}

// An empty answer means that the ball may still become either; nothing is called and the next
// stretch is tried. With ends set, the place reached has to settle it.
void BallJudge::_goes_on(const Vec3& from, const Vec3& to, bool ends) {
    if (_match.play.fair) return;
    if (const auto fair = ball_rules::judge_fair(DVec3(from), DVec3(to), ends)) *fair ? _fair() : _foul();
}

// Takes the position before this step, so that a rolling ball is judged by the way it went and not
// only by where it is now.
void BallJudge::advance(const Vec3& ball_before) {
    const Baseball& ball = *_match.active_ball;
    const PlayFacts& play = _match.play;
    const bool touched = _match.field->play.touched;
    if (ball.live && ball.state.out_of_play) {
        // Judged where it crossed the boundary, not where it is by now.
        const bool fair = play.fair || is_fair(Vec3(ball.state.boundary_point));
        if (!touched && !fair) return _foul();
        // Only a fair ball that neither a fielder nor the ground has touched is a home run. One
        // that bounced fair first goes to _dead_ball().
        return touched || play.ground_touched ? _dead_ball() : _home_run();
    }
    if (touched) return;
    const Vec3 point = ball.world_position();
    // In the air it can still land on either side, so an infield fly is the only call to look for.
    if (!play.ground_touched) return _infield_fly(point);
    _goes_on(ball_before, point, ball.state.stopped);
}

// Sets the flag for any ball, but calls it only once and only for a batted one.
void BallJudge::_fair() {
    if (std::exchange(_match.play.fair, true) || !_match.batted()) return;
    _match.rulings->call(Verdict::fair);
    _match.say("페어", 0.85);
    // Out already, and now for good: he need not run any more.
    if (_match.play.infield_fly) _match.rulings->dismiss(_match.plate.batter);
}

void BallJudge::_foul() {
    // _struck() had already sent the batter running, so he has to be taken off the bases again
    // below.
    _match.rules.foul_ball(_match.age);
    _match.rulings->call(Verdict::foul);
    _match.runners->remove(_match.plate.batter);
    _match.awards->begin(PlayResult::foul);
}

void BallJudge::_home_run() {
    if (_match.human_batting()) ++_match.user.home_runs;
    // The ball may not have been called fair yet, as it left without touching anything; this does
    // it before the runs are counted.
    _fair();
    _match.rules.home_run(_match.age);
    _match.say("홈런!", 3.0);
    _match.commentary->home_run();
    _match.awards->begin(PlayResult::home_run);
}

void BallJudge::_dead_ball() {
    const FieldPlay& defence = _match.field->play;
    // A pitch that gets away without any throw gives one base. A batted ball, or one that was
    // thrown, gives two.
    const bool wild = !_match.batted() && defence.throw_count == 0;
    _match.rules.award_bases(wild ? 1 : 2, _match.age, wild || !defence.touched, defence.throw_origin_bases);
    _match.awards->begin(wild ? PlayResult::one_base : PlayResult::two_bases);
}

// Called on the way down, with first and second occupied and fewer than two out. A failed test is
// not final, since advance() asks again while the ball stays up and untouched. The batter is
// dismissed for good only in _fair(), because the ball may yet land foul.
void BallJudge::_infield_fly(const Vec3& ball) {
    constexpr double HIGH = 4, NEAR = 35, STEEP = 40;  // m, m from home, degrees
    const BallState& state = _match.active_ball->state;
    const MatchRules& rules = _match.rules;
    if (_match.play.infield_fly || !_match.batted() || _match.play.launch_angle < STEEP) return;
    // Still rising, too low or too far out. A ball at x 21 and z 28 is exactly 35 m from home and
    // still counts as near.
    if (state.v.y >= 0 || ball.y <= HIGH || std::hypot(ball.x, ball.z) > NEAR || !is_fair(ball)) return;
    if (rules.outs >= 2 || rules.bases[0] < 0 || rules.bases[1] < 0) return;
    if (!_match.field->plan.infielder_can_catch_normally(state)) return;
    // The rules have the last word: if they refuse, the flag stays clear and nothing is announced.
    if (!_match.rules.declare_infield_fly(_match.age)) return;
    _match.play.infield_fly = true;
    _match.rulings->call(Verdict::out);
    _match.say("인필드 플라이", 2.0);
}
