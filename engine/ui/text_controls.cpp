/*
 * Edits text in one or several lines, and whole numbers between two limits. Deleting, typing and
 * pasting go through replace_selection(), which filters, keeps the length limit and emits
 * text_changed. _caret and _anchor count characters of _text, not bytes, and the selection lies
 * between them. Unfinished input waits in _composition, and shown() merges it in at the caret.
 * After changed(), the next call of rows() breaks and shapes that merged text, and drawing, hit
 * tests and scrolling work from its rows.
 */
#include "engine/ui/text_controls.h"

#include <algorithm>
#include <cmath>

#include "engine/core/text.h"
#include "engine/os/arrival.h"
#include "engine/os/device.h"
#include "engine/ui/text_block.h"
#include "engine/ui/translation.h"
#include "engine/ui/ui.h"

namespace engine {

namespace {
constexpr double BLINK = 0.53;      // s, on and off
constexpr float WHEEL_LINES = 3;
constexpr float CARET_WIDTH = 0.07f;  // of the font's size

// In a face or its chain. What a browser still brings has the letters of the East; of accents and parts of syllables
// shaping makes letters.
bool has_letter(const Font& font, char32_t c, int depth = 0) {
    // Fonts may name each other as fallbacks: the depth ends such a circle.
    constexpr int LONGEST_CHAIN = 8;
    const auto within = [c](char32_t first, char32_t last) { return c >= first && c <= last; };
    if (within(0x300, 0x36f) || within(0x1100, 0x11ff) || (within(0x2e80, 0xffdc) && !arrival::whole())) return true;
    if (font.has_character(c) || Font::built_in()->has_character(c)) return true;
    return depth < LONGEST_CHAIN && std::ranges::any_of(font.fallbacks(), [&](const auto& next) {
        return has_letter(*next, c, depth + 1);
    });
}

bool is_word(char32_t c) {
    return c > ' ' && std::u32string_view(U".,!?:;()[]{}\"'·…/-").find(c) == std::u32string_view::npos;
}
}  // namespace

// One line as it is shown, with its shaped form, from which the places of characters are read.
// line.first and end() count characters of the shown text.
struct TextArea::Row {
    TextLine line;
    std::shared_ptr<const ShapedText> shaped;
    int end() const { return int(line.first + shaped->characters); }
};

TextArea::TextArea() : TextArea(false) {}
TextArea::TextArea(bool one_line) : _one_line(one_line) {}
// Defaulted here, below Row, because destroying the rows needs the whole type.
TextArea::~TextArea() = default;
TextField::TextField(std::string text) : TextArea(true) { set_text(std::move(text)); }

// --- its text

void TextArea::set_text(std::string text) {
    // Text from code is taken as it is: no filter, no length limit and no text_changed.
    _text = std::move(text);
    _composition.clear();
    _caret = _anchor = int(character_count(_text));
    changed();
}
void TextArea::set_placeholder(std::string text) {
    _placeholder = std::move(text);
    request_redraw();
}
void TextArea::set_max_length(int characters) { _max_length = characters; }
void TextArea::set_editable(bool on) {
    _editable = on;
    request_redraw();
}
void TextArea::set_secret(bool on) {
    _secret = on;
    changed();
}
void TextArea::set_opens_keyboard(bool on) { _opens_keyboard = on; }
void TextArea::set_caret(int character) { move_caret(character, false); }
void TextArea::select(int from, int to) {
    const int count = int(character_count(_text));
    // The anchor is set first and the call below keeps it, so the caret ends at "to", which may
    // lie before "from".
    _anchor = clamp(from, 0, count);
    move_caret(to, true);
}

std::string TextArea::selected_text() const {
    const std::u32string all = to_utf32(_text);
    return to_utf8(
        std::u32string_view(all).substr(size_t(std::min(_caret, _anchor)), size_t(std::abs(_caret - _anchor))));
}

void TextArea::changed() {
    _rows_stale = true;
    request_redraw();
}

void TextArea::replace_selection(std::string_view by) {
    std::u32string all = to_utf32(_text), added = to_utf32(by);
    const auto from = size_t(std::min(_caret, _anchor)), count = size_t(std::abs(_caret - _anchor));
    // Control characters are dropped from a single line and stay in an area, line breaks among
    // them; other characters are dropped if has_letter() finds no font for them.
    std::erase_if(added, [this](char32_t c) { return c < ' ' ? _one_line : !has_letter(font(), c); });
    if (_max_length > 0) {
        // The selected part makes room: with a limit of 10, a text of 8 and 3 of them selected, 5
        // are kept and 5 may come. max() covers a text that set_text() made longer than the limit.
        const size_t kept = all.size() - count;
        added.resize(std::min(added.size(), size_t(std::max(0, _max_length - int(kept)))));
    }
    if (count == 0 && added.empty()) return;
    all.replace(from, count, added);
    _text = to_utf8(all);
    _caret = _anchor = int(from + added.size());
    changed();
    keep_caret_in_sight();
    // Last, so that receivers find text and caret in agreement.
    text_changed.emit(_text);
}

void TextArea::type(std::string_view text) {
    if (!_editable) return;
    // Emptied before the insertion, or shown() would hold both while the caret is brought into
    // sight.
    _composition.clear();
    changed();
    replace_selection(text);
}

void TextArea::edit(std::string text, int from, int to) {
    if (!_editable) return;
    if (text != _text) {
        // Selects the whole text, so that the new one passes the same filter and limit and counts
        // as one change.
        _anchor = 0;
        _caret = int(character_count(_text));
        replace_selection(text);
    }
    select(from, to);
}

void TextArea::compose(std::string text, int caret) {
    if (!_editable) return;
    // shown() inserts at a single caret position, so a selection is removed before the composition
    // begins.
    if (!text.empty() && _caret != _anchor) replace_selection("");
    _composition = std::move(text);
    _composition_caret = caret;
    changed();
    keep_caret_in_sight();
}

std::string TextArea::shown() const {
    if (_composition.empty() && !_secret) return _text;
    std::u32string all = to_utf32(_text);
    all.insert(size_t(_caret), to_utf32(_composition));
    // One dot for each character, so that caret and selection keep their numbers.
    return _secret ? repeated("•", int(all.size())) : to_utf8(all);
}

int TextArea::caret_in_shown() const {
    return _composition.empty() ? _caret : _caret + clamp(_composition_caret, 0, int(character_count(_composition)));
}

// --- its lines

Rect TextArea::inner() const {
    const Sides& margins = box().margins;
    // At least 1, as rows() uses a width of 0 for text that is not to be broken.
    return {Vec2(margins.left, margins.top), glm::max(size() - margins.sum(), Vec2(1.0f))};
}

const std::vector<TextArea::Row>& TextArea::rows() const {
    const float width = _one_line ? 0 : inner().size.x;
    const Font* font_now = &font();
    // Font and size are compared too, in case they changed without a call to changed(). The
    // reference handed out is good until the next rebuild, and callers count on at least one row,
    // even for an empty text.
    if (_rows_stale || width != _rows_width || font_size() != _rows_size || font_now != _rows_font) {
        _rows.clear();
        for (TextLine& line : break_lines(font(), shown(), font_size(), width)) {
            auto shaped = font().shape(line.text);
            _rows.push_back({std::move(line), std::move(shaped)});
        }
        _rows_stale = false;
        _rows_width = width;
        _rows_size = font_size();
        _rows_font = font_now;
    }
    return _rows;
}

float TextArea::top() const {
    const Rect room = inner();
    return room.position.y + (_one_line ? (room.size.y - font().line_height(font_size())) * 0.5f : 0) - _scroll.y;
}

size_t TextArea::row_of(int character) const {
    const auto& all = rows();
    // A character at which a row begins belongs to that row: with rows from 0, 6 and 12, character
    // 5 is in row 0 and 6 in row 1.
    size_t row = 0;
    while (row + 1 < all.size() && int(all[row + 1].line.first) <= character) ++row;
    return row;
}

Vec2 TextArea::point_of(int character) const {
    const size_t row = row_of(character);
    const Row& line = rows()[row];
    // Shaped positions are for a font size of 1; character_at() divides by the size to come back.
    const float x = line.shaped->position_of(size_t(std::max(0, character - int(line.line.first)))) * font_size();
    return {inner().position.x + x - _scroll.x, top() + font().line_height(font_size()) * float(row)};
}

int TextArea::character_at(const Vec2& point) const {
    const auto& all = rows();
    const float height = font().line_height(font_size());
    // Points above or below the text fall on the first or last row, so a drag beyond the edge
    // still selects.
    const auto row = size_t(clamp(int(std::floor((point.y - top()) / height)), 0, int(all.size()) - 1));
    const float x = (point.x - inner().position.x + _scroll.x) / font_size();
    return int(all[row].line.first + all[row].shaped->character_at(x));
}

void TextArea::scroll_by(float units) {
    const float limit = std::max(0.0f, font().line_height(font_size()) * float(rows().size()) - inner().size.y);
    _scroll.y = _one_line ? 0 : clamp(_scroll.y + units, 0.0f, limit);
    request_redraw();
}
bool TextArea::overflows() const {
    return !_one_line && font().line_height(font_size()) * float(rows().size()) > inner().size.y + 0.5f;
}

void TextArea::keep_caret_in_sight() {
    const Rect room = inner();
    const Vec2 at = point_of(caret_in_shown());
    const float height = font().line_height(font_size());
    if (_one_line) {
        const float caret = font_size() * CARET_WIDTH;
        // The caret's place already has the old scroll in it, so what sticks out is a correction
        // to add: a caret that ends 6 past the right edge scrolls by 6.
        _scroll.x += std::max(0.0f, at.x + caret - room.end().x) + std::min(0.0f, at.x - room.position.x);
        const float longest = rows().front().line.width + caret;
        // After deletions this lets the text slide back, so that no needless gap stays at the
        // right.
        _scroll.x = clamp(_scroll.x, 0.0f, std::max(0.0f, longest - room.size.x));
    } else {
        const float above = at.y - room.position.y, below = at.y + height - room.end().y;
        // Down by no more than "above", so that in a room lower than a line the row's upper edge
        // stays in sight. With above = 50 and below = 10 it moves by 10; a move of 0 still clamps
        // the old scroll.
        scroll_by(above < 0 ? above : clamp(below, 0.0f, above));
    }
    request_redraw();
}

void TextArea::on_resized() { changed(); }

Vec2 TextArea::content_size(float) const {
    return {font_size() * 4,
            std::ceil(font().line_height(font_size()) * (_one_line ? 1.0f : 3.0f) + box().margins.sum().y)};
}

void TextArea::draw(Canvas& canvas) {
    const bool focused = has_focus();
    canvas.box(box(focused ? ControlState::focus : ControlState::normal), {Vec2(0.0f), canvas.size()});
    const Rect room = inner();
    const float size = font_size(), height = font().line_height(size), rise = baseline_in_line(font(), size);
    canvas.clip_to(Rect(room.position.x - 1, room.position.y - 1, room.size.x + 2, room.size.y + 2));
    if (_text.empty() && _composition.empty()) {
        canvas.text({room.position.x, top() + rise},
                    cut_to_width(font(), translation::translated(_placeholder), size, room.size.x), font(), size,
                    placeholder_color());
    }
    const auto& all = rows();
    const int caret = caret_in_shown();
    const int from = std::min(_caret, _anchor), to = std::max(_caret, _anchor);
    const int composed = int(character_count(_composition));
    // Rows above the view are skipped: scrolled by 45 with rows of 20, drawing begins at row 2.
    const auto first = size_t(clamp(int((room.position.y - top()) / height), 0, int(all.size())));
    for (size_t i = first; i < all.size(); ++i) {
        const Row& row = all[i];
        const float y = top() + height * float(i), x = room.position.x - _scroll.x;
        if (y > room.end().y) break;
        // Under the characters a to b.
        const auto span = [&](int a, int b, float offset, float high, const Color& color) {
            // Cut to this row: for characters 4 to 9 in a row that holds 6 to 12, the part from 6
            // to 9 is drawn.
            const int begin = int(row.line.first), left = std::max(a, begin), right = std::min(b, row.end());
            if (left >= right) return;
            const float start = row.shaped->position_of(size_t(left - begin)) * size;
            const float end = row.shaped->position_of(size_t(right - begin)) * size;
            canvas.rect({x + start, y + offset, end - start, high}, color);
        };
        if (from != to) span(from, to, 0, height, selection_color());
        canvas.text({x, y + rise}, row.line.text, font(), size, text_color());
        if (composed > 0)
            span(_caret, _caret + composed, rise + size * 0.14f, std::max(1.0f, size * 0.06f), text_color());
    }
    if (focused && _editable && _caret_shown) {
        const Vec2 at = point_of(caret);
        canvas.rect({at.x, at.y + (height - size * 1.1f) * 0.5f, std::max(1.0f, size * CARET_WIDTH), size * 1.1f},
                    caret_color());
    }
    canvas.clip_to(std::nullopt);
    if (overflows()) {
        const float whole = height * float(all.size());
        const float length = std::max(24.0f, room.size.y * room.size.y / whole);
        const float y = room.position.y + (room.size.y - length) * _scroll.y / std::max(1.0f, whole - room.size.y);
        canvas.rounded({canvas.size().x - 7, y, 4, length}, text_color().with_alpha(0.35f), 2);
    }
}

// --- what the player does

void TextArea::move_caret(int to, bool selecting) {
    _caret = clamp(to, 0, int(character_count(_text)));
    if (!selecting) _anchor = _caret;
    keep_caret_in_sight();
    // A caret that has just moved is seen at once and stays for a full blink.
    _caret_shown = true;
    _blink = 0;
}

bool TextArea::keeps_drag() const { return overflows(); }

void TextArea::on_pointer(PointerEvent& event) {
    using Kind = PointerEvent::Kind;
    if (event.kind == Kind::wheel) {
        // Left unhandled where nothing can scroll, so that something around it may take the wheel.
        event.handled = overflows();
        if (event.handled) scroll_by(event.relative.y * WHEEL_LINES * font().line_height(font_size()));
        return;
    }
    if (event.button != MouseButton::left) return;
    if (event.kind == Kind::press) {
        move_caret(character_at(event.position), event.shift);
        if (event.double_click) select_word();
    } else if (event.kind == Kind::move && event.held) {
        // A finger moves a text that is only read; the mouse selects in it.
        if (event.from_touch && overflows()) {
            scroll_by(-event.relative.y);
        } else {
            move_caret(character_at(event.position), true);
        }
    }
}

void TextArea::select_word() {
    const std::u32string all = to_utf32(_text);
    // At the end of the text the last character counts. In "one two" caret 5 gives 4 to 7, and
    // caret 3, on the space, gives 0 to 3.
    int from = std::min(_caret, std::max(0, int(all.size()) - 1)), to = from;
    while (from > 0 && is_word(all[size_t(from - 1)])) --from;
    while (to < int(all.size()) && is_word(all[size_t(to)])) ++to;
    select(from, to);
}

void TextArea::on_focus(bool taken) {
    _caret_shown = true;
    _blink = 0;
    set_frame_steps(taken);
    // A copy, as type() empties _composition before it uses its argument.
    if (!taken && !_composition.empty()) type(std::string(_composition));  // what stood there stays
    request_redraw();
    if (_editable && _opens_keyboard) {
        if (taken && device().show_keyboard) device().show_keyboard({_text, global_rect(), _max_length, _caret});
        if (!taken && device().hide_keyboard) device().hide_keyboard();
    }
    // After the composition has joined the text, since NumberField reads the text on this signal.
    if (!taken) focus_ended.emit();
}

void TextArea::frame_step(double dt) {
    _blink += dt;
    if (_blink < BLINK) return;
    _blink = 0;
    _caret_shown = !_caret_shown;
    request_redraw();
}

void TextArea::on_key(InputEvent& event) {
    if (!event.pressed || !_composition.empty()) return;
    const int count = int(character_count(_text));
    const auto remove = [&](int towards) {  // the selection, or one character beside the caret
        if (!_editable) return;
        // Without a selection, one character is taken into it. At the start of the text backspace
        // clamps to 0 and nothing changes.
        if (_caret == _anchor) _anchor = clamp(_caret + towards, 0, count);
        replace_selection("");
    };
    const auto by_rows = [&](int rows_down) {
        const Vec2 at = point_of(_caret);
        const float height = font().line_height(font_size());
        // Aims at the middle of the row: from a caret at y = 40 with rows of 20, down goes to 70
        // and up to 30. The column is that of the caret now, so a short row on the way shortens it
        // for the rows after.
        move_caret(character_at({at.x, at.y + height * (float(rows_down) + 0.5f)}), event.shift);
    };
    // Assumed taken; a key that leaves the switch and matches no shortcut below reaches the last
    // line, which takes this back.
    event.handled = true;
    switch (event.key) {
        case Key::left:
            return move_caret(_caret != _anchor && !event.shift ? std::min(_caret, _anchor) : _caret - 1, event.shift);
        case Key::right:
            return move_caret(_caret != _anchor && !event.shift ? std::max(_caret, _anchor) : _caret + 1, event.shift);
        case Key::up: if (!_one_line) return by_rows(-1); break;
        case Key::down: if (!_one_line) return by_rows(1); break;
        case Key::home:
            return move_caret(event.control || _one_line ? 0 : int(rows()[row_of(_caret)].line.first), event.shift);
        case Key::end:
            return move_caret(event.control || _one_line ? count : rows()[row_of(_caret)].end(), event.shift);
        case Key::backspace: return remove(-1);
        case Key::del: return remove(1);
        case Key::enter:
            if (_one_line) return submitted.emit(_text);
            if (_editable) return replace_selection("\n");
            break;
        default: break;
    }
    if (event.control && event.key == Key::a) return select(0, count);
    // A secret text is not copied, and the key then stays unhandled.
    if (event.control && (event.key == Key::c || event.key == Key::x) && _caret != _anchor && !_secret) {
        if (device().set_clipboard) device().set_clipboard(selected_text());
        if (event.key == Key::x && _editable) replace_selection("");
        return;
    }
    if (event.control && event.key == Key::v && _editable) {
        if (device().clipboard) replace_selection(device().clipboard());
        return;
    }
    event.handled = false;
}

// --- numbers

NumberField::NumberField(int low, int high, int value)
    : _low(low),
      _high(high),
      _value(clamp(value, low, high)),
      _field(&make<TextField>("Field", std::to_string(_value))),
      _less(&make<Button>("Less", "−")),
      _more(&make<Button>("More", "+")) {
    pointer_use = PointerUse::ignore;
    _less->pressed.connect([this] { take(_value - 1, true); });
    _more->pressed.connect([this] { take(_value + 1, true); });
    // Half-typed numbers may be out of the limits: they count once the field is left or enter is pressed.
    _field->submitted.connect(
        [this](const std::string& text) { take(int(to_int(std::strtod(text.c_str(), nullptr))), true); });
    // Leaving the field after enter calls take() again, but changed is not emitted twice, as the
    // value is the same by then.
    _field->focus_ended.connect([this] { take(int(to_int(std::strtod(_field->text().c_str(), nullptr))), true); });
}

void NumberField::set_value(int value) { take(value, false); }

void NumberField::take(int value, bool tell) {
    // With limits of 1 and 10 a typed 50 becomes 10, and abc, which strtod reads as 0, becomes 1.
    // The field is rewritten where its text differs, so 007 turns into 7; an equal text is left
    // alone and keeps its caret.
    const int before = std::exchange(_value, clamp(value, _low, _high));
    if (_field->text() != std::to_string(_value)) _field->set_text(std::to_string(_value));
    if (tell && _value != before) changed.emit(_value);
}

Vec2 NumberField::content_size(float) const {
    const float height = _field->wanted_size().y;
    return {_field->wanted_size().x + 2 * height, height};
}

void NumberField::on_resized() {
    // Two square buttons stand at the right: 120 by 30 gives a field of 60, with the buttons at 60
    // and 90.
    const float side = size().y, width = std::max(0.0f, size().x - 2 * side);
    _field->set_rect({0, 0, width, side});
    _less->set_rect({width, 0, side, side});
    _more->set_rect({width + side, 0, side, side});
}

}  // namespace engine
