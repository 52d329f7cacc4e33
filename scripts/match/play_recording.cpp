#include "scripts/match/play_recording.h"

#include <algorithm>
#include <cmath>

#include <glm/gtc/packing.hpp>

#include "scripts/platform/mesh_lod.h"

using namespace engine;

namespace {

constexpr size_t BONES = 56, GARMENTS = 40, MATERIALS = 80, RIGIDS = 8;  // of a man; a few have more

// Others than he himself. A copy that only throws his shadow is none of it.
bool others_see(const MeshInstance& mesh) {
    const bool in_the_world = (mesh.layers & layers::world) && mesh.shadows != ShadowMode::only;
    return mesh.mesh && (in_the_world || (mesh.layers & layers::third_person));
}

const BoneAttachment* attachment_of(const MeshInstance& mesh) {
    const Node* above = mesh.parent();
    while (above && !dynamic_cast<const BoneAttachment*>(above)) above = above->parent();
    return static_cast<const BoneAttachment*>(above);
}

bool shown(const MeshInstance& mesh) { return mesh.visible && mesh.layers != 0 && mesh.parent()->visible_self(); }

}  // namespace

static std::array<uint16_t, 3> halves(const Vec3& v) {
    return {glm::packHalf1x16(v.x), glm::packHalf1x16(v.y), glm::packHalf1x16(v.z)};
}
static Vec3 whole(const std::array<uint16_t, 3>& v) {
    return {glm::unpackHalf1x16(v[0]), glm::unpackHalf1x16(v[1]), glm::unpackHalf1x16(v[2])};
}

PlayRecording::Pose::Pose(const BonePose& pose) : _position(halves(pose.position)), _scale(halves(pose.scale)) {
    const Quat turn = glm::normalize(pose.rotation);
    for (int i = 0; i < 4; ++i) _rotation[size_t(i)] = int16_t(std::lround(turn[i] * 32767.0f));
}

BonePose PlayRecording::Pose::whole() const {
    Quat turn;
    for (int i = 0; i < 4; ++i) turn[i] = float(_rotation[size_t(i)]);
    return {::whole(_position), glm::normalize(turn), ::whole(_scale)};
}

PlayRecording::PlayRecording() : _frames(MAX_FRAMES), _men(MAX_ACTORS) {
    for (Frame& frame : _frames) {
        frame.bodies.reserve(MAX_ACTORS);
        frame.poses.reserve(MAX_ACTORS * BONES);
        frame.rigids.reserve(MAX_ACTORS * RIGIDS);
    }
    for (Man& man : _men) {
        man.bones.reserve(BONES);
        man.garments.reserve(GARMENTS);
        man.materials.reserve(MATERIALS);
    }
    _events.reserve(MAX_EVENTS);
}

void PlayRecording::clear() {
    _first = _count = _men_count = 0;
    _events.clear();
    label.clear();
}

void PlayRecording::mark(const Event& event) {
    if (_events.size() == MAX_EVENTS) _events.erase(_events.begin());
    _events.push_back(event);
}

PlayRecording::Frame& PlayRecording::_next() {
    if (_count < MAX_FRAMES) return _frames[(_first + _count++) % MAX_FRAMES];
    Frame& oldest = _frames[_first];
    _first = (_first + 1) % MAX_FRAMES;
    return oldest;
}

void PlayRecording::take(const Moment& moment) {
    if (_count > 0 && end() == moment.time) return;
    Frame& frame = _next();
    frame.time = moment.time;
    frame.ball = moment.ball;
    frame.ball_visible = moment.ball_visible;
    frame.bodies.clear();
    frame.poses.clear();
    frame.rigids.clear();
    for (const Actor& actor : moment.actors) {
        if (frame.bodies.size() < MAX_ACTORS) _take(frame, actor);
    }
}

void PlayRecording::_take(Frame& frame, const Actor& actor) {
    const size_t who = _man(actor);
    if (who >= _men_count) return;
    const Man& man = _men[who];
    Body body{.man = who, .place = actor.skeleton->world_transform(), .pose = frame.poses.size(),
              .rigid = frame.rigids.size()};
    _drawn = actor.skeleton->poses();
    for (const auto& child : actor.skeleton->children()) {
        if (auto* modifier = dynamic_cast<SkeletonModifier*>(child.get())) modifier->modify(*actor.skeleton, _drawn);
    }
    frame.poses.insert(frame.poses.end(), _drawn.begin(), _drawn.end());
    for (size_t i = 0; i < man.garments.size(); ++i) {
        const Garment& garment = man.garments[i];
        const MeshInstance* mesh = garment.worn.get();
        if (mesh && shown(*mesh)) body.seen |= uint64_t(1) << i;
        if (garment.skin) continue;
        Rigid rigid;
        if (mesh) {
            rigid.place = garment.bone < 0 ? mesh->world_transform() : transform_below(*mesh, *attachment_of(*mesh));
            rigid.shape = mesh->shape_weight(0);
        }
        frame.rigids.push_back(rigid);
    }
    frame.bodies.push_back(body);
}

size_t PlayRecording::_man(const Actor& actor) {
    for (size_t i = 0; i < _men_count; ++i) {
        if (_men[i].skeleton == actor.skeleton) return i;
    }
    if (_men_count == _men.size()) return _men_count;
    _dress(_men[_men_count], actor);
    return _men_count++;
}

void PlayRecording::_dress(Man& man, const Actor& actor) {
    man.skeleton = actor.skeleton;
    man.bones.resize(size_t(actor.skeleton->bone_count()));
    for (int i = 0; i < actor.skeleton->bone_count(); ++i) {
        Bone& bone = man.bones[size_t(i)];
        bone.name = actor.skeleton->bone_name(i);
        bone.parent = actor.skeleton->bone_parent(i);
        bone.rest = actor.skeleton->rest(i);
    }
    man.garments.clear();
    man.materials.clear();
    const auto belongs = [&](const MeshInstance& mesh) {
        return actor.own_eye.empty() ? others_see(mesh) : !std::ranges::count(actor.own_eye, &mesh);
    };
    const auto search = [&](const Node& node, const auto& self) -> void {
        if (const auto* mesh = dynamic_cast<const MeshInstance*>(&node); mesh && belongs(*mesh)) _put_on(man, *mesh);
        for (const auto& child : node.children()) self(*child, self);
    };
    search(*actor.model, search);
}

void PlayRecording::_put_on(Man& man, const MeshInstance& mesh) {
    constexpr size_t BITS = 64;
    if (!mesh.mesh || man.garments.size() == BITS) return;
    Garment garment{
        .worn = mesh, .mesh = mesh_lod::full_mesh(mesh), .skin = mesh.skin, .material = man.materials.size()};
    const BoneAttachment* attachment = mesh.skin ? nullptr : attachment_of(mesh);
    if (attachment) garment.bone = man.skeleton->find_bone(attachment->bone_name());
    for (size_t surface = 0; surface < garment.mesh->surfaces.size(); ++surface) {
        man.materials.push_back(mesh.active_material(int(surface)));
    }
    man.garments.push_back(std::move(garment));
}

const PlayRecording::Body* PlayRecording::Frame::of(size_t man) const {
    const auto found = std::ranges::find(bodies, man, &Body::man);
    return found == bodies.end() ? nullptr : &*found;
}

size_t PlayRecording::at(double time) const {
    size_t lower = 0;
    while (lower + 1 < _count && (*this)[lower + 1].time <= time) ++lower;
    return lower;
}
