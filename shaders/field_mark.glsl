// Footprints and slide streaks in the clay. Each mark brings (time of its stamp, kind, 0, 1 while it is in use).
#include "lib/spot.glsl"

#ifdef FRAGMENT
uniform float clock;             // s, of the same clock as the stamps
const float LASTS = 45.0;        // s

// 1 inside an upright oval, soft at its rim.
float oval(vec2 p, vec2 middle, vec2 half_size) {
    return 1.0 - smoothstep(0.75, 1.05, length((p - middle) / half_size));
}

void main() {
    float age = clamp((clock - mark.x) / LASTS, 0.0, 1.0);
    float depth = mark.w * (1.0 - age * age);
    if (depth <= 0.0) discard;
    float form;
    if (mark.y > 0.3) {
        // A streak: long furrows that run out at both ends, and into one another where pixels are wider than they are.
        float apart = 1.0 - smoothstep(0.8, 2.4, fwidth(at.x * 42.0));
        float furrows = 0.65 + 0.35 * apart * sin(at.x * 42.0 + sin(at.y * 7.0) * 1.5);
        form = (1.0 - smoothstep(0.25, 0.5, abs(at.x))) * (1.0 - smoothstep(0.2, 0.5, abs(at.y))) * furrows * 0.7;
    } else {
        // A sole: ball, waist and heel, with the pits of nine studs.
        float sole = max(max(oval(at, vec2(0.0, 0.2), vec2(0.42, 0.3)), oval(at, vec2(0.0, -0.33), vec2(0.33, 0.17))),
                         oval(at, vec2(0.0, -0.08), vec2(0.25, 0.3)));
        vec2 cell = vec2(abs(at.x), at.y);
        const vec2 STUD = vec2(0.09, 0.045), SMALL = vec2(0.09, 0.04);
        float ball = max(oval(cell, vec2(0.24, 0.30), STUD), oval(cell, vec2(0.27, 0.12), STUD));
        float heel = max(oval(cell, vec2(0.18, -0.30), STUD), oval(cell, vec2(0.17, -0.40), SMALL));
        float studs = max(max(ball, heel), oval(cell, vec2(0.0, 0.42), SMALL));
        form = sole * 0.38 + studs * 0.45;
    }
    pixel_colour = vec4(with_fog(vec3(0.060, 0.026, 0.012), place), form * depth * object[3].x);
}
#endif
