// A button of a lobby page. It can be pressed all over the card that it stands on.
#pragma once

#include "engine/ui/controls.h"

class PageButton : public engine::Button {
public:
    using Button::Button;
    engine::Rect card;  // own units; no area: there is none
    bool has_point(const engine::Vec2& own_point) const override {
        return Button::has_point(own_point) || (card.has_area() && card.contains(own_point));
    }
    static void spread(engine::Button& button, const engine::Rect& card) {  // of a page; its units
        dynamic_cast<PageButton&>(button).card = {card.position - button.position(), card.size};
    }
};
