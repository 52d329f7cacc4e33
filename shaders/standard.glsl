// The plain material: colour, normal map, roughness, metal, own light.
#include "lib/frame.glsl"

#ifdef VERTEX
uniform vec4 uv_place;           // scale, offset
uniform bool has_vertex_color;
out vec3 place;
out vec3 side;
out vec4 along;
out vec2 uv;
out vec4 shade;

void main() {
    Placed v = placed_vertex();
    place = v.place;
    side = v.normal;
    along = v.tangent;
    uv = mesh_uv * uv_place.xy + uv_place.zw;
    shade = has_vertex_color ? vertex_tint() : instance_color;
    gl_Position = view_projection * vec4(place, 1.0);
}
#endif

#ifdef FRAGMENT
uniform sampler2D albedo_texture;
uniform sampler2D normal_texture;
uniform sampler2D roughness_texture;
uniform sampler2D emission_texture;
uniform vec4 albedo;
uniform vec4 surface;            // roughness, metal, specular, strength of the normal map (0: none)
uniform vec3 emission;
uniform float cut_at;            // below 0: nothing is cut out
uniform bool unshaded;
uniform bool display_picture;    // the colour texture is another view's picture: display values
in vec3 place;
in vec3 side;
in vec4 along;
in vec2 uv;
in vec4 shade;
out vec4 pixel_colour;

void main() {
    vec4 colour = texture(albedo_texture, uv);
    if (display_picture) colour.rgb = pow(colour.rgb, vec3(2.2));
    colour *= albedo * shade;
    vec3 relief = surface.w > 0.0 ? texture(normal_texture, uv).xyz : vec3(0.0);
    vec3 worn = texture(roughness_texture, uv).rgb;  // roughness in green, metal in blue
    vec3 own_light = emission * texture(emission_texture, uv).rgb;
    if (cut_at >= 0.0) colour.a = cut_edge(colour.a, cut_at);
    if (unshaded) {
        pixel_colour = vec4(with_fog(colour.rgb + emission, place), colour.a * object[3].x);
        return;
    }
    vec3 normal = normalize(side);
    if (surface.w > 0.0) normal = mapped_normal(relief, surface.w, side, along);
    float roughness = clamp(surface.x * worn.g, 0.05, 1.0);
    vec3 light = lit(colour.rgb, roughness, surface.y * worn.b, surface.z, normal, place);
    light += own_light;
    pixel_colour = vec4(with_fog(light, place), colour.a * object[3].x);
}
#endif
