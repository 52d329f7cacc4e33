// Curves through rows of key poses. A row is any struct with a time (s, growing); each column is read in the way that
// suits it. Held before the first and after the last row. Stateless.
#pragma once

#include <algorithm>
#include <span>

#include "engine/core/math.h"

namespace key_table {

using engine::Vec3;

// Rises from 0 to 1 over the first span and falls back over the second.
inline double window(double t, double in_from, double in_to, double out_from, double out_to) {
    return engine::smoothstep(in_from, in_to, t) * (1 - engine::smoothstep(out_from, out_to, t));
}

template <class Row> struct Segment {
    const Row &previous, &from, &to, &following;
    double length, way;  // s, 0..1
};

template <class Row> Segment<Row> segment(std::span<const Row> rows, double time) {
    size_t at = 0;
    while (at + 2 < rows.size() && time > rows[at + 1].time) ++at;
    const Row &from = rows[at], &to = rows[at + 1];
    const double length = to.time - from.time;
    return {rows[at == 0 ? 0 : at - 1], from, to, rows[std::min(at + 2, rows.size() - 1)],
            length, engine::clamp((time - from.time) / length, 0.0, 1.0)};
}

// Eased from key to key.
template <class Row> Vec3 eased(std::span<const Row> rows, double time, Vec3 Row::*column) {
    const Segment<Row> now = segment(rows, time);
    return engine::lerp(now.from.*column, now.to.*column, engine::smoothstep(0, 1, now.way));
}

// One smooth curve through all keys, whatever their distances.
template <class Row> Vec3 smooth(std::span<const Row> rows, double time, Vec3 Row::*column) {
    const Segment<Row> now = segment(rows, time);
    const Vec3 &a = now.from.*column, &b = now.to.*column;
    const double p = now.previous.time - now.from.time, s = now.length, q = now.following.time - now.from.time,
                 t = now.way * s;
    const Vec3 a1 = p == 0 ? now.previous.*column : engine::lerp(now.previous.*column, a, (t - p) / -p);
    const Vec3 a2 = engine::lerp(a, b, t / s);
    const Vec3 a3 = q == s ? now.following.*column : engine::lerp(b, now.following.*column, (t - s) / (q - s));
    return engine::lerp(engine::lerp(a1, a2, (t - p) / (s - p)), engine::lerp(a2, a3, t / q), t / s);
}

// Never swings past a key; read picks one number of a row.
template <class Row, class Read> double steady_number(const Segment<Row>& now, Read read) {
    const double a = read(now.from), b = read(now.to), s = now.length, w = now.way;
    const double slope = (b - a) / s;
    const double before = (a - read(now.previous)) / std::max(0.0001, now.from.time - now.previous.time);
    const double after = (read(now.following) - b) / std::max(0.0001, now.following.time - now.to.time);
    const auto tangent = [&](double outer) { return outer * slope > 0 ? 2 * outer * slope / (outer + slope) : 0.0; };
    const double w2 = w * w, w3 = w2 * w;
    return (2 * w3 - 3 * w2 + 1) * a + (w3 - 2 * w2 + w) * s * tangent(before) + (3 * w2 - 2 * w3) * b +
           (w3 - w2) * s * tangent(after);
}
template <class Row> double steady(std::span<const Row> rows, double time, double Row::*column) {
    return steady_number(segment(rows, time), [&](const Row& row) { return row.*column; });
}
template <class Row> Vec3 steady(std::span<const Row> rows, double time, Vec3 Row::*column) {
    const Segment<Row> now = segment(rows, time);
    const auto part = [&](int axis) {
        return steady_number(now, [&](const Row& row) { return double((row.*column)[axis]); });
    };
    return {part(0), part(1), part(2)};
}

}  // namespace key_table
