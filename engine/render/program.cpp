/*
 * Builds shader programs from the sources under shaders/ and sets their uniforms. ShaderLibrary
 * reads a source with its includes and gives both stages to the driver without asking how it went;
 * the first get() asks, and wraps a good program in a Program. Where it failed, the standard
 * shader stands in, and for that one plain grey. A Program lists its uniforms once, and finds them
 * by name from then on. Values go to the program in use, so a Program has to be current before
 * they are set.
 */
#include "engine/render/program.h"

#include <algorithm>
#include <filesystem>
#include <utility>

#include "engine/core/log.h"
#include "engine/core/numbers.h"
#include "engine/core/text.h"
#include "engine/io/files.h"
#include "engine/os/device.h"

namespace engine {

namespace {

// For when not even the standard shader can be built: grey forms.
constexpr const char* PLAIN = R"(
layout(std140) uniform Frame { mat4 view_projection; };
uniform vec4 object[4];
#ifdef VERTEX
layout(location = 0) in vec3 position;
void main() {
    vec4 p = vec4(position, 1.0);
    gl_Position = view_projection * vec4(dot(object[0], p), dot(object[1], p), dot(object[2], p), 1.0);
}
#endif
#ifdef FRAGMENT
out vec4 pixel_colour;
void main() { pixel_colour = vec4(0.35, 0.35, 0.35, 1.0); }
#endif
)";

// Pastes included files in place of their lines, by calling itself. Names are taken from shaders/
// on, also within an included file, and the include has to begin its line. A file included twice
// is pasted twice. Files that include each other end at the depth limit: the first is at depth 0,
// and one at depth 9 is refused. On failure the text may already hold a part.
bool read_source(const std::string& name, std::string& text, std::string& problem, int depth = 0) {
    const auto file = files::read_resource_text("shaders/" + name);
    if (!file || depth > 8) {
        problem = (file ? "includes too deep at shaders/" : "there is no shaders/") + name;
        return false;
    }
    for (const std::string& line : split(*file, "\n")) {
        constexpr std::string_view include = "#include \"";
        if (!line.starts_with(include)) {
            text += line + "\n";
        } else if (!read_source(line.substr(include.size(), line.find('"', include.size()) - include.size()), text,
                                problem, depth + 1)) {
            return false;
        }
    }
    return true;
}

// "uniform vec3 tint;  // default 1 1 1" and "uniform sampler2D albedo_tex;  // at uv"
void read_note(const std::string& text, Program::Uniform& uniform) {
    constexpr std::string_view mark = "// default ";
    for (const std::string& line : split(text, "\n")) {
        const size_t name = line.find(" " + uniform.name + ";");
        if (!line.starts_with("uniform ") || name == std::string::npos) continue;
        uniform.at_uv = line.find("// at uv", name) != std::string::npos;
        const size_t note = line.find(mark, name);
        if (note == std::string::npos) continue;
        const std::vector<std::string> numbers = split(line.substr(note + mark.size()), " ");
        // From "// default 1 0.5" the first two numbers become 1 and 0.5, and the other two keep
        // what they had. So does a place whose word is no number, and more than four are ignored.
        for (size_t i = 0; i < std::min<size_t>(numbers.size(), 4); ++i) {
            std::string_view number = numbers[i];
            uniform.fallback[i] = take_number(number).value_or(uniform.fallback[i]);
        }
    }
}

std::string first_line(const std::string& text) { return text.substr(0, text.find('\n')); }

}  // namespace

// Takes over a linked program and makes it current, as the sampler units below are set in the
// program in use. The text has to be the source with its includes worked in, as the notes on
// defaults are read from there.
Program::Program(GLuint program, const std::string& text) : _program(program) {
    gl::use_program(program);
    // These versions of GLSL cannot name a block's binding point in the source. A shader that does
    // not use a block has no index for it, and is left as it is.
    for (const auto& [name, place] : {std::pair("Frame", blocks::frame), std::pair("Bones", blocks::bones)}) {
        const GLuint block = glGetUniformBlockIndex(program, name);
        if (block != GL_INVALID_INDEX) glUniformBlockBinding(program, block, place);
    }
    GLint count = 0;
    glGetProgramiv(program, GL_ACTIVE_UNIFORMS, &count);
    int unit = units::first_free;
    for (GLint i = 0; i < count; ++i) {
        char name[128] = "";
        GLint size = 0;
        Uniform uniform;
        glGetActiveUniform(program, GLuint(i), sizeof name, nullptr, &size, &uniform.type, name);
        uniform.name = name;
        uniform.place = glGetUniformLocation(program, name);
        if (uniform.place < 0) continue;  // in a block
        // An array is reported as "object[0]", hence the comparison of the beginning only. It is
        // kept apart and cannot be found by name.
        if (uniform.name.starts_with("object")) {
            _object = uniform.place;
        } else if (uniform.name == "shadow_map" || uniform.name == "reflections") {
            glUniform1i(uniform.place, uniform.name == "shadow_map" ? units::shadow_map : units::reflections);
        } else {
            // Each plain 2D sampler gets a unit of its own for good: the first one first_free, the
            // next one more. Drawing then only has to bind textures there.
            if (uniform.type == GL_SAMPLER_2D) glUniform1i(uniform.place, uniform.unit = unit++);
            read_note(text, uniform);
            _uniforms.push_back(std::move(uniform));
        }
    }
    // find() searches by halves and relies on this order.
    std::sort(_uniforms.begin(), _uniforms.end(), [](const Uniform& a, const Uniform& b) { return a.name < b.name; });
}

// Null for a name the shader does not have, or that the driver dropped as unused; set() then does
// nothing. So callers may set what only some shaders know.
const Program::Uniform* Program::find(std::string_view name) const {
    const auto at = std::lower_bound(_uniforms.begin(), _uniforms.end(), name,
                                     [](const Uniform& u, std::string_view n) { return u.name < n; });
    return at != _uniforms.end() && at->name == name ? &*at : nullptr;
}

void Program::put(const Uniform& uniform, const Vec4& value) {
    // The value sent last is remembered, which spares the driver repeated ones. A uniform changed
    // by another way than this would make the record wrong.
    if (uniform.sent == value) return;
    uniform.sent = value;
    switch (uniform.type) {
        case GL_FLOAT: return glUniform1f(uniform.place, value.x);
        case GL_FLOAT_VEC2: return glUniform2f(uniform.place, value.x, value.y);
        case GL_FLOAT_VEC3: return glUniform3f(uniform.place, value.x, value.y, value.z);
        case GL_FLOAT_VEC4: return glUniform4f(uniform.place, value.x, value.y, value.z, value.w);
        // Whole numbers and switches travel as floats too, and lose their fraction here: 2.7
        // arrives as 2.
        case GL_BOOL:
        case GL_INT: return glUniform1i(uniform.place, int(value.x));
        default: return;
    }
}

void Program::set(std::string_view name, const Vec4& value) const {
    if (const Uniform* uniform = find(name)) put(*uniform, value);
}
void Program::set(std::string_view name, float value) const { set(name, Vec4(value, 0, 0, 0)); }
void Program::set(std::string_view name, const glm::mat4& value) const {
    // Matrices are sent each time; nothing is remembered of them.
    if (const Uniform* uniform = find(name)) glUniformMatrix4fv(uniform->place, 1, GL_FALSE, &value[0][0]);
}
int Program::unit(std::string_view name) const {
    const Uniform* uniform = find(name);
    return uniform ? uniform->unit : -1;
}

ShaderLibrary::ShaderLibrary(bool embedded, bool checked)
    : _embedded(embedded), _undefined(checked ? UndefinedUse::create(embedded) : nullptr) {
    // A browser compiles beside the game, unless it is asked how it went.
    if (device().is_web())
        for (const std::string& name : names()) begin(name);
}

std::vector<std::string> ShaderLibrary::names() {
    std::vector<std::string> found;
    std::error_code none;
    // With an error code given, a missing folder yields no names instead of an exception.
    for (const auto& file : std::filesystem::directory_iterator(files::resource_root() / "shaders", none)) {
        if (file.path().extension() == ".glsl") found.push_back(file.path().stem().string());
    }
    return found;
}

// What is left here was begun but never asked for; get() takes out the others, whose programs have
// passed on by then.
ShaderLibrary::~ShaderLibrary() {
    for (const auto& [name, begun] : _begun) glDeleteProgram(begun.program);
}

// Starts a shader once; a second call finds the first one's entry. If the source cannot be read,
// the problem is kept for get() to report.
ShaderLibrary::Begun& ShaderLibrary::begin(const std::string& name) {
    const auto [at, fresh] = _begun.try_emplace(name);
    Begun& begun = at->second;
    if (fresh && read_source(name + ".glsl", begun.text, begun.problem)) begun.program = compile(name, begun.text);
    return begun;
}

// Asks for no result, since asking would wait for the driver. finish() does that.
GLuint ShaderLibrary::compile(const std::string& name, const std::string& text) const {
    UndefinedUse::Guard guard{_embedded ? "#version 300 es\n" : "#version 330 core\n", "", ""};
    if (_undefined) guard = _undefined->guard(name, text);
    const char* precision = !_embedded ? ""
                                       : "precision highp float;\nprecision highp int;\nprecision highp sampler2D;\n"
                                         "precision highp samplerCube;\n";
    const GLuint program = glCreateProgram();
    for (const GLenum stage : {GL_VERTEX_SHADER, GL_FRAGMENT_SHADER}) {
        // Both stages share one text and tell their halves apart by the define. The version has to
        // come before all else, and the precision before the first declaration that relies on it,
        // as OpenGL ES has no default for floats in fragment shaders.
        const char* parts[] = {guard.version.c_str(),
                               precision,
                               stage == GL_VERTEX_SHADER ? "#define VERTEX\n" : "#define FRAGMENT\n",
                               guard.head.c_str(),
                               text.c_str(),
                               guard.tail.c_str()};
        const GLuint shader = glCreateShader(stage);
        glShaderSource(shader, GLsizei(std::size(parts)), parts, nullptr);
        glCompileShader(shader);
        glAttachShader(program, shader);
        glDeleteShader(shader);  // once the program is
    }
    glLinkProgram(program);
    return program;
}

// Asking for the link status waits until the driver is done. A good program passes to the Program;
// a bad one is deleted here, after its logs were read. Without a program the problem stays as
// read_source() left it.
std::unique_ptr<Program> ShaderLibrary::finish(GLuint program, const std::string& text, std::string& problem) {
    if (!program) return nullptr;
    GLint good = 0;
    glGetProgramiv(program, GL_LINK_STATUS, &good);
    if (good) return std::make_unique<Program>(program, text);
    char log[2000] = "";
    glGetProgramInfoLog(program, sizeof log, nullptr, log);
    GLuint shaders[2];
    GLsizei count = 0;
    glGetAttachedShaders(program, 2, &count, shaders);
    // The link log often says only that a stage did not compile, so the log of a failed stage
    // replaces it.
    for (GLsizei i = 0; i < count; ++i) {
        glGetShaderiv(shaders[i], GL_COMPILE_STATUS, &good);
        if (!good) glGetShaderInfoLog(shaders[i], sizeof log, nullptr, log);
    }
    glDeleteProgram(program);
    problem = first_line(log);
    return nullptr;
}

void ShaderLibrary::tell_undefined() {
    if (_undefined) _undefined->tell();
}

const Program& ShaderLibrary::get(const std::string& name) {
    std::shared_ptr<Program>& program = _programs[name];
    if (program) return *program;
    Begun& begun = begin(name);
    // The entry gives up its program, as finish() either passes it on or deletes it; otherwise the
    // destructor could delete it a second time.
    program = finish(std::exchange(begun.program, 0), begun.text, begun.problem);
    if (!program) {
        log_error("A shader cannot be used: " + name + ": " + begun.problem);
        if (name != "standard") {
            get("standard");
            // Shared, not built again: both names now lead to the same Program, with the same
            // remembered values.
            program = _programs["standard"];
        } else {
            program = finish(compile("plain", PLAIN), PLAIN, begun.problem);
        }
    }
    // Last, because the source and the problem used above live in this entry.
    _begun.erase(name);
    return *program;
}

}  // namespace engine
