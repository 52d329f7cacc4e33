// Nodes that play sounds: from everywhere, or from a place in the world with the ear at the current camera.
#pragma once

#include "engine/audio/audio_device.h"
#include "engine/scene/node3d.h"

namespace engine {

double db_to_gain(double db);
double gain_to_db(double gain);  // -80 at the least

// Shared by both kinds.
class Playback {
public:
    std::shared_ptr<Sound> sound;
    void play(double from_seconds = 0);  // again from there while playing
    void stop();
    void set_paused(bool paused);        // keeps its place
    bool paused() const { return _paused; }
    bool playing() const { return _voice.playing(); }
    double position() const { return _voice.position(); }
    void set_volume_db(double db);
    double volume_db() const { return _volume_db; }
    void set_pitch(double factor);
    double pitch() const { return _pitch; }

protected:
    ~Playback() = default;
    virtual void place_voice() {}        // before it starts, and each frame
    void apply_gain(double by) { _voice.set_gain(db_to_gain(_volume_db) * by); }
    Voice _voice;
    double _volume_db = 0, _pitch = 1;
    bool _paused = false;
};

class SoundPlayer : public Node, public Playback {
public:
    using Node::Node;
    void on_exit_tree() override { stop(); }
};

class SoundPlayer3D : public Node3D, public Playback {
public:
    explicit SoundPlayer3D(std::string node_name = {}) : Node3D(std::move(node_name)) { set_frame_steps(true); }
    double unit_size = 10;      // m at which it is as loud as its volume says; falls with 1 / distance
    double max_distance = 0;    // m, silent beyond; 0: never
    double max_db = 3;          // no gain above this, however near
    double panning = 1;         // 0: from everywhere
    double low_pass = 1;        // share of the highs that is left
    void frame_step(double dt) override;
    void on_exit_tree() override { stop(); }

protected:
    void place_voice() override;
};

}  // namespace engine
