// From light to display values: exposure, glow, tone curve, colour. Alpha stays clean: colours are taken off their edge
// before the curve and multiplied back after it.
#include "lib/whole_picture.glsl"

#ifdef FRAGMENT
uniform sampler2D picture;
uniform sampler2D glow_picture;
uniform vec4 picture_part;       // scale to the part of the texture in use, its last texel's middle
uniform vec4 glow_part;
uniform float glow;              // 0: none
uniform vec4 tone;               // kind (0 linear, 1 filmic, 2 photographic), exposure, constants of the third curve
uniform vec4 adjustment;         // brightness, contrast, saturation
uniform bool clear_background;
in vec2 at;
out vec4 pixel_colour;

const vec3 EYE = vec3(0.2126, 0.7152, 0.0722);  // how bright red, green and blue are to it

vec3 photographic(vec3 c) {
    // Strong light loses its hue before it clips: a tenth of all colour goes before the curve and comes back after it.
    c = mix(vec3(dot(c, EYE)), c, 0.90);
    vec3 t = pow(max(c, vec3(0.0)), vec3(1.28));  // contrast
    c = t / (t * tone.z + tone.w);
    return max(mix(vec3(dot(c, EYE)), c, 1.10), vec3(0.0));
}

// Film's answer to light, as a fraction fitted to it: dark parts sink a little, bright ones level out towards white.
vec3 filmic(vec3 c) {
    c *= 0.8;  // keeps middle grey about where it is
    return clamp((c * (2.51 * c + 0.03)) / (c * (2.43 * c + 0.59) + 0.14), 0.0, 1.0);
}

// Linear light as screens expect it (sRGB): a straight piece for the darkest values, a power of 1 / 2.4 above.
vec3 display(vec3 c) {
    return mix(c * 12.92, 1.055 * pow(max(c, vec3(1e-5)), vec3(1.0 / 2.4)) - 0.055, step(0.0031308, c));
}

void main() {
    vec4 read = texture(picture, min(at * picture_part.xy, picture_part.zw));
    float alpha = clear_background ? clamp(read.a, 0.0, 1.0) : 1.0;
    vec3 c = read.rgb / max(alpha, 1e-3) * tone.y;
    c = tone.x > 1.5 ? photographic(c) : tone.x > 0.5 ? filmic(c) : min(c, vec3(1.0));
    c = display(c);
    if (glow > 0.0) {
        // Soft light: bright surroundings lift what they touch and never clip it.
        vec3 haze = texture(glow_picture, min(at * glow_part.xy, glow_part.zw)).rgb * glow;
        haze = haze / (haze + 1.0);
        c += haze * (sqrt(max(c, vec3(0.0))) - c) + haze * (1.0 - c) * 0.25;
    }
    c = mix(vec3(0.5), c * adjustment.x, adjustment.y);
    c = mix(vec3(dot(c, EYE)), c, adjustment.z);
    // Half a step of noise, from factors that spread it evenly over neighbouring pixels: a clear sky shows no bands.
    c += (fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715)))) - 0.5) / 255.0;
    pixel_colour = vec4(clamp(c, 0.0, 1.0) * alpha, alpha);
}
#endif
