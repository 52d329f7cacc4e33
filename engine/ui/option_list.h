// The open list of an OptionButton: rows of text over everything else, scrolled where they are too many.
#pragma once

#include <string>
#include <vector>

#include "engine/ui/control.h"

namespace engine {

class OptionList : public Control {
public:
    OptionList(std::vector<std::string> items, int selected, float font_size);
    void place_at(const Control& button);   // under it, or over it where there is more room
    Signal<int> chosen;

    void draw(Canvas& canvas) override;
    void on_pointer(PointerEvent& event) override;
    void on_hover(bool inside) override;
    bool keeps_drag() const override { return true; }
    ControlKind kind() const override { return ControlKind::popup_menu; }

private:
    float row_height() const;
    float limit() const;
    int row_at(float y) const;               // -1: none
    void scroll_to(float scroll);

    std::vector<std::string> _items;
    int _selected, _marked;
    float _scroll = 0, _dragged = 0;
};

}  // namespace engine
