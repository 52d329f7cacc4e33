// Where a fly ball will come down: a steady ring, and a second one that runs inwards to it.
#include "lib/spot.glsl"

#ifdef FRAGMENT
uniform float pulse;             // s since it was shown

// Share of a ring of that radius and half width.
float ring(float off, float radius, float half_width) {
    float soft = max(fwidth(off), 1e-5);
    return 1.0 - smoothstep(half_width - soft * 0.5, half_width + soft, abs(off - radius));
}

void main() {
    float off = length(at) * 2.0;
    float beat = fract(pulse * 1.1);
    float steady = ring(off, 0.62, 0.045), running = ring(off, mix(0.97, 0.62, beat), 0.022) * beat;
    float dark = ring(off, 0.62, 0.095) * 0.45;              // a rim that stands out on chalk and clay
    float point = 1.0 - smoothstep(0.05, 0.09, off);
    float bright = max(max(steady, running), point);
    float alpha = max(bright * 0.95, dark);
    vec3 colour = mix(vec3(0.02, 0.03, 0.05), vec3(1.0, 0.78, 0.12), bright / max(alpha, 1e-3));
    pixel_colour = vec4(colour, alpha * object[3].x);
}
#endif
