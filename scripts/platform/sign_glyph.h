// The catcher's hand between his knees, showing one to four fingers: the sign for a pitch. Draws and keeps nothing.
#pragma once

#include "engine/ui/canvas.h"

namespace sign_glyph {

// From 0.62 of the size above the centre to the fingertips below it.
void paint(engine::Canvas& canvas, const engine::Vec2& centre, double size, int fingers);

}  // namespace sign_glyph
