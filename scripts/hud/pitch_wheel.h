// Four quarters to choose the next pitch from, each with the catcher's sign for it. A press on the kind button opens
// it; sliding onto a quarter and lifting chooses, and so does a second tap. Child of the match screen, over everything
// else of it; that button hands it what its finger does.
#pragma once

#include "scripts/platform/play_controls.h"

class PitchWheel : public engine::Control {
public:
    // Radii; a lift up to REACH still counts. All grow where the names could not be read.
    static constexpr float HOLE = 72, RING = 190, REACH = 210;
    PitchWheel();

    // Up, right, down, left. button: of its place, in the screen's units.
    void open(std::vector<int> kinds, int current, const engine::Rect& button);
    void close();                                     // choosing nothing
    bool is_open() const { return visible(); }
    engine::Signal<int> chosen;                       // the pitch kind

    // What the finger does that opened it, or the next one. Lifted on the button it stays open for a second tap.
    void follow(const engine::Vec2& at);
    void lift(const engine::Vec2& at, bool cancelled);

    int quarter_at(const engine::Vec2& at) const;     // that has a kind; -1: none
    bool has_point(const engine::Vec2&) const override { return _waits; }
    void on_pointer(engine::PointerEvent& event) override;
    void draw(engine::Canvas& canvas) override;

private:
    float _growth() const;
    std::vector<int> _kinds;
    int _current = 0, _lit = -1;
    engine::Rect _button;
    bool _waits = false;                              // for a second tap, anywhere
};
