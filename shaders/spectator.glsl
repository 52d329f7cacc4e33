// Someone far off in the stands, on an upright sheet of metres from the tread that he sits on. His outline is never
// sharper than a pixel: thousands of such small people would glitter as the eye moves.
#include "lib/frame.glsl"

#ifdef VERTEX
out vec3 place;
out vec3 side;
out vec3 across;
out vec2 at;
out vec3 shirt;

void main() {
    Placed v = placed_vertex();
    place = v.place;
    side = v.normal;
    across = v.tangent.xyz;
    at = position.xy;
    shirt = vertex_tint().rgb;
    gl_Position = view_projection * vec4(place, 1.0);
}
#endif

#ifdef FRAGMENT
uniform vec3 skin;
uniform vec3 hair;
uniform vec3 trousers;
in vec3 place;
in vec3 side;
in vec3 across;
in vec2 at;
in vec3 shirt;
out vec4 pixel_colour;

void main() {
    float pixel = 1.5 * max(length(vec2(dFdx(at.x), dFdy(at.x))), length(vec2(dFdx(at.y), dFdy(at.y))));
    // Metres beyond the outlines of shoulders and trunk, and of the head.
    vec2 trunk = abs(at - vec2(0.0, 0.8)) - vec2(0.09 - 0.05 * smoothstep(0.9, 1.1, at.y), 0.18);
    float off_trunk = length(max(trunk, vec2(0.0))) - 0.13;
    float off_head = (length((at - vec2(0.0, 1.23)) * vec2(1.2, 1.0)) - 0.14);
    float covered = clamp(0.5 - min(off_trunk, off_head) / pixel, 0.0, 1.0);
    if (covered <= 0.0) discard;

    vec3 worn = mix(trousers, shirt, clamp(0.5 + (at.y - 0.62) / pixel, 0.0, 1.0));
    vec3 head = mix(skin, hair, clamp(0.5 + (at.y - 1.26) / pixel, 0.0, 1.0));
    vec3 albedo = mix(worn, head, clamp(0.5 + (at.y - 1.1) / pixel, 0.0, 1.0));
    // Little light comes down between the seats, and further off they take a share of each pixel.
    albedo *= mix(0.25, 1.0, smoothstep(0.5, 1.0, at.y)) * mix(1.0, 0.72, smoothstep(0.12, 0.22, pixel));
    vec3 normal = normalize(side + across * (at.x * 3.5) + vec3(0.0, 0.35, 0.0));
    pixel_colour = vec4(lit_surface(albedo, 0.98, 0.0, normal, place), covered * object[3].x);
}
#endif
