// Gloves before the fielder's own eye, as he stands ready and as he holds the ball; bats, armour and worn gear side by
// side.
#include "engine/anim/skeleton.h"
#include "gallery/gallery.h"

using namespace gallery;

namespace {

// The gloves are both placed from this point and pictured from it, so moving it moves camera and
// hands together.
const Vec3 EYE{0, 1.62f, 0};
const Vec3 POCKET{-0.012f, 0.135f, 0.040f};  // of a caught ball, in the axes of the left hand

// The left hand's frame for a pocket before the eye, fingers along `along`, palm towards `normal`.
Transform hand(const Vec3& pocket, const Vec3& along, const Vec3& normal) {
    // The finger direction is kept exactly and the normal gives way: its part along the fingers is
    // taken off. For READY the two nearly agree (dot product about 0.95), and what is left is
    // about (0.03, -0.30, -0.14), so the palm faces down and forward. Parallel inputs would leave
    // nothing to normalise.
    const Vec3 y = glm::normalize(along), z = glm::normalize(normal - y * glm::dot(normal, y));
    const Basis basis(glm::cross(y, z), y, z);
    // Solves origin + basis * POCKET = EYE + pocket for the origin. HOLD * POCKET therefore comes
    // out at (-0.07, 1.35, -0.40), whatever way the hand is turned.
    return {basis, EYE + pocket - basis * POCKET};
}
const Transform READY = hand({-0.15f, -0.43f, -0.52f}, {0.1f, 0.42f, -0.9f}, {0.12f, 0.1f, -0.99f});
const Transform HOLD = hand({-0.07f, -0.27f, -0.40f}, {0.2f, 0.7f, -0.68f}, {0.25f, 0.35f, 0.9f});

// Gives null when the model cannot be had, so callers test the result before using it. The view
// takes over the node; the pointer returned is only for further changes.
Node3D* bring(Stage& stage, const std::string& file, const Transform& place) {
    auto made = models::instance("assets/" + file + ".glb");
    if (!made) return nullptr;
    made->set_transform(place);
    return &stage.view.add(std::move(made));
}

// A role glove lies on the resting hand, a shop glove round its own pocket.
Node3D* wear(Stage& stage, const std::string& file, const Transform& on, float size = 0) {
    Node3D* glove = bring(stage, file, {});
    if (!glove) return nullptr;
    if (size > 0) {
        // A half turn about the upright axis. The shift then brings the glove's own pocket onto
        // POCKET: with size 1 the turned pocket is (0.003, 0.091, 0.013), which leaves an origin
        // of (-0.015, 0.044, 0.027). The size scales only this offset, not the model.
        const Basis turned(Vec3(-1, 0, 0), Vec3(0, 1, 0), Vec3(0, 0, -1));
        glove->set_transform(on * Transform(turned, POCKET - turned * (Vec3(-0.003f, 0.091f, -0.013f) * size)));
        return glove;
    }
    // A file passed with size 0 must hold a skeleton with a bone named Hand.L, as its rest pose is
    // what ties the glove to the hand.
    const auto* skeleton = glove->find_first<Skeleton>();
    const float turn = glm::radians(-3.0f);
    const Basis fit =
        Basis(Vec3(std::cos(turn), std::sin(turn), 0), Vec3(-std::sin(turn), std::cos(turn), 0), Vec3(0, 0, 1)) * 0.94f;
    const Transform rest = skeleton->global_rest(skeleton->find_bone("Hand.L"));
    // Read from right to left: the inverse rest brings the glove's hand bone to the origin, the
    // fit turns it by -3 degrees, shrinks it to 94 % and nudges it, and the hand's frame then
    // carries it before the eye.
    glove->set_transform(on * Transform(fit, {-0.035f, -0.006f, -0.002f}) * rest.inverse());
    return glove;
}

void picture(Stage& stage, const std::string& name, const Vec3& from, const Vec3& at, float fov, IVec2 size) {
    stage.view.size = size;
    stage.look(from, at, fov);
    stage.save(name);
}

// The common player at rest, without what the pieces stand in for.
Skeleton* add_player(Stage& stage, float x, std::initializer_list<const char*> hidden) {
    Node3D* player = bring(stage, "player/fielder", Transform(Vec3(x, 0, 0)));
    if (!player) return nullptr;
    for (MeshInstance* mesh : player->all<MeshInstance>()) {
        // Visibility is only ever taken away here, so a mesh hidden by an earlier name, or hidden
        // in the model itself, does not come back when the next name fails to match.
        for (const char* name : hidden) mesh->visible = mesh->visible && !mesh->name.starts_with(name);
    }
    // The skeleton is returned rather than the player because the callers read bone rests from it
    // and search below it for meshes.
    return player->find_first<Skeleton>();
}

}  // namespace

SCENE(gear) {
    stage.afternoon();
    stage.view.samples = 4;
    stage.put(shapes::flat_quad(60, 60), Color::hex("#5d7a3c"), {0, 0, 0});
    // The ball is placed once, in the pocket of the holding hand; for the ready pictures it is
    // merely hidden.
    MeshInstance& ball = stage.put(shapes::sphere(0.0366f, 32, 16), Color::hex("#f6f2e8"), HOLD * POCKET);
    ball.override_material = std::make_shared<ShaderMaterial>("baseball");

    const std::pair<const char*, float> gloves[] = {
        {"zentrofal/Fielder_Glove_Game", 0},      {"zentrofal/Pitcher_Glove_Game", 0},
        {"zentrofal/FirstBase_Mitt_Game", 0},     {"equipment_0320/glove_sand_01", 0.96f},
        {"equipment_0320/glove_choco_02", 1.02f}, {"equipment_0320/glove_black_03", 0.99f},
        {"equipment_0320/glove_navy_04", 1.0f},   {"equipment_0320/glove_burgundy_05", 1.035f}};
    for (const auto& [file, size] : gloves) {
        // Keeps what follows the slash, so equipment_0320/glove_sand_01 gives glove_sand_01_ready
        // and glove_sand_01_hold.
        const std::string name = std::string(file).substr(std::string(file).find('/') + 1);
        for (const bool holding : {false, true}) {
            Node3D* glove = wear(stage, file, holding ? HOLD : READY, size);
            if (!glove) continue;
            ball.visible = holding;
            picture(stage, name + (holding ? "_hold" : "_ready"), EYE,
                    EYE + (holding ? Vec3(-0.05f, -0.24f, -0.45f) : Vec3(-0.12f, -0.42f, -0.60f)), 34, {720, 540});
            // Each pass brings a new instance that stays in the view, so it has to be hidden or it
            // would stand in the pictures that follow.
            glove->visible = false;
        }
    }
    // the catcher's mitt has its pocket at its origin and closes by a shape of its own
    if (Node3D* mitt = bring(stage, "player/catcher_modern_v3/catcher_mitt_modern", HOLD * Transform(POCKET))) {
        // Two centimetres out from the pocket along the palm's normal.
        ball.set_position(HOLD * (POCKET + Vec3(0, 0, 0.02f)));
        for (const float closed : {0.0f, 1.0f}) {
            for (MeshInstance* mesh : mitt->all<MeshInstance>()) mesh->set_shape_weight(0, closed);
            picture(stage, closed > 0 ? "mitt_closed" : "mitt_open", EYE, EYE + Vec3(-0.05f, -0.24f, -0.45f), 42,
                    {720, 540});
        }
        mitt->visible = false;
    }
    ball.visible = false;
    int row = 0;
    for (const char* bat :
         {"zentrofal/Baseball_Bat_Natural", "equipment_0320/bat_maple_01", "equipment_0320/bat_ash_02",
          "equipment_0320/bat_birch_03", "equipment_0320/bat_walnut_04", "equipment_0320/bat_royal_05"}) {
        // The bat's own Y axis is laid along +X. The row grows even when a bat is not found, so
        // the others keep their heights, from 1.75 down to 1.30, around the camera's 1.52.
        bring(stage, bat,
              {Basis(Vec3(0, -1, 0), Vec3(1, 0, 0), Vec3(0, 0, 1)), {-0.43f, 1.75f - 0.09f * float(row++), -4}});
    }
    picture(stage, "bats", {0, 1.52f, -3.1f}, {0, 1.52f, -4}, 38, {1000, 620});

    // worn gear on a shelf, its dyed surfaces in one of the shop's colours
    int column = 0;
    const Basis aside = basis_of(Quat(Vec3(0.35f, 0.7f, 0)));
    for (const char* piece :
         {"wrist_short", "wrist_long", "wrist_tape", "glove_details", "sliding_mitt", "elbow_compact", "elbow_wrap",
          "sunglasses", "cleats_low", "cleats_mid", "shin_guard", "foot_guard", "arm_sleeve"}) {
        // Seven to a row; the division of whole numbers picks the row. Column 9 stands at x =
        // -19.5 and y = 1.54. The shelf lies far off to the side, out of the way of the earlier
        // pieces.
        Node3D* node = bring(stage, std::string("equipment_0240/") + piece,
                             {aside, {-20 + 0.25f * float(column % 7), 1.9f - 0.36f * float(column / 7), 0}});
        // Counted before the test, so a missing piece leaves a gap instead of moving the rest.
        ++column;
        if (!node) continue;
        for (MeshInstance* mesh : node->all<MeshInstance>()) {
            for (const Surface& surface : mesh->mesh->surfaces) {
                // The cast gives null for other kinds of material, which are left alone. The
                // colour is written into the material itself, so surfaces that share it change
                // together.
                const auto material = std::dynamic_pointer_cast<StandardMaterial>(surface.material);
                if (material && material->name.find("Dye") != std::string::npos)
                    material->albedo = Color::hex("#962f3d");
            }
        }
    }
    picture(stage, "worn", {-19.25f, 1.8f, 1.45f}, {-19.25f, 1.70f, 0}, 36, {1200, 560});

    // catcher and umpire, every piece where the game hangs it
    const Basis turned(Vec3(-1, 0, 0), Vec3(0, 1, 0), Vec3(0, 0, -1));
    if (const Skeleton* bones = add_player(stage, -10, {"Head_", "Cap_", "Glove"})) {
        const Vec3 at(-10, 0, 0);
        bring(stage, "player/catcher_rare/catcher_helmet_mobile", {turned, at + Vec3(0, 1.692f, 0.048f)});
        bring(stage, "player/catcher_rare/chest_protector_mobile", {turned, at + Vec3(0, 1.3f, 0.04f)});
        for (const char* side : {"L", "R"}) {
            const Transform& shin = bones->global_rest(bones->find_bone(std::string("Shin.") + side));
            // Y runs against the shin bone. Adding y * y.z takes from (0, 0, -1) its part along y,
            // so the guard faces -Z as squarely as the slope of the leg allows.
            const Vec3 y = -shin.basis[1], z = glm::normalize(Vec3(0, 0, -1) + y * y.z);
            bring(stage,
                  std::string("player/catcher_rare/leg_guard_") + (side[0] == 'L' ? "left" : "right") + "_mobile",
                  {Basis(glm::cross(y, z), y, z), at + shin.origin + Vec3(0, 0, 0.004f)});
        }
        // The rest pose knows nothing of where the player stands, hence the added offset. The
        // mitt's origin is its pocket, so it goes straight to the hand's POCKET.
        const Transform& hand = bones->global_rest(bones->find_bone("Hand.L"));
        bring(stage, "player/catcher_modern_v3/catcher_mitt_modern", {hand.basis, at + hand * POCKET});
    }
    if (Skeleton* body = add_player(stage, -8.4f, {"Glove"})) {
        // With the glove hidden the bare hand has to be shown by name, since add_player switches
        // nothing on.
        body->find_first<MeshInstance>("Hand_Left")->visible = true;
        const Vec3 at(-8.4f, 0, 0);
        bring(stage, "zentrofal/Umpire_Mask", {Basis(0.9f), at + Vec3(0, 1.68f, 0.055f)});
        bring(stage, "zentrofal/Ball_Pouch", Transform(at + Vec3(-0.24f, 1.01f, 0.015f)));
        bring(stage, "zentrofal/Necklace", Transform(at + Vec3(0, 1.515f, 0.005f)));
    }
    // Aimed at x = -9.2, midway between the catcher at -10 and the umpire at -8.4.
    picture(stage, "armour", {-8.7f, 1.45f, 3.3f}, {-9.2f, 0.97f, 0}, 38, {900, 720});
    picture(stage, "pouch", {-9.6f, 1.2f, 0.9f}, {-8.6f, 1.05f, 0}, 30, {640, 480});
    picture(stage, "masks", {-9.0f, 1.72f, 1.7f}, {-9.2f, 1.55f, 0}, 40, {1000, 480});
}
