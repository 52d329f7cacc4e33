/*
 * Measures, draws and handles input for the stock controls. Label and Button setters call
 * look_changed() for what content_size() reads and request_redraw() for the rest. A button press
 * runs from on_pointer() through fire() to the virtual act(), which CheckButton and OptionButton
 * extend with their own state and signals. Button::draw_content() lays out icon and text for the
 * buttons here; subclasses draw their mark or arrow and pass it the rectangle that is left. Signal
 * handlers may destroy the control, so code that goes on after an emit checks a Handle first.
 */
#include "engine/ui/controls.h"

#include <algorithm>
#include <cmath>

#include "engine/core/text.h"
#include "engine/ui/option_list.h"
#include "engine/ui/text_block.h"
#include "engine/ui/translation.h"
#include "engine/ui/ui.h"

namespace engine {

namespace {

constexpr float SMALLEST_TEXT = 0.6f;  // of its size, on a button that is too narrow for it

std::string shown_text(const std::string& text, bool translate) {
    return translate ? translation::translated(text) : text;
}
Rect whole(const Canvas& canvas) { return {Vec2(0.0f), canvas.size()}; }
// Margins larger than the rectangle give a size of zero, not a negative one, so the callers can
// divide and align without testing.
Rect within(const Rect& rect, const Sides& margins) {
    return {rect.position + Vec2(margins.left, margins.top), glm::max(rect.size - margins.sum(), Vec2(0.0f))};
}
// With "…" where they are too wide.
void cut_lines(std::vector<TextLine>& lines, const Font& font, float size, float width) {
    for (TextLine& line : lines) {
        if (line.width <= width) continue;
        line.text = cut_to_width(font, line.text, size, width);
        // Measured again, since the old width belongs to the uncut text and would put an aligned
        // line in the wrong place.
        line.width = font.width(line.text, size);
    }
}

}  // namespace

// --- label

void Label::set_text(std::string text) {
    // Compares the text as given, before translation.
    if (text == _text) return;
    _text = std::move(text);
    look_changed();
}
void Label::set_align(Align across, Align down) {
    _across = across;
    _down = down;
    request_redraw();
}
void Label::set_fit(Fit fit) {
    _fit = fit;
    look_changed();
}
void Label::set_translate(bool on) {
    _translate = on;
    look_changed();
}

// A cut label asks for no width and one line of height, as it can shrink to whatever it gets. A
// wrapping one asks for no width either, but its height follows from the width passed in.
// Otherwise the width is rounded up, 87.2 to 88, so that whole pixels still hold the text.
Vec2 Label::content_size(float width) const {
    if (_fit == Fit::cut) return {0, font().line_height(font_size())};
    const auto lines = break_lines(font(), shown_text(_text, _translate), font_size(), _fit == Fit::wrap ? width : 0);
    const Vec2 size = lines_size(lines, font(), font_size());
    return {_fit == Fit::wrap ? 0 : std::ceil(size.x), size.y};
}

void Label::draw(Canvas& canvas) {
    canvas.box(box(), whole(canvas));
    if (_text.empty()) return;
    const Rect room = within(whole(canvas), box().margins);
    const TextLook look = text_look(*this);
    // Broken with the same rule as in content_size(), here against the width inside the margins; 0
    // stands for lines that are not wrapped.
    auto lines = break_lines(look.font, shown_text(_text, _translate), look.size, _fit == Fit::wrap ? room.size.x : 0);
    if (_fit == Fit::cut) cut_lines(lines, look.font, look.size, room.size.x);
    draw_lines(canvas, lines, room, _across, _down, look);
}

// --- button

void Button::set_text(std::string text) {
    if (text == _text) return;
    _text = std::move(text);
    look_changed();
}
void Button::set_align(Align across) {
    _across = across;
    request_redraw();
}
void Button::set_cut(bool on) {
    _cut = on;
    request_redraw();
}
void Button::set_translate(bool on) {
    _translate = on;
    look_changed();
}
void Button::set_icon(std::shared_ptr<Texture> icon, float max_width) {
    _icon = std::move(icon);
    _icon_width = max_width;
    look_changed();
}
void Button::set_disabled(bool on) {
    if (on == _disabled) return;
    _disabled = on;
    request_redraw();
}

void Button::fire() {
    // Tested here as well as on the press, because fire() is also called from outside and a button
    // may be disabled while it is held.
    if (!_disabled) act();
}

void Button::show_pressed(bool on) {
    if (on == _shown_pressed) return;
    _shown_pressed = on;
    request_redraw();
}

// Disabled wins over pressed, and pressed over hover. Pressed covers both the pointer holding the
// button and show_pressed().
ControlState Button::state() const {
    if (_disabled) return ControlState::disabled;
    if (shows_pressed()) return hovered() ? ControlState::hover_pressed : ControlState::pressed;
    return hovered() ? ControlState::hover : ControlState::normal;
}

void Button::on_pointer(PointerEvent& event) {
    using Kind = PointerEvent::Kind;
    if (event.kind == Kind::wheel) {
        // The wheel means nothing to a button, so the event is given back as not handled.
        event.handled = false;
    } else if (event.kind == Kind::press && event.button == MouseButton::left && !_disabled) {
        // _held lasts from the press to the release or cancel, wherever the pointer goes.
        // _held_inside follows whether it is over the button, and is what shows_pressed() reads.
        _held = _held_inside = true;
        request_redraw();
        button_down.emit();
    } else if (event.kind == Kind::move && _held) {
        const bool inside = has_point(event.position);
        // Redraws only when the pointer crosses the edge, not on each move.
        if (inside != std::exchange(_held_inside, inside)) request_redraw();
    } else if ((event.kind == Kind::release || event.kind == Kind::cancel) && event.button == MouseButton::left &&
               _held) {
        // Settled before button_up is emitted, as the button may be gone afterwards. A cancel ends
        // the hold but does not fire, and neither does a release outside.
        const bool fires = event.kind == Kind::release && has_point(event.position);
        _held = _held_inside = false;
        request_redraw();
        const Handle<Button> self(this);  // a handler may take the whole page away
        button_up.emit();
        // A button disabled during the hold still gets its button_up, but fire() then does
        // nothing.
        if (self && fires) fire();
    }
}

// The icon is scaled to the height of the text, and the gap counts only where there is text. With
// a text of 100 x 24, a font size of 20 and an icon of 48 x 48 without a width limit, the icon
// becomes 24 wide and the gap 8, so the width is 132 plus margins.
Vec2 Button::content_size(float) const {
    const auto lines = break_lines(font(), shown_text(_text, _translate), font_size());
    Vec2 size = lines_size(lines, font(), font_size());
    if (_icon) size.x += icon_size(size.y).x + (_text.empty() ? 0 : icon_gap());
    return glm::ceil(size + box().margins.sum());
}

float Button::icon_gap() const { return font_size() * 0.4f; }

// Keeps the proportions: the icon fills the height unless that makes it wider than _icon_width,
// where 0 means no limit. An icon of 64 x 32 in a height of 32 with a limit of 40 is scaled by
// 0.625 to 40 x 20. Needs _icon to be set.
Vec2 Button::icon_size(float height) const {
    const Vec2 own(float(_icon->width()), float(_icon->height()));
    // A texture without an extent would lead to a division by zero below.
    if (own.x <= 0 || own.y <= 0) return Vec2(0.0f);
    const float scale = std::min(height / own.y, _icon_width > 0 ? _icon_width / own.x : height / own.y);
    return own * scale;
}

void Button::draw(Canvas& canvas) {
    const ControlState now = state();
    canvas.box(box(now), whole(canvas));
    draw_content(canvas, within(whole(canvas), box(now).margins), now);
}

// Draws into the given rectangle alone and leaves the background to the caller. Text is first
// measured at full size, then shrunk, or cut if _cut is set; beside an icon it is not shrunk.
void Button::draw_content(Canvas& canvas, const Rect& given, ControlState now) {
    TextLook look = text_look(*this, now);
    auto lines = break_lines(look.font, shown_text(_text, _translate), look.size);
    Rect room = given;
    const Vec2 wanted = lines_size(lines, look.font, look.size);
    // What is too wide is written smaller. A disc has less room above and below its middle.
    const bool disc = size().x == size().y && box(now).radius >= size().x / 2;
    // The width of the circle at the upper and lower edge of the text, by Pythagoras: a disc of
    // 100 with text 28 high has sqrt(10000 - 784) = 96 there.
    const float chord = disc ? std::sqrt(std::max(0.0f, size().x * size().x - wanted.y * wanted.y)) : room.size.x;
    // The lower bound of 1 keeps an empty text from dividing by zero.
    const float share = std::min(room.size.x, chord) / std::max(1.0f, wanted.x);
    // Text 100 wide in a room of 80 is written at 0.8 of its size. Below SMALLEST_TEXT it shrinks
    // no further and may stick out.
    if (!_cut && !_icon && share < 1) {
        look.size *= std::max(SMALLEST_TEXT, share);
        // The lines carry widths of the old size, so they are made anew.
        lines = break_lines(look.font, shown_text(_text, _translate), look.size);
    }
    if (_icon) {
        const Vec2 icon = icon_size(room.size.y);
        const float text_width = _text.empty() ? 0 : lines_size(lines, look.font, look.size).x + icon_gap();
        // Icon, gap and text are aligned as one group. In a room of 200 with an icon of 24, a gap
        // of 8 and text of 100, 68 are free; in the middle the icon starts at 34 and the text at
        // 66. If the text is too wide nothing is free, the icon goes to the left edge and the text
        // gets the rest.
        const float free = std::max(0.0f, room.size.x - icon.x - text_width);
        const float before = _across == Align::begin ? 0 : _across == Align::middle ? free * 0.5f : free;
        canvas.picture(_icon, {room.position + Vec2(before, (room.size.y - icon.y) * 0.5f), icon}, icon_color(now));
        const float taken = before + icon.x + icon_gap();
        room = {room.position + Vec2(taken, 0), {std::max(0.0f, room.size.x - taken), room.size.y}};
    }
    // Comes after the icon, so that a button with an icon alone still shows it.
    if (_text.empty()) return;
    // Has to wait until the icon has taken its share of the room.
    if (_cut) cut_lines(lines, look.font, look.size, room.size.x);
    // Beside an icon the alignment is already in the position of the group, so the text simply
    // starts where the room does.
    draw_lines(canvas, lines, room, _icon ? Align::begin : _across, Align::middle, look);
}

// Button::on_pointer() asks this too, so a held pointer that slides into a corner counts as having
// left the button.
bool RoundButton::has_point(const Vec2& own_point) const {
    return glm::distance(own_point, size() * 0.5f) <= size().x * 0.5f;
}

// --- on and off

void CheckButton::set_on(bool on) {
    if (on == _on) return;
    _on = on;
    request_redraw();
}

// The state flips before toggled goes out, so handlers already read the new on(). pressed follows
// after toggled, and only if the button outlived its handlers.
void CheckButton::act() {
    set_on(!_on);
    const Handle<CheckButton> self(this);
    toggled.emit(_on);
    if (self) Button::act();
}

// In shares of the font size, so the mark grows with the caption: at 20 the switch is 38 x 21 and
// the box 21 x 21.
Vec2 CheckButton::mark_size() const { return Vec2(1.9f, 1.05f) * font_size(); }
Vec2 CheckBox::mark_size() const { return Vec2(1.05f) * font_size(); }

// No box margins are added, because the box is drawn under the mark and not around the whole
// control.
Vec2 CheckButton::content_size(float width) const {
    const Vec2 text = text_size(width), mark = mark_size();
    return {text.x + icon_gap() + mark.x, std::max(text.y, mark.y)};
}

Vec2 CheckButton::text_size(float) const {
    return glm::ceil(
        lines_size(break_lines(font(), translation::translated(text()), font_size()), font(), font_size()));
}

// The switch stands at the right end and the caption takes what is left of it. The pressed box
// stands for on here, whatever the pointer does.
void CheckButton::draw(Canvas& canvas) {
    const Vec2 mark = mark_size(), room = canvas.size();
    const Rect place({room.x - mark.x, (room.y - mark.y) * 0.5f}, mark);
    StyleBox ground = box(_on ? ControlState::pressed : ControlState::normal);
    if (disabled()) {
        constexpr float DIM = 0.3f;
        // Fades a copy of the box, so that on and off can still be told apart while disabled.
        for (Color* const color : {&ground.fill, &ground.border, &ground.shadow}) color->a *= DIM;
    }
    canvas.box(ground, place);
    const float radius = mark.y * 0.5f;
    // The knob rests against the right end when on and the left end when off: for a switch from 62
    // to 100 with a radius of 10.5 that is 89.5 or 72.5.
    const Vec2 knob(_on ? place.end().x - radius : place.position.x + radius, place.centre().y);
    canvas.circle(knob, radius * 0.7f, text_color(disabled() ? ControlState::disabled : ControlState::normal));
    draw_content(canvas, {0, 0, std::max(0.0f, room.x - mark.x - icon_gap()), room.y}, state());
}

void CheckBox::draw(Canvas& canvas) {
    const Vec2 mark = mark_size(), room = canvas.size();
    const Rect place({0, (room.y - mark.y) * 0.5f}, mark);
    canvas.box(box(on() ? ControlState::pressed : ControlState::normal), place);
    if (on()) {
        // Maps shares of the mark to canvas positions, so the tick keeps its shape at any font
        // size.
        const auto at = [&](float x, float y) { return place.position + Vec2(x, y) * mark; };
        canvas.polyline({at(0.22f, 0.52f), at(0.43f, 0.73f), at(0.79f, 0.29f)}, text_color(), mark.x * 0.13f);
    }
    const float taken = mark.x + icon_gap();
    draw_content(canvas, {taken, 0, std::max(0.0f, room.x - taken), room.y}, state());
}

// --- option button

void OptionButton::set_items(std::vector<std::string> items) {
    _items = std::move(items);
    // Keeps the index, not the item: with the fifth of five chosen, a new list of three ends with
    // none chosen and an empty text.
    select(_selected);
}

// An index outside the list counts as -1, so _selected can be used as an index wherever it is not
// negative.
void OptionButton::select(int index) {
    _selected = index >= 0 && index < int(_items.size()) ? index : -1;
    set_text(_selected < 0 ? "" : _items[size_t(_selected)]);
}

void OptionButton::set_list_font_size(float size) { _list_font_size = size; }
bool OptionButton::list_open() const { return bool(_list); }

void OptionButton::act() {
    Button::act();
    open_list();
}

void OptionButton::open_list() {
    // Needs a tree for the modal layer, and an open list is not opened twice.
    if (_list || !tree() || disabled() || _items.empty()) return;
    auto list = std::make_unique<OptionList>(_items, _selected, _list_font_size > 0 ? _list_font_size : font_size());
    list->chosen.connect(*this, [this](int index) {
        // The list is closed and the choice stored before chosen goes out, so a handler finds the
        // button in its final state.
        close_list();
        select(index);
        chosen.emit(index);
    });
    OptionList& opened = add(std::move(list));
    opened.place_at(*this);
    // The list belongs to the children from add() on; _list merely watches it.
    _list = &opened;
    Ui::of(*tree()).open_modal(opened, [this] { close_list(); });
}

// Does nothing where no list is open. The list is hidden at once but freed later, because this
// also runs inside its own chosen signal. With _list cleared, list_open() is false right away.
void OptionButton::close_list() {
    if (!_list) return;
    if (tree()) Ui::of(*tree()).close_modal(*_list);
    _list->set_visible(false);
    _list->free_later();
    _list = nullptr;
}

// Wide enough for the widest item in the active language, so the button keeps its size whichever
// is chosen. The extra 1.2 of the font size holds the arrow, for which draw() takes 0.84.
Vec2 OptionButton::content_size(float width) const {
    Vec2 size = Button::content_size(width);
    for (const std::string& item : _items) {
        size.x = std::max(size.x, font().width(translation::translated(item), font_size()) + box().margins.sum().x);
    }
    return size + Vec2(font_size() * 1.2f, 0);
}

void OptionButton::draw(Canvas& canvas) {
    const ControlState now = state();
    canvas.box(box(now), whole(canvas));
    Rect room = within(whole(canvas), box(now).margins);
    const float arrow = font_size() * 0.28f;
    const Vec2 at(room.end().x - arrow, room.centre().y - arrow * 0.25f);
    canvas.polyline({at + Vec2(-arrow, -arrow * 0.4f), at + Vec2(0, arrow * 0.6f), at + Vec2(arrow, -arrow * 0.4f)},
                    text_color(now), font_size() * 0.09f);
    // The arrow is two of these units wide; the third keeps the text off it.
    room.size.x = std::max(0.0f, room.size.x - arrow * 3);
    draw_content(canvas, room, now);
}

// --- plain ones

void Panel::draw(Canvas& canvas) { canvas.box(box(), whole(canvas)); }

void ColorRect::draw(Canvas& canvas) { canvas.rect(whole(canvas), _color); }

void Picture::set_fit(Fit fit) {
    _fit = fit;
    request_redraw();
}

Vec2 Picture::_own_size() const { return {float(_texture->width()), float(_texture->height())}; }
// Compares with the size at the last draw, so a texture that was resized in place is noticed.
bool Picture::outdated() const { return _texture && _own_size() != _drawn_size; }

void Picture::draw(Canvas& canvas) {
    if (!_texture) return;
    // Stored before the early returns below, or a texture with an empty side could go on counting
    // as outdated after it was drawn.
    const Vec2 room = canvas.size(), own = _drawn_size = _own_size();
    if (_fit == Fit::stretch || own.x <= 0 || own.y <= 0) return canvas.picture(_texture, whole(canvas));
    const Vec2 scales = room / own;
    if (_fit == Fit::fit) {
        // The smaller scale lets the whole picture in: 100 x 100 in a room of 200 x 100 stays 100
        // x 100 and starts at x = 50.
        const Vec2 size = own * std::min(scales.x, scales.y);
        return canvas.picture(_texture, {(room - size) * 0.5f, size});
    }
    // The larger scale fills the room, and part is the share of the texture that shows. For 100 x
    // 100 in 200 x 100 that is all of the width and half of the height; cover starts at 0.25 from
    // the top, stand at 0.5, so that it loses nothing at the bottom.
    const Vec2 part = room / (own * std::max(scales.x, scales.y));
    const Vec2 cut = Vec2(1.0f) - part;
    canvas.picture(_texture, whole(canvas), {}, {{cut.x * 0.5f, cut.y * (_fit == Fit::stand ? 1 : 0.5f)}, part});
}

void Gradient::draw(Canvas& canvas) { canvas.gradient(whole(canvas), _from, _to, _horizontal); }

void ProgressBar::set_value(double value) {
    const double held = clamp(value, 0.0, 1.0);
    if (held == _value) return;
    _value = held;
    request_redraw();
}
void ProgressBar::set_percentage(bool on) {
    _percentage = on;
    request_redraw();
}
Vec2 ProgressBar::content_size(float) const { return {0, _percentage ? font().line_height(font_size()) : 4}; }

void ProgressBar::draw(Canvas& canvas) {
    canvas.box(box(), whole(canvas));
    // The filled part keeps its round ends: the whole bar, cut off.
    const float filled = canvas.size().x * float(_value);
    canvas.clip_to(Rect(0, 0, filled, canvas.size().y));
    canvas.box(box(ControlState::pressed), whole(canvas));
    // Lifted again before the text, which runs over the filled and the empty part alike.
    canvas.clip_to(std::nullopt);
    if (!_percentage) return;
    // Rounds down, so 0.999 shows 99%. The small addition makes up for binary fractions: 0.29 *
    // 100 comes out just below 29 and would show 28%.
    const std::string text = format("%d%%", int(_value * 100 + 1e-9));
    draw_lines(canvas, {{text, 0, font().width(text, font_size())}}, whole(canvas), Align::middle, Align::middle,
               text_look(*this));
}

// --- slider

void Slider::set_range(double low, double high, double step) {
    _low = low;
    // A high end below the low one is raised to it, which leaves a range of a single value.
    _high = std::max(low, high);
    _step = step;
    // Brings the old value into the new range and onto its steps, without emitting changed.
    set_value(_value);
}

void Slider::set_value(double value) {
    // Steps count from _low, not from zero. The clamp comes after the rounding, as the last step
    // may lie beyond the end: from 0 to 10 in steps of 4, a value of 10 is rounded to 12 and held
    // at 10, while 9 becomes 8.
    if (_step > 0) value = _low + std::round((value - _low) / _step) * _step;
    _value = clamp(value, _low, _high);
    request_redraw();
}

Vec2 Slider::content_size(float) const { return {font_size() * 4, font_size() * 1.2f}; }

void Slider::draw(Canvas& canvas) {
    const Vec2 room = canvas.size();
    const float knob = std::min(room.y, font_size() * 1.2f) * 0.5f, rail = knob * 0.55f;
    // knob is a radius, and the centre runs from knob to room.x - knob, so the circle stays inside
    // at both ends. An empty range puts it at the low end instead of dividing by zero.
    const float at = knob + (room.x - 2 * knob) * float(_high > _low ? (_value - _low) / (_high - _low) : 0);
    const float top = (room.y - rail) * 0.5f;
    canvas.box(box(), {0, top, room.x, rail});
    canvas.box(box(ControlState::pressed), {0, top, at, rail});
    canvas.circle({at, room.y * 0.5f}, knob, icon_color(hovered() ? ControlState::hover : ControlState::normal));
}

void Slider::on_pointer(PointerEvent& event) {
    using Kind = PointerEvent::Kind;
    if (event.kind == Kind::wheel) {
        event.handled = false;
        return;
    }
    if (event.button != MouseButton::left) return;
    const Handle<Slider> self(this);
    // Goes out before the value moves, so a handler can still read the old one.
    if (event.kind == Kind::press) drag_started.emit();
    if (self && (event.kind == Kind::press || (event.kind == Kind::move && event.held))) {
        // The same radius as in draw(), so the knob lands under the pointer: at a width of 200 and
        // a radius of 12, x = 100 gives (100 - 12) / 176 = 0.5. Positions beyond the ends are held
        // by the clamp in set_value().
        const float knob = std::min(size().y, font_size() * 1.2f) * 0.5f, room = std::max(1.0f, size().x - 2 * knob);
        const double before = _value;
        set_value(_low + (_high - _low) * double((event.position.x - knob) / room));
        // Compared after rounding to steps, so a drag within one step emits nothing.
        if (_value != before) changed.emit(_value);
    }
    if (self && (event.kind == Kind::release || event.kind == Kind::cancel)) drag_ended.emit();
}

// --- dialog

ConfirmDialog::ConfirmDialog(std::string title, std::string text, std::string confirm, std::string cancel)
    : _title(&make<Label>("Title", std::move(title))), _text(&make<Label>("Text", std::move(text))),
      _confirm(&make<Button>("Confirm", std::move(confirm))), _cancel(&make<Button>("Cancel", std::move(cancel))) {
    set_visible(false);
    _text->set_fit(Label::Fit::wrap);
    _text->set_align(Align::begin, Align::begin);
    _confirm->pressed.connect([this] { answer(true); });
    _cancel->pressed.connect([this] { answer(false); });
}

// Closes first and emits last, so that a handler may open the dialog again.
void ConfirmDialog::answer(bool yes) {
    close();
    (yes ? confirmed : cancelled).emit();
}

void ConfirmDialog::open(const Vec2& size) {
    // Anchored to the middle point with half the size to each side: 440 x 180 reaches from -220,
    // -90 to 220, 90.
    anchor({0.5f, 0.5f, 0.5f, 0.5f}, {-size.x / 2, -size.y / 2, size.x / 2, size.y / 2});
    set_visible(true);
    // A dismissal by the modal layer counts as the answer no and emits cancelled.
    if (tree()) Ui::of(*tree()).open_modal(*this, [this] { answer(false); });
}

// Emits neither signal; those come from answer().
void ConfirmDialog::close() {
    if (tree()) Ui::of(*tree()).close_modal(*this);
    set_visible(false);
}

void ConfirmDialog::draw(Canvas& canvas) { canvas.box(box(), whole(canvas)); }

// Title on top, buttons at the bottom, text in between. With a line of 20 in a room of 400 x 160,
// the buttons are 48 high and start at 112; the text runs from 25 to 102, which leaves a gap of
// 10. Each button is 195 wide, and confirm starts at 205.
void ConfirmDialog::on_resized() {
    const Rect room = within({Vec2(0.0f), size()}, box().margins);
    const float line = font().line_height(font_size()), gap = 10;
    const float buttons = std::max(line * 1.4f, 48.0f);
    const Vec2 at = room.position;
    _title->set_rect({at, {room.size.x, line}});
    _text->set_rect({at + Vec2(0, line + gap * 0.5f), {room.size.x, room.size.y - line - buttons - gap * 1.5f}});
    const float width = (room.size.x - gap) * 0.5f, y = room.size.y - buttons;
    _cancel->set_rect({at + Vec2(0, y), {width, buttons}});
    _confirm->set_rect({at + Vec2(width + gap, y), {width, buttons}});
}

}  // namespace engine
