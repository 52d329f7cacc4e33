// Lines of text placed in a rectangle, for the controls of this floor.
#pragma once

#include <vector>

#include "engine/text/text_layout.h"
#include "engine/ui/control.h"

namespace engine {

struct TextLook {
    const Font& font;
    float size;
    Color color;
    float outline;
    Color outline_color;
};
TextLook text_look(const Control& control, ControlState state = ControlState::normal);

// Of the whole block; a line is as high as its font wants it, with the capitals in its middle.
Vec2 lines_size(const std::vector<TextLine>& lines, const Font& font, float size);
void draw_lines(Canvas& canvas, const std::vector<TextLine>& lines, const Rect& room, Align across, Align down,
                const TextLook& look);
// From a line's upper edge to its baseline.
float baseline_in_line(const Font& font, float size);

}  // namespace engine
