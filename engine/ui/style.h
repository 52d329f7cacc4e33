// How controls look: boxes, looks by kind of control, and themes that hand them down. Values, made to be copied and
// changed.
#pragma once

#include <array>
#include <memory>
#include <optional>

#include "engine/core/color.h"
#include "engine/text/font.h"

namespace engine {

struct Sides {
    float left = 0, top = 0, right = 0, bottom = 0;
    Sides() = default;
    explicit Sides(float all) : Sides(all, all) {}
    Sides(float horizontal, float vertical) : Sides(horizontal, vertical, horizontal, vertical) {}
    Sides(float l, float t, float r, float b) : left(l), top(t), right(r), bottom(b) {}
    Vec2 sum() const { return {left + right, top + bottom}; }
    bool operator==(const Sides&) const = default;
};

// A flat box. The default one is empty: it draws nothing and still may have margins.
struct StyleBox {
    Color fill{0, 0, 0, 0};
    Color border{0, 0, 0, 0};
    float border_width = 0;   // inside the rectangle
    float radius = 0;         // of all corners; at most half the smaller side, so 999 is a pill or a disc
    Sides margins;            // from the rectangle to what stands in it
    Color shadow{0, 0, 0, 0};
    float shadow_size = 0;    // how far it fades out around the box
    Vec2 shadow_offset{0.0f};

    static StyleBox flat(const Color& fill, float radius = 0, const Color& border = {0, 0, 0, 0},
                         float border_width = 0, const Sides& margins = {});
    bool operator==(const StyleBox&) const = default;
};

enum class ControlState : uint8_t { normal, hover, pressed, hover_pressed, disabled, focus, count };

template <class T> struct PerState {
    std::array<std::optional<T>, size_t(ControlState::count)> values;
    std::optional<T>& operator[](ControlState state) { return values[size_t(state)]; }
    const std::optional<T>& operator[](ControlState state) const { return values[size_t(state)]; }
    void set_all(const T& value) { values.fill(value); }
    bool operator==(const PerState&) const = default;
};

// What is left empty comes from the next one: the control's own look, its theme's look for the kind, the theme's font,
// the engine's default. hover_pressed falls back on pressed, the other states on normal.
struct Look {
    std::shared_ptr<Font> font;
    std::optional<float> font_size;
    PerState<Color> text, icon;
    PerState<StyleBox> box;
    std::optional<Color> outline;        // drawn under the text
    std::optional<float> outline_size;   // width of its pen; half of it shows
    std::optional<Color> placeholder, caret, selection;
};

enum class ControlKind : uint8_t {
    plain, label, button, option_button, text_field, text_area, check_button, check_box, popup_menu, panel,
    progress_bar, slider, scroll_bar, dialog, count
};

// Holds for the control it is set on and everything below. For popup_menu, box.normal is the list's and box.hover an
// item's.
struct Theme {
    std::shared_ptr<Font> font;          // none: the built-in one
    float font_size = 16;
    std::array<Look, size_t(ControlKind::count)> looks;
    Look& operator[](ControlKind kind) { return looks[size_t(kind)]; }
    const Look& operator[](ControlKind kind) const { return looks[size_t(kind)]; }
    static const Theme& fallback();      // the engine's own: plain, dark, readable
};

}  // namespace engine
