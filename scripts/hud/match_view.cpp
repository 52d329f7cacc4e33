#include "scripts/hud/match_view.h"

#include "engine/core/text.h"
#include "scripts/ball/bags.h"
#include "scripts/characters/player.h"
#include "scripts/characters/throw_lock.h"
#include "scripts/match/base_awards.h"
#include "scripts/match/bench.h"
#include "scripts/match/caster.h"
#include "scripts/match/catcher_role.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/fielder_role.h"
#include "scripts/match/home_duel.h"
#include "scripts/match/match_controls.h"
#include "scripts/match/match_pickoff.h"
#include "scripts/match/match_pitchcom.h"
#include "scripts/match/pitcher_book.h"
#include "scripts/match/pitcher_role.h"
#include "scripts/match/play_replay.h"
#include "scripts/match/runner_role.h"
#include "scripts/platform/i18n.h"
#include "scripts/practice/batting.h"
#include "scripts/practice/pitching.h"
#include "scripts/profile/demo_profile.h"
#include "scripts/referee/slots.h"

using namespace engine;
using enum UserMode;

namespace {

constexpr double SWING_WORD = 1.6;                         // s that it stands
constexpr double SQUATS_DOWN = 1;                          // s that a catcher who is there needs

bool defends(const MatchView& view) { return view.mode == fielding || view.mode == catching; }

void read_broadcast(MatchView& view, const DemoMatch& match) {
    view.game = match.rules;
    view.teams = {match.opponent_name(), i18n::name(match.stage.profile.team_name)};
    view.caster = {match.caster->text, match.caster->time_left};
    const PitcherBook::Shown pitcher = match.pitcher_book->pitcher_hud_state();
    view.pitcher_line = MatchView::PitcherLine{.pitches = pitcher.pitch_count, .era = pitcher.era,
                                               .heartbeat = pitcher.heartbeat, .mix = {}};
    for (const PitcherIntro::Mix& part : pitcher.mix) view.pitcher_line->mix.emplace_back(part.name, part.percent);
}

void read_ball(MatchView& view, const DemoMatch& match) {
    if (match.phase != MatchPhase::live) return;
    view.ball = match.active_ball->world_position();
    if (match.field->play.possession < 0) view.landing = match.active_ball->marker();
    view.has_ball = defends(view) && match.field->holds(match.user_position);
    view.catch_timing = match.fielder->catch_timing;
}

void read_throw(MatchView& view, const DemoMatch& match) {
    const ThrowControl& control = match.controls->throwing;
    MatchView::Throw& shown = view.throwing;
    const bool thieves = match.rules.bases[0] >= 0 || match.rules.bases[1] >= 0;
    shown.early = control.loads_early() || (thieves && control.can_load_early());
    shown.possible = shown.early || (view.has_ball && !match.pickoff->holds_throw());
    shown.loading = control.throw_holding;
    shown.committed = control.committed.has_value();
    shown.chosen_base = control.manual_throw_base;
    if (!view.has_ball && !shown.early && !shown.committed) return;
    const ThrowControl::Aim aim = control.aim_state();
    shown.power = shown.committed ? aim.power : control.throw_power;
    shown.base = shown.committed && aim.base > 0 ? aim.base : control.throw_base;
    shown.target = aim.target;
    shown.locked_base = match.throw_lock->base;
    shown.lock_shown = match.throw_lock->shown;
}

void read_fielding(MatchView& view, const DemoMatch& match) {
    const MatchControls& controls = *match.controls;
    using enum MatchView::Request;
    view.request = controls.ball_request_pending() ? pending : controls.can_request_ball() ? possible : no;
    view.can_call_time = controls.can_call_time();
    if (view.mode != fielding) return;
    const Player& body = match.stage.walker;
    view.keeps_ball = body.holds_ball();
    constexpr double SEEN = 0.5;  // s that he sees it there
    view.dives = body.is_diving() && (!body.holds_ball() || body.held_for() < SEEN);
    view.can_dive = match.phase == MatchPhase::live && !view.has_ball;
    view.ball_for_him = match.phase == MatchPhase::live && match.field->play.is_for(match.user_position);
    view.can_barehand = controls.can_barehand();
    view.can_toss = controls.nearest_toss_base() > 0;
    view.can_jump = controls.wall_jump_available();
    view.jumping = body.catching().kind == CatchKind::jump;
}

Vec3 above_bag(int base) { return Vec3(BAGS[size_t(base)]) + Vec3(0, 0.08f, 0); }

std::optional<MatchView::Way> way_of_runner(const DemoMatch& match) {
    const FpRunner& body = *match.runners->runner;
    if (!body.active) return {};
    if (match.runner->returning_to_dugout) {
        return MatchView::Way{.to = match.runner->dugout_navigation_target(),
                              .distance = match.runner->dugout_distance()};
    }
    const RunnerRecord* man =
        match.rules.runner(match.home_duel->active() ? match.plate.batter : match.runners->human_runner_id);
    if (!man || man->out || man->scored) return {};
    const auto route = match.awards->routes.find(man->id);
    const bool awarded = route != match.awards->routes.end() && !route->second.empty();
    const int base = awarded ? route->second.front() : man->base + 1;
    if (base < 1 || base > 4) return {};
    const Vec3 to = above_bag(base), way = to - body.world_position();
    return MatchView::Way{.to = to, .distance = std::hypot(way.x, way.z), .base = base, .awarded = awarded};
}

void read_running(MatchView& view, const DemoMatch& match) {
    const FpRunner& body = *match.runners->runner;
    view.can_flip_bat = match.controls->can_bat_flip();
    view.can_hold_base = match.controls->can_hold_base();
    view.slide_now = body.home_slide_available();
    view.sliding_home = body.home_sliding;
    view.way = way_of_runner(match);
}

void read_pitching(MatchView& view, const DemoMatch& match) {
    Pitching& rig = match.stage.pitching;
    view.pitcher = view_of(rig);
    view.pitcher.can_aim = view.pitcher.can_aim && match.phase == MatchPhase::ready &&
                           match.pitchcom->manual_pitch_selection_allowed();
    view.kind = rig.kind;
    view.at_full_effort = rig.full;
    const bool ready = match.phase == MatchPhase::ready;
    const MatchControls::Await awaits = match.controls->pitch_awaits();
    view.can_pitch = ready ? awaits == MatchControls::Await::nothing : rig.phase == Pitching::Phase::windup;
    view.catcher_moves = ready && awaits == MatchControls::Await::catcher;
    view.runners_move = ready && awaits == MatchControls::Await::runners;
    for (int base = 1; base <= 3; ++base) view.can_pick_off[size_t(base) - 1] = match.controls->can_pickoff(base);
}

void read_catching(MatchView& view, const DemoMatch& match) {
    view.keeps_ball = match.stage.catching.phase == Catching::Phase::held;
    const bool on_his_feet = match.stage.catching.phase == Catching::Phase::loose;
    view.plays_ball = match.phase == MatchPhase::live && (match.batted() || on_his_feet);
    view.ball_loose = match.catcher->ball_to_fetch();
    view.can_pick_up = match.stage.catching.can_recover();
    view.can_block = match.phase != MatchPhase::between;
    view.steal = !match.pitch.steals.empty() || view.throwing.early;
}

// Pitcher and catcher are waited for, where they walked off.
void read_place(MatchView& view, const DemoMatch& match) {
    using enum MatchView::Place;
    const bool ready = match.phase == MatchPhase::ready;
    if (match.pitcher->returning) view.place = returning;
    else if (ready && view.mode == fielding && match.is_user_defender(slots::PITCHER)) view.place = away;
    else if (ready && view.mode == catching && match.is_user_defender(slots::CATCHER) && !match.catcher->set() &&
             match.phase_age > SQUATS_DOWN)
        view.place = away;
}

void read_call(MatchView& view, const DemoMatch& match) {
    view.kinds = match.pitchcom->kinds();
    const PitchSigns& signs = match.pitchcom->signs;
    MatchView::Call& call = view.call;
    call.by_catcher = signs.authority == PitchSigns::Authority::catcher;
    call.kind = signs.called.kind;
    call.fingers = signs.kind_selected ? signs.sign_fingers(view.kinds) : 0;
    if (signs.target_selected) call.course = signs.called.target;
    call.place = signs.sign_place();
    call.direction = signs.sign_direction(match.stage.batting.body->world_position().x);
    call.open = match.pitchcom->open();
    call.kind_chosen = signs.kind_selected;
    call.sent = signs.confirmed;
    call.shown = match.pitchcom->reminder();
}

Timing swing_timing(const Batting& rig) {
    const BattingSwing& swing = rig.stroke;
    if (rig.told_late()) return Timing::late;
    return swing.batter.timed && swing.swung && swing.swing_age <= SWING_WORD ? swing.timing() : Timing::none;
}

int base_under_him(const MatchView& view, const DemoMatch& match) {
    if (defends(view)) return match.field->contacts.base_of(match.user_position);
    const FpRunner& body = *match.runners->runner;
    return view.mode == running && body.active ? std::max(0, body.active_base) : 0;
}

void read_friend(MatchView& view, const MatchPartner& partner) {
    view.with_friend = true;
    view.played_elsewhere = !partner.is_host();
    const MatchPartner::Wait wait = partner.wait();
    view.waits_for = wait.why;
    view.way_out = wait.way_out;
    view.can_go_on = wait.own;
}

}  // namespace

MatchView match_view(const DemoMatch& match) {
    MatchView view;
    if (!match.active) return view;
    view.on = true;
    view.paused = match.frozen;
    view.fast_forward = match.bench->skipping;
    view.mode = match.mode;
    view.phase = match.phase;
    view.phase_age = match.phase_age;
    view.can_walk = !match.frozen && match.role() && match.role()->can_walk();
    view.replay_ready = match.stage.replay.available();
    if (match.coop) read_friend(view, *match.coop);
    view.is_kept = match.is_kept();
    view.earns = match.kind == MatchKind::match;
    if (match.message_time > 0) view.message = match.message;
    view.on_base = base_under_him(view, match);
    read_broadcast(view, match);
    read_ball(view, match);
    if (defends(view)) {
        read_throw(view, match);
        read_fielding(view, match);
    }
    if (view.mode == running || view.mode == dugout) read_running(view, match);
    if (view.mode == pitching) read_pitching(view, match);
    if (view.mode == catching) read_catching(view, match);
    if (view.mode == pitching || view.mode == catching) read_call(view, match);
    read_place(view, match);
    view.duel = match.home_duel->active();
    view.can_reach = match.controls->can_home_control();
    if (match.controls->home_control_held()) view.hand = match.controls->home_control.x;
    if (view.mode == batting || view.mode == running) view.swing = swing_timing(match.stage.batting);
    if (view.mode == bench && match.user_position == slots::PITCHER && match.user_team_bats()) {
        view.pitcher.stamina = match.pitcher_book->stamina;
        view.recovered = match.pitcher_book->recovery.half_recovered;
    }
    return view;
}
