// Smooths the stairs of slanted edges in display values, each by the length of its steps. Level and upright edges,
// their corners and small squares stay as sharp as they were drawn. Picture and result have the same size.
#include "lib/whole_picture.glsl"

#ifdef FRAGMENT
uniform sampler2D picture;
uniform vec4 picture_part;       // scale to the part of the texture in use, its last texel's middle
uniform vec2 texel;
in vec2 at;
out vec4 pixel_colour;

const int REACH = 12;            // pixels that are searched for the end of a step

vec4 read(vec2 off) {
    return texture(picture, clamp(at * picture_part.xy + off * texel, vec2(0.0), picture_part.zw));
}
// Alpha counts too: the rim of a figure on clear ground is an edge.
float level(vec2 off) {
    vec4 c = read(off);
    return dot(c.rgb, vec3(0.299, 0.587, 0.114)) + c.a * 0.5;
}

// An edge lies between this pixel and the one beside it. How many pixels on does it leave its row, and does it go on in
// this pixel's own row, so that the other side takes a part of it? A corner goes on in neither.
vec2 end_of_step(vec2 beside, vec2 along, float here, float there) {
    for (int i = 1; i <= REACH; ++i) {
        float mine = level(along * float(i)), other = level(along * float(i) + beside);
        if (abs(other - mine - there + here) < abs(there - here) * 0.5) continue;
        float behind = level(along * float(i) - beside), middle = (here + there) * 0.5;
        bool taken = (mine - middle) * (there - middle) > 0.0 && (behind - middle) * (here - middle) > 0.0;
        return vec2(float(i), taken ? 1.0 : 0.0);
    }
    return vec2(float(REACH + 1), 0.0);
}

// The share of this pixel that a straight edge through the middles of its steps gives to the other side.
float share_beyond(vec2 beside, vec2 along, float here, float there) {
    vec2 one = end_of_step(beside, along, here, there), other = end_of_step(beside, -along, here, there);
    float steps = one.x + other.x - 1.0, from = steps;
    if (one.y > 0.0) from = one.x - 1.0;
    if (other.y > 0.0) from = min(from, other.x - 1.0);
    float to = clamp(steps * 0.5, from, from + 1.0);
    return (to - from) * (0.5 - (to + from) * 0.5 / steps);
}

void main() {
    vec4 colour = read(vec2(0.0));
    float here = level(vec2(0.0));
    float n = level(vec2(0.0, -1.0)), s = level(vec2(0.0, 1.0)), w = level(vec2(-1.0, 0.0)), e = level(vec2(1.0, 0.0));
    float low = min(min(n, s), min(w, e)), high = max(max(n, s), max(w, e));
    float least = max(0.05, max(high, here) * 0.11);
    pixel_colour = colour;
    if (max(high, here) - min(low, here) < least) return;

    float nw = level(vec2(-1.0, -1.0)), ne = level(vec2(1.0, -1.0));
    float sw = level(vec2(-1.0, 1.0)), se = level(vec2(1.0, 1.0));
    low = min(low, min(min(nw, ne), min(sw, se))), high = max(high, max(max(nw, ne), max(sw, se)));
    if (here > high + least || here < low - least) {
        // A speck smaller than a pixel, which would come and go with each move of the eye.
        vec4 around = read(vec2(0.0, -1.0)) + read(vec2(0.0, 1.0)) + read(vec2(-1.0, 0.0)) + read(vec2(1.0, 0.0));
        pixel_colour = mix(colour, around * 0.25, 0.85);
        return;
    }
    float level_edge = abs(nw + sw - 2.0 * w) + 2.0 * abs(n + s - 2.0 * here) + abs(ne + se - 2.0 * e);
    float upright_edge = abs(nw + ne - 2.0 * n) + 2.0 * abs(w + e - 2.0 * here) + abs(sw + se - 2.0 * s);
    bool upright = upright_edge > level_edge;
    vec2 beside = upright ? vec2(1.0, 0.0) : vec2(0.0, 1.0);
    float before = upright ? w : n, after = upright ? e : s;
    float to_before = abs(before - here) < least ? 0.0 : share_beyond(-beside, beside.yx, here, before);
    float to_after = abs(after - here) < least ? 0.0 : share_beyond(beside, beside.yx, here, after);
    pixel_colour = read(to_before > to_after ? -beside * to_before : beside * to_after);
}
#endif
