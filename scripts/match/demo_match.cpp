#include "scripts/match/demo_match.h"

#include <algorithm>

#include "engine/audio/audio_device.h"
#include "engine/core/text.h"
#include "engine/os/device.h"
#include "scripts/ball/baseball.h"
#include "scripts/characters/player.h"
#include "scripts/characters/throw_lock.h"
#include "scripts/match/ball_judge.h"
#include "scripts/match/ball_return.h"
#include "scripts/match/base_awards.h"
#include "scripts/match/baserunning.h"
#include "scripts/match/bat_flip.h"
#include "scripts/match/batter_role.h"
#include "scripts/match/bench.h"
#include "scripts/match/caster.h"
#include "scripts/match/catcher_role.h"
#include "scripts/match/commentary.h"
#include "scripts/match/computer_batter.h"
#include "scripts/match/fielder_role.h"
#include "scripts/match/home_duel.h"
#include "scripts/match/live_scoreboard.h"
#include "scripts/match/match_controls.h"
#include "scripts/match/match_partner.h"
#include "scripts/match/match_pace.h"
#include "scripts/match/match_pickoff.h"
#include "scripts/match/match_pitchcom.h"
#include "scripts/match/match_recorder.h"
#include "scripts/match/match_situation.h"
#include "scripts/match/pitch_judge.h"
#include "scripts/match/pitcher_book.h"
#include "scripts/match/pitcher_card.h"
#include "scripts/match/pitcher_role.h"
#include "scripts/match/plate_cycle.h"
#include "scripts/match/play_ending.h"
#include "scripts/match/rulings.h"
#include "scripts/match/runner_role.h"
#include "scripts/match/user_chances.h"
#include "scripts/platform/control_preferences.h"
#include "scripts/platform/feel_settings.h"
#include "scripts/platform/haptics.h"
#include "scripts/platform/i18n.h"
#include "scripts/platform/play_memory.h"
#include "scripts/platform/stadium_audio.h"
#include "scripts/players/character_shape.h"
#include "scripts/practice/batting.h"
#include "scripts/practice/pitching.h"
#include "scripts/profile/demo_profile.h"
#include "scripts/profile/played_difficulty.h"
#include "scripts/profile/season_progress.h"
#include "scripts/referee/slots.h"

using namespace engine;

namespace {

constexpr double LONGEST_STEP = 1.0 / 30;         // s
constexpr double PLAY_STEP = 1.0 / 120;           // s, while the ball is live
constexpr int REGULATION = 3, LAST_INNING = 5;    // innings; tied after the last one it is a draw
constexpr std::array<int, 3> LEFT_HANDERS = {1, 4, 7};  // slots of the order

}  // namespace

DemoMatch::DemoMatch(const MatchStage& found) : Node3D("DemoMatch"), stage(found) {}
DemoMatch::~DemoMatch() = default;

void DemoMatch::on_enter_tree() {
    if (field) return;
    visible = false;
    active_ball = stage.batting.ball;
    throw_lock = &add(std::make_unique<ThrowLock>());
    _runner_body = &add(std::make_unique<FpRunner>());
    _runner_body->warmup();
    bat_flip = &add(std::make_unique<BatFlip>());
    caster = &add(std::make_unique<Caster>());
    stage.batting.grip_changed.connect(*this, [this](const std::string& grip) {
        if (active && mode == UserMode::batting) stage.profile.set_grip_mode(grip);
    });
    _make_companions();
    recorder = std::make_unique<MatchRecorder>(*this);
}

// Anew for each match: nothing of the last one is left, not even in whose arms and at which breath it ended.
void DemoMatch::_make_companions() {
    if (field) field->free();
    if (runners) runners->free();
    if (bench) bench->free();
    runners = &add(std::make_unique<MatchRunners>(*this));
    runners->runner = _runner_body;
    field = &add(std::make_unique<MatchField>(*this, *runners, stage.batting.body->hand_frames));
    field->message.connect(*this, [this](const char* text, double seconds) { say(text, seconds); });
    pace = std::make_unique<MatchPace>(*this);
    plate_cycle = std::make_unique<PlateCycle>(*this);
    computer_batter = std::make_unique<ComputerBatter>(*this);
    chances = std::make_unique<UserChances>(*this);
    pitch_judge = std::make_unique<PitchJudge>(*this);
    ball_judge = std::make_unique<BallJudge>(*this);
    baserunning = std::make_unique<Baserunning>(*this, *runners, *field, stage.batting);
    rulings = std::make_unique<Rulings>(*this);
    awards = std::make_unique<BaseAwards>(*this);
    ball_return = std::make_unique<BallReturn>(*this);
    ending = std::make_unique<PlayEnding>(*this);
    pitcher_book = std::make_unique<PitcherBook>(*this);
    scoreboard = std::make_unique<LiveScoreboard>(*this);
    bench = &add(std::make_unique<Bench>(*this));
    batter = std::make_unique<BatterRole>(stage.batting);
    runner = std::make_unique<RunnerRole>(*this);
    pitchcom = std::make_unique<MatchPitchcom>(*this);
    pickoff = std::make_unique<MatchPickoff>(*this);
    commentary = std::make_unique<Commentary>(*this);
    fielder = std::make_unique<FielderRole>(*this);
    catcher = std::make_unique<CatcherRole>(*field, stage.batting, stage.catching);
    pitcher = std::make_unique<PitcherRole>(*this);
    controls = std::make_unique<MatchControls>(*this);
    situation = std::make_unique<MatchSituation>(*this);
    home_duel = std::make_unique<HomeDuel>(*this);
}

// --- one step of the game

void DemoMatch::physics_step(double dt) {
    if ((coop && !coop->is_host()) || presenting()) return;
    dt = std::min(dt, LONGEST_STEP);
    const int steps = pace->advance(dt);
    std::optional<Hush> nobody_hears_it;
    if (pace->skips()) nobody_hears_it.emplace();
    for (int i = 0; i < steps && active && !frozen && (i == 0 || pace->goes_on()); ++i) advance(dt);
}

// Who looks away has his match wait: on a phone at once, at a desk after a moment.
void DemoMatch::frame_step(double dt) {
    if (active && !frozen) {
        haptics::advance(dt);
        recorder->show_highlight();
        _focus_on_home(dt);
    }
    const double patience = device().is_desktop() ? 1.5 : 0;
    if (!active || frozen || device().focused) {
        _unfocused = 0;
        return;
    }
    if (_unfocused == 0) controls->clear(true);
    _unfocused += dt;
    if (_unfocused > patience) toggle_pause();
}

void DemoMatch::_focus_on_home(double dt) {
    const bool pitches = user_position == 0 && (mode == UserMode::fielding || mode == UserMode::pitching);
    const Player& walker = stage.walker;
    waiting_focus.advance({.camera = pitches && walker.camera()->current() ? walker.camera() : nullptr,
                           .ready = phase == MatchPhase::ready,
                           .move_input = walker.own_input(),
                           .speed = walker.ground_speed(),
                           .wanted = stage.preferences.values.waiting_zoom}, std::min(dt, 0.1));
}

void DemoMatch::advance_replica(double dt) {
    if (!active || frozen) return;
    step = dt;
    controls->advance(dt);
    if (catcher->fields() && field->holds(slots::CATCHER)) {
        field->actors[slots::CATCHER]->begin_step();
        catcher->lead_tag(field->contacts.comes_to(slots::CATCHER));
    }
    if (UserRole* user_body = role()) user_body->advance(dt);
}

// A play is stepped as finely as on the fastest device: so it comes to the same on all.
void DemoMatch::advance(double dt) {
    if (home_duel->active()) return home_duel->advance(dt);
    const int parts = phase == MatchPhase::live ? std::max(1, int(std::ceil(dt / PLAY_STEP - 1e-6))) : 1;
    for (int part = 0; part < parts; ++part) _step(dt / parts);
}

void DemoMatch::_step(double dt) {
    if (!active || frozen) return;
    dt *= fielder->focus_scale(dt);
    step = dt;
    age += dt;
    phase_age += dt;
    ++completed_frames;
    if (!bench->skipping) message_time = std::max(0.0, message_time - dt / pace->speed());
    pitcher_book->advance(dt);
    if (phase == MatchPhase::live) {
        facts.open();
        field->begin_step();
    }
    if (coop) coop->before_step(dt);
    controls->advance(dt);
    pitcher->return_to_rubber(dt);
    pickoff->advance(dt);
    if (UserRole* user_body = role()) user_body->advance(dt);
    _advance_play(dt);
    chances->advance(dt);
    bat_flip->advance(dt, runner->carrier(),
                      mode == UserMode::running && phase == MatchPhase::live && !play.fly_caught);
    recorder->advance(dt);
}

void DemoMatch::_advance_play(double dt) {
    switch (phase) {
        case MatchPhase::ready: return _ready(dt);
        case MatchPhase::pitch: return _pitch(dt);
        case MatchPhase::live: return _live(dt);
        case MatchPhase::award: return _award(dt);
        case MatchPhase::between: return _between(dt);
        case MatchPhase::recovery:
            situation->go_on(dt);
            return situation->land();
        case MatchPhase::finished:
            if (!ordinary()) return situation->go_on(dt);
            field->advance_ready(dt);
            runners->advance_leaving(dt);
            return stage.batting.advance(dt);
        case MatchPhase::idle: return;
    }
}

void DemoMatch::_ready(double dt) {
    pickoff->advance_ready();
    field->advance_ready(dt);
    baserunning->idle(dt);
    stage.batting.advance(dt);
    plate_cycle->advance_ready(dt);
}

void DemoMatch::_pitch(double dt) {
    const Vec3 ball_before = active_ball->world_position();
    computer_batter->advance();
    stage.batting.advance(dt);
    ball_judge->await_bunt();
    if (mode == UserMode::catching) catcher->after_ball(ball_before);
    if (coop) coop->after_ball(ball_before);
    pitcher->after_ball();
    pitch_judge->advance(dt);
    if (phase != MatchPhase::pitch) return;
    baserunning->advance(dt);
    field->advance_pitch(dt);
}

// Whoever finds that the play is over leaves the phase; then nobody after him has a say.
void DemoMatch::_live(double dt) {
    stage.batting.advance(dt);
    const Vec3 ball_before = active_ball->world_position();
    active_ball->advance(dt);
    if (coop) coop->after_ball(ball_before);
    if (phase != MatchPhase::live) return;
    baserunning->advance(dt);
    field->contacts.try_wall_catch(ball_before, active_ball->world_position());
    ball_judge->advance(ball_before);
    if (phase != MatchPhase::live) return;
    field->advance(dt, ball_before);
    ball_return->advance_toss(dt);
    facts.rule();
    if (phase == MatchPhase::live) ending->advance(dt);
    if (kind == MatchKind::situation) situation->watch();
}

void DemoMatch::_award(double dt) {
    field->advance_ready(dt);
    stage.batting.advance(dt);
    if (field->play.possession >= 0) active_ball->advance(dt);
    awards->advance(dt);
}

void DemoMatch::_between(double dt) {
    field->advance_ready(dt);
    baserunning->idle(dt);
    stage.batting.advance(dt);
    ball_return->advance_between(dt);
    if (phase_age < ending->between_delay) return;
    ball_return->end_throwback();
    plate_cycle->new_plate();
}

// --- turns

void DemoMatch::enter(MatchPhase next) {
    phase = next;
    phase_age = 0;
    if (next != MatchPhase::live) facts.drop();
    if (next == MatchPhase::idle || next == MatchPhase::finished) haptics::cancel_pending();
}

UserRole* DemoMatch::_body(UserMode in) const {
    switch (in) {
        case UserMode::bench: return user_position < 0 ? nullptr : bench;
        case UserMode::batting: return batter.get();
        case UserMode::running:
        case UserMode::dugout: return runner.get();
        case UserMode::fielding: return fielder.get();
        case UserMode::catching: return catcher.get();
        case UserMode::pitching: return pitcher.get();
        default: return nullptr;
    }
}

HumanFielder* DemoMatch::_defender() const {
    switch (mode) {
        case UserMode::fielding:
        case UserMode::pitching: return fielder.get();
        case UserMode::catching: return catcher.get();
        default: return nullptr;
    }
}

void DemoMatch::take_role(UserMode next, bool keep_place) {
    UserRole* const before = role();
    mode = _body(next) ? next : UserMode::bench;
    if (before && before != role()) before->stop();
    if (user_position >= 0) {
        field->take_position(user_position, _defender());
        controls->throwing.take(_defender() ? user_position : -1, throw_lock);
    }
    switch (mode) {
        case UserMode::bench:
            if (before && before != role() && !keep_place) bench->sit();
            if (role()) bench->camera()->make_current();
            break;
        case UserMode::batting:
            if (before != role()) batter->begin();
            break;
        case UserMode::fielding:
            fielder->begin(keep_place ? std::nullopt : std::optional(field->actors[size_t(user_position)]->home()));
            break;
        case UserMode::catching: catcher->begin(keep_place); break;
        case UserMode::pitching: pitcher->begin(keep_place); break;
        default: break;
    }
}

void DemoMatch::send_batter() {
    const RunnerRecord* man = rules.runner(plate.batter);
    if (man && own_runner(*man)) runner->run();
    else baserunning->start_batter(stage.batting.body->world_position());
}

bool DemoMatch::presenting() const { return stage.pitcher_card && stage.pitcher_card->active(); }

// When the user's team takes the field for the first time.
void DemoMatch::present_pitcher() {
    if (!stage.pitcher_card || _presented || user_position < 0 || user_team_bats() || !ordinary() || coop) return;
    PitcherCard::Figure figure{.body = stage.batting.pitcher};
    figure.live = [this](double dt) { stage.batting.pitcher->pose(0, dt); };
    figure.show_whole = [this](bool on) {
        stage.walker.set_inspection(on);  // he may stand behind the pitcher
        active_ball->advance(0);          // in that body's hand
    };
    if (is_user_defender(0)) {
        figure.body = stage.walker;
        figure.faces_ahead = true;
        figure.live = [this](double dt) { stage.pitching.advance(dt); };
    }
    const PitcherState& pitcher = pitcher_book->states[TEAM];
    _presented = stage.pitcher_card->play(figure, pitcher.intro_data(i18n::name(stage.profile.team_name) + " 투수"));
    if (_presented) controls->clear();
}

void DemoMatch::begin_play(const PlayFacts& first, int possession) {
    play = first;
    enter(MatchPhase::live);
    pitcher->leave_rubber();
    plate_cycle->send_battery_out();
    baserunning->begin_play();
    ball_return->begin_play();
    field->start(possession);
    if (batted()) recorder->begin_play();
}

void DemoMatch::say(std::string text, double seconds) {
    if (bench->skipping) return;
    message = std::move(text);
    message_time = seconds;
}

// --- from outside

void DemoMatch::start_match(std::string_view role) {
    _start(role, stage.profile.gameplay_character_id());
    plate_cycle->new_plate();
}

bool DemoMatch::start_situation(std::string_view id) {
    const MatchSituation::Setup* const wanted = MatchSituation::find(id);
    if (!wanted) return false;
    const std::string& selected = stage.profile.selected_character;
    _start(wanted->role, balance_rules::is_playable(selected) ? selected : stage.profile.gameplay_character_id());
    kind = MatchKind::situation;
    situation->begin(*wanted);
    return true;
}

void DemoMatch::_start(std::string_view role, std::string_view character) {
    if (active) leave();
    kind = coop ? MatchKind::coop : MatchKind::match;
    _make_companions();
    const auto position = std::ranges::find(POSITIONS, role);
    user_position = role.empty() ? -1 : position == POSITIONS.end() ? slots::SHORT : int(position - POSITIONS.begin());
    character_id = character;
    stats =
        user_position < 0 ? ProfileStats{} : stage.profile.match_stats(POSITIONS[size_t(user_position)], character_id);
    stats.body_kind = character_shape::own(stats.body_kind);
    difficulty = played_difficulty(stage.profile, stage.career);
    user = {};

    Random any;
    any.seed_from_system();
    match_id = format("%lld_%u", static_cast<long long>(clocks::unix_seconds() * 1e6), any.next());
    rng.reseed(seed.value_or(any.next()));
    seed.reset();

    rules.reset(REGULATION);
    const bool sooner = user_position >= 0 && plate_cycle->quick_tempo();
    rules.guaranteed_team = sooner ? TEAM : -1;
    rules.guaranteed_slot = sooner ? USER_SLOT : -1;
    rules.max_innings = LAST_INNING;
    age = phase_age = 0;
    completed_frames = 0;
    plate = {};
    half = {};
    last_call.verdict = Verdict::none;
    active = true;
    frozen = false;
    visible = true;
    pitcher_book->begin_match();
    recorder->begin_match();
    haptics::begin_session();
    _presented = false;
    caster->hush();
    caster->enabled = stage.preferences.values.caster;
    caster->voice_enabled = stage.preferences.values.caster_voice;
    stage.batting.start();
    stage.batting.swing_strength = stage.memory.swing_strength;
    static_cast<PitchChoices&>(stage.pitching) = stage.memory.match_pitch;
    stage.batting.launch_filter = [this](const DVec3& at, const DVec3& velocity) {
        return chances->steer(at, velocity);
    };
    fielder->prepare();
    const FeelSettings feel = FeelSettings::load();
    runners->stats = RunnerStats(stats, feel);
    _runner_body->configure_stats(runners->stats);  // dressed before he hits a ball
    bat_flip->clear();
    bench->auto_skip = feel.auto_skip;
    pace->begin_match();
    catcher->ratings = {stats.body_kind, stats.run, stats.arm};
    catcher->replica = controls->throwing.from_afar = coop && !coop->is_host();
    take_role(UserMode::bench);
    set_physics_steps(true);
    set_frame_steps(true);
}

void DemoMatch::leave() {
    if (!active) return;
    bench->end_skipping();
    bat_flip->clear();
    waiting_focus.reset();
    haptics::cancel_pending();
    if (presenting()) stage.pitcher_card->cancel();
    home_duel->stop();
    active = frozen = visible = false;
    set_physics_steps(false);
    set_frame_steps(false);
    enter(MatchPhase::idle);
    take_role(UserMode::bench);
    fielder->give_back();
    field->stop();
    runners->clear();
    scoreboard->hide();
    stage.batting.launch_filter = {};
    stage.batting.stop();
    stage.memory.swing_strength = stage.batting.swing_strength;
    stage.memory.match_pitch = stage.pitching;
    if (stage.audio) stage.audio->turn_away();
}

void DemoMatch::request_exit() {
    if (coop) return coop->close();
    leave();
    exit_requested.emit();
}

void DemoMatch::toggle_pause() {
    if (coop) return coop->toggle_pause();
    if (active && phase != MatchPhase::finished) hold(!frozen);
}

void DemoMatch::hold(bool still) {
    if (!active || still == frozen) return;
    frozen = still;
    stage.batting.frozen = stage.catching.frozen = _runner_body->frozen = frozen;
    stage.walker.set_paused(frozen);
    bench->end_skipping();
    haptics::cancel_pending();
    waiting_focus.reset();
    controls->clear();
}

// --- who plays

std::string DemoMatch::opponent_name() const {
    return stage.season && stage.season->owns_match(match_id) ? stage.season->opponent() : "원정";
}

bool DemoMatch::learns() const { return difficulty == 0 || stage.profile.games < DemoProfile::FIRST_MATCHES; }

bool DemoMatch::human_batting() const {
    return user_plays_offense() && user_team_bats() && rules.batting_order[TEAM] == USER_SLOT;
}

bool DemoMatch::bats_right(int team, int slot) const {
    if (user_plays_offense() && team == TEAM && slot == USER_SLOT) return !stage.preferences.values.bat_left;
    return std::ranges::find(LEFT_HANDERS, slot) == LEFT_HANDERS.end();
}
