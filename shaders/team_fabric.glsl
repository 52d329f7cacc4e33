// Caps, letters and trims in a team's colour.
#include "lib/worn.glsl"

#ifdef FRAGMENT
uniform sampler2D albedo_tex;
uniform vec3 team_color;         // default 1 1 1
uniform bool keep_white;         // what is white in the picture stays white
uniform bool solid_marking;      // all in the colour; the picture's alpha gives the form

void main() {
    vec4 picture = texture(albedo_tex, uv);
    vec3 albedo = team_color;
    float covered = 1.0;
    if (solid_marking) {
        covered = cut_edge(picture.a, 0.5);
    } else {
        // The cloth's own light and dark, whatever its hue was.
        float level = max(picture.r, max(picture.g, picture.b)), palest = min(picture.r, min(picture.g, picture.b));
        float white = keep_white ? smoothstep(0.30, 0.55, palest) : 0.0;
        albedo = mix(team_color * min(0.35 + level * 4.0, 1.0), picture.rgb, white);
    }
    pixel_colour = vec4(cloth(albedo, normalize(side)), covered);
}
#endif
