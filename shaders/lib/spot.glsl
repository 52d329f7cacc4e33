// The vertex stage of unlit marks on flat quads of one metre: `at` runs from -0.5 to 0.5, its y towards the quad's -z.
// Their materials blend by alpha.
#include "lib/frame.glsl"

#ifdef VERTEX
out vec3 place;
out vec2 at;
flat out vec4 mark;              // the instance's own values

void main() {
    place = placed_vertex().place;
    at = vec2(position.x, -position.z);
    mark = instance_custom;
    gl_Position = view_projection * vec4(place, 1.0);
}
#endif

#ifdef FRAGMENT
in vec3 place;
in vec2 at;
flat in vec4 mark;
out vec4 pixel_colour;
#endif
