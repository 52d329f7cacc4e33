/*
 * Shows the rows that fall into the view, turns pointer positions into row numbers and emits
 * chosen with the number of a row. place_at() gives the list its size, from which limit() and so
 * the range of scrolling follow. _scroll is changed through scroll_to(), which clamps it. _marked
 * follows the pointer, while _selected stays as it was given and is what the mark returns to.
 */
#include "engine/ui/option_list.h"

#include <algorithm>
#include <cmath>

#include "engine/ui/text_block.h"
#include "engine/ui/translation.h"
#include "engine/ui/ui.h"

namespace engine {

namespace {
constexpr float TAP = 8;          // units that a finger may slip and still choose
constexpr float EDGE = 6;         // units kept free at the view's edges
constexpr float WHEEL_ROWS = 2;
}

OptionList::OptionList(std::vector<std::string> items, int selected, float font_size)
    : Control("OptionList"), _items(std::move(items)), _selected(selected), _marked(selected) {
    set_font_size(font_size);
}

float OptionList::row_height() const {
    return std::ceil(font().line_height(font_size()) + box(ControlState::hover).margins.sum().y);
}
float OptionList::limit() const {
    return std::max(0.0f, row_height() * float(_items.size()) + box().margins.sum().y - size().y);
}

int OptionList::row_at(float y) const {
    // floor, not a cast, so that the upper margin of an unscrolled list gives -1 and not row 0.
    // With a margin of 4, rows of 30 and a scroll of 45, y = 20 gives 61 / 30, row 2.
    const int row = int(std::floor((y - box().margins.top + _scroll) / row_height()));
    return y >= 0 && y < size().y && row >= 0 && row < int(_items.size()) ? row : -1;
}

void OptionList::scroll_to(float scroll) {
    _scroll = clamp(scroll, 0.0f, limit());
    request_redraw();
}

void OptionList::place_at(const Control& button) {
    const Vec2 button_size = button.size();
    const View* view = View::of(button);
    const Vec2 room = view ? view->view_units() : tree()->view_size;
    // The view's edges as the button counts.
    const float above = -button.to_local({0, EDGE}).y, below = button.to_local(room - EDGE).y - button_size.y;
    const float wanted = row_height() * float(_items.size()) + box().margins.sum().y;
    // Under the button if the list fits there, or five rows of it do, or there is no more room
    // above. With 64 below, 294 above and ten rows of 30 plus margins of 8, it goes above, 294
    // high instead of 308.
    const bool under = below >= std::min(wanted, row_height() * 5) || below >= above;
    const float height = std::min(wanted, std::max(under ? below : above, row_height()));
    set_rect({0, under ? button_size.y : -height, button_size.x, height});
    // After set_rect(), as limit() reads the new size. Puts the selected row in the middle where
    // the ends of the list allow it.
    scroll_to(row_height() * (float(_selected) + 0.5f) - height * 0.5f);
}

void OptionList::draw(Canvas& canvas) {
    const Rect whole(Vec2(0.0f), canvas.size());
    canvas.box(box(), whole);
    const Sides& margins = box().margins;
    const Rect inner(whole.position + Vec2(margins.left, margins.top), whole.size - margins.sum());
    const Sides& row_margins = box(ControlState::hover).margins;
    const float height = row_height();
    canvas.clip_to(inner);
    const int first = std::max(0, int(_scroll / height)),
              last = std::min(int(_items.size()) - 1, int((_scroll + inner.size.y) / height));
    for (int i = first; i <= last; ++i) {
        const Rect row(inner.position.x, inner.position.y + height * float(i) - _scroll, inner.size.x, height);
        if (i == _marked) canvas.box(box(ControlState::hover), row);
        const Rect room(row.position.x + row_margins.left, row.position.y, row.size.x - row_margins.sum().x, height);
        const std::string text =
            cut_to_width(font(), translation::translated(_items[size_t(i)]), font_size(), room.size.x);
        // The line's width may stay 0, since Align::begin does not read it.
        draw_lines(canvas, {{text, 0, 0}}, room, Align::begin, Align::middle,
                   text_look(*this, i == _selected ? ControlState::pressed : ControlState::normal));
    }
    canvas.clip_to(std::nullopt);
    if (limit() > 0) {
        const float length = std::max(24.0f, inner.size.y * inner.size.y / (inner.size.y + limit()));
        const float y = inner.position.y + (inner.size.y - length) * _scroll / limit();
        canvas.rounded({inner.end().x - 5, y, 4, length}, text_color().with_alpha(0.35f), 2);
    }
}

void OptionList::on_hover(bool inside) {
    if (inside) return;
    _marked = _selected;
    request_redraw();
}

void OptionList::on_pointer(PointerEvent& event) {
    using Kind = PointerEvent::Kind;
    const int row = row_at(event.position.y);
    if (event.kind == Kind::wheel) return scroll_to(_scroll + event.relative.y * row_height() * WHEEL_ROWS);
    if (event.kind == Kind::press) _dragged = 0;
    if (event.kind == Kind::move && event.held && event.from_touch) {
        // Counts the way in both directions: 5 down and 5 up make 10, over TAP, so the release
        // chooses nothing.
        _dragged += std::abs(event.relative.y);
        if (_dragged > TAP) scroll_to(_scroll - event.relative.y);
    }
    if (row != _marked && row >= 0) {
        _marked = row;
        request_redraw();
    }
    if (event.kind == Kind::release && event.button == MouseButton::left && _dragged <= TAP && row >= 0)
        chosen.emit(row);
}

}  // namespace engine
