/*
 * Plays recorded motions onto a skeleton by writing bone positions and rotations. The constructor
 * matches the file's columns to bone indices once; apply then finds the two frames round a time,
 * blends them and writes the result over the current pose or mixes it in. No playback time is kept
 * here, so the caller passes it each time.
 */
#include "scripts/characters/baked_motion.h"

using namespace engine;

BakedMotion::BakedMotion(Skeleton& skeleton, const char* resource)
    : _skeleton(skeleton), _library(&motion_library(resource)) {
    if (_library->empty()) return;
    // The columns are taken from the library's first motion and used for all, so the motions of
    // one file must list the same bones in the same order.
    for (const std::string& bone : _library->begin()->second->turned) _bones.push_back(skeleton.find_bone(bone));
}

const MotionFrames* BakedMotion::find(std::string_view name) const {
    const auto at = _library->find(name);
    return at == _library->end() ? nullptr : at->second.get();
}

double BakedMotion::length(std::string_view name) const {
    const MotionFrames* motion = find(name);
    return motion ? motion->length : 0;
}

void BakedMotion::apply(std::string_view name, double time, double weight, bool root_motion, double yaw) {
    const MotionFrames* motion = find(name);
    Skeleton* body = _skeleton.get();
    // The skeleton is held by a handle and asked for at each call; when it is gone nothing is
    // written.
    if (!motion || !body || weight <= 0) return;
    const auto [low, high, way] = motion->place(time);
    const Quat *turns_from = motion->rotation_row(low), *turns_to = motion->rotation_row(high);
    const Vec3 *from = motion->position_row(low), *to = motion->position_row(high);
    Vec2 travelled(0.0f);
    if (root_motion && !motion->root.empty())
        travelled = lerp(motion->root[size_t(low)], motion->root[size_t(high)], way);

    body->edit_poses([&, way = way](std::vector<BonePose>& poses) {
        for (size_t i = 0; i < _bones.size(); ++i) {
            if (_bones[i] < 0) continue;
            Vec3 position = lerp(from[i], to[i], way);
            Quat rotation = slerp(turns_from[i], turns_to[i], way);
            // Just bones without a parent carry travel and yaw; the others follow through them.
            // Travel is taken off before the turn, since it was recorded unturned, and height is
            // kept.
            if (body->bone_parent(_bones[i]) < 0) {
                const Quat turned = glm::angleAxis(float(yaw), Vec3(0, 1, 0));
                position = turned * (position - Vec3(travelled.x, 0, travelled.y));
                rotation = turned * rotation;
            }
            BonePose& pose = poses[size_t(_bones[i])];
            pose.position = weight < 1 ? lerp(pose.position, position, weight) : position;
            pose.rotation = weight < 1 ? slerp(pose.rotation, rotation, weight) : rotation;
        }
    });
}
