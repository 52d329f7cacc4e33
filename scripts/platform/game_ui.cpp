/*
 * Dresses an engine button in two steps: skin() hangs a Frame behind the button's contents to
 * paint its body, then writes margins, colours and font into the button's own look. From then on
 * the frame watches its button and asks to be redrawn when the state changes. Two small helpers
 * pick a panel colour and add a gradient.
 */
#include "scripts/platform/game_ui.h"

#include <algorithm>

namespace game_ui {

using engine::Color;
using engine::Vec2;
using enum engine::ControlState;

namespace {

constexpr const char* FRAME = "GameFrame";
constexpr Color DIM = ui_kit::rgb(0x343b42);  // a switched-off coloured button

// The button's body with its cut corners, behind the button's own text and icon.
class Frame : public engine::Control {
public:
    Frame(engine::Button& button, std::string_view kind, bool selected)
        : Control(FRAME), _button(button), _kind(kind), _selected(selected) {
        // The button underneath has to get the pointer itself; the frame only shows the resulting
        // state.
        pointer_use = engine::PointerUse::ignore;
        set_behind_parent(true);
        set_frame_steps(true);
        fill_parent();
    }

    // Compares the state in every frame but redraws only on a change. _drawn begins at -1, which
    // _state() cannot return, so the first step always asks for a drawing.
    void frame_step(double) override {
        if (const int now = _state(); now != _drawn) {
            _drawn = now;
            request_redraw();
        }
    }

    void draw(engine::Canvas& canvas) override {
        // A fifth of the height, at most 14: a button 40 high is cut by 8, and from 70 on the cut
        // stays 14.
        const float w = canvas.size().x, h = canvas.size().y, cut = std::min(0.2f * h, 14.0f);
        // Clockwise from the top left; the top right and bottom left corners are the cut ones.
        const Vec2 shape[] = {{0, 0}, {w - cut, 0}, {w, cut}, {w, h}, {cut, h}, {0, h - cut}};
        canvas.polygon(shape, _fill());
        const bool bare = _kind == "ghost" || _kind == "tab" || _kind == "primary" || _kind == "hero";
        if (!bare) canvas.polyline(shape, _button.hovered() ? ui_kit::rgb(0x536471) : ui_kit::rgb(0x34434f), 1, true);
        if (_selected) canvas.rect({0, 0, 3, h}, RED);
        // A selected tab has this line along the bottom besides the bar at its left. It is inset
        // by 10 on both sides, and the limit keeps its width from going negative on tabs narrower
        // than 20.
        if (_selected && _kind == "tab") canvas.rect({10, h - 3, std::max(0.0f, w - 20), 3}, RED);
        if (_kind == "hero") canvas.rect({0, 0, 5, h}, RED);
    }

private:
    // Gives each mix of the three flags its own number from 0 to 7: disabled and hovered is 5.
    int _state() const { return _button.disabled() * 4 + _button.shows_pressed() * 2 + _button.hovered(); }

    // Later choices replace earlier ones, so the order matters: primary and hero keep their colour
    // when selected or hovered, and pressing darkens whatever was chosen.
    Color _fill() const {
        if (_button.disabled()) {
            return _kind == "primary" || _kind == "hero" ? DIM : Color(0.08f, 0.11f, 0.14f, 0.5f);
        }
        const bool hovered = _button.hovered();
        Color fill = SURFACE;
        if (_kind == "ghost" || _kind == "tab") fill = Color(0.05f, 0.075f, 0.1f, hovered ? 0.85f : 0.3f);
        if (_selected || hovered) fill = ui_kit::rgb(0x293944);
        if (_kind == "primary") fill = RED;
        if (_kind == "hero") fill = TEXT;
        return _button.shows_pressed() ? fill.darkened(0.18f) : fill;
    }

    engine::Button& _button;  // its parent
    std::string _kind;
    bool _selected;
    int _drawn = -1;
};

}  // namespace

void skin(engine::Button& button, std::string_view kind, bool selected) {
    // Kind and selection are fixed when a Frame is made, so a new skin needs a new frame. Without
    // removing the old one, frames would pile up behind the button.
    if (engine::Node* old = button.find_child(FRAME)) old->free();
    button.add(std::make_unique<Frame>(button, kind, selected));

    engine::Look& look = button.own_look();
    const bool list = button.kind() == engine::ControlKind::option_button;  // its text and its arrow stand at the sides
    look.box.set_all({.margins = engine::Sides(list ? 16 : 0, 0)});
    look.text.set_all(kind == "hero" ? BACK : TEXT);
    // Must follow set_all(), which would overwrite it.
    look.text[disabled] = ui_kit::rgb(0x7c8a96);
    look.icon[normal] = look.icon[hover] = TEXT;
    look.font = kind == "hero" ? ui_kit::black() : ui_kit::bold();
    look.outline_size = 0.0f;
    button.look_changed();
}

Color surface(const Color& color) { return color.luminance() > 0.45f ? SURFACE : color; }

void gradient(engine::Control& parent, const engine::Rect& rect, const Color& from, const Color& to, bool horizontal) {
    parent.make<engine::Gradient>("Gradient", from, to, horizontal).set_rect(rect);
}

}  // namespace game_ui
