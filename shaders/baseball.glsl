// The ball: white leather, and one seam sewn twice with red thread, drawn from the direction out of the ball's middle.
#include "lib/frame.glsl"

#ifdef VERTEX
out vec3 place;
out vec3 side;
out vec3 out_of_middle;

void main() {
    Placed v = placed_vertex();
    place = v.place;
    side = v.normal;
    out_of_middle = position;
    gl_Position = view_projection * vec4(place, 1.0);
}
#endif

#ifdef FRAGMENT
uniform float glow;              // 0..1: own light, so that it is seen against stands and sky
in vec3 place;
in vec3 side;
in vec3 out_of_middle;
out vec4 pixel_colour;

void main() {
    vec3 d = normalize(out_of_middle);
    // The seam is the line where x y = k z^3; the slope turns the difference into an angle.
    const float k = 0.19245;
    vec3 slope = vec3(d.y, d.x, -3.0 * k * d.z * d.z);
    slope -= d * dot(d, slope);
    float off = abs(d.x * d.y - k * d.z * d.z * d.z) / max(length(slope), 0.05);
    float pixel = fwidth(off);
    float near = 1.0 - smoothstep(0.02, 0.12, pixel);        // single stitches can be told apart

    float furrow = 1.0 - smoothstep(0.012, 0.03 + pixel, off);
    float band = smoothstep(0.015, 0.035, off) * (1.0 - smoothstep(0.115, 0.13 + pixel, off));
    float stitch = fract(atan(d.y, d.x) * 15.9155 + off * 4.0 * sign(d.z));
    float thread = mix(0.42, smoothstep(0.10, 0.22, stitch) * (1.0 - smoothstep(0.50, 0.62, stitch)), near) * band;
    vec3 albedo = mix(vec3(0.80, 0.78, 0.72), vec3(0.50, 0.46, 0.40), furrow * near * 0.7);
    albedo = mix(albedo, vec3(0.56, 0.030, 0.028), thread);

    vec3 normal = normalize(side);
    vec3 colour = lit(albedo, 0.55, 0.0, 0.45, normal, place);
    pixel_colour = vec4(with_fog(colour + albedo * glow, place), 1.0);
}
#endif
