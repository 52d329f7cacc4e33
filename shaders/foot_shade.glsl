// What a far player's foot takes from the light of the ground round it. It begins where the drawn shadows end, or is
// there at any distance (mark.y) for who throws none.
#include "lib/spot.glsl"

#ifdef FRAGMENT
void main() {
    int last = int(shadow_kind.x) - 1;
    if (sun_direction.w < 0.5 || last < 0) discard;
    float from = last > 0 ? shadow_ends[last - 1] : 0.0, end = shadow_ends[last];
    float beyond = smoothstep(mix(from, end, 0.8), end, dot(eye.xyz - place, eye_back.xyz));
    beyond = max(beyond, mark.y);
    float off = length(at) * 2.0;
    float dark = 1.0 - smoothstep(0.2, 1.0, off);
    pixel_colour = vec4(with_fog(vec3(0.012, 0.016, 0.012), place), 0.9 * dark * mark.x * beyond);
}
#endif
