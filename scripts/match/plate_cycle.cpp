#include "scripts/match/plate_cycle.h"

#include <algorithm>

#include "engine/core/text.h"
#include "scripts/ball/bags.h"
#include "scripts/ball/ball_rules.h"
#include "scripts/ball/flat.h"
#include "scripts/characters/player.h"
#include "scripts/match/baserunning.h"
#include "scripts/match/catcher_role.h"
#include "scripts/match/commentary.h"
#include "scripts/match/computer_batter.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/fielder_role.h"
#include "scripts/match/match_controls.h"
#include "scripts/match/match_partner.h"
#include "scripts/match/match_pitchcom.h"
#include "scripts/match/match_situation.h"
#include "scripts/match/pitch_judge.h"
#include "scripts/match/pitcher_book.h"
#include "scripts/match/pitcher_role.h"
#include "scripts/match/play_ending.h"
#include "scripts/match/runner_role.h"
#include "scripts/platform/control_preferences.h"
#include "scripts/players/shirt_number.h"
#include "scripts/players/team_appearance.h"
#include "scripts/practice/batting.h"
#include "scripts/practice/pitch_pace.h"
#include "scripts/practice/umpire_director.h"
#include "scripts/profile/demo_profile.h"
#include "scripts/referee/slots.h"

using namespace engine;

namespace {

constexpr double FARTHEST_FROM_PLACE = 6;  // m
constexpr float LEADS_WITHIN = 5;        // m from his bag: who is farther off has yet to come back
constexpr double USER_AT_BAT = 4.0;      // s at least, before a pitch to him
constexpr double PACE = 0.9;             // of pitches to a computer's batter
// How far from the middle of the zone a computer aims, of what it would: it wants nobody to walk.
constexpr double AT_THREE_BALLS = 0.8, INVITING = 0.1;

// The user, when a play has ended far from his place: nobody waits for him.
void put_in_place(DemoMatch& match) {
    if (match.mode != UserMode::fielding || !match.plate.goes_on || !match.ordinary()) return;
    const Vec3 home = match.field->actors[size_t(match.user_position)]->home();
    if (flat_distance(match.fielder->position(), home) <= FARTHEST_FROM_PLACE) return;
    match.fielder->begin(home);
    match.say("수비 위치로", 1.0);
}

// A pitcher who has left his rubber brings the ball back there.
void carry_ball(DemoMatch& match) {
    match.stage.walker.keep_ball();
    match.active_ball->hold([&match] { return match.fielder->ball_seat(); });
    match.active_ball->capture_t = 1;
    match.active_ball->visible = true;
}

}  // namespace

bool PlateCycle::quick_tempo() const {
    return _match.kind != MatchKind::situation && _match.stage.preferences.values.match_style == "quick";
}

void PlateCycle::new_plate() {
    if (!_match.active) return;
    if (_match.runner->returning_to_dugout) return _match.say("덕아웃으로!", 999);
    if (_match.rules.finished) return _match.ending->finish_match();
    _match.save_checkpoint();

    const int last_batter = _match.plate.batter;
    const bool new_half = _match.half.serial != _match.rules.half_serial;
    if (new_half) _match.half = {.serial = _match.rules.half_serial};
    const bool goes_on = !new_half && _defends();
    if (goes_on) _match.controls->throwing.cancel();
    else _match.controls->clear(true);
    _match.plate = {.batter = _match.rules.begin_plate(), .goes_on = goes_on};
    _match.pitch = {};
    _match.play = {};
    const bool new_batter = _match.plate.batter != last_batter;
    if (_match.human_batting() && _match.user.counted_batters.insert(_match.plate.batter).second) {
        ++_match.user.plate_appearances;
    }
    _match.enter(MatchPhase::ready);
    _set_pace(new_batter, new_half);

    _put_batter(new_batter);
    _match.field->reset(!new_half);
    _match.runners->sync();
    _place_user();
    _bring_battery_back();
    const std::vector<int> kinds = _match.stage.profile.available_pitch_types();
    _match.plate.pitch_kind = kinds[size_t(_match.rng.integer(0, int64_t(kinds.size()) - 1))];
    if (_invites_hit()) _match.plate.pitch_kind = pitch_physics::BASE_KINDS[0];
    _match.pitchcom->reset_plate();
    if (_match.coop) _match.coop->new_plate();
    if (new_half) _dress_teams();
    if (new_half || (new_batter && _match.human_batting())) _announce();
    _match.commentary->plate();
    _match.present_pitcher();
}

// Nobody fears a learner who has not hit yet: he gets what batting practice has taught him to hit.
bool PlateCycle::_invites_hit() const {
    return _match.mode == UserMode::batting && _match.ordinary() && _match.learns() && _match.user.hits == 0;
}

bool PlateCycle::_defends() const {
    using enum UserMode;
    return !_match.user_team_bats() && (_match.mode == fielding || _match.mode == catching || _match.mode == pitching);
}

UserMode PlateCycle::_mode() const {
    using enum UserMode;
    const int position = _match.user_position;
    if (position < 0) return bench;
    if (!_match.user_team_bats()) {
        const bool off_the_rubber = _match.plate.goes_on && _match.mode == fielding;
        return position == 0 && !off_the_rubber ? pitching : position == 1 ? catching : fielding;
    }
    if (_match.human_batting()) return batting;
    const auto runs = [this](const auto& entry) { return _match.own_runner(entry.second) && entry.second.running(); };
    return std::ranges::any_of(_match.rules.runners, runs) ? running : bench;
}

// He looks where he looked before, unless he does something else now.
void PlateCycle::_place_user() {
    const UserMode before = _match.mode;
    const UserRole* body = _match.role();
    const bool keeps_view = body && body->camera() && !_match.plate.goes_on;
    const Vec3 view = keeps_view ? euler_from_basis(body->camera()->world_transform().basis) : Vec3(0.0f);
    _match.take_role(_mode(), _match.plate.goes_on);
    if (keeps_view && _match.mode == before) _match.role()->set_view(view);
    put_in_place(_match);
    if (_match.mode == UserMode::fielding && _match.user_position == slots::PITCHER) carry_ball(_match);
}

// How long everybody settles, and whether the umpire has to call them to play again.
void PlateCycle::_set_pace(bool new_batter, bool new_half) {
    using enum Verdict;
    const Verdict last = _match.last_call.verdict;
    const bool was_dead = last == foul || last == hit_by_pitch || last == dead_ball_strike || last == dead_ball_ball;
    const bool quick = quick_tempo();
    PlateFacts& plate = _match.plate;
    if (!new_batter) plate.ready_delay = quick ? 0.5 : 1.8;
    else if (quick) plate.ready_delay = new_half ? 1.15 : 0.7;
    else plate.ready_delay = NEW_BATTER_SET_TIME;
    if (_match.human_batting()) plate.ready_delay = std::max(plate.ready_delay, USER_AT_BAT);

    const bool call = was_dead || (new_batter && (new_half || !quick));
    plate.play_ball_called = !call;
    plate.play_ball_age = call ? 0 : PLAY_BALL_LEAD;
}

void PlateCycle::_put_batter(bool new_batter) {
    Batting& batting = _match.stage.batting;
    if (!new_batter) return batting.ready();
    const RunnerRecord* man = _match.rules.runner(_match.plate.batter);
    const bool right = _match.bats_right(man->team, man->slot);
    if (!_match.human_batting()) {
        batting.next_batter({.right = right, .timed = false});
        return shirt_number::wear(batting.body, shirt_number::of(man->team != MatchScene::TEAM, man->slot));
    }
    const ProfileStats& user = _match.stats;
    batting.difficulty = _match.difficulty;
    batting.grip_mode = _match.stage.profile.grip_mode;
    batting.next_batter({.right = right, .contact = user.contact, .power = user.power}, user.body_kind);
}

void PlateCycle::send_battery_out() {
    const std::array<ComputerBody*, 2> battery = {_match.stage.batting.pitcher, _match.stage.batting.catcher};
    for (size_t slot = 0; slot < battery.size(); ++slot) {
        if (!std::exchange(battery[slot]->visible, false)) continue;
        _match.field->actors[slot]->take_over(*battery[slot]);
        _match.field->actors[slot]->visible = true;
    }
}

// Pitcher and catcher of a live ball walk back in the defence's bodies; there they are the rig's again.
void PlateCycle::_bring_battery_back() {
    Batting& batting = _match.stage.batting;
    const auto waits = [this](int slot) {
        const MatchFielder& actor = *_match.field->actors[size_t(slot)];
        return actor.person || (actor.visible && !_match.field->in_place(slot));
    };
    const auto change = [&](auto& body, MatchFielder& actor) {
        if (actor.visible) body.take_over(actor);
        actor.visible = false;
        body.visible = true;
    };
    if (!batting.pitcher->visible) batting.pitcher->pose(0);  // as he will be seen at once
    if (waits(slots::PITCHER)) batting.pitcher->visible = false;
    else change(*batting.pitcher, *_match.field->actors[slots::PITCHER]);
    if (waits(slots::CATCHER)) batting.catcher->visible = false;
    else change(*batting.catcher, *_match.field->actors[slots::CATCHER]);
}

bool PlateCycle::catcher_ready() const {
    if (_match.coop && !_match.user_team_bats()) return _match.coop->set();
    return _match.stage.batting.catcher->visible || _match.field->person(slots::CATCHER);
}

void PlateCycle::show_batter(bool new_half) {
    if (_match.rules.runner(_match.plate.batter)) _put_batter(true);
    if (new_half) _dress_teams();
}

// Each half-inning the same bodies field for the other side.
void PlateCycle::_dress_teams() {
    const bool ours_bat = _match.user_team_bats();
    const auto dress = [&](Node* fielder, int slot) {
        team_appearance::apply(fielder, ours_bat);
        shirt_number::wear(fielder, shirt_number::of(ours_bat, _match.order_of_fielder(slot)));
    };
    for (size_t slot = 0; slot < _match.field->actors.size(); ++slot) dress(_match.field->actors[slot], int(slot));
    Batting& batting = _match.stage.batting;
    dress(batting.pitcher, slots::PITCHER);
    dress(batting.catcher, slots::CATCHER);
    team_appearance::apply(batting.body, !ours_bat);
}

void PlateCycle::_announce() {
    const bool ours_bat = _match.user_team_bats();
    _match.say(format("%d회%s %s", _match.rules.inning, _match.rules.half == 0 ? "초" : "말",
               _match.human_batting() ? "내 타석" : ours_bat ? "공격" : "수비"), 2.0);
}

void PlateCycle::advance_ready(double dt) {
    PlateFacts& plate = _match.plate;
    _bring_battery_back();
    if (plate.play_ball_called) plate.play_ball_age += dt;
    if (_match.field->returning_to_ready || _match.phase_age < plate.ready_delay) return;
    if (_match.mode == UserMode::catching && !_match.catcher->set()) return;
    if (!runners_ready()) return;
    if (_match.kind == MatchKind::situation) return _match.situation->launch();
    if (!plate.play_ball_called) signal_play_ball();
    const bool person_pitches = _match.is_user_defender(slots::PITCHER);
    if (plate.play_ball_age >= _lead() && !person_pitches && _match.pitchcom->ready_to_pitch()) begin_pitch();
}

void PlateCycle::signal_play_ball() {
    _match.plate.play_ball_called = true;
    _match.plate.play_ball_age = 0;
    if (_match.stage.officials) _match.stage.officials->plate->judge(Verdict::play_ball);
    _match.say("플레이 볼", 1.1);
    _match.commentary->play_ball();
}

// The last play may have left somebody between two bases.
bool PlateCycle::runners_ready() const {
    return _match.runner->on_his_bag() && std::ranges::none_of(_match.runners->ai_runners, [this](const auto& entry) {
        const RunnerRecord* man = _match.rules.runner(entry.first);
        if (!man || !man->running() || man->base == 0) return false;
        return flat_distance(entry.second.body->world_position(), Vec3(BAGS[size_t(man->base)])) > LEADS_WITHIN;
    });
}

bool PlateCycle::play_ball_ready() const {
    return _match.plate.play_ball_called && _match.plate.play_ball_age >= _lead() / 2;
}

void PlateCycle::begin_pitch() {
    if (_match.phase != MatchPhase::ready || _match.frozen) return;
    _match.pitch = {.started_at = _match.age};
    _match.play = {.outs_before = _match.rules.outs};
    _match.rules.begin_pitch();
    _match.baserunning->steal_factor = _match.pitcher->effects().steal;
    _match.baserunning->plan_steals();
    _match.enter(MatchPhase::pitch);
    _match.computer_batter->begin_pitch();
    _match.pitch_judge->begin_pitch();

    if (_match.mode == UserMode::pitching) return;

    const auto sign = _match.pitchcom->before_pitch();
    const size_t level = _invites_hit() ? 0 : size_t(_match.difficulty);
    const double pace = _match.mode == UserMode::batting ? PACE_TO_USER[level] : PACE;
    ComputerPitcher::Order order{.kind = _match.plate.pitch_kind, .pace = pace};
    order.nerves = _match.pitcher_book->defending().launch_modifiers(order.kind, _match.rng);
    const DVec2 aim{_match.rng.range(-0.4, 0.4), _match.rng.range(0.4, 1.4)};
    const double off = _invites_hit() ? INVITING : _match.rules.balls == 3 ? AT_THREE_BALLS : 1;
    order.target = sign ? sign->target : glm::mix(ball_rules::ZONE_MIDDLE, aim, off);
    // Else the same kind of pitch would always come between the same two steps, and a good press as early or as late.
    order.begun = _match.rng.range(0, _match.step);
    _match.stage.batting.throw_pitch(order);
}
