// A line icon of any size, made of strokes on a 32 x 32 grid. Lies on buttons without taking their taps.
#pragma once

#include <string>

#include "engine/ui/control.h"

class GameGlyph : public engine::Control {
public:
    // "player", "friends", "club", "shop", "diamond", "coin", "trophy", "field", "back", "bat", "glove", "lock".
    explicit GameGlyph(std::string symbol = "player", const engine::Color& color = engine::Color::hex("#dce4e8"));
    const std::string& symbol() const { return _symbol; }
    void draw(engine::Canvas& canvas) override;

private:
    std::string _symbol;
    engine::Color _color;
};
