/*
 * Builds the park and all that plays in it behind the loading screen, then opens the lobby or
 * hands over to a scripted run. Entering the tree starts _create, which makes the components in
 * the order they need one another; _prepare_session follows, warms them up, makes profile, match,
 * practices and lobby, and sets runtime_ready. Many parts get a small function instead of a
 * pointer, so they read the stadium's state at the moment they ask. Later on goto_view places the
 * player, while the back button, escape and the lobby's choices go through routes.
 */
#include "scripts/runtime/stadium.h"

#include "engine/app/application.h"
#include "engine/core/text.h"
#include "engine/io/json.h"
#include "engine/os/arrival.h"
#include "engine/os/device.h"
#include "engine/scene/tree.h"
#include "engine/visual/view.h"
#include "scripts/ballpark/dugout_broadcast.h"
#include "scripts/characters/foot_shades.h"
#include "scripts/characters/fp_arms.h"
#include "scripts/fielding/fielder_ai.h"
#include "scripts/fielding/hud.h"
#include "scripts/hud/match_hud.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/lobby/previews.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/match_officials.h"
#include "scripts/match/on_deck.h"
#include "scripts/match/pitcher_card.h"
#include "scripts/match/play_replay.h"
#include "scripts/match/time_cut.h"
#include "scripts/platform/i18n.h"
#include "scripts/platform/impact_feel.h"
#include "scripts/platform/performance_profile.h"
#include "scripts/platform/settings_store.h"
#include "scripts/platform/stadium_audio.h"
#include "scripts/players/character_shape.h"
#include "scripts/practice/batting.h"
#include "scripts/practice/batting_hud.h"
#include "scripts/practice/batting_practice.h"
#include "scripts/practice/catching_practice.h"
#include "scripts/practice/field_practice.h"
#include "scripts/practice/pitching.h"
#include "scripts/practice/pitching_practice.h"
#include "scripts/practice/umpire_mode.h"
#include "scripts/runtime/developer_overlay.h"
#include "scripts/runtime/drill_course.h"
#include "scripts/runtime/field_presence.h"
#include "scripts/runtime/loading_screen.h"
#include "scripts/runtime/read_stadium.h"
#include "scripts/runtime/scripted_runs.h"

using namespace engine;

void Stadium::on_enter_tree() {
    set_input(true);
    tree()->back_requested.connect(*this, [this] { routes.back(); });
    run(_create());
}

// The screen is looked up by its group each time. Without one nothing is shown, and false tells
// _loading_step not to wait.
bool Stadium::_show_progress(double progress) const {
    auto* screen = dynamic_cast<LoadingScreen*>(tree()->first_in_group(LoadingScreen::GROUP));
    if (screen) screen->set_progress(progress);
    return screen;
}

Task<void> Stadium::_loading_step(double progress) {
    const bool shown = _show_progress(progress);
    // One frame is given away so that the bar can be drawn; with no screen the loading goes
    // straight on.
    if (shown) co_await tree()->next_frame();
}

std::string Stadium::_chosen_park() {
    std::string park = stadium_definitions::saved_id();
    // The switch names the first park of the run; later ones are the player's choice.
    static bool first_park = true;
    // The first call finds true and goes on to the switch; every later one in this run returns the
    // saved park here.
    if (!std::exchange(first_park, false)) return park;
    constexpr std::string_view SWITCH = "--stadium=";
    // The loop does not stop at a hit, so the last of several such switches wins.
    for (const std::string& argument : command_line().game) {
        if (argument.starts_with(SWITCH)) park = stadium_definitions::valid_id(argument.substr(SWITCH.size()));
    }
    return park;
}

// The order is the components' own: who is made later may count on those before him.
Task<void> Stadium::_create() {
    // Before its quality is chosen the park would be drawn at its finest, behind the loading screen.
    const Handle<View> view = View::of(*this);
    if (view) view->draws_3d = false;
    // The shares rise from here to 1.0 at the end of _prepare_session. A new step needs a value
    // between its neighbours, or the bar would run backwards.
    co_await _loading_step(0.31);
    build_field(_chosen_park());
    co_await _loading_step(0.35);
    build_venue();
    co_await _loading_step(0.4);
    walker = &make<Player>("Walker");
    co_await _loading_step(0.47);

    character_camera = &make<Camera>("CharacterCamera");
    character_camera->fov = 48;
    // Walker and camera are there by now, free roam is not: goto_view checks for fungo and assist
    // because of this call.
    goto_view(0);
    impact_feel = &make<ImpactFeel>("ImpactFeel");
    impact_feel->setup(read_stadium(*this));
    // Made here because free roam's screen takes a reference to it, but added to the tree further
    // down, once sun, air and the chosen signal are connected. Until then the unique_ptr owns it
    // and performance_profile merely points there.
    auto quality = std::make_unique<PerformanceProfile>(control_preferences);
    performance_profile = quality.get();
    _make_free_roam();
    quality->sun = sun;
    quality->air = env;
    quality->playing = [this] { return runtime_ready && !walker->paused() && !(demo_menu && demo_menu->visible()); };
    quality->chosen.connect(*this, [this] { _follow_quality(); });
    add(std::move(quality));
    if (view) view->draws_3d = true;
    officials = &add(std::make_unique<UmpireDirector>());
    officials->setup(*walker, *fungo, [this] {
        const SkillPractice* now = practice();
        return UmpireDirector::Game{.ready = runtime_ready,
                                    .match = match_officials::seen(demo_match),
                                    .practice = now ? now->seen_by_umpires() : std::nullopt,
                                    .field_drill = now && now == field_practice};
    });
    stadium_audio = &make<StadiumAudio>("StadiumAudio");
    stadium_audio->setup(read_stadium(*this));
    make<CanvasLayer>("CodeOverlay", 6).add(std::make_unique<DeveloperOverlay>());
    presence = &make<FieldPresence>("FieldPresence");
    presence->setup(*walker, [this] {
        return FieldPresence::World{runtime_ready, replay && replay->playing, performance_profile->level};
    });
    add(std::make_unique<FootShades>());
    pitching = &add(std::make_unique<Pitching>());
    pitching->setup(*walker, impact_feel);
    deferred([this] { run(_prepare_session()); });
}

void Stadium::_make_free_roam() {
    fungo = &make<Fungo>("FungoSession");
    fungo->setup(*walker);
    fungo->impact_feel = impact_feel;
    assist = &make<FielderAi>("FieldingAssist");
    assist->setup(*walker, *fungo);
    assist->assist = true;
    // Off while loading. _prepare_session turns it on, except for a scripted run without --assist.
    assist->enabled = false;
    // The same key that set_move_assist writes; with nothing saved it is on.
    assist->move_assist = settings_store::read().boolean("play", "move_assist", true);
    // Last of these four, as the screen takes references to walker, fungo, assist and the quality,
    // which all have to exist.
    hud = &make<CanvasLayer>("TouchControls", 1)
               .add(std::make_unique<Hud>(*walker, *fungo, *assist, control_preferences, *performance_profile));
    hud->place_wanted.connect(*this, [this](int place) { goto_view(place); });
    hud->assist_wanted.connect(*this, [this](bool on) { set_move_assist(on); });
    batting = &make<Batting>("Batting");
    catching = &add(std::make_unique<Catching>());
    catching->impact_feel = impact_feel;
}

// The player's own body and his screen; the rest of the picture follows by itself.
void Stadium::_follow_quality() {
    walker->lighten_avatar(performance_profile->level == 3 ? 1.0 : 0.5);
}

void Stadium::set_move_assist(bool on) {
    assist->move_assist = on;
    // Guidance already given is set to nothing as well, or the last of it could go on leading him.
    if (!on) walker->guide(Vec2(0.0f));
    settings_store::update([on](SettingsFile& file) { file.set("play", "move_assist", on); });
}

// Ball and landing mark are drawn once behind the loading screen.
Task<void> Stadium::_warm_up_ball() {
    const Transform eye = walker->camera()->world_transform();
    // The camera looks along its negative z, so this is the way the eye faces.
    const Vec3 ahead = -eye.basis[2];
    // It starts 2 ahead at 12 a second. Four steps of 1/60 take it about 0.8 further, so ball and
    // mark stay before the eye for all the frames drawn.
    fungo->ball->launch(DVec3(eye.origin + ahead * 2.0f), DVec3(ahead * 12.0f));
    fungo->ball->show_marker(eye.origin + ahead * 3.0f);
    for (int i = 0; i < 4; ++i) {
        co_await tree()->next_frame();
        fungo->ball->advance(1.0 / 60);
    }
    fungo->ball->hide_ball();
}

static OnDeck::Lineup read_lineup(const Stadium& root) {
    using enum MatchPhase;
    // Used unchecked: _make_match hands this reader out after the match has been made.
    const DemoMatch& match = *root.demo_match;
    const bool waits = match.phase == ready || match.phase == pitch || match.phase == live || match.phase == between;
    return {.playing = match.active && waits, .quality = root.performance_profile->level, .top = match.rules.half == 0,
            .slot = match.rules.batting_order[size_t(match.rules.half)], .shared = match.kind == MatchKind::coop,
            .bats_left = root.control_preferences.values.bat_left};
}

// The player's record, season and career. What cannot be read begins anew, and he is told.
void Stadium::_ensure_demo() {
    // Runs once. What is loaded here must be there before the match, which takes profile, season
    // and career, and the lobby comes last, as its links need the replay that _make_match creates.
    if (demo_profile) return;
    demo_profile = std::make_unique<DemoProfile>();
    // A failure does not stop the loading; its words wait in _news until the lobby can show them.
    if (!demo_profile->load_profile()) _news.push_back(demo_profile->last_error);
    if (!season.load_progress()) _news.push_back(season.last_error);
    if (!career.load_progress()) _news.push_back(career.last_error);
    // Counts on both being loaded: the promotions come from the career, the economy they are
    // compared with from the profile.
    demo_profile->reconcile_economy(json::whole(json::at(career.data, "promotions")));
    _make_match();
    _make_practices();
    _make_zone_guide();
    _make_lobby();
}

void Stadium::_make_match() {
    // Replay and pitcher card are made before the stage below that passes them on. The broadcast
    // comes from _prepare_session, which makes it before it calls _ensure_demo.
    replay = &make<PlayReplay>("PlayReplay");
    pitcher_card = &make<CanvasLayer>("Presentation", 8).add(std::make_unique<PitcherCard>());
    demo_match = &add(std::make_unique<DemoMatch>(MatchStage{.park = *this,
                                                             .walker = *walker,
                                                             .batting = *batting,
                                                             .pitching = *pitching,
                                                             .catching = *catching,
                                                             .profile = *demo_profile,
                                                             .preferences = control_preferences,
                                                             .memory = memory,
                                                             .replay = *replay,
                                                             .season = &season,
                                                             .career = &career,
                                                             .audio = stadium_audio,
                                                             .impact_feel = impact_feel,
                                                             .broadcast = dugout_broadcast,
                                                             .officials = officials,
                                                             .pitcher_card = pitcher_card}));
    match_officials::listen(*officials, *demo_match);
    auto next_batter = std::make_unique<OnDeck>();
    next_batter->setup(*this, [this] { return read_lineup(*this); });
    // Given to the match and not to the stadium, so the next batter belongs to the match's part of
    // the tree.
    demo_match->add(std::move(next_batter));
    demo_match->verdict_called.connect(*this, [this](const Call& call) {
        if (call.verdict == Verdict::out || call.verdict == Verdict::strikeout) stadium_audio->out_called();
    });
    demo_match->match_finished.connect(*this, [this](const MatchSummary& summary) { routes.match_finished(summary); });
    demo_match->exit_requested.connect(*this, [this] { routes.home(); });
    _make_match_screen();
}

void Stadium::_make_match_screen() {
    demo_match->cut = &make<CanvasLayer>("MatchCut", 0).add(std::make_unique<TimeCut>(make<View>("LastPicture")));
    auto& layer = make<CanvasLayer>("MatchScreen", 7);
    match_hud = &layer.add(std::make_unique<MatchHud>(demo_match, control_preferences, performance_profile));
    // Asked anew whenever the screen wants to know: the batting controls belong to a match under
    // way, with the user at bat and no replay running.
    batting_hud = &layer.add(std::make_unique<BattingHud>(*batting, control_preferences, [this] {
        return demo_match->active && demo_match->mode == UserMode::batting && !replay->playing;
    }));
}

static StrikeZoneGuide::Show shown_zone(const Stadium& root) {
    using enum StrikeZoneGuide::Show;
    const DemoMatch& match = *root.demo_match;
    // Lobby and replay come first and hide the guide whatever else goes on. Without a match the
    // open practice decides. In a match it shows around the pitch alone, and by role: a batter
    // gets the card, catcher and pitcher the outline, and a fielder in the same phase nothing.
    if (root.demo_menu->visible() || root.replay->playing) return nothing;
    if (!match.active) return root.practice() ? root.practice()->zone_guide() : nothing;
    const bool plate =
        match.phase == MatchPhase::ready || match.phase == MatchPhase::pitch || match.phase == MatchPhase::between;
    if (!plate || match.presenting()) return nothing;
    if (match.mode == UserMode::batting) return card;
    return match.mode == UserMode::catching || match.mode == UserMode::pitching ? outline : nothing;
}

void Stadium::_make_zone_guide() {
    make<CanvasLayer>("ZoneGuide", 1).add(std::make_unique<StrikeZoneGuide>(*batting, [this] {
        return shown_zone(*this);
    }));
}

namespace {

using PracticeKind = destination::SkillPractice::Kind;
using MadePractice = std::unique_ptr<SkillPractice>;

// For practices that need no more than the stage. The unused stadium is there so that the function
// fits PracticeRow::make.
template <class Practice> MadePractice practice_on(Stadium&, const PracticeStage& stage) {
    return std::make_unique<Practice>(stage);
}
MadePractice batting_practice(Stadium& root, const PracticeStage& stage) {
    return std::make_unique<BattingPractice>(stage, &root.career);
}
MadePractice field_drills(Stadium& root, const PracticeStage& stage) {
    return std::make_unique<FieldPractice>(stage.walker, *root.fungo, stage.profile, stage.preferences);
}

// The table of these rows lasts for the whole run, which lets _make_practices keep a reference to
// a row in a button's signal.
struct PracticeRow {
    PracticeKind kind;
    const char* name;  // on the button that leads there from free roam; nullptr: none does
    MadePractice (*make)(Stadium& root, const PracticeStage& stage);
};
constexpr std::array<PracticeRow, destination::SkillPractice::KINDS> PRACTICES = {
    {{PracticeKind::pitching, "투수 연습", practice_on<PitchingPractice>},
     {PracticeKind::batting, "타격 연습", batting_practice},
     {PracticeKind::fielding, nullptr, field_drills},
     {PracticeKind::catching, "포수 플레이", practice_on<CatchingPractice>},
     {PracticeKind::umpire, nullptr, practice_on<UmpireMode>}}};
static_assert(one_each(PRACTICES, &PracticeRow::kind),
              "say here what makes the new practice, in the order of SkillPractice::Kind");

}  // namespace

void Stadium::_make_practices() {
    const PracticeStage stage{
        *walker, *batting, *pitching, *catching, *demo_profile, control_preferences, *performance_profile, memory};
    for (const PracticeRow& row : PRACTICES) {
        // The tree owns the practice from here on; the array below holds plain pointers, in the
        // order of their kinds.
        SkillPractice& added = add(row.make(*this, stage));
        practices[size_t(row.kind)] = &added;
        added.exit_requested.connect(*this, [this] { routes.leave_practice(); });
        if (row.name) hud->add_practice(row.name).pressed.connect(*this, [this, &row] { routes.practise(row.kind); });
    }
    // Holds as long as the fielding row is made by field_drills, which returns a FieldPractice.
    // Another maker there needs another cast here.
    field_practice = static_cast<FieldPractice*>(practices[size_t(PracticeKind::fielding)]);
}

SkillPractice* Stadium::practice() const {
    // Empty places are passed over, so this may be asked before _make_practices has run, and then
    // gives nullptr. The officials do so from _create on.
    const auto open = std::ranges::find_if(practices, [](const SkillPractice* one) { return one && one->active(); });
    return open == practices.end() ? nullptr : *open;
}

void Stadium::_make_lobby() {
    demo_menu = &make<CanvasLayer>("DemoMenu", 12).add(std::make_unique<DemoMenu>(LobbyLinks{
        .profile = *demo_profile, .preferences = control_preferences, .quality = *performance_profile,
        .season = season, .career = career, .crowd = stadium_audio, .replay = replay,
        .change_park = [this](std::string_view id) { return apply_stadium_selection(id); }}));
    demo_menu->leaving.connect(*this, [this](const Destination& to) {
        // The destination is copied into the function, which may run after the menu's own
        // reference has ended.
        arrival::wait(*this, [this, to] { routes.from_lobby(to); });
    });
    hud->exit_wanted.connect(*this, [this] { routes.home(); });
    demo_menu->previews->warmup();
    controls_card = &make<CanvasLayer>("ControlsCard", 16).add(
        std::make_unique<ControlsCard>(*demo_profile, [this] { return read_hands(*this); }));
    drill_course = &make<CanvasLayer>("DrillCourse", 24)
                        .add(std::make_unique<OnboardingDrills>(*demo_profile, ::drill_course(*this)));
    drill_course->ended.connect(*this, [this] { routes.home(); });
}

void Stadium::_tell_news() {
    static Error told = Error::ok;  // a change of park starts again from here
    const Error kept = files::user_root_state();
    // A state is told when it changes: busy at the first call gives a line, busy again none. A
    // return to ok is noted without a word, so that a later failure is told again.
    if (std::exchange(told, kept) != kept && kept != Error::ok) {
        _news.push_back(kept == Error::busy ? "게임이 이미 실행 중이라 이 창에서 하는 것은 저장되지 않습니다"
                        : kept == Error::unavailable ? "브라우저가 저장을 막고 있어 이번 게임은 저장되지 않습니다"
                        : kept == Error::too_large   ? "진행 상황을 저장하지 못했습니다"
                        : kept == Error::cannot_open ? "저장 파일을 읽을 수 없어 이번 게임은 저장되지 않습니다"
                                                     : "저장 폴더에 쓸 수 없어 이번 게임은 저장되지 않습니다");
        if (kept == Error::too_large) _news.push_back("기록 저장 공간을 확인해 주세요");
    }
    if (_news.empty()) return;
    for (std::string& line : _news) line = i18n::translated(line);
    // The exchange empties the list as it is joined, so nothing is asked twice. All that has
    // gathered becomes one question, a line for each.
    demo_menu->put_question(join(std::exchange(_news, {}), "\n"), "종료", "계속", [] { device().quit(0); });
}

// At once, and in the lobby later: a browser may run out of room, or give the player to another page.
Task<void> Stadium::_tell_as_it_comes() {
    while (true) {
        // While the lobby is hidden or a question stands open, _news simply keeps what comes until
        // both allow it.
        if (demo_menu->visible() && !demo_menu->asks()) _tell_news();
        co_await tree()->next_frame();
    }
}

Error Stadium::apply_stadium_selection(std::string_view id) {
    // An id that valid_id would replace by another is refused, so a wrong one does not quietly
    // lead to some other park.
    if (stadium_definitions::valid_id(id) != id) return Error::invalid_parameter;
    if (id == stadium_id && id == stadium_definitions::saved_id()) return Error::ok;
    // A restart would throw the running match away.
    if (demo_match && demo_match->active) return Error::busy;
    if (!demo_profile) return Error::unconfigured;
    // Saved before the restart, because the new start learns the park from what is saved. If
    // saving fails, all stays as it is.
    if (!demo_profile->set_stadium(id).ok) return Error::cannot_create;
    // Say park A is saved and the switch began the run in B: choosing B now saves it, and there is
    // nothing to load anew.
    if (id == stadium_id) return Error::ok;  // the run was started in it
    if (Application* application = Application::current()) application->restart();
    return Error::ok;
}

// What the dugouts' televisions show.
static BroadcastPlay read_broadcast(const Stadium& root) {
    BroadcastPlay play;
    if (root.performance_profile) play.quality = root.performance_profile->level;
    // May still be missing, as the televisions are set up before the match is made. The pointer to
    // its rules is good for as long as the match itself.
    const DemoMatch* match = root.demo_match;
    if (match && match->active) {
        play.ball = match->active_ball;
        play.live = match->phase == MatchPhase::live;
        play.match = &match->rules;
    }
    return play;
}

Task<void> Stadium::_prepare_session() {
    co_await _loading_step(0.52);
    co_await _warm_up_ball();
    // Without the warmup the bar jumps from 0.52 to 0.91; the rest of the session is made just the
    // same.
    if (!command_line().has("--skip-warmup")) {
        auto& warmup = make<CatchWarmup>("CatchWarmup");
        // Fits the warmup's own progress between its neighbours: 0.5 becomes 0.60 and 1 becomes
        // 0.66, just below the 0.67 that follows.
        warmup.progress_changed.connect(*this, [this](double value) { _show_progress(0.54 + 0.12 * value); });
        warmup_report = co_await warmup.run(*walker);
        warmup.free();
        // Those to be drawn stand near; the park behind them would only take time.
        const float far_plane = std::exchange(walker->camera()->far_plane, 6.0f);
        co_await _loading_step(0.67);
        co_await batting->warmup_battery();
        co_await _loading_step(0.74);
        co_await catching->warmup();
        co_await _loading_step(0.81);
        co_await batting->warmup();
        co_await _loading_step(0.87);
        co_await officials->warmup();
        // Put back by hand, so nothing may leave this block earlier: the view would end 6 before
        // the eye in play as well.
        walker->camera()->far_plane = far_plane;
    }
    co_await _loading_step(0.91);
    dugout_broadcast = &make<DugoutBroadcast>("DugoutBroadcast");
    arrival::then(*dugout_broadcast, [this] {
        dugout_broadcast->setup(dugout_tv_screens, [this] { return read_broadcast(*this); });
    });
    // Free roam by --script does without profile, match and lobby, unless --public-demo asks for
    // them. Their pointers then stay empty, which is why goto_view, practice and others check.
    if (!command_line().engine_has("--script") || command_line().has("--public-demo")) {
        _ensure_demo();
        character_shape::warmup(walker->avatar());
        character_shape::warmup(batting->body->model);
        character_shape::warmup(catching->body->model);
        co_await _loading_step(0.96);
    }
    co_await _loading_step(1.0);
    walker->finish_loading();
    // Set before the signal, so that whoever listens finds it true already.
    runtime_ready = true;
    runtime_prepared.emit();
    const bool scripted = scripted_runs::wanted();
    assist->enabled = !scripted || command_line().has("--assist");
    // A run that is not scripted has no --script either, so _ensure_demo has run whenever this is
    // entered, and the lobby exists.
    if (!scripted || command_line().has("--public-demo")) {
        routes.home();
        routes.show_left_result();
        // Started and not awaited: its loop has no end, and the line below would not be reached.
        run(_tell_as_it_comes());
    }
    co_await scripted_runs::run(*this);
}

void Stadium::goto_view(int index) {
    if (fungo) {
        // Fungo rests at home plate and in the stands. Going from 0 to 1 stops it and notes that
        // it ran; on to 3 the note is kept, though it no longer runs; back at 0 it starts again
        // and the note is cleared.
        if (index == 1 || index == 3) {
            fungo_resume = fungo_resume || fungo->running;
            fungo->stop();
        } else if (std::exchange(fungo_resume, false)) {
            fungo->start();
        }
    }
    // Has to come before the clamp, which would make a 3 of it.
    if (index == 4) return _show_body();

    struct Preset {
        Vec3 place, target;
    };
    static constexpr std::array<Preset, 4> PRESETS{{{{-18, 0.08f, -32}, {0, 1.6f, 0}},
                                                    {{0, 0.08f, 2.6f}, {0, 1.7f, -25}},
                                                    {{10, 0.08f, -94}, {0, 2.5f, -4}},
                                                    {{-39, 18, 19}, {8, 2, -46}}}};
    // An index outside the presets takes the nearest: -1 gives 0.
    const int view = clamp(index, 0, 3);
    const bool in_stands = view == 3;
    // A copy, since a roof changes the height for this call alone.
    Preset preset = PRESETS[size_t(view)];
    if (in_stands && stadium_definition.roof) preset.place.y = 15;  // the dome's stands are lower: not into their roof
    walker->camera()->make_current();
    walker->set_view(preset.place, preset.target);
    if (assist) assist->place.reset();
    // The place in the stands hangs in the air, where physics would let him fall. The lines around
    // this one also undo what _show_body has set, so every preset view starts from the same state.
    walker->set_physics_steps(!in_stands);
    walker->avatar()->visible = !in_stands;
    walker->set_inspection(false);
    // The arms stay hidden while he is still loading, even on the field.
    walker->fp_arms()->visible = !in_stands && !walker->loading();
    // What was held in the view before must not walk him on from the new place.
    walker->clear_input();
}

// The player's own body, from before him.
void Stadium::_show_body() {
    // Higher than 5 means the stands, at 18 or under a roof 15: he is brought down to the field
    // first. This has to precede the lines below, as goto_view sets inspection and physics the
    // other way.
    if (walker->world_position().y > 5) goto_view(0);
    walker->avatar()->visible = true;
    walker->set_inspection(true);
    walker->clear_input();
    walker->set_physics_steps(false);
    // In his own coordinates, so the camera is before him and a little aside whichever way he
    // faces; it looks at a point 1 above his place.
    character_camera->set_position(walker->to_world({1.6f, 1.35f, -3.1f}));
    character_camera->look_at(walker->world_position() + Vec3(0, 1, 0));
    character_camera->make_current();
}

void Stadium::input(InputEvent& event) {
    // Repeats are left out: escape both pauses and goes on, so a key held down would switch
    // between the two.
    if (event.kind != InputEvent::Kind::key || event.key != Key::escape || !event.pressed || event.repeat) return;
    routes.escape();
    event.handled = true;
}
