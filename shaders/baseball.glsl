// The ball: white leather, and one seam sewn with two rows of red thread, drawn from the direction out of the ball's
// middle.
#define ALWAYS_LIT               // also where lamps hardly reach: it must never be lost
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

const float RADIUS = 36.6;       // mm
const float STITCHES = 108.0;    // pairs, round the whole seam

// The seam is one closed line on the unit ball, t from 0 to 4 pi; it repeats in eighths.
vec3 seam_at(float t) {
    float up = 1.150796 * cos(t), round = 0.5 * t + 0.42 * sin(2.0 * t);
    return vec3(cos(up) * cos(round), cos(up) * sin(round), sin(up));
}

// Distance from the seam in mm, and the number of stitches passed on the way along it.
vec2 seam(vec3 d) {
    vec3 q = vec3(abs(d.xy), d.z);
    if (d.z < 0.0) q = vec3(q.yx, -d.z);
    float t = 0.0, best = -1.0;
    for (int i = 0; i < 7; ++i) {
        float near = dot(q, seam_at(float(i) * 0.3167));
        if (near > best) {
            best = near;
            t = float(i) * 0.3167;
        }
    }
    for (int i = 0; i < 3; ++i) {
        float before = dot(q, seam_at(t - 0.02)), here = dot(q, seam_at(t)), after = dot(q, seam_at(t + 0.02));
        t -= clamp(0.01 * (after - before) / min(after - 2.0 * here + before, -1e-6), -0.3, 0.3);
    }
    // length up to t, then back from the eighth to the whole line
    float along = 0.878381 * t - 0.148154 * sin(2.0 * t) - 0.001171 * sin(4.0 * t) - 0.004998 * sin(6.0 * t);
    if (d.z < 0.0) along = 2.759514 - along;
    if (d.x < 0.0) along = 5.519028 - along;
    if (d.y < 0.0) along = -along;
    return vec2(length(q - seam_at(t)) * RADIUS, along * STITCHES / 11.038057);
}

float square(float x) {
    return x * x;
}

void main() {
    vec3 d = normalize(out_of_middle);
    vec2 at = seam(d);
    float off = at.x;
    float pixel = 0.7 * RADIUS * length(fwidth(d));               // mm
    float near = 1.0 - smoothstep(0.6, 2.2, pixel);               // single stitches can be told apart

    // Two rows of thread lean towards the seam: a V a stitch, from hole to hole.
    float across = (fract(at.y - off * 0.20) - 0.5) * 2.75 / 0.72;
    float row = smoothstep(0.15 - pixel, 0.5, off) * (1.0 - smoothstep(3.6, 4.1 + pixel, off));
    float round = sqrt(clamp(1.0 - across * across, 0.0, 1.0)) * row;
    float thread = mix(0.62 * row, smoothstep(0.0, 0.45, round), near);
    float hole = exp(-square((off - 4.25) / 0.40) - across * across * 1.6) * near;
    float furrow = exp(-square(off / (0.40 + pixel))) * near;

    vec3 albedo = vec3(0.80, 0.78, 0.72) * (1.0 - 0.10 * near * exp(-square((off - 3.0) / 2.2)));
    albedo = mix(albedo, vec3(0.56, 0.030, 0.028) * mix(1.0, 0.55 + 0.45 * round, near), thread);
    albedo *= 1.0 - 0.62 * furrow - 0.55 * hole;

    // relief, mm: the welt beside the seam, the furrow, the threads
    float height = 0.30 * exp(-square((off - 1.3) / 1.5)) - 0.45 * furrow + 0.42 * round - 0.30 * hole;
    height *= near * 0.001;
    vec3 normal = normalize(side), right = dFdx(place), down = dFdy(place);
    vec3 across_right = cross(down, normal), across_down = cross(normal, right);
    float area = dot(right, across_right);
    normal = normalize(abs(area) * normal - sign(area) * (dFdx(height) * across_right + dFdy(height) * across_down));

    vec3 colour = lit(albedo, 0.55, 0.0, 0.45, normal, place);
    pixel_colour = vec4(with_fog(colour + albedo * glow, place), 1.0);
}
#endif
