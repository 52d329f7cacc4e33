/*
 * Turns shapes, text and pictures into vertices, indices and pieces of a Drawing. Public calls
 * drop what would be invisible, open a piece with begin() and pass outlines to quad(), fill() or
 * band(), which append through vertex() and triangle(). Text takes another path: it becomes a
 * piece of its own that holds the shaped text and no triangles. _edge is half a pixel in drawing
 * units, so 2 * _edge is a pixel; soft edges reach that far to both sides of the true outline.
 * Since y goes down, rings must run clockwise on screen, which makes cross() positive at convex
 * corners.
 */
#include "engine/ui/canvas.h"

#include <algorithm>
#include <cmath>

namespace engine {

namespace {

constexpr float FLATNESS = 0.2f;      // pixels that a drawn curve may miss the true one
// As a multiple of the distance from outline to edge. outward() shortens its shift to this length,
// while band() gives such a corner two rows of vertices.
constexpr float MITER_LIMIT = 2.2f;   // sharper corners are cut

Color clear(const Color& color) { return color.with_alpha(0); }
// With y down this is the right-hand side on screen: going right, (1, 0), gives (0, 1), which is
// down. On a clockwise ring it points inwards, so outward() negates it.
Vec2 right_of(const Vec2& along) { return {-along.y, along.x}; }
// Above 0 when b turns clockwise on screen from a: (1, 0) and (0, 1) give 1. The tests for ears,
// convexity and running direction rest on this sign.
float cross(const Vec2& a, const Vec2& b) { return a.x * b.y - a.y * b.x; }
// Points that practically coincide give a zero vector instead of a division by zero, so callers
// must cope with a direction of no length.
Vec2 direction(const Vec2& from, const Vec2& to) {
    const Vec2 way = to - from;
    const float length = glm::length(way);
    return length > 1e-6f ? way / length : Vec2(0.0f);
}

// Positive for a ring that is clockwise on screen: (0,0), (1,0), (1,1), (0,1) gives a sum of 2 and
// an area of 1. polygon() uses the sign to find out whether it has to turn the points round.
float signed_area(std::span<const Vec2> points) {
    float sum = 0;
    for (size_t i = 0; i < points.size(); ++i) sum += cross(points[i], points[(i + 1) % points.size()]);
    return sum * 0.5f;
}

// Points for a whole circle of so many pixels.
int circle_points(float pixels) {
    // A chord of n equal ones misses the circle by r * (1 - cos(PI / n)); this solves for n at
    // FLATNESS. A radius of 10 pixels gives acos(0.98) = 0.2003 and so 16 points. Taking at least
    // one pixel as radius keeps the argument of acos at 0.8 or more.
    return std::clamp(int(std::ceil(PI / std::acos(1 - FLATNESS / std::max(pixels, 1.0f)))), 8, 160);
}

// Outward shift of each corner of a ring that runs clockwise on screen, for one unit of distance between old and new
// edges.
std::vector<Vec2> outward(std::span<const Vec2> points) {
    std::vector<Vec2> shifts(points.size());
    for (size_t i = 0; i < points.size(); ++i) {
        const Vec2 before = direction(points[(i + points.size() - 1) % points.size()], points[i]);
        const Vec2 after = direction(points[i], points[(i + 1) % points.size()]);
        // Sum of both edges' outward normals. Its length is 2 on a straight run and shrinks
        // towards 0 as the ring doubles back.
        const Vec2 middle = -right_of(before) - right_of(after);
        const float square = glm::dot(middle, middle);
        // Scaling by 2 / square moves both edges by exactly one unit: a right angle has middle
        // (-1, -1), square 2 and shift (-1, -1), of length 1.41. Sharper corners stop at
        // MITER_LIMIT. Where the ring turns straight back the sum has no usable direction, so the
        // tip moves on along the edge that leads to it.
        shifts[i] = square > 1e-4f ? middle * std::min(2.0f / square, MITER_LIMIT / std::sqrt(square)) : before;
    }
    return shifts;
}

// Clockwise from the left end of the top edge's beginning.
std::vector<Vec2> rounded_path(const Rect& rect, float radius, float unit) {
    const Vec2 a = rect.position, b = rect.end();
    radius = std::min(radius, std::min(rect.size.x, rect.size.y) * 0.5f);
    // Under 0.3 pixels a curve would not show, so the four corners do. This also catches a
    // negative radius, which box() can pass after subtracting its inset.
    if (radius * unit < 0.3f) return {a, {b.x, a.y}, b, {a.x, b.y}};
    const int steps = std::max(2, circle_points(radius * unit) / 4);
    // One quarter from (radius, 0) to (0, radius), turned four times below. Each use runs in the
    // same sense, which keeps the whole path clockwise.
    std::vector<Vec2> quarter(size_t(steps) + 1);
    for (int i = 0; i <= steps; ++i) {
        const float angle = float(PI) * 0.5f * float(i) / float(steps);
        quarter[size_t(i)] = radius * Vec2(std::cos(angle), std::sin(angle));
    }
    std::vector<Vec2> path;
    path.reserve(quarter.size() * 4);
    for (const Vec2& q : quarter) path.push_back(Vec2(a.x + radius, a.y + radius) + Vec2(-q.x, -q.y));
    for (const Vec2& q : quarter) path.push_back(Vec2(b.x - radius, a.y + radius) + Vec2(q.y, -q.x));
    for (const Vec2& q : quarter) path.push_back(Vec2(b.x - radius, b.y - radius) + q);
    for (const Vec2& q : quarter) path.push_back(Vec2(a.x + radius, b.y - radius) + Vec2(-q.y, q.x));
    const auto same = [](const Vec2& p, const Vec2& q) { return glm::distance(p, q) < 1e-4f; };
    // Where the radius is half a side, one quarter ends where the next begins. Such doubles must
    // go, as an edge without length has no direction for outward() or band() to work with.
    path.erase(std::unique(path.begin(), path.end(), same), path.end());
    while (path.size() > 3 && same(path.front(), path.back())) path.pop_back();
    return path;
}

// Both ends are included, so count must be at least 2 or the division fails. Over a full turn the
// last point repeats the first and callers remove it. Growing angles run clockwise on screen.
std::vector<Vec2> arc_points(const Vec2& centre, float radius, float from, float to, int count) {
    std::vector<Vec2> points(static_cast<size_t>(count));
    for (int i = 0; i < count; ++i) {
        const float angle = from + (to - from) * float(i) / float(count - 1);
        points[size_t(i)] = centre + radius * Vec2(std::cos(angle), std::sin(angle));
    }
    return points;
}

// Triangles of a simple ring that runs clockwise on screen, by cutting off ears.
std::vector<uint32_t> triangulated(std::span<const Vec2> points) {
    // left holds the places of the corners not yet cut off, so the triangles index the given
    // points. A simple ring of n points ends as n - 2 triangles.
    std::vector<uint32_t> triangles, left(points.size());
    triangles.reserve(points.size() * 3);
    for (size_t i = 0; i < points.size(); ++i) left[i] = uint32_t(i);
    // A corner is an ear if it turns clockwise and, when careful, no other remaining point lies in
    // or on its triangle. Without care the turn alone decides.
    const auto is_ear = [&](size_t at, bool careful) {
        const uint32_t a = left[(at + left.size() - 1) % left.size()], b = left[at], c = left[(at + 1) % left.size()];
        if (cross(points[b] - points[a], points[c] - points[b]) <= 0) return false;
        if (!careful) return true;
        return std::none_of(left.begin(), left.end(), [&](uint32_t p) {
            return p != a && p != b && p != c && cross(points[b] - points[a], points[p] - points[a]) >= 0 &&
                   cross(points[c] - points[b], points[p] - points[b]) >= 0 &&
                   cross(points[a] - points[c], points[p] - points[c]) >= 0;
        });
    };
    size_t at = 0;
    // misses counts corners refused since the last cut. One round looks for careful ears, a second
    // takes any convex corner, and after that the loop gives up, leaving the remainder without
    // triangles.
    for (size_t misses = 0; left.size() > 3;) {
        // A ring that crosses itself has no clean ear in the end: cut on anyhow.
        if (misses > 2 * left.size()) break;
        if (is_ear(at % left.size(), misses <= left.size())) {
            at %= left.size();
            triangles.insert(triangles.end(),
                             {left[(at + left.size() - 1) % left.size()], left[at], left[(at + 1) % left.size()]});
            // at now names the corner after the one cut off, or the end of the list, which the
            // modulo above wraps to the beginning.
            left.erase(left.begin() + std::ptrdiff_t(at));
            misses = 0;
        } else {
            ++at;
            ++misses;
        }
    }
    if (left.size() == 3) triangles.insert(triangles.end(), left.begin(), left.end());
    return triangles;
}

// For a clockwise ring: no corner may turn the other way. The small tolerance lets straight runs
// and rounding pass. fill() then uses a plain fan instead of cutting ears.
bool is_convex(std::span<const Vec2> points) {
    for (size_t i = 0; i < points.size(); ++i) {
        const Vec2 &a = points[i], &b = points[(i + 1) % points.size()], &c = points[(i + 2) % points.size()];
        if (cross(b - a, c - b) < -1e-5f) return false;
    }
    return true;
}

}  // namespace

// The three go together: indices refer to vertices, and pieces to ranges of indices.
void Drawing::clear() {
    vertices.clear();
    indices.clear();
    pieces.clear();
}

// Goes on with the last piece if texture and clip are unchanged, so neighbouring shapes share one.
// A text piece holds no triangles and is not continued, which keeps the order of calls. Must come
// before triangle(), which counts into the last piece.
void Canvas::begin(const std::shared_ptr<const Texture>& texture) {
    if (!_drawing.pieces.empty()) {
        const Drawing::Piece& last = _drawing.pieces.back();
        if (!last.text && last.texture == texture && last.clip == _clip) return;
    }
    Drawing::Piece piece;
    piece.clip = _clip;
    piece.first = uint32_t(_drawing.indices.size());
    piece.texture = texture;
    _drawing.pieces.push_back(std::move(piece));
}

uint32_t Canvas::vertex(const Vec2& position, const Color& color, const Vec2& uv) {
    _drawing.vertices.push_back({position, uv, color});
    return uint32_t(_drawing.vertices.size() - 1);
}

void Canvas::triangle(uint32_t a, uint32_t b, uint32_t c) {
    _drawing.indices.insert(_drawing.indices.end(), {a, b, c});
    _drawing.pieces.back().count += 3;
}

// Rounds both corners rather than the size, so rectangles that share an edge still share it
// afterwards. With a pixel of 0.5, an edge at 1.3 moves to 1.5.
Rect Canvas::on_pixels(const Rect& rect) const {
    const float pixel = 2 * _edge;
    const Vec2 from = glm::round(rect.position / pixel) * pixel, to = glm::round(rect.end() / pixel) * pixel;
    return {from, to - from};
}

// Corners go top left, top right, bottom right, bottom left; gradient() relies on that order. The
// edges do not fade, so slanted or curved shapes go through fill() instead.
void Canvas::quad(const Rect& rect, const Color& color, const Rect& part) {
    const Vec2 a = rect.position, b = rect.end(), u = part.position, v = part.end();
    const uint32_t first = vertex(a, color, u);
    vertex({b.x, a.y}, color, {v.x, u.y});
    vertex(b, color, v);
    vertex({a.x, b.y}, color, {u.x, v.y});
    triangle(first, first + 1, first + 2);
    triangle(first, first + 2, first + 3);
}

void Canvas::rect(const Rect& rect, const Color& color) {
    if (!rect.has_area() || color.a <= 0) return;
    begin(nullptr);
    quad(on_pixels(rect), color, {});
}

// Transparency is not checked, as one end may well be clear while the other shows.
void Canvas::gradient(const Rect& rect, const Color& from, const Color& to, bool horizontal) {
    if (!rect.has_area()) return;
    begin(nullptr);
    const auto first = uint32_t(_drawing.vertices.size());
    quad(on_pixels(rect), from, {});
    // Recolours two corners of the quad just added: 1 and 2 are the right side, 2 and 3 the
    // bottom.
    for (const uint32_t corner : {horizontal ? 1u : 2u, horizontal ? 2u : 3u})
        _drawing.vertices[first + corner].color = to;
}

void Canvas::rect_outline(const Rect& rect, const Color& color, float width) {
    if (!rect.has_area() || color.a <= 0) return;
    begin(nullptr);
    const Rect outer = on_pixels(rect);
    const float pixel = 2 * _edge;
    // Whole pixels, at least one, but no more than half the shorter side. With a pixel of 0.5, a
    // width of 0.6 becomes 0.5.
    const float w =
        std::min(std::max(1.0f, std::round(width / pixel)) * pixel, std::min(outer.size.x, outer.size.y) * 0.5f);
    const Vec2 a = outer.position, s = outer.size;
    quad({a.x, a.y, s.x, w}, color, {});
    quad({a.x, a.y + s.y - w, s.x, w}, color, {});
    // The upright strips leave out the height of the level ones. Otherwise the corners would be
    // covered twice and look darker in a translucent colour.
    quad({a.x, a.y + w, w, s.y - 2 * w}, color, {});
    quad({a.x + s.x - w, a.y + w, w, s.y - 2 * w}, color, {});
}

// Fills a ring that runs clockwise on screen; its edge fades over one pixel.
void Canvas::fill(std::span<const Vec2> ring, const Color& color) {
    const std::vector<Vec2> shifts = outward(ring);
    const auto first = uint32_t(_drawing.vertices.size());
    // Two rows of equal length: the inner one in full colour, then the outer one clear, each half
    // a pixel from the true edge. Triangles of the ring fit the inner row because both keep the
    // ring's order.
    for (size_t i = 0; i < ring.size(); ++i) vertex(ring[i] - shifts[i] * _edge, color);
    for (size_t i = 0; i < ring.size(); ++i) vertex(ring[i] + shifts[i] * _edge, clear(color));
    const auto count = uint32_t(ring.size());
    if (is_convex(ring)) {
        for (uint32_t i = 2; i < count; ++i) triangle(first, first + i - 1, first + i);
    } else {
        const std::vector<uint32_t> triangles = triangulated(ring);
        for (size_t i = 0; i + 2 < triangles.size(); i += 3) {
            triangle(first + triangles[i], first + triangles[i + 1], first + triangles[i + 2]);
        }
    }
    bridge(first, first + count, count, true);
}

// Two rows of vertices become a strip.
void Canvas::bridge(uint32_t row, uint32_t other, uint32_t count, bool closed) {
    // Both rows must have count vertices. A closed strip also joins the last pair to the first; an
    // open one has one section fewer.
    for (uint32_t i = 0; i + (closed ? 0 : 1) < count; ++i) {
        const uint32_t next = (i + 1) % count;
        triangle(row + i, other + i, other + next);
        triangle(row + i, other + next, row + next);
    }
}

// Shadow first, then fill, then border, so that later parts lie on earlier ones. Everything starts
// from the snapped rectangle to keep the parts aligned.
void Canvas::box(const StyleBox& box, const Rect& rect) {
    if (!rect.has_area()) return;
    const Rect place = on_pixels(rect);
    const float pixel = 2 * _edge, unit = 1 / pixel;
    const float radius = std::min(box.radius, std::min(place.size.x, place.size.y) * 0.5f);
    if (box.shadow.a > 0 && box.shadow_size > 0) {
        shadow(Rect(place.position + box.shadow_offset, place.size), radius, box.shadow, box.shadow_size);
    }
    const float border = box.border.a > 0 ? std::min(box.border_width, std::min(place.size.x, place.size.y) * 0.5f) : 0;
    // The same threshold as in rounded_path(). Square boxes use quads with crisp edges in place of
    // fading ones.
    const bool round = radius * unit >= 0.3f;
    if (box.fill.a > 0) {
        begin(nullptr);
        // Under an opaque border the fill ends in its middle, so that it does not shine through the outer edge.
        const float inset = box.border.a > 0.98f ? border * 0.5f : 0;
        if (round) {
            // Taking the inset off the radius too keeps both curves around the same centre.
            fill(rounded_path(place.grown(-inset), radius - inset, unit), box.fill);
        } else {
            quad(place.grown(-inset), box.fill, {});
        }
    }
    if (border <= 0) return;
    if (!round) return rect_outline(place, box.border, border);
    begin(nullptr);
    // A rounded border under a pixel is drawn a pixel wide with its alpha lowered to match: 0.4
    // pixels at alpha 1 become one pixel at 0.4. band() then gets a full pixel and does not fade
    // it again.
    const float width = std::max(border, pixel);
    // band() spreads to both sides of its path, so the path runs half a width inside and the
    // border's outer edge falls on the box's edge.
    band(rounded_path(place.grown(-width * 0.5f), radius - width * 0.5f, unit),
         box.border.with_alpha(box.border.a * border / width), width, true);
}

void Canvas::shadow(const Rect& rect, float radius, const Color& color, float size) {
    begin(nullptr);
    constexpr int RINGS = 5;
    // Half of the fading lies under the box.
    const Rect inner = rect.grown(-size * 0.5f);
    if (!inner.has_area()) return;
    // The corners keep a radius of at least half the shadow's size, within what the rectangle
    // allows, so a square box has a soft shadow too.
    const std::vector<Vec2> path = rounded_path(inner, std::max(radius - size * 0.5f, size * 0.5f), 0.5f / _edge);
    const std::vector<Vec2> shifts = outward(path);
    const auto count = uint32_t(path.size()), first = uint32_t(_drawing.vertices.size());
    // Six rows run from half of size inside the rectangle to a full size outside, with alpha
    // falling along a smooth curve. For size 10, row 2 has t = 0.4, lies 1 outside and has alpha
    // 0.648 of the colour's.
    for (int ring = 0; ring <= RINGS; ++ring) {
        const float t = float(ring) / RINGS, alpha = 1 - t * t * (3 - 2 * t);
        for (uint32_t i = 0; i < count; ++i)
            vertex(path[i] + shifts[i] * (size * 1.5f * t), color.with_alpha(color.a * alpha));
    }
    // The middle is a fan in full shadow colour, which works because a rounded rectangle is
    // convex. The strips below add the fading.
    for (uint32_t i = 2; i < count; ++i) triangle(first, first + i - 1, first + i);
    for (uint32_t ring = 0; ring < RINGS; ++ring) bridge(first + ring * count, first + (ring + 1) * count, count, true);
}

void Canvas::rounded(const Rect& rect, const Color& fill_color, float radius, const Color& border, float border_width) {
    box(StyleBox::flat(fill_color, radius, border, border_width), rect);
}

void Canvas::circle(const Vec2& centre, float radius, const Color& color) {
    if (radius <= 0 || color.a <= 0) return;
    begin(nullptr);
    // One point more than the circle needs, since the last falls on the first and is dropped.
    std::vector<Vec2> ring = arc_points(centre, radius, 0, float(TAU), circle_points(radius * 0.5f / _edge) + 1);
    ring.pop_back();
    fill(ring, color);
}

// The line lies half inside and half outside the radius. Closing it through band() leaves no faded
// ends.
void Canvas::ring(const Vec2& centre, float radius, const Color& color, float width) {
    if (radius <= 0 || color.a <= 0) return;
    begin(nullptr);
    std::vector<Vec2> points = arc_points(centre, radius, 0, float(TAU), circle_points(radius * 0.5f / _edge) + 1);
    points.pop_back();
    band(points, color, width, true);
}

void Canvas::arc(const Vec2& centre, float radius, float from, float to, const Color& color, float width, int points) {
    if (radius <= 0 || color.a <= 0 || from == to) return;
    // A full turn goes to ring(), because an open band would show a seam where its two fading ends
    // meet. The given number of points is then not used.
    if (std::abs(to - from) >= float(TAU) - 1e-4f) return ring(centre, radius, color, width);
    begin(nullptr);
    // The circle's points in proportion to the angle, plus 2 so that short arcs have both ends. A
    // quarter at a radius of 10 pixels gets 2 + 16 / 4 = 6.
    if (points < 2) points = 2 + int(float(circle_points(radius * 0.5f / _edge)) * std::abs(to - from) / float(TAU));
    band(arc_points(centre, radius, from, to, points), color, width, false);
}

void Canvas::line(const Vec2& from, const Vec2& to, const Color& color, float width) {
    polyline({from, to}, color, width);
}

void Canvas::polyline(std::span<const Vec2> points, const Color& color, float width, bool closed) {
    if (points.size() < 2 || color.a <= 0) return;
    // A last point on top of the first means a closed line. The repeat is dropped, as band()
    // itself leads from the last point back to the first.
    if (points.size() > 2 && glm::distance(points.front(), points.back()) < 1e-4f) {
        closed = true;
        points = points.first(points.size() - 1);
    }
    begin(nullptr);
    // Two points cannot enclose anything, so they stay an open line even if closed was asked for.
    band(points, color, width, closed && points.size() > 2);
}

// Four vertices across a line at every point: clear, full, full, clear. Corners are mitred, the sharp ones cut.
void Canvas::band(std::span<const Vec2> given, const Color& color, float width, bool closed) {
    std::vector<Vec2> points;
    points.reserve(given.size());
    for (const Vec2& p : given) {
        // Repeated points would give edges without direction and so rows without width.
        if (points.empty() || glm::distance(points.back(), p) > 1e-4f) points.push_back(p);
    }
    if (points.size() < 2) return;
    // Thinner than a pixel is a pixel wide and fainter.
    const float pixel = 2 * _edge, half = std::max(width, pixel) * 0.5f;
    const Color full = color.with_alpha(color.a * std::min(1.0f, width / pixel)), none = clear(full);
    const auto first = uint32_t(_drawing.vertices.size());
    // One row across the line, from its left to its right. A width of 3 pixels puts vertices at
    // -2, -1, 1 and 2 pixels, so each side fades around 1.5. core is clear for the outermost rows
    // of an open line.
    const auto row = [&](const Vec2& at, const Vec2& side, const Color& core) {
        vertex(at - side * (half + _edge), none);
        vertex(at - side * (half - _edge), core);
        vertex(at + side * (half - _edge), core);
        vertex(at + side * (half + _edge), none);
    };
    const size_t count = points.size();
    for (size_t i = 0; i < count; ++i) {
        const bool begins = !closed && i == 0, ends = !closed && i + 1 == count;
        const Vec2 before =
            begins ? direction(points[0], points[1]) : direction(points[(i + count - 1) % count], points[i]);
        const Vec2 after = ends ? before : direction(points[i], points[(i + 1) % count]);
        if (begins) {
            // An end fades lengthwise too: a clear row half a pixel before the point and a full
            // one half a pixel after it.
            row(points[i] - after * _edge, right_of(after), none);
            row(points[i] + after * _edge, right_of(after), full);
        } else if (ends) {
            row(points[i] - before * _edge, right_of(before), full);
            row(points[i] + before * _edge, right_of(before), none);
        } else {
            const Vec2 middle = right_of(before) + right_of(after);
            const float square = glm::dot(middle, middle);
            // The mitre is 2 / sqrt(square) half widths long, so this holds while it is below
            // MITER_LIMIT, for turns up to about 126 degrees. A right angle has square 2 and gets
            // 1.41.
            if (square > 4 / (MITER_LIMIT * MITER_LIMIT)) {
                row(points[i], middle * (2 / square), full);
            } else {
                // Two rows at one point, square to the edge before and the edge after. The strip
                // between them fills the gap and makes the cut corner.
                row(points[i], right_of(before), full);
                row(points[i], right_of(after), full);
            }
        }
    }
    // Counted from the vertices, as ends and cut corners add two rows and other points one. A
    // plain line of two points has 4 rows and 18 triangles.
    const uint32_t rows = (uint32_t(_drawing.vertices.size()) - first) / 4;
    for (uint32_t r = 0; r + (closed ? 0 : 1) < rows; ++r) {
        const uint32_t a = first + r * 4, b = first + ((r + 1) % rows) * 4;
        for (uint32_t i = 0; i < 3; ++i) {
            triangle(a + i, a + i + 1, b + i + 1);
            triangle(a + i, b + i + 1, b + i);
        }
    }
}

void Canvas::polygon(std::span<const Vec2> points, const Color& color) {
    if (points.size() > 3 && glm::distance(points.front(), points.back()) < 1e-4f)
        points = points.first(points.size() - 1);
    if (points.size() < 3 || color.a <= 0) return;
    begin(nullptr);
    // fill() needs a clockwise ring. For the other direction its edge would fade inwards and no
    // corner would pass as an ear, so a reversed copy is used.
    if (signed_area(points) >= 0) return fill(points, color);
    const std::vector<Vec2> turned(points.rbegin(), points.rend());
    fill(turned, color);
}

void Canvas::text(const Vec2& baseline, std::string_view text, const Font& font, float size, const Color& color,
                  float outline, const Color& outline_color) {
    // The colour's alpha is left to the end, since clear letters may still have a visible outline.
    if (text.empty() || size <= 0) return;
    Drawing::Piece piece;
    piece.clip = _clip;
    piece.text = font.shape(text);
    piece.baseline = baseline;
    piece.size = size;
    if (outline > 0 && outline_color.a > 0) {
        piece.stroke = outline;
        piece.color = outline_color;
        // The outline goes in before the letters, which then cover the half of the stroke that
        // lies inside them. Both pieces share the same shaped text.
        _drawing.pieces.push_back(piece);
        piece.stroke = 0;
    }
    piece.color = color;
    if (color.a > 0) _drawing.pieces.push_back(std::move(piece));
}

void Canvas::picture(const std::shared_ptr<const Texture>& texture, const Rect& rect, const Color& tint,
                     const Rect& part) {
    // A missing texture has to stop here: begin() takes null for plain colour and would give a
    // rectangle filled with the tint.
    if (!texture || !rect.has_area() || tint.a <= 0) return;
    begin(texture);
    quad(on_pixels(rect), tint, part);
}

}  // namespace engine
