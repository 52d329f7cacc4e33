// Plays the clips of a model on its skeleton: by itself at each frame, or by hand through advance(). Names may carry a
// "library/" prefix; a name is found whole or by its last part.
#pragma once

#include <map>

#include "engine/anim/clip.h"

namespace engine {

class AnimationPlayer : public Node {
public:
    explicit AnimationPlayer(std::string node_name = "AnimationPlayer");

    Skeleton* skeleton() const;  // the one set, else the first beside or below its parent
    void set_skeleton(Skeleton* skeleton);

    void add_clip(std::shared_ptr<const Clip> clip, std::string_view library = {});
    const std::vector<std::string>& clip_names() const { return _names; }  // in the order of adding
    std::string full_name(std::string_view name) const;                    // "" when there is none
    std::shared_ptr<const Clip> clip(std::string_view name) const;

    // Fades over from the pose that stands; false when there is no such clip. The clip that plays goes on, unless
    // restarted.
    bool play(std::string_view name, double fade = 0.0, bool restart = false);
    void stop();                                     // the pose stays
    void pause() { _playing = false; }               // keeps its place
    void resume() { _playing = !_current.empty(); }
    bool playing() const { return _playing; }
    const std::string& current() const { return _current; }
    double position() const { return _time; }        // s
    double current_length() const;
    void seek(double time);                          // the pose is there at once, fades are over
    void advance(double dt);                         // scaled by speed
    double speed = 1.0;

    void set_manual(bool manual);                    // only advance() and seek() move it
    bool manual() const { return _manual; }
    void set_active(bool active) { _active = active; }  // inactive: writes nothing
    bool active() const { return _active; }
    Signal<std::string> finished;                    // a clip that does not loop reached its end

    void frame_step(double dt) override;

private:
    void write_pose();

    std::map<std::string, std::shared_ptr<const Clip>, std::less<>> _clips;
    std::vector<std::string> _names;
    mutable Handle<Skeleton> _skeleton;
    std::string _current;
    ClipBinding _binding;
    uint64_t _bound_to = 0;  // the skeleton's id
    int _bound_bones = 0;
    double _time = 0, _fade = 0, _fade_left = 0;
    std::vector<BonePose> _fade_from, _pose;
    bool _playing = false, _manual = false, _active = true;
};

}  // namespace engine
