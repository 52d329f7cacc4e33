/*
 * Places measured lines in a rectangle and draws them one line height apart. text_look() gathers a
 * control's font, size and colours for draw_lines(), which needs the widths of the lines for
 * middle and end.
 */
#include "engine/ui/text_block.h"

#include <algorithm>

namespace engine {

namespace {
float offset(Align align, float room, float taken) {
    // Text larger than its room gets a negative offset: 120 in a room of 100 starts at -10 for the
    // middle and at -20 for the end.
    return align == Align::begin ? 0 : align == Align::middle ? (room - taken) * 0.5f : room - taken;
}
}  // namespace

// The result refers to the control's font and must not outlive it.
TextLook text_look(const Control& control, ControlState state) {
    // Faint letters have a faint outline, or they would turn dark.
    const Color color = control.text_color(state), outline = control.outline_color();
    return {control.font(), control.font_size(), color, control.outline_size(),
            outline.with_alpha(outline.a * color.a)};
}

// A line of 20 with capitals of 12 has its baseline at 16, which leaves 4 above and below them.
float baseline_in_line(const Font& font, float size) { return (font.line_height(size) + font.cap_height(size)) * 0.5f; }

Vec2 lines_size(const std::vector<TextLine>& lines, const Font& font, float size) {
    Vec2 whole(0, font.line_height(size) * float(lines.size()));
    for (const TextLine& line : lines) whole.x = std::max(whole.x, line.width);
    return whole;
}

void draw_lines(Canvas& canvas, const std::vector<TextLine>& lines, const Rect& room, Align across, Align down,
                const TextLook& look) {
    const float height = look.font.line_height(look.size);
    float y = room.position.y + offset(down, room.size.y, height * float(lines.size())) +
              baseline_in_line(look.font, look.size);
    for (const TextLine& line : lines) {
        canvas.text({room.position.x + offset(across, room.size.x, line.width), y}, line.text, look.font, look.size,
                    look.color, look.outline, look.outline_color);
        y += height;
    }
}

}  // namespace engine
