/*
 * Takes the catcher's mask off as one timed motion and shows it in two ways: the helmet on the
 * head, and for his own eyes an interior that fades while a copy of the cage goes up. The state
 * goes from worn through removing to off, and _age is the clock of the current state. advance
 * moves that clock, apply_hand then lays the right arm over the body's pose, and _refresh places
 * all the meshes from the result. let_go cuts the motion short when the hand is needed; reset puts
 * the mask back on.
 */
#include "scripts/characters/catcher_mask.h"

#include <algorithm>
#include <map>

#include "engine/os/arrival.h"
#include "scripts/characters/bone_ik.h"
#include "scripts/players/fp_arms_owner.h"

using namespace engine;

namespace {

// s since the removal began
constexpr double REACHED = 0.23, GRIPPED = 0.32, CLEARED = 0.52, LIFTED = 0.98, RELEASED = CatcherMask::RELEASE_END,
                 DONE = CatcherMask::REMOVE_END;
constexpr double CAGE_SEEN = 0.42;  // from here his own eye sees the real mask go up
constexpr double FADE_FROM = 0.34, FADE_TO = 0.6, PUT_ON = 0.3;
constexpr double WRIST_SPEED = 12;      // rad/s
constexpr double HOLDING = 0.88;        // of a fist: how far his fingers close round the cage
constexpr float RIM_DISTANCE = 0.18f;   // m before the eye
constexpr Vec3 EYES{0, 0.05f, 0.074f};  // in the head's frame, m

// The inside of the mask as it fills a view from -1 to 1: nothing in the middle, more of it towards the edges, and on
// beyond them, for a catch kicks the view. Light comes through the padding round the opening.
Surface rim() {
    struct Loop {
        float x, y, cut, opacity;
    };
    // Four rings of eight corners, from clear at the opening to nearly opaque. A cut of 0 makes
    // the corners meet in pairs, so the outer two rings are plain rectangles.
    constexpr Loop LOOPS[] = {
        {0.8f, 0.66f, 0.1f, 0}, {0.87f, 0.73f, 0.12f, 0.85f}, {1, 1, 0, 0.97f}, {1.6f, 1.6f, 0, 0.97f}};
    Surface surface;
    for (const auto& [x, y, cut, opacity] : LOOPS) {
        // The same order round each ring, so that corner i of one belongs to corner i of the next.
        for (const Vec2& corner : {Vec2(cut - x, y), Vec2(x - cut, y), Vec2(x, y - cut), Vec2(x, cut - y),
                                   Vec2(x - cut, -y), Vec2(cut - x, -y), Vec2(-x, cut - y), Vec2(-x, y - cut)}) {
            surface.positions.push_back({corner, 0});
            surface.normals.push_back({0, 0, 1});
            // From -1..1 to 0..1 with y turned over. The outermost ring would reach 1.3 and
            // repeats the edge of the picture instead.
            surface.uvs.push_back(glm::clamp(Vec2(0.5f + corner.x / 2, 0.5f - corner.y / 2), 0.0f, 1.0f));
            surface.colors.push_back({1, 1, 1, opacity});
        }
    }
    const auto triangle = [&](uint32_t a, uint32_t b, uint32_t c) {
        const Vec3 across =
            glm::cross(surface.positions[b] - surface.positions[a], surface.positions[c] - surface.positions[a]);
        if (std::abs(across.z) > 1e-6f)
            surface.indices.insert(surface.indices.end(), {a, b, c});  // the outermost corners are not cut
    };
    // Three bands of eight sides with two triangles each make 48; the 12 without area at the uncut
    // corners drop out, which leaves 36.
    for (uint32_t inner : {0u, 8u, 16u}) {
        for (uint32_t i = 0; i < 8; ++i) {
            const uint32_t next = (i + 1) % 8, outer = inner + 8;
            triangle(inner + i, outer + next, outer + i);
            triangle(inner + i, inner + next, outer + next);
        }
    }
    return surface;
}

// What he sees of the mask as it leaves his face: shell, padding and straps are round his head, not before his eyes.
std::shared_ptr<Mesh> cage_of(const std::shared_ptr<Mesh>& helmet) {
    static std::map<uint64_t, std::shared_ptr<Mesh>> cache;
    // One cage for each helmet mesh, shared by all who wear it. It is a copy, so the helmet itself
    // keeps its surfaces.
    std::shared_ptr<Mesh>& cage = cache[helmet->id()];
    if (cage) return cage;
    cage = helmet->copy();
    std::erase_if(cage->surfaces,
                  [](const Surface& surface) { return !surface.material || surface.material->name != "Bars"; });
    return cage;
}

}  // namespace

void CatcherMask::setup(MeshInstance& helmet) {
    _helmet = helmet;
    // Everything later is placed from this transform, so the helmet has to sit in its worn place
    // when setup is called.
    _rest = helmet.transform();
    _mesh_to_head = helmet.marks.get<Transform>("mask_mesh_to_head");
    _grip = helmet.marks.get<Vec3>("mask_grip_in_head", {-0.095f, -0.105f, 0.17f});
    _begin(State::worn);
}

void CatcherMask::_begin(State state) {
    _state = state;
    _age = 0;
    _carry = Basis(1.0f);
    // Below zero means not taken yet: the first use in _turn_wrist and _leave_mask fills them in.
    _wrist_age = _let_go_age = -1;
    _needed = false;
    _twist = 0;
    _arm.reset();
    _refresh();
}

void CatcherMask::reset() {
    // A mask that is already on would otherwise fade in before his eyes once more.
    if (_state != State::worn) _begin(State::worn);
}

void CatcherMask::remove() {
    if (_state != State::worn) return;
    if (_cage && _helmet) {  // he may have got another set, or another team
        _cage->mesh = cage_of(_helmet->mesh);
        for (int i = 0; i < int(_cage->mesh->surfaces.size()); ++i)
            _cage->set_surface_override(i, _helmet->surface_override(i));
    }
    _begin(State::removing);
}

void CatcherMask::let_go() {
    if (_state != State::removing) return;
    _needed = true;
    // From RELEASED on the helmet and cage are hidden. With the arm forgotten too, _leave_mask has
    // nothing to blend, and the hand belongs to the body at once.
    _age = std::max(_age, RELEASED);
    _arm.reset();
    _refresh();
}

void CatcherMask::advance(double dt) {
    if (_state == State::removing) {
        _age = std::min(DONE, _age + std::max(0.0, dt));
        if (_age >= DONE) _state = State::off;
    }
    // While worn, the clock serves the fading in of the interior and stops when that is done.
    if (_state == State::worn) _age = std::min(PUT_ON, _age + std::max(0.0, dt));
    _refresh();
}

CatcherMask::Blends CatcherMask::_blends() const {
    if (_state == State::worn) return {};
    // Each phase begins where the one before it ends. At 0.75 s the mask is fully clear of the
    // face, half lifted, and not yet on its way aside.
    return {smoothstep(GRIPPED, CLEARED, _age), smoothstep(CLEARED, LIFTED, _age), smoothstep(LIFTED, RELEASED, _age)};
}

Transform CatcherMask::removal_transform() const {
    if (_state == State::worn) return {};
    const auto [clear, lift, away] = _blends();
    // Forward comes before up, so that the cage is clear of the face when it rises. At 0.75 s the
    // offset is about 0.155 m up and 0.15 m ahead, in the head's frame.
    const Vec3 offset(-0.035 * lift - 0.16 * away, -0.025 * clear + 0.36 * lift + 0.025 * away,
                      0.25 * clear - 0.2 * lift - 0.025 * away);
    const Vec3 angles(-0.12 * clear - 0.29 * lift, -0.14 * away, -0.08 * lift - 0.1 * away);
    return Transform(_carry, Vec3(0.0f)) * Transform(basis_from_euler(angles), offset);
}

void CatcherMask::_refresh() {
    const bool moving = _state == State::removing && _age < RELEASED;
    // The motion is told in the head's frame and the mesh has its own, so it is led there and
    // back. Without any motion the two cancel and _rest remains.
    const Transform shown = _rest * _mesh_to_head.inverse() * removal_transform() * _mesh_to_head;
    if (_helmet) {
        _helmet->visible = _state == State::worn || moving;
        _helmet->set_transform(shown);
    }
    if (_cage) {
        _cage->visible = moving && _age >= CAGE_SEEN;
        _cage->set_transform(Transform(_eye) * shown);
    }
    if (!_interior) return;
    const bool removing = _state == State::removing;
    const Blends blends = removing ? _blends() : Blends{};
    // The interior fades out from 0.34 to 0.6 s while the cage appears at 0.42 s, so for a while
    // one covers the coming of the other.
    const double clear = blends.clear, lift = blends.lift,
                 fade = removing ? 1 - smoothstep(FADE_FROM, FADE_TO, _age) : smoothstep(0, PUT_ON, _age);
    _interior->visible = _state == State::worn || (moving && fade > 0.001);
    Vec3 place(0, 0.025 * clear + 0.26 * lift, -RIM_DISTANCE - 0.055 * clear);
    // The shift grows with the distance, so the rim stays centred on the same spot of the view as
    // it moves off.
    place += Vec3(_lens_shift * (-place.z / RIM_DISTANCE), 0);
    // Its edges stay out of the view, also when it tilts.
    const float coverage = float(1.02 + 0.15 * clear) * -place.z / RIM_DISTANCE;
    const Basis turned = basis_from_euler({-0.12 * clear - 0.19 * lift, 0, -0.035 * lift});
    _interior->set_transform(
        {Basis(turned[0] * _extent.x * coverage, turned[1] * _extent.y * coverage, turned[2]), place});
    _interior->transparency = float(1 - fade);
}

void CatcherMask::_turn_wrist(const Quat& own) {
    // The first call starts from the body's own wrist and counts as one step of 1/120 s.
    if (_wrist_age < 0) {
        _wrist = own;
        _wrist_age = std::max(0.0, _age - 1.0 / 120);
    }
    // Several calls at the same age start from the same _wrist_from, so they do not turn the wrist
    // further.
    if (_age > _wrist_age) {
        _wrist_from = _wrist;
        _wrist_step = _age - _wrist_age;
        _wrist_age = _age;
    }
}

// From the mask into whatever the body does with the hand now. What lies between the two is taken once, and fades: a
// way chosen anew in each step might lead round the other side at any time.
void CatcherMask::_leave_mask(PitchPose& rig) {
    const bool first = _let_go_age < 0;
    if (first) _let_go_age = _age;
    // Dividing by what was left at the first call makes the blend start at 1, however late that
    // call comes.
    const double whole = 1 - smoothstep(RELEASED, DONE, _let_go_age),
                 left = whole > 0 ? (1 - smoothstep(RELEASED, DONE, _age)) / whole : 0;
    if (!_arm || left <= 0) return;
    const Limb& arm = rig.bones.arm.right;
    const Vec3 own_elbow = rig.origin(arm.lower), own_hand = rig.origin(arm.end), shoulder = rig.origin(arm.upper);
    size_t at = 0;
    for (const int bone : {arm.upper, arm.lower, arm.end}) {
        const Quat own = rig.skeleton->pose(bone).rotation;
        Quat& apart = (*_arm)[at++];
        // From here on _arm holds differences from the body's own rotations instead of the
        // rotations themselves, so at a full blend the product is the arm as it held the mask.
        if (first) apart = glm::inverse(own) * apart;
        rig.skeleton->set_pose_rotation(bone, own * slerp(Quat(1, 0, 0, 0), apart, left));
    }
    // Taken while the arm still stands as it held the mask, and from the shoulder, so it moves
    // with the body.
    if (first) _left_at = {rig.origin(arm.lower) - shoulder, rig.origin(arm.end) - shoulder};
    // Joints that turn each for itself would swing the hand round behind him: it goes straight.
    bone_ik::solve(*rig.skeleton, arm, lerp(own_hand, shoulder + _left_at.hand, left),
                   lerp(own_elbow, shoulder + _left_at.elbow, left));
    if (!_needed) rig.grip(HOLDING * left);
}

// The solved forearm knows nothing of its own roll; the wrist alone would wring the skin.
void CatcherMask::_roll_forearm(PitchPose& rig, double weight) {
    Skeleton& skeleton = *rig.skeleton;
    const Limb& arm = rig.bones.arm.right;
    // The hand's orientation is noted before the forearm turns and put back afterwards; only the
    // skin between them changes.
    const Basis fore = orthonormalized(skeleton.global_pose(arm.lower).basis),
                hand = skeleton.global_pose(arm.end).basis;
    const Quat turned =
        glm::inverse(quat_of(fore)) * quat_of(hand) * glm::inverse(skeleton.rest_pose(arm.end).rotation);
    // Adds the shortest way from the last value: after 170 degrees, a reading of -175 becomes 185
    // and the forearm does not spin back.
    _twist += wrap_angle(2 * std::atan2(turned.y, turned.w) - _twist);  // goes on past half a turn
    bone_ik::turn(skeleton, arm.lower, glm::angleAxis(float(0.55 * weight * _twist), fore[1]));
    bone_ik::set_rotation(skeleton, arm.end, hand);
}

void CatcherMask::apply_hand(PitchPose& rig, bool allow) {
    if (_state != State::removing) return;
    if (!allow && !_needed) {
        // let_go forgets the arm. Here it is put back, so that a hand called away early still
        // fades out of its hold. _needed is set by then, so this happens once in a removal.
        const auto arm = _arm;
        let_go();
        _arm = arm;
    }
    if (_age >= RELEASED) return _leave_mask(rig);
    Skeleton& skeleton = *rig.skeleton;
    const PlayerBones& bones = rig.bones;
    const Limb& arm = bones.arm.right;
    // The helmet hangs on the head as it is drawn.
    const Transform& head_pose = skeleton.drawn_pose(bones.head);
    const Vec3 head_at = head_pose.origin;
    // Dividing by the rest pose leaves the head's turn from rest, the frame in which the grip and
    // the eye offset are given.
    const Basis head = orthonormalized(head_pose.basis * glm::inverse(rig.rest(bones.head).basis));
    const Basis chest = skeleton.global_pose(bones.chest).basis * glm::inverse(rig.rest(bones.chest).basis);
    const Vec3 up = normalized_or(glm::inverse(skeleton.world_transform().basis) * Vec3(0, 1, 0), {0, 1, 0});
    // The chest's forward direction made level. One that points straight up or down leaves
    // nothing, and plain ahead takes its place.
    Vec3 ahead = slide(chest[2], up);
    ahead = glm::dot(ahead, ahead) < 0.001f ? Vec3(0, 0, 1) : glm::normalize(ahead);
    const Basis level(normalized_or(glm::cross(up, ahead), {1, 0, 0}), up, ahead);
    // Turns the mask from the head's frame into the level one by 0.78 s, so that it rises upright
    // even if he looks down or aside.
    _carry = basis_of(slerp(Quat(1, 0, 0, 0), quat_of(glm::transpose(head) * level), smoothstep(CLEARED, 0.78, _age)));

    const Transform pose = removal_transform();
    const Vec3 rail = head_at + head * (pose * _grip + _eye);  // what the hand holds
    const Vec3 own_hand = rig.origin(arm.end), own_elbow = rig.origin(arm.lower);
    const Quat own_wrist = quat_of(skeleton.global_pose(arm.end).basis);
    // Has to read the body's wrist before the arm is solved, and also runs while the weight is
    // still zero, so that the clock of the wrist goes on.
    _turn_wrist(own_wrist);
    const double weight = smoothstep(0, REACHED, _age);
    if (weight <= 0.00001) return;

    const Vec3 fingers = glm::normalize(head * pose.basis * Vec3(0.1f, 0.96f, 0.26f)),
               palm = glm::normalize(head * pose.basis * Vec3(0, 0, -1));
    const auto [clear, lift, away] = _blends();
    const Vec3 pole = head_at + head * Vec3(-0.49, -0.26 + 0.16 * lift, 0.11 + 0.12 * clear);
    // A first guess of where the wrist belongs for the palm to be at the rail. Each pass then
    // measures the real distance from wrist to palm and aims again, for turning the wrist moves
    // the palm.
    Vec3 wanted_hand = rail - 0.1f * fingers - 0.045f * palm;
    for (int pass = 0; pass < 3; ++pass) {
        rig.arm(Side::R, lerp(own_hand, wanted_hand, weight), lerp(own_elbow, pole, weight), fingers, palm);
        // Once in three passes, or the speed limit would be spent three times. 12 rad/s over 1/120
        // s allows 0.1 rad, a quarter of the way if 0.4 rad are missing. The absolute value treats
        // both signs of a quaternion as the same turn.
        if (pass == 0 && _wrist_step > 0) {
            const Quat wanted = slerp(own_wrist, quat_of(skeleton.global_pose(arm.end).basis), weight);
            const double apart = 2 * std::acos(clamp(std::abs(glm::dot(_wrist_from, wanted)), 0.0f, 1.0f));
            _wrist = slerp(_wrist_from, wanted, std::min(1.0, WRIST_SPEED * _wrist_step / std::max(0.00001, apart)));
        }
        bone_ik::set_rotation(skeleton, arm.end, basis_of(_wrist));
        wanted_hand = rail - (rig.ball_in_hand() - rig.origin(arm.end));
    }
    _roll_forearm(rig, weight);
    // What _leave_mask starts from when the hand lets go.
    _arm = {skeleton.pose(arm.upper).rotation, skeleton.pose(arm.lower).rotation, skeleton.pose(arm.end).rotation};
    rig.grip(HOLDING * smoothstep(0.1, GRIPPED, _age));
    // _carry has changed since advance placed the meshes, and without this they would trail the
    // hand.
    _refresh();
}

MeshInstance& CatcherMask::attach_first_person(Camera& camera) {
    const auto look = std::make_shared<StandardMaterial>();
    look->name = "Mask_interior";
    look->albedo_texture = Texture::load("assets/player/catcher_modern_v2/catcher_mask_view_hockey.jpg");
    // The rings of rim() carry their opacity in the vertex colours.
    look->vertex_color = true;
    look->unshaded = true;
    look->blend = Blend::alpha;
    look->depth_test = false;
    look->receives_shadows = false;
    look->priority = 10;
    Surface inside = rim();
    inside.material = look;
    MeshInstance& interior = camera.make<MeshInstance>("CatcherMaskInterior", Mesh::of(std::move(inside)));
    interior.layers = layers::first_person;
    interior.shadows = ShadowMode::off;
    _interior = interior;
    // The cage hangs beside the helmet on the same parent, so one transform serves both. Without a
    // helmet from setup there is no cage, just the interior.
    if (_helmet && _helmet->parent()) {
        MeshInstance& cage = _helmet->parent()->make<MeshInstance>("CatcherMaskLiftFirstPerson");
        arrival::then(cage, [&cage, &helmet = *_helmet] { cage.mesh = cage_of(helmet.mesh); });
        cage.layers = layers::first_person;
        cage.shadows = ShadowMode::off;
        _cage = cage;
    }
    fit_first_person(camera);
    return interior;
}

void CatcherMask::fit_first_person(const Camera& camera) {
    const Vec2 view = camera.screen_units();
    // Half the height of the view at the distance of the rim: 60 degrees give about 0.104 m, and a
    // 16:9 view a half width of about 0.185 m.
    const float half = std::tan(glm::radians(camera.fov) / 2) * RIM_DISTANCE;
    _extent = {half * view.x / std::max(1.0f, view.y), half};
    _lens_shift = camera.lens_shift * half;
    const auto* head = _cage ? dynamic_cast<const Node3D*>(_cage->parent()) : nullptr;
    // How far this camera stands from the eyes assumed in the head. It shifts the cage and the
    // hand's target alike, so the two still meet; a camera that is not current shifts nothing.
    _eye = head && camera.current() ? head->to_local(camera.world_position()) - EYES : Vec3(0.0f);
    // The owner of the arms learns of the removal here, so this has to be called again as the
    // state changes.
    if (auto* owner = dynamic_cast<FpArmsOwner*>(camera.parent())) owner->hand_at_face = _state == State::removing;
    _refresh();
}
