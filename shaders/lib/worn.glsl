// The vertex stage of everything on a player's body, and what its surfaces have in common.
#include "lib/frame.glsl"

#ifdef VERTEX
out vec3 place;
out vec3 side;
out vec4 along;
out vec2 uv;
out vec3 rest;

void main() {
    Placed v = placed_vertex();
    place = v.place;
    side = v.normal;
    along = v.tangent;
    uv = mesh_uv;
    rest = position;
    gl_Position = view_projection * vec4(place, 1.0);
}
#endif

#ifdef FRAGMENT
in vec3 place;
in vec3 side;
in vec4 along;
in vec2 uv;
in vec3 rest;                    // m, on the body before it was posed: what is drawn by it moves with the body
out vec4 pixel_colour;

float lattice(ivec3 p) {
    uint h = uint(p.x) * 0x8da6b343u + uint(p.y) * 0xd8163841u + uint(p.z) * 0xcb1ab31fu;
    h = (h ^ (h >> 15)) * 0x2c1b3c6du;
    return float((h ^ (h >> 13)) & 0xffffu) / 65535.0;
}

// Soft spots of one unit, 0..1.
float noise(vec3 p) {
    ivec3 i = ivec3(floor(p));
    vec3 w = fract(p);
    w = w * w * (3.0 - 2.0 * w);
    vec4 low = vec4(lattice(i), lattice(i + ivec3(1, 0, 0)), lattice(i + ivec3(0, 1, 0)), lattice(i + ivec3(1, 1, 0)));
    vec4 high = vec4(lattice(i + ivec3(0, 0, 1)), lattice(i + ivec3(1, 0, 1)),
                     lattice(i + ivec3(0, 1, 1)), lattice(i + ivec3(1, 1, 1)));
    vec4 layer = mix(low, high, w.z);
    vec2 row = mix(layer.xy, layer.zw, w.y);
    return mix(row.x, row.y, w.x);
}

// 1 where a detail of this size (m) is well seen, 0 where it is smaller than a pixel.
float seen(float size) {
    return 1.0 - smoothstep(0.25, 0.7, length(fwidth(rest)) / size);
}

// The normal of a surface that rises by `height` (m), which may change from pixel to pixel.
vec3 raised(vec3 normal, float height) {
    vec3 x = dFdx(place), y = dFdy(place);
    vec3 rx = cross(y, normal), ry = cross(normal, x);
    float area = dot(x, rx);
    return normalize(abs(area) * normal - sign(area) * (dFdx(height) * rx + dFdy(height) * ry));
}

// Worn cloth is never quite smooth: shallow drapes hang between its folds, so deep (m).
vec3 draped(vec3 normal, float depth) {
    vec3 hung = rest + 0.05 * noise(rest * 9.0);
    float drape = noise(hung * vec3(30.0, 9.0, 30.0)) + 0.3 * noise(hung * vec3(75.0, 30.0, 75.0));
    return raised(normal, drape * depth);
}

// Light hardly reaches down the side of a fold: they are seen in the shade, too.
float openness(vec3 normal) {
    return 0.75 + 0.25 * pow(max(dot(normal, normalize(side)), 0.0), 4.0);
}

// Cloth: matt and never quite even, with a faint bright rim where loose fibres catch the light.
vec3 cloth(vec3 albedo, vec3 normal) {
    float near = seen(0.0008);
    if (near > 0.0) albedo *= 1.0 + (noise(rest * 1250.0) - 0.5) * 0.3 * near;
    float rim = 1.0 - abs(dot(normal, to_viewer(place)));
    vec3 fibres = albedo * (ambient_light(normal) + sun_light.rgb * 0.25) * (rim * rim * rim * 0.22);
    return with_fog(lit(albedo, 0.95, 0.0, 0.25, vec3(0.08), normal, place) + fibres, place);
}
#endif
