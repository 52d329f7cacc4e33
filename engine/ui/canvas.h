// Drawing calls for controls: filled and outlined forms with smooth edges, text, pictures. A Canvas lives for one
// draw() of one control; what it draws is kept until that control asks to be drawn again. Units are the control's own,
// y down, angles clockwise from the right.
#pragma once

#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "engine/ui/style.h"
#include "engine/visual/canvas.h"

namespace engine {

// What a control has drawn, in its own units. Text stays text, so that it is sharp wherever and however large it is
// shown.
struct Drawing {
    struct Piece {
        uint32_t first = 0, count = 0;               // indices; none for text
        std::shared_ptr<const Texture> texture;
        std::shared_ptr<const ShapedText> text;
        Vec2 baseline{0.0f};
        float size = 0, stroke = 0;
        Color color;
        std::optional<Rect> clip;
    };
    std::vector<CanvasVertex> vertices;
    std::vector<uint32_t> indices;
    std::vector<Piece> pieces;
    void clear();
};

class Canvas {
public:
    // unit: how many pixels one unit takes on screen, for edges that are smooth over exactly one pixel.
    Canvas(Drawing& drawing, const Vec2& size, float unit) : _drawing(drawing), _size(size), _edge(0.5f / unit) {}

    const Vec2& size() const { return _size; }  // of the control

    void rect(const Rect& rect, const Color& color);                             // sharp
    void rect_outline(const Rect& rect, const Color& color, float width = 1);    // inside the rectangle
    void gradient(const Rect& rect, const Color& from, const Color& to, bool horizontal);
    void box(const StyleBox& box, const Rect& rect);
    void rounded(const Rect& rect, const Color& fill, float radius, const Color& border = {0, 0, 0, 0},
                 float border_width = 0);
    void circle(const Vec2& centre, float radius, const Color& color);
    void ring(const Vec2& centre, float radius, const Color& color, float width = 1);  // width half in, half out
    // From one angle to the other, either way round; points 0: as many as it takes.
    void arc(const Vec2& centre, float radius, float from, float to, const Color& color, float width = 1,
             int points = 0);
    void line(const Vec2& from, const Vec2& to, const Color& color, float width = 1);
    void polyline(std::span<const Vec2> points, const Color& color, float width = 1, bool closed = false);
    void polygon(std::span<const Vec2> points, const Color& color);         // may be concave
    // One line from the left end of its baseline, as given: translate before. An outline is drawn under it.
    void text(const Vec2& baseline, std::string_view text, const Font& font, float size, const Color& color,
              float outline = 0, const Color& outline_color = {0, 0, 0, 0.7f});
    // part: of the texture, 0..1.
    void picture(const std::shared_ptr<const Texture>& texture, const Rect& rect, const Color& tint = {},
                 const Rect& part = {0, 0, 1, 1});

    // What follows shows inside this rectangle alone; none: everywhere again.
    void clip_to(const std::optional<Rect>& rect) { _clip = rect; }

    // For braces: polyline({a, b, c}, color).
    void polyline(std::initializer_list<Vec2> points, const Color& color, float width = 1, bool closed = false) {
        polyline(std::span<const Vec2>(points.begin(), points.size()), color, width, closed);
    }
    void polygon(std::initializer_list<Vec2> points, const Color& color) {
        polygon(std::span<const Vec2>(points.begin(), points.size()), color);
    }

private:
    void begin(const std::shared_ptr<const Texture>& texture);
    uint32_t vertex(const Vec2& position, const Color& color, const Vec2& uv = {0, 0});
    void triangle(uint32_t a, uint32_t b, uint32_t c);
    void bridge(uint32_t row, uint32_t other, uint32_t count, bool closed);
    void quad(const Rect& rect, const Color& color, const Rect& part);
    void fill(std::span<const Vec2> ring, const Color& color);
    void band(std::span<const Vec2> points, const Color& color, float width, bool closed);
    void shadow(const Rect& rect, float radius, const Color& color, float size);
    Rect on_pixels(const Rect& rect) const;

    Drawing& _drawing;
    Vec2 _size;
    float _edge;  // half a pixel in units
    std::optional<Rect> _clip;
};

}  // namespace engine
