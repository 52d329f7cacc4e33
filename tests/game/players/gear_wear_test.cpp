// The shop's gear on the user's own man.
#include "scripts/players/gear_wear.h"

#include "engine/scene/tree.h"
#include "game/characters/player_body.h"
#include "scripts/players/catcher_equipment.h"
#include "scripts/players/character_shape.h"
#include "scripts/players/gear_meshes.h"
#include "scripts/players/gear_owner.h"
#include "scripts/players/player_materials.h"
#include "scripts/profile/shop_catalog.h"

using namespace engine;

namespace {

// An owner whose answers are plain fields, so a test can change the play, the leading side or the
// eye between two frames and see the gear follow.
struct Actor : Node3D, GearOwner {
    explicit Actor(Play now) : play(now) {}
    Play play;
    Side lead = Side::L;
    bool own_eye = false;
    Node3D own_guard;
    Play gear_play() const override { return play; }
    Side guard_side() const override { return lead; }
    bool sees_own_gear() const override { return own_eye; }
    // The interface is const but hands out a node that the gear may hide. The cast is sound as
    // long as no Actor is itself declared const, and the pointer lives as long as the actor.
    Node3D* own_shin_guard() const override { return const_cast<Node3D*>(&own_guard); }
};

struct Wardrobe : PlayerBody {
    Wardrobe() {
        player_materials::apply(*model);
        shop_catalog::activate_gear({{"arm_sleeve", "sleeve_black"},
                                     {"batting_gloves", "batting_gloves_black"},
                                     {"sliding_mitt", "sliding_mitt_black"},
                                     {"elbow_guard", "elbow_compact"},
                                     {"eyewear", "sunglasses_wrap"},
                                     {"necklace", "necklace_steel"},
                                     {"cleats", "cleats_low"},
                                     {"leg_guard", "leg_guard_black"},
                                     {"wristwear", "wrist_long"}},
                                    {.sliding_hand = "R"});
    }
    // The active gear belongs to the shop and not to this man, so it would still be on in the next
    // test if it were not put back here.
    ~Wardrobe() { shop_catalog::activate_gear(shop_catalog::default_gear(), {}); }

    using Seen = std::map<const Node*, std::tuple<Mesh*, bool, uint32_t, std::vector<Material*>>>;
    // The nodes themselves are the keys, so a piece added and left behind makes the maps unequal
    // just as a changed mesh, layer or material does. Meshes and materials are compared by
    // address.
    Seen seen() const {
        Seen all;
        for (const MeshInstance* mesh : model->all<MeshInstance>()) {
            std::vector<Material*> materials;
            for (size_t i = 0; mesh->mesh && i < mesh->mesh->surfaces.size(); ++i)
                materials.push_back(mesh->active_material(int(i)).get());
            all[mesh] = {mesh->mesh.get(), mesh->visible, mesh->layers, materials};
        }
        return all;
    }
    // Kinds of pieces with their bones or skins.
    std::vector<std::string> pieces() const {
        // The prefix is nine characters long, so "Gear0240_eyewear_Head" becomes "eyewear_Head".
        // Whatever hangs directly under a BoneAttachment is passed over, because the attachment
        // already stands for it. Sorting makes the list independent of the order in the tree.
        std::vector<std::string> names;
        model->visit([&](Node& node) {
            if (node.name.starts_with("Gear0240_") && !dynamic_cast<BoneAttachment*>(node.parent()))
                names.push_back(node.name.substr(9));
            return true;
        });
        std::ranges::sort(names);
        return names;
    }
};

using Names = std::vector<std::string>;

}  // namespace

TEST(GearWear, DressesForThePlayAndLeavesNoTrace) {
    Wardrobe man;
    const auto bare = man.seen();
    gear_wear::apply(man.model.get(), true);
    // Nine kinds of gear are active, but with no GearOwner above the body the batting gloves,
    // sliding mitt, elbow guard and leg guard stay off. Each foot has two cleat pieces, hence the
    // repeated names.
    EXPECT_EQ(man.pieces(), (Names{"cleats_Foot.L", "cleats_Foot.L", "cleats_Foot.R", "cleats_Foot.R", "eyewear_Head",
                                   "necklace_Chest", "sleeve_Body", "wrist_Forearm.L", "wrist_Forearm.R"}));
    EXPECT_FALSE(man.model->find_first<MeshInstance>("Cleat_Pair")->visible);
    // Dressing a second time must replace the pieces and not add to them.
    gear_wear::apply(man.model.get(), true);
    EXPECT_EQ(std::ranges::count(man.pieces(), "eyewear_Head"), 1);
    gear_wear::apply(man.model.get(), false);
    EXPECT_EQ(man.seen(), bare);

    Actor runner(GearOwner::Play::running);
    // The model now belongs to the runner and man.model is empty, so from here on the body is
    // reached through this reference and no longer through man.
    Node3D& body = runner.add(std::move(man.model));
    gear_wear::apply(&body, true);
    const auto* skin = body.find_first<MeshInstance>("Body");
    // The crop is empty when the skin has no glove part left on that side. That shows the hand was
    // taken out of the body's own mesh, and after clear the same crop must find it again.
    EXPECT_FALSE(gear_meshes::crop(*skin, "glove", "R"));  // the hand is in the mitt
    EXPECT_TRUE(body.find("Gear0240_mitt_Hand.R"));
    EXPECT_TRUE(body.find("Gear0240_glove_cuff_Forearm.L"));
    EXPECT_FALSE(body.find("Gear0240_glove_cuff_Forearm.R") || body.find("Gear0240_glove_BodyR") ||
                 body.find("Gear0240_elbow_Forearm.L"));
    gear_wear::clear(&body);
    EXPECT_TRUE(gear_meshes::crop(*skin, "glove", "R"));
}

TEST(GearWear, ChangesSidesWithTheBatter) {
    Wardrobe man;
    // The gear follows its owner in the tree's frames: after the single apply below, only the
    // owner's fields change, and one frame must be enough to change layers or sides.
    Tree tree;
    Actor& batter = tree.root().add(std::make_unique<Actor>(GearOwner::Play::batting));
    Node3D& body = batter.add(std::move(man.model));
    gear_wear::apply(&body, true);
    EXPECT_TRUE(body.find("Gear0240_leg_Shin.L") && body.find("Gear0240_elbow_Forearm.L"));
    EXPECT_FALSE(batter.own_guard.visible);
    const auto& glasses = *dynamic_cast<MeshInstance*>(body.find("Gear0240_eyewear"));
    tree.frame(1 / 60.0);
    EXPECT_EQ(glasses.layers, layers::world | layers::third_person);
    batter.own_eye = true;
    tree.frame(1 / 60.0);
    EXPECT_EQ(glasses.layers, layers::third_person);  // not before his own eye
    batter.lead = Side::R;
    tree.frame(1 / 60.0);
    EXPECT_TRUE(body.find("Gear0240_leg_Shin.R") && body.find("Gear0240_elbow_Forearm.R"));
    EXPECT_FALSE(body.find("Gear0240_leg_Shin.L") || body.find("Gear0240_elbow_Forearm.L"));
}

// Put on after his body was hidden from him, or before.
TEST(GearWear, NothingHangsBeforeTheEyeOfWhoDoesNotSeeHisBody) {
    Wardrobe man;
    Tree tree;
    Node3D& body = tree.root().add(std::move(man.model));
    auto& skin = *body.find_first<MeshInstance>("Body");
    skin.layers = layers::third_person;
    gear_wear::apply(&body, true);
    const auto& glasses = *dynamic_cast<MeshInstance*>(body.find("Gear0240_eyewear"));
    const auto& necklace = *dynamic_cast<MeshInstance*>(body.find("Gear0240_necklace_Chest"));
    // The body is already hidden when the gear goes on, then shown, then hidden again, so the
    // layer must be right from the start and follow in both directions. No GearOwner is involved;
    // the layers come from the body mesh.
    for (const uint32_t seen_by : {layers::third_person, layers::world, layers::third_person}) {
        skin.layers = seen_by;
        tree.frame(1 / 60.0);
        EXPECT_EQ(glasses.layers, seen_by);
        EXPECT_EQ(necklace.layers, seen_by);
    }
}

TEST(GearWear, CatcherWearsTheBoughtSetInHisOwnBuild) {
    Wardrobe man;
    catcher_equipment::build(*man.skeleton);
    const auto& chest = *man.model->find_first<MeshInstance>("Protection_Chest");
    // Reads the mesh anew at each call, because a change of build puts another mesh into the same
    // instance.
    const auto width = [&] { return chest.mesh->bounds().size().x; };
    const float normal = width();
    const auto plain = chest.mesh;
    shop_catalog::activate_gear({{"catcher_set", "catcher_set_rare"}}, {});
    character_shape::apply(man.model.get(), "custom:stocky");
    EXPECT_GT(width(), normal * 1.1f);
    EXPECT_EQ(chest.active_material(0),
              catcher_equipment::asset_mesh("chest_protector_mobile", "rare")->surfaces[0].material);
    // The rare set is still active in the shop here. A build without the "custom:" prefix must
    // nevertheless bring back the very mesh that was there before.
    character_shape::apply(man.model.get(), "normal");
    EXPECT_EQ(chest.mesh, plain);
}

TEST(GearWear, CoversEveryBody) {
    for (const char* kind : {"normal", "power_slugger", "female", "photo_174_90"}) {
        Wardrobe man;
        catcher_equipment::build(*man.skeleton);
        character_shape::apply(man.model.get(), kind);
        // The foremost vertex in a window 0.08 wide and 0.06 high around the point. A window
        // without vertices gives minus infinity, so protection that has a hole there fails.
        const auto front = [&](const char* part, float x, float y) {
            float most = -INFINITY;
            for (const Vec3& at : man.model->find_first<MeshInstance>(part)->mesh->surfaces[0].positions) {
                if (std::abs(at.x - x) < 0.04f && std::abs(at.y - y) < 0.03f) most = std::max(most, at.z);
            }
            return most;
        };
        for (const float y : {1.1f, 1.2f, 1.3f, 1.4f}) {
            for (const float x : {-0.08f, 0.0f, 0.08f})
                EXPECT_GT(front("Protection_Chest", x, y), front("Uniform_Shirt", x, y)) << kind << " " << x << " " << y;
        }
        for (const float y : {0.25f, 0.35f, 0.5f})
            EXPECT_GT(front("Protection_Shin.L", 0.16f, y), front("Uniform_Pants", 0.16f, y)) << kind << " " << y;
    }
}

TEST(GearMeshes, AHandEndsWhereItsWeightDoes) {
    Skeleton skeleton;
    MeshInstance& skin = skeleton.make<MeshInstance>("Body");
    skin.skin = std::make_shared<Skin>();
    skin.skin->binds = {{"Hand.L"}, {"Forearm.L"}, {"Finger1_1.L"}, {"Hand.R"}};
    Surface surface;
    surface.weights_per_vertex = 4;
    const std::pair<uint16_t, float> others[] = {
        {1, 0.2f}, {2, 0.15f}, {3, 0.0f}};  // less hand than glove; a finger; nothing
    // One triangle for each entry, all on Hand.L but for the share given to the other bone. The
    // bone's number is also the z of the triangle, so the result tells which one was kept: z 1 has
    // 0.8 of the hand, z 2 has 0.85 with a finger, z 3 is wholly hand.
    for (const auto& [bone, share] : others) {
        for (int corner = 0; corner < 3; ++corner) {
            surface.positions.push_back({corner == 1, corner == 2, float(bone)});
            surface.normals.push_back({0, 0, 1});
            surface.bones.insert(surface.bones.end(), {0, bone, 0, 0});
            surface.weights.insert(surface.weights.end(), {1 - share, share, 0, 0});
        }
    }
    // Entry 32 is the first slot of vertex 8, the last corner of the third triangle; its full
    // weight goes to bind 3, Hand.R.
    surface.bones[4 * 8] = 3;  // the last triangle has one corner on the other hand
    skin.mesh = Mesh::of(surface);
    const auto count = [&](const char* side, bool remove) {
        const auto part = gear_meshes::crop(skin, "glove", side, remove);
        return part ? part->surfaces[0].triangle_count() : 0;
    };
    EXPECT_EQ(count("L", false), 1u);
    EXPECT_EQ(count("L", true), 1u);
    EXPECT_EQ(count("R", false), 0u);
    // With no side named, the triangle that spans both hands counts too; with a side it belongs to
    // neither.
    EXPECT_EQ(count("", false), 2u);
    // The kept triangle is the one with the finger, which lay at z 2. Its normal points along z,
    // so the extra 0.0025 is the lift of the glove off the skin.
    EXPECT_NEAR(gear_meshes::crop(skin, "glove", "L")->surfaces[0].positions[0].z, 2.0025f, 1e-5f);
}
