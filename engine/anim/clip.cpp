/*
 * Samples tracks of keys at a given time and writes the results into bone poses. place() finds the
 * pair of keys around the time, and the vector and rotation readers blend between them.
 * ClipBinding looks up the bones by name once, so that sampling a frame needs no search by name.
 */
#include "engine/anim/clip.h"

#include <algorithm>

namespace engine {

// Needs at least one key. At the last key the way is 0, which tells the callers not to read the
// key after it.
std::pair<size_t, float> Track::place(double time) const {
    const size_t last = times.size() - 1;
    if (last == 0 || time <= times.front()) return {0, 0.0f};
    if (time >= times[last]) return {last, 0.0f};
    // Most keys are evenly spaced: guess, then look around.
    const double span = double(times[last]) - times.front();
    // With keys at 0, 1, 2, 3 and 4 s, 2.5 s gives key 2 at once. The limit last - 1 keeps at + 1
    // inside; a wrong guess is put right by the binary search.
    size_t at = std::min(size_t((time - times.front()) / span * double(last)), last - 1);
    if (times[at] > time || times[at + 1] <= time) {
        at = size_t(std::upper_bound(times.begin(), times.end(), float(time)) - times.begin()) - 1;
        at = std::min(at, last - 1);
    }
    const float step = times[at + 1] - times[at];
    return {at, step > 0 ? clamp(float((time - times[at]) / step), 0.0f, 1.0f) : 0.0f};
}

Vec3 Track::vector_at(double time) const {
    if (values.empty()) return kind == Kind::scale ? Vec3(1.0f) : Vec3(0.0f);
    const auto [at, way] = place(time);
    const Vec3 value(values[at]);
    return way > 0 ? value + (Vec3(values[at + 1]) - value) * way : value;
}

static Quat quat(const Vec4& v) { return {v.w, v.x, v.y, v.z}; }

Quat Track::rotation_at(double time) const {
    if (values.empty()) return {1, 0, 0, 0};
    const auto [at, way] = place(time);
    return way > 0 ? slerp(quat(values[at]), quat(values[at + 1]), way) : quat(values[at]);
}

const Track* Clip::find(std::string_view bone, Track::Kind kind) const {
    for (const Track& track : tracks) {
        if (track.kind == kind && track.bone == bone) return &track;
    }
    return nullptr;
}

bool Clip::ends_as_it_begins() const {
    return std::all_of(tracks.begin(), tracks.end(), [](const Track& track) {
        if (track.values.empty()) return true;
        const Vec4 &first = track.values.front(), &last = track.values.back();
        const float apart = glm::distance(first, last);
        // A quaternion and its negative are the same rotation, so the nearer of the two counts.
        return (track.kind == Track::Kind::rotation ? std::min(apart, glm::distance(first, -last)) : apart) < 0.001f;
    });
}

ClipBinding::ClipBinding(std::shared_ptr<const Clip> clip, const Skeleton& skeleton) : _clip(std::move(clip)) {
    for (const Track& track : _clip->tracks) {
        // The entries point into the clip's own tracks; the shared pointer beside them keeps these
        // alive.
        if (const int bone = skeleton.find_bone(track.bone); bone >= 0 && !track.times.empty())
            _entries.push_back({&track, bone});
    }
}

void ClipBinding::sample(double time, std::vector<BonePose>& poses) const {
    for (const Entry& entry : _entries) {
        BonePose& pose = poses[size_t(entry.bone)];
        switch (entry.track->kind) {
            case Track::Kind::position: pose.position = entry.track->vector_at(time); break;
            case Track::Kind::rotation: pose.rotation = entry.track->rotation_at(time); break;
            case Track::Kind::scale: pose.scale = entry.track->vector_at(time); break;
        }
    }
}

}  // namespace engine
