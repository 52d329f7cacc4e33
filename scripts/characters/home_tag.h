// Lays a sweep tag over whatever pose a body has: hips down, feet planted, the glove low to the target. One for each
// tagging body. Whether the runner was touched is for others to see from the pocket's path.
#pragma once

#include <optional>

#include "scripts/characters/pitch_pose.h"

class HomeTag {
public:
    bool held = false;                   // the tag is wanted
    engine::Vec2 aim{0, 0.65f};          // x -1 left..1 right, y 0 near..1 far
    double weight = 0;                   // of the tag pose, 0..1
    double speed = 2.8;                  // m/s of the glove
    std::optional<engine::Vec3> target;  // where the glove should go, world
    std::optional<engine::Vec3> goal;    // where it is going now: chases the target

    void reset();
    void set_input(const engine::Vec2& new_aim, bool pressed);  // an aim that is no number is not taken
    // From the body's place and the view's axes, world.
    void command(const engine::Vec3& root, const engine::Vec3& forward, const engine::Vec3& right);
    void apply(engine::Skeleton& skeleton, const HandFrames& frames, double dt);  // after the body's own pose

    // For his own eye. Bent over the runner, his head is above the glove: the eye stays so far behind it, m, and bows
    // so far, rad, that he sees the glove and who comes. Level way from eye to glove: ahead, and up.
    double eye_back(double ahead) const;
    double nod(double ahead, double up, double pitch) const;

private:
    std::optional<PitchPose> _rig;
};
