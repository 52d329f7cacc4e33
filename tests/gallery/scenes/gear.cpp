// Gloves before the fielder's own eye, as he stands ready and as he holds the ball; bats, armour and worn gear side by side.
#include "engine/anim/skeleton.h"
#include "gallery/gallery.h"

using namespace gallery;

namespace {

const Vec3 EYE{0, 1.62f, 0};
const Vec3 POCKET{-0.012f, 0.135f, 0.040f};  // of a caught ball, in the axes of the left hand

// The left hand's frame for a pocket before the eye, fingers along `along`, palm towards `normal`.
Transform hand(const Vec3& pocket, const Vec3& along, const Vec3& normal) {
    const Vec3 y = glm::normalize(along), z = glm::normalize(normal - y * glm::dot(normal, y));
    const Basis basis(glm::cross(y, z), y, z);
    return {basis, EYE + pocket - basis * POCKET};
}
const Transform READY = hand({-0.15f, -0.43f, -0.52f}, {0.1f, 0.42f, -0.9f}, {0.12f, 0.1f, -0.99f});
const Transform HOLD = hand({-0.07f, -0.27f, -0.40f}, {0.2f, 0.7f, -0.68f}, {0.25f, 0.35f, 0.9f});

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
        const Basis turned(Vec3(-1, 0, 0), Vec3(0, 1, 0), Vec3(0, 0, -1));
        glove->set_transform(on * Transform(turned, POCKET - turned * (Vec3(-0.003f, 0.091f, -0.013f) * size)));
        return glove;
    }
    const auto* skeleton = glove->find_first<Skeleton>();
    const float turn = glm::radians(-3.0f);
    const Basis fit = Basis(Vec3(std::cos(turn), std::sin(turn), 0), Vec3(-std::sin(turn), std::cos(turn), 0), Vec3(0, 0, 1)) * 0.94f;
    const Transform rest = skeleton->global_rest(skeleton->find_bone("Hand.L"));
    glove->set_transform(on * Transform(fit, {-0.035f, -0.006f, -0.002f}) * rest.inverse());
    return glove;
}

void picture(Stage& stage, const std::string& name, const Vec3& from, const Vec3& at, float fov, IVec2 size) {
    stage.view.size = size;
    stage.look(from, at, fov);
    stage.save(name);
}

}  // namespace

SCENE(gear) {
    stage.afternoon();
    stage.view.samples = 4;
    stage.put(shapes::flat_quad(60, 60), Color::hex("#5d7a3c"), {0, 0, 0});
    MeshInstance& ball = stage.put(shapes::sphere(0.0366f, 32, 16), Color::hex("#f6f2e8"), HOLD * POCKET);

    const std::pair<const char*, float> gloves[] = {{"zentrofal/Fielder_Glove_Game", 0},     {"zentrofal/Pitcher_Glove_Game", 0},       {"zentrofal/FirstBase_Mitt_Game", 0},
                                                    {"equipment_0320/glove_sand_01", 0.96f}, {"equipment_0320/glove_choco_02", 1.02f},  {"equipment_0320/glove_black_03", 0.99f},
                                                    {"equipment_0320/glove_navy_04", 1.0f},  {"equipment_0320/glove_burgundy_05", 1.035f}};
    for (const auto& [file, size] : gloves) {
        const std::string name = std::string(file).substr(std::string(file).find('/') + 1);
        for (const bool holding : {false, true}) {
            Node3D* glove = wear(stage, file, holding ? HOLD : READY, size);
            if (!glove) continue;
            ball.visible = holding;
            picture(stage, name + (holding ? "_hold" : "_ready"), EYE, EYE + Vec3(0, -0.25f, -1), 62, {800, 450});
            glove->visible = false;
        }
    }
    ball.visible = false;
    int row = 0;
    for (const char* bat : {"zentrofal/Baseball_Bat_Natural", "equipment_0320/bat_maple_01", "equipment_0320/bat_ash_02", "equipment_0320/bat_birch_03",
                            "equipment_0320/bat_walnut_04", "equipment_0320/bat_royal_05"}) {
        bring(stage, bat, {Basis(Vec3(0, -1, 0), Vec3(1, 0, 0), Vec3(0, 0, 1)), {-0.43f, 1.75f - 0.09f * float(row++), -4}});
    }
    picture(stage, "bats", {0, 1.52f, -3.1f}, {0, 1.52f, -4}, 38, {1000, 620});
}
