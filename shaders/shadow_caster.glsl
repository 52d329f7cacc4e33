// Fills the shadow maps.
#include "lib/frame.glsl"

#ifdef VERTEX
out vec2 uv;

void main() {
    uv = mesh_uv;
    gl_Position = view_projection * vec4(placed_vertex().place, 1.0);
}
#endif

#ifdef FRAGMENT
uniform sampler2D albedo_texture;
uniform float cut_at;            // below 0: nothing is cut out
in vec2 uv;

void main() {
    if (cut_at >= 0.0 && texture(albedo_texture, uv).a < cut_at) discard;
}
#endif
