/*
 * Wraps a shader's source so that it reports results that GLSL leaves undefined. The head turns
 * functions such as pow and sqrt into macros that add NaN where the arguments are out of range and
 * remember the first such line; the tail runs the shader's own main, then marks that line in a
 * storage buffer. guard() gives each line of text an entry in _lines, and tell() reads the marks
 * back and logs them. An entry and its number in the buffer share one index, which is compiled
 * into the shaders, so _lines may only grow.
 */
#include "engine/render/undefined_use.h"

#include "engine/core/log.h"
#include "engine/core/text.h"

namespace engine {

namespace {

// A macro's own name within it means the function.
constexpr const char* FUNCTIONS = R"(
layout(std430, binding = 0) buffer UndefinedUse { uint undefined_use[]; };
int undefined_line = -1;         // the first that asked, of this vertex or pixel
vec4 all_of(float v) { return vec4(v); }
vec4 all_of(vec2 v) { return v.xyxy; }
vec4 all_of(vec3 v) { return v.xyzz; }
vec4 all_of(vec4 v) { return v; }
float no_number(bool undefined, int line) {
    if (!undefined) return 0.0;
    if (undefined_line < 0) undefined_line = line;
    return uintBitsToFloat(0x7fc00000u);
}
bool no_power(vec4 x, vec4 y) {
    vec4 from_nothing = vec4(equal(x, vec4(0.0))) * vec4(lessThanEqual(y, vec4(0.0)));
    return any(lessThan(x, vec4(0.0))) || from_nothing != vec4(0.0);
}
bool some_below(vec4 x, vec4 y) { return any(lessThan(x, y)); }
bool some_up_to(vec4 x, vec4 y) { return any(lessThanEqual(x, y)); }
// A quotient may be off by its last digits. Where it is whole, the rest is 0 on one device and all of y on another.
bool no_rest(vec4 x, vec4 y) {
    return any(equal(y, vec4(0.0))) || vec4(equal(x, y * round(x / y))) * abs(x) != vec4(0.0);
}
#define pow(x, y) (pow(x, y) + no_number(no_power(all_of(x), all_of(y)), __LINE__))
#define sqrt(x) (sqrt(x) + no_number(some_below(all_of(x), vec4(0.0)), __LINE__))
#define inversesqrt(x) (inversesqrt(x) + no_number(some_up_to(all_of(x), vec4(0.0)), __LINE__))
#define log(x) (log(x) + no_number(some_up_to(all_of(x), vec4(0.0)), __LINE__))
#define log2(x) (log2(x) + no_number(some_up_to(all_of(x), vec4(0.0)), __LINE__))
#define asin(x) (asin(x) + no_number(some_below(vec4(1.0), abs(all_of(x))), __LINE__))
#define acos(x) (acos(x) + no_number(some_below(vec4(1.0), abs(all_of(x))), __LINE__))
#define mod(x, y) (mod(x, y) + no_number(no_rest(all_of(x), all_of(y)), __LINE__))
#define normalize(x) (normalize(x) + no_number(all_of(x) == vec4(0.0), __LINE__))
#define clamp(x, low, high) (clamp(x, low, high) + no_number(some_below(all_of(high), all_of(low)), __LINE__))
#define smoothstep(from, to, x) (smoothstep(from, to, x) + no_number(some_up_to(all_of(to), all_of(from)), __LINE__))
#define main guarded_main
#line 1
)";

// A division by zero is seen by what becomes of it: line 0.
constexpr const char* TAIL = R"(
#undef main
void main() {
    guarded_main();
    if (undefined_line < 0 && (any(isnan(RESULT)) || any(isinf(RESULT)))) undefined_line = 0;
    if (undefined_line >= 0) undefined_use[FIRST_LINE + undefined_line] = 1u;
}
)";

}  // namespace

std::unique_ptr<UndefinedUse> UndefinedUse::create(bool embedded) {
    if (epoxy_gl_version() < (embedded ? 31 : 43)) return nullptr;
    // A device may have the version and still offer no storage blocks to vertex shaders, and the
    // tail writes from both stages.
    GLint in_vertices = 0, in_pixels = 0;
    glGetIntegerv(GL_MAX_VERTEX_SHADER_STORAGE_BLOCKS, &in_vertices);
    glGetIntegerv(GL_MAX_FRAGMENT_SHADER_STORAGE_BLOCKS, &in_pixels);
    if (in_vertices < 1 || in_pixels < 1) return nullptr;
    return std::unique_ptr<UndefinedUse>(new UndefinedUse(embedded));
}

// Marks from the last draws are still in the buffer, so the OpenGL context has to be there.
UndefinedUse::~UndefinedUse() { tell(); }

UndefinedUse::Guard UndefinedUse::guard(const std::string& shader, const std::string& text) {
    // glBufferData below replaces the buffer, and marks not yet told would be lost with it.
    tell();
    const std::string first = std::to_string(_lines.size());
    _lines.push_back({shader, "its result is no number"});
    for (const std::string& line : split(text, "\n")) _lines.push_back({shader, trimmed(line)});
    const std::vector<GLuint> none(_lines.size());
    glBindBuffer(GL_SHADER_STORAGE_BUFFER, *_used);
    glBufferData(GL_SHADER_STORAGE_BUFFER, GLsizeiptr(none.size() * sizeof(GLuint)), none.data(), GL_DYNAMIC_READ);
    glBindBufferBase(GL_SHADER_STORAGE_BUFFER, 0, *_used);
    // Without this output the pixel stage tests a constant that is always a number, and only the
    // guarded functions can mark a line.
    const bool coloured = text.find("out vec4 pixel_colour;") != std::string::npos;
    const std::string result = std::string("#ifdef VERTEX\n#define RESULT gl_Position\n#else\n#define RESULT ") +
                               (coloured ? "pixel_colour" : "vec4(0.0)") + "\n#endif\n";
    return {_embedded ? "#version 310 es\n" : "#version 430 core\n", FUNCTIONS,
            "\n#define FIRST_LINE " + first + "\n" + result + TAIL};
}

void UndefinedUse::tell() {
    if (_lines.empty()) return;
    // Makes the shaders' writes visible to the mapping below.
    glMemoryBarrier(GL_BUFFER_UPDATE_BARRIER_BIT);
    glBindBuffer(GL_SHADER_STORAGE_BUFFER, *_used);
    const auto size = GLsizeiptr(_lines.size() * sizeof(GLuint));
    const auto* used = static_cast<const GLuint*>(glMapBufferRange(GL_SHADER_STORAGE_BUFFER, 0, size, GL_MAP_READ_BIT));
    if (!used) return;  // which OpenGL tells
    for (size_t i = 0; i < _lines.size(); ++i) {
        Line& line = _lines[i];
        // told is set only where a mark is found, as the left side ends the test first; the mark
        // itself stays until guard() fills the buffer anew.
        if (!used[i] || std::exchange(line.told, true)) continue;
        log_error("A shader asks for what is undefined: " + line.shader + ": " + line.text);
    }
    glUnmapBuffer(GL_SHADER_STORAGE_BUFFER);
}

}  // namespace engine
