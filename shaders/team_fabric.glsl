// Caps, letters and trims in a team's colour.
#include "lib/worn.glsl"

#ifdef FRAGMENT
uniform sampler2D albedo_tex;
uniform vec3 team_color;         // default 1 1 1
uniform bool keep_white;         // what is white in the picture stays white, but for the letter on a cap's front:
uniform sampler2D letter_tex;    // that is the team's own
uniform bool solid_marking;      // all in the colour; the picture's alpha gives the form

void main() {
    vec4 picture = texture(albedo_tex, uv);
    vec3 albedo = team_color;
    float covered = 1.0;
    if (solid_marking) {
        // Sharp near by; further off, where strokes are thinner than a pixel, by how much of it they cover. Dark ones
        // would fade.
        float texels = length(fwidth(uv) * vec2(textureSize(albedo_tex, 0)));
        float sharp = clamp((picture.a - 0.5) / max(fwidth(picture.a), 0.001) + 0.5, 0.0, 1.0);
        float far = picture.a * (1.0 + (1.0 - picture.a) * (1.0 - team_color.g));
        covered = mix(sharp, far, smoothstep(10.0, 24.0, texels));
    } else {
        // The cloth's own light and dark, whatever its hue was.
        float level = max(picture.r, max(picture.g, picture.b)), palest = min(picture.r, min(picture.g, picture.b));
        float white = keep_white ? smoothstep(0.30, 0.55, palest) : 0.0;
        vec2 front = (rest.xy - vec2(0.0, 1.802)) / vec2(0.052, -0.052) + 0.5;  // m
        float letter = texture(letter_tex, front).a;
        if (rest.z > 0.0 && front == clamp(front, 0.0, 1.0)) {
            white = letter;
            picture.rgb = vec3(0.90);
        }
        albedo = mix(team_color * min(0.35 + level * 4.0, 1.0), picture.rgb, white);
    }
    pixel_colour = vec4(cloth(albedo, normalize(side)), covered);
}
#endif
