// What the controls of one tree have in common: who is pressed, hovered, focused, which list or dialog is open. Made
// with the first control that enters a tree; sets the tree's input hooks and every view's draw_canvas. Touches that no
// node took act as the pointer.
#pragma once

#include <functional>
#include <string>

#include "engine/scene/tree.h"
#include "engine/ui/control.h"
#include "engine/ui/glyph_store.h"
#include "engine/visual/view.h"

namespace engine {

class Ui : public Object {
public:
    static Ui& of(Tree& tree);
    explicit Ui(Tree& tree);

    // From the window: finished text and unfinished syllables, for the field that has the focus.
    void type(std::string_view text);
    void compose(std::string text, int caret);

    Control* focused() const { return _focused.get(); }
    Control* hovered() const { return _hovered.get(); }
    Control* held() const { return _held.get(); }    // that the pointer was pressed on
    const Vec2& pressed_at() const { return _pressed_at; }  // last; view units
    double pressed_when() const { return _pressed_when; }   // likewise; clocks::seconds()
    void focus(Control* control);                     // none: takes it away
    Control* control_at(const Vec2& view_point) const;

    // For a control that takes the place of one freed while pressed: it is held now, by the same finger.
    void hand_press(Control& successor);

    // Ends what fingers and the mouse hold at the node and below it, as if the system had taken them away.
    void let_go(const Node& node);

    // A control that gets all pointer input until it is closed, hidden or freed. It lies over everything. Presses
    // outside come to outside_pressed, like the escape key, and go nowhere else.
    void open_modal(Control& control, std::function<void()> outside_pressed = {});
    void close_modal(const Control& control);
    bool is_modal(const Control& control) const;

    // What a view shows of its controls; the renderer calls it through View::draw_canvas.
    void draw(View& view, CanvasList& list);

    // The same as forms and texts, in drawing order: for who checks a picture without looking at it.
    struct Seen {
        Control* control;
        const Drawing* drawing;          // in the control's units; until it draws again
        Vec2 origin{0.0f}, scale{1.0f};  // view units
        float opacity = 1;
        std::optional<Rect> clip;        // view units
    };
    std::vector<Seen> seen(View& view);

private:
    friend class Control;
    struct Shown {   // a control with its final place
        Control* control;
        Vec2 origin{0.0f}, scale{1.0f};  // view units
        Color tint;
        std::optional<Rect> clip;
        int layer = 0, z = 0;
        Rect rect() const { return {origin, control->size() * scale}; }
    };
    struct Modal {
        Handle<Control> control;
        std::function<void()> outside_pressed;
    };
    class Writer;

    std::vector<Shown> renew(View& view);             // each has its drawing
    void add_root(Control& control);                  // one that no other control holds
    // In drawing order. view: whose; none: the window's.
    std::vector<Shown> collect(const View* view) const;
    void collect_below(std::vector<Shown>& all, const Shown& above, Control& control, bool as_modal) const;
    std::vector<Shown> under(const Vec2& view_point) const;  // topmost first, without those that ignore it

    void before_nodes(InputEvent& event);
    void after_nodes(InputEvent& event);
    void pass_focus(bool back);                       // to the next field of the screen, or the one before
    bool own_pointer(InputEvent& event);              // true: it was for a control with a finger of its own
    void pointer(InputEvent& event);
    void press(const InputEvent& event, MouseButton button);
    void move(const InputEvent& event);
    void release(const InputEvent& event, bool cancelled);
    bool scroll_by_drag(const InputEvent& event);
    void wheel(InputEvent& event);
    bool tell(Control& control, PointerEvent event, const Vec2& view_point) const;
    void hover(Control* control);
    void cancel_press();
    void drop_hidden();
    Modal* modal();

    Tree& _tree;
    GlyphStore _glyphs;
    mutable std::vector<Handle<Control>> _roots;
    Handle<Control> _focused, _hovered, _held;
    std::vector<Modal> _modals;
    struct Hold {
        int finger;                      // -1: the mouse
        Handle<Control> control;
        Vec2 last{0.0f};
    };
    std::vector<Hold> _own;              // of controls with fingers of their own
    int _finger = -1;                    // that acts as the pointer
    MouseButton _button = MouseButton::none;  // that is held
    Vec2 _pressed_at{0.0f}, _last{0.0f};
    double _pressed_when = -1;
    Handle<Control> _scrolling;          // by the finger
    bool _typing = false;                // somebody had the focus at the last picture
    bool _released_elsewhere = false;    // a release went by that never came to the controls
};

}  // namespace engine
