// The screen of free roam: direction pad, catch buttons, throwing power, where the ball is, what was just judged. Turns
// fingers, mouse and keys into what the fielder and fungo practice are asked to do, and shows what they answer; it
// decides nothing of the play. Made by the stadium root; whoever hides it releases all it holds first.
#pragma once

#include <array>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "scripts/fielding/fungo.h"
#include "scripts/platform/web_touch_guard.h"

#include "engine/ui/controls.h"

class ControlPreferences;
class FielderAi;
class PerformanceProfile;

class Hud : public engine::Control {
public:
    static constexpr double DIVE_DOUBLE_TAP_TIME = 0.32;  // s from one tap's beginning to the next
    static constexpr double DIRECTION_TAP_HOLD = 0.18;    // s that a tap may last

    Hud();
    void on_enter_tree() override;
    void on_exit_tree() override { _capture_mouse(false); }

    Player* walker = nullptr;    // set before it enters the tree, as are the preferences
    const ControlPreferences* control_preferences = nullptr;
    Fungo* fungo = nullptr;
    FielderAi* assist = nullptr;        // may be none
    PerformanceProfile* performance_profile = nullptr;
    engine::Signal<int> place_wanted;   // as the stadium's goto_view counts them
    engine::Signal<bool> assist_wanted;

    void bind_fungo(Fungo& session);
    void show_quality(const char* tier);  // told by the performance profile
    void _update_score();
    void _release_all();
    bool handle_back();  // closes what lies over the field; false: nothing does

    // --- what it shows
    engine::Label *label = nullptr, *hint = nullptr, *score_label = nullptr, *dive_tip = nullptr;
    engine::Label *popup = nullptr, *popup_sub = nullptr;
    engine::Button *location_button = nullptr, *quality_button = nullptr, *screen_button = nullptr,
                   *fungo_button = nullptr, *assist_button = nullptr;
    struct CatchButton {
        engine::Button* button = nullptr;
        const char* kind;  // of the catch
        float height;
        const char* text;
    };
    std::array<CatchButton, 3> catch_buttons{{{nullptr, "Catch", 128, "포구"},
                                              {nullptr, "CatchLow", 92, "낮은 포구"},
                                              {nullptr, "CatchJump", 92, "점프 포구"}}};
    std::vector<engine::Button*> controls;  // that a touch can press, besides the panel's
    engine::Panel* panel = nullptr;         // of places to go to
    engine::Handle<engine::Control> performance_dialog;
    bool ui_visible = true;
    double popup_time = 10, popup_length = 1.4;  // s

    // --- input. Points in view units
    std::map<int, engine::Handle<engine::Button>> touch_buttons;  // by finger
    int move_id = -1, look_id = -1;                               // fingers; -1: none
    engine::Vec2 move_origin{0.0f}, move_pos{0.0f};               // middle of the pad, its knob
    struct Gesture {
        double start = 0;                                         // s
        engine::Vec2 position{0.0f};                              // where it began
        float travel = 0;                                         // farthest from there
        std::optional<engine::Vec2> direction;
        bool used = false;                                        // it began a dive
    } move_gesture;
    std::optional<Gesture> last_tap;
    bool mouse_looking = false;
    bool fps_locked = false;  // the pointer is captured, its left button catches

    struct DiveChoice {
        const char* kind;
        double turn;  // rad
    };
    static DiveChoice dive_choice(const engine::Vec2& stick);
    engine::Vec2 dive_stick_hint() const;           // to the advised dive, unit
    const char* dive_direction_label() const;
    std::string dive_keys() const;                  // that point there, as "W + A"

    void input(engine::InputEvent& event) override;
    void frame_step(double dt) override;
    void draw(engine::Canvas& canvas) override;

protected:
    void on_resized() override { _layout(); }

private:
    using Vec2 = engine::Vec2;
    using Vec3 = engine::Vec3;

    // --- hud.cpp
    engine::Button& _button(engine::Control& parent, const char* text, const Vec2& least, float font_size);
    engine::Label& _label(const char* text, float font_size, engine::Align across);
    void _make_panel();
    void _layout();
    void _show_panel(bool shown);
    void _toggle_ui();
    void _next_quality();
    void _show_performance();
    void _close_performance();
    void _show_popup(const std::string& text, const engine::Color& color, double length);
    void _on_judged(const std::string& outcome, const std::string& message);
    void _on_relayed(const std::string& result, const std::string& message);
    bool _throwing() const { return fungo && (fungo->can_throw() || fungo->charging) && !fungo->auto_throw; }
    engine::Rect _safe{};
    double _status_elapsed = 0;
    double _quality_press_time = -1;  // s; -1: not pressed
    bool _quality_long_press = false;

    // --- hud_input.cpp
    static bool _desktop();
    const CatchButton* _catch_button(const engine::Button* button) const;
    void _catch_down(const CatchButton& button);
    void _catch_up();
    engine::Button* _touch_button_at(const Vec2& point) const;
    bool _over_control(const Vec2& point) const;
    void _touch(engine::InputEvent& event);
    void _drag(engine::InputEvent& event);
    void _look(const Vec2& drag);
    void _mouse(engine::InputEvent& event);
    void _key(engine::InputEvent& event);
    void _hold_key(int key, int place, bool pressed);
    Vec2 _pad_home() const;
    Vec2 _held_direction() const;
    void _move_press(int finger, const Vec2& point);
    void _move_drag(const Vec2& point);
    void _move_release(bool cancelled);
    bool _direction_dive(const Vec2& direction);
    void _capture_mouse(bool on);
    WebTouchGuard _guard;
    std::map<int, const CatchButton*> _key_buttons;  // held by keys, or by the mouse

    // --- hud_drawing.cpp
    void _draw_pad(engine::Canvas& canvas) const;
    void _draw_ball(engine::Canvas& canvas, const engine::Camera& camera) const;
    void _draw_ground_help(engine::Canvas& canvas, const engine::Camera& camera) const;
    void _draw_aim(engine::Canvas& canvas, const engine::Camera& camera) const;
    void _draw_power(engine::Canvas& canvas) const;
};
