// Lies over the park while a match leaves out time in which its user only waits: the last picture stands, and the next
// one comes through it. What is written on the screen goes on above.
#pragma once

#include "engine/ui/controls.h"
#include "engine/visual/view.h"

class TimeCut : public engine::Picture {
public:
    explicit TimeCut(engine::View& still);                // in the same world, for this alone
    void on_enter_tree() override;
    // Asked in every tick in which there is time to leave out. True: the picture stands, and nobody sees what happens.
    bool covers();
    void frame_step(double dt) override;

private:
    void _take();
    engine::View& _still;
    double _wanted = 0;                                   // s that it is still wanted, unless he is asked again
    enum class Phase : uint8_t { open, taken, stands, fades } _phase = Phase::open;
};
