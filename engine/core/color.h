// Colours as people write them: display (sRGB) values, alpha apart. The renderer asks for linear light itself.
#pragma once

#include <string_view>

#include "engine/core/math.h"

namespace engine {

// One channel between display values and light; 0..1, may go above.
float to_linear(float display);
float to_display(float linear);

struct Color {
    float r = 1, g = 1, b = 1, a = 1;  // 0..1; tints may be above 1

    constexpr Color() = default;
    constexpr Color(float red, float green, float blue, float alpha = 1.0f) : r(red), g(green), b(blue), a(alpha) {}
    // "#rrggbb" or "#rrggbbaa"; anything else is white.
    static Color hex(std::string_view text);

    constexpr Color with_alpha(float alpha) const { return {r, g, b, alpha}; }
    constexpr Color darkened(float by) const { return {r * (1 - by), g * (1 - by), b * (1 - by), a}; }
    constexpr Color lightened(float by) const { return {r + (1 - r) * by, g + (1 - g) * by, b + (1 - b) * by, a}; }
    // Of the stored values, not of light.
    constexpr float luminance() const { return 0.2126f * r + 0.7152f * g + 0.0722f * b; }
    Vec3 linear() const;
    static Color of_linear(const Vec3& light, float alpha = 1.0f);
    Vec4 vec4() const { return {r, g, b, a}; }
    bool operator==(const Color&) const = default;
};
Color lerp(const Color& a, const Color& b, double t);
Color operator*(const Color& a, const Color& b);

}  // namespace engine
