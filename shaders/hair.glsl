// Dark hair in strands, with a soft band of light across them.
#include "lib/worn.glsl"

#ifdef FRAGMENT
uniform sampler2D grain_tex;
uniform vec3 tint;               // default 0.0105 0.0092 0.0080
uniform bool locks;              // strands run along the picture's height, which tells how far away they end

// How much of the skin is covered `steps` (5.5 mm each) from where the hair ends: each strand ends at a place of its
// own.
float covered(vec3 hair, float steps) {
    float tuft = noise(hair * vec3(420.0, 9.0, 1.0)) * 1.5 - 0.1;
    float ends = tuft * 0.6 + noise(hair * vec3(900.0, 12.0, 1.0)) * 0.7 - 0.15;
    float far = smoothstep(0.1, 1.3, steps), middle = smoothstep(-0.6, 0.6, steps - tuft);
    return mix(mix(far, middle, seen(0.0024)), smoothstep(-0.12, 0.12, steps - ends), seen(0.0012) * 0.85);
}

void main() {
    // Locks run from the crown down the head; each has its own tone, and its hairs theirs.
    vec3 from_crown = rest - vec3(0.0, 1.84, -0.02);
    vec2 way_down = normalize(from_crown.xz + 0.0001) * 0.085;
    vec3 hair = vec3(way_down.x, length(from_crown), way_down.y);
    if (locks) hair = vec3(uv.x * 0.5, uv.y * 0.0385, 0.0);  // m
    float near = seen(0.0016);
    float lock = noise(hair * vec3(170.0, 22.0, 170.0));
    float strand = lock * 0.5 + mix(0.5, noise(hair * vec3(650.0, 30.0, 650.0)), near) * 0.5 - 0.5;
    strand += (noise(hair * vec3(1700.0, 40.0, 1700.0)) - 0.5) * 0.5 * seen(0.0007);
    strand += (texture(grain_tex, uv * vec2(9.0, 0.6)).r - 0.5) * 0.3;
    vec3 normal = raised(normalize(side), lock * 0.0016 + strand * 0.0009 * near);
    vec3 viewer = to_viewer(place);
    // The band lies where the strands mirror the sun, and wanders from strand to strand.
    vec3 way = normalize(cross(normal, vec3(1.0, 0.0, 0.02)));
    float off = dot(way, normalize(viewer + sun_direction.xyz)) + strand * 0.35;
    float band = pow(max(1.0 - off * off, 0.0), 18.0) * max(dot(normal, sun_direction.xyz) + 0.15, 0.0);
    vec3 colour = lit(tint * (1.3 + strand * 1.9), 0.66, 0.0, 0.17, normal, place);
    vec3 gloss = tint * 2.0 + vec3(0.019, 0.016, 0.013);
    colour += sun_light.rgb * (band * sun_reach(place, normal)) * gloss * (1.0 + strand);
    pixel_colour = vec4(with_fog(colour, place), locks ? covered(hair, (1.0 - uv.y) * 7.0) : 1.0);
}
#endif
