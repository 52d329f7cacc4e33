// A clear sky over an even ground, with the sun's disc.
#include "lib/frame.glsl"
#include "lib/sky.glsl"

#ifdef FRAGMENT
uniform vec3 top;
uniform vec3 horizon;
uniform vec3 ground_bottom;
uniform vec3 ground_horizon;
uniform float curve;
uniform float sun_size;          // radians over which the disc fades; 0: none
in vec3 ray;
out vec4 pixel_colour;

void main() {
    vec3 d = normalize(ray);
    float away = 1.0 - acos(clamp(abs(d.y), 0.0, 1.0)) / 1.5707963;   // 0 at the horizon, 1 overhead
    float share = clamp(1.0 - pow(max(1.0 - away, 0.0), 1.0 / max(curve, 0.01)), 0.0, 1.0);
    vec3 above = mix(horizon, top, share), below = mix(ground_horizon, ground_bottom, share);
    vec3 colour = d.y >= 0.0 ? above : mix(below, horizon, smoothstep(-0.07, 0.0, d.y));  // hides the ground's end
    if (sun_size > 0.0 && d.y > 0.0) {
        float off = acos(clamp(dot(d, sun_direction.xyz), -1.0, 1.0));
        float disc = 1.0 - smoothstep(0.004, 0.012, off), glow = pow(max(1.0 - off / sun_size, 0.0), 3.0);
        colour += sun_light.rgb * (4.0 * disc + 0.35 * glow);
    }
    pixel_colour = vec4(colour, 1.0);
}
#endif
