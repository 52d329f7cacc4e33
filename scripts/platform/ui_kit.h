// The look that all screens share: palette, typefaces, theme, panels, the rounded buttons of play, and a few forms for
// screens that paint themselves. Values and functions only; it never makes a screen.
#pragma once

#include <memory>
#include <string_view>

#include "engine/ui/controls.h"

namespace ui_kit {

constexpr engine::Color rgb(uint32_t hex, float alpha = 1) {
    return {float(hex >> 16 & 255) / 255, float(hex >> 8 & 255) / 255, float(hex & 255) / 255, alpha};
}
constexpr engine::Color white(float alpha) { return {1, 1, 1, alpha}; }

inline constexpr engine::Color NAVY = rgb(0x101820);                      // pop-up lists
inline constexpr engine::Color NAVY_GLASS(0.125f, 0.153f, 0.188f, 0.94f);  // panels, scoreboard card
inline constexpr engine::Color NAVY_LIGHT = rgb(0x24323e);                // text fields
inline constexpr engine::Color LINE = white(0.16f);                       // borders
inline constexpr engine::Color WHITE = rgb(0xf1eee5);                     // text
inline constexpr engine::Color MUTED = rgb(0xaab3c2);                     // secondary and disabled text
inline constexpr engine::Color ACCENT = rgb(0xce3443);                    // pressed, focused, highlighted
inline constexpr engine::Color ACCENT_DARK = rgb(0xffffff);               // text on accent fills
inline constexpr engine::Color RED = rgb(0xd8443b);                       // the visitors' mark
inline constexpr engine::Color BLUE = rgb(0x3f7ad6);                      // the home team's mark
inline constexpr engine::Color BALL = rgb(0x5fd07a);                      // ball lights; good states
inline constexpr engine::Color STRIKE = rgb(0xffc83d);
inline constexpr engine::Color OUT = rgb(0xff5a4a);                       // out lights; exhausted states

// Loaded once. Where a file is missing the next lighter face stands in for it.
std::shared_ptr<engine::Font> regular();
std::shared_ptr<engine::Font> bold();
std::shared_ptr<engine::Font> black();

std::shared_ptr<engine::Theme> theme();  // a new one each time, free to be changed

engine::StyleBox panel(const engine::Color& fill = NAVY_GLASS, int radius = 14, const engine::Color& border = LINE,
                       int border_width = 1);

// kind: "action" (the big main buttons of play), "round", "hero" (the one most important), "primary" (confirms),
// "ghost" (quiet), "pill" (all others). radius: pixels, 0 is the kind's own; round buttons pass half their width and
// are skinned again when their size changes.
void skin(engine::Button& button, std::string_view kind = "pill", double radius = 0);
void skin(engine::ConfirmDialog& dialog);  // theme, title and both buttons

// One line, translated. The position is the baseline's left end, middle or right end, by the alignment. No font: bold.
void text(engine::Canvas& canvas, std::string_view text, const engine::Vec2& position, int size,
          const engine::Color& color = WHITE, engine::Align align = engine::Align::begin,
          const std::shared_ptr<engine::Font>& font = nullptr, int outline = 0);
void rounded(engine::Canvas& canvas, const engine::Rect& rect, const engine::Color& fill, double radius,
             const engine::Color& border = {0, 0, 0, 0}, double border_width = 0);
// A base: a square on its point, filled while somebody stands on it.
void diamond(engine::Canvas& canvas, const engine::Vec2& centre, double radius, bool filled,
             const engine::Color& color = ACCENT);

}  // namespace ui_kit
