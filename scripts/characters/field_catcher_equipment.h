// The gear of the catcher among the computer's fielders: puts it on him, takes his mask off when a ball is in play,
// closes his mitt. Owned by the defence, which poses him first.
#pragma once

#include <memory>

#include "scripts/characters/catcher_mask.h"
#include "scripts/characters/pitch_pose.h"

class FieldCatcherEquipment {
public:
    void setup(engine::Node3D& catcher, const HandFrames& frames);  // once; the actor or his model
    void reset();                                                   // masked, the mitt open
    void start(bool batted);                                        // a play; the mask stays on where nobody hit
    // Once a frame, over his pose. allow_hand: his right one is free; holding: he has the ball.
    void advance(double dt, bool allow_hand, bool holding);

    CatcherMask mask;

private:
    std::unique_ptr<PitchPose> _rig;
    engine::Handle<engine::MeshInstance> _mitt;
};
