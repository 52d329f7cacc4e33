/*
 * Holds local bone poses and works out poses in skeleton space when they are asked for. A write
 * marks the bone and those below it stale and raises the version; global_pose() clears the marks
 * as it computes, while drawn_pose() compares versions and runs the modifiers again if needed.
 * Modifiers and attachments enter themselves in the skeleton's lists when their parent changes,
 * and whichever side is destroyed first unhooks the other.
 */
#include "engine/anim/skeleton.h"

#include <algorithm>

#include "engine/scene/tree.h"

namespace engine {

Transform BonePose::transform() const {
    Basis basis = basis_of(rotation);
    if (scale != Vec3(1.0f)) basis = {basis[0] * scale.x, basis[1] * scale.y, basis[2] * scale.z};
    return {basis, position};
}

BonePose BonePose::of(const Transform& t) {
    return {t.origin, quat_of(t.basis), {glm::length(t.basis[0]), glm::length(t.basis[1]), glm::length(t.basis[2])}};
}

Skeleton::~Skeleton() {
    for (SkeletonModifier* modifier : _modifiers) modifier->_skeleton = nullptr;
    for (BoneAttachment* attachment : _attachments) attachment->_skeleton = nullptr;
}

int Skeleton::add_bone(std::string name, int parent, const Transform& rest) {
    const int bone = bone_count();
    const Transform global = parent < 0 ? rest : _bones[size_t(parent)].global_rest * rest;
    _bones.push_back({std::move(name), parent, rest, global, bone});
    _poses.push_back(BonePose::of(rest));
    _rest_poses.push_back(_poses.back());
    _global.emplace_back();
    _stale.push_back(1);
    // Raises the mark in the whole line of ancestors. With bone 1 on 0 and a new bone 2 on 1, both
    // 1 and 0 now reach down to 2.
    for (int up = parent; up >= 0; up = bone_parent(up)) _bones[size_t(up)].last_below = bone;
    ++_version;
    return bone;
}

int Skeleton::find_bone(std::string_view name) const {
    const auto at = std::find_if(_bones.begin(), _bones.end(), [&](const Bone& bone) { return bone.name == name; });
    return at == _bones.end() ? -1 : int(at - _bones.begin());
}

void Skeleton::changed(int bone) {
    ++_version;
    if (!_stale[size_t(bone)]) {
        _stale[size_t(bone)] = 1;
        // Parents stand before their children, so one pass hands the mark down. If bone 1 changes
        // while 2 hangs on 0 and 3 on 1, bone 2 takes the clean mark of 0 and bone 3 goes stale.
        for (int below = bone + 1; below <= _bones[size_t(bone)].last_below; ++below) {
            _stale[size_t(below)] |= _stale[size_t(std::max(_bones[size_t(below)].parent, 0))];
        }
    }
    tell_attachments();
}

void Skeleton::changed_all() {
    ++_version;
    std::fill(_stale.begin(), _stale.end(), uint8_t(1));
    tell_attachments();
}

void Skeleton::tell_attachments() {
    // Many writes in a row cost one round of telling: until an attachment reads its place again,
    // they already know that it is out of date.
    if (!_attachment_read) return;
    _attachment_read = false;
    for (BoneAttachment* attachment : _attachments) attachment->pose_changed();
}

void Skeleton::set_pose(int bone, const BonePose& pose) {
    _poses[size_t(bone)] = pose;
    changed(bone);
}
void Skeleton::set_pose_position(int bone, const Vec3& position) {
    _poses[size_t(bone)].position = position;
    changed(bone);
}
void Skeleton::set_pose_rotation(int bone, const Quat& rotation) {
    _poses[size_t(bone)].rotation = rotation;
    changed(bone);
}

void Skeleton::set_global_pose(int bone, const Transform& in_skeleton) {
    const int parent = bone_parent(bone);
    // Takes the parent's place out of the wanted one. If the parent stands unrotated and unscaled
    // at x = 2 and the bone shall be at x = 5, the local x is 3.
    const Transform local = parent < 0 ? in_skeleton : global_pose(parent).inverse() * in_skeleton;
    BonePose& pose = _poses[size_t(bone)];
    pose.position = local.origin;
    pose.rotation = quat_of(local.basis);
    changed(bone);
}

void Skeleton::reset_poses() {
    _poses = _rest_poses;
    changed_all();
}

void Skeleton::set_poses(const std::vector<BonePose>& poses) {
    std::copy_n(poses.begin(), std::min(poses.size(), _poses.size()), _poses.begin());
    changed_all();
}

// Climbs to the nearest ancestor that is not stale and computes downwards from there. The
// reference points into a vector that add_bone() may move, so it should not be kept across that
// call.
const Transform& Skeleton::global_pose(int bone) const {
    if (_stale[size_t(bone)]) {
        const int parent = _bones[size_t(bone)].parent;
        const Transform local = _poses[size_t(bone)].transform();
        _global[size_t(bone)] = parent < 0 ? local : global_pose(parent) * local;
        _stale[size_t(bone)] = 0;
    }
    return _global[size_t(bone)];
}

const Transform& Skeleton::drawn_pose(int bone) const {
    if (_modifiers.empty()) return global_pose(bone);
    if (_drawn_version != _version) refresh_drawn();
    return _drawn[size_t(bone)];
}

// Modifiers work on a copy of the poses, in the order they were attached. The version is noted at
// the end, so modify() must not ask for drawn_pose(): it would start this refresh again without
// end.
void Skeleton::refresh_drawn() const {
    std::vector<BonePose> poses = _poses;
    for (SkeletonModifier* modifier : _modifiers) modifier->modify(*this, poses);
    _drawn.resize(_bones.size());
    for (size_t i = 0; i < _bones.size(); ++i) {
        const int parent = _bones[i].parent;
        _drawn[i] = parent < 0 ? poses[i].transform() : _drawn[size_t(parent)] * poses[i].transform();
    }
    _drawn_version = _version;
}

void Skeleton::modifiers_changed() {
    ++_version;
    tell_attachments();
}

void Skeleton::on_enter_tree() {
    _before_draw = tree()->before_draw.connect(*this, [this] {
        if (_told_version == _version) return;
        // Noted before the signal: a listener that changes the pose raises the version again and
        // is heard at the next drawing.
        _told_version = _version;
        pose_updated.emit();
    });
}

void Skeleton::on_exit_tree() { tree()->before_draw.disconnect(std::exchange(_before_draw, 0)); }

SkeletonModifier::~SkeletonModifier() { detach(); }

void SkeletonModifier::detach() {
    if (!_skeleton) return;
    std::erase(_skeleton->_modifiers, this);
    std::exchange(_skeleton, nullptr)->modifiers_changed();
}

void SkeletonModifier::attach() {
    auto* skeleton = dynamic_cast<Skeleton*>(parent());
    // Both a new parent and entering the tree lead here; the second call finds the same skeleton
    // and must not enter the modifier twice.
    if (skeleton == _skeleton) return;
    detach();
    _skeleton = skeleton;
    if (!_skeleton) return;
    _skeleton->_modifiers.push_back(this);
    _skeleton->modifiers_changed();
}

BoneAttachment::~BoneAttachment() {
    if (_skeleton) std::erase(_skeleton->_attachments, this);
}

void BoneAttachment::parent_changed() {
    auto* skeleton = dynamic_cast<Skeleton*>(parent());
    if (skeleton != _skeleton) {
        if (_skeleton) std::erase(_skeleton->_attachments, this);
        _skeleton = skeleton;
        // The number belongs to the old skeleton and is looked up anew by name in the next one.
        _bone = -1;
        if (_skeleton) _skeleton->_attachments.push_back(this);
    }
    _local_stale = true;
    Node3D::parent_changed();
}

void BoneAttachment::pose_changed() {
    _local_stale = true;
    mark_moved();
}

void BoneAttachment::refresh_local() const {
    _local_stale = false;
    if (!_skeleton) return;
    _skeleton->_attachment_read = true;
    if (_bone < 0) _bone = _skeleton->find_bone(_bone_name);
    if (_bone >= 0) _local = _skeleton->drawn_pose(_bone);
}

}  // namespace engine
