// What the driver was told last, so that it hears only of changes: a browser spends as much on one such call as the game
// on a whole node. All that draws sets these here. Each frame begins with forget_settings(): nothing is kept from
// another context, nor of names that were given out anew.
#pragma once

#include "engine/render/gl.h"

namespace engine::gl {

void forget_settings();

void turn(GLenum capability, bool on);  // glEnable, glDisable
void set_depth_writes(bool on);
void set_front(GLenum winding);
void set_culled(GLenum side);
void set_blend(GLenum from, GLenum to, GLenum alpha_from, GLenum alpha_to);
inline void set_blend(GLenum from, GLenum to) { set_blend(from, to, from, to); }
void use_program(GLuint program);
void bind_texture(int unit, GLenum kind, GLuint texture);

}  // namespace engine::gl
