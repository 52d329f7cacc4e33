// What every screen of play is: free roam, the practices, the field drills, the umpire's game, the match. Each frame in
// which it is seen it reads the facts and works out anew what each button shows. What is done on it goes to the mode at
// once, and the mode alone decides whether it may be. Fingers and the mouse reach the controls by themselves; the
// screen adds the keys and the captured mouse, and these press the same buttons as a finger does. Hidden, or without
// the window's focus, it holds nothing.
#pragma once

#include <map>
#include <vector>

#include "scripts/platform/fitted_screen.h"
#include "scripts/platform/game_keys.h"
#include "scripts/platform/play_controls.h"
#include "scripts/platform/web_touch_guard.h"

class PlayScreen : public FittedScreen {
public:
    explicit PlayScreen(std::string node_name, const engine::Vec2& reference = {1600, 900});

    // Lets go of all that fingers, keys and the mouse hold; each hold ends as cancelled. The mode calls it when it
    // pauses, ends or gives the player another role. keep_view: the finger that turns the view goes on.
    void release_all(bool keep_view = false);
    bool captured() const { return _captured; }    // the mouse is hidden and turns the view
    bool escape_only_frees = false;                // the captured mouse; else it goes on and pauses the game as well
    bool leaves_mouse = false;                     // never captured: somebody else's buttons over it want it
    static bool has_keyboard();                    // a computer, or a browser on one

    void on_enter_tree() override;
    void on_exit_tree() override;
    void frame_step(double dt) override;           // refresh, then drawn anew
    void input(engine::InputEvent& event) override;  // a screen with keys that press no button looks at them first

protected:
    void size_letters() override;                  // of its labels
    virtual void refresh() = 0;                    // the facts as they are now. Twice changes nothing more

    PlayButton& add_button(std::string text, std::string_view look);  // later ones lie on top
    PlayButton& add_choice(engine::Control& row, std::string text, float font, std::function<void()> pressed = {});
    engine::Label& add_label(const char* label_name, float font, engine::Align across, const char* text = "");

    // A key presses the first of its buttons that can be pressed now. So one table serves every role: F throws, or
    // tosses where only that button shows.
    struct KeyRule {
        GameKey key;
        std::vector<PlayButton*> buttons;
    };
    std::vector<KeyRule> key_rules;
    std::vector<PlayButton*> left_click, right_click;  // of the captured mouse

    DragPad* view_pad = nullptr;                   // turns the view, also by the captured mouse; lies below all else
    // First person with the mouse: a click that hits no button captures it, Escape frees it. It is free
    // whenever this does not hold, and comes back by itself, but for a browser, which wants a new click.
    virtual bool may_capture() const { return false; }
    void capture(bool on);

    engine::Vec2 key_direction() const;            // of those that lead: x right, y down, unit or zero

private:
    struct KeyHold {
        int key;                                   // or the mouse's button, below zero
        engine::Handle<PlayButton> button;
    };
    struct Strength {
        float own = 1, shown = 1;                  // opacity
    };
    void _stop();
    void _fade_thumbs();                           // while the mouse is captured, which cannot press them
    void _key(engine::InputEvent& event);
    void _mouse(engine::InputEvent& event);
    bool _press(int key, const std::vector<PlayButton*>& buttons);
    bool _release(int key);
    void _release_keys();
    bool _may_capture() const { return has_keyboard() && !leaves_mouse && may_capture(); }
    void _free_mouse();                            // and what keys hold with it
    bool _misses_buttons(const engine::Vec2& view_point) const;
    std::vector<std::pair<engine::Label*, float>> _labels;  // and their letters, where there is room
    WebTouchGuard _guard;
    std::vector<KeyHold> _key_holds;
    std::map<const engine::Control*, Strength> _thumbs;  // buttons and stick
    bool _captured = false, _capture_wanted = false, _seen = false;
};
