// A rectangle of the flat part of the picture: where it lies, what it draws, what the pointer does to it. Its owner
// places it; children count from its corner and share its opacity, tint, scale and theme. Units are the view's, y down.
#pragma once

#include <memory>
#include <string>

#include "engine/scene/node.h"
#include "engine/ui/canvas.h"
#include "engine/ui/style.h"

namespace engine {

class Ui;
class Container;

enum class Align : uint8_t { begin, middle, end };

enum class PointerUse : uint8_t {
    stop,    // takes what happens on it
    pass,    // sees it; what it leaves unhandled goes to the next one under the pointer
    ignore,  // is not there for the pointer; its children are
};

// What the pointer (the mouse, or a touch that no node's own handler took) does on a control.
struct PointerEvent {
    enum class Kind : uint8_t { press, move, release, cancel, wheel } kind = Kind::press;
    Vec2 position{0.0f};   // in the control's units
    Vec2 relative{0.0f};   // move: motion in the control's units. wheel: y is 1 down, -1 up
    MouseButton button = MouseButton::left;
    bool held = false;     // move: while pressed on this control
    bool double_click = false;
    bool shift = false;
    bool from_touch = false;
    bool handled = true;   // set to false to let it go on under a control that passes
};

class Control : public Node {
public:
    explicit Control(std::string node_name = {}) : Node(std::move(node_name)) {}
    ~Control() override;

    // --- place, relative to the parent. A container places its children itself.
    Vec2 position() const { return rect().position; }
    Vec2 size() const { return rect().size; }
    const Rect& rect() const;
    void set_position(const Vec2& position);
    void set_size(const Vec2& size);                 // never below the least size
    void set_rect(const Rect& rect);
    // Each edge at a share (0..1) of the parent's size plus an offset, also when the parent's size changes.
    void anchor(const Sides& shares, const Sides& offsets = {});
    void fill_parent(float inset = 0) { anchor({0, 0, 1, 1}, {inset, inset, -inset, -inset}); }
    void set_min_size(const Vec2& size);
    void set_scale(const Vec2& scale, const Vec2& pivot = {0.5f, 0.5f});  // about a point given in shares of the size
    void set_scale(float scale) { set_scale(Vec2(scale)); }
    const Vec2& scale() const { return _scale; }
    void set_grow(float share);                            // of the free room in a row or column; 0: none
    float grow() const { return _grow; }
    // The least room the content takes; for a width given above 0, of a text broken to it.
    virtual Vec2 content_size(float width = 0) const { (void)width; return {0, 0}; }
    Vec2 wanted_size(float width = 0) const { return glm::max(content_size(width), _min_size); }

    Rect global_rect() const;                        // in view units, with all scales
    Vec2 to_local(const Vec2& view_point) const;
    Vec2 to_view(const Vec2& own_point) const;

    // --- showing
    void set_visible(bool on);
    bool visible() const { return _visible; }
    bool visible_self() const override { return _visible; }
    void set_opacity(float opacity);                 // multiplies down to the children, like the tint
    float opacity() const { return _tint.a; }
    void set_tint(const Color& tint);                // keeps the opacity
    Color tint() const { return _tint.with_alpha(1); }
    void set_z(int z) { _z = z; }                    // over others of its layer; children count from it
    int z() const { return _z; }
    void set_behind_parent(bool on) { _behind_parent = on; }  // under the parent's own drawing
    void set_clips(bool on) { _clips = on; }         // nothing below shows or is hit outside the rectangle
    bool clips() const { return _clips; }

    // --- drawing. Own drawing comes first, children over it.
    virtual void draw(Canvas& canvas) { (void)canvas; }
    void request_redraw() { _redraw = true; }
    virtual bool outdated() const { return false; }  // what it shows has changed without its knowledge

    // --- pointer. While the tree is paused only controls that run on act, like all nodes.
    PointerUse pointer_use = PointerUse::stop;
    // Held by a finger of its own, whatever else is held; all others share one pointer. For controls of play. The
    // finger keeps it until it lifts, also where the control is hidden meanwhile.
    bool own_finger = false;
    virtual bool has_point(const Vec2& own_point) const;   // the rectangle, unless its form is another
    virtual void on_pointer(PointerEvent& event) {
        event.handled = pointer_use == PointerUse::stop && event.kind != PointerEvent::Kind::wheel;
    }
    virtual void on_hover(bool inside) { (void)inside; }
    // A finger's drag on it is its own, not the scroll area's around it.
    virtual bool keeps_drag() const { return false; }
    bool hovered() const;
    // Keys while it has the focus. Only text fields take it.
    virtual void on_key(InputEvent& event) { (void)event; }
    virtual void on_focus(bool taken) { (void)taken; }
    virtual bool takes_focus() const { return false; }
    void take_focus();
    void release_focus();
    bool has_focus() const;
    std::string accessible_name;

    // --- look
    void set_theme(std::shared_ptr<const Theme> theme);    // for this one and everything below
    const Theme& theme() const;                            // the nearest one above
    virtual ControlKind kind() const { return ControlKind::plain; }
    const Font& font() const { return *shared_font(); }
    std::shared_ptr<Font> shared_font() const;
    float font_size() const;
    Color text_color(ControlState state = ControlState::normal) const;
    Color icon_color(ControlState state = ControlState::normal) const;
    const StyleBox& box(ControlState state = ControlState::normal) const;
    Color outline_color() const;
    float outline_size() const;
    Color placeholder_color() const;
    Color caret_color() const;
    Color selection_color() const;
    void set_font(std::shared_ptr<Font> font);
    void set_font_size(float size);
    void set_text_color(const Color& color);               // in every state
    void set_text_color(ControlState state, const Color& color);
    void set_box(const StyleBox& box);                     // in every state
    void set_box(ControlState state, const StyleBox& box);
    void set_outline(const Color& color, float size);
    // For the rest, and to copy a look from one control to another. Call look_changed() after changing it in place.
    Look& own_look();
    void look_changed();

    Signal<> resized;
    Signal<> visibility_changed;   // set_visible here or on a control above has shown or hidden it

protected:
    virtual void on_resized() {}
    void tree_entered() override;
    void parent_changed() override;
    void request_layout();         // the content's size may be another one

private:
    friend class Ui;
    friend class Container;
    virtual Container* as_container() { return nullptr; }
    Vec2 parent_size() const;
    void follow_anchor();
    void place(const Rect& rect);  // as it is, telling who has to know
    void tell_visibility();
    template <class T> const T& look_value(std::optional<T> Look::* field) const;
    template <class T> const T& state_value(PerState<T> Look::* field, ControlState state) const;

    Control* _above = nullptr;     // the parent, where it is a control
    Container* _container = nullptr;  // the parent, where it places its children
    Ui* _ui = nullptr;             // of the tree it is in
    Rect _rect;
    Vec2 _asked_size{0.0f};        // a container may have to be larger
    Vec2 _min_size{0.0f}, _scale{1.0f}, _pivot{0.5f};
    std::unique_ptr<std::pair<Sides, Sides>> _anchor;  // shares, offsets
    Color _tint;
    int _z = 0;
    float _grow = 0;
    bool _visible = true, _clips = false, _behind_parent = false, _redraw = true;
    float _drawn_at = 0;           // pixels a unit the drawing was made for
    uint32_t _drawn_language = 0;
    Drawing _drawing;
    std::unique_ptr<Look> _look;
    std::shared_ptr<const Theme> _theme;
};

// Everything below is drawn and asked for input by this number: higher ones over lower ones, whatever the tree's order.
class CanvasLayer : public Node {
public:
    explicit CanvasLayer(int number = 1, std::string node_name = "CanvasLayer")
        : Node(std::move(node_name)), number(number) {}
    int number;
    bool visible = true;
    int layer() const override { return number; }
    bool visible_self() const override { return visible; }
};

}  // namespace engine
