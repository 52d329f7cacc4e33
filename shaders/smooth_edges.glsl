// Fast anti-aliasing over display values: blurs along strong edges of brightness, and only there.
#include "lib/whole_picture.glsl"

#ifdef FRAGMENT
uniform sampler2D picture;
uniform vec4 picture_part;       // scale to the part of the texture in use, its last texel's middle
uniform vec2 texel;
in vec2 at;
out vec4 pixel_colour;

vec4 read(vec2 off) {
    return texture(picture, clamp(at * picture_part.xy + off * texel, vec2(0.0), picture_part.zw));
}
// Alpha counts too: the rim of a figure on clear ground is an edge.
float level(vec4 c) {
    return dot(c.rgb, vec3(0.299, 0.587, 0.114)) + c.a * 0.5;
}

void main() {
    vec4 here = read(vec2(0.0));
    float middle = level(here);
    float nw = level(read(vec2(-1.0, -1.0))), ne = level(read(vec2(1.0, -1.0)));
    float sw = level(read(vec2(-1.0, 1.0))), se = level(read(vec2(1.0, 1.0)));
    float low = min(middle, min(min(nw, ne), min(sw, se))), high = max(middle, max(max(nw, ne), max(sw, se)));
    if (high - low < max(0.05, high * 0.11)) {
        pixel_colour = here;
        return;
    }
    vec2 along = vec2(sw + se - nw - ne, nw + sw - ne - se);
    float damp = max((nw + ne + sw + se) * 0.03, 0.008);
    along = clamp(along / (min(abs(along.x), abs(along.y)) + damp), -6.0, 6.0);
    vec4 near = 0.5 * (read(along * -0.1667) + read(along * 0.1667));
    vec4 wide = near * 0.5 + 0.25 * (read(along * -0.5) + read(along * 0.5));
    float found = level(wide);
    pixel_colour = found < low || found > high ? near : wide;
}
#endif
