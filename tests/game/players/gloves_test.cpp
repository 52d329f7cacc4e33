// The gloves and bats of the shop, on the body of whoever has them.
#include "game/characters/player_body.h"
#include "scripts/players/equipment_collection.h"
#include "scripts/players/glove_swap.h"
#include "scripts/players/player_materials.h"
#include "scripts/players/zentrofal_equipment.h"
#include "support/checkout.h"

using namespace engine;

namespace {

struct Wearer : PlayerBody {
    Wearer() {
        player_materials::apply(*model);
        zentrofal_equipment::set_glove(model.get(), "SS");
        glove = model->find_first<MeshInstance>("Glove_Left");
    }
    ~Wearer() { shop_catalog::active_glove = "default"; }
    // Choosing and putting on are two steps: apply_glove takes its choice from active_glove, which
    // all bodies share and the destructor puts back.
    void wear(const char* value) {
        shop_catalog::active_glove = value;
        shop_catalog::apply_glove(model.get());
    }
    MeshInstance* glove;
};

}  // namespace

TEST(GloveSwap, EveryChangeEndsInTheRightGlove) {
    Wearer body;
    const char* values[] = {"default", "kesto", "glove_sand_01", "glove_burgundy_05"};
    // Holding the meshes keeps their addresses from being used again, so equal pointers really
    // mean the same glove. Each new glove is compared with all those before it.
    std::map<std::string, std::shared_ptr<Mesh>> shown;
    for (const char* value : values) {
        body.wear(value);
        shown[value] = body.glove->mesh;
        for (const auto& [other, mesh] : shown)
            EXPECT_EQ(mesh == body.glove->mesh, other == value) << other << " and " << value;
        // An override left over from the glove before would cover the new one's own material.
        EXPECT_EQ(body.glove->surface_override(0), nullptr) << value;  // in its own leather
    }
    // All 16 ordered pairs, including a glove changed for itself, so that no change depends on
    // passing through the default.
    for (const char* from : values) {
        for (const char* to : values) {
            body.wear(from);
            body.wear(to);
            EXPECT_EQ(body.glove->mesh, shown[to]) << from << " to " << to;
        }
    }
    // Another position meanwhile: the shop's glove stays on, and beneath it lies the new one.
    body.wear("kesto");
    zentrofal_equipment::set_glove(body.model.get(), "1B");
    EXPECT_EQ(body.glove->mesh, shown["kesto"]);
    body.wear("default");
    // Taking the shop's glove off must uncover the mitt set meanwhile, not the shortstop's glove
    // that was there when the shop's went on.
    EXPECT_NE(body.glove->mesh, shown["default"]);
    EXPECT_EQ(body.glove->mesh->surfaces.size(),
              zentrofal_equipment::glove_row("FirstBase_Mitt").mesh->surfaces.size());
}

TEST(GloveSwap, MakesNothingNewWhereverTheBodyStands) {
    Wearer body;
    for (const char* value : {"kesto", "glove_sand_01"}) {
        body.wear(value);
        const auto first = body.glove->mesh;
        for (int step = 1; step < 40; ++step) {
            // Step 10 turns the body by 1.7 radians and moves it to x 33, z -71. The glove is
            // fitted to the body and not to the world, so its mesh must remain the same object.
            body.model->set_transform({turn_y(0.17 * step), {3.3f * float(step), 0, -7.1f * float(step)}});
            body.wear(value);
            EXPECT_EQ(body.glove->mesh, first) << value << " at step " << step;
        }
    }
}

TEST(Collection, LaysThePocketWhereTheGameCatches) {
    Wearer body;
    const Vec3 pocket = body.skeleton->global_rest(body.bones.pocket).origin;
    for (const char* id : {"glove_sand_01", "glove_burgundy_05"}) {
        // The placement must carry the glove's own pocket centre onto the pocket bone at rest. A
        // positive determinant means that the glove is not mirrored on the way.
        const Transform place = equipment_collection::native_transform(*body.skeleton, id);
        EXPECT_LT(glm::distance(place * equipment_collection::pocket_center(id), pocket), 1e-5f);
        EXPECT_GT(glm::determinant(place.basis), 0);
    }
}

TEST(Collection, HangsFingersAndThumbOnTheirBones) {
    Surface points;
    points.positions = {{0.064f, 0.235f, 0}, {0.125f, 0.135f, 0}, {0.2f, 0.045f, 0}, {0.09f, 0.18f, 0}};
    const auto hung = equipment_collection::hung_on_hand(Mesh::of(points), Transform(Vec3(1, 2, 3)), true);
    const std::vector<float>& weights = hung->surfaces[0].weights;
    // Four slots for each vertex. The first three points each hang wholly on one bone, in slots 1,
    // 2 and 0; the fourth lies between them and must be shared by all three.
    const std::vector<float> first_three = {0, 1, 0, 0, 0, 0, 1, 0, 1, 0, 0, 0};
    for (size_t i = 0; i < first_three.size(); ++i) EXPECT_NEAR(weights[i], first_three[i], 1e-5f) << i;
    EXPECT_NEAR(weights[12] + weights[13] + weights[14], 1, 1e-6f);
    EXPECT_GT(weights[12] * weights[13] * weights[14], 0);
}

TEST(Collection, HasItsBatsAndGrades) {
    files::set_resource_root(checkout::folder());
    // The mesh is made between the two given ends, so its top must come out near y 0.86.
    const auto maple = zentrofal_equipment::bat_mesh({0, 0, 0}, {0, 0.86f, 0}, "bat_maple_01");
    EXPECT_NE(maple, zentrofal_equipment::bat_mesh({0, 0, 0}, {0, 0.86f, 0}, "Natural"));
    EXPECT_NEAR(maple->bounds().high.y, 0.86f, 0.02f);
    for (const ShopItem& item : shop_catalog::items()) {
        EXPECT_EQ(equipment_collection::has(item.value), !item.rarity.empty()) << item.id;
    }
    EXPECT_EQ(equipment_collection::rarity_name(*shop_catalog::find("glove_burgundy_05")), "에픽");
    EXPECT_EQ(equipment_collection::rarity_name(*shop_catalog::find("glove_kesto")), "일반");
}
