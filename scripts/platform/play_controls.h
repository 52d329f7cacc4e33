// The three things that fingers hold in play: a button, the stick, and a part of the screen to drag on. Each is held by
// a finger of its own (Control::own_finger) until that finger lifts, also where the control is hidden meanwhile. They
// tell what was done to them and know nothing of baseball. They stand on the screen itself, and count in its units.
#pragma once

#include <functional>
#include <optional>

#include "engine/ui/controls.h"

// What a finger, the mouse or a key does on something it holds.
struct Touch {
    engine::Vec2 at{0.0f};            // the screen's units
    engine::Vec2 by{0.0f};            // since the last time; view units, by which eyes turn alike on every screen
    bool from_finger = false;
    bool cancelled = false;           // at the end: taken away by the system, or by the screen
};

// What a button shows at the moment. Screens work it out anew from the facts and hand it over; only what differs is
// changed.
struct ButtonFace {
    bool shown = false;
    bool enabled = true;
    std::string text;               // "": the one it was made with
    bool chosen = false;            // lit as the one that holds
    engine::Color tint{1, 1, 1};
    bool operator==(const ButtonFace&) const = default;
};

class PlayButton : public engine::Button {
public:
    // look: a kind of ui_kit::skin. "action", "round" and "hero" are hit only in their circle.
    PlayButton(std::string text, std::string_view look);

    // Held: from down to up, by a finger, the mouse or a key. A second one that presses it meanwhile changes nothing,
    // and whoever lets go first ends it. Without `down` it is a plain button, and `pressed` tells of taps.
    std::function<bool()> down;                       // false: refused, nothing is held
    std::function<void(const Touch&)> drag, up;
    bool held() const { return _holding; }
    void hold();                                      // by a key
    void let_go(bool cancelled = false);

    bool usable() const;                              // seen and enabled: keys press nothing else
    void show(const ButtonFace& face);
    void put(const engine::Rect& place, float font);

    bool has_point(const engine::Vec2& own_point) const override;
    void on_pointer(engine::PointerEvent& event) override;

private:
    void _end(const Touch& touch);
    void _skin();
    void _light(bool chosen);
    std::string _first_text, _look;
    ButtonFace _face{.shown = true};
    bool _round, _holding = false;
};

class MoveStick : public engine::Control {
public:
    struct Rules {
        float radius = 104;         // from the middle to full lean
        float reach = 146;          // a press this near to its rest takes it where it stands
        bool floats = true;         // a press farther off brings it under the finger; else it is not for the stick
        float dead = 0.1f;          // share of the lean that counts as none
        float press_dead = 0.1f;    // the same until the finger moves
        // Two quick taps in nearly one direction: s a tap lasts at most, s from one to the next, least dot product of
        // the directions, how far a tap may travel, and how far apart the two may lie.
        double tap = 0.18, gap = 0.32;
        float alike = 0.75f, least_lean = 0.35f, most_travel = 1e9f, most_apart = 1e9f;
        bool on_release = true;     // the second tap counts when it ends, else when it begins
    } rules;

    MoveStick();
    engine::Vec2 rest{190, 700};    // of its middle, in the screen's units
    std::string caption;            // under it

    engine::Signal<engine::Vec2> moved;          // x right, y down, length at most 1; zero when it is let go
    // The direction, unit. False: nothing came of it, and the second tap may be the first of another pair.
    std::function<bool(const engine::Vec2&)> tapped_twice;
    bool held() const { return _held.has_value(); }
    const engine::Vec2& value() const { return _value; }
    engine::Vec2 middle() const { return _held ? _held->origin : rest; }  // where it stands now

    // Its own rectangle, and the circle about its rest wherever that lies.
    bool has_point(const engine::Vec2& own_point) const override;
    void on_pointer(engine::PointerEvent& event) override;
    void draw(engine::Canvas& canvas) override;

private:
    struct Tap {
        double time = 0;            // s
        engine::Vec2 at{0.0f};
        engine::Vec2 direction{0.0f};
    };
    struct Hold {
        engine::Vec2 origin, start;
        double since = 0;           // s
        float travel = 0;           // farthest from its start
        std::optional<engine::Vec2> direction;
        bool used = false;          // something came of the second tap
    };
    void _lean(const engine::Vec2& at, bool first);
    bool _pairs(const Tap& tap);    // with the last one; forgets that
    void _end(bool cancelled);
    std::optional<Hold> _held;
    std::optional<Tap> _last_tap;
    engine::Vec2 _value{0.0f};
};

// The view, the pitcher's aim, the mitt, a scale: whatever is moved by dragging on it.
class DragPad : public engine::Control {
public:
    DragPad();
    std::function<bool(const Touch&)> wants;     // a press it does not want goes to what lies below; none: takes all
    engine::Signal<Touch> began, moved, ended;
    bool held() const { return _held; }

    void on_pointer(engine::PointerEvent& event) override;

private:
    bool _held = false;
};
