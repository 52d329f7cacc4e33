// The next batter of the team at bat: he waits beside its dugout and swings now and then. The match owns one and tells
// him who is at bat; nothing that he does counts.
#pragma once

#include <functional>

#include "engine/scene/node3d.h"

class Ballpark;
class BatterActor;

class OnDeck : public engine::Node3D {
public:
    static constexpr double RADIUS = 11.5;                  // m from home plate
    static constexpr double CYCLE = 7, SWING_AT = 3.4;      // s

    // The match in this frame.
    struct Lineup {
        bool playing = false;  // there is a batter to wait for, and he is seen
        int quality = 1;       // tier
        bool top = true;       // the visitors are at bat, else the human's team
        int slot = 0;          // who is at bat, 0..8
        bool shared = false;   // two humans play: the first slot is nobody's own
        bool bats_left = false;  // the human's preference
        int next_slot() const { return (slot + 1) % 9; }
        bool next_bats_right() const;
        bool wanted() const { return playing && quality > 0; }
    };

    OnDeck();
    void setup(const Ballpark& park, std::function<Lineup()> read);
    engine::Vec3 spot(bool top) const;  // world
    void frame_step(double dt) override;

    double clock = 0;                   // s within the cycle

private:
    engine::Handle<const Ballpark> _park;
    std::function<Lineup()> _read;
    BatterActor* _batter = nullptr;     // made when he is first wanted
    int _shown = -1;                    // half and slot
    double _due = 0;                    // s since the last pose
};
