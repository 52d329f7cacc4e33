// One computer runner of a match. He runs leg after leg to the bags that he is sent to: brakes before them, runs out
// beyond first and home, rounds the others, slides, gets up, sets a foot on the bag beside another's, and tells the
// instant at which he touched it. Who sends him, and what a touch is worth, is decided elsewhere.
//
// World frame, metres, seconds. Bases: 1 to 3, home is 4.
#pragma once

#include "scripts/ball/bags.h"
#include "scripts/characters/base_contact.h"
#include "scripts/characters/batter_runner.h"

class MatchRunner : public BatterRunner {
public:
    MatchRunner();
    void on_enter_tree() override;

    void begin(int base, const engine::Vec3& at);         // another man: stands there, last on that base, 0 in the box
    void stand_on(int base);                              // at once, a foot on the bag
    void run_to(int base, bool may_slide);
    void swing_wide();                                    // beside his line: he comes over the bag towards the next one
    void stop();                                          // where he is
    void settle();                                        // onto his bag again, if he stands there; looks home
    void lead_off(double distance);                       // so far from his bag, towards the next one
    void widen_lead(double by) { _widened = by; }         // as the pitch comes, m
    void leave(const engine::Vec3& dugout);               // out, or home: he trots off the field

    bool rounds = false;                                  // goes on to the next base: does not brake before this one
    bool shares = false;                                  // another man stands there: he steps up beside him
    bool startled = false;                                // back to his bag: he dives as soon as he can, maybe too soon
    double pace = INFINITY;                               // m/s at most: of one who need not hurry

    // One step of up to 0.25 s, in which he covers so many m at most and goes that far aside of his way. When in it he
    // touched his bag: s from its beginning.
    std::optional<double> advance(double dt, double max_distance = INFINITY, const engine::Vec3& lane = {0, 0, 0});

    int bag() const { return _base; }                     // to which he runs, or by which he stands
    bool on_bag(int base) const;                          // a shoe is on it now; a hand in a slide
    bool waits() const { return _stage == Stage::stand && reached_bag; }  // by his bag
    bool leads() const { return _stage == Stage::lead; }
    bool lies() const { return slides() || _stage == Stage::get_up; }
    bool slides() const { return _stage == Stage::slide; }
    engine::Vec3 velocity() const { return _velocity; }
    engine::Vec3 lane() const { return _lane; }           // how far aside of his way he is

private:
    using Vec3 = engine::Vec3;
    enum class Stage : uint8_t {
        stand,
        lead,     // off his bag, ready to go either way
        run,
        run_out,  // over his bag, and slower
        step_up,  // the last steps to the bag, or back to it
        slide,
        get_up,
        leave,
    };
    void _enter(Stage next);
    void _follow(std::vector<Vec3> way);                  // to his bag, and on over it
    void _step(double dt);
    void _lead(double dt);
    void _run(double dt);
    void _run_out(double dt);
    void _step_up(double dt);
    void _slide(double dt);
    void _get_up(double dt);
    void _leave(double dt);
    void _move_along(double distance, double dt);
    void _walk(double dt, double turned = 0);
    void _lie_against_bag(double dt);
    void _plant_foot(double dt);
    std::vector<Vec3> _points() const;                    // that can touch a bag now
    void _touch(const std::vector<Vec3>& before, double dt);
    bool _runs_out() const { return !shares && pace > top_speed && (_base == HOME || (_base == 1 && _from_home)); }
    Vec3 _standing_place() const;

    Stage _stage = Stage::stand;
    double _age = 0;                                      // s of the stage
    int _base = 0, _lain_on = 0;                          // the latter: that he touched in the slide
    bool _from_home = false, _swings = false;
    double _lead_distance = 0, _widened = 0;              // m
    std::optional<Vec3> _dugout;                          // he is on his way there
    std::vector<base_contact::Marker> _soles, _soles_and_hands;
    Vec3 _velocity{0.0f}, _heading{0, 0, -1};
    Vec3 _lane{0.0f}, _wanted_lane{0.0f}, _planted_lane{0.0f};
    double _budget = 0, _elapsed = 0;                     // of the present advance: m left, s gone
    std::optional<double> _touched_at;                    // s
    double _planted = 0;                                  // s that a foot is being set on the bag
    double _stride_rate = 0, _raised = 0;                 // see bag_feet
};
