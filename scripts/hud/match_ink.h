// Colours and texts that the painters of the match screen share. Texts that stand in a card of fixed size are made to
// fit it: other languages take more room than Korean.
#pragma once

#include "scripts/hud/match_graphics.h"
#include "scripts/platform/ui_kit.h"

namespace match_ink {

constexpr engine::Color CHALK = ui_kit::rgb(0xf1ede3), CLAY = ui_kit::rgb(0xd9773f);  // of the field's markings
constexpr engine::Color glass(float alpha) { return ui_kit::NAVY_GLASS.with_alpha(alpha); }
constexpr engine::Color black(float alpha) { return {0, 0, 0, alpha}; }

// One line as it will be drawn: translated, measured.
struct Line {
    std::string text;
    std::shared_ptr<engine::Font> font;
    float size;

    // translate: not for names and what somebody says.
    Line(std::string_view words, float font_size, std::shared_ptr<engine::Font> face = ui_kit::bold(),
         bool translate = true);
    float width() const { return font->width(text, size); }
    // Smaller letters, down to `least` of the size, then fewer of them and "…".
    Line& fit(float room, float least = 0.7f);
    // at: of the baseline's left end, middle or right end.
    void draw(engine::Canvas& canvas, const engine::Vec2& at, const engine::Color& color,
              engine::Align align = engine::Align::begin, float outline = 0) const;
    // In the middle of a box.
    void draw_in(engine::Canvas& canvas, const engine::Rect& box, const engine::Color& color) const;
};

// Letters so large that they can be read on a small window; px: window pixels.
float legible(const MatchPicture& picture, float size, float px);

// How much larger a card is drawn so that its smallest letters can be read on a small window.
float growth(const MatchPicture& picture, float smallest);

// An arrowhead with a notch.
void arrow(engine::Canvas& canvas, const engine::Vec2& centre, const engine::Vec2& way, const engine::Color& color,
           float tip, float back, float half_width, float notch);

}  // namespace match_ink
