/*
 * Keeps clips under their full names and moves one of them along in time, writing the sampled pose
 * to a skeleton. play() chooses the clip and saves the standing pose if a fade is wanted;
 * advance() and seek() set the time, and both end in write_pose(), which samples, blends and hands
 * the result to the skeleton. Clips are added or replaced but not removed here, so a current name
 * that is not empty can be looked up.
 */
#include "engine/anim/animation_player.h"

#include <algorithm>

namespace engine {

AnimationPlayer::AnimationPlayer(std::string node_name) : Node(std::move(node_name)) { set_frame_steps(true); }

Skeleton* AnimationPlayer::skeleton() const {
    if (!_skeleton && parent()) _skeleton = parent()->find_first<Skeleton>();
    return _skeleton.get();
}

void AnimationPlayer::set_skeleton(Skeleton* skeleton) { _skeleton = skeleton; }

void AnimationPlayer::add_clip(std::shared_ptr<const Clip> clip, std::string_view library) {
    const std::string key = library.empty() ? clip->name : std::string(library) + "/" + clip->name;
    if (!_clips.contains(key)) _names.push_back(key);
    _clips[key] = std::move(clip);
}

// A whole name wins over an ending. Among endings the clip added first is taken, and the slash
// belongs to the match: "Run" finds "base/Run" but not "base/FastRun".
std::string AnimationPlayer::full_name(std::string_view name) const {
    if (name.empty()) return {};
    if (_clips.contains(name)) return std::string(name);
    const std::string ending = "/" + std::string(name);
    const auto at =
        std::find_if(_names.begin(), _names.end(), [&](const std::string& known) { return known.ends_with(ending); });
    return at == _names.end() ? std::string() : *at;
}

std::shared_ptr<const Clip> AnimationPlayer::clip(std::string_view name) const {
    const auto at = _clips.find(full_name(name));
    return at == _clips.end() ? nullptr : at->second;
}

bool AnimationPlayer::play(std::string_view name, double fade, bool restart) {
    const std::string key = full_name(name);
    Skeleton* body = skeleton();
    if (key.empty() || !body) return false;
    const bool same = key == _current && _playing;
    // A clip that already plays keeps its time and its fade, so play() may be called at each
    // frame.
    if (!same || restart) {
        _fade = _fade_left = fade;
        if (fade > 0) _fade_from = body->poses();
        _time = 0;
    }
    _current = key;
    _playing = true;
    return true;
}

void AnimationPlayer::stop() {
    _playing = false;
    _current.clear();
    _time = 0;
}

double AnimationPlayer::current_length() const {
    const auto at = _clips.find(_current);
    return at == _clips.end() ? 0 : at->second->length;
}

void AnimationPlayer::seek(double time) {
    _time = clamp(time, 0.0, current_length());
    _fade_left = 0;
    write_pose();
}

void AnimationPlayer::advance(double dt) {
    if (!_playing || !_active || _current.empty()) return;
    const std::shared_ptr<const Clip> now = _clips.find(_current)->second;
    _time += dt * speed;
    // Fades run in plain seconds; speed does not touch them.
    _fade_left = std::max(0.0, _fade_left - dt);
    const bool over = _time >= now->length || _time < 0;
    if (over) _time = now->loop && now->length > 0 ? positive_mod(_time, now->length) : clamp(_time, 0.0, now->length);
    write_pose();
    if (over && !now->loop) {
        // Cleared before the signal, so that a listener can start the next clip with play() and
        // have it stay started.
        _playing = false;
        finished.emit(_current);
    }
}

void AnimationPlayer::write_pose() {
    Skeleton* body = skeleton();
    const auto at = _clips.find(_current);
    if (!_active || !body || at == _clips.end()) return;
    // A binding holds bone numbers, so it is made anew when the skeleton, its number of bones or
    // the clip is another one.
    if (_bound_to != body->id() || _bound_bones != body->bone_count() || _binding.clip() != at->second) {
        _binding = ClipBinding(at->second, *body);
        _bound_to = body->id();
        _bound_bones = body->bone_count();
    }
    _pose = body->poses();
    _binding.sample(_time, _pose);
    if (_fade_left > 0 && _fade_from.size() <= _pose.size()) {
        // With 0.1 s left of a fade of 0.4 s the share is 0.75 of the clip. Bones added since the
        // fade began have no saved pose and follow the clip at once.
        const double share = 1.0 - _fade_left / _fade;
        for (size_t i = 0; i < _fade_from.size(); ++i) {
            _pose[i].position = lerp(_fade_from[i].position, _pose[i].position, share);
            _pose[i].rotation = slerp(_fade_from[i].rotation, _pose[i].rotation, share);
            _pose[i].scale = lerp(_fade_from[i].scale, _pose[i].scale, share);
        }
    }
    body->set_poses(_pose);
}

void AnimationPlayer::frame_step(double dt) {
    if (!_manual) advance(dt);
}

void AnimationPlayer::set_manual(bool manual) {
    _manual = manual;
    set_frame_steps(!manual);
}

}  // namespace engine
