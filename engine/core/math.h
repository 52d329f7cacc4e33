// Vectors, turns and frames for the whole program. Right-handed, y up, metres, radians; things look along their own -z.
// Stateless; GLM does the arithmetic, this page fixes the conventions.
#pragma once

#include <cmath>
#include <cstdint>
#include <numbers>

#include <glm/glm.hpp>
#include <glm/gtc/quaternion.hpp>

namespace engine {

using Vec2 = glm::vec2;
using Vec3 = glm::vec3;
using Vec4 = glm::vec4;
using IVec2 = glm::ivec2;
using DVec2 = glm::dvec2;
using DVec3 = glm::dvec3;
using Quat = glm::quat;   // printed and stored as x, y, z, w
using Basis = glm::mat3;  // columns are the images of x, y, z

inline constexpr double PI = std::numbers::pi;
inline constexpr double TAU = 2.0 * std::numbers::pi;

template <class T> constexpr T clamp(T value, T low, T high) {
    return value < low ? low : (value > high ? high : value);
}
constexpr double lerp(double a, double b, double t) { return a + (b - a) * t; }
inline Vec3 lerp(const Vec3& a, const Vec3& b, double t) { return a + (b - a) * float(t); }
inline Vec2 lerp(const Vec2& a, const Vec2& b, double t) { return a + (b - a) * float(t); }
inline DVec3 lerp(const DVec3& a, const DVec3& b, double t) { return a + (b - a) * t; }

// 3s^2 - 2s^3 of the clamped fraction. Also falls (a > b); a == b is a step.
double smoothstep(double a, double b, double x);
// Towards the target by at most step; never past it.
double move_toward(double from, double to, double step);
Vec2 move_toward(const Vec2& from, const Vec2& to, double step);
Vec3 move_toward(const Vec3& from, const Vec3& to, double step);
// Into [-pi, pi).
double wrap_angle(double angle);
// Non-negative remainder.
double positive_mod(double value, double period);
double lerp_angle(double from, double to, double t);
double move_toward_angle(double from, double to, double step);
// Share of the way covered in dt by an exponential approach of the given rate: 1 - e^(-rate dt).
double ease_fraction(double rate, double dt);
// Halves away from zero.
double round_half_away(double value);
// Whole number cut towards zero; out-of-range and not-finite values are clamped first.
int64_t to_int(double value);

bool is_finite(const Vec3& v);
bool is_finite(const DVec3& v);
Vec2 limit_length(const Vec2& v, double limit);
Vec3 limit_length(const Vec3& v, double limit);
// Unit vector, or the fallback where v has no length.
Vec3 normalized_or(const Vec3& v, const Vec3& fallback);
// v without its part along the (unit) normal.
Vec3 slide(const Vec3& v, const Vec3& normal);

// A triple of turns is (pitch about x, yaw about y, roll about z); the basis is yaw * pitch * roll, roll first.
Basis basis_from_euler(const Vec3& pitch_yaw_roll);
Vec3 euler_from_basis(const Basis& basis);
Basis turn_x(double angle);
Basis turn_y(double angle);  // turns -z towards -x
Basis turn_z(double angle);
Basis turn_about(const Vec3& unit_axis, double angle);
// The yaw whose -z looks along the ground direction (x, z).
inline double yaw_of(double x, double z) { return std::atan2(-x, -z); }

Basis orthonormalized(const Basis& basis);
// Unit quaternion of the orthonormalised basis. A mirrored basis has none: its x column is turned round first.
Quat quat_of(const Basis& basis);
Basis basis_of(const Quat& q);
// Shorter way round; the weight is not clamped.
Quat slerp(const Quat& a, const Quat& b, double t);
// Great circle between unit directions. Opposite directions go round any perpendicular axis.
Vec3 slerp(const Vec3& a, const Vec3& b, double t);
// Shortest turn that brings unit u onto unit v. For opposites, half a turn about any perpendicular axis.
Quat shortest_arc(const Vec3& u, const Vec3& v);
// Any unit vector perpendicular to v.
Vec3 any_perpendicular(const Vec3& v);

// Full affine frame: basis and origin. May scale and mirror.
struct Transform {
    Basis basis{1.0f};
    Vec3 origin{0.0f};

    Transform() = default;
    Transform(const Basis& b, const Vec3& o) : basis(b), origin(o) {}
    explicit Transform(const Vec3& o) : origin(o) {}
    Transform(const Quat& q, const Vec3& o) : basis(basis_of(q)), origin(o) {}

    Transform operator*(const Transform& child) const { return {basis * child.basis, basis * child.origin + origin}; }
    Vec3 operator*(const Vec3& point) const { return basis * point + origin; }
    bool operator==(const Transform&) const = default;

    Transform inverse() const;  // of any invertible frame
    Transform orthonormalized() const { return {engine::orthonormalized(basis), origin}; }
    bool mirrored() const { return glm::determinant(basis) < 0.0f; }
    glm::mat4 matrix() const;
    // At eye, -z towards the target.
    static Transform looking_at(const Vec3& eye, const Vec3& target, const Vec3& up = {0, 1, 0});
};
// Origin straight, rotation on the shorter arc, scale straight.
Transform interpolate(const Transform& a, const Transform& b, double t);

struct Aabb {
    Vec3 low{0.0f}, high{0.0f};
    static Aabb empty();
    bool is_empty() const { return low.x > high.x; }
    void add(const Vec3& point);
    void merge(const Aabb& other);
    Aabb grown(float by) const { return {low - by, high + by}; }
    Vec3 size() const { return high - low; }
    Vec3 centre() const { return (low + high) * 0.5f; }
    Aabb transformed(const Transform& by) const;
};

// Two-dimensional rectangle, y down.
struct Rect {
    Vec2 position{0.0f}, size{0.0f};
    Rect() = default;
    Rect(float x, float y, float w, float h) : position(x, y), size(w, h) {}
    Rect(const Vec2& p, const Vec2& s) : position(p), size(s) {}
    Vec2 end() const { return position + size; }
    Vec2 centre() const { return position + size * 0.5f; }
    bool has_area() const { return size.x > 0 && size.y > 0; }
    bool contains(const Vec2& p) const;
    Rect grown(float by) const { return {position - by, size + 2.0f * by}; }
    Rect merged(const Rect& other) const;
    Rect intersected(const Rect& other) const;  // no area where they do not meet
    bool operator==(const Rect&) const = default;
};

}  // namespace engine
