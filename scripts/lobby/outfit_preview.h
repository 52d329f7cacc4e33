// The player's man on the page where he is dressed. A look that is asked for waits a moment for the next one; then what
// his build needs is worked out beside the game, by a thread that reads nothing but its own copies, or a little in each
// frame where there is no thread. Only a finished look is put on. Made and kept by Previews.
#pragma once

#include <future>
#include <optional>

#include "scripts/lobby/studio.h"
#include "scripts/players/body_sculpt.h"

class OutfitPreview : public Studio {
public:
    OutfitPreview();
    void wear(const Appearance& look);         // soon
    bool busy() const { return _next || !_jobs.empty(); }
    engine::Signal<> changed;                  // busy, or no longer
    void look_at(bool face);
    void on_enter_tree() override;
    void frame_step(double dt) override;

private:
    void _begin();
    void _put_on();
    engine::Node3D* _body = nullptr;           // none without the model's file
    std::optional<Appearance> _next;
    double _wait = 0;                          // s, until the next look is begun
    // --- of the look under way
    Appearance _look;
    std::vector<body_sculpt::Job> _jobs;
    std::future<std::vector<body_sculpt::Surfaces>> _worker;  // reads the jobs; its end is waited for before theirs
    std::optional<body_sculpt::Slices> _slices;  // in its place
};
