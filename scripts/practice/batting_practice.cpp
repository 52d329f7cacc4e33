#include "scripts/practice/batting_practice.h"

#include <algorithm>

#include "engine/core/text.h"
#include "scripts/ball/ball_rules.h"
#include "scripts/ball/flat.h"
#include "scripts/ball/pitch_physics.h"
#include "scripts/platform/control_preferences.h"
#include "scripts/platform/haptics.h"
#include "scripts/players/character_shape.h"
#include "scripts/practice/batting_defense.h"
#include "scripts/practice/batting_hud.h"
#include "scripts/practice/batting_practice_hud.h"
#include "scripts/practice/pitch_pace.h"
#include "scripts/profile/demo_profile.h"
#include "scripts/profile/played_difficulty.h"

using namespace engine;
using Phase = Batting::Phase;

namespace {

constexpr double PRACTICE_PACE = 0.78;                // of a kind's speed
constexpr int MASTERED = 5;                           // balls met in a row: then they come as in a match
constexpr double LONGEST = 12;                        // s of a hit ball
constexpr double AT_ONCE = 0.8;                       // s within which a bounce makes a grounder of any ball

}  // namespace

BattingPractice::BattingPractice(const PracticeStage& stage, const CareerProgress* career)
    : SkillPractice("BattingPractice"), rig(stage.batting), _stage(stage), _career(career) {
    _random.seed_from_system();
    add_screen(std::make_unique<BattingPracticeHud>(*this, stage.quality));
    add_screen(std::make_unique<BattingHud>(rig, stage.preferences, [this] { return active(); })).idle_swing = false;
}

void BattingPractice::on_enter_tree() {
    SkillPractice::on_enter_tree();
    rig.pitch_resolved.connect(*this, [this](const Batting::Result& pitch) { _resolved(pitch); });
    rig.ball_struck.connect(*this, [this](const Batting::Struck& struck) { _struck(struck); });
    rig.body_pitch_contact.connect(*this, [this](const Batting::Touched& touched) { _touched(touched); });
    rig.ball->bounced.connect(*this, [this](const Vec3& at, double, bool) { _bounced(at); });
    rig.ball->hit_wall.connect(*this, [this](const Vec3& at) {
        if (!_batted() || _defense->touched()) return;
        _lands(at);
        _goes_on(at, at, true);
        if (*_hit.fair) result = PlayResult::off_wall;
    });
}

// --- in and out

void BattingPractice::open() {
    if (!_defense) _defense = &add(std::make_unique<BattingDefense>(*rig.ball));
    haptics::refresh_settings();
    kind_select = 0;
    game_pace = false;
    practice_center = true;
    result = PlayResult::none;
    hint = "공을 끝까지 보고 타이밍에 맞춰 스윙하세요";
    _hit = {};
    _met = 0;
    const DemoProfile& profile = _stage.profile;
    const ProfileStats stats = profile.match_stats(profile.primary_position());
    rig.start();
    static_cast<BattingTally&>(*this) = _stage.memory.batting;
    rig.swing_strength = _stage.memory.swing_strength;
    rig.difficulty = 0;
    rig.grip_mode = profile.grip_mode;
    rig.next_batter({.right = !_stage.preferences.values.bat_left, .contact = stats.contact, .power = stats.power},
                    character_shape::own(stats.body_kind));
    rig.camera->make_current();
    _defense->reset();
}

void BattingPractice::close() {
    rig.pitcher->delivery_style = 0;
    rig.view = Batting::View::own_eye;
    rig.stop();
    _stage.memory.batting = *this;
    _stage.memory.swing_strength = rig.swing_strength;
    _defense->reset();
}

// --- what he asks for

bool BattingPractice::next_pitch(std::optional<DVec2> target) {
    if (!active() || frozen() || !rig.can_choose()) return false;
    const std::vector<int> known = _stage.profile.available_pitch_types();
    int kind = kind_select;
    if (kind == MIXED_KIND) kind = known[size_t(_random.integer(0, int64_t(known.size()) - 1))];
    else if (!std::ranges::count(known, kind)) kind = known.front();
    if (!target && practice_center) target = ball_rules::ZONE_MIDDLE;
    if (!target) target = DVec2{_random.range(-0.36, 0.36), _random.range(0.48, 1.28)};
    _defense->reset();
    _hit = {};
    _body_contact = false;
    if (!rig.throw_pitch({.kind = kind, .target = *target, .pace = _pace()})) return false;
    ++total;
    result = PlayResult::none;
    hint = game_pace ? "경기와 같은 속도로 옵니다" : "공을 보고 타이밍에 맞춰 스윙";
    return true;
}

double BattingPractice::_pace() const {
    return game_pace ? PACE_TO_USER[size_t(played_difficulty(_stage.profile, _career))] : PRACTICE_PACE;
}

// Only once: who then chooses the slower ones has his reasons.
void BattingPractice::_lead_on() {
    if (++_met == MASTERED) game_pace = true;
}

void BattingPractice::cycle_kind() {
    if (!rig.can_choose()) return;
    const std::vector<int> known = _stage.profile.available_pitch_types();
    const auto now = std::ranges::find(known, kind_select);
    if (now == known.end()) kind_select = known.front();
    else kind_select = now + 1 == known.end() ? MIXED_KIND : now[1];
}

void BattingPractice::cycle_style() {
    if (rig.can_choose()) rig.pitcher->delivery_style = 1 - rig.pitcher->delivery_style;
}

void BattingPractice::cycle_pace() {
    if (rig.can_choose()) game_pace = !game_pace;
}

void BattingPractice::cycle_course() {
    if (rig.can_choose()) practice_center = !practice_center;
}

void BattingPractice::toggle_view() {
    rig.view = rig.view == Batting::View::orbit ? Batting::View::own_eye : Batting::View::orbit;
    rig.body->set_first_person(rig.view == Batting::View::own_eye);
    rig.update_camera(0);
}

// --- what comes of a pitch

void BattingPractice::_resolved(const Batting::Result& pitch) {
    if (!active()) return;
    if (_met < MASTERED) _met = 0;
    using Kind = Batting::Result::Kind;
    result = pitch.kind == Kind::swinging_strike ? PlayResult::swing_missed
             : pitch.kind == Kind::called_strike ? PlayResult::strike
                                                 : PlayResult::ball;
    const bool in_time = rig.stroke.timing() == Timing::accurate;  // and yet he missed it
    hint = !rig.stroke.swung ? "다음 공을 눌러 계속 연습하세요"
           : in_time         ? "타이밍은 맞았지만 공이 멀었어요"
                             : rig.timing_text(true);
}

void BattingPractice::_touched(const Batting::Touched& touched) {
    if (!active()) return;
    _body_contact = true;
    const BodyPitch& ruling = touched.ruling;
    const bool strike = ball_rules::hit_is_strike(ruling.swung, ruling.in_zone, ruling.bounces);
    result = strike ? PlayResult::strike : PlayResult::hit_by_pitch;
    hint = "볼 데드";
}

void BattingPractice::_struck(const Batting::Struck& struck) {
    if (!active()) return;
    ++contacts;
    _lead_on();
    _hit = {.launch_angle = struck.launch_angle};
    result = PlayResult::batted;
    hint = format("%s  타구 %.0f km/h  발사각 %.0f°", rig.timing_text(true).c_str(), rig.exit_speed, struck.launch_angle);
    _defense->start();
}

// --- a hit ball

bool BattingPractice::_lands(const Vec3& at) {
    if (std::exchange(_hit.bounced, true)) return false;
    _hit.carry = glm::length(flat(at));
    return true;
}

void BattingPractice::_goes_on(const Vec3& from, const Vec3& to, bool ends) {
    if (_hit.fair) return;
    _hit.fair = ball_rules::judge_fair(DVec3(from), DVec3(to), ends);
    if (_hit.fair == false) result = PlayResult::foul;
}

void BattingPractice::_bounced(const Vec3& at) {
    if (!_batted() || _defense->touched()) return;
    const bool first = _lands(at);
    if (first) {
        const bool rolls = _hit.launch_angle < 10 || _hit.age < AT_ONCE;
        result = rolls ? PlayResult::grounder : _hit.launch_angle < 25 ? PlayResult::liner : PlayResult::fly;
    }
    _goes_on(first ? at : rig.ball->previous_position, at);
}

void BattingPractice::advance(double dt) {
    const bool flies = _batted();
    rig.advance(dt);
    if (flies) _follow(dt);
    else if (!_batted()) _defense->advance(dt, rig.ball->world_position(), false);
}

void BattingPractice::_follow(double dt) {
    Baseball& ball = *rig.ball;
    const Vec3 before = ball.world_position();
    ball.advance(dt);
    const Vec3 now = ball.world_position();
    _hit.age += dt;
    if (!_hit.bounced) _hit.carry = glm::length(flat(now));
    if (_hit.bounced && !_defense->touched()) _goes_on(before, now, ball.state.stopped);
    if (ball.live && ball.state.out_of_play && !_defense->touched()) {
        const Vec3 over(ball.state.boundary_point);
        _goes_on(over, over, true);
        if (*_hit.fair) {
            result = _hit.bounced ? PlayResult::two_bases : PlayResult::home_run;
            ++hits;
        }
        return _end(rig.timing_text(true));
    }
    const bool had = _defense->touched();
    const BattingDefense::Verdict verdict = _defense->advance(dt, before, _hit.bounced);
    if (_hit.bounced && !had && _defense->touched()) _goes_on(now, now, true);  // where he picked it up
    const bool over = *verdict.why || _hit.age > LONGEST;
    const bool caught = verdict.out && !_hit.bounced;
    if (over && !caught) _goes_on(now, now, true);
    if (_hit.fair == false && _hit.bounced) return _end(rig.timing_text(true));
    if (over) _fielded(verdict.out, *verdict.why ? verdict.why : "수비보다 먼저 1루에 도착");
}

void BattingPractice::_fielded(bool out, const char* why) {
    ++(out ? outs : hits);
    result = out ? PlayResult::out : PlayResult::hit;
    hint = format("%s  타구 %.0f km/h", why, rig.exit_speed);
    rig.end_play();
}

void BattingPractice::_end(const std::string& told) {
    hint = format("%s  타구 %.0f km/h  비거리 %.1f m", told.c_str(), rig.exit_speed, _hit.carry);
    rig.end_play();
}

std::optional<UmpireDirector::Practice> BattingPractice::seen_by_umpires() const {
    using Stage = UmpireDirector::Stage;
    constexpr std::array STAGES{Stage::rest, Stage::windup, Stage::pitch, Stage::play,
                                Stage::result};  // by the rig's phase
    UmpireDirector::Practice seen{.kind = UmpireDirector::Practice::Kind::batting,
                                  .stage = STAGES[size_t(rig.phase)],
                                  .clock = rig.clock,
                                  .frozen = frozen()};
    if (rig.phase != Phase::result) return seen;
    if (result == PlayResult::ball) seen.at_plate = Verdict::ball;
    if (result == PlayResult::hit_by_pitch) seen.at_plate = Verdict::hit_by_pitch;
    if (result == PlayResult::strike || result == PlayResult::swing_missed) {
        seen.at_plate = _body_contact ? Verdict::dead_ball_strike : Verdict::strike;
    }
    if (result == PlayResult::out) seen.at_bases = Verdict::out;
    if (result == PlayResult::hit && _defense->runner->reached_bag) seen.at_bases = Verdict::safe;
    return seen;
}
