// A jersey: folds from one normal map, a fine weave from another, seen only from near by.
#include "lib/worn.glsl"

#ifdef FRAGMENT
uniform sampler2D albedo_tex;
uniform sampler2D fold_normal;
uniform sampler2D weave_normal;
uniform vec3 tint;               // default 1 1 1

void main() {
    vec3 fold = texture(fold_normal, uv).xyz;
    vec3 normal = mapped_normal(fold, 1.5, side, along);
    normal = draped(normal, 0.0035);
    float open = openness(normal);
    vec2 thread = texture(weave_normal, uv * 22.0).xy - 0.5;
    vec3 t = normalize(along.xyz);
    normal = normalize(normal + (t * thread.x + cross(normal, t) * (thread.y * along.w)) * 0.5);
    // Washed white gives back some four fifths of the light: folds stay readable in the sun.
    pixel_colour = vec4(cloth(texture(albedo_tex, uv).rgb * tint * (0.82 * open), normal), 1.0);
}
#endif
