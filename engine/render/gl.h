// Names of OpenGL objects that take themselves away. Everything here wants the renderer's context to be current.
#pragma once

#include <epoxy/gl.h>

#include <utility>

namespace engine::gl {

template <class Kind>
class Name {
public:
    Name() = default;
    Name(Name&& other) noexcept : _name(std::exchange(other._name, 0)) {}
    Name& operator=(Name&& other) noexcept {
        std::swap(_name, other._name);
        return *this;
    }
    ~Name() {
        if (_name) Kind::remove(_name);
    }
    // Made when first asked for.
    GLuint operator*() {
        if (!_name) _name = Kind::make();
        return _name;
    }
    GLuint known() const { return _name; }  // 0: not made yet
    bool made() const { return _name != 0; }

private:
    GLuint _name = 0;
};

#define ENGINE_GL_KIND(kind, plural)                                    \
    struct kind##Kind {                                                 \
        static GLuint make() {                                          \
            GLuint name = 0;                                            \
            glGen##plural(1, &name);                                    \
            return name;                                                \
        }                                                               \
        static void remove(GLuint name) { glDelete##plural(1, &name); } \
    };                                                                  \
    using kind = Name<kind##Kind>;
ENGINE_GL_KIND(Buffer, Buffers)
ENGINE_GL_KIND(VertexArray, VertexArrays)
ENGINE_GL_KIND(TextureName, Textures)
ENGINE_GL_KIND(Framebuffer, Framebuffers)
ENGINE_GL_KIND(Renderbuffer, Renderbuffers)
#undef ENGINE_GL_KIND

// Ranges of a uniform buffer begin at multiples of this many bytes.
inline size_t block_step() {
    static const GLint step = [] {
        GLint asked = 256;
        glGetIntegerv(GL_UNIFORM_BUFFER_OFFSET_ALIGNMENT, &asked);
        return asked;
    }();
    return size_t(step);
}

// Binds a texture to be filled, on a unit of its own: what a drawing has bound already stays.
inline void fill_texture(GLenum kind, GLuint texture) {
    glActiveTexture(GL_TEXTURE15);
    glBindTexture(kind, texture);
}

}  // namespace engine::gl
