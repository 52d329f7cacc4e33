/*
 * Gives the controls their fonts, boxes and colours, and helps to paint on a canvas. theme() sets
 * the general look of each kind of control; skin() then overrides it for a single button or
 * dialog, with boxes chosen by boxes_of(). Nearly all boxes come from panel(), so corners, borders
 * and margins are set in one place. Each font is loaded once, at its first use, and falls back to
 * the next lighter one and at last to the built-in font.
 */
#include "scripts/platform/ui_kit.h"

#include <algorithm>
#include <tuple>

#include "engine/ui/translation.h"
#include "scripts/platform/i18n.h"

namespace ui_kit {

using engine::Color;
using engine::ControlKind;
using engine::Font;
using engine::Sides;
using engine::StyleBox;
using engine::Vec2;
using enum engine::ControlState;

namespace {

// A file that is absent and one that does not load end the same way, with the fallback.
std::shared_ptr<Font> font_or(const char* name, const std::shared_ptr<Font>& fallback) {
    const auto font = engine::files::resource_exists(name) ? Font::load(name) : nullptr;
    return font ? font : fallback;
}

constexpr Color GLASS(0.06f, 0.08f, 0.12f), GLASS_HOVER(0.12f, 0.19f, 0.28f), INK = rgb(0x101820);

struct ButtonBoxes {
    StyleBox normal, hover, pressed, disabled;
};

// The kind picks the four boxes, and a name that is not known gets the plain ones at the end. Only
// action, hero and round take the radius as given; the others cap it at 16, 12 or 14.
ButtonBoxes boxes_of(std::string_view kind, int r) {
    const bool thick = kind == "action" || kind == "round";
    // Shared by all kinds but hero, with the thicker border for the two kinds that have thick ones
    // in their other states.
    const StyleBox disabled = panel(NAVY_GLASS.with_alpha(0.5f), r, white(0.22f), thick ? 3 : 1);
    if (kind == "action") {
        return {panel(GLASS.with_alpha(0.62f), r, white(0.85f), 4), panel(GLASS_HOVER.with_alpha(0.7f), r, ACCENT, 4),
                panel(ACCENT, r, white(1), 4), disabled};
    }
    if (kind == "hero") {
        return {panel(rgb(0xf1ede3), r, white(0), 0), panel(rgb(0xffffff), r, ACCENT, 3),
                panel(ACCENT, r, white(0.9f), 3), panel({0.95f, 0.93f, 0.89f, 0.62f}, r, white(0), 0)};
    }
    if (kind == "round") {
        return {panel(GLASS.with_alpha(0.66f), r, white(0.55f), 3), panel(GLASS_HOVER.with_alpha(0.72f), r, ACCENT, 3),
                panel(ACCENT, r, white(0.9f), 3), disabled};
    }
    if (kind == "primary") {
        const int corner = std::min(r, 16);
        return {panel(ACCENT, corner, white(0), 0), panel(rgb(0xd74048), corner, white(0), 0),
                panel(rgb(0xa9212c), corner, white(0), 0), disabled};
    }
    if (kind == "ghost") {
        const int corner = std::min(r, 12);
        return {panel(GLASS.with_alpha(0.55f), corner, white(0.14f), 1),
                panel({0.2f, 0.23f, 0.27f, 0.9f}, corner, white(0.3f), 1),
                panel({0.78f, 0.17f, 0.22f, 0.9f}, corner, ACCENT, 1), disabled};
    }
    const int corner = std::min(r, 14);
    return {panel({0.08f, 0.12f, 0.18f, 0.74f}, corner, white(0.22f), 1),
            panel(GLASS_HOVER.with_alpha(0.8f), corner, ACCENT, 1), panel(ACCENT, corner, white(0.6f), 1), disabled};
}

}  // namespace

static std::shared_ptr<Font> light() {
    static const auto font = font_or("assets/ui_font.otf", Font::built_in());
    return font;
}

// Chinese characters come in one weight, which is bold: what stands in a line with them is as heavy.
std::shared_ptr<Font> regular() { return i18n::in_chinese_characters() ? bold() : light(); }

std::shared_ptr<Font> bold() {
    static const auto font = font_or("assets/ui_bold.otf", light());
    return font;
}

std::shared_ptr<Font> black() {
    // Without the display file, display is heavy itself and must not become its own fallback. The
    // search keeps heavy from being entered twice.
    static const auto font = [] {
        const auto heavy = font_or("assets/ui_black.otf", bold());
        const auto display = font_or("assets/ui_display.ttf", heavy);
        // The display face has Latin letters alone; the heavy one gives it the rest.
        if (display != heavy && std::ranges::find(display->fallbacks(), heavy) == display->fallbacks().end()) {
            display->add_fallback(heavy);
        }
        return display;
    }();
    return font;
}

// Builds a new theme at each call, so changing one that was handed out leaves the others as they
// are.
std::shared_ptr<engine::Theme> theme() {
    auto made = std::make_shared<engine::Theme>();
    made->font = bold();
    made->font_size = 22;
    for (const ControlKind kind : {ControlKind::label, ControlKind::button, ControlKind::option_button,
                                   ControlKind::text_field, ControlKind::text_area, ControlKind::check_button,
                                   ControlKind::check_box, ControlKind::popup_menu}) {
        (*made)[kind].text.set_all(WHITE);
        (*made)[kind].text[disabled] = MUTED;
    }
    // The field that has the focus differs only by its accent border.
    for (const ControlKind kind : {ControlKind::text_field, ControlKind::text_area}) {
        engine::Look& look = (*made)[kind];
        look.box[normal] = panel(NAVY_LIGHT, 2, LINE);
        look.box[focus] = panel(NAVY_LIGHT, 2, ACCENT);
        look.placeholder = MUTED;
        look.caret = WHITE;
    }
    (*made)[ControlKind::popup_menu].box[normal] = panel(NAVY, 2, LINE);
    (*made)[ControlKind::popup_menu].box[hover] = panel(NAVY_LIGHT, 0, LINE);

    // What is on, filled or chosen has the accent everywhere.
    for (const ControlKind kind : {ControlKind::button, ControlKind::option_button}) {
        (*made)[kind].box[normal] = panel(NAVY_LIGHT, 2, LINE);
        (*made)[kind].box[hover] = panel(NAVY_LIGHT.lightened(0.1f), 2, LINE);
        (*made)[kind].box[pressed] = panel(ACCENT, 2, LINE);
        (*made)[kind].box[disabled] = panel(NAVY_LIGHT.with_alpha(0.5f), 2, LINE);
    }
    for (const ControlKind kind :
         {ControlKind::check_button, ControlKind::check_box, ControlKind::slider, ControlKind::progress_bar}) {
        // Takes the shape from the engine's own theme and changes only the fill; where that theme
        // has no such box, a default one serves.
        StyleBox box = engine::Theme::fallback()[kind].box[pressed].value_or(StyleBox());
        box.fill = ACCENT;
        (*made)[kind].box[pressed] = box;
    }
    (*made)[ControlKind::dialog].box[normal] = panel(NAVY, 14, LINE);
    (*made)[ControlKind::dialog].box[normal]->margins = Sides(20, 16);
    return made;
}

// The margins given here are those of ordinary panels; buttons and dialogs replace them
// afterwards.
StyleBox panel(const Color& fill, int radius, const Color& border, int border_width) {
    return StyleBox::flat(fill, float(radius), border, float(border_width), Sides(14, 8));
}

// A radius of zero or less becomes 999, as round as the kind allows: a primary button then gets
// 16, a ghost 12. Fractions are cut off, so 12.7 gives 12.
void skin(engine::Button& button, std::string_view kind, double radius) {
    ButtonBoxes boxes = boxes_of(kind, radius > 0 ? int(radius) : 999);
    // Tighter than the margins from panel(), which leaves more of a small button to its text.
    for (StyleBox* box : {&boxes.normal, &boxes.hover, &boxes.pressed, &boxes.disabled}) box->margins = Sides(6, 2);
    engine::Look& look = button.own_look();
    look.box[normal] = boxes.normal;
    look.box[hover] = boxes.hover;
    // Pressed looks the same with and without the pointer over it, so both states need the box.
    look.box[pressed] = look.box[hover_pressed] = boxes.pressed;
    look.box[disabled] = boxes.disabled;
    // Set explicitly, so that no focus box from the theme shows through.
    look.box[focus] = StyleBox();

    look.font = kind == "hero" || kind == "round" || kind == "primary" ? black() : bold();
    // Cleared first, since a button may be skinned again. A ghost sets no pressed colour below and
    // would otherwise keep the one from its former kind.
    look.text = {};
    look.outline = Color(0, 0, 0, 0.55f);
    look.outline_size = 0.0f;
    if (kind == "hero") {
        look.text.set_all(INK);
        look.text[disabled] = INK.with_alpha(0.7f);
        look.text[pressed] = look.text[hover_pressed] = ACCENT_DARK;
    } else {
        const bool primary = kind == "primary";
        look.text[normal] = look.text[hover] = primary ? ACCENT_DARK : WHITE;
        if (kind != "ghost") look.text[pressed] = look.text[hover_pressed] = ACCENT_DARK;
        look.text[disabled] = white(0.32f);
        // The outline helps white letters stand out from see-through glass. Hero and primary have
        // dark letters on a solid fill and stay without.
        if (!primary) look.outline_size = 2.0f;
    }
    // Told last, when the look is complete.
    button.look_changed();
}

void skin(engine::ConfirmDialog& dialog) {
    dialog.set_theme(theme());
    for (const auto& [name, font, color] : {std::tuple("Title", black(), WHITE), {"Text", regular(), MUTED}}) {
        // A dialog without a label of that name is passed over, as the cast then gives null.
        if (auto* label = dynamic_cast<engine::Label*>(dialog.find_child(name))) {
            label->set_font(font);
            label->set_text_color(color);
        }
    }
    skin(dialog.confirm_button(), "primary");
    skin(dialog.cancel_button(), "ghost");
}

void text(engine::Canvas& canvas, std::string_view text, const Vec2& position, int size, const Color& color,
          engine::Align align, const std::shared_ptr<Font>& font, int outline) {
    // Translated before it is measured, because the alignment depends on the width of the words
    // that are really shown.
    const std::string shown = engine::translation::translated(text);
    const Font& face = font ? *font : *bold();
    // The position is the point that the text is aligned to. A text 80 wide starts 40 to its left
    // when centred, and 80 to its left when aligned to the end.
    const float share = align == engine::Align::begin ? 0.0f : align == engine::Align::middle ? 0.5f : 1.0f;
    const float back = share > 0 ? face.width(shown, float(size)) * share : 0.0f;
    canvas.text(position - Vec2(back, 0), shown, face, float(size), color, float(outline), {0, 0, 0, 0.7f});
}

void rounded(engine::Canvas& canvas, const engine::Rect& rect, const Color& fill, double radius, const Color& border,
             double border_width) {
    // Radius and border are cut to whole units, so a border of 1.8 is drawn as 1.
    canvas.box(panel(fill, int(radius), border, int(border_width)), rect);
}

void diamond(engine::Canvas& canvas, const Vec2& centre, double radius, bool filled, const Color& color) {
    const float r = float(radius);
    // Top, right, bottom, left: the corners must follow each other round the shape, as both the
    // fill and the outline join them in this order.
    const Vec2 corners[] = {centre + Vec2(0, -r), centre + Vec2(r, 0), centre + Vec2(0, r), centre + Vec2(-r, 0)};
    canvas.polygon(corners, filled ? color : white(0.1f));
    // The last argument closes the line back to the top. Its width grows with the radius, 3.2 at
    // 20, but stays at 1.5 for radii below about 9.4.
    canvas.polyline(corners, filled ? color.lightened(0.2f) : white(0.85f), std::max(1.5f, 0.16f * r), true);
}

}  // namespace ui_kit
