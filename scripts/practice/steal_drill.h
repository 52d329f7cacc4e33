// Somebody steals on the pitch, and the man who covers the bag catches the throw and tags him. Part of catching
// practice, which steps it and flies the ball.
#pragma once

#include "engine/audio/sound_player.h"
#include "scripts/characters/home_tag.h"
#include "scripts/characters/pitch_pose.h"

class Baseball;
class BatterRunner;
class FirstBaseman;

class StealDrill : public engine::Node3D {
public:
    StealDrill();

    int base = 2;                              // that is stolen: second or third
    void reset();                              // both wait for a pitch
    engine::Vec3 target() const;               // where the throw should go; world
    void expect(const engine::Vec3& at, double eta);  // the throw comes there, s
    enum class Play : uint8_t { open, out, safe, wild };
    // One step, after the ball has moved. The runner goes once he may.
    Play advance(double dt, bool runs, Baseball& ball);

private:
    bool _catches(Baseball& ball);
    bool _tag(double dt);
    void _hire();                              // by the first reset: who never practises has no use for them
    BatterRunner* _runner = nullptr;
    FirstBaseman* _receiver = nullptr;
    engine::SoundPlayer3D* _pop = nullptr;     // of his glove
    HomeTag _glove;
    HandFrames _hands;                         // of the receiver
    double _thrown_for = -1;                   // s since the throw; below 0: none yet
    bool _holds = false, _over = false;
};
