// A jersey: folds from one normal map, a fine weave from another, seen only from near by.
#include "lib/worn.glsl"

#ifdef FRAGMENT
uniform sampler2D albedo_tex;    // at uv
uniform sampler2D fold_normal;   // at uv
uniform sampler2D weave_normal;
uniform vec3 tint;               // default 1 1 1
uniform sampler2D digits_tex;    // ten side by side; alpha gives the form
uniform float number;            // default -1
uniform vec3 number_color;

// How much of the pixel the number covers. The digits keep their size on every build: they are laid on from straight
// behind.
float number_cover() {
    const vec2 DIGIT = vec2(0.132, 0.235);                             // m, with the room round it
    vec2 at = vec2(-rest.x, 1.415 - rest.y) / DIGIT;
    float digits = number < 10.0 ? 1.0 : 2.0;
    float across = at.x + digits * 0.5, place = clamp(floor(across), 0.0, digits - 1.0);
    // Half a one more: a phone's quotient of whole numbers may fall a hair below the whole.
    float digit = floor(mod((number + 0.5) / (place < digits - 1.0 ? 10.0 : 1.0), 10.0));
    vec2 texel = vec2(0.1, 1.0);
    vec2 there = vec2(digit + across - place, at.y) * texel;
    float form = textureGrad(digits_tex, there, dFdx(at) * texel, dFdy(at) * texel).a;
    bool on_back = rest.z < 0.0 && clamp(across, 0.0, digits) == across && clamp(at.y, 0.0, 1.0) == at.y;
    return on_back ? form : 0.0;
}

void main() {
    vec3 fold = texture(fold_normal, uv).xyz;
    vec3 normal = mapped_normal(fold, 0.75, side, along);
    normal = draped(normal, 0.0035);
    float open = openness(normal);
    vec2 thread = texture(weave_normal, uv * 22.0).xy - 0.5;
    vec3 t = direction(along.xyz);
    normal = normalize(normal + (t * thread.x + cross(normal, t) * (thread.y * along.w)) * 0.5);
    // Washed white gives back some four fifths of the light: folds stay readable in the sun.
    vec3 dyed = texture(albedo_tex, uv).rgb * tint;
    if (number >= 0.0) dyed = mix(dyed, number_color, number_cover());
    pixel_colour = vec4(cloth(dyed * (0.82 * open), normal), 1.0);
}
#endif
