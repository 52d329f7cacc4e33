// What the controls of one tree have in common: who is pressed, hovered, focused, which list or dialog is open. Made with the first
// control that enters a tree; it sets the tree's input hooks and every view's draw_canvas. Touches that no node took act as the pointer.
#pragma once

#include <functional>
#include <string>

#include "engine/scene/tree.h"
#include "engine/ui/control.h"
#include "engine/visual/view.h"

namespace engine {

// What the window's side does for text fields. Set by whoever owns the window; all may be left empty.
struct TextHost {
    // A field took the focus: open the keyboard (on screen, where there is one) and the input method.
    struct Request {
        std::string text;
        int max_length = 0;      // characters, 0: any
        int caret = 0;
        bool many_lines = false, secret = false;
        Rect area;               // of the field, view units
    };
    std::function<void(const Request&)> begin;
    std::function<void(const Rect& caret)> caret_moved;  // view units; where the input method shows its choices
    std::function<void()> end;
    std::function<void(const std::string&)> copy;
    std::function<std::string()> paste;
};

class Ui : public Object {
public:
    static Ui& of(Tree& tree);
    explicit Ui(Tree& tree);

    TextHost host;
    // From the window: finished text and unfinished syllables, for the field that has the focus.
    void type(std::string_view text);
    void compose(std::string text, int caret);

    Control* focused() const { return _focused.get(); }
    Control* hovered() const { return _hovered.get(); }
    Control* held() const { return _held.get(); }   // that the pointer was pressed on
    void focus(Control* control);                    // none: takes it away
    Control* control_at(const Vec2& view_point) const;

    // A control that gets all pointer input until it is closed, hidden or freed. It lies over everything. Presses outside come to
    // outside_pressed and go nowhere else.
    void open_modal(Control& control, std::function<void()> outside_pressed = {});
    void close_modal(Control& control);
    bool is_modal(const Control& control) const;

    // What a view shows of its controls; the renderer calls it through View::draw_canvas.
    void draw(View& view, CanvasList& list);

private:
    friend class Control;
    struct Shown;   // a control with its final place
    struct Modal {
        Handle<Control> control;
        std::function<void()> outside_pressed;
    };
    std::vector<Shown> collect(Node& root, const View* view) const;
    void take_event(InputEvent& event);
    void pointer_pressed(InputEvent& event, MouseButton button);
    void pointer_moved(InputEvent& event, const Vec2& relative);
    void pointer_released(InputEvent& event, bool cancelled);
    void wheel(InputEvent& event);
    bool send(Control& control, PointerEvent event, const Vec2& view_point);
    void drop_modals();
    void cancel_press();

    Tree& _tree;
    Handle<Control> _focused, _hovered, _held;
    std::vector<Modal> _modals;
    int _finger = -1;            // that acts as the pointer
    Vec2 _pressed_at{0.0f};
    bool _scrolling = false;
};

}  // namespace engine
