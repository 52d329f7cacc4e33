#include "scripts/match/home_duel.h"

#include <algorithm>

#include "engine/core/text.h"
#include "scripts/ball/bags.h"
#include "scripts/ball/flat.h"
#include "scripts/match/catcher_role.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/match_controls.h"
#include "scripts/match/match_recorder.h"
#include "scripts/match/match_situation.h"
#include "scripts/match/rulings.h"
#include "scripts/players/shirt_number.h"
#include "scripts/players/team_appearance.h"
#include "scripts/practice/batting.h"
#include "scripts/referee/slots.h"

using namespace engine;

namespace {

constexpr double LONGEST_CALL = 0.1, STEP = 1.0 / 120;  // s
constexpr Vec3 RUNNER{-7, 0, -7};
constexpr Vec3 COMPUTER_CATCHER{0.8f, 0, -0.15f}, USER_CATCHER{0.2f, 0, -0.1f};
constexpr Vec3 THROWN_FROM{-8, 1.3f, -10};
constexpr double FLIGHT = 0.78;                       // s
constexpr double SLIDES_FROM = 5.1, TAGS_FROM = 3;    // m from home
constexpr Vec3 TAG{-0.19f, 0.075f, -0.12f};           // where feet and hands arrive
constexpr Vec2 REACH{-0.65f, 0.95f};                  // of the computer's runner: his left hand
constexpr double USER_SPEED = 3.1;                    // m/s, of one who catches: he stays at the plate
constexpr float BODY = 1, COMES = 2.6f, CLEAR = 0.5f;  // m: of a sliding man; before him; beside his middle
constexpr double STEPS_ASIDE = 1.7;                   // m/s
constexpr double TIE = 0.000001, PATIENCE = 9, STANDS = 1.15;  // s
const double UP_THE_LINE = -0.75 * PI;                // rad, of a body that looks to third base

}  // namespace

// --- the scene

void HomeDuel::begin(bool user_runs) {
    _duel = {.user_runs = user_runs};
    _active = true;
    _set_rules();
    for (MatchFielder* actor : _match.field->actors) actor->visible = false;
    Batting& batting = _match.stage.batting;
    batting.pitcher->visible = batting.catcher->visible = batting.body->visible = false;
    _match.play = {.fair = true};
    _match.enter(MatchPhase::live);
    _match.take_role(user_runs ? UserMode::running : UserMode::catching);
    _place_runner();
    _place_catcher();
    _throw_home();
    _match.role()->camera()->make_current();
    _match.controls->clear();
    _match.recorder->begin_play();
    _match.say(user_runs ? "홈 승부  주자" : "홈 승부  포수", 1.1);
}

void HomeDuel::_set_rules() {
    MatchRules& rules = _match.rules;
    rules.reset();
    rules.guaranteed_team = rules.guaranteed_slot = -1;
    rules.half = _duel.user_runs ? MatchScene::TEAM : 1 - MatchScene::TEAM;
    rules.begin_pitch();
    _duel.runner = _match.plate.batter = rules.start_live_ball();
    for (int base = 1; base < HOME; ++base) rules.touch_base(_duel.runner, base, 0);
    rules.leave_base(_duel.runner, 0);
    rules.active_batter = -1;
}

void HomeDuel::_place_runner() {
    FpRunner& man = *_match.runners->runner;
    man.start(RUNNER, UP_THE_LINE, _match.runners->stats);
    man.set_physics_steps(false);
    man.look_pitch = -0.1;
    man.update_camera(0);
    man.set_first_person(_duel.user_runs);
    team_appearance::apply(man.model, !_duel.user_runs);
}

void HomeDuel::_place_catcher() {
    MatchFielder& computer = *_match.field->actors[slots::CATCHER];
    if (_duel.user_runs) {
        computer.visible = true;
        computer.place(COMPUTER_CATCHER);
        computer.turn_to(RUNNER, 0);
        team_appearance::apply(&computer, true);
        shirt_number::wear(&computer, shirt_number::of(true, slots::CATCHER));
        _match.field->catcher_gear.start(true);
        _duel.meets_ball = computer.world_position() + normalized_or(flat(RUNNER), Vec3(0.0f)) * 0.55f + Vec3(0, 1, 0);
        return;
    }
    _match.catcher->ratings.run = USER_SPEED / CatcherRole::RUN;
    Catching& rig = _match.stage.catching;
    rig.body->set_transform({turn_y(UP_THE_LINE), USER_CATCHER});
    rig.body->mask.remove();
    rig.body->mask.advance(1.2);
    rig.view = {float(PI / 4), -0.5f};
    rig.standing = true;
    rig.up = 1;
    for (int i = 0; i < 30; ++i) rig.advance(1.0 / 60);
    _duel.meets_ball = rig.body->pocket_world();
}

void HomeDuel::_throw_home() {
    const DVec3 from(THROWN_FROM);
    _match.active_ball->launch(from, ball_physics::solve_launch(from, DVec3(_duel.meets_ball), FLIGHT, 20));
}

void HomeDuel::stop() {
    if (!std::exchange(_active, false)) return;
    FpRunner& man = *_match.runners->runner;
    team_appearance::apply(man.model, false);
    man.local_keys = true;
    man.stop();
    _match.active_ball->hide_ball();
}

// --- steps

void HomeDuel::advance(double dt) {
    if (!_active || _match.frozen || dt <= 0) return;
    const double whole = std::min(dt, LONGEST_CALL);
    const int parts = std::max(1, int(std::ceil(whole / STEP - 1e-6)));
    for (int part = 0; part < parts && _active; ++part) _step(whole / parts);
}

void HomeDuel::_step(double dt) {
    const FpRunner& man = *_match.runners->runner;
    const Before before{man.contact_points(), home_contact::body(*man.skeleton, man.bones),
                        _match.active_ball->world_position()};
    _match.field->begin_step();
    _match.step = dt;
    _match.age += dt;
    _match.phase_age += dt;
    ++_match.completed_frames;
    _match.message_time = std::max(0.0, _match.message_time - dt);
    _match.controls->advance(dt);
    _move_runner(dt);
    _move_catcher(dt);
    _match.active_ball->advance(dt);
    _catch(before.ball);
    _touch(before);
    _decide();
    _match.recorder->advance(dt);
    if (!_duel.over && _match.age >= _duel.resolved_at + STANDS) _finish();
}

void HomeDuel::_move_runner(double dt) {
    FpRunner& man = *_match.runners->runner;
    const bool open = _duel.outcome == Outcome::open;
    man.local_keys = open && _duel.user_runs;
    if (!open) man.set_move(Vec2(0.0f));
    else if (!_duel.user_runs) _steer(man);
    man.advance(dt);
    if (_duel.user_runs) man.update_camera(dt);
}

void HomeDuel::_steer(FpRunner& man) const {
    const Vec3 at = flat(man.world_position()), way = turn_y(-man.look_yaw) * normalized_or(-at, Vec3(0.0f));
    man.set_move({way.x, way.z});
    if (!man.sliding && glm::length(at) < SLIDES_FROM) man.start_slide();
    if (man.home_sliding) man.set_home_hand(REACH, true);
}

void HomeDuel::_move_catcher(double dt) {
    if (!_duel.user_runs) {
        _match.catcher->advance(dt);
        return _make_way(dt);
    }
    MatchFielder& computer = *_match.field->actors[slots::CATCHER];
    const bool has_ball = _match.field->holds(slots::CATCHER), tagged = _duel.tag_time < INFINITY;
    const bool comes = glm::length(flat(_match.runners->runner->world_position())) < TAGS_FROM;
    computer.stand(dt);
    if (!has_ball) computer.reach(dt, _duel.meets_ball, FLIGHT - _match.age, nullptr, MatchFielder::THROWN);
    else if (comes && !tagged) computer.reach_tag(TAG, dt, true);
    else computer.leave_tag(dt);
    _match.field->catcher_gear.advance(dt, !has_ball, has_ball);
}

// Nobody slides through a man's knees.
void HomeDuel::_make_way(double dt) {
    const FpRunner& man = *_match.runners->runner;
    const Vec3 ahead = normalized_or(flat(man.velocity), Vec3(0.0f)), aside(-ahead.z, 0, ahead.x);
    PracticeCatcher& body = *_match.stage.catching.body;
    const Vec3 way = flat(body.world_position() - man.world_position());
    const float far = glm::dot(way, ahead), off = glm::dot(way, aside);
    if (!man.sliding || far < -BODY || far > COMES || std::abs(off) >= CLEAR) return;
    const float step = std::min(CLEAR - std::abs(off), float(STEPS_ASIDE * dt));
    body.set_world_position(body.world_position() + aside * (off < 0 ? -step : step));
}

void HomeDuel::_catch(const Vec3& ball_before) {
    MatchField& field = *_match.field;
    if (field.play.possession >= 0) return;
    const Vec3 ball = _match.active_ball->world_position();
    const MatchFielder& slot = *field.actors[slots::CATCHER];
    const auto entered = slot.person ? slot.person->catches(ball_before, ball, slot.pocket_before())
                                     : slot.catches(ball_before, ball);
    if (entered) field.receive(slots::CATCHER, false, *entered);
}

// --- who was first

void HomeDuel::_touch(const Before& before) {
    const FpRunner& man = *_match.runners->runner;
    if (_duel.plate_time == INFINITY) {
        const double share = home_contact::plate_fraction(before.contact_points, man.contact_points());
        if (std::isfinite(share)) _duel.plate_time = _match.instant(share);
    }
    const MatchField& field = *_match.field;
    if (_duel.tag_time < INFINITY || !field.holds(slots::CATCHER)) return;
    const double had_it = (field.play.last_catch.time - _match.instant(0)) / _match.step;
    const double share = home_contact::tag_fraction(
        field.actors[slots::CATCHER]->pocket_before(), field.pocket(slots::CATCHER), before.body,
        home_contact::body(*man.skeleton, man.bones), clamp(had_it, 0.0, 1.0));
    if (std::isfinite(share)) _duel.tag_time = _match.instant(share);
}

void HomeDuel::_decide() {
    if (_duel.outcome != Outcome::open) return;
    const bool touched = std::min(_duel.plate_time, _duel.tag_time) < INFINITY;
    if (touched) _resolve(_duel.plate_time <= _duel.tag_time + TIE ? Outcome::safe : Outcome::out);
    else if (_match.age > PATIENCE) _resolve(Outcome::miss);
}

void HomeDuel::_resolve(Outcome outcome) {
    _duel.outcome = outcome;
    _duel.resolved_at = _match.age;
    if (outcome == Outcome::miss) return _match.say("홈을 직접 터치해 주세요", 1.1);
    const bool safe = outcome == Outcome::safe;
    if (safe) _match.rules.touch_base(_duel.runner, HOME, _duel.plate_time);
    else _match.rules.retire(_duel.runner, OutReason::tag, HOME, _duel.tag_time);
    _match.rulings->call(safe ? Verdict::safe : Verdict::out, HOME, safe ? _duel.plate_time : _duel.tag_time);
    _match.say(safe ? "세이프!" : "태그 아웃", 1.1);
}

void HomeDuel::_finish() {
    _duel.over = true;
    const bool safe = _duel.outcome == Outcome::safe, out = _duel.outcome == Outcome::out;
    _match.recorder->finish(std::string("홈 승부  ") + (safe ? "세이프" : out ? "아웃" : "다시 도전"));
    MatchSummary summary;
    summary.success = _duel.user_runs ? safe : out;
    summary.allowed_runs = safe;
    summary.runs = safe && _duel.user_runs;
    if (out && !_duel.user_runs) ++_match.user.putouts;
    summary.home_outcome = safe ? "safe" : out ? "out" : "miss";
    const char* won = _duel.user_runs ? "홈 터치 성공" : "태그 성공";
    summary.highlights = {summary.success ? won : _duel.user_runs ? "태그 아웃" : "주자 세이프"};
    if (std::max(_duel.plate_time, _duel.tag_time) < INFINITY) {
        summary.contact_margin_ms = 1000 * std::abs(_duel.plate_time - _duel.tag_time);
        summary.highlights.push_back(format("%.0f ms 차이", summary.contact_margin_ms));
    }
    _match.situation->finish(std::move(summary));
}
