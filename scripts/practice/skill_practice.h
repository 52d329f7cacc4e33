// What pitching, catching and batting practice have in common: one of them at a time has the field, stands still behind
// the pause or without the window's focus, and leaves nothing behind. The stadium root makes them, the routes lead in
// and out. The player's body, the ball and the clock belong to the rigs that a practice plays with.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "scripts/practice/strike_zone_guide.h"
#include "scripts/practice/umpire_director.h"

class PlayScreen;

class SkillPractice : public engine::Node3D {
public:
    explicit SkillPractice(std::string node_name);
    void on_enter_tree() override;

    void enter();                                // nothing happens while it is open
    void leave();
    bool active() const { return _active; }
    void pause(bool on);                         // by the pause screen; the window's focus is apart from it
    bool paused() const { return _paused; }
    bool frozen() const { return _frozen; }      // for either reason

    void leave_room_above(float share);          // on its screens, for who guides him
    void leave_mouse(bool on);                   // free for the guide's buttons

    std::string exit_text = "훈련";              // on the button that leads out: where to
    engine::Signal<> exit_requested;             // by that button, or Escape

    virtual std::optional<UmpireDirector::Practice> seen_by_umpires() const = 0;  // none: they watch the coach's balls
    virtual StrikeZoneGuide::Show zone_guide() const { return StrikeZoneGuide::Show::nothing; }
    void physics_step(double dt) final;
    void input(engine::InputEvent& event) override;

protected:
    bool escape_leaves = true;                   // else it is the back key, as elsewhere
    template <class Screen> Screen& add_screen(std::unique_ptr<Screen> screen) {  // seen while he practises
        Screen& made = *screen;
        _add_screen(std::move(screen));
        return made;
    }
    virtual void open() = 0;                     // nobody else has the field
    virtual void close() = 0;                    // what was lent is as it was before
    virtual void advance(double dt) = 0;         // one step; none while it is frozen
    virtual void freeze(bool on) = 0;            // rigs take no input; what was half done is taken back

private:
    void _add_screen(std::unique_ptr<PlayScreen> screen);
    void _update();
    std::vector<PlayScreen*> _screens;
    bool _active = false, _paused = false, _frozen = false;
};
