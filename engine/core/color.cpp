/*
 * Converts colours between hex text, stored display values and linear light. The sRGB curve is
 * applied to red, green and blue but not to alpha, while lerp() and the product work on the stored
 * values as they are.
 */
#include "engine/core/color.h"

#include <charconv>

namespace engine {

Color Color::hex(std::string_view text) {
    if (!text.empty() && text.front() == '#') text.remove_prefix(1);
    uint32_t value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value, 16);
    // Parsing stops at the first character that is no hex digit, so "12345g" is caught by end
    // falling short of the text.
    if (error != std::errc() || end != text.data() + text.size() || (text.size() != 6 && text.size() != 8)) return {};
    // Six digits become opaque: ff8000 turns into ff8000ff, and the same four shifts serve both
    // lengths.
    if (text.size() == 6) value = value << 8 | 0xff;
    const auto part = [value](int shift) { return float(value >> shift & 0xff) / 255.0f; };
    return {part(24), part(16), part(8), part(0)};
}

float to_linear(float c) { return c <= 0.04045f ? c / 12.92f : std::pow((c + 0.055f) / 1.055f, 2.4f); }
float to_display(float c) { return c <= 0.0031308f ? c * 12.92f : 1.055f * std::pow(c, 1 / 2.4f) - 0.055f; }

Vec3 Color::linear() const { return {to_linear(r), to_linear(g), to_linear(b)}; }
Color Color::of_linear(const Vec3& light, float alpha) {
    return {to_display(light.x), to_display(light.y), to_display(light.z), alpha};
}

Color lerp(const Color& a, const Color& b, double t) {
    const Vec4 mixed = a.vec4() + (b.vec4() - a.vec4()) * float(t);
    return {mixed.x, mixed.y, mixed.z, mixed.w};
}
Color operator*(const Color& a, const Color& b) { return {a.r * b.r, a.g * b.g, a.b * b.b, a.a * b.a}; }

}  // namespace engine
