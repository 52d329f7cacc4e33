/*
 * Arithmetic for vectors, angles, rotations, transforms and boxes on top of glm. Rotations go
 * between matrices, quaternions and Euler angles in radians; a Basis passes through
 * orthonormalized() on its way to the other two, which takes out scale and skew. interpolate()
 * builds on that by blending size, turn and place apart. Where a direction may vanish,
 * normalized_or() and any_perpendicular() give a substitute instead of a division by zero.
 */
#include "engine/core/math.h"

#include <algorithm>
#include <limits>

namespace engine {

double smoothstep(double a, double b, double x) {
    // Equal edges make a plain step instead of a division by zero. Edges in falling order work
    // too: from 1 to 0, an x of 0.25 gives s = 0.75 and about 0.84.
    if (a == b) return x < a ? 0.0 : 1.0;
    const double s = clamp((x - a) / (b - a), 0.0, 1.0);
    return s * s * (3.0 - 2.0 * s);
}

double move_toward(double from, double to, double step) {
    return std::abs(to - from) <= step ? to : from + std::copysign(step, to - from);
}

template <class V> static V vector_toward(const V& from, const V& to, double step) {
    const V way = to - from;
    const float length = glm::length(way);
    // Within reach it lands exactly on the target and never passes it.
    return length <= step || length == 0.0f ? to : from + way * float(step / length);
}
Vec2 move_toward(const Vec2& from, const Vec2& to, double step) { return vector_toward(from, to, step); }
Vec3 move_toward(const Vec3& from, const Vec3& to, double step) { return vector_toward(from, to, step); }

double positive_mod(double value, double period) {
    const double rest = std::fmod(value, period);
    // fmod keeps the sign of the value: -1 with a period of 4 leaves -1, which becomes 3. The
    // period must be positive.
    return rest < 0.0 ? rest + period : rest;
}

double wrap_angle(double angle) {
    const double wrapped = positive_mod(angle + PI, TAU) - PI;
    // Adding the period to a tiny negative rest can round up to the period itself; that would give
    // PI, which belongs to the range as -PI.
    return wrapped >= PI ? -PI : wrapped;
}

// Goes the short way round: from 3 to -3 is about +0.28, not -6. The result isn't wrapped, so it
// may end at 3.28.
double lerp_angle(double from, double to, double t) { return from + wrap_angle(to - from) * t; }

double move_toward_angle(double from, double to, double step) {
    return from + clamp(wrap_angle(to - from), -step, step);
}

// Makes easing independent of the frame rate: two steps of dt / 2 leave the same remainder as one
// of dt. A rate of 10 over 0.1 s covers about 0.63 of the way.
double ease_fraction(double rate, double dt) { return 1.0 - std::exp(-rate * dt); }

double round_half_away(double value) { return std::round(value); }

int64_t to_int(double value) {
    // Converting NaN or a number out of range to an integer is undefined, so both are dealt with
    // before the cast.
    if (std::isnan(value)) return 0;
    constexpr double limit = 9.2233720368547748e18;  // largest double below 2^63
    return int64_t(clamp(value, -limit, limit));
}

bool is_finite(const Vec3& v) { return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z); }
bool is_finite(const DVec3& v) { return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z); }

template <class V> static V vector_limited(const V& v, double limit) {
    const float length = glm::length(v);
    return length > limit && length > 0.0f ? v * float(limit / length) : v;
}
Vec2 limit_length(const Vec2& v, double limit) { return vector_limited(v, limit); }
Vec3 limit_length(const Vec3& v, double limit) { return vector_limited(v, limit); }

Vec3 normalized_or(const Vec3& v, const Vec3& fallback) {
    const float length = glm::length(v);
    return length > 1e-9f ? v / length : fallback;
}

// The normal must have length 1: (1, -2, 0) along a floor with normal (0, 1, 0) leaves (1, 0, 0).
Vec3 slide(const Vec3& v, const Vec3& normal) { return v - normal * glm::dot(v, normal); }

Basis turn_about(const Vec3& unit_axis, double angle) {
    return glm::mat3_cast(glm::angleAxis(float(angle), unit_axis));
}

// The three vectors are columns, the places where the axes end up: a quarter turn takes y to z and
// z to -y.
Basis turn_x(double angle) {
    const float c = float(std::cos(angle)), s = float(std::sin(angle));
    return {Vec3(1, 0, 0), Vec3(0, c, s), Vec3(0, -s, c)};
}
Basis turn_y(double angle) {
    const float c = float(std::cos(angle)), s = float(std::sin(angle));
    return {Vec3(c, 0, -s), Vec3(0, 1, 0), Vec3(s, 0, c)};
}
Basis turn_z(double angle) {
    const float c = float(std::cos(angle)), s = float(std::sin(angle));
    return {Vec3(c, s, 0), Vec3(-s, c, 0), Vec3(0, 0, 1)};
}

// Applied from right to left: roll about z, then pitch about x, then yaw about y.
// euler_from_basis() reads its angles from this very order, so the two must change together.
Basis basis_from_euler(const Vec3& e) { return turn_y(e.y) * turn_x(e.x) * turn_z(e.z); }

Vec3 euler_from_basis(const Basis& basis) {
    const Basis m = orthonormalized(basis);
    const float sine = clamp(-m[2].y, -1.0f, 1.0f);
    if (std::abs(sine) > 0.999999f) {  // looking straight up or down: all turn is yaw
        return {std::copysign(float(PI / 2), sine), std::atan2(-m[0].z, m[0].x), 0.0f};
    }
    return {std::asin(sine), std::atan2(m[2].x, m[2].z), std::atan2(m[0].y, m[1].y)};
}

Basis orthonormalized(const Basis& b) {
    const Vec3 x = normalized_or(b[0], {1, 0, 0});
    // y loses its share along x, so x keeps its direction and y gives way.
    const Vec3 y = normalized_or(b[1] - x * glm::dot(x, b[1]), any_perpendicular(x));
    const Vec3 z = glm::cross(x, y);
    // The cross product is right-handed; turning it to the side of the old z keeps a mirrored
    // basis mirrored.
    return {x, y, glm::dot(z, b[2]) < 0.0f ? -z : z};
}

Quat quat_of(const Basis& basis) {
    Basis m = orthonormalized(basis);
    // A quaternion can't hold a mirroring, so the first axis is flipped. interpolate() flips the
    // same one back.
    if (glm::determinant(m) < 0.0f) m[0] = -m[0];
    return glm::normalize(glm::quat_cast(m));
}

Basis basis_of(const Quat& q) { return glm::mat3_cast(q); }

Quat slerp(const Quat& a, const Quat& b, double t) {
    float cosine = glm::dot(a, b);
    // q and -q are the same rotation; the one nearer to a gives the shorter way.
    const Quat end = cosine < 0.0f ? -b : b;
    cosine = std::min(std::abs(cosine), 1.0f);
    // For nearly equal rotations the sine below goes to zero, and a straight blend is as good.
    if (cosine > 0.9995f) return glm::normalize(a * float(1.0 - t) + end * float(t));
    const double angle = std::acos(double(cosine)), sine = std::sin(angle);
    return glm::normalize(a * float(std::sin((1.0 - t) * angle) / sine) + end * float(std::sin(t * angle) / sine));
}

Vec3 any_perpendicular(const Vec3& v) {
    // Takes an axis that v is clearly not parallel to, or the cross product would vanish: (1, 0,
    // 0) is crossed with y.
    const Vec3 other = std::abs(v.x) < 0.7f * glm::length(v) ? Vec3(1, 0, 0) : Vec3(0, 1, 0);
    return normalized_or(glm::cross(v, other), {0, 0, 1});
}

Vec3 slerp(const Vec3& a, const Vec3& b, double t) {
    const float cosine = clamp(glm::dot(a, b), -1.0f, 1.0f);
    if (cosine > 0.9999f) return normalized_or(lerp(a, b, t), a);
    // Opposite vectors span no plane, so any axis across them serves for the half turn. Both
    // inputs must have length 1.
    const Vec3 axis = cosine < -0.9999f ? any_perpendicular(a) : glm::normalize(glm::cross(a, b));
    return turn_about(axis, std::acos(double(cosine)) * t) * a;
}

Quat shortest_arc(const Vec3& u, const Vec3& v) {
    const float cosine = glm::dot(u, v);
    if (cosine < -0.99999f) return glm::angleAxis(float(PI), any_perpendicular(u));
    const Vec3 axis = glm::cross(u, v);
    // 1 + cos and sin of the full angle, normalized, are cos and sin of its half: at 90 degrees
    // (1, 1) becomes those of 45. For opposite vectors both are zero, hence the case above.
    return glm::normalize(Quat(1.0f + cosine, axis.x, axis.y, axis.z));
}

Transform Transform::inverse() const {
    // A full inverse, since the basis may hold scale; it must not be flat.
    const Basis back = glm::inverse(basis);
    return {back, -(back * origin)};
}

glm::mat4 Transform::matrix() const {
    glm::mat4 m(basis);
    m[3] = Vec4(origin, 1.0f);
    return m;
}

Transform Transform::looking_at(const Vec3& eye, const Vec3& target, const Vec3& up) {
    // z points from the target back to the eye, so the view goes along -z.
    const Vec3 z = normalized_or(eye - target, {0, 0, 1});
    Vec3 x = glm::cross(up, z);
    x = glm::length(x) < 1e-6f ? any_perpendicular(z) : glm::normalize(x);
    return {Basis(x, glm::cross(z, x), z), eye};
}

Transform interpolate(const Transform& a, const Transform& b, double t) {
    const auto scale = [](const Basis& m) { return Vec3(glm::length(m[0]), glm::length(m[1]), glm::length(m[2])); };
    const Vec3 size = lerp(scale(a.basis), scale(b.basis), t);
    Basis turned = basis_of(slerp(quat_of(a.basis), quat_of(b.basis), t));
    // The mirroring is taken from b for the whole way, since sizes and turn can't express it.
    if (b.mirrored()) turned[0] = -turned[0];
    return {Basis(turned[0] * size.x, turned[1] * size.y, turned[2] * size.z), lerp(a.origin, b.origin, t)};
}

Aabb Aabb::empty() {
    // Inside out on purpose: the first point added becomes both corners.
    const float far = std::numeric_limits<float>::max();
    return {Vec3(far), Vec3(-far)};
}
void Aabb::add(const Vec3& point) {
    low = glm::min(low, point);
    high = glm::max(high, point);
}
void Aabb::merge(const Aabb& other) {
    // The corners of an empty box are the extremes of float and would blow this one up.
    if (other.is_empty()) return;
    add(other.low);
    add(other.high);
}
Aabb Aabb::transformed(const Transform& by) const {
    if (is_empty()) return *this;
    const Vec3 middle = by * centre(), half = size() * 0.5f;
    // Absolute columns give the farthest reach of a corner along each axis: half sizes (2, 1, 0)
    // after a quarter turn about z reach (1, 2, 0).
    const Vec3 reach = glm::abs(by.basis[0]) * half.x + glm::abs(by.basis[1]) * half.y + glm::abs(by.basis[2]) * half.z;
    return {middle - reach, middle + reach};
}

bool Rect::contains(const Vec2& p) const {
    // The far edges are left out, so a point on the border between two neighbours belongs to one
    // of them.
    return p.x >= position.x && p.y >= position.y && p.x < position.x + size.x && p.y < position.y + size.y;
}
Rect Rect::merged(const Rect& other) const {
    const Vec2 low = glm::min(position, other.position);
    return {low, glm::max(end(), other.end()) - low};
}
Rect Rect::intersected(const Rect& other) const {
    const Vec2 low = glm::max(position, other.position);
    // Rectangles that don't meet give a size of zero, never a negative one.
    return {low, glm::max(glm::min(end(), other.end()) - low, Vec2(0.0f))};
}

}  // namespace engine
