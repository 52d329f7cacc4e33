/*
 * Brings motion from two sources, a model's clips and stored motion files, into the same evenly
 * spaced rows. Both ways end in keep_hemisphere, which lets samplers mix neighbouring rotations
 * without regard to their sign. Clips are shared as long as somebody uses them, while libraries
 * stay loaded once read.
 */
#include "scripts/characters/motion_frames.h"

#include <algorithm>

#include "engine/core/log.h"
#include "engine/io/files.h"
#include "engine/io/json.h"

using namespace engine;

static void keep_hemisphere(MotionFrames& motion) {
    const size_t width = motion.turned.size();
    // The rotation one width back is the same bone in the row before. Going forward matters, since
    // each comparison needs a neighbour whose sign is already settled. A rotation of almost no
    // length becomes the identity, as it cannot be normalized.
    for (size_t i = 0; i < motion.rotations.size(); ++i) {
        Quat& q = motion.rotations[i];
        const float length = glm::length(q);
        q = length > 1e-6f ? q / length : Quat(1, 0, 0, 0);
        if (i >= width && glm::dot(motion.rotations[i - width], q) < 0) q = -q;
    }
}

MotionFrames::Place MotionFrames::place(double time) const {
    // With 30 rows a second, 0.05 s gives rows 1 and 2 and a way of 0.5. At the end both are the
    // last row, so that nobody reads beyond it.
    const double at = clamp(time * rate, 0.0, double(rows - 1));
    const int low = int(at);
    return {low, std::min(low + 1, rows - 1), float(at - low)};
}

std::shared_ptr<const MotionFrames> MotionFrames::of(const std::shared_ptr<const Clip>& clip) {
    // Weak pointers let a motion go with its last user; the entries left behind are swept out when
    // the next clip is converted.
    static std::map<uint64_t, std::weak_ptr<const MotionFrames>> known;
    if (auto shared = known[clip->id()].lock()) return shared;
    std::erase_if(known, [](const auto& entry) { return entry.second.expired(); });

    auto motion = std::make_shared<MotionFrames>();
    motion->length = clip->length;
    // The rate is fitted to the length so that the last row falls on the very end: 1.01 s gives 30
    // steps, 31 rows and a rate of about 29.7. Even the shortest clip has two rows.
    motion->rows = std::max(1, int(std::lround(clip->length * 30))) + 1;
    motion->rate = clip->length > 0 ? (motion->rows - 1) / clip->length : 30;
    std::vector<const Track*> rotations, positions;
    for (const Track& track : clip->tracks) {
        if (track.times.empty() || track.kind == Track::Kind::scale) continue;
        // Track and bone name go into their lists together, so column i of a row belongs to name
        // i.
        const bool turns = track.kind == Track::Kind::rotation;
        (turns ? rotations : positions).push_back(&track);
        (turns ? motion->turned : motion->moved).push_back(track.bone);
    }
    for (int row = 0; row < motion->rows; ++row) {
        const double time = row / motion->rate;
        for (const Track* track : rotations) motion->rotations.push_back(track->rotation_at(time));
        for (const Track* track : positions) motion->positions.push_back(track->vector_at(time));
    }
    keep_hemisphere(*motion);
    known[clip->id()] = motion;
    return motion;
}

static std::shared_ptr<const MotionFrames> read_motion(const Json& stored, const std::vector<std::string>& bones) {
    auto motion = std::make_shared<MotionFrames>();
    // Stored rows hold position and rotation for each bone, so both lists name the same bones.
    motion->turned = motion->moved = bones;
    const Json& frames = json::at(stored, "frames");
    if (!frames.is_array() || frames.empty()) return nullptr;
    motion->rows = int(frames.size());
    motion->rotations.reserve(frames.size() * bones.size());
    motion->positions.reserve(frames.size() * bones.size());
    for (const Json& row : frames) {
        // Rows are found by multiplying with the number of bones, so one row of another width
        // would shift all that follow; the whole motion is refused instead.
        if (!row.is_array() || row.size() != bones.size()) return nullptr;
        for (const Json& entry : row) {
            if (!entry.is_array() || entry.size() != 7 || !std::all_of(entry.begin(), entry.end(), json::is_number))
                return nullptr;
            float v[7];
            for (size_t i = 0; i < 7; ++i) v[i] = entry[i].get<float>();
            motion->positions.emplace_back(v[0], v[1], v[2]);
            // The file has w last, while Quat takes it first.
            motion->rotations.emplace_back(v[6], v[3], v[4], v[5]);
        }
    }
    // Without a stored length it follows from the rows: 31 of them at 30 a second last 1 s.
    motion->length = json::real(json::at(stored, "length"), (motion->rows - 1) / motion->rate);
    for (const Json& step : json::at(json::at(stored, "meta"), "root")) {
        if (step.is_array() && step.size() == 2) motion->root.emplace_back(json::real(step[0]), json::real(step[1]));
    }
    // The path is of use only with one step for each row; with any other count it is dropped and
    // the poses are kept.
    if (motion->root.size() != frames.size()) motion->root.clear();
    keep_hemisphere(*motion);
    return motion;
}

static MotionLibrary read_library(const std::string& resource) {
    const auto text = files::read_resource_text(resource);
    const auto stored = text ? json::parse(*text) : std::nullopt;
    if (!stored) {
        log_warning("Motion file " + resource + (text ? " is damaged" : " is missing"));
        return {};
    }
    std::vector<std::string> bones;
    for (const Json& bone : json::at(*stored, "bones")) bones.push_back(json::text(bone));
    MotionLibrary library;
    for (const auto& [name, clip] : json::at(*stored, "clips").items()) {
        // A damaged motion costs only itself; the others of the file are still taken.
        if (auto motion = read_motion(clip, bones)) library[name] = std::move(motion);
        else log_warning("Motion " + name + " of " + resource + " is damaged");
    }
    return library;
}

const MotionLibrary& motion_library(std::string_view resource) {
    static std::map<std::string, MotionLibrary, std::less<>> libraries;
    const auto at = libraries.find(resource);
    if (at != libraries.end()) return at->second;
    // An empty library is kept as well, so a missing file is not read again. References into the
    // map stay good when more libraries are added.
    return libraries.emplace(resource, read_library(std::string(resource))).first->second;
}
