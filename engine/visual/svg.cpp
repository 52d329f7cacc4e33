/*
 * Turns SVG text into a picture with alpha. draw_svg walks the tags once, without building a tree,
 * and keeps a stack of the attributes that open groups hand down. A shape becomes lists of points
 * in the drawing's own units, curves already broken into short straight pieces, and these are
 * scaled to pixels before fill() blends them in. A stroke first becomes closed outlines in
 * stroked(), so that fills and strokes share one scan-line filler. The svg tag has to come before
 * the shapes, since it sets the scale and creates the picture.
 */
#include "engine/visual/svg.h"

#include <algorithm>
#include <map>
#include <optional>

#include "engine/core/numbers.h"

namespace engine {

namespace {

using Attributes = std::map<std::string, std::string, std::less<>>;
using Line = std::vector<Vec2>;

// Numbers and letters of path data and point lists, one after the other.
class Reader {
public:
    explicit Reader(std::string_view text) : _text(text) {}
    // Takes a letter only if one comes next. A digit or sign stays where it is, so the caller can
    // go on to number() after an empty answer.
    std::optional<char> letter() {
        skip();
        // The cast matters: std::isalpha is undefined for negative values, which a plain char
        // gives for bytes above 127.
        if (_text.empty() || !std::isalpha(uint8_t(_text.front()))) return {};
        const char found = _text.front();
        _text.remove_prefix(1);
        return found;
    }
    std::optional<float> number() {
        skip();
        return take_number(_text);
    }
    // An arc's flags may stand without a gap.
    std::optional<float> flag() {
        skip();
        if (!_text.starts_with('0') && !_text.starts_with('1')) return {};
        const float value = _text.front() == '1' ? 1.0f : 0.0f;
        _text.remove_prefix(1);
        return value;
    }

private:
    void skip() {
        while (!_text.empty() && (std::isspace(uint8_t(_text.front())) || _text.front() == ',')) _text.remove_prefix(1);
    }
    // What is still unread; reading cuts it off at the front. It is only a view, so the text must
    // outlive the reader.
    std::string_view _text;
};

// Straight pieces for one Bézier curve; an arc gets twice as many.
constexpr int CURVE_STEPS = 16;

// Appends an elliptical arc from the line's last point to the given one, so the line must not be
// empty. The work is done in a space where the ellipse is upright and has radius 1; the points are
// then stretched and turned back.
void add_arc(Line& line, Vec2 radius, float turn_degrees, bool large, bool sweep, const Vec2& to) {
    const Vec2 from = line.back();
    radius = glm::abs(radius);
    // Without a radius the arc is a straight line. Leaving here also avoids dividing by zero
    // below.
    if (radius.x < 1e-6f || radius.y < 1e-6f || from == to) return line.push_back(to);
    const float turn = glm::radians(turn_degrees);
    // Turns by minus the angle. As a pure rotation its transpose is its inverse, which is used
    // below for the way back.
    const glm::mat2 into(std::cos(turn), -std::sin(turn), std::sin(turn), std::cos(turn));
    const Vec2 half = into * ((from - to) * 0.5f) / radius;
    const float length2 = glm::dot(half, half);
    // Radii too short to span both ends grow until they just do. From (0,0) to (4,0) with radius
    // 1, half is (-2,0), so grown is 2 and the ends lie on a diameter.
    const float grown = std::sqrt(std::max(length2, 1.0f));
    radius *= grown;
    const Vec2 unit = half / grown;
    // With the ends at unit and -unit, the centre of the unit circle lies square to the chord at
    // distance sqrt(1 - |unit|²). The sign picks one of the two possible centres from the two
    // flags.
    const float away = std::sqrt(std::max(1.0f / std::max(glm::dot(unit, unit), 1e-12f) - 1.0f, 0.0f)) *
                       (large == sweep ? -1.0f : 1.0f);
    const Vec2 middle = Vec2(unit.y, -unit.x) * away;
    const float start = std::atan2(unit.y - middle.y, unit.x - middle.x);
    float way = std::atan2(-unit.y - middle.y, -unit.x - middle.x) - start;
    // The difference of two atan2 results may run either way round, so a full turn is added or
    // taken off to make its sign follow sweep.
    if (sweep && way < 0) way += float(TAU);
    if (!sweep && way > 0) way -= float(TAU);
    const Vec2 centre = (from + to) * 0.5f + glm::transpose(into) * (middle * radius);
    // Starts at 1, as the line already ends in the arc's first point.
    for (int i = 1; i <= CURVE_STEPS * 2; ++i) {
        const float angle = start + way * float(i) / float(CURVE_STEPS * 2);
        line.push_back(centre + glm::transpose(into) * (Vec2(std::cos(angle), std::sin(angle)) * radius));
    }
}

// Reads path data into one point list per sub-path. Reading stops at the first group of numbers
// that is incomplete, and what was read until then is kept. The result may contain empty lines,
// which fill() and stroked() pass over.
std::vector<Line> path_lines(std::string_view data) {
    std::vector<Line> lines;
    Reader in(data);
    Vec2 at(0.0f), start(0.0f), control(0.0f);
    char command = 0, before = 0;
    // The line being drawn. After a close, or before any move, a new one begins at the current
    // point, so this must be called before that point moves on.
    const auto line = [&]() -> Line& {
        if (lines.empty() || lines.back().empty()) lines.push_back({at});
        return lines.back();
    };
    while (true) {
        if (const auto letter = in.letter()) {
            command = *letter;
            if (command == 'Z' || command == 'z') {
                // Closing adds the start point, so that a stroke covers the last side as well. The
                // empty line behind it makes further drawing begin a new sub-path.
                if (!lines.empty()) lines.back().push_back(start), lines.emplace_back();
                at = start, before = command;
                continue;
            }
        } else if (!command || command == 'Z' || command == 'z') {
            break;
        }
        const bool relative = std::islower(uint8_t(command));
        const char kind = char(std::toupper(uint8_t(command)));
        float n[7] = {};
        const int count = kind == 'H' || kind == 'V'   ? 1
                          : kind == 'S' || kind == 'Q' ? 4
                          : kind == 'C'                ? 6
                          : kind == 'A'                ? 7
                                                       : 2;
        bool whole = true;
        for (int i = 0; i < count && whole; ++i) {
            // Flags are read as single characters: in "0 015 5" after the two radii come the turn
            // 0, the flags 0 and 1, and then the point (5, 5).
            const auto value = kind == 'A' && (i == 3 || i == 4) ? in.flag() : in.number();
            whole = value.has_value();
            if (whole) n[i] = *value;
        }
        if (!whole) break;
        const Vec2 origin = relative ? at : Vec2(0.0f);
        const auto point = [&](int i) { return origin + Vec2(n[i], n[i + 1]); };
        // Curves without a control point of their own mirror the last one's.
        const Vec2 mirrored =
            (kind == 'S' && (before == 'C' || before == 'S')) || (kind == 'T' && (before == 'Q' || before == 'T'))
                ? at * 2.0f - control
                : at;
        // The end point is the last pair of the group, while H and V keep the other coordinate of
        // the current point.
        Vec2 to = kind == 'H'   ? Vec2(origin.x + n[0], at.y)
                  : kind == 'V' ? Vec2(at.x, origin.y + n[0])
                                : point(count - 2);
        if (kind == 'M') {
            lines.push_back({to});
            start = to;
            // Further pairs after a move are lines, relative or absolute as the move was.
            command = relative ? 'l' : 'L';
        } else if (kind == 'C' || kind == 'S' || kind == 'Q' || kind == 'T') {
            const bool cubic = kind == 'C' || kind == 'S';
            const Vec2 first = kind == 'C' || kind == 'Q' ? point(0) : mirrored;
            // Remembered for a following S or T to mirror: the second control point of a cubic
            // curve, the only one of a quadratic.
            control = kind == 'C' ? point(2) : kind == 'S' ? point(0) : first;
            // A quadratic curve is drawn as the equal cubic one, its control points two thirds of
            // the way to the single one. From (0,0) over (3,3) to (6,0) they are (2,2) and (4,2).
            const Vec2 p1 = cubic ? first : at + (first - at) * (2.0f / 3),
                       p2 = cubic ? control : to + (first - to) * (2.0f / 3);
            Line& drawn = line();
            for (int i = 1; i <= CURVE_STEPS; ++i) {
                const float t = float(i) / CURVE_STEPS, s = 1 - t;
                drawn.push_back(at * (s * s * s) + p1 * (3 * s * s * t) + p2 * (3 * s * t * t) + to * (t * t * t));
            }
        } else if (kind == 'A') {
            add_arc(line(), {n[0], n[1]}, n[2], n[3] > 0, n[4] > 0, to);
        } else {
            line().push_back(to);
        }
        // Only now, since the drawing above starts from the old point. The upper-case kind is
        // kept, so mirroring works alike for relative and absolute commands.
        at = to, before = kind;
    }
    return lines;
}

// The first number of an attribute, or the fallback where the attribute is missing or does not
// begin with a number.
float number_of(const Attributes& attributes, std::string_view name, float fallback = 0) {
    const auto at = attributes.find(name);
    return at == attributes.end() ? fallback : Reader(at->second).number().value_or(fallback);
}

// The outline of one shape in the drawing's units. Unknown kinds give no lines, so such tags draw
// nothing.
std::vector<Line> lines_of(const std::string& kind, const Attributes& a) {
    const auto text = [&](std::string_view name) {
        const auto at = a.find(name);
        return at == a.end() ? std::string() : at->second;
    };
    if (kind == "path") return path_lines(text("d"));
    if (kind == "line") return {{{number_of(a, "x1"), number_of(a, "y1")}, {number_of(a, "x2"), number_of(a, "y2")}}};
    // A point list is read as path data: after an "M" the first pair is the start and the others
    // are lines, and "Z" closes a polygon.
    if (kind == "polygon" || kind == "polyline")
        return path_lines("M" + text("points") + (kind == "polygon" ? "Z" : ""));
    if (kind == "circle" || kind == "ellipse") {
        const Vec2 middle(number_of(a, "cx"), number_of(a, "cy")),
            radius(number_of(a, "rx", number_of(a, "r")), number_of(a, "ry", number_of(a, "r")));
        Line line;
        // 65 points, the last back on the first, so that a stroke goes all the way round.
        for (int i = 0; i <= 64; ++i)
            line.push_back(middle + radius * Vec2(std::cos(TAU * i / 64), std::sin(TAU * i / 64)));
        return {line};
    }
    if (kind == "rect") {
        const Vec2 p(number_of(a, "x"), number_of(a, "y")), s(number_of(a, "width"), number_of(a, "height"));
        // The corner radius is at most half the shorter side: 10 by 4 with rx 5 gives 2. At 0,
        // add_arc just adds the corner point.
        const float r = std::min(number_of(a, "rx", number_of(a, "ry")), std::min(s.x, s.y) * 0.5f);
        Line line{{p.x + r, p.y}};
        const auto corner = [&](Vec2 from, Vec2 to) {
            // The straight side has to be added first, because add_arc starts from the line's last
            // point.
            line.push_back(from), add_arc(line, Vec2(r), 0, false, true, to);
        };
        corner({p.x + s.x - r, p.y}, {p.x + s.x, p.y + r}),
            corner({p.x + s.x, p.y + s.y - r}, {p.x + s.x - r, p.y + s.y});
        corner({p.x + r, p.y + s.y}, {p.x, p.y + s.y - r}), corner({p.x, p.y + r}, {p.x + r, p.y});
        return {line};
    }
    return {};
}

// The closed forms that a pen of that width leaves along the lines.
std::vector<Line> stroked(const std::vector<Line>& lines, float width) {
    std::vector<Line> forms;
    const float r = width * 0.5f;
    for (const Line& line : lines) {
        for (size_t i = 0; i < line.size(); ++i) {
            Line dot;
            for (int k = 0; k < 16; ++k)
                dot.push_back(line[i] + Vec2(std::cos(TAU * k / 16), std::sin(TAU * k / 16)) * r);
            if (line.size() > 1) forms.push_back(dot);
            // Equal neighbours have no direction, and normalizing a zero vector would give NaN.
            if (i + 1 == line.size() || line[i] == line[i + 1]) continue;
            const Vec2 way = glm::normalize(line[i + 1] - line[i]) * r, side(way.y, -way.x);
            forms.push_back({line[i] + side, line[i + 1] + side, line[i + 1] - side, line[i] - side});
        }
    }
    return forms;
}

// Four scan lines a pixel, exact along x.
void fill(Image& image, const std::vector<Line>& forms, bool even_odd, const Color& color) {
    constexpr int SCANS = 4;
    std::vector<float> cover(size_t(image.width));
    std::vector<std::pair<float, int>> crossings;
    for (int y = 0; y < image.height; ++y) {
        std::fill(cover.begin(), cover.end(), 0.0f);
        for (int scan = 0; scan < SCANS; ++scan) {
            const float at = float(y) + (float(scan) + 0.5f) / SCANS;
            crossings.clear();
            for (const Line& form : forms) {
                for (size_t i = 0; i < form.size(); ++i) {
                    // The last point joins the first, so open lines are filled as if closed.
                    const Vec2 &a = form[i], &b = form[(i + 1) % form.size()];
                    // Counting a point on the scan line to one side only keeps a shared corner
                    // from counting twice. Level edges never pass, so the division below cannot be
                    // by zero.
                    if ((a.y <= at) != (b.y <= at))
                        crossings.emplace_back(a.x + (b.x - a.x) * (at - a.y) / (b.y - a.y), a.y < b.y ? 1 : -1);
                }
            }
            std::sort(crossings.begin(), crossings.end());
            int winding = 0;
            for (size_t i = 0; i + 1 < crossings.size(); ++i) {
                winding += crossings[i].second;
                // Between crossings i and i + 1: even-odd is inside after the first, third and so
                // on, non-zero wherever the directions have not cancelled out.
                if (even_odd ? i % 2 == 1 : winding == 0) continue;
                const float from = clamp(crossings[i].first, 0.0f, float(image.width)),
                            to = clamp(crossings[i + 1].first, 0.0f, float(image.width));
                for (int x = int(from); x < image.width && float(x) < to; ++x) {
                    // A span from 1.25 to 3 gives pixel 1 a share of 0.75 / 4 and pixel 2 a share
                    // of 1 / 4.
                    cover[size_t(x)] += (std::min(to, float(x + 1)) - std::max(from, float(x))) / SCANS;
                }
            }
        }
        for (int x = 0; x < image.width; ++x) {
            const float share = std::min(cover[size_t(x)], 1.0f) * color.a;
            // Also keeps alpha above zero for the division in mix.
            if (share <= 0) continue;
            const Color under = image.at(x, y);
            // Colours are stored without alpha multiplied in, hence the weighting and division in
            // mix. A share of 0.5 over an alpha of 0.5 gives 0.75.
            const float alpha = share + under.a * (1 - share);
            const auto mix = [&](float over, float below) {
                return (over * share + below * under.a * (1 - share)) / alpha;
            };
            image.set(x, y, {mix(color.r, under.r), mix(color.g, under.g), mix(color.b, under.b), alpha});
        }
    }
}

// The colour of a fill or stroke with its opacities worked in, or nothing where it is not to be
// painted. The fallback stands in for a missing attribute.
std::optional<Color> paint(const Attributes& attributes, std::string_view name, std::string_view fallback) {
    const auto at = attributes.find(name);
    std::string text = at == attributes.end() ? std::string(fallback) : at->second;
    if (text == "none" || text.empty()) return {};
    if (text == "black") text = "#000000";
    // Short form, each digit doubled: "#f80" becomes "#ff8800".
    if (text.size() == 4 && text[0] == '#') text = {'#', text[1], text[1], text[2], text[2], text[3], text[3]};
    Color color = Color::hex(text);  // also "white" and "currentColor": icons are tinted where they are shown
    color.a *= number_of(attributes, std::string(name) + "-opacity", 1) * number_of(attributes, "opacity", 1);
    return color;
}

}  // namespace

// Use the picture only when this returns ok: a tag without its end is reported as corrupt after
// earlier shapes may have been drawn.
Error draw_svg(const Bytes& file, int height, Image& out) {
    const std::string_view text(reinterpret_cast<const char*>(file.data()), file.size());
    // The bottom entry is never popped, so back() is valid even with surplus closing tags.
    std::vector<Attributes> inherited{{}};
    out = {};
    Vec2 origin(0.0f), size(0.0f);
    float scale = 1;
    for (size_t at = text.find('<'); at != std::string_view::npos; at = text.find('<', at + 1)) {
        if (text.substr(at).starts_with("<!--")) {
            at = text.find("-->", at);
            if (at == std::string_view::npos) break;
            continue;
        }
        const size_t end = text.find('>', at);
        if (end == std::string_view::npos) return Error::corrupt;
        std::string_view tag = text.substr(at + 1, end - at - 1);
        if (tag.starts_with('/')) {
            if (inherited.size() > 1 && (tag == "/g" || tag == "/svg")) inherited.pop_back();
            continue;
        }
        const std::string kind(tag.substr(0, tag.find_first_of(" \t\r\n/")));
        Attributes attributes = inherited.back(), own;
        for (size_t equals = tag.find('='); equals != std::string_view::npos; equals = tag.find('=')) {
            const size_t open = tag.find_first_of("\"'", equals);
            const size_t close = open == std::string_view::npos ? open : tag.find(tag[open], open + 1);
            if (close == std::string_view::npos) break;
            std::string_view name = tag.substr(0, equals);
            // The name is the last word before the equals sign. Without a blank, npos + 1 wraps to
            // 0 and nothing is cut.
            name.remove_prefix(std::min(name.size(), name.find_last_of(" \t\r\n") + 1));
            attributes.insert_or_assign(std::string(name), std::string(tag.substr(open + 1, close - open - 1)));
            tag.remove_prefix(close + 1);
        }
        if (kind == "svg") {
            size = {number_of(attributes, "width"), number_of(attributes, "height")};
            // The viewBox replaces width and height. "0 0 24 24" at a height of 48 gives a scale
            // of 2; missing numbers count as 0, and a size of 0 is refused below.
            if (const auto box = attributes.find("viewBox"); box != attributes.end()) {
                Reader in(box->second);
                for (float* part : {&origin.x, &origin.y, &size.x, &size.y}) *part = in.number().value_or(0);
            }
            // Bounds the memory that a file can ask for: at most 4096 rows, and a width of about
            // 64 times the height.
            if (size.x <= 0 || size.y <= 0 || size.x > size.y * 64 || height <= 0 || height > 4096)
                return Error::corrupt;
            scale = float(height) / size.y;
            out = Image(std::max(int(std::lround(size.x * scale)), 1), height, {1, 1, 1, 0});
        }
        // A tag that closes itself has no closing tag to pop its entry, so it must not push one.
        if ((kind == "g" || kind == "svg") && !text.substr(0, end).ends_with('/')) {
            // Only these are handed down; otherwise the svg tag's own width, say, would become
            // that of a rect without one. Values from outer groups are already merged in, so they
            // reach deeper levels too.
            for (const char* name : {"fill", "stroke", "stroke-width", "fill-rule", "opacity"}) {
                if (const auto found = attributes.find(name); found != attributes.end()) own.insert(*found);
            }
            inherited.push_back(own);
            continue;
        }
        if (out.empty() || size.x <= 0) continue;
        std::vector<Line> lines = lines_of(kind, attributes);
        for (Line& line : lines) {
            for (Vec2& point : line) point = (point - origin) * scale;
        }
        const auto rule = attributes.find("fill-rule");
        if (const auto color = paint(attributes, "fill", "black"); color && kind != "line") {
            fill(out, lines, rule != attributes.end() && rule->second == "evenodd", *color);
        }
        // After the fill, so that the stroke lies on top. The points are in pixels by now, so the
        // width has to be scaled as well.
        if (const auto color = paint(attributes, "stroke", "none"))
            fill(out, stroked(lines, number_of(attributes, "stroke-width", 1) * scale), false, *color);
    }
    return size.x > 0 ? Error::ok : Error::corrupt;
}

}  // namespace engine
