// Recorded motion: tracks of keys by bone name. A clip can be sampled track by track without playing it.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/anim/skeleton.h"

namespace engine {

struct Track {
    enum class Kind : uint8_t { position, rotation, scale };
    std::string bone;
    Kind kind = Kind::rotation;
    std::vector<float> times;  // s, growing
    std::vector<Vec4> values;  // x, y, z (w of a rotation)

    // Held before the first and after the last key; never wraps. A rotation goes the shorter way.
    Vec3 vector_at(double time) const;
    Quat rotation_at(double time) const;

private:
    // The key at or before the time and the way from there to the next, 0..1.
    std::pair<size_t, float> place(double time) const;
};

class Clip : public Object {
public:
    std::string name;
    double length = 0;  // s
    bool loop = false;
    std::vector<Track> tracks;

    const Track* find(std::string_view bone, Track::Kind kind) const;
    bool ends_as_it_begins() const;
    std::shared_ptr<Clip> copy() const { return std::make_shared<Clip>(*this); }
};

// The tracks of a clip beside the bones of a skeleton, found once.
class ClipBinding {
public:
    ClipBinding() = default;
    ClipBinding(std::shared_ptr<const Clip> clip, const Skeleton& skeleton);
    // Writes the sampled parts into the poses; bones and parts without a track stay as they are.
    void sample(double time, std::vector<BonePose>& poses) const;
    const std::shared_ptr<const Clip>& clip() const { return _clip; }

private:
    struct Entry {
        const Track* track;
        int bone;
    };
    std::shared_ptr<const Clip> _clip;
    std::vector<Entry> _entries;
};

}  // namespace engine
