// The vertex stage of passes over a whole picture.
#ifdef VERTEX
uniform float upside;            // 1, or -1 for pictures whose first row is the top
out vec2 at;                     // 0..1 over the picture

void main() {
    vec2 corner = vec2(float((gl_VertexID << 1) & 2), float(gl_VertexID & 2));
    at = corner;
    gl_Position = vec4(corner * 2.0 - 1.0, 0.0, 1.0) * vec4(1.0, upside, 1.0, 1.0);
}
#endif
