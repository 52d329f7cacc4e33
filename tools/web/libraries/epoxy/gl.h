// libepoxy's names where there is but one OpenGL: a browser's, which is ES 3.0.
#pragma once

#include <string.h>

#include <GLES3/gl3.h>
#include <GLES2/gl2ext.h>

#define GL_TEXTURE_CUBE_MAP_SEAMLESS 0x884F  // always so in ES
#define glDepthRange glDepthRangef

static inline bool epoxy_is_desktop_gl() { return false; }
static inline int epoxy_gl_version() { return 30; }
static inline bool epoxy_has_gl_extension(const char* name) {
    return strstr((const char*)glGetString(GL_EXTENSIONS), name) != nullptr;
}
