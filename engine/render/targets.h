// The pictures between a view's scene and its finished picture. All views share them: they grow to the largest one, and
// a view, or a lower 3D scale, uses a corner of them. What was larger than needed for a while becomes smaller again.
#pragma once

#include <array>

#include "engine/render/gl.h"
#include "engine/visual/texture.h"

namespace engine {

// A texture that can be drawn into, of which a part is in use.
class Sheet {
public:
    explicit Sheet(GLint format = GL_RGBA8) : _format(format) {}
    void fit(IVec2 wanted);      // grows
    void draw_into(IVec2 part);  // binds it, sets the viewport
    void fit_to_use();           // goes, where the parts since the last time were much smaller
    GLuint texture() { return *_texture; }
    GLuint frame() { return *_frame; }
    Vec4 part() const;  // for the shaders: scale, last texel's middle
    Vec2 texel() const { return 1.0f / Vec2(_size); }
    IVec2 used() const { return _used; }
    IVec2 size() const { return _size; }
    size_t bytes() const { return size_t(_size.x) * size_t(_size.y) * (_format == GL_RGBA16F ? 8 : 4); }

private:
    GLint _format;
    IVec2 _size{0}, _used{1}, _most{0};
    gl::TextureName _texture;
    gl::Framebuffer _frame;
};

class Targets {
public:
    static constexpr int GLOW_LEVELS = 5;
    Sheet light{GL_RGBA16F}, display;
    std::array<Sheet, GLOW_LEVELS> glow{Sheet(GL_RGBA16F), Sheet(GL_RGBA16F), Sheet(GL_RGBA16F), Sheet(GL_RGBA16F),
                                        Sheet(GL_RGBA16F)};

    void begin_scene(IVec2 size, int samples);  // binds colour and depth
    void end_scene();                           // the scene is in `light`
    void fit_to_use();                          // now and then
    size_t bytes() const;

private:
    gl::Renderbuffer _depth, _many_depth, _many_colour;
    gl::Framebuffer _many;
    IVec2 _many_size{0}, _depth_size{0};
    int _samples = 1, _many_samples = 0;
    bool _many_used = false;
};

}  // namespace engine
