// Writes motions recorded apart from the models straight onto a body. One for each skeleton, owned by its actor; the
// files are read once a run. Loops nothing: past its end a motion holds.
#pragma once

#include "scripts/characters/motion_frames.h"

class BakedMotion {
public:
    // Only bones that both the file and the skeleton have are written. Below weight 1 the pose that stands is kept in
    // part. With root_motion the recorded travel is taken out; yaw (rad) turns bones without a parent. An unknown name
    // writes nothing.
    void apply(std::string_view name, double time, double weight = 1.0, bool root_motion = true, double yaw = 0.0);
    double length(std::string_view name) const;  // s, 0 when there is no such motion

protected:
    BakedMotion(engine::Skeleton& skeleton, const char* resource);

private:
    const MotionFrames* find(std::string_view name) const;

    engine::Handle<engine::Skeleton> _skeleton;
    const MotionLibrary* _library;
    std::vector<int> _bones;  // of the skeleton, for each column; -1 where it has none
};

// RunnerSlide, RunnerStand, PitchOverhand.
class ActionMotion : public BakedMotion {
public:
    explicit ActionMotion(engine::Skeleton& skeleton) : BakedMotion(skeleton, "assets/player/action_motion.json") {}
};

// Underhand2.
class SelectedMotion : public BakedMotion {
public:
    explicit SelectedMotion(engine::Skeleton& skeleton) : BakedMotion(skeleton, "assets/player/selected_motion.json") {}
};

// BatterIdle, BatterSwing.
class BatterMotion : public BakedMotion {
public:
    explicit BatterMotion(engine::Skeleton& skeleton) : BakedMotion(skeleton, "assets/player/batter_motion.json") {}
    void apply(std::string_view name, double time, double weight = 1.0) {
        BakedMotion::apply(name, time, weight, true);
    }
};

// CatcherIdle, CatcherFront, CatcherHigh, CatcherLeft, CatcherRight, CatcherReturn.
class CatcherMotion : public BakedMotion {
public:
    explicit CatcherMotion(engine::Skeleton& skeleton) : BakedMotion(skeleton, "assets/player/catcher_motion.json") {}
    void apply(std::string_view name, double time, double weight = 1.0) {
        BakedMotion::apply(name, time, weight, false);
    }
};
