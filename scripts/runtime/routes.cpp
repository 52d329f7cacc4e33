/*
 * Switches the stadium between lobby, matches, practices and free roam. Each route first empties
 * the field, then hands the destination to the matching _start overload, which turns on just what
 * it needs; when a start is refused, it usually falls back to home. Free roam survives in two
 * ways: its tally, texts and random state go to the stadium's memory whenever it closes, and a
 * practice entered from it also keeps a snapshot for the return. Back and escape work out what is
 * open now and close, pause or resume that.
 */
#include "scripts/runtime/routes.h"

#include "engine/app/application.h"
#include "engine/os/arrival.h"
#include "engine/os/device.h"
#include "engine/scene/tree.h"
#include "scripts/coop/battery_coop.h"
#include "scripts/fielding/fielder_ai.h"
#include "scripts/fielding/hud.h"
#include "scripts/hud/controls_card.h"
#include "scripts/hud/match_hud.h"
#include "scripts/hud/onboarding_drills.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/lobby/lobby_pages.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/pitcher_card.h"
#include "scripts/match/play_replay.h"
#include "scripts/network/club_api.h"
#include "scripts/platform/ui_kit.h"
#include "scripts/players/character_shape.h"
#include "scripts/practice/batting_hud.h"
#include "scripts/practice/field_practice.h"
#include "scripts/practice/training_pause.h"
#include "scripts/practice/umpire_director.h"
#include "scripts/runtime/field_presence.h"
#include "scripts/runtime/stadium.h"

using namespace engine;

static constexpr double RESULT_STANDS = 4, TRY_STANDS = 1.5;  // s, over the field, before its page comes

// Lobby and park show hardly a picture in common: a phone has no room for both.
static void change_place() {
    const Application* application = Application::current();
    if (Renderer* renderer = application ? application->renderer() : nullptr) renderer->change_place();
}

// --- there

void Routes::from_lobby(const Destination& to) {
    OnboardingDrills& course = *_stadium.drill_course;
    const bool match =
        std::holds_alternative<destination::Match>(to) || std::holds_alternative<destination::SeasonMatch>(to);
    if (!match || course.bypassed || course.completed()) return go(to);
    // The destination is copied into the callback, since the reference may be gone by the time the
    // course calls it.
    course.start([this, to] { go(to); });
}

void Routes::empty_field() {
    _clear_field();
    // A fresh destination drops the way back to free roam; practise therefore stores its snapshot
    // only after go.
    _left_roam.reset();
    _stadium.officials->set_frame_steps(true);
    if (_stadium.demo_menu) _stadium.demo_menu->hide();
}

void Routes::go(const Destination& to) {
    empty_field();
    change_place();
    std::visit([this](const auto& where) { _start(where); }, to);
}

// Leaves each mode that may be running and ends with the fielder hidden and without steps, so a
// mode that needs him must call _hand_over_fielder. Parts tested for null may be absent; the
// fungo, hud, assist, presence and fielder may not.
void Routes::_clear_field() {
    Stadium& root = _stadium;
    if (root.controls_card) root.controls_card->stop();
    if (root.replay) root.replay->close();
    if (root.battery_coop) root.battery_coop->end();
    if (root.demo_match) root.demo_match->leave();
    if (training_pause) training_pause->close();
    if (SkillPractice* practice = root.practice()) practice->leave();
    // Must come before the hud is hidden, because a visible hud is how _close_free_roam knows that
    // there is something to keep.
    _close_free_roam();
    root.presence->clear_tracks();
    root.hud->release_all();
    root.hud->set_visible(false);
    root.fungo->stop();
    // The chain sets all three to false.
    root.fungo->visible = root.fungo_resume = root.assist->enabled = false;
    Player& fielder = *root.walker;
    fielder.clear_input();
    fielder.guide(Vec2(0.0f));
    fielder.set_paused(false);
    fielder.visible = false;
    fielder.set_frame_steps(false);
    fielder.set_physics_steps(false);
}

void Routes::_hand_over_fielder() {
    Player& fielder = *_stadium.walker;
    fielder.visible = true;
    fielder.set_frame_steps(true);
    fielder.set_physics_steps(true);
    fielder.refresh_motion_settings();
}

void Routes::_open_free_roam() {
    _hand_over_fielder();
    Player& fielder = *_stadium.walker;
    fielder.set_equipment_role("");
    character_shape::apply(fielder.avatar(), character_shape::own(_stadium.demo_profile->stats().body_kind));
    Fungo& fungo = *_stadium.fungo;
    const auto& mine = _stadium.memory.free_roam;
    // The balls go on from where the last visit stopped; a first visit starts from the fixed seed.
    fungo.rng = mine.balls.value_or(Random{Fungo::SEED});
    fungo.stats = mine.tally;
    fungo.stats_throw = mine.throws;
    fungo.visible = true;
    _stadium.hud->show_texts(mine.texts);
    _stadium.hud->set_visible(true);
}

void Routes::_close_free_roam() {
    const Fungo& fungo = *_stadium.fungo;
    // Without this test, leaving a match or practice would overwrite the kept tally with values
    // that do not come from free roam.
    if (!_stadium.hud->visible()) return;
    _stadium.memory.free_roam = {.texts = _stadium.hud->ui_visible, .balls = fungo.rng, .tally = fungo.stats,
                                 .throws = fungo.stats_throw};
}

void Routes::_start(const destination::Match& match) {
    _hand_over_fielder();
    _stadium.match_hud->place_all();  // the player may have moved his buttons
    _stadium.batting_hud->place_all();
    _stadium.demo_match->start_match(match.position);
    _stadium.controls_card->begin();
}

// The league counts only a match it was told of.
void Routes::_start(const destination::SeasonMatch& match) {
    // The match has to start first, since binding needs its id. If the season refuses it, home
    // takes the running match down again before the season page and any message appear.
    _start(destination::Match{match.position});
    SeasonProgress& season = _stadium.season;
    if (season.bind_match(_stadium.demo_match->match_id, match.position)) return;
    home();
    _stadium.demo_menu->show_season();
    if (!season.last_error.empty()) _stadium.demo_menu->show_toast(season.last_error, 3);
}

void Routes::_start(const destination::SavedMatch&) {
    _hand_over_fielder();
    _stadium.match_hud->place_all();
    _stadium.batting_hud->place_all();
    if (_stadium.demo_match->resume_checkpoint()) return _stadium.controls_card->begin();
    home();
    // A checkpoint that cannot be resumed may still have a result to enter; only if that is
    // missing too does the player get the message. Home comes first, so that either shows over the
    // lobby.
    if (!show_left_result()) _stadium.demo_menu->show_toast("이어갈 경기를 확인할 수 없습니다", 3);
}

void Routes::_start(const destination::Situation& situation) {
    _hand_over_fielder();
    _stadium.match_hud->place_all();
    // An id that cannot be started leads back to the lobby.
    if (!_stadium.demo_match->start_situation(situation.id)) home();
}

void Routes::_start(const destination::FreeRoam& roam) {
    _open_free_roam();
    _stadium.assist->enabled = true;
    _stadium.goto_view(0);
    if (roam.coached) _stadium.fungo->start();
}

void Routes::_start(const destination::SkillPractice& to) {
    SkillPractice* practice = _stadium.practices[size_t(to.kind)];
    if (!practice) return home();
    // The default label for the way out; practise replaces it after the practice has been entered.
    practice->exit_text = "훈련";
    practice->enter();
}

void Routes::_start(const destination::FieldDrill& drill) {
    _hand_over_fielder();
    // The choice must be set before the practice is entered through the start below.
    _stadium.field_practice->choice = drill;
    _start(destination::SkillPractice{destination::SkillPractice::Kind::fielding});
    _stadium.controls_card->begin();
}

void Routes::_start(const destination::DrillCourse&) { _stadium.drill_course->start({}, true); }

void Routes::_start(const destination::BatteryCoop&) {
    // The fielder is handed over and the buttons placed when the session calls back, not when it
    // is created.
    BatteryCoop& session = _stadium.add(std::make_unique<BatteryCoop>(*_stadium.demo_match, [this] {
        _hand_over_fielder();
        _stadium.match_hud->place_all();
    }));
    _stadium.battery_coop = session;
    session.closed.connect(*_stadium.demo_match, [this] { home(); });
}

void Routes::practise(destination::SkillPractice::Kind kind) {
    // Order matters here: the snapshot is taken while free roam is still intact, go then clears
    // the field and any older snapshot, and only afterwards is this one stored for leave_practice.
    const KeptRoam roam(_stadium);
    go(destination::SkillPractice{kind});
    if (SkillPractice* practice = _stadium.practice()) practice->exit_text = "수비로";
    _left_roam = roam;
}

// --- and back

void Routes::leave_practice() {
    // The exchange empties the member, so one snapshot is used for one return.
    if (const auto roam = std::exchange(_left_roam, {})) {
        _clear_field();
        // Free roam is opened with its general settings first, then resume puts the fielder,
        // camera and coach back over them.
        _open_free_roam();
        return roam->resume(_stadium);
    }
    // Has to be read before home, which ends the drill and the course. Other practices return to
    // their page in the lobby.
    const bool from_page = !_stadium.field_practice->active() && !_stadium.drill_course->active();
    home();
    if (from_page) _stadium.demo_menu->open_page("practice");
}

// Stops the course before clearing the field and also forgets a kept free roam, so a later
// practice cannot return to it.
void Routes::home() {
    if (_stadium.drill_course) _stadium.drill_course->stop();
    _clear_field();
    _left_roam.reset();
    _stadium.officials->rest();
    _stadium.demo_menu->show_home();
    change_place();
}

MatchLedger Routes::_ledger() const { return {*_stadium.demo_profile, _stadium.season, _stadium.career}; }

void Routes::match_finished(MatchSummary summary) {
    // An empty practice name marks a full match, which goes into the ledger and to the club;
    // anything else is recorded as a challenge.
    if (summary.practice.empty()) {
        _ledger().enter(summary);
        if (auto* const club = _stadium.demo_menu->find_first<ClubApi>())
            club->report(summary, _stadium.season.level());
    } else {
        _stadium.season.record_challenge(summary);
    }
    _stadium.run(_show_results(std::move(summary)));
}

bool Routes::show_left_result() {
    // Enters a result that was left over, if there is one, and tells the caller whether a page was
    // shown.
    const auto left = _ledger().enter_left_over();
    if (left) _stadium.demo_menu->show_results(*left);
    return left.has_value();
}

Task<void> Routes::_show_results(MatchSummary summary) {
    // The summary is taken by value because it must outlast this wait: 4 s after a match, 1.5 s
    // after a practice.
    co_await _stadium.tree()->wait_seconds(summary.practice.empty() ? RESULT_STANDS : TRY_STANDS);
    const DemoMatch& match = *_stadium.demo_match;
    // During the wait the player may have left or started another match; the results must not pull
    // him out of it.
    if (!match.active || match.phase != MatchPhase::finished || match.match_id != summary.match_id) co_return;
    home();
    _stadium.demo_menu->show_results(summary);
}

void Routes::back() {
    Stadium& root = _stadium;
    // Ignored until the stadium is ready and while the menu has a question open.
    if (!root.runtime_ready || (root.demo_menu && root.demo_menu->asks())) return;
    // Giving up an arrival uses up the press: a visible menu stays as it is, otherwise the way
    // leads home.
    if (arrival::give_up()) return root.demo_menu->visible() ? void() : home();
    if (root.drill_course && root.drill_course->active()) return home();
    // Remembered before closing, since the branch below must still know that a replay was on.
    const bool watched = root.replay && root.replay->playing;
    if (watched) root.replay->close();
    if (root.battery_coop && root.battery_coop->in_panel()) {
        root.battery_coop->close();
    } else if (root.demo_match && root.demo_match->active) {
        if (root.pitcher_card && root.pitcher_card->active()) root.pitcher_card->skip();
        // Back only ever pauses a match; one already frozen stays so, and going on is left to
        // escape.
        if (!root.demo_match->frozen) root.demo_match->toggle_pause();
    } else if (watched) {  // from the results page, which is there again
        return;
    } else if (FieldPractice* const drill = root.field_practice; drill && drill->active()) {
        // A completed drill has nothing to pause, so it leads home.
        if (drill->phase == FieldPractice::Phase::complete) home();
        else drill->pause(true);           // its own screen leads on and out
    } else if (SkillPractice* practice = root.practice()) {
        _pause(*practice);
    } else if (root.demo_menu && root.demo_menu->visible()) {
        // The question about quitting comes only when the menu has no step of its own to take
        // back.
        if (!root.demo_menu->handle_back()) _ask_to_quit();
    } else {
        root.hud->handle_back();
    }
}

void Routes::escape() {
    // A paused match or drill goes on; in all other cases escape acts like back.
    if (!_go_on()) back();
}

bool Routes::_go_on() {
    DemoMatch* const match = _stadium.demo_match;
    FieldPractice* const drill = _stadium.field_practice;
    const bool watched = _stadium.replay && _stadium.replay->playing;
    // While a replay plays, a frozen match is not resumed here, so escape reaches back and closes
    // the replay instead.
    if (match && match->active && match->frozen && !watched) match->toggle_pause();
    else if (drill && drill->active() && drill->paused()) drill->pause(false);
    else return false;
    return true;
}

void Routes::_pause(SkillPractice& practice) {
    // The layer is made at the first pause and used again for later ones.
    if (!training_pause) {
        auto& layer = _stadium.make<CanvasLayer>("TrainingPause", 28);
        training_pause = &layer.add(std::make_unique<TrainingPause>());
    }
    training_pause->open(practice);
}

void Routes::_ask_to_quit() {
    _stadium.demo_menu->put_question("달보린을 종료할까요?", "종료", "계속", [] { device().quit(0); });
}
