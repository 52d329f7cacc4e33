// Controls that text is typed into or selected in. What is typed is never translated. While a syllable is being
// composed it stands in the text, underlined, and is not yet part of text().
#pragma once

#include "engine/ui/controls.h"

namespace engine {

// What both share: a text of several lines or one, a caret, a selection, keys, composition.
class TextArea : public Control {
public:
    TextArea();
    ~TextArea() override;
    void set_text(std::string text);                // emits nothing; the caret goes to the end
    const std::string& text() const { return _text; }
    void set_placeholder(std::string text);         // translated
    void set_max_length(int characters);            // 0: no limit
    void set_editable(bool on);                     // off: can still be selected, copied and scrolled
    void set_secret(bool on);                       // shows dots
    void set_opens_keyboard(bool on);               // the device's, with the focus; on from the start
    void set_caret(int character);                  // also drops the selection
    int caret() const { return _caret; }
    int anchor() const { return _anchor; }          // the selection's other end
    void select(int from, int to);
    std::string selected_text() const;

    Signal<const std::string&> text_changed;        // by typing: after each change
    Signal<const std::string&> submitted;           // enter, in a field of one line

    Signal<> focus_ended;

    // --- from the window, through the Ui
    void type(std::string_view text);
    void compose(std::string text, int caret);      // unfinished; "" ends it
    // For a system that edits in a field of its own: the whole text and its selection, as they are there now.
    void edit(std::string text, int from, int to);

    Vec2 content_size(float width = 0) const override;
    void draw(Canvas& canvas) override;
    void on_pointer(PointerEvent& event) override;
    void on_key(InputEvent& event) override;
    void frame_step(double dt) override;            // the caret's blinking, while it has the focus
    bool takes_focus() const override { return true; }
    void on_focus(bool taken) override;
    bool keeps_drag() const override;
    ControlKind kind() const override { return ControlKind::text_area; }

protected:
    explicit TextArea(bool one_line);
    void on_resized() override;

private:
    struct Row;
    const std::vector<Row>& rows() const;
    Rect inner() const;
    std::string shown() const;                      // with the composition, or dots
    int caret_in_shown() const;
    int character_at(const Vec2& point) const;
    Vec2 point_of(int character) const;             // upper end of the gap before it
    size_t row_of(int character) const;
    float top() const;                              // of the first line, scrolled
    bool overflows() const;
    void scroll_by(float units);
    void select_word();
    void replace_selection(std::string_view by);
    void move_caret(int to, bool selecting);
    void changed();
    void keep_caret_in_sight();

    std::string _text, _placeholder, _composition;
    int _composition_caret = 0, _caret = 0, _anchor = 0, _max_length = 0;
    bool _one_line = false, _editable = true, _secret = false, _opens_keyboard = true;
    Vec2 _scroll{0.0f};
    mutable std::vector<Row> _rows;
    mutable bool _rows_stale = true;
    mutable float _rows_width = 0, _rows_size = 0;
    mutable const Font* _rows_font = nullptr;
    bool _caret_shown = true;
    double _blink = 0;                              // s since it last changed
};

class TextField : public TextArea {
public:
    explicit TextField(std::string text = {});
    ControlKind kind() const override { return ControlKind::text_field; }
};

// A whole number between two limits, typed or stepped with its buttons.
class NumberField : public Control {
public:
    NumberField(int low, int high, int value);
    void set_value(int value);                      // emits nothing
    int value() const { return _value; }
    Signal<int> changed;
    TextField& field() { return *_field; }
    Vec2 content_size(float width = 0) const override;

protected:
    void on_resized() override;

private:
    void take(int value, bool tell);
    int _low, _high, _value;
    TextField* _field;
    Button *_less, *_more;
};

}  // namespace engine
