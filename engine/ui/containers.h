// Controls that place their children by themselves: row, column, margins, middle, scroll area, tabs. Layout happens
// when somebody reads a rectangle or when the picture is drawn, once for any number of changes. Hidden children take no
// room.
#pragma once

#include "engine/ui/control.h"

namespace engine {

class Container : public Control {
public:
    using Control::Control;

protected:
    std::vector<Control*> placed_children() const;
    virtual void arrange() = 0;                        // sets the children's rectangles within its own size
    static void set_child(Control& child, const Rect& rect) { child.place(rect); }
    void on_resized() override { _stale = _size_stale = true; }

private:
    friend class Control;
    Container* as_container() override { return this; }
    void settle_own_size();  // at least what the content takes, where nobody else decides
    void settle();
    void follow_language();
    bool _stale = true, _size_stale = true;
    uint32_t _language = 0;  // that the sizes were measured in
};

// Children one after the other, by their wanted sizes; free room goes to those that grow, by their shares.
class Line : public Container {
public:
    explicit Line(bool upright) : _upright(upright) { pointer_use = PointerUse::ignore; }
    void set_gap(float gap);
    void set_align(Align align);                       // of the children together, where none grows
    Vec2 content_size(float width = 0) const override;

protected:
    void arrange() override;

private:
    // Extents along the line for a given breadth of the whole.
    std::vector<float> extents(const std::vector<Control*>& shown, const Vec2& room) const;
    float total(const std::vector<float>& extents) const;
    bool _upright;
    float _gap = 4;
    Align _align = Align::begin;
};
class Row : public Line {
public:
    Row() : Line(false) {}
};
class Column : public Line {
public:
    Column() : Line(true) {}
};

// One child (or several over each other) within margins; with a box of its own it is a panel around its content.
class MarginBox : public Container {
public:
    explicit MarginBox(const Sides& margins = {}) : _margins(margins) { pointer_use = PointerUse::ignore; }
    Vec2 content_size(float width = 0) const override;
    void draw(Canvas& canvas) override;                // box(normal); its margins count too
    ControlKind kind() const override { return ControlKind::plain; }

protected:
    void arrange() override;

private:
    Sides whole_margins() const;
    Sides _margins;
};

// Children at their wanted sizes in the middle.
class CentreBox : public Container {
public:
    CentreBox() { pointer_use = PointerUse::ignore; }
    Vec2 content_size(float width = 0) const override;

protected:
    void arrange() override;
};

// Shows a part of one child that is higher than itself. Scrolled by wheel, by dragging a finger, by its bar, and to
// follow the text field that has the focus.
class ScrollArea : public Container {
public:
    ScrollArea();
    float scroll() const { return _scroll; }           // units hidden above
    void set_scroll(float scroll);
    float scroll_limit() const;
    void show_child(const Control& descendant);        // scrolls as little as it takes
    Vec2 content_size(float width = 0) const override;
    void draw(Canvas& canvas) override;
    void on_pointer(PointerEvent& event) override;
    ControlKind kind() const override { return ControlKind::scroll_bar; }

protected:
    void arrange() override;
    void on_resized() override;

private:
    class Bar;
    Control* content() const;
    float _scroll = 0;
    Bar* _bar = nullptr;
    bool _follow = false;  // the focus, after the next layout
};

}  // namespace engine
