// Plain matt cloth in one colour.
#include "lib/worn.glsl"

#ifdef FRAGMENT
uniform sampler2D grain_tex;
uniform vec3 tint;               // default 1 1 1

void main() {
    float grain = texture(grain_tex, uv * 3.0).r - 0.5;
    vec3 normal = draped(normalize(side), 0.011);
    pixel_colour = vec4(cloth(tint * ((1.0 + grain * 0.25) * openness(normal)), normal), 1.0);
}
#endif
