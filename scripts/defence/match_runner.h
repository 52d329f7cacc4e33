// One computer runner of a match. He runs leg after leg to the bags that he is sent to: brakes before them, runs through
// first, rounds the others, slides, gets up, sets a foot on the bag beside another's, and tells the instant at which he
// touched it. Who sends him, and what a touch is worth, is decided elsewhere.
//
// World frame, metres, seconds. Bases: 1 to 3, home is 4.
#pragma once

#include "scripts/characters/base_contact.h"
#include "scripts/characters/batter_runner.h"

class MatchRunner : public BatterRunner {
public:
    MatchRunner();
    void on_enter_tree() override;

    void stand_on(int base);                              // at once
    void run_to(int base, bool may_slide);
    void stop();                                          // where he is
    int bag() const { return _base; }                     // that he runs to or stands on
    bool rounds = false;                                  // he goes on to the next base: does not brake before this one

    // One step of up to 0.25 s, in which he covers so many m at most and goes that far aside of his way. When in it he
    // touched his bag: s from its beginning.
    std::optional<double> advance(double dt, double max_distance = INFINITY, const engine::Vec3& lane = {0, 0, 0});

    double pace = INFINITY;                               // m/s at most: of one who need not hurry
    bool on_bag(int base) const;                          // a shoe is on it now
    bool lies() const { return _stage == Stage::slide || _stage == Stage::get_up; }

private:
    enum class Stage : uint8_t { run, slide, get_up, step_up, run_out };
    Stage _stage = Stage::run;
    int _base = 0;
};
