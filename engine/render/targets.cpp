/*
 * Keeps the textures and renderbuffers that a scene is drawn into, and sizes them by what is asked
 * of them. begin_scene() opens a scene and end_scene() brings it into light; with more than one
 * sample the drawing goes into a framebuffer of its own in between. fit_to_use() drops what was
 * used too little since its last call, and the sizes set to zero there make the next use create it
 * again.
 */
#include "engine/render/targets.h"

#include <algorithm>
#include <utility>

namespace engine {

void Sheet::fit(IVec2 wanted) {
    if (wanted.x <= _size.x && wanted.y <= _size.y) return;
    // Each side grows by itself: 1920 by 1080, then 1080 by 1920, makes 1920 by 1920. New storage
    // loses what was drawn.
    _size = glm::max(_size, wanted);
    gl::fill_texture(GL_TEXTURE_2D, *_texture);
    const bool light = _format == GL_RGBA16F;
    glTexImage2D(GL_TEXTURE_2D, 0, _format, _size.x, _size.y, 0, GL_RGBA, light ? GL_HALF_FLOAT : GL_UNSIGNED_BYTE,
                 nullptr);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    glBindFramebuffer(GL_FRAMEBUFFER, *_frame);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, *_texture, 0);
}

void Sheet::draw_into(IVec2 part) {
    fit(part);
    _used = part;
    _most = glm::max(_most, part);
    glBindFramebuffer(GL_FRAMEBUFFER, *_frame);
    glViewport(0, 0, part.x, part.y);
}

void Sheet::fit_to_use() {
    const IVec2 most = std::exchange(_most, IVec2(0));
    // Kept when the largest part fills at least half: 1000 by 900 in 2000 by 1000 is 0.9 of 2
    // million texels, so that sheet goes. One that nobody drew into counts as 0.
    if (most.x * most.y * 2 >= _size.x * _size.y) return;
    _size = IVec2(0);
    _texture = {}, _frame = {};
}

// With 100 of 400 texels used, the scale is 0.25 and the limit 99.5 / 400; a linear lookup held to
// it takes nothing from beyond the part.
Vec4 Sheet::part() const { return Vec4(Vec2(_used) / Vec2(_size), (Vec2(_used) - 0.5f) / Vec2(_size)); }

void Targets::begin_scene(IVec2 size, int samples) {
    GLint most = 1;
    if (samples > 1) glGetIntegerv(GL_MAX_SAMPLES, &most);
    _samples = std::min(samples, int(most));
    light.draw_into(size);
    if (_samples < 2) {
        if (_depth_size != light.size()) {
            _depth_size = light.size();
            glBindRenderbuffer(GL_RENDERBUFFER, *_depth);
            glRenderbufferStorage(GL_RENDERBUFFER, GL_DEPTH_COMPONENT24, _depth_size.x, _depth_size.y);
            glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_RENDERBUFFER, *_depth);
        }
        return;
    }
    if (_depth_size != light.size()) {
        // A smaller depth beside it would hold the resolved picture to its size.
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_RENDERBUFFER, 0);
        _depth_size = IVec2(0);
    }
    _many_used = true;
    // The viewport from light.draw_into() still holds, as it does not belong to a framebuffer.
    glBindFramebuffer(GL_FRAMEBUFFER, *_many);
    if (_many_size != light.size() || _many_samples != _samples) {
        _many_size = light.size(), _many_samples = _samples;
        glBindRenderbuffer(GL_RENDERBUFFER, *_many_colour);
        glRenderbufferStorageMultisample(GL_RENDERBUFFER, _samples, GL_RGBA16F, _many_size.x, _many_size.y);
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, *_many_colour);
        glBindRenderbuffer(GL_RENDERBUFFER, *_many_depth);
        glRenderbufferStorageMultisample(GL_RENDERBUFFER, _samples, GL_DEPTH_COMPONENT24, _many_size.x, _many_size.y);
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_RENDERBUFFER, *_many_depth);
    }
}

void Targets::end_scene() {
    if (_samples < 2) return;
    const IVec2 size = light.used();
    glBindFramebuffer(GL_READ_FRAMEBUFFER, *_many);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, light.frame());
    glBlitFramebuffer(0, 0, size.x, size.y, 0, 0, size.x, size.y, GL_COLOR_BUFFER_BIT, GL_NEAREST);
}

void Targets::fit_to_use() {
    light.fit_to_use();
    // The framebuffer went with the texture, so the depth has to be attached to a new one.
    if (light.size() == IVec2(0)) _depth_size = IVec2(0);
    display.fit_to_use();
    for (Sheet& level : glow) level.fit_to_use();
    if (std::exchange(_many_used, false)) return;
    _many = {}, _many_colour = {}, _many_depth = {};
    _many_size = IVec2(0);
}

size_t Targets::bytes() const {
    const auto pixels = [](IVec2 size) { return size_t(size.x) * size_t(size.y); };
    size_t bytes = light.bytes() + display.bytes() + pixels(_depth_size) * 4;
    for (const Sheet& level : glow) bytes += level.bytes();
    // 12 is 8 bytes of colour and 4 of depth for each sample.
    return bytes + pixels(_many_size) * size_t(_many_samples) * 12;
}

}  // namespace engine
