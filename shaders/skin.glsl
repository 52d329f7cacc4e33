// Skin: light creeps a little round its forms, reddest last; a faint sheen.
#include "lib/worn.glsl"

#ifdef FRAGMENT
uniform sampler2D albedo_tex;
uniform vec3 tint;               // default 1 1 1

void main() {
    vec3 albedo = texture(albedo_tex, uv).rgb * tint;
    vec3 normal = normalize(side);
    vec3 colour = lit(albedo, 0.5, 0.0, 0.4, vec3(0.17, 0.09, 0.06), normal, place);
    pixel_colour = vec4(with_fog(colour, place), 1.0);
}
#endif
