/*
 * Turns pointer events into holds, drags, stick leans and double taps, and passes them on through
 * callbacks and signals. Button, stick and pad each keep their own held state, set by a press and
 * cleared by a release or cancel. That state is cleared before the end is told, so a callback may
 * let go again without a second ending. Positions go out in the units of the control's parent,
 * button and pad movements in view units.
 */
#include "scripts/platform/play_controls.h"

#include <algorithm>
#include <utility>

#include "engine/os/device.h"
#include "scripts/platform/fitted_screen.h"
#include "scripts/platform/ui_kit.h"

using namespace engine;
using Kind = PointerEvent::Kind;

static Touch touch_of(const Control& control, const PointerEvent& event) {
    // A control 200 units wide that covers 300 in the view turns a movement of 10 into 15. The
    // tiny minimum guards against a control without size.
    const Vec2 to_view = control.global_rect().size / glm::max(control.size(), Vec2(1e-6f));
    return {.at = control.position() + event.position,
            .by = event.kind == Kind::move ? event.relative * to_view : Vec2(0.0f),
            .from_finger = event.from_touch,
            .cancelled = event.kind == Kind::cancel};
}

static bool is_left_press(const PointerEvent& event) {
    return event.kind == Kind::press && event.button == MouseButton::left;
}

// --- PlayButton

PlayButton::PlayButton(std::string text, std::string_view look)
    : Button(text), _first_text(text), _look(look), _round(look == "action" || look == "round" || look == "hero") {
    name = std::move(text);
    own_finger = true;
    _skin();
}

bool PlayButton::usable() const { return visible_in_tree() && !disabled() && may_run(); }

void PlayButton::hold() {
    if (_holding || !down) return;
    _holding = true;  // before it is told: what follows from it may let go of everything
    // The callback may have let go already; then _end has run, and the line below shows the button
    // as released.
    if (!down()) _holding = false;
    show_pressed(_holding);
}

void PlayButton::let_go(bool cancelled) { _end({.cancelled = cancelled}); }

void PlayButton::_end(const Touch& touch) {
    if (!std::exchange(_holding, false)) return;
    show_pressed(false);
    if (up) up(touch);
}

void PlayButton::on_pointer(PointerEvent& event) {
    // Refusing presses while disabled leaves releases alone, so a button disabled under the finger
    // can still end its hold.
    if (event.kind == Kind::wheel || (event.kind == Kind::press && disabled())) {
        event.handled = false;  // it is not there for the finger
    } else if (!down) {
        // A button hidden under the finger must not count as tapped, so its release becomes a
        // cancel.
        if (event.kind == Kind::release && !visible_in_tree()) event.kind = Kind::cancel;
        Button::on_pointer(event);
    } else if (is_left_press(event)) {
        hold();
    } else if (event.kind == Kind::move) {
        if (_holding && event.held && drag) drag(touch_of(*this, event));
    } else if (event.kind != Kind::press) {
        _end(touch_of(*this, event));
    }
}

bool PlayButton::has_point(const Vec2& own_point) const {
    return _round ? glm::distance(own_point, size() * 0.5f) <= size().x * 0.5f : Button::has_point(own_point);
}

void PlayButton::put(const Rect& place, float font) {
    set_rect(place);
    set_font_size(FittedScreen::legible_on(*this, font));
}

void PlayButton::show(const ButtonFace& face) {
    if (face == _face) return;
    // Compared with the old face before that is overwritten; reskinning is done only when the
    // lighting changes.
    if (face.chosen != _face.chosen) _light(face.chosen);
    _face = face;
    set_visible(face.shown);
    set_disabled(!face.enabled);
    set_text(face.text.empty() ? _first_text : face.text);
    set_tint(face.tint);
}

// The given radius keeps a rectangle's corners as they are when it is disabled.
void PlayButton::_skin() { ui_kit::skin(*this, _look, _round ? 0 : 16); }

void PlayButton::_light(bool chosen) {
    // The plain skin comes first, as it takes away the lit boxes of before. Pressed and disabled
    // keep their plain look even when chosen.
    _skin();
    if (!chosen) return;
    StyleBox lit = box(ControlState::normal);
    lit.fill = {0.19f, 0.15f, 0.04f, 0.82f};
    lit.border = ui_kit::ACCENT;
    lit.border_width = 4;
    for (const ControlState state : {ControlState::normal, ControlState::hover}) {
        set_box(state, lit);
        set_text_color(state, ui_kit::WHITE);
    }
}

// --- MoveStick

MoveStick::MoveStick() { own_finger = true; }

bool MoveStick::has_point(const Vec2& own_point) const {
    return glm::distance(position() + own_point, rest) <= rules.reach ||
           (rules.floats && Control::has_point(own_point));
}

void MoveStick::on_pointer(PointerEvent& event) {
    const Vec2 at = position() + event.position;
    if (is_left_press(event)) {
        // With a reach of 146, a finger landing 200 from the rest brings the stick under it and
        // starts without lean. One landing 52 away leaves it at rest and leans it by 52 / 104 =
        // 0.5 at once. The mouse never moves the stick's origin.
        const bool floats = event.from_touch && glm::distance(at, rest) > rules.reach;
        _held = Hold{.origin = floats ? at : rest, .start = at, .since = clocks::seconds()};
        _lean(at, true);
        // Here the second tap counts as it begins, so the pair is tested on the press.
        if (!rules.on_release && _held->direction) {
            const Vec2 way = *_held->direction;
            const bool twice = _pairs({_held->since, at, way});
            const bool used = twice && tapped_twice && tapped_twice(way);
            // The callback may have ended the hold, for instance by letting go of everything, so
            // it is checked again.
            if (_held) _held->used = used;
        }
    } else if (event.kind == Kind::move && event.held && _held) {
        _held->travel = std::max(_held->travel, glm::distance(at, _held->start));
        _lean(at, false);
    } else if ((event.kind == Kind::release || event.kind == Kind::cancel) && _held) {
        _end(event.kind == Kind::cancel);
    } else {
        // Other presses and idle moves over the stick are swallowed; the wheel and stray releases
        // pass on.
        event.handled = event.kind == Kind::press || event.kind == Kind::move;
    }
}

void MoveStick::_lean(const Vec2& at, bool first) {
    const Vec2 lean = limit_length(at - _held->origin, rules.radius) / rules.radius;
    const float length = glm::length(lean);
    // With on_release the direction follows the latest lean beyond least_lean, so a flick from the
    // middle counts too; otherwise the press alone decides it. At a radius of 104 the least lean
    // of 0.35 is about 36 units.
    if ((first || rules.on_release) && length > rules.least_lean) _held->direction = lean / length;
    _value = length < (first ? rules.press_dead : rules.dead) ? Vec2(0.0f) : lean;
    request_redraw();
    moved.emit(_value);
}

bool MoveStick::_pairs(const Tap& tap) {
    // The last tap is used up even when the two do not match. The least dot product of 0.75 allows
    // about 41 degrees between the directions.
    const std::optional<Tap> last = std::exchange(_last_tap, {});
    return last && tap.time - last->time <= rules.gap && glm::dot(tap.direction, last->direction) > rules.alike &&
           glm::distance(tap.at, last->at) <= rules.most_apart;
}

void MoveStick::_end(bool cancelled) {
    // Needs a hold to be there. It is taken out before the zero is sent, so listeners already find
    // the stick free.
    const Hold hold = *std::exchange(_held, {});
    _value = Vec2(0.0f);
    request_redraw();
    moved.emit(_value);
    const double now = clocks::seconds();
    const bool tap = !cancelled && !hold.used && hold.direction && now - hold.since <= rules.tap &&
                     hold.travel <= rules.most_travel;
    // A long, wandering, used or cancelled hold also breaks the chain: the tap before it can no
    // longer pair with a later one.
    if (!tap) {
        _last_tap.reset();
        return;
    }
    // Gaps run from end to end with on_release, else from beginning to beginning. If the callback
    // refuses the pair, this tap is kept as the possible first of the next.
    const Tap ended{rules.on_release ? now : hold.since, hold.start, *hold.direction};
    if (rules.on_release && _pairs(ended) && tapped_twice && tapped_twice(ended.direction)) return;
    _last_tap = ended;
}

void MoveStick::draw(Canvas& canvas) {
    const Vec2 centre = middle() - position(), knob = centre + _value * rules.radius;
    // The knob was measured for a radius of 104; at 52 it is drawn half as large.
    const float share = rules.radius / 104;
    canvas.circle(centre, rules.radius, ui_kit::NAVY_GLASS.with_alpha(0.38f));
    canvas.ring(centre, rules.radius, ui_kit::white(0.55f), 3);
    canvas.ring(centre, rules.radius * 0.55f, ui_kit::white(0.12f), 2);
    canvas.circle(knob, 40 * share, ui_kit::white(0.22f));
    canvas.circle(knob, 34 * share, ui_kit::white(0.72f));
    if (!caption.empty())
        ui_kit::text(canvas, caption, centre + Vec2(0, rules.radius + 28), int(FittedScreen::legible_on(*this, 15)),
                     ui_kit::WHITE, Align::middle);
}

// --- DragPad

DragPad::DragPad() { own_finger = true; }

void DragPad::on_pointer(PointerEvent& event) {
    const Touch touch = touch_of(*this, event);
    if (event.kind == Kind::press) {
        // A refused press leaves the pad unheld, so the moves and the release that follow tell
        // nothing.
        event.handled = event.button == MouseButton::left && (!wants || wants(touch));
        if (!event.handled) return;
        _held = true;
        began.emit(touch);
    } else if (event.kind == Kind::move) {
        if (_held && event.held) moved.emit(touch);
    } else if (event.kind == Kind::wheel) {
        // A wheel turn is passed on and must not reach the last branch, which would end the drag.
        event.handled = false;
    } else if (std::exchange(_held, false)) {
        ended.emit(touch);
    }
}
