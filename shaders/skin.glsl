// Skin: light creeps a little round its forms, reddest last; pores break its sheen; blood shows through unevenly.
#include "lib/worn.glsl"

#ifdef FRAGMENT
uniform sampler2D albedo_tex;    // at uv
uniform sampler2D form_normal;   // at uv; its third channel: how much light from all around gets in
uniform vec3 tint;               // default 1 1 1

void main() {
    vec3 albedo = texture(albedo_tex, uv, -1.0).rgb * tint;  // a mouth is a thin line
#ifndef FIRST_PERSON
    // From some way off, lips and cheeks need more colour than before one's own eyes: darker and lighter than bare skin
    // alike.
    albedo = pow(albedo, vec3(1.4)) * vec3(1.22, 1.52, 1.83);
#endif
    vec3 form = texture(form_normal, uv).xyz;
    vec3 normal = mapped_normal(vec3(form.xy, 1.0), 1.0, side, along);
    float blood = noise(rest * 45.0) * 0.6 + noise(rest * 130.0) * 0.4 - 0.5;
    albedo *= 1.0 + blood * vec3(0.10, -0.16, -0.20);
    float near = seen(0.0016), sheen = 0.55, relief = 0.0;
    if (near > 0.0) {
        float pores = noise(rest * 620.0), lines = noise(rest * vec3(1500.0, 900.0, 1500.0));
        relief = (pores * 0.00016 + lines * 0.00005) * near;
        albedo *= 1.0 + (pores - 0.5) * 0.10 * near;
        sheen += (pores - 0.5) * 0.5 * near;
    }
    normal = raised(normal, relief);  // which compares neighbours, of whom some may be beyond `near`
    vec3 colour = lit(albedo, 0.6, 0.0, sheen, vec3(0.15, 0.09, 0.07), normal, place);
    vec3 kept_off = vec3(0.58, 0.74, 0.82) * (1.0 - form.z);  // hollows glow: skin lights skin, reddest
    colour -= albedo * kept_off * (ambient_light(normal) + other_light(normal, place));
    pixel_colour = vec4(with_fog(colour, place), 1.0);
}
#endif
