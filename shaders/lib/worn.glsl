// The vertex stage of everything on a player's body.
#include "lib/frame.glsl"

#ifdef VERTEX
out vec3 place;
out vec3 side;
out vec4 along;
out vec2 uv;

void main() {
    Placed v = placed_vertex();
    place = v.place;
    side = v.normal;
    along = v.tangent;
    uv = mesh_uv;
    gl_Position = view_projection * vec4(place, 1.0);
}
#endif

#ifdef FRAGMENT
in vec3 place;
in vec3 side;
in vec4 along;
in vec2 uv;
out vec4 pixel_colour;

// Cloth: matt, with a faint bright rim where loose fibres catch the light.
vec3 cloth(vec3 albedo, vec3 normal) {
    float rim = 1.0 - abs(dot(normal, to_viewer(place)));
    vec3 fibres = albedo * (ambient_light(normal) + sun_light.rgb * 0.25) * (rim * rim * rim * 0.22);
    return with_fog(lit(albedo, 0.95, 0.0, 0.25, vec3(0.08), normal, place) + fibres, place);
}
#endif
