/*
 * Makes flat boxes and the engine's default theme. fallback() first gives every look the same
 * colours and an empty box, then replaces the boxes of single kinds of control. A state that gets
 * no value here stays empty, for the lookup to fill from another state. The theme is made at the
 * first call and shared as const afterwards: copy it to change it.
 */
#include "engine/ui/style.h"

namespace engine {

// The shadow keeps its default and so does not show; set it on the result where one is wanted.
StyleBox StyleBox::flat(const Color& fill, float radius, const Color& border, float border_width,
                        const Sides& margins) {
    StyleBox box;
    box.fill = fill;
    box.radius = radius;
    box.border = border;
    box.border_width = border_width;
    box.margins = margins;
    return box;
}

const Theme& Theme::fallback() {
    static const Theme theme = [] {
        using enum ControlState;
        constexpr Color TEXT(0.93f, 0.94f, 0.95f), MUTED(0.6f, 0.64f, 0.69f), ACCENT(0.33f, 0.55f, 0.85f);
        constexpr Color LOW(0.11f, 0.13f, 0.16f), MIDDLE(0.18f, 0.21f, 0.25f), HIGH(0.25f, 0.29f, 0.34f),
            LINE(1, 1, 1, 0.16f);
        const Sides margins(10, 5);
        Theme made;
        for (Look& look : made.looks) {
            look.text.set_all(TEXT);
            // set_all() writes over each state, so the muted value has to follow it.
            look.text[disabled] = MUTED;
            look.icon.set_all(TEXT);
            look.icon[disabled] = MUTED;
            // An empty box rather than none: a lookup for a kind without a box of its own ends
            // here and draws nothing.
            look.box[normal] = StyleBox();
            look.outline = Color(0, 0, 0, 0.75f);
            look.outline_size = 0;
            look.placeholder = MUTED;
            look.caret = TEXT;
            look.selection = ACCENT.with_alpha(0.55f);
        }
        for (const ControlKind kind : {ControlKind::button, ControlKind::option_button}) {
            auto& box = made[kind].box;
            box[normal] = StyleBox::flat(MIDDLE, 4, LINE, 1, margins);
            box[hover] = StyleBox::flat(HIGH, 4, LINE, 1, margins);
            box[pressed] = StyleBox::flat(ACCENT, 4, LINE, 1, margins);
            box[disabled] = StyleBox::flat(LOW, 4, LINE, 1, margins);
        }
        for (const ControlKind kind : {ControlKind::text_field, ControlKind::text_area}) {
            // Hover and disabled get no box, so they look as in normal; focus differs by the
            // colour of its border alone.
            made[kind].box[normal] = StyleBox::flat(LOW, 4, LINE, 1, margins);
            made[kind].box[focus] = StyleBox::flat(LOW, 4, ACCENT, 1, margins);
        }
        made[ControlKind::panel].box[normal] = StyleBox::flat(LOW, 4, LINE, 1, margins);
        made[ControlKind::dialog].box[normal] = StyleBox::flat(LOW, 6, LINE, 1, Sides(20, 16));
        made[ControlKind::popup_menu].box[normal] = StyleBox::flat(LOW, 4, LINE, 1, Sides(4));
        // These margins also go into the height of a row in OptionList: 4 above and 4 below the
        // line.
        made[ControlKind::popup_menu].box[hover] = StyleBox::flat(HIGH, 2, {}, 0, Sides(8, 4));
        made[ControlKind::popup_menu].box[hover]->border = LINE.with_alpha(0);
        made[ControlKind::progress_bar].box[normal] = StyleBox::flat(LOW, 4, LINE, 1);
        made[ControlKind::progress_bar].box[pressed] = StyleBox::flat(ACCENT, 4);
        made[ControlKind::slider].box[normal] = StyleBox::flat(MIDDLE, 999, LINE, 1);
        made[ControlKind::slider].box[pressed] = StyleBox::flat(ACCENT, 999);
        made[ControlKind::scroll_bar].box[pressed] = StyleBox::flat(Color(1, 1, 1, 0.28f), 999);
        made[ControlKind::check_button].box[normal] = StyleBox::flat(MIDDLE, 999, LINE, 1);
        made[ControlKind::check_button].box[pressed] = StyleBox::flat(ACCENT, 999);
        made[ControlKind::check_box].box[normal] = StyleBox::flat(LOW, 3, Color(1, 1, 1, 0.4f), 1);
        made[ControlKind::check_box].box[pressed] = StyleBox::flat(ACCENT, 3, ACCENT, 1);
        return made;
    }();
    return theme;
}

}  // namespace engine
