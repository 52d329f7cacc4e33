// The bones of one body. Poses are local (relative to the parent bone); whatever is written can be read at once as a
// pose in skeleton space. What is drawn may differ from what was posed: modifiers change the drawn pose only and never
// add up.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/core/signal.h"
#include "engine/scene/node3d.h"

namespace engine {

struct BonePose {
    Vec3 position{0.0f};
    Quat rotation{1, 0, 0, 0};
    Vec3 scale{1.0f};
    Transform transform() const;
    static BonePose of(const Transform& transform);
};

class SkeletonModifier;
class BoneAttachment;

class Skeleton : public Node3D {
public:
    using Node3D::Node3D;
    ~Skeleton() override;

    // --- bones; parents come before their children
    int add_bone(std::string name, int parent, const Transform& rest);  // also while bodies hang on it
    int bone_count() const { return int(_bones.size()); }
    int find_bone(std::string_view name) const;  // -1
    const std::string& bone_name(int bone) const { return _bones[size_t(bone)].name; }
    int bone_parent(int bone) const { return _bones[size_t(bone)].parent; }
    const Transform& rest(int bone) const { return _bones[size_t(bone)].rest; }
    const Transform& global_rest(int bone) const { return _bones[size_t(bone)].global_rest; }
    const BonePose& rest_pose(int bone) const { return _rest_poses[size_t(bone)]; }  // rest, as a pose

    // --- the pose
    const BonePose& pose(int bone) const { return _poses[size_t(bone)]; }
    void set_pose(int bone, const BonePose& pose);
    void set_pose_position(int bone, const Vec3& position);
    void set_pose_rotation(int bone, const Quat& rotation);
    // Position and rotation so that the bone stands there in skeleton space; the local scale stays.
    void set_global_pose(int bone, const Transform& in_skeleton);
    void reset_poses();
    const std::vector<BonePose>& poses() const { return _poses; }
    void set_poses(const std::vector<BonePose>& poses);  // of this skeleton, as saved from poses()
    // Many poses written at one go: edit(poses). It reads nothing else of this skeleton.
    template <class Edit> void edit_poses(Edit&& edit) {
        edit(_poses);
        changed_all();
    }
    const Transform& global_pose(int bone) const;        // in skeleton space
    Transform world_pose(int bone) const { return world_transform() * global_pose(bone); }

    // --- what is drawn: the pose after the modifiers
    const Transform& drawn_pose(int bone) const;
    void modifiers_changed();

    // Before each drawing in which the pose is another one than at the last.
    Signal<> pose_updated;

    void on_enter_tree() override;
    void on_exit_tree() override;

private:
    friend class SkeletonModifier;
    friend class BoneAttachment;
    struct Bone {
        std::string name;
        int parent;
        Transform rest, global_rest;
        int last_below;  // no bone behind this one hangs on it
    };
    void changed(int bone);
    void changed_all();
    void tell_attachments();
    void refresh_drawn() const;

    std::vector<Bone> _bones;
    std::vector<BonePose> _poses, _rest_poses;
    mutable std::vector<Transform> _global;
    mutable std::vector<uint8_t> _stale;  // a stale bone has only stale bones below
    std::vector<SkeletonModifier*> _modifiers;
    std::vector<BoneAttachment*> _attachments;
    bool _attachment_read = true;  // one has taken up its place since they were last told of a change
    mutable std::vector<Transform> _drawn;
    mutable uint64_t _drawn_version = 0;
    uint64_t _version = 1, _told_version = 0;  // grows with every change of the pose
    Connection _before_draw = 0;
};

// Child of a skeleton. Gets the posed bones and changes them for drawing.
class SkeletonModifier : public Node {
public:
    using Node::Node;
    ~SkeletonModifier() override;
    virtual void modify(const Skeleton& skeleton, std::vector<BonePose>& poses) = 0;
    void on_enter_tree() override { attach(); }

protected:
    void parent_changed() override { attach(); }

private:
    friend class Skeleton;
    void attach();
    void detach();
    Skeleton* _skeleton = nullptr;
};

// Follows one bone of the skeleton above it, as drawn. Children are rigid on it.
class BoneAttachment : public Node3D {
public:
    explicit BoneAttachment(std::string bone_name = {}) : _bone_name(std::move(bone_name)) {}
    ~BoneAttachment() override;
    const std::string& bone_name() const { return _bone_name; }

protected:
    void parent_changed() override;
    void refresh_local() const override;

private:
    friend class Skeleton;
    void pose_changed();
    std::string _bone_name;
    mutable int _bone = -1;  // its place, once found
    Skeleton* _skeleton = nullptr;
};

}  // namespace engine
