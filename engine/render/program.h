// The shaders of the shaders/ folder: one file holds both stages, `#include "..."` is resolved from that folder, the
// same text serves OpenGL 3.3 and ES 3.0. One that cannot be built is told once and replaced by a plain material that
// can be seen.
#pragma once

#include <array>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/render/gl_settings.h"
#include "engine/render/undefined_use.h"
#include "engine/visual/material.h"

namespace engine {

// Places that every program shares.
namespace units {
inline constexpr int shadow_map = 0, reflections = 1, first_free = 2;
}
namespace blocks {
inline constexpr GLuint frame = 0, bones = 1;
}

class Program {
public:
    struct Uniform {
        std::string name;
        GLint place = -1;
        GLenum type = 0;
        int unit = -1;  // of a texture
        bool at_uv = false;  // that texture is read where the form lays it, nowhere else
        std::array<float, 4> fallback{};
        mutable std::optional<Vec4> sent;  // the program keeps it
    };

    explicit Program(GLuint program, const std::string& text);
    ~Program() { glDeleteProgram(_program); }
    Program(const Program&) = delete;

    void use() const { gl::use_program(_program); }
    const std::vector<Uniform>& uniforms() const {
        return _uniforms;
    }  // by name; without those that the renderer sets itself
    GLint object_place() const { return _object; }

    // Of the program in use. Names that it does not have are passed over.
    void set(std::string_view name, float value) const;
    void set(std::string_view name, const Vec4& value) const;  // also the first parts of smaller vectors
    void set(std::string_view name, const glm::mat4& value) const;
    int unit(std::string_view name) const;  // -1: no such texture
    static void put(const Uniform& uniform, const Vec4& value);

private:
    const Uniform* find(std::string_view name) const;
    GLuint _program;
    GLint _object = -1;
    std::vector<Uniform> _uniforms;
};

class ShaderLibrary {
public:
    ShaderLibrary(bool embedded, bool checked);
    ~ShaderLibrary();
    static std::vector<std::string> names();  // of all that the folder holds
    const Program& get(const std::string& name);  // lives as long as the library
    void tell_undefined();  // see UndefinedUse::tell

private:
    struct Begun {  // to be compiled, but not asked for yet
        GLuint program = 0;
        std::string text, problem;
    };
    Begun& begin(const std::string& name);
    GLuint compile(const std::string& name, const std::string& text) const;
    static std::unique_ptr<Program> finish(GLuint program, const std::string& text, std::string& problem);

    bool _embedded;
    std::unique_ptr<UndefinedUse> _undefined;  // where shaders are checked
    std::map<std::string, Begun> _begun;
    std::map<std::string, std::shared_ptr<Program>, std::less<>> _programs;
};

}  // namespace engine
