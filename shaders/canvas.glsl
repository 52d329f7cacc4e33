// Flat triangles over a view, in display values. Colours leave multiplied by their alpha.
#ifdef VERTEX
layout(location = 0) in vec2 position;   // view units, y down
layout(location = 1) in vec2 corner;
layout(location = 2) in vec4 colour;
uniform vec4 units;                      // view units to clip space: scale, offset
out vec2 uv;
out vec4 shade;

void main() {
    uv = corner;
    shade = colour;
    gl_Position = vec4(position * units.xy + units.zw, 0.0, 1.0);
}
#endif

#ifdef FRAGMENT
uniform sampler2D picture;               // multiplied by its alpha
uniform bool coverage;                   // its red channel is the share covered
in vec2 uv;
in vec4 shade;
out vec4 pixel_colour;

void main() {
    vec4 read = texture(picture, uv);
    vec4 ink = vec4(shade.rgb * shade.a, shade.a);
    pixel_colour = coverage ? ink * read.r : read * ink.a * vec4(shade.rgb, 1.0);
}
#endif
