// Presents the starting pitcher once, as television does: a camera swings round him, a card shows his record. Made
// hidden by the stadium root; the match starts it and stands still meanwhile; whoever plays may skip it. Covers all
// that lies below it.
#pragma once

#include <functional>

#include "scripts/platform/fitted_screen.h"
#include "scripts/referee/pitcher_state.h"

namespace engine {
class Button;
}

class PitcherCard : public FittedScreen {
public:
    struct Figure {
        engine::Handle<engine::Node3D> body;
        bool faces_ahead = false;                    // his front is -z, as a person's is
        std::function<void(bool)> show_whole;        // the user's body, seen from its own eyes otherwise
        std::function<void(double)> live;            // he breathes; by dt
    };
    PitcherCard();
    bool active() const { return visible(); }
    bool play(const Figure& figure, const PitcherIntro& info, double seconds = 5.5);  // false: it does not show
    void skip();
    void cancel();                                   // without finished
    engine::Signal<> finished;

    void on_exit_tree() override { cancel(); }
    void input(engine::InputEvent& event) override;  // keys that skip
    void frame_step(double dt) override;
    void draw(engine::Canvas& canvas) override;

protected:
    void place_all() override;

private:
    void _place_camera();
    void _draw_record(engine::Canvas& canvas) const;
    void _draw_mix(engine::Canvas& canvas) const;
    float _band() const;                             // height of the black bands
    Figure _figure;
    PitcherIntro _info;
    double _elapsed = 0, _duration = 0;              // s
    engine::Handle<engine::Camera> _camera, _before;
    bool _was_shown = true;                          // the figure, before
    engine::Rect _card;
    engine::Button* _skip = nullptr;
};
