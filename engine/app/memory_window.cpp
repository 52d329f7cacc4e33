/*
 * Gives the program a picture without a window: the factory makes an OpenGL context, and the
 * object then draws into a framebuffer backed by a texture of fixed size.
 */
#include <epoxy/gl.h>

#include "engine/app/window.h"
#include "engine/render/offscreen_context.h"

namespace engine {

namespace {

class MemoryWindow : public Application::Window {
public:
    MemoryWindow(std::unique_ptr<OffscreenContext> context, IVec2 pixels)
        : _context(std::move(context)), _pixels(pixels) {
        glGenTextures(1, &_picture);
        glBindTexture(GL_TEXTURE_2D, _picture);
        glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, pixels.x, pixels.y, 0, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
        // The default filter expects mipmaps, and with only level 0 here the texture would be
        // incomplete when sampled.
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
        glGenFramebuffers(1, &_framebuffer);
        glBindFramebuffer(GL_FRAMEBUFFER, _framebuffer);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, _picture, 0);
    }
    // Members are destroyed after this body, so _context still exists while the names made in it
    // are deleted.
    ~MemoryWindow() override {
        glDeleteFramebuffers(1, &_framebuffer);
        glDeleteTextures(1, &_picture);
    }
    IVec2 pixels() const override { return _pixels; }
    unsigned framebuffer() const override { return _framebuffer; }
    // There are no buffers to swap; this submits the commands without waiting for them to finish.
    void show() override { glFlush(); }
    void take_events(Application&) override {}

private:
    std::unique_ptr<OffscreenContext> _context;
    IVec2 _pixels;
    unsigned _picture = 0, _framebuffer = 0;
};

}  // namespace

std::unique_ptr<Application::Window> Application::Window::in_memory(IVec2 pixels, bool embedded) {
    auto context = OffscreenContext::create(embedded);
    if (!context) return nullptr;
    return std::make_unique<MemoryWindow>(std::move(context), pixels);
}

}  // namespace engine
