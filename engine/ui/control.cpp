/*
 * Holds a control's rectangle, its visibility and its look. Changes of place end in place(), which
 * stores the rectangle and, if the size is another one, passes the news to anchored children and
 * listeners. request_layout() only marks containers as stale; the work is done when rect() is next
 * read, so code here reads sizes through rect() or size() where it needs settled values. Look
 * values are not copied down the tree but searched for at each read: own look, theme, fallback.
 */
#include "engine/ui/control.h"

#include <algorithm>
#include <utility>

#include "engine/ui/containers.h"
#include "engine/ui/ui.h"

namespace engine {

Control::~Control() = default;

// --- place

void Control::parent_changed() {
    _above = dynamic_cast<Control*>(parent());
    _container = dynamic_cast<Container*>(parent());
    // A control without a control above it waits for tree_entered(), as its room comes from the
    // view or the tree.
    if (_anchor && _above) follow_anchor();
    request_layout();
}

Vec2 Control::parent_size() const {
    if (_above) return _above->size();
    if (const View* view = View::of(*this)) return view->view_units();
    return tree() ? tree()->view_size : Vec2(0.0f);
}

const Rect& Control::rect() const {
    // Whoever reads a rectangle sees it as all changes so far have made it.
    if (_container) {
        _container->settle();
    } else if (Container* self = const_cast<Control*>(this)->as_container()) {
        self->settle_own_size();
    }
    return _rect;
}

void Control::place(const Rect& rect) {
    if (rect == _rect) return;
    const bool another_size = rect.size != _rect.size;
    _rect = rect;
    if (!another_size) return;
    // A mere move returns before this: the drawing is kept in the control's own units and stays
    // valid wherever it lies.
    request_redraw();
    on_resized();
    for (const auto& child : children()) {
        if (auto* control = dynamic_cast<Control*>(child.get()); control && control->_anchor) control->follow_anchor();
    }
    // Comes last, so that listeners find the anchored children already in their new places.
    resized.emit();
}

void Control::set_position(const Vec2& position) { set_rect({position, size()}); }
void Control::set_size(const Vec2& size) { set_rect({_rect.position, size}); }
void Control::set_rect(const Rect& rect) {
    // An anchor left in place would overwrite this rectangle at the parent's next change of size.
    _anchor.reset();
    _asked_size = glm::max(rect.size, _min_size);
    place({rect.position, _asked_size});
}

void Control::anchor(const Sides& shares, const Sides& offsets) {
    _anchor = std::make_unique<std::pair<Sides, Sides>>(shares, offsets);
    follow_anchor();
}

// Needs _anchor to be set. In a parent of 200 by 100, shares {0.5, 0, 1, 1} with offsets {10, 0,
// -10, 0} reach from (110, 0) to (190, 100), a size of 80 by 100. Where the least size is larger,
// the right and bottom edges give way. Within a container the anchor is kept but has no effect.
void Control::follow_anchor() {
    if (_container) return;
    const auto& [shares, offsets] = *_anchor;
    const Vec2 room = parent_size();
    const Vec2 from = Vec2(shares.left, shares.top) * room + Vec2(offsets.left, offsets.top);
    const Vec2 to = Vec2(shares.right, shares.bottom) * room + Vec2(offsets.right, offsets.bottom);
    _asked_size = glm::max(to - from, _min_size);
    place({from, _asked_size});
}

void Control::set_min_size(const Vec2& size) {
    if (size == _min_size) return;
    _min_size = size;
    request_layout();
    // Only ever raises the asked size; a smaller least size later does not shrink the control
    // back.
    _asked_size = glm::max(_asked_size, _min_size);
    if (!_container) place({_rect.position, glm::max(_rect.size, _min_size)});
}

void Control::set_scale(const Vec2& scale, const Vec2& pivot) {
    _scale = scale;
    _pivot = pivot;
}

void Control::set_grow(float share) {
    _grow = share;
    request_layout();
}

void Control::request_layout() {
    // Up to the outermost container: each one's own least size may be another one too.
    if (Container* self = as_container()) self->_stale = self->_size_stale = true;
    // Stops at the first parent that is no container, since the size of a plain control does not
    // depend on its children.
    for (Container* above = _container; above; above = above->_container) above->_stale = above->_size_stale = true;
}

Vec2 Control::to_view(const Vec2& own_point) const {
    const Rect& place = rect();
    const Vec2 pivot = _pivot * place.size;
    // Scales about the pivot, then moves. At position (100, 0) with size (40, 20), scale 2 and the
    // pivot in the middle, the corner (0, 0) lands on (80, -10).
    const Vec2 point = place.position + pivot + (own_point - pivot) * _scale;
    return _above ? _above->to_view(point) : point;
}

Rect Control::global_rect() const {
    const Vec2 from = to_view({0, 0});
    return {from, to_view(size()) - from};
}

Vec2 Control::to_local(const Vec2& view_point) const {
    const Rect whole = global_rect();
    // Undoes to_view() by proportion, which is enough because only shifts and scales occur. The
    // lower bound avoids dividing by zero when something is scaled to nothing.
    return (view_point - whole.position) * size() / glm::max(whole.size, Vec2(1e-6f));
}

bool Control::has_point(const Vec2& own_point) const { return Rect({0, 0}, size()).contains(own_point); }

// --- showing

void Control::set_visible(bool on) {
    if (on == _visible) return;
    _visible = on;
    request_layout();
    // Below a hidden parent nothing has appeared or vanished, so nobody is told.
    if (!parent() || parent()->visible_in_tree()) tell_visibility();
}

void Control::tell_visibility() {
    // A listener may destroy this control or change its children; hence the handle tested at each
    // round and the index instead of an iterator.
    const Handle<Control> self(this);
    visibility_changed.emit();
    for (size_t i = 0; self && i < children().size(); ++i) {
        if (auto* control = dynamic_cast<Control*>(children()[i].get()); control && control->_visible)
            control->tell_visibility();
    }
}

void Control::set_opacity(float opacity) { _tint.a = clamp(opacity, 0.0f, 1.0f); }
// The alpha of _tint holds the opacity, so the alpha of the given tint is dropped.
void Control::set_tint(const Color& tint) { _tint = tint.with_alpha(_tint.a); }

void Control::tree_entered() {
    // Takes the Ui from the control above, which must have entered the tree before this one.
    _ui = _above ? _above->_ui : &Ui::of(*tree());
    if (_above) return;
    _ui->add_root(*this);
    if (_anchor) follow_anchor();
}

// --- pointer and focus

bool Control::hovered() const { return tree() && _ui->hovered() == this; }
// _ui is null until tree_entered(), so tree() is tested before it is used.
bool Control::has_focus() const { return tree() && _ui->focused() == this; }
void Control::take_focus() {
    if (tree()) _ui->focus(this);
}
void Control::release_focus() {
    if (has_focus()) _ui->focus(nullptr);
}

// --- look

void Control::set_theme(std::shared_ptr<const Theme> theme) {
    _theme = std::move(theme);
    look_changed();
    // Controls below look up their theme at each read but keep finished drawings and layouts, so
    // they have to be told.
    visit([](Node& node) {
        if (auto* control = dynamic_cast<Control*>(&node)) control->look_changed();
        return true;
    }, false);
}

const Theme& Control::theme() const {
    for (const Node* node = this; node; node = node->parent()) {
        if (const auto* control = dynamic_cast<const Control*>(node); control && control->_theme)
            return *control->_theme;
    }
    return Theme::fallback();
}

template <class T> const T& Control::look_value(std::optional<T> Look::* field) const {
    if (_look && (*_look).*field) return *((*_look).*field);
    if (const auto& themed = theme()[kind()].*field) return *themed;
    // Read without a test: the fallback theme must hold this field for every kind that asks for
    // it.
    return *(Theme::fallback()[kind()].*field);
}

// Asks all three sources for one state before turning to a plainer one, so a hover value in the
// theme wins over a normal value in the own look. The states go from hover_pressed to pressed to
// normal, from any other straight to normal. The loop relies on the fallback holding a normal
// value.
template <class T> const T& Control::state_value(PerState<T> Look::* field, ControlState state) const {
    const Look& themed = theme()[kind()];
    const Look& last = Theme::fallback()[kind()];
    for (;;) {
        if (_look && ((*_look).*field)[state]) return *((*_look).*field)[state];
        if ((themed.*field)[state]) return *(themed.*field)[state];
        if ((last.*field)[state]) return *(last.*field)[state];
        state = state == ControlState::hover_pressed ? ControlState::pressed : ControlState::normal;
    }
}

std::shared_ptr<Font> Control::shared_font() const {
    if (_look && _look->font) return _look->font;
    const Theme& current = theme();
    if (current[kind()].font) return current[kind()].font;
    return current.font ? current.font : Font::built_in();
}

float Control::font_size() const {
    if (_look && _look->font_size) return *_look->font_size;
    const Theme& current = theme();
    return current[kind()].font_size.value_or(current.font_size);
}

Color Control::text_color(ControlState state) const { return state_value(&Look::text, state); }
Color Control::icon_color(ControlState state) const { return state_value(&Look::icon, state); }
const StyleBox& Control::box(ControlState state) const { return state_value(&Look::box, state); }
Color Control::outline_color() const { return look_value(&Look::outline); }
float Control::outline_size() const { return look_value(&Look::outline_size); }
Color Control::placeholder_color() const { return look_value(&Look::placeholder); }
Color Control::caret_color() const { return look_value(&Look::caret); }
Color Control::selection_color() const { return look_value(&Look::selection); }

Look& Control::own_look() {
    if (!_look) _look = std::make_unique<Look>();
    return *_look;
}

void Control::look_changed() {
    request_redraw();
    request_layout();
}

// Screens set looks anew at every step: only what differs costs a drawing.
template <class T> static bool assign(T& held, const T& value) {
    if (held == value) return false;
    held = value;
    return true;
}

void Control::set_font(std::shared_ptr<Font> font) {
    if (assign(own_look().font, font)) look_changed();
}
void Control::set_font_size(float size) {
    if (assign(own_look().font_size, std::optional(size))) look_changed();
}
void Control::set_text_color(const Color& color) {
    // Fills every state, because with the normal one alone the theme's values for other states
    // would still win.
    PerState<Color> all;
    all.set_all(color);
    if (assign(own_look().text, all)) request_redraw();
}
void Control::set_text_color(ControlState state, const Color& color) {
    if (assign(own_look().text[state], std::optional(color))) request_redraw();
}
void Control::set_box(const StyleBox& box) {
    PerState<StyleBox> all;
    all.set_all(box);
    if (assign(own_look().box, all)) look_changed();
}
void Control::set_box(ControlState state, const StyleBox& box) {
    if (assign(own_look().box[state], std::optional(box))) look_changed();
}
void Control::set_outline(const Color& color, float size) {
    // Kept in a variable so that both values are stored, whichever of them differs.
    const bool another_color = assign(own_look().outline, std::optional(color));
    if (assign(own_look().outline_size, std::optional(size)) || another_color) request_redraw();
}

}  // namespace engine
