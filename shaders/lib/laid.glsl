// The vertex stage of surfaces that are painted from where they lie.
#include "lib/frame.glsl"

#ifdef VERTEX
out vec3 place;
out vec3 side;

void main() {
    Placed v = placed_vertex();
    place = v.place;
    side = v.normal;
    gl_Position = view_projection * vec4(place, 1.0);
}
#endif

#ifdef FRAGMENT
in vec3 place;
in vec3 side;
out vec4 pixel_colour;
#endif
