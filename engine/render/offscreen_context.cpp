/*
 * Makes an OpenGL context that belongs to no window, through EGL. create() finds a display, picks
 * a configuration, makes the context and leaves it current; a failure on the way writes one line
 * to the log and gives nothing back. As no surface is bound, drawing has to go into framebuffer
 * objects.
 */
#include "engine/render/offscreen_context.h"

#include <epoxy/egl.h>

#include "engine/core/log.h"

namespace engine {

std::unique_ptr<OffscreenContext> OffscreenContext::create(bool embedded) {
    const auto fail = [](const char* why) {
        log_error(std::string("No pictures off screen: ") + why);
        return nullptr;
    };
    EGLDisplay display = EGL_NO_DISPLAY;
    if (epoxy_has_egl_extension(EGL_NO_DISPLAY, "EGL_MESA_platform_surfaceless")) {
        display = eglGetPlatformDisplayEXT(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr);
    }
    // The way by surfaceless needs no window system; where it is not offered or gives nothing, the
    // default display is tried.
    if (display == EGL_NO_DISPLAY) display = eglGetDisplay(EGL_DEFAULT_DISPLAY);
    if (display == EGL_NO_DISPLAY || !eglInitialize(display, nullptr, nullptr)) return fail("there is no EGL display");

    // eglCreateContext makes a context for the API bound at that moment, so this has to come
    // first.
    eglBindAPI(embedded ? EGL_OPENGL_ES_API : EGL_OPENGL_API);
    // Left out, the surface type would default to windows, which a surfaceless display may not
    // offer. 0 asks for no kind.
    const EGLint wanted[] = {EGL_SURFACE_TYPE, 0, EGL_RENDERABLE_TYPE, embedded ? EGL_OPENGL_ES3_BIT : EGL_OPENGL_BIT,
                             EGL_NONE};
    EGLConfig config = nullptr;
    EGLint found = 0;
    if (!eglChooseConfig(display, wanted, &config, 1, &found) || !found) return fail("no fitting configuration");
    const EGLint desktop[] = {
        EGL_CONTEXT_MAJOR_VERSION,           3,       EGL_CONTEXT_MINOR_VERSION, 3, EGL_CONTEXT_OPENGL_PROFILE_MASK,
        EGL_CONTEXT_OPENGL_CORE_PROFILE_BIT, EGL_NONE};
    const EGLint phone[] = {EGL_CONTEXT_MAJOR_VERSION, 3, EGL_CONTEXT_MINOR_VERSION, 0, EGL_NONE};
    const EGLContext context = eglCreateContext(display, config, EGL_NO_CONTEXT, embedded ? phone : desktop);
    if (context == EGL_NO_CONTEXT) return fail("no context of the needed version");

    std::unique_ptr<OffscreenContext> made(new OffscreenContext());
    made->_display = display;
    made->_context = context;
    made->make_current();
    return made;
}

OffscreenContext::~OffscreenContext() {
    // The display is the process's own: others may still draw on it.
    eglMakeCurrent(_display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    // Released above first: a context that is still current would only be marked for deletion.
    eglDestroyContext(_display, _context);
}

void OffscreenContext::make_current() { eglMakeCurrent(_display, EGL_NO_SURFACE, EGL_NO_SURFACE, _context); }

}  // namespace engine
