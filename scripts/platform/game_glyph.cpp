/*
 * Keeps a fixed table of line drawings and paints the one whose name the control was given. The
 * constructor only stores the name and the colour; the lookup happens at each draw, so an unknown
 * name leaves the control empty instead of failing. The chosen symbol is scaled from grid units to
 * the control's size, circles first and strokes over them.
 */
#include "scripts/platform/game_glyph.h"

#include <algorithm>
#include <vector>

using engine::Color;
using engine::Vec2;

namespace {

struct Circle {
    Vec2 centre;
    float radius;
};
// The width is in grid units like the points. Only the long stroke of "bat" sets its own; circles
// are drawn with the same 1.7.
struct Stroke {
    std::vector<Vec2> points;
    float width = 1.7f;
};
struct Symbol {
    std::string_view name;
    std::vector<Circle> circles;
    std::vector<Stroke> strokes;
};

// Has to stand above SYMBOLS: both are built at run time in the order they are written, and the
// table copies these points.
const std::vector<Vec2> SHOULDERS = {{5, 28}, {6, 21}, {11, 18}, {21, 18}, {26, 21}, {27, 28}};

// In units of the 32 x 32 grid.
const std::vector<Symbol> SYMBOLS = {
    {"player", {{{16, 10}, 5}}, {{SHOULDERS}}},
    {"friends", {{{13, 10}, 5}, {{25, 12}, 3}}, {{SHOULDERS}, {{{26, 20}, {30, 23}, {30, 28}}}}},
    {"club",
     {},
     {{{{16, 2}, {29, 7}, {27, 21}, {22, 27}, {16, 31}, {10, 27}, {5, 21}, {3, 7}, {16, 2}}},
      {{{10, 16}, {14, 21}, {23, 11}}}}},
    {"shop",
     {},
     {{{{3, 12}, {7, 4}, {25, 4}, {29, 12}, {29, 15}, {3, 15}, {3, 12}}},
      {{{6, 15}, {6, 29}, {26, 29}, {26, 15}}},
      {{{12, 29}, {12, 21}, {20, 21}, {20, 29}}}}},
    {"diamond",
     {},
     {{{{16, 3}, {29, 16}, {16, 29}, {3, 16}, {16, 3}}},
      {{{3, 16}, {29, 16}}},
      {{{16, 3}, {12, 16}, {16, 29}, {20, 16}, {16, 3}}}}},
    {"coin", {{{16, 16}, 12}, {{16, 16}, 8}}, {{{{14, 11}, {19, 11}, {13, 21}, {19, 21}}}}},
    {"trophy",
     {},
     {{{{8, 4}, {24, 4}, {23, 16}, {16, 23}, {9, 16}, {8, 4}}},
      {{{8, 7}, {2, 7}, {3, 14}, {10, 17}}},
      {{{24, 7}, {30, 7}, {29, 14}, {22, 17}}},
      {{{16, 23}, {16, 29}, {9, 29}, {23, 29}}}}},
    {"field",
     {},
     {{{{16, 28}, {3, 15}, {16, 2}, {29, 15}, {16, 28}}}, {{{16, 28}, {16, 16}, {3, 15}}}, {{{16, 16}, {29, 15}}}}},
    {"lock",
     {},
     {{{{6, 14}, {26, 14}, {26, 29}, {6, 29}, {6, 14}}}, {{{10, 14}, {10, 7}, {13, 3}, {19, 3}, {22, 7}, {22, 14}}}}},
    {"back", {}, {{{{20, 5}, {9, 16}, {20, 27}}}}},
    {"bat", {}, {{{{5, 28}, {25, 5}}, 5}, {{{3, 27}, {7, 31}}}}},
    {"glove", {}, {{{{6, 27}, {3, 18},  {4, 12}, {7, 12}, {8, 19},  {8, 6},   {11, 4},  {13, 6},  {13, 16}, {14, 3},
                     {18, 3}, {19, 17}, {20, 5}, {24, 5}, {24, 18}, {26, 10}, {29, 11}, {28, 23}, {22, 29}, {6, 27}}}}},
};

}  // namespace

GameGlyph::GameGlyph(std::string symbol, const Color& color) : _symbol(std::move(symbol)), _color(color) {
    pointer_use = engine::PointerUse::ignore;
}

void GameGlyph::draw(engine::Canvas& canvas) {
    const auto symbol = std::ranges::find(SYMBOLS, _symbol, &Symbol::name);
    if (symbol == SYMBOLS.end()) return;
    // One factor for each axis: a control of 64 x 32 gives (2, 1), which stretches the strokes.
    // Radii and line widths follow the x factor alone, so circles stay round.
    const Vec2 unit = canvas.size() / 32.0f;
    // At least 1, so that small icons keep visible lines: at 16 across, 1.7 would become 0.85.
    const auto width = [&](float grid_units) { return std::max(1.0f, grid_units * unit.x); };
    for (const Circle& circle : symbol->circles) {
        canvas.arc(circle.centre * unit, circle.radius * unit.x, 0, float(engine::TAU), _color, width(1.7f), 32);
    }
    for (const Stroke& stroke : symbol->strokes) {
        std::vector<Vec2> points = stroke.points;
        for (Vec2& point : points) point *= unit;
        // A stroke is closed when it ends where it began. Exact comparison is enough, as equal
        // points were scaled by the same factors. The repeated point is dropped because the closed
        // polyline draws that last side itself. A stroke needs at least one point here.
        const bool closed = points.front() == points.back();
        if (closed) points.pop_back();
        canvas.polyline(points, _color, width(stroke.width), closed);
    }
}
