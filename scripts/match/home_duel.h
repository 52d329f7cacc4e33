// A runner, a throw and a tag at home, and nothing else: a set piece in which the user is the runner or the catcher.
// Takes the match's whole step and cuts it finer, so that who was first is true to the millisecond. The match makes
// one; it is on from begin() to stop(), and goes on moving them while the result stands.
#pragma once

#include "scripts/characters/home_contact.h"

class DemoMatch;
class FpRunner;

class HomeDuel {
public:
    explicit HomeDuel(DemoMatch& match) : _match(match) {}
    void begin(bool user_runs);                           // the match has just been started for it
    void advance(double dt);
    void stop();                                          // and nothing of it is left
    bool active() const { return _active; }

private:
    enum class Outcome : uint8_t { open, safe, out, miss };
    struct Duel {  // begun anew with each. s of the match clock; infinite: not yet
        bool user_runs = true;
        double plate_time = INFINITY, tag_time = INFINITY, resolved_at = INFINITY;
        int runner = -1;                                  // the rules' id
        Outcome outcome = Outcome::open;
        engine::Vec3 meets_ball{0.0f};                    // the glove, world
        bool over = false;                                // its result is out
    } _duel;
    struct Before {                                       // a step
        std::vector<engine::Vec3> contact_points;
        std::vector<home_contact::Sample> body;
        engine::Vec3 ball{0.0f};
    };
    void _set_rules();
    void _place_catcher();
    void _place_runner();
    void _throw_home();

    void _step(double dt);
    void _move_runner(double dt);
    void _steer(FpRunner& runner) const;                  // where the computer runs
    void _move_catcher(double dt);
    void _make_way(double dt);
    void _catch(const engine::Vec3& ball_before);
    void _touch(const Before& before);
    void _decide();
    void _resolve(Outcome outcome);
    void _finish();

    DemoMatch& _match;
    bool _active = false;
};
