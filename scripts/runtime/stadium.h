// Root of the main scene and spine of the game: builds the ballpark, makes every component in a fixed order and hands
// each its neighbours. Everyone reaches his neighbours through the fields below. The ways from one mode to the next are
// the routes'.
#pragma once

#include "scripts/ballpark/ballpark.h"
#include "scripts/fielding/catch_warmup.h"
#include "scripts/platform/control_preferences.h"
#include "scripts/platform/play_memory.h"
#include "scripts/profile/career_progress.h"
#include "scripts/profile/demo_profile.h"
#include "scripts/profile/season_progress.h"
#include "scripts/runtime/routes.h"

class BatteryCoop;
class Batting;
class BattingHud;
class Catching;
class DemoMatch;
class ControlsCard;
class DemoMenu;
class DeveloperOverlay;
class DugoutBroadcast;
class FielderAi;
class FieldPractice;
class FieldPresence;
class Fungo;
class Hud;
class ImpactFeel;
class MatchHud;
class PerformanceProfile;
class PitcherCard;
class Pitching;
class OnboardingDrills;
class Player;
class PlayReplay;
class SkillPractice;
class StadiumAudio;
class UmpireDirector;

class Stadium : public Ballpark {
public:
    explicit Stadium(std::string node_name = "Stadium") : Ballpark(std::move(node_name)) {}

    ControlPreferences control_preferences;
    PlayMemory memory;
    SeasonProgress season;
    CareerProgress career;
    Player* walker = nullptr;    // the human's fielder
    Hud* hud = nullptr;          // screen of free roam
    Fungo* fungo = nullptr;
    FielderAi* assist = nullptr; // steers and times for the player
    Batting* batting = nullptr;  // plays the plate, for practice and match
    Catching* catching = nullptr;  // the user behind it, for both too
    Pitching* pitching = nullptr;  // the user on the rubber, for both too
    DemoMatch* demo_match = nullptr;  // with the profile
    MatchHud* match_hud = nullptr;
    BattingHud* batting_hud = nullptr;  // over it, while the user bats
    PlayReplay* replay = nullptr;     // of the last play; likewise
    PitcherCard* pitcher_card = nullptr;  // before a match; likewise
    DemoMenu* demo_menu = nullptr;    // the lobby; likewise
    ControlsCard* controls_card = nullptr;  // over a newcomer's first play; likewise
    std::array<SkillPractice*, destination::SkillPractice::KINDS> practices{};  // by their kind; with the profile
    FieldPractice* field_practice = nullptr;  // one of them
    SkillPractice* practice() const;  // that has the field; nullptr: none
    OnboardingDrills* drill_course = nullptr;  // of a new player
    engine::Handle<BatteryCoop> battery_coop;  // while two friends meet or play
    Routes routes{*this};
    PerformanceProfile* performance_profile = nullptr;
    UmpireDirector* officials = nullptr;
    StadiumAudio* stadium_audio = nullptr;
    FieldPresence* presence = nullptr;  // footprints, dust, steps
    ImpactFeel* impact_feel = nullptr;
    DugoutBroadcast* dugout_broadcast = nullptr;
    std::unique_ptr<DemoProfile> demo_profile;  // once the session is prepared; none in a run with --script

    engine::Camera* character_camera = nullptr;  // free: for views from outside and the lobby's background
    bool fungo_resume = false;                   // a view stopped fungo practice; the next one starts it again
    bool runtime_ready = false;                  // for good, once the session is prepared
    engine::Signal<> runtime_prepared;
    CatchWarmup::Report warmup_report;

    void on_enter_tree() override;
    void input(engine::InputEvent& event) override;
    // 0 shortstop, 1 behind home plate, 2 centre field, 3 high in the stands, 4 the player's own body.
    void goto_view(int index);
    void set_move_assist(bool on);  // kept in the settings
    // Saves the park in the player's profile and starts anew in it. invalid_parameter: there is no such park; busy: a
    // match is on; unconfigured: there is no profile yet; cannot_create: it could not be saved.
    engine::Error apply_stadium_selection(std::string_view id);

private:
    engine::Task<void> _create();
    engine::Task<void> _prepare_session();
    bool _show_progress(double progress) const;  // false: there is no loading screen
    engine::Task<void> _loading_step(double progress);
    static std::string _chosen_park();
    engine::Task<void> _warm_up_ball();
    void _make_free_roam();
    void _follow_quality();
    void _ensure_demo();
    void _make_match();
    void _make_match_screen();
    void _make_zone_guide();
    void _make_practices();
    void _make_lobby();
    void _tell_news();
    engine::Task<void> _tell_as_it_comes();
    void _show_body();
    std::vector<std::string> _news;  // what the player must know before he plays
};
