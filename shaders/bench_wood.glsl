// Brown wood in boards, its grain along the longer way of each face.
#include "lib/laid.glsl"

#ifdef FRAGMENT
uniform sampler2D grain_tex;

void main() {
    vec3 normal = normalize(side);
    vec2 across = normalize(vec2(normal.z, -normal.x) + vec2(1e-5, 0.0));
    vec2 uv = abs(normal.y) > 0.7 ? place.xz : vec2(dot(place.xz, across), place.y);
    float fibre = texture(grain_tex, uv * vec2(0.35, 5.0)).r - 0.5;
    float board = texture(grain_tex, vec2(0.13, floor(uv.y / 0.14) * 0.37)).r - 0.5;
    float gap = smoothstep(0.0, 0.03, abs(fract(uv.y / 0.14) - 0.5) - 0.46);
    vec3 albedo = vec3(0.235, 0.125, 0.058) * (1.0 + fibre * 1.3 + board * 0.9) * (1.0 - 0.6 * gap);
    pixel_colour = vec4(lit_surface(albedo, 0.62, 0.0, normal, place), 1.0);
}
#endif
