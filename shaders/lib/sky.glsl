// The vertex stage of every sky: one triangle over the whole picture, with the direction of each pixel in `ray`.
#ifdef VERTEX
uniform mat4 sky_rays;           // clip space to world directions
out vec3 ray;

void main() {
    vec2 corner = vec2(float((gl_VertexID << 1) & 2), float(gl_VertexID & 2)) * 2.0 - 1.0;
    vec4 far = sky_rays * vec4(corner, 1.0, 1.0);
    ray = far.xyz / far.w;
    gl_Position = vec4(corner, 1.0, 1.0);
}
#endif
