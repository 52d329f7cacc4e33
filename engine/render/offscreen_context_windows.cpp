// Windows gives contexts to windows only: each has one that nobody sees.
#define WIN32_LEAN_AND_MEAN
#include <windows.h>

#include "engine/core/log.h"
#include "engine/render/offscreen_context.h"

namespace engine {

namespace {

// The extensions WGL_ARB_create_context_profile and WGL_EXT_create_context_es2_profile. They, too, are asked for within
// a context, an old one.
constexpr int MAJOR = 0x2091, MINOR = 0x2092, PROFILE = 0x9126, CORE = 1, EMBEDDED = 4;
using Create = HGLRC(WINAPI*)(HDC, HGLRC, const int*);

// The function that makes contexts of a chosen version can only be looked up while some context is
// current. So an old one is made for the lookup and deleted again, whether or not the new one came
// about. Nothing is current afterwards.
HGLRC make_context(HDC surface, bool embedded) {
    const HGLRC old = wglCreateContext(surface);
    if (!old) return nullptr;
    wglMakeCurrent(surface, old);
    void* const found = reinterpret_cast<void*>(wglGetProcAddress("wglCreateContextAttribsARB"));
    const auto create = reinterpret_cast<Create>(found);
    // Pairs of name and value, ended by 0: version 3.0 of OpenGL ES, or 3.3 core.
    const int wanted[] = {MAJOR, 3, MINOR, embedded ? 0 : 3, PROFILE, embedded ? EMBEDDED : CORE, 0};
    // A driver without the extension gives no function, and the caller sees the same null as for a
    // refused version.
    const HGLRC made = create ? create(surface, nullptr, wanted) : nullptr;
    wglMakeCurrent(nullptr, nullptr);
    wglDeleteContext(old);
    return made;
}

}  // namespace

std::unique_ptr<OffscreenContext> OffscreenContext::create(bool embedded) {
    const HWND window = CreateWindowW(L"STATIC", L"", WS_POPUP, 0, 0, 1, 1, nullptr, nullptr, nullptr, nullptr);
    const HDC surface = GetDC(window);
    PIXELFORMATDESCRIPTOR format{};
    format.nSize = sizeof(format);
    format.nVersion = 1;
    format.dwFlags = PFD_DRAW_TO_WINDOW | PFD_SUPPORT_OPENGL;
    format.cColorBits = 32;
    // A context can only be made for a surface that has its pixel format, and a window takes one
    // only once.
    SetPixelFormat(surface, ChoosePixelFormat(surface, &format), &format);
    const HGLRC context = make_context(surface, embedded);
    if (!context) {
        log_error("No pictures off screen: no context of the needed version");
        DestroyWindow(window);
        return nullptr;
    }
    std::unique_ptr<OffscreenContext> made(new OffscreenContext());
    // Only the device context is kept; the destructor finds the window again through it.
    made->_display = surface;
    made->_context = context;
    made->make_current();
    return made;
}

OffscreenContext::~OffscreenContext() {
    wglMakeCurrent(nullptr, nullptr);
    wglDeleteContext(HGLRC(_context));
    DestroyWindow(WindowFromDC(HDC(_display)));
}

void OffscreenContext::make_current() { wglMakeCurrent(HDC(_display), HGLRC(_context)); }

}  // namespace engine
