/*
 * Layout is done late: settle() first has everything above settled through rect(), then arrange()
 * hands the children their rectangles, and a child container whose size changes turns stale in its
 * turn. Wanted sizes travel upward through content_size(), rectangles downward through
 * set_child(). A width of 0 passed to content_size() means that no width is given to break text
 * to. ScrollArea keeps its scroll within the content at every layout, and its bar reads that
 * scroll back to find its thumb.
 */
#include "engine/ui/containers.h"

#include <algorithm>
#include <numeric>

#include "engine/text/text_layout.h"
#include "engine/ui/text_block.h"
#include "engine/ui/translation.h"
#include "engine/ui/ui.h"

namespace engine {

// --- all of them

std::vector<Control*> Container::placed_children() const {
    std::vector<Control*> placed;
    for (const auto& child : children()) {
        if (auto* control = dynamic_cast<Control*>(child.get()); control && control->visible())
            placed.push_back(control);
    }
    return placed;
}

// Texts of another language take another room.
void Container::follow_language() {
    if (std::exchange(_language, translation::version()) != translation::version()) _stale = _size_stale = true;
}

void Container::settle_own_size() {
    follow_language();
    if (!_size_stale) return;
    // Cleared before place(), because a new size sets it again through on_resized(); the next read
    // then measures the same size and place() returns early. Measuring from the asked size lets
    // the container shrink back: asked for 100, it is 120 for content of 120 and 100 again for
    // content of 80.
    _size_stale = false;
    place({_rect.position, glm::max(_asked_size, wanted_size(_asked_size.x))});
}

void Container::settle() {
    rect();  // whoever places this one goes first
    if (!_stale) return;
    // Cleared first, because arrange() may read rectangles of its children, and such a read comes
    // back here.
    _stale = false;
    arrange();
}

// --- row and column

void Line::set_gap(float gap) {
    _gap = gap;
    request_layout();
}
void Line::set_align(Align align) {
    _align = align;
    request_layout();
}

float Line::total(const std::vector<float>& extents) const {
    // Gaps lie only between children; the max keeps an empty line from wrapping size() - 1 around.
    return std::accumulate(extents.begin(), extents.end(), _gap * float(std::max<size_t>(extents.size(), 1) - 1));
}

std::vector<float> Line::extents(const std::vector<Control*>& shown, const Vec2& room) const {
    std::vector<float> least(shown.size()), extent(shown.size());
    std::vector<size_t> growing;
    for (size_t i = 0; i < shown.size(); ++i) {
        extent[i] = least[i] = _upright ? shown[i]->wanted_size(room.x).y : shown[i]->wanted_size().x;
        if (shown[i]->grow() > 0) growing.push_back(i);
    }
    // The growing ones part among themselves, by their shares, what the others leave; who needs more than his share
    // keeps his least.
    float left = (_upright ? room.y : room.x) - total(least);
    if (left <= 0) return extent;
    // With room 308, a gap of 4 and three equal growers that need 200, 20 and 20, left becomes 60,
    // then 300 here. A share of 100 is too little for the first, so it keeps 200 and leaves; the
    // shares start anew with the remaining 100, which gives 50 to each of the others. Every repeat
    // removes one grower, so the loop ends.
    for (const size_t i : growing) left += least[i];
    for (bool again = true; again && !growing.empty();) {
        again = false;
        float shares = 0;
        for (const size_t i : growing) shares += shown[i]->grow();
        for (size_t k = 0; k < growing.size(); ++k) {
            const size_t i = growing[k];
            extent[i] = left * shown[i]->grow() / shares;
            if (extent[i] >= least[i] - 1e-3f) continue;
            extent[i] = least[i];
            left -= least[i];
            growing.erase(growing.begin() + std::ptrdiff_t(k));
            again = true;
            break;
        }
    }
    return extent;
}

Vec2 Line::content_size(float width) const {
    const std::vector<Control*> shown = placed_children();
    const std::vector<float> along = extents(shown, {width, 0});
    float across = 0;
    if (_upright) {
        for (const Control* child : shown) across = std::max(across, child->wanted_size(width).x);
        return {across, total(along)};
    }
    const std::vector<float> given = width > 0 ? extents(shown, {width, 0}) : along;
    // Heights are measured at the width each child is given, so that text broken to its share
    // makes the row high enough.
    for (size_t i = 0; i < shown.size(); ++i) across = std::max(across, shown[i]->wanted_size(given[i]).y);
    return {total(along), across};
}

void Line::arrange() {
    const std::vector<Control*> shown = placed_children();
    const Vec2 room = size();
    const std::vector<float> along = extents(shown, room);
    // Growing children have already used up the room, so something is free only without them. In a
    // row of 200 with 100 taken, middle starts at 50 and end at 100.
    const float free = std::max(0.0f, (_upright ? room.y : room.x) - total(along));
    float at = _align == Align::begin ? 0 : _align == Align::middle ? free * 0.5f : free;
    for (size_t i = 0; i < shown.size(); ++i) {
        set_child(*shown[i], _upright ? Rect(0, at, room.x, along[i]) : Rect(at, 0, along[i], room.y));
        at += along[i] + _gap;
    }
}

// --- margins and middle

Sides MarginBox::whole_margins() const {
    const Sides& inner = box().margins;
    return {_margins.left + inner.left, _margins.top + inner.top, _margins.right + inner.right,
            _margins.bottom + inner.bottom};
}

Vec2 MarginBox::content_size(float width) const {
    const Vec2 around = whole_margins().sum();
    Vec2 largest(0.0f);
    for (const Control* child : placed_children()) {
        // A width smaller than the margins must not come out as 0 or less, since 0 would mean no
        // width at all: 20 less margins of 24 asks for 1.
        largest = glm::max(largest, child->wanted_size(width > 0 ? std::max(1.0f, width - around.x) : 0));
    }
    return largest + around;
}

void MarginBox::arrange() {
    const Sides margins = whole_margins();
    for (Control* child : placed_children()) {
        set_child(*child, {Vec2(margins.left, margins.top), glm::max(size() - margins.sum(), Vec2(0.0f))});
    }
}

void MarginBox::draw(Canvas& canvas) { canvas.box(box(), {Vec2(0.0f), canvas.size()}); }

Vec2 CentreBox::content_size(float width) const {
    Vec2 largest(0.0f);
    for (const Control* child : placed_children()) largest = glm::max(largest, child->wanted_size(width));
    return largest;
}

void CentreBox::arrange() {
    for (Control* child : placed_children()) {
        const Vec2 wanted = glm::min(child->wanted_size(), size());
        set_child(*child, {glm::round((size() - wanted) * 0.5f), wanted});
    }
}

// --- scroll area

namespace {
constexpr float BAR_WIDTH = 8, BAR_GAP = 4, LEAST_THUMB = 28, WHEEL_STEP = 60;
}

class ScrollArea::Bar : public Control {
public:
    explicit Bar(ScrollArea& area) : Control("ScrollBar"), _area(area) {}
    ControlKind kind() const override { return ControlKind::scroll_bar; }
    bool keeps_drag() const override { return true; }
    void draw(Canvas& canvas) override {
        canvas.box(box(ControlState::pressed), thumb());
    }
    void on_pointer(PointerEvent& event) override {
        const float room = size().y - thumb().size.y;
        if (event.kind == PointerEvent::Kind::wheel) {
            event.handled = false;
        } else if (event.kind == PointerEvent::Kind::move && event.held && room > 0) {
            // Scales the thumb's travel to the whole scroll. For an area of 200 and content of 600
            // the thumb is 66.7 long and travels 133.3 for a limit of 400, so a drag of 10 scrolls
            // by 30.
            _area.set_scroll(_area.scroll() + event.relative.y * _area.scroll_limit() / room);
        }
    }

private:
    Rect thumb() const {
        const float limit = _area.scroll_limit(), whole = size().y;
        const float length = std::min(whole, std::max(LEAST_THUMB, whole * whole / (whole + limit)));
        return {0, limit > 0 ? (whole - length) * _area.scroll() / limit : 0, size().x, length};
    }
    ScrollArea& _area;
};

ScrollArea::ScrollArea() {
    pointer_use = PointerUse::pass;
    set_clips(true);
    _bar = &make<Bar>("ScrollBar", *this);
}

Control* ScrollArea::content() const {
    for (Control* child : placed_children()) {
        if (child != _bar) return child;
    }
    return nullptr;
}

Vec2 ScrollArea::content_size(float width) const {
    const Control* shown = content();
    // Asks for no height, so that long content does not stretch what is around the area; its
    // height has to come from elsewhere.
    return {shown ? shown->wanted_size(width).x : 0, 0};
}

float ScrollArea::scroll_limit() const {
    const Control* shown = content();
    return shown ? std::max(0.0f, shown->size().y - size().y) : 0;
}

void ScrollArea::set_scroll(float scroll) {
    const float held = clamp(scroll, 0.0f, scroll_limit());
    if (held == _scroll) return;
    _scroll = held;
    request_layout();
    // The bar keeps its rectangle while its thumb moves within it, so place() would not ask for a
    // new drawing.
    _bar->request_redraw();
}

void ScrollArea::arrange() {
    Control* shown = content();
    const Vec2 room = size();
    float width = room.x;
    float height = shown ? shown->wanted_size(width).y : 0;
    const bool overflows = height > room.y + 0.5f;
    if (overflows) {
        width -= BAR_WIDTH + BAR_GAP;
        // Measured again, because content narrowed by the bar may break into more lines. Without
        // content the height is 0 and this branch is not reached.
        height = shown->wanted_size(width).y;
    }
    _scroll = clamp(_scroll, 0.0f, std::max(0.0f, height - room.y));
    // Content lower than the area is stretched to fill it, which leaves a scroll limit of 0.
    if (shown) set_child(*shown, {0, -_scroll, width, std::max(height, room.y)});
    set_child(*_bar, overflows ? Rect(room.x - BAR_WIDTH, 0, BAR_WIDTH, room.y) : Rect());
    // Has to follow the placing above, since show_child() reads the new rectangles. If it scrolls,
    // set_scroll() marks the layout stale again and the next settle() moves the content.
    if (std::exchange(_follow, false) && tree()) {
        if (const Control* focused = Ui::of(*tree()).focused(); focused && focused->is_below(*this))
            show_child(*focused);
    }
}

void ScrollArea::on_resized() {
    Container::on_resized();
    _follow = true;
}

void ScrollArea::show_child(const Control& descendant) {
    const Rect there = descendant.global_rect();
    const float top = to_local(there.position).y, bottom = to_local(there.end()).y;
    // Scrolls down only until the bottom edge shows, and never so far that the top edge leaves: in
    // an area of 180, a control from 50 to 300 scrolls by 50, not 120.
    if (bottom > size().y) set_scroll(_scroll + std::min(bottom - size().y, top));
    if (top < 0) set_scroll(_scroll + top);
}

void ScrollArea::draw(Canvas& canvas) { canvas.box(box(), {Vec2(0.0f), canvas.size()}); }

void ScrollArea::on_pointer(PointerEvent& event) {
    // A finger on the bare ground is held, so that it can drag.
    const bool wheel = event.kind == PointerEvent::Kind::wheel;
    event.handled = scroll_limit() > 0 && (wheel || event.from_touch);
    if (event.handled && wheel) set_scroll(_scroll + event.relative.y * WHEEL_STEP);
}

}  // namespace engine
