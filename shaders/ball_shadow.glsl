// A round soft dark spot under the ball.
#include "lib/spot.glsl"

#ifdef FRAGMENT
uniform float strength;          // default 0.4

void main() {
    float off = length(at) * 2.0;
    pixel_colour = vec4(0.02, 0.02, 0.025, strength * (1.0 - smoothstep(0.25, 1.0, off)) * object[3].x);
}
#endif
