// Helps the player read pitches: the zone's outline for who pitches or catches; for who bats a small card with the
// place where the last pitch crossed. The stadium root makes one and says what to show; it takes no input.
#pragma once

#include <functional>

#include "scripts/platform/fitted_screen.h"

class Batting;

class StrikeZoneGuide : public FittedScreen {
public:
    enum class Show : uint8_t { nothing, outline, card, reveal };  // reveal: outline, crossing and call
    StrikeZoneGuide(const Batting& batting, std::function<Show()> show);
    static const char* call(bool strike, bool swung);  // as the card words it

    void frame_step(double dt) override;
    void draw(engine::Canvas& canvas) override;

protected:
    void place_all() override {}

private:
    bool _crossed() const;                  // and nobody touched it
    void _draw_outline(engine::Canvas& canvas, const engine::Camera& camera, bool reveals) const;
    void _draw_crossing(engine::Canvas& canvas, const engine::Vec2& at, float radius) const;
    void _draw_card(engine::Canvas& canvas) const;
    const Batting& _batting;
    std::function<Show()> _ask;
    Show _show = Show::nothing;
    double _age = 0;                        // s since the pitch crossed, or was revealed
};
