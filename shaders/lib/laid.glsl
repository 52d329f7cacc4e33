// The vertex stage of surfaces that are painted from where they lie.
#include "lib/frame.glsl"

#ifdef VERTEX
out vec3 place;
out vec3 side;

void main() {
    Placed v = placed_vertex();
    place = v.place;
    side = v.normal;
    vec3 drawn = place;
#ifdef POWDER
    // Its mesh floats, to be told from the ground from afar. It is seen where it would lie, and only just before the
    // ground.
    if (place.y < POWDER) {
        place.y = 0.0;
        drawn = mix(place, eye.xyz, clamp(0.006 / max(eye.y, 0.012), 0.0, 0.5));
    }
#endif
    gl_Position = view_projection * vec4(drawn, 1.0);
}
#endif

#ifdef FRAGMENT
in vec3 place;
in vec3 side;
out vec4 pixel_colour;
#endif
