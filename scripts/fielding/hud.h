// The screen of free roam; the match has its own, hud/match_hud.h. Direction pad, catch buttons, throwing power, where
// the ball is, what was just judged. Turns what is done on it into what the fielder and fungo practice are asked to do,
// and shows what they answer; it decides nothing of the play. Made by the stadium root.
#pragma once

#include <array>
#include <string>

#include "scripts/platform/play_screen.h"
#include "scripts/players/catch_kinds.h"

class ControlPreferences;
class FielderAi;
class Fungo;
class PerformanceProfile;
class Player;

class Hud : public PlayScreen {
public:
    Hud(Player& walker, Fungo& fungo, FielderAi& assist, const ControlPreferences& preferences,
        PerformanceProfile& quality);
    engine::Signal<int> place_wanted;   // as the stadium's goto_view counts them
    engine::Signal<bool> assist_wanted;
    engine::Signal<> exit_wanted;       // back to the lobby

    PlayButton& add_practice(const char* name);  // a way there, from left to right

    bool handle_back();  // closes what lies over the field; false: nothing does

    // --- what it shows
    engine::Label *status, *help, *score, *dive_tip, *popup, *popup_detail;
    PlayButton *places_button, *quality_button, *screen_button, *fungo_button, *assist_button, *exit_button;
    std::array<PlayButton*, 3> catch_buttons{};  // plain, low, jump
    engine::Control* places;                     // to go to, over all the rest
    engine::Handle<engine::Control> report;      // of the device's speed
    bool ui_visible = true;                      // texts and marks; the buttons stay
    void show_texts(bool shown);

    struct DiveChoice {
        CatchKind kind;
        double turn;  // rad
    };
    static DiveChoice dive_choice(const engine::Vec2& stick);
    engine::Vec2 dive_stick_hint() const;  // to the advised dive, unit
    const char* dive_direction_label() const;
    std::string dive_keys() const;         // that point there, as "W + A"

    void on_enter_tree() override;
    void frame_step(double dt) override;
    void input(engine::InputEvent& event) override;  // dive, places by number, texts away, view by the right button
    void draw(engine::Canvas& canvas) override;

protected:
    void refresh() override;
    void place_all() override;
    bool may_capture() const override;

private:
    using Vec2 = engine::Vec2;

    // --- hud.cpp
    void _make_catches();
    void _make_row();
    void _make_places();
    void _show_places(bool shown);
    void _show_report();
    void _close_report();
    void _show_popup(const std::string& text, const engine::Color& color, double length);
    void _on_judged(const std::string& outcome, const std::string& message);
    void _on_relayed(const std::string& result, const std::string& message);
    std::string _score() const;
    bool _throwing() const;
    void _advise();
    Player& _walker;
    Fungo& _fungo;
    FielderAi& _assist;
    const ControlPreferences& _preferences;
    PerformanceProfile& _quality;
    engine::Control *_row, *_practices;     // of the buttons above; below the help
    double _popup_time = 10, _popup_length = 1.4;  // s
    double _advised = 10;                   // s that the advice to dive, or none, stands
    double _quality_since = -1;             // s; when its button was pressed, -1: is not

    // --- hud_input.cpp
    void _make_pads();
    void _look(const Vec2& drag);
    bool _catch_down(CatchKind kind);
    void _catch_up();
    bool _dive(const Vec2& direction);
    bool _key(const engine::InputEvent& event);
    MoveStick* _stick = nullptr;
    bool _looks_by_right = false;           // while the mouse's right button is held

    // --- hud_drawing.cpp
    void _draw_ball(engine::Canvas& canvas, const engine::Camera& camera) const;
    void _draw_ground_help(engine::Canvas& canvas, const engine::Camera& camera) const;
    void _draw_aim(engine::Canvas& canvas, const engine::Camera& camera) const;
    void _draw_power(engine::Canvas& canvas) const;
};
