// Eight things that a newcomer's hands learn in his first match or field practice, one at a time on a card over it.
// Doing one leads to the next by itself, and so does a button. What he can't do in his present role waits for its turn,
// and the next that he can is shown. Once all are done or waved away it never comes back: the profile remembers that.
// Knows no match; it is told what his hands and eyes do.
#pragma once

#include <functional>
#include <optional>

#include "engine/ui/controls.h"
#include "scripts/platform/hands_used.h"

class DemoProfile;

struct HandsSeen {
    engine::Vec3 eye{0.0f}, look{0, 0, -1};  // world frame; look is a unit
    int swings = 0;                          // his own, so far
    bool catching = false, throwing = false; // he holds the catch; the ball has left his hand
    int base = 0;                            // under his feet; 0: none
    bool on_foot = true, bats = true, fields = true;  // what his present role lets him do
    bool waits = false;                      // on the bench
};

class ControlsCard : public FittedScreen {
public:
    // hands: none while he plays nothing or only looks on. The card hides then.
    ControlsCard(DemoProfile& profile, std::function<std::optional<HandsSeen>()> hands);

    void begin();                            // from the first step; nothing for who knows it all
    void stop();                             // he will see it again
    int step() const { return _step; }       // -1: off
    void next();
    void dismiss();                          // for good
    engine::Button *skip, *forward;

    void frame_step(double dt) override;
    void input(engine::InputEvent& event) override;
    void draw(engine::Canvas& canvas) override;

protected:
    void place_all() override;

private:
    void _write();
    void _tell();                            // in the words of the hands he uses
    bool _can(int step, const HandsSeen& now) const;
    void _turn_to(int step);
    int _first(const std::function<bool(int step)>& fits) const;  // that he has not done; -1: none
    void _finish();
    bool _does(const HandsSeen& before, const HandsSeen& now);
    DemoProfile& _profile;
    std::function<std::optional<HandsSeen>()> _hands;
    engine::Label *_count, *_title, *_text;
    engine::Rect _card;
    HandsUsed _used;
    int _step = -1;
    unsigned _done = 0;                      // a bit a step
    std::optional<HandsSeen> _before;        // the last frame
    engine::Vec2 _walked{0.0f};              // m, in this step: how far from where it began, for who stands sways, too
    engine::Vec3 _turned{0.0f};              // of the look, likewise
    bool _waited = false;                    // on the bench, since the last step began
};
