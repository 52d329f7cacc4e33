// Dark hair in strands, with a soft band of light across them.
#include "lib/worn.glsl"

#ifdef FRAGMENT
uniform sampler2D grain_tex;
uniform vec3 tint;               // default 0.0097 0.0097 0.008

void main() {
    float strand = texture(grain_tex, uv * vec2(9.0, 0.6)).r - 0.5;
    vec3 normal = normalize(side);
    vec3 viewer = to_viewer(place);
    // The band lies where the strands mirror the sun, and wanders from strand to strand.
    vec3 way = normalize(cross(normal, vec3(1.0, 0.0, 0.02)));
    float off = dot(way, normalize(viewer + sun_direction.xyz)) + strand * 0.25;
    float band = pow(max(1.0 - off * off, 0.0), 24.0) * max(dot(normal, sun_direction.xyz), 0.0);
    vec3 colour = lit(tint * (1.0 + strand * 1.1), 0.62, 0.0, 0.4, normal, place);
    colour += sun_light.rgb * (band * sun_reach(place, normal)) * (tint * 1.5 + 0.012);
    pixel_colour = vec4(with_fog(colour, place), 1.0);
}
#endif
