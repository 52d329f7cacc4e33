// A ring round the live ball on screen, or an arrow at the screen's edge towards it. Child of its ball; takes no
// pointer.
#pragma once

#include "engine/ui/control.h"

class Baseball;

class BallLocator : public engine::Control {
public:
    explicit BallLocator(std::string node_name = "BallLocator");

    engine::Handle<Baseball> ball;
    enum class Shown : uint8_t { nothing, ring, arrow };
    Shown shown() const { return _shown; }
    const engine::Vec2& direction() const { return _direction; }  // of the arrow, unit
    float ring_radius() const { return _radius; }

    void give_way() { _gives_way = 0.1; }  // for a moment: something else marks the ball

    void on_enter_tree() override { fill_parent(); }
    void frame_step(double dt) override;
    void draw(engine::Canvas& canvas) override;

private:
    void _locate();

    Shown _shown = Shown::nothing;
    engine::Vec2 _point{0.0f}, _direction{1, 0};
    float _radius = 8;
    double _gives_way = 0;  // s
};
