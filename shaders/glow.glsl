// One step of the glow's pyramid: takes out what is bright, halves it, or spreads a smaller level over a larger one.
#include "lib/whole_picture.glsl"

#ifdef FRAGMENT
uniform sampler2D picture;
uniform vec4 picture_part;       // scale to the part of the texture in use, its last texel's middle
uniform vec2 texel;
uniform vec4 bright;             // threshold, share of all light, exposure; w: 1 when taking out
in vec2 at;
out vec4 pixel_colour;

vec3 read(vec2 off) {
    vec3 c = texture(picture, clamp(at * picture_part.xy + off * texel, vec2(0.0), picture_part.zw)).rgb;
    if (bright.w < 0.5) return c;
    c = min(c * bright.z, vec3(16.0));
    float level = max(c.r, max(c.g, c.b));
    return c * max(max(level - bright.x, 0.0) / max(level, 1e-4), bright.y);
}

void main() {
    vec3 sum = read(vec2(-1.0, -1.0)) + read(vec2(1.0, -1.0)) + read(vec2(-1.0, 1.0)) + read(vec2(1.0, 1.0));
    pixel_colour = vec4(sum * 0.25, 1.0);
}
#endif
