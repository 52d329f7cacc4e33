// The lobby: one shell around all its pages. Goes from page to page and back, writes the page anew when something
// changed, at most once a frame, shows toasts, and sends the player off to play. Made by the stadium root; while it is
// seen the park is not drawn.
#pragma once

#include "engine/ui/controls.h"
#include "scripts/lobby/destinations.h"
#include "scripts/lobby/lobby_state.h"
#include "scripts/platform/control_preferences.h"
#include "scripts/platform/fitted_screen.h"
#include "scripts/profile/demo_profile.h"

class CareerProgress;
class PerformanceProfile;
class PlayReplay;
class Previews;
class SeasonProgress;
class StadiumAudio;
struct PageId;

// What the pages read and change beyond the lobby. Those that may be missing belong to the running game.
struct LobbyLinks {
    DemoProfile& profile;
    ControlPreferences& preferences;
    PerformanceProfile& quality;
    SeasonProgress& season;
    CareerProgress& career;
    StadiumAudio* crowd = nullptr;
    PlayReplay* replay = nullptr;            // of the last play
    std::function<engine::Error(std::string_view)> change_park;  // the game begins anew in it
};

class DemoMenu : public FittedScreen {
public:
    explicit DemoMenu(const LobbyLinks& made_with);

    const LobbyLinks links;
    LobbyState state;
    Previews* previews = nullptr;            // what pages show in 3D
    engine::Signal<const Destination&> leaving;  // the lobby has hidden itself

    // --- where to
    void open_page(PageId page);             // back leads to the one left. One that was left before is gone back to
    void swap_page(PageId page);             // for a sister of this page: back leads where it led from here
    void show_home();                        // with nothing to go back to
    void show_results(const MatchSummary& summary);  // back leads home
    void show_season();                      // likewise
    bool handle_back();                      // one step; false at home
    bool stays_here() const;                 // he has no name yet, and this is where he gets one
    void ask(std::string_view id);           // opens the shop's box for an item or a pack; "" closes it
    // Over the page, until it is answered.
    void put_question(std::string text, std::string yes, std::string no, std::function<void()> on_yes);
    bool asks() const { return _question && _question->is_open(); }
    void leave(const Destination& to);
    void hide() { _show(false); }

    // --- for pages
    void rebuild();                          // once the frame is over
    void show_toast(const std::string& text, double seconds = 2.4);  // over whatever page is shown
    bool transact(const ProfileResult& result);  // shows what the profile answered; true when it was done
    void change_gear(const ProfileResult& result);  // likewise; another button stands there then

    void on_enter_tree() override;
    void input(engine::InputEvent& event) override;
    void frame_step(double dt) override;     // the toast's time, and the day

protected:
    void place_all() override;

private:
    static constexpr size_t MOST_HISTORY = 30;
    void _show(bool shown);
    void _make_room_for_replay(bool on);
    void _turn_to(std::string_view id);
    void _write_page();
    void _profile_changed();
    void _tell_what_waits();
    void _place_toast();
    engine::Control* _paper = nullptr;
    engine::Panel* _toast;
    engine::Label* _toast_text;
    engine::Handle<engine::ConfirmDialog> _question;
    std::string _pressed_page;               // where the pointer was pressed last; "": for what is gone
    std::string _told;                       // of rewards that wait for him
    double _toast_left = 0;                  // s, while the lobby is seen
    bool _stale = false, _park_drawn = true, _waits_for_replay = false,
         _greets = false;                    // the toast does
};
