#include "scripts/match/match_situation.h"

#include <algorithm>

#include "engine/core/text.h"
#include "scripts/ball/bags.h"
#include "scripts/characters/player.h"
#include "scripts/match/baserunning.h"
#include "scripts/match/bench.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/fielder_role.h"
#include "scripts/match/home_duel.h"
#include "scripts/match/match_controls.h"
#include "scripts/match/match_recorder.h"
#include "scripts/match/plate_cycle.h"
#include "scripts/match/play_ending.h"
#include "scripts/practice/batting.h"
#include "scripts/referee/slots.h"

using namespace engine;
using Kind = MatchSituation::Setup::Kind;

namespace {

constexpr double SETTLES = 2.8;                      // s until the ball comes
constexpr DVec3 BAT{0, 0.8, -0.35};
constexpr int SET_OUTS = 2, LAST = 9;                // of the clutch: outs, inning
constexpr const char* CLUTCH = "9회 초 2사 만루, 한 점 차";
constexpr double LANDED = 0.3, LONGEST_LANDING = 2;  // s

}  // namespace

std::span<const MatchSituation::Setup> MatchSituation::all() {
    static const std::array<Setup, 10> setups = {{
        {.id = "home_escape", .role = "SS", .label = "홈 승부! 태그를 피해라", .kind = Kind::run_home},
        {.id = "home_tag", .role = "C", .label = "홈 승부! 직접 태그", .kind = Kind::tag_home},
        {.id = "double_play", .role = "SS", .label = "병살 수비", .goal = "2루와 1루에서 두 명 아웃",
         .runner_on = 1, .user_at = Vec3(-9, 0.08f, -33), .second_baseman_at = Vec3(4.5f, 0, -36.8f),
         .velocity = {-8.2, 1.1, -30}, .outs = 2, .batter_speed = 6.4},
        {.id = "home_play", .role = "3B", .label = "홈 승부", .runner_on = 3, .velocity = {-16, 1, -19},
         .throw_base = HOME},
        {.id = "outfield", .role = "CF", .label = "외야 타구", .velocity = {2, 22, -29}},
        {.id = "wall_robbery", .role = "CF", .label = "홈런 훔치기", .goal = "담장 앞에서 점프 포구",
         .user_at = Vec3(0, 0.08f, -119.5f), .target = DVec3(0, 3.33, -122), .flight = 4.5},
        {.id = "glove_double", .role = "SS", .label = "글러브 토스 병살", .goal = "가까운 2루로 토스, 1루까지 연결",
         .runner_on = 1, .user_at = Vec3(-3.4f, 0.08f, -35), .second_baseman_at = Vec3(4.5f, 0, -36.8f),
         .velocity = {-2.8, 1, -34}, .outs = 2},
        {.id = "barehand", .role = "3B", .label = "맨손 포구", .goal = "느린 땅볼을 맨손으로 잡아 1루 송구",
         .user_at = Vec3(-9.5f, 0.08f, -14.5f), .velocity = {-8, 1, -10}, .throw_base = 1},
        {.id = "clutch_ground", .role = "SS", .label = "마지막 아웃! 땅볼", .goal = CLUTCH, .kind = Kind::clutch,
         .user_at = Vec3(-11, 0.08f, -25), .velocity = {-10, 1.2, -24}, .throw_base = 1},
        {.id = "clutch_fly", .role = "CF", .label = "마지막 아웃! 뜬공", .goal = CLUTCH, .kind = Kind::clutch,
         .target = DVec3(-1, 1.7, -76), .flight = 3.8},
    }};
    return setups;
}

const MatchSituation::Setup* MatchSituation::find(std::string_view id) {
    const auto found = std::ranges::find(all(), id, &Setup::id);
    return found == all().end() ? nullptr : &*found;
}

MatchSituation::MatchSituation(DemoMatch& match) : _match(match) {
    match.field->possessed.connect(*this, [this](const CatchRecord& taken) {
        if (!_match.is_user_defender(taken.actor)) return;
        _tries.barehand += taken.barehand;
        _tries.wall += taken.wall_robbery;
        if (taken.wall_robbery) _tries.ended_at = taken.time;  // not when he has landed
    });
}

void MatchSituation::begin(const Setup& setup) {
    _setup = &setup;
    _tries = {};
    if (setup.kind == Kind::run_home || setup.kind == Kind::tag_home) {
        return _match.home_duel->begin(setup.kind == Kind::run_home);
    }
    _set_rules();
    _match.plate_cycle->new_plate();
    _match.plate.ready_delay = SETTLES;
    if (setup.second_baseman_at) _match.field->actors[slots::SECOND]->place(*setup.second_baseman_at);
    if (setup.user_at) _match.fielder->begin(*setup.user_at);
    _match.say(std::string(*setup.goal ? setup.goal : setup.label) + "  타구 온다!", SETTLES);
}

// The referee is told a past that leads here.
void MatchSituation::_set_rules() {
    MatchRules& rules = _match.rules;
    rules.reset();
    rules.guaranteed_team = rules.guaranteed_slot = -1;
    if (_setup->kind == Kind::clutch) {
        for (int pitch = 0; pitch < 3 * 4; ++pitch) {
            rules.begin_pitch();
            rules.pitch(PitchCall::ball, true, 0);
            rules.end_play();
        }
        rules.regulation_innings = rules.max_innings = rules.inning = LAST;
        rules.outs = SET_OUTS;
        rules.score = {0, 1};
    } else if (_setup->runner_on > 0) {
        rules.begin_pitch();
        const int runner = rules.start_live_ball();
        for (int base = 1; base <= _setup->runner_on; ++base) rules.touch_base(runner, base, 0);
        rules.end_play();
    }
}

void MatchSituation::launch() {
    _tries.started_at = _match.age;
    _match.pitch = {.started_at = _match.age};
    _match.play = {.outs_before = _match.rules.outs};
    _match.rules.begin_pitch();
    _match.enter(MatchPhase::pitch);
    const DVec3 velocity =
        _setup->target ? ball_physics::solve_launch(BAT, *_setup->target, _setup->flight, 18) : _setup->velocity;
    _match.stage.batting.hit_toss({BAT, velocity});
    _match.controls->throwing.throw_base = _setup->throw_base;
    _match.baserunning->goes_on_contact = _setup->throw_base == HOME;
    _match.baserunning->slow_batter = _setup->batter_speed;
}

void MatchSituation::watch() {
    if (_match.phase != MatchPhase::live || _match.phase_age <= LONGEST) return;
    _tries.timeout = true;
    _match.ending->end_play(PlayResult::challenge_over);
}

// --- the play is over

bool MatchSituation::in_the_air() const {
    const Catch& now = _match.stage.walker.catching();
    return _match.kind == MatchKind::situation && _setup->id == "wall_robbery" && now.jump.over_wall;
}

void MatchSituation::play_ended(int outs, int runs, const std::string& notice) {
    _tries.outs = outs;
    _tries.runs = runs;
    _tries.notice = notice;
    if (!in_the_air()) return _finish_play();
    _match.enter(MatchPhase::recovery);
    _match.say("포구", 0.6);
}

void MatchSituation::land() {
    const Player& user = _match.stage.walker;
    const bool stands = user.on_floor() && !user.catching();
    const Catch& now = user.catching();
    const bool landed = now.jump.landed >= 0 && now.time - now.jump.landed >= LANDED;
    if (!stands && !landed && _match.phase_age < LONGEST_LANDING) return;
    _match.recorder->finish(_tries.notice);
    _finish_play();
}

void MatchSituation::go_on(double dt) {
    if (_match.kind != MatchKind::situation) return;
    _match.active_ball->advance(dt);
    _match.field->advance_ready(dt);
}

bool MatchSituation::_mastered() const {
    if (_tries.timeout) return false;
    if (_setup->kind == Kind::clutch) return _tries.outs >= 3 && _tries.runs == 0;
    if (_setup->id == "wall_robbery") return _tries.wall > 0;
    if (_setup->id == "glove_double" && _match.controls->throwing.tosses == 0) return false;
    if (_setup->id == "barehand" && _tries.barehand == 0) return false;
    return _tries.outs >= _setup->outs && _tries.runs == 0;
}

void MatchSituation::_finish_play() {
    MatchSummary summary;
    summary.success = _mastered();
    summary.allowed_runs = _tries.runs;
    const int set = _setup->kind == Kind::clutch ? SET_OUTS : 0;
    summary.highlights = {summary.success ? "성공" : "다시 도전",
                          format("아웃 %d개  실점 %d", std::max(0, _tries.outs - set), _tries.runs)};
    if (!summary.success && *_setup->goal) summary.highlights.push_back(_setup->goal);
    finish(std::move(summary));
}

void MatchSituation::finish(MatchSummary summary) {
    if (_match.phase == MatchPhase::finished) return;
    _match.enter(MatchPhase::finished);
    _match.bench->end_skipping();
    _match.controls->clear();
    _match.field->stop();
    summary.outcome = "practice";
    summary.practice = _setup->id;
    summary.match_id = _match.match_id;
    summary.position_id = MatchScene::POSITIONS[size_t(_match.user_position)];
    summary.score_text = _setup->label;
    summary.catches = _match.user.catches;
    summary.putouts = _match.user.putouts;
    summary.play_seconds = std::max(0.0, _tries.ended_at.value_or(_match.age) - _tries.started_at);
    _match.say(summary.success ? "성공" : "다시 도전", 999);
    _match.match_finished.emit(summary);
}
