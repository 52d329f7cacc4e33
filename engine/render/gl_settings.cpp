/*
 * Passes a setting on to OpenGL only if it differs from the one remembered in `known`. Each
 * function asks Known::becomes(), which compares and remembers in one go, and calls the driver
 * when the answer is true. Direct calls to the driver go unnoticed here; forget_settings() empties
 * the memory, after which each setting goes through once more.
 */
#include "engine/render/gl_settings.h"

#include <algorithm>
#include <array>
#include <optional>

namespace engine::gl {

namespace {

constexpr std::array CAPABILITIES{GLenum(GL_BLEND),        GLenum(GL_CULL_FACE),           GLenum(GL_DEPTH_TEST),
                                  GLenum(GL_SCISSOR_TEST), GLenum(GL_POLYGON_OFFSET_FILL), GLenum(GL_SAMPLE_ALPHA_TO_COVERAGE)};
constexpr size_t UNITS = 16;

template <class T>
class Known {
public:
    // An empty value equals no wish, so the first one after forget_settings() is news.
    bool becomes(const T& wanted) {  // whether that is news
        if (_value == wanted) return false;
        _value = wanted;
        return true;
    }

private:
    std::optional<T> _value;
};

struct Settings {
    std::array<Known<bool>, CAPABILITIES.size()> on;
    Known<bool> depth_writes;
    Known<GLenum> front, culled;
    Known<std::array<GLenum, 4>> blend;
    Known<GLuint> program;
    std::array<Known<std::pair<GLenum, GLuint>>, UNITS> textures;
};
Settings known;

}  // namespace

void forget_settings() { known = {}; }

void turn(GLenum capability, bool on) {
    // A capability that is not in the list makes at() throw.
    const auto at = std::find(CAPABILITIES.begin(), CAPABILITIES.end(), capability);
    if (!known.on.at(size_t(at - CAPABILITIES.begin())).becomes(on)) return;
    if (on) glEnable(capability);
    else glDisable(capability);
}

void set_depth_writes(bool on) {
    if (known.depth_writes.becomes(on)) glDepthMask(on ? GL_TRUE : GL_FALSE);
}

void set_front(GLenum winding) {
    if (known.front.becomes(winding)) glFrontFace(winding);
}

void set_culled(GLenum side) {
    if (known.culled.becomes(side)) glCullFace(side);
}

void set_blend(GLenum from, GLenum to, GLenum alpha_from, GLenum alpha_to) {
    if (known.blend.becomes({from, to, alpha_from, alpha_to})) glBlendFuncSeparate(from, to, alpha_from, alpha_to);
}

void use_program(GLuint program) {
    if (known.program.becomes(program)) glUseProgram(program);
}

void bind_texture(int unit, GLenum kind, GLuint texture) {
    if (!known.textures[size_t(unit)].becomes({kind, texture})) return;
    // The active unit is not remembered, as fill_texture() moves it too: it is chosen before each
    // bind.
    glActiveTexture(GLenum(GL_TEXTURE0 + unit));
    glBindTexture(kind, texture);
}

}  // namespace engine::gl
