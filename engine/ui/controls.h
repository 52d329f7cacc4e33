// The kinds of controls that screens are made of. Texts are shown in the active language (but for translate = false and
// what is typed). Signals tell of what the player did, never of what code set.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/ui/control.h"

namespace engine {

class Label : public Control {
public:
    explicit Label(std::string text = {}) : _text(std::move(text)) { pointer_use = PointerUse::ignore; }
    void set_text(std::string text);
    const std::string& text() const { return _text; }
    void set_align(Align across, Align down = Align::middle);
    enum class Fit : uint8_t { none, cut, wrap };   // one line as it is, ended with "…", broken into lines
    void set_fit(Fit fit);
    void set_translate(bool on);
    Vec2 content_size(float width = 0) const override;
    void draw(Canvas& canvas) override;
    ControlKind kind() const override { return ControlKind::label; }

private:
    std::string _text;
    Align _across = Align::begin, _down = Align::middle;
    Fit _fit = Fit::none;
    bool _translate = true;
};

class Button : public Control {
public:
    explicit Button(std::string text = {}) : _text(std::move(text)) {}
    void set_text(std::string text);                // may hold line ends
    const std::string& text() const { return _text; }
    void set_align(Align across);
    void set_cut(bool on);                          // ends a text that is too wide with "…"
    void set_translate(bool on);
    void set_icon(std::shared_ptr<Texture> icon, float max_width = 0);  // left of the text
    void set_disabled(bool on);
    bool disabled() const { return _disabled; }

    Signal<> pressed;                               // pressed and let go on it, or fire()
    Signal<> button_down, button_up;                // held and no longer, by the pointer
    void fire();                                    // as if pressed; nothing where disabled
    void show_pressed(bool on);                     // the look alone
    bool shows_pressed() const { return _shown_pressed || _held_inside; }
    ControlState state() const;

    Vec2 content_size(float width = 0) const override;
    void draw(Canvas& canvas) override;
    void on_pointer(PointerEvent& event) override;
    ControlKind kind() const override { return ControlKind::button; }

protected:
    virtual void act() { pressed.emit(); }
    void draw_content(Canvas& canvas, const Rect& room, ControlState state);  // icon and text
    float icon_gap() const;

private:
    Vec2 icon_size(float height) const;
    std::string _text;
    std::shared_ptr<Texture> _icon;
    float _icon_width = 0;
    Align _across = Align::middle;
    bool _cut = false, _translate = true, _disabled = false, _shown_pressed = false, _held = false,
         _held_inside = false;
};

// Hit within the circle drawn into its width.
class RoundButton : public Button {
public:
    using Button::Button;
    bool has_point(const Vec2& own_point) const override;
};

// On or off, with a caption. CheckButton shows a switch, CheckBox a box with a tick.
class CheckButton : public Button {
public:
    explicit CheckButton(std::string text = {}) : Button(std::move(text)) { set_align(Align::begin); }
    void set_on(bool on);                           // emits nothing
    bool on() const { return _on; }
    Signal<bool> toggled;
    Vec2 content_size(float width = 0) const override;
    void draw(Canvas& canvas) override;
    ControlKind kind() const override { return ControlKind::check_button; }

protected:
    void act() override;
    virtual Vec2 mark_size() const;

private:
    Vec2 text_size(float width) const;
    bool _on = false;
};
class CheckBox : public CheckButton {
public:
    using CheckButton::CheckButton;
    void draw(Canvas& canvas) override;
    ControlKind kind() const override { return ControlKind::check_box; }

protected:
    Vec2 mark_size() const override;
};

// Shows the chosen one of a list; a press opens the list over everything.
class OptionButton : public Button {
public:
    OptionButton() { set_align(Align::begin); }
    void set_items(std::vector<std::string> items);
    const std::vector<std::string>& items() const { return _items; }
    void select(int index);                         // emits nothing; -1: none
    int selected() const { return _selected; }
    Signal<int> chosen;
    void open_list();
    void close_list();
    bool list_open() const;
    void set_list_font_size(float size);            // 0: the button's
    Vec2 content_size(float width = 0) const override;
    void draw(Canvas& canvas) override;
    ControlKind kind() const override { return ControlKind::option_button; }

protected:
    void act() override;

private:
    std::vector<std::string> _items;
    int _selected = -1;
    float _list_font_size = 0;
    Handle<Control> _list;
};

class Panel : public Control {
public:
    Panel() = default;
    explicit Panel(const StyleBox& box) { set_box(box); }
    void draw(Canvas& canvas) override;
    ControlKind kind() const override { return ControlKind::panel; }
};

class ColorRect : public Control {
public:
    explicit ColorRect(const Color& color = {}) : _color(color) {}
    const Color& color() const { return _color; }
    void draw(Canvas& canvas) override;

private:
    Color _color;
};

class Picture : public Control {
public:
    // fit: whole and in the middle; cover: fills, cropped; stand: as cover, but keeps its ground
    enum class Fit : uint8_t { stretch, fit, cover, stand };
    explicit Picture(std::shared_ptr<const Texture> texture = nullptr, Fit fit = Fit::fit)
        : _texture(std::move(texture)), _fit(fit) { pointer_use = PointerUse::ignore; }
    const std::shared_ptr<const Texture>& texture() const { return _texture; }
    void set_fit(Fit fit);
    void draw(Canvas& canvas) override;
    bool outdated() const override;                 // a view's picture may have another size since

private:
    Vec2 _own_size() const;
    std::shared_ptr<const Texture> _texture;
    Fit _fit;
    Vec2 _drawn_size{0.0f};
};

// A ramp between two colours, left to right or top to bottom.
class Gradient : public Control {
public:
    Gradient(const Color& from, const Color& to, bool horizontal) : _from(from), _to(to), _horizontal(horizontal) {
        pointer_use = PointerUse::ignore;
    }
    void draw(Canvas& canvas) override;

private:
    Color _from, _to;
    bool _horizontal;
};

class ProgressBar : public Control {
public:
    void set_value(double value);                   // 0..1
    double value() const { return _value; }
    void set_percentage(bool on);                   // written over it
    Vec2 content_size(float width = 0) const override;
    void draw(Canvas& canvas) override;             // box(normal) under box(pressed)
    ControlKind kind() const override { return ControlKind::progress_bar; }

private:
    double _value = 0;
    bool _percentage = true;
};

class Slider : public Control {
public:
    void set_range(double low, double high, double step = 0);  // step 0: any value
    void set_value(double value);                   // emits nothing
    double value() const { return _value; }
    Signal<double> changed;
    Signal<> drag_started, drag_ended;
    Vec2 content_size(float width = 0) const override;
    void draw(Canvas& canvas) override;
    void on_pointer(PointerEvent& event) override;
    bool keeps_drag() const override { return true; }
    ControlKind kind() const override { return ControlKind::slider; }

private:
    double _low = 0, _high = 1, _step = 0, _value = 0;
};

// Title, text and two buttons in the middle of the view. While open nothing else gets input; a press outside cancels.
class ConfirmDialog : public Control {
public:
    ConfirmDialog(std::string title, std::string text, std::string confirm, std::string cancel);
    void open(const Vec2& size = {440, 180});
    void close();
    bool is_open() const { return visible(); }
    Signal<> confirmed, cancelled;
    Button& confirm_button() { return *_confirm; }
    Button& cancel_button() { return *_cancel; }
    void draw(Canvas& canvas) override;
    ControlKind kind() const override { return ControlKind::dialog; }

protected:
    void on_resized() override;

private:
    void answer(bool yes);
    Label *_title, *_text;
    Button *_confirm, *_cancel;
};

}  // namespace engine
