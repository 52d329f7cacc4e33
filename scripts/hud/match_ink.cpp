#include "scripts/hud/match_ink.h"

#include "engine/core/text.h"
#include "scripts/platform/fitted_screen.h"
#include "scripts/platform/i18n.h"

using namespace engine;

namespace match_ink {

Line::Line(std::string_view words, float font_size, std::shared_ptr<Font> face, bool translate)
    : text(translate ? i18n::translated(words) : std::string(words)), font(std::move(face)),
      size(std::round(font_size)) {}

Line& Line::fit(float room, float least) {
    const float wide = width();
    if (wide <= room) return *this;
    size = std::max(std::floor(size * room / wide), std::ceil(size * least));
    const std::string whole = text;
    for (size_t kept = character_count(whole); kept > 0 && width() > room;)
        text = first_characters(whole, --kept) + "…";
    return *this;
}

void Line::draw(Canvas& canvas, const Vec2& at, const Color& color, Align align, float outline) const {
    const float back = align == Align::begin ? 0 : width() * (align == Align::middle ? 0.5f : 1.0f);
    canvas.text(at - Vec2(back, 0), text, *font, size, color, outline, black(0.7f * color.a));
}

void Line::draw_in(Canvas& canvas, const Rect& box, const Color& color) const {
    draw(canvas, box.centre() + Vec2(0, font->cap_height(size) / 2), color, Align::middle);
}

float legible(const MatchPicture& picture, float size, float px) { return picture.screen.legible(size, px); }

float growth(const MatchPicture& picture, float smallest) { return picture.screen.legible(smallest) / smallest; }

void arrow(Canvas& canvas, const Vec2& centre, const Vec2& way, const Color& color, float tip, float back,
           float half_width, float notch) {
    const Vec2 across = Vec2(-way.y, way.x) * half_width;
    const Vec2 foot = centre - way * back;
    canvas.polygon({centre + way * tip, foot + across, centre - way * notch, foot - across}, color);
}

}  // namespace match_ink
