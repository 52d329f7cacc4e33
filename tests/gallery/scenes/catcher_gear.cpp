// What a catcher wears: standing, in his crouch and down on a block; on other builds; how his mask comes off.
#include "gallery/strip.h"
#include "scripts/characters/bone_ik.h"
#include "scripts/characters/catcher_mask.h"
#include "scripts/characters/fp_arms.h"
#include "scripts/characters/pitch_pose.h"
#include "scripts/players/catcher_equipment.h"
#include "scripts/players/catcher_mitt.h"
#include "scripts/players/character_shape.h"
#include "scripts/players/player_materials.h"
#include "scripts/players/team_appearance.h"
#include "scripts/profile/shop_catalog.h"

using namespace gallery;

namespace {

// Photographs a catcher's gear on a fielder's body: standing, crouched and blocking, on other
// builds and in other sets, and while the mask comes off. Catcher loads the body, builds helmet
// and mitt on its skeleton and can put it into a crouch. Several scenes then save copies of the
// model, so that one live catcher can give many pictures. For the mask, each frame goes in a fixed
// order: pose the body, advance the mask, then let it move the hand.
struct Catcher {
    Node3D& holder;
    Node3D& model;
    Skeleton& skeleton;
    // The members are initialised in this order: the rig needs the skeleton, and the mitt needs
    // the hand frames of the rig.
    PitchPose rig;
    CatcherMotion motion;
    MeshInstance& helmet;
    MeshInstance& mitt;

    explicit Catcher(Stage& stage)
        : holder(stage.view.make<Node3D>("Holder")),
          model(holder.add(models::instance("assets/player/fielder.glb"))),
          skeleton(*model.find_first<Skeleton>()),
          rig(skeleton, hand_frames(skeleton)),
          motion(skeleton),
          helmet(catcher_equipment::build(skeleton)),
          mitt(catcher_mitt::build(skeleton, rig.frames.left)) {
        player_materials::apply(model);
        for (MeshInstance* mesh : model.all<MeshInstance>()) {
            // Hides the fielder's cap and glove, whose places the helmet and mitt take. The mitt
            // is already among these meshes but stays, as its name, CatcherMitt, starts with none
            // of these words.
            for (const char* away : {"Cap_Brim", "Head_Cap", "Head_Visor", "Glove"})
                mesh->visible = mesh->visible && !mesh->name.starts_with(away);
        }
    }
    // As he waits for a pitch.
    void crouch(const Vec3& target, double block = 0, double sunk = 0) {
        rig.catcher(target, block);
        // The idle movement fades out as he goes down to block and as the target rises: it is full
        // up to 0.98, half at 1.17 and gone from 1.36.
        const double live = (1 - block) * (1 - smoothstep(0.98, 1.36, target.y));
        motion.apply("CatcherIdle", 0, live);
        Sided<Transform> feet;
        // Kept before the hips are lowered, since the feet hang from them and would sink into the
        // ground as well.
        for (const Side side : BOTH_SIDES) feet[side] = skeleton.global_pose(rig.bones.leg[side].end);
        const Vec3 hips = skeleton.pose(rig.bones.pelvis).position;
        // Lowers the hips by sunk, but not below 0.43 in a crouch or 0.32 in a full block: from
        // 0.55, a sunk of 0.15 gives 0.43 and not 0.40.
        skeleton.set_pose_position(rig.bones.pelvis,
                                   {hips.x, std::max(double(hips.y) - sunk, lerp(0.43, 0.32, block)), hips.z});
        for (const Side side : BOTH_SIDES) {
            const float out = side == Side::L ? 1.0f : -1.0f;
            const Limb& limb = rig.bones.leg[side];
            // A block draws the feet outward and back, to 0.31 on either side; the next line keeps
            // them at least 0.075 above the ground.
            Vec3 foot = lerp(feet[side].origin, Vec3(out * 0.31f, 0.075f, -0.22f), block);
            foot.y = std::max(foot.y, 0.075f);
            bone_ik::solve(skeleton, limb, foot, rig.origin(limb.lower));
            // Bending the leg also turns the foot, so the old direction is put back at the place
            // the leg has reached.
            bone_ik::set_pose(skeleton, limb.end, {feet[side].basis, skeleton.global_pose(limb.end).origin});
        }
        // Turns the mitt over for low balls: 0 from a height of 0.74 up, half at 0.56 and 1 from
        // 0.38 down. Both directions of the pocket are blended by the same amount, so they turn
        // together.
        const double low = 1 - smoothstep(0.38, 0.74, target.y);
        rig.pocket_at(target, {0.45, 0.65 - 0.3 * block, 0.3}, slerp(Vec3(0, 1, 0), Vec3(0, -0.8f, 0.6f), low),
                      slerp(Vec3(0, 0, 1), glm::normalize(Vec3(0, 0.65f, 0.76f)), low));
        rig.arm(Side::R, {-0.17, 0.53 - 0.17 * block, 0.1}, {-0.4, 0.6, 0.1}, {0.35f, -0.65f, 0.65f}, {0, -1, -0.2f});
    }
};

void lawn(Stage& stage) {
    stage.afternoon();
    stage.view.samples = 2;
    stage.put(shapes::flat_quad(600, 160), Color::hex("#5d7a3c"), {0, 0, 0});
}

}  // namespace

SCENE(catcher_gear) {
    lawn(stage);
    Catcher catcher(stage);
    catcher.holder.visible = false;
    stage.view.size = {800, 800};
    // Round a point of the body, from four sides.
    const auto show = [&](const std::string& name, const Vec3& at, float far) {
        auto twin = models::duplicate(catcher.model);
        Node3D& body = stage.view.add(std::move(twin));
        stage.look({0, at.y + 0.25f * far, far}, {0, at.y, 0}, 30);
        for (int side = 0; side < 4; ++side) {
            const Basis turned = turn_y(0.45 + 1.57 * side);
            // Moves the chosen point onto the vertical axis at which the camera looks. The shift
            // is turned with the body, so the point stays in the middle from all four sides.
            body.set_transform({turned, turned * Vec3(-at.x, 0, -at.z)});
            stage.save(name + "_" + std::to_string(side));
        }
        // Removes the copy, or the next series would stand in it.
        body.free();
    };
    const PlayerBones& bones = catcher.rig.bones;
    show("standing", {0, 1.0f, 0}, 4);
    catcher.crouch({0, 0.8f, 0.44f});
    show("crouch", {0, 0.6f, 0}, 3);
    show("lap", {0, 0.62f, 0.1f}, 1.8f);
    show("knee", catcher.rig.origin(bones.leg.left.lower), 1.3f);
    show("foot", catcher.rig.origin(bones.leg.right.end), 0.9f);
    show("head", catcher.rig.origin(bones.neck), 1.1f);
    show("mitt", catcher.rig.origin(bones.pocket), 1);
    // The same crouch with the hips let down further, to show the gear where the body folds most.
    catcher.crouch({0, 0.7f, 0.5f}, 0, 0.15);
    show("deep", {0, 0.6f, 0}, 3);
    show("deep_lap", {0, 0.52f, 0.1f}, 1.6f);
    show("deep_knee", catcher.rig.origin(bones.leg.left.lower), 1.3f);
    catcher.crouch({-0.2f, 0.25f, 0.5f}, 1);
    show("block", {0, 0.5f, 0}, 3);
    show("block_knee", catcher.rig.origin(bones.leg.left.lower), 1.3f);
}

// The same set on bodies of other builds and proportions.
SCENE(catcher_builds) {
    lawn(stage);
    stage.view.size = {1600, 800};
    int column = 0;
    for (const char* kind : {"normal", "thin", "stocky", "five_tool", "power_slugger", "veteran_catcher"}) {
        Catcher catcher(stage);
        character_shape::apply(&catcher.model, kind);
        // Standing comes first: the crouch changes the live skeleton and is not undone, so each
        // build gets a fresh catcher.
        for (const bool down : {false, true}) {
            if (down) catcher.crouch({0, 0.8f, 0.44f});
            auto twin = models::duplicate(catcher.model);
            // Six builds are centred round column 2.5, from -2.625 to 2.625 when standing. The
            // crouched row is nearer to the camera and a little aside, so both rows can be seen.
            twin->set_transform(
                {turn_y(0.7), {1.05f * (float(column) - 2.5f) + (down ? 0.1f : 0), 0, down ? 1.0f : -0.6f}});
            stage.view.add(std::move(twin));
        }
        // Takes the model and what was built on it away too; the references in catcher must not be
        // used after this.
        catcher.holder.free();
        ++column;
    }
    stage.look({0, 2.0f, 7.6f}, {0, 0.85f, 0}, 26);
    stage.save();
}

// The common set, the one that the shop sells, the other team's; and the mitt round a ball.
SCENE(catcher_sets) {
    lawn(stage);
    stage.view.size = {1600, 900};
    Catcher catcher(stage);
    // Made as a child of the mitt, so it follows the hand and goes along into the copies.
    MeshInstance& ball = catcher.mitt.make<MeshInstance>("Ball", Mesh::of(shapes::sphere(0.0366f, 32, 16)));
    ball.override_material = std::make_shared<ShaderMaterial>("baseball");
    ball.set_position({0, 0, 0.02f});
    for (int column = 0; column < 3; ++column) {
        shop_catalog::activate_gear({{"catcher_set", "catcher_set_rare"}}, {});
        // Column 0 is the common set, column 1 the custom look that wears the activated gear,
        // column 2 the other team. The gear is activated before the look is applied.
        character_shape::apply(&catcher.model, column == 1 ? "custom:normal" : "normal");
        team_appearance::apply(&catcher.model, column == 2);
        catcher.mitt.set_shape_weight(0, column == 0 ? 0.0f : 1.0f);
        ball.visible = column > 0;
        catcher.crouch({0.1f * float(column - 1), 0.7f + 0.12f * float(column), 0.5f});
        auto twin = models::duplicate(catcher.model);
        for (MeshInstance* mesh : twin->all<MeshInstance>()) {
            if (mesh->name == "CatcherMitt") mesh->set_shape_weight(0, column == 0 ? 0.0f : 1.0f);
        }
        twin->set_transform({turn_y(0.25 - 0.25 * column), {1.25f * float(column - 1), 0, 0}});
        stage.view.add(std::move(twin));
    }
    catcher.holder.visible = false;
    // The active gear is shared beyond this scene, so the default is put back for whatever runs
    // next.
    shop_catalog::activate_gear(shop_catalog::default_gear(), {});
    stage.look({0, 1.1f, 5}, {0, 0.72f, 0}, 26);
    stage.save();
}

// The mask comes off by hand: out of the crouch, and as he gets up and goes after the ball.
SCENE(catcher_mask) {
    Strip strip{stage, 12, 1.15f};
    Catcher catcher(stage);
    catcher.holder.visible = false;
    CatcherMask mask;
    mask.setup(catcher.helmet);
    auto* player = catcher.model.find_first<AnimationPlayer>();
    // The clip then moves only when it is advanced here, in step with the mask.
    player->set_manual(true);
    for (const double yaw : {0.5, 1.5, 2.4, 0.6}) {
        // Reset and remove start the movement anew for each row, so the rows show the same moments
        // from different sides.
        mask.reset();
        mask.remove();
        // The last row is the one where he gets up. The exact comparison holds because both sides
        // are the same literal.
        const bool up = yaw == 0.6;
        if (up) player->play("Jog", 0, true);
        for (int column = 0; column < strip.columns; ++column) {
            // Seven frames per column make 84 frames, or 1.4 s, in a row; the first picture is
            // already 7 frames in.
            for (int i = 0; i < 7; ++i) {
                if (up) player->advance(1.0 / 60);
                else catcher.crouch({0, 0.8f, 0.44f});
                mask.advance(1.0 / 60);
                // Comes last, as the hand is laid over the pose of this frame; the pose is made
                // afresh each time and would otherwise overwrite it.
                mask.apply_hand(catcher.rig);
            }
            strip.copy(catcher.model, column, yaw);
        }
        ++strip.row;
    }
    strip.save();
}

// The hand on the cage, near.
SCENE(catcher_grip) {
    lawn(stage);
    Catcher catcher(stage);
    CatcherMask mask;
    mask.setup(catcher.helmet);
    mask.remove();
    stage.view.size = {640, 640};
    for (int frame = 1; frame <= 81; ++frame) {
        catcher.crouch({0, 0.8f, 0.44f});
        mask.advance(1.0 / 60);
        mask.apply_hand(catcher.rig);
        if (frame % 9 != 0) continue;
        const Vec3 head = catcher.skeleton.drawn_pose(catcher.rig.bones.head).origin;
        stage.look(head + Vec3(-0.75f, 0.15f, 1.5f), head + Vec3(0, 0.05f, 0.1f), 30);
        // Every ninth of 81 frames gives nine pictures, named 109 to 181; adding 100 keeps three
        // digits, so the names sort in order.
        stage.save(std::to_string(100 + frame));
    }
}

namespace {

// The catcher's own eye with the arms before it.
struct Eye : Node3D, FpArmsOwner {
    // The arms belong to the eye but follow the skeleton of the whole body, so that skeleton must
    // outlive it.
    explicit Eye(Skeleton& whole) { _skeleton = &whole; }
    Camera* camera = nullptr;
    FpArms* arms = nullptr;
};

}  // namespace

SCENE(catcher_eye) {
    lawn(stage);
    stage.put(shapes::flat_quad(60, 60), Color::hex("#a9744c"), {0, 0.01f, 0});
    Catcher catcher(stage);
    catcher.model.set_rotation({0, PI, 0});
    for (MeshInstance* mesh : catcher.model.all<MeshInstance>()) {
        const bool below = mesh->name.find("Pants") != std::string::npos || mesh->name == "Cleat_Pair";
        // The body is split as the eye needs it: trousers and shoes stay in its sight, the rest is
        // for onlookers.
        mesh->layers = below ? layers::world : layers::third_person;
    }
    Eye& eye = stage.view.make<Eye>("Eye", catcher.skeleton);
    eye.camera = &eye.make<Camera>("Camera");
    eye.camera->fov = 74;
    eye.camera->near_plane = 0.03f;
    eye.camera->sees = layers::world | layers::first_person;
    eye.arms = &eye.camera->make<FpArms>("Arms");
    for (MeshInstance* mesh : eye.arms->model->all<MeshInstance>())
        mesh->visible = mesh->visible && !mesh->name.starts_with("Glove");
    MeshInstance& mitt = catcher_mitt::build(*eye.arms->skeleton, hand_frames(*eye.arms->skeleton).left);
    mitt.layers = layers::first_person;
    mitt.shadows = ShadowMode::off;
    CatcherMask mask;
    mask.setup(catcher.helmet);
    mask.attach_first_person(*eye.camera);
    eye.camera->make_current();
    stage.view.size = {800, 450};
    const Vec3 WAITING(0, 0.84f, 0.76f);
    const auto see = [&](const std::string& name) {
        const Vec3 head = catcher.skeleton.world_pose(catcher.rig.bones.head).origin;
        // The head moves with the pose, so the eye is placed anew before mask and arms are fitted
        // to it.
        eye.camera->set_position(head + Vec3(0, 0.065f, -0.12f));
        eye.camera->set_rotation({-0.025f, 0, 0});
        mask.fit_first_person(*eye.camera);
        eye.arms->update_pose(CatchKind::none, 0, 0);
        eye.arms->follow_body(1);
        // An empty name brings eye, mask and arms up to date without a picture, which keeps them
        // moving on the frames in between.
        if (!name.empty()) stage.save(name);
    };
    catcher.crouch(WAITING);
    see("worn");
    mask.remove();
    for (int frame = 1; frame <= 84; ++frame) {
        catcher.crouch(WAITING);
        mask.advance(1.0 / 60);
        mask.apply_hand(catcher.rig);
        // Every sixth of 84 frames is saved, fourteen pictures from 106 to 184.
        see(frame % 6 == 0 ? std::to_string(100 + frame) : "");
    }
}
