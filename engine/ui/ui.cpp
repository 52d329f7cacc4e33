/*
 * Routes a tree's input to its controls and keeps the focus, the hover, the presses and the stack
 * of open modals. An event passes before_nodes(), where an open modal may take it, then the nodes,
 * then after_nodes(), which sends keys to the focused control and the rest to pointer(). One
 * ordinary press at a time lives in _held, _button and _finger; controls with own_finger are held
 * separately in _own. Handlers may free controls or call back in here, so controls are kept in
 * handles and state is mostly changed before a control is told.
 */
#include "engine/ui/ui.h"

#include <algorithm>

#include "engine/os/device.h"
#include "engine/ui/containers.h"
#include "engine/ui/text_controls.h"

namespace engine {

namespace {
constexpr float DRAG_BEGINS = 8;  // view units a finger moves before it scrolls instead of pressing
}

// Made at the first call and kept in the root's marks, so later calls for the same tree get the
// same one.
Ui& Ui::of(Tree& tree) {
    constexpr std::string_view MARK = "ui";
    auto ui = tree.root().marks.get<std::shared_ptr<Ui>>(MARK);
    if (!ui) {
        ui = std::make_shared<Ui>(tree);
        tree.root().marks.set(MARK, ui);
    }
    return *ui;
}

Ui::Ui(Tree& tree) : _tree(tree) {
    tree.modal_input = [this](InputEvent& event) { before_nodes(event); };
    tree.control_input = [this](InputEvent& event) { after_nodes(event); };
    tree.focus_lost.connect(*this, [this] { let_go(_tree.root()); });
    tree.view_resized.connect(*this, [this] {
        // Goes through a copy, so the loop stays valid if following an anchor changes the list.
        for (const Handle<Control>& root : std::vector(_roots)) {
            if (root && root->_anchor) root->follow_anchor();
        }
    });
}

// --- focus and typing

void Ui::focus(Control* control) {
    if (control == _focused.get()) return;
    Control* before = _focused.get();
    // Set before the old control hears of it, so its handler already sees the new focus. If that
    // handler moves the focus again, or frees the new control, the check below ends this call.
    _focused = control;
    if (before) before->on_focus(false);
    if (!control || _focused.get() != control) return;
    control->on_focus(true);
    // From the innermost area outwards, so that nested areas all bring the control into sight.
    for (Node* node = control->parent(); node; node = node->parent()) {
        if (auto* area = dynamic_cast<ScrollArea*>(node)) area->show_child(*control);
    }
}

void Ui::type(std::string_view text) {
    if (auto* field = dynamic_cast<TextArea*>(focused())) field->type(text);
}
void Ui::compose(std::string text, int caret) {
    if (auto* field = dynamic_cast<TextArea*>(focused())) field->compose(std::move(text), caret);
}

// --- lists and dialogs

void Ui::open_modal(Control& control, std::function<void()> outside_pressed) {
    // Opening it again moves it to the top with its new callback instead of listing it twice.
    // Presses still held anywhere are cancelled, so they can't act beneath it.
    close_modal(control);
    let_go(_tree.root());
    _modals.push_back({control, std::move(outside_pressed)});
}
void Ui::close_modal(const Control& control) {
    std::erase_if(_modals, [&](const Modal& modal) { return modal.control == &control; });
}
bool Ui::is_modal(const Control& control) const {
    return std::any_of(_modals.begin(), _modals.end(), [&](const Modal& modal) { return modal.control == &control; });
}
// Drops entries that were freed, hidden or taken out of the tree, then gives the one opened last.
// The pointer is good only until _modals changes.
Ui::Modal* Ui::modal() {
    std::erase_if(_modals, [](const Modal& modal) {
        return !modal.control || !modal.control->tree() || !modal.control->visible_in_tree();
    });
    return _modals.empty() ? nullptr : &_modals.back();
}

// --- input

// Sees every event first. Only an open list or dialog keeps it from the nodes.
void Ui::before_nodes(InputEvent& event) {
    using Kind = InputEvent::Kind;
    // The last release was taken by a node though the press was ours.
    if (std::exchange(_released_elsewhere, false)) cancel_press();
    // True if this event should end the ordinary press. The flag is cleared by release(); if a
    // node takes the event first, it stays set, and the next event or drop_hidden() cancels the
    // press.
    const bool lets_go = (event.kind == Kind::touch && !event.pressed && event.index == _finger) ||
                         (event.kind == Kind::mouse_button && !event.pressed && event.button == _button && _finger < 0);
    _released_elsewhere = lets_go && _held;
    Modal* open = modal();
    if (!open) return;
    const bool presses = event.pressed && (event.kind == Kind::touch ||
                                           (event.kind == Kind::mouse_button && event.button <= MouseButton::middle));
    const bool escapes = event.kind == Kind::key && event.pressed && event.key == Key::escape;
    const Control* inside = presses ? control_at(event.position) : nullptr;
    if (escapes || (presses && (!inside || (inside != open->control.get() && !inside->is_below(*open->control))))) {
        // Called through a copy, since the callback may close the modal and with it erase the
        // entry that holds the function.
        if (const auto outside = open->outside_pressed) outside();
    } else {
        after_nodes(event);
    }
    event.handled = true;
}

void Ui::after_nodes(InputEvent& event) {
    if (event.kind != InputEvent::Kind::key) return pointer(event);
    if (!_focused || !_focused->tree()) return;
    // Tab is kept from the focused control, its release too; only its press moves the focus.
    if (event.key != Key::tab) return _focused->on_key(event);
    if (event.pressed) pass_focus(event.shift);
    event.handled = true;
}

void Ui::pass_focus(bool back) {
    const Control* screen = _focused.get();
    while (screen->_above) screen = screen->_above;
    std::vector<Control*> fields = screen->all<Control>();
    std::erase_if(fields, [](const Control* field) { return !field->takes_focus() || !field->visible_in_tree(); });
    const auto at = std::ranges::find(fields, _focused.get());
    if (at == fields.end()) return;
    // Going back adds count - 1 so that the unsigned index can't fall below zero: of three fields,
    // back from 0 gives 2 % 3 = 2, and forward from 2 gives 3 % 3 = 0.
    const size_t count = fields.size(), next = size_t(at - fields.begin()) + (back ? count - 1 : 1);
    focus(fields[next % count]);
}

// A press on a control with a finger of its own, and all that this finger does until it lifts.
bool Ui::own_pointer(InputEvent& event) {
    using Kind = InputEvent::Kind;
    const bool touches = event.kind == Kind::touch || event.kind == Kind::drag;
    const bool left = event.kind == Kind::mouse_button && event.button == MouseButton::left;
    if (!touches && !left && event.kind != Kind::mouse_motion) return false;
    // The mouse counts as finger -1, so it can hold one control beside those held by touches.
    const int finger = touches ? event.index : -1;
    PointerEvent told;
    told.button = MouseButton::left;
    told.from_touch = touches;
    const auto at = std::ranges::find(_own, finger, &Hold::finger);
    if (at != _own.end()) {
        // Copied out, because the entry is erased before the control is told of the end.
        const Handle<Control> control = at->control;
        at->last = event.position;
        told.relative = event.relative;
        told.held = true;
        told.kind = PointerEvent::Kind::move;
        if (event.kind == Kind::touch || left) {
            told.kind = event.cancelled ? PointerEvent::Kind::cancel : PointerEvent::Kind::release;
            _own.erase(at);
        }
        if (control) tell(*control, told, event.position);
        event.handled = true;
        return true;
    }
    if (!event.pressed || event.cancelled) return false;
    for (const Shown& shown : under(event.position)) {
        const Handle<Control> control(shown.control);
        // If what lies on top shares the ordinary press, the event is left to pointer().
        if (!control->own_finger) return false;
        event.handled = true;
        // A second finger on a control already held is swallowed: it gets no entry, and the
        // control hears nothing of it.
        if (std::ranges::any_of(_own, [&](const Hold& hold) { return hold.control == control.get(); })) return true;
        // Entered before the control is told, so that a let_go() from its handler finds the hold.
        // If the control declines, the entry goes again and the next one beneath is asked.
        _own.push_back({finger, control, event.position});
        if (tell(*control, told, event.position)) return true;
        std::erase_if(_own, [&](const Hold& hold) { return hold.finger == finger; });
        event.handled = false;
    }
    return false;
}

// Gives a press that is still down, but held by nobody, to another control. It hears the press
// where it began, then a held move to where the pointer is now: pressed at y 10 and now at y 40,
// it gets both points. The second step is skipped if the first made it lose the press.
void Ui::hand_press(Control& successor) {
    if (_button == MouseButton::none || _held || _scrolling) return;
    _held = successor;
    PointerEvent told;
    told.button = _button;
    told.from_touch = _finger >= 0;
    tell(successor, told, _pressed_at);
    told.kind = PointerEvent::Kind::move;
    told.held = true;
    if (_held) tell(*_held, told, _last);
}

// Cancels all that is held on the node or below it. The holds are taken out of _own before any
// control is told, since a handler may change that list.
void Ui::let_go(const Node& node) {
    const auto below = [&](const Control* held) { return held && (held == &node || held->is_below(node)); };
    if (below(_held.get())) cancel_press();
    std::vector<Hold> ended;
    std::erase_if(_own, [&](const Hold& hold) {
        if (!below(hold.control.get())) return false;
        ended.push_back(hold);
        return true;
    });
    for (const Hold& hold : ended) {
        PointerEvent told;
        told.kind = PointerEvent::Kind::cancel;
        told.button = MouseButton::left;
        told.from_touch = hold.finger >= 0;
        if (hold.control) tell(*hold.control, told, hold.last);
    }
}

void Ui::pointer(InputEvent& event) {
    using Kind = InputEvent::Kind;
    if (own_pointer(event)) return;
    switch (event.kind) {
        case Kind::touch:
            if (event.pressed && !event.cancelled) {
                // Another finger is ignored while one is down or a mouse press is held.
                if (_finger >= 0 || _held) return;  // one pointer at a time
                _finger = event.index;
                press(event, MouseButton::left);
            } else if (event.index == _finger) {
                // _finger is cleared only afterwards, because release() reads it to tell touch
                // from mouse. A lifted finger leaves nothing hovered.
                release(event, event.cancelled);
                _finger = -1;
                hover(nullptr);
            }
            break;
        case Kind::drag:
            if (event.index == _finger) move(event);
            break;
        case Kind::mouse_motion:
            if (_finger < 0) move(event);
            break;
        case Kind::mouse_button:
            if (event.button == MouseButton::wheel_up || event.button == MouseButton::wheel_down) {
                if (event.pressed) wheel(event);
            } else if (event.pressed) {
                if (!_held && _finger < 0) press(event, event.button);
            } else if (event.button == _button && _finger < 0) {
                release(event, event.cancelled);
            }
            break;
        case Kind::key: break;
    }
}

bool Ui::tell(Control& control, PointerEvent event, const Vec2& view_point) const {
    // While the tree is paused a control covers what lies under it and does nothing, unless it runs on. What was held
    // on it ends without acting.
    if (!control.may_run()) {
        if (event.kind == PointerEvent::Kind::release) event.kind = PointerEvent::Kind::cancel;
        if (event.kind != PointerEvent::Kind::cancel) return control.pointer_use == PointerUse::stop;
    }
    const Rect place = control.global_rect();
    // From view units to the control's own: a control 100 wide that is shown 200 wide gives 0.5,
    // so a point 50 from its left edge becomes 25. The lower limit avoids dividing by zero.
    const Vec2 units = control.size() / glm::max(place.size, Vec2(1e-6f));
    event.position = (view_point - place.position) * units;
    // Only a move carries a distance to convert; a wheel's relative is a step and stays as it is.
    if (event.kind == PointerEvent::Kind::move) event.relative *= units;
    control.on_pointer(event);
    // Reads the local event alone, as the control may have been freed by its handler.
    return event.handled;
}

void Ui::press(const InputEvent& event, MouseButton button) {
    _pressed_at = _last = event.position;
    _pressed_when = clocks::seconds();
    _button = button;
    _scrolling = nullptr;
    PointerEvent told;
    told.button = button;
    told.double_click = event.double_click;
    told.shift = event.shift;
    told.from_touch = event.kind == InputEvent::Kind::touch;
    std::vector<Handle<Control>> found;
    for (const Shown& shown : under(event.position)) found.emplace_back(shown.control);
    Control* target = found.empty() ? nullptr : found.front().get();
    // A press anywhere but on the focused control takes the focus away, even if nothing there
    // wants it.
    if (_focused && target != _focused.get()) focus(nullptr);
    for (const Handle<Control>& control : found) {
        if (!control) continue;
        // Held before it gets the focus or the press, so that a let_go() from either handler can
        // cancel it.
        _held = control;
        if (control->takes_focus()) focus(control.get());
        // A control that was freed on the way counts as having taken the press; it doesn't fall
        // through to what lay beneath.
        if (!control || tell(*control, told, event.position)) {
            event.handled = true;
            return;
        }
    }
    // Nobody took it, but _button stays set until the release, which lets hand_press() still pass
    // the press on.
    _held = nullptr;
}

// Turns a finger's press into scrolling once it has moved far enough up or down. True means that
// the move is used up and the held control must not hear of it.
bool Ui::scroll_by_drag(const InputEvent& event) {
    if (_finger < 0 || !_held) return false;
    const float moved = event.position.y - _pressed_at.y;
    if (!_scrolling) {
        if (std::abs(moved) < DRAG_BEGINS || _held->keeps_drag()) return false;
        ScrollArea* area = dynamic_cast<ScrollArea*>(_held.get());
        if (!area) area = _held->ancestor<ScrollArea>();
        while (area && area->scroll_limit() <= 0) area = area->ancestor<ScrollArea>();
        if (!area) return false;
        const Handle<Control> held = _held;
        PointerEvent told;
        told.kind = PointerEvent::Kind::cancel;
        told.from_touch = true;
        // The control that was pressed hears a cancel, so it won't act when the finger lifts; from
        // here on the area holds the press.
        tell(*held, told, event.position);
        _scrolling = area;
        _held = area;
        // Scrolling starts from here, without a jump: pressed at y 100 and begun at 110, a move to
        // 115 scrolls by 5, not 15.
        _last = event.position;
    }
    if (auto* area = dynamic_cast<ScrollArea*>(_scrolling.get())) {
        const float scale = std::max(1e-6f, area->global_rect().size.y / std::max(1e-6f, area->size().y));
        // Divided by the scale at which the area is shown, so the content keeps up with the
        // finger. Moving down lowers the scroll value.
        area->set_scroll(area->scroll() - (event.position.y - _last.y) / scale);
    }
    return true;
}

void Ui::move(const InputEvent& event) {
    PointerEvent told;
    told.kind = PointerEvent::Kind::move;
    told.from_touch = _finger >= 0;
    // Measured before _last is updated; while something is held, it is the way since the last
    // point seen here.
    told.relative = _held ? event.position - _last : event.relative;
    if (scroll_by_drag(event)) {
        _last = event.position;
        return;
    }
    _last = event.position;
    if (_held) {
        told.held = true;
        told.button = _button;
        if (_finger < 0) hover(control_at(event.position));
        // The held control gets the moves even when the pointer has left it.
        tell(*_held, told, event.position);
        return;
    }
    if (_finger >= 0) return;
    Control* target = control_at(event.position);
    hover(target);
    told.button = MouseButton::none;
    if (target) tell(*target, told, event.position);
}

void Ui::release(const InputEvent& event, bool cancelled) {
    // Cleared before the control is told, so that a handler which calls let_go() doesn't cancel
    // the same press again.
    const Handle<Control> held = std::exchange(_held, nullptr);
    _released_elsewhere = false;
    PointerEvent told;
    told.kind = cancelled ? PointerEvent::Kind::cancel : PointerEvent::Kind::release;
    told.button = std::exchange(_button, MouseButton::none);
    told.from_touch = _finger >= 0;
    // After scrolling nothing is told: the pressed control already had its cancel when the
    // scrolling began.
    if (std::exchange(_scrolling, nullptr) || !held || !held->tree()) return;
    event.handled = true;
    tell(*held, told, event.position);
}

void Ui::cancel_press() {
    const Handle<Control> held = std::exchange(_held, nullptr);
    PointerEvent told;
    told.kind = PointerEvent::Kind::cancel;
    told.from_touch = _finger >= 0;
    told.button = std::exchange(_button, MouseButton::none);
    // The finger may still be down, but its later moves and its lift no longer match and are
    // ignored.
    _finger = -1;
    _scrolling = nullptr;
    _released_elsewhere = false;
    if (held) tell(*held, told, _last);
}

void Ui::wheel(InputEvent& event) {
    PointerEvent told;
    told.kind = PointerEvent::Kind::wheel;
    told.relative.y = event.button == MouseButton::wheel_down ? 1.0f : -1.0f;
    // To what lies on top and the areas around it, never to what it covers.
    for (Node* node = control_at(event.position); node; node = node->parent()) {
        auto* control = dynamic_cast<Control*>(node);
        if (!control) return;
        if (control->pointer_use == PointerUse::ignore) continue;
        // The first control that handles the step ends the climb, so an inner area goes before the
        // one around it.
        if (tell(*control, told, event.position)) {
            event.handled = true;
            return;
        }
    }
}

void Ui::hover(Control* control) {
    Control* before = _hovered.get();
    if (control == before) return;
    // As with the focus: set first, and checked again below in case the old control's handler
    // changed it.
    _hovered = control;
    if (before) {
        before->request_redraw();
        before->on_hover(false);
    }
    if (control && _hovered.get() == control) {
        control->request_redraw();
        control->on_hover(true);
    }
}

// What was hidden for good, not just within a tick, no longer holds anything. Called once a picture.
void Ui::drop_hidden() {
    const auto gone = [](const Handle<Control>& control) {
        // A handle whose control was freed is empty and doesn't count here, as nobody is left to
        // be told.
        return control && (!control->tree() || !control->visible_in_tree());
    };
    // Also catches a release that a node took when no further event came to notice it.
    if (gone(_held) || std::exchange(_released_elsewhere, false)) cancel_press();
    if (gone(_hovered)) hover(nullptr);
    if (gone(_focused)) focus(nullptr);
    // A field that was freed with the focus could not close the keyboard; where another took over at once it stays
    // open.
    if (std::exchange(_typing, bool(_focused)) && !_focused && device().hide_keyboard) device().hide_keyboard();
    // Called only to drop the entries of modals that are gone or hidden.
    modal();
}

}  // namespace engine
