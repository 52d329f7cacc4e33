// Four drills that a new player does once, each by really doing it in the real practice: field and throw, hit, slide,
// catch. What was done is remembered at once, so a course that was left goes on where it stopped. The stadium root
// makes it, hands it the drills, and sends a first match through it. It lies over the practice's own screen.
#pragma once

#include <functional>
#include <optional>
#include <string_view>
#include <vector>

#include "scripts/platform/hands_used.h"

class DemoProfile;

// One drill, as the course needs to know it.
struct CourseDrill {
    std::string_view key;                          // in the profile
    std::string_view title;
    std::function<std::string(bool keys)> told;  // what to do now, for who plays by keys or by touch
    std::function<void()> begin, end;              // its practice takes the field; what it leaves behind goes
    std::function<bool(double dt)> done;           // asked each frame; also throws the next pitch when it is time
    std::function<std::optional<double>()> countdown;  // s shown behind the instruction; none: no such now
    std::function<bool()> watched;                 // a ball that the course's band must not hide
    std::function<engine::Vec3()> goal;            // marked, with the way there; world
    std::function<void(float share)> make_room;    // of the height, for the course's band over the practice's screen
    std::function<void(bool on)> leave_mouse;      // free for the course's buttons
    // Where the course itself has stick, view and slide button.
    struct Hands {
        std::function<void(const engine::Vec2&)> move, look;  // stick; pixels
        std::function<void(bool held)> slide;
        std::function<void()> again;
    } hands;
};

class OnboardingDrills : public PlayScreen {
public:
    OnboardingDrills(DemoProfile& profile, std::vector<CourseDrill> drills);

    bool completed() const;                        // all of them, once
    bool bypassed = false;                         // left for later, or done: does not ask again in this run
    bool active() const { return visible(); }
    int stage = 0;
    bool passed = false;                           // the current one

    // From the first that is not done yet; replay: all. after: what the player wanted when the course came between.
    void start(std::function<void()> after = {}, bool replay = false);
    void stop();                                   // asks again next time
    void skip();                                   // and on to what he wanted
    engine::Signal<> ended;                        // by its own buttons, before what he wanted

    void frame_step(double dt) override;
    void input(engine::InputEvent& event) override;

    PlayButton *next, *later, *slide, *again;
    MoveStick* stick;

    void draw(engine::Canvas& canvas) override;

protected:
    void place_all() override;
    void refresh() override;

private:
    const CourseDrill& _drill() const { return _drills[size_t(stage)]; }
    bool _runs() const { return !passed && _drill().hands.move; }
    std::string _instruction() const;
    void _begin_stage();
    void _end_stage();
    void _advance();
    void _finish();
    DemoProfile& _profile;
    std::vector<CourseDrill> _drills;
    std::function<void()> _after;
    bool _entered = false;                         // the stage's practice has begun
    bool _done = false;                            // the drill is, but may not be saved yet
    double _save_again = 0;                        // s until a failed save is tried once more
    HandsUsed _used;
    engine::Panel* _band;
    engine::Label *_title, *_text;
};
