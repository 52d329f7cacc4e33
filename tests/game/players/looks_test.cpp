// What players wear: every layer comes off as it went on, whoever else changed something meanwhile.
#include "engine/scene/tree.h"
#include "game/characters/player_body.h"
#include "scripts/characters/batter_actor.h"
#include "scripts/characters/fp_runner.h"
#include "scripts/characters/player.h"
#include "scripts/platform/mesh_lod.h"
#include "scripts/players/character_shape.h"
#include "scripts/players/glove_swap.h"
#include "scripts/players/look_layers.h"
#include "scripts/players/personal_look.h"
#include "scripts/players/player_materials.h"
#include "scripts/players/shirt_number.h"
#include "scripts/players/team_appearance.h"
#include "scripts/players/zentrofal_equipment.h"
#include "scripts/profile/shop_catalog.h"
#include "support/checkout.h"
#include "support/temporary_folder.h"

using namespace engine;

namespace {

// Two looks are equal only if they use the same objects, since everything here is compared by
// address. Visibility is not part of it.
struct Seen {
    Mesh* mesh;
    Skin* skin;
    std::vector<Material*> materials;
    bool operator==(const Seen&) const = default;
};

// Keyed by name, so looks of different bodies can be compared with each other. Every mesh instance
// in the model must have a mesh.
std::map<std::string, Seen> seen(const Node& model) {
    std::map<std::string, Seen> all;
    for (const MeshInstance* instance : model.all<MeshInstance>()) {
        Seen& one = all[instance->name] = {instance->mesh.get(), instance->skin.get(), {}};
        for (int i = 0; i < int(instance->mesh->surfaces.size()); ++i)
            one.materials.push_back(instance->active_material(i).get());
    }
    return all;
}

struct Dressed : PlayerBody {
    Dressed() { player_materials::apply(*model); }
    const MeshInstance& mesh(const char* name) const { return *model->find_first<MeshInstance>(name); }
    std::string worn(const char* name, int surface = 0) const { return mesh(name).active_material(surface)->name; }
    std::string shader(const char* name) const {
        // The cast gives null for any other kind of material, which is then reported as standard.
        const auto* material = dynamic_cast<const ShaderMaterial*>(mesh(name).active_material(0).get());
        return material ? material->shader : "standard";
    }
};

// One vertex that hangs on one bone, on the game's own skeleton.
Vec3 shaped(const char* kind, const char* bone, const Vec3& at) {
    Dressed body;
    const auto& belt = body.mesh("Belt");
    auto mesh = std::make_shared<Mesh>();
    Surface& surface = mesh->surfaces.emplace_back();
    surface.positions = {at};
    surface.weights_per_vertex = 4;
    // The surface refers to bones by their place in the belt's skin, so the name is looked up
    // there first. The bone must be one the belt's skin knows, since a missing name would give a
    // number past the end.
    const auto bind = std::ranges::find(belt.skin->binds, bone, &Skin::Bind::bone) - belt.skin->binds.begin();
    surface.bones = {uint16_t(bind), 0, 0, 0};
    surface.weights = {1, 0, 0, 0};
    // The single vertex has to be in place before the build is applied, because apply works from
    // the mesh it finds and leaves the shaped one in the same instance.
    const_cast<MeshInstance&>(belt).mesh = mesh;
    character_shape::apply(body.model.get(), kind);
    return belt.mesh->surfaces[0].positions[0];
}

}  // namespace

TEST(Looks, ComeOffAsTheyWentOn) {
    Dressed body;
    Node* model = body.model.get();
    // Gives the body a known glove, so that taking the pitcher's glove off has something definite
    // to go back to.
    zentrofal_equipment::set_glove(model, "SS");
    const auto home = seen(*model);
    Appearance own;
    own.enabled = true;
    character_appearance::set_active(own, character_appearance::NAVY_SKIN);
    const struct {
        const char* what;
        std::function<void()> on, off;
    } changes[] = {
        {"team", [&] { team_appearance::apply(model, true); }, [&] { team_appearance::apply(model, false); }},
        {"build", [&] { character_shape::apply(model, "stocky"); }, [&] { character_shape::apply(model, "normal"); }},
        {"own look", [&] { character_appearance::apply(model, own); }, [&] { character_appearance::restore(model); }},
        {"glove", [&] { zentrofal_equipment::set_glove(model, "P"); },
         [&] { zentrofal_equipment::set_glove(model, "SS"); }},
    };
    // On in one order and off in every other.
    std::vector<int> order = {0, 1, 2, 3};
    // Four changes come off in 4! = 24 orders. They go on in the listed order each time, and
    // next_permutation reports nothing found once it has wrapped round to the first order.
    do {
        for (const auto& change : changes) {
            const auto before = seen(*model);
            change.on();
            // A change that showed nothing would make its removal meaningless, so each one must be
            // seen at once.
            EXPECT_TRUE(seen(*model) != before) << change.what;
        }
        player_materials::apply(*model);  // prepared once more in between: nothing is lost
        EXPECT_EQ(body.worn("Uniform_Shirt"), "Opponent_jersey");
        for (const int i : order) changes[i].off();
        EXPECT_TRUE(seen(*model) == home);
    } while (std::ranges::next_permutation(order).found);
    // The active look is shared by all bodies and must not reach the next test.
    character_appearance::set_active({});
}

// A man is lent from team to team, and now and then to the user.
TEST(Looks, AreTheFirstOnesAfterAllTeams) {
    Dressed body;
    Node* model = body.model.get();
    zentrofal_equipment::set_glove(model, "SS");
    Appearance own;
    own.enabled = true;
    character_appearance::set_active(own);
    shop_catalog::active_glove = "glove_navy_04";
    shop_catalog::activate_gear({{"arm_sleeve", "sleeve_navy"}, {"cleats", "cleats_mid"}, {"wristwear", "wrist_long"}},
                                {});
    // Visibility is kept apart because Seen leaves it out. The nodes are the keys, so a piece that
    // stays behind is noticed as well, even if it is hidden.
    const auto visible = [&] {
        std::map<const Node*, bool> all;
        for (const MeshInstance* mesh : model->all<MeshInstance>()) all[mesh] = mesh->visible;
        return all;
    };
    // The number goes on before the first look is taken, so it is part of what must come back.
    shirt_number::wear(model, shirt_number::of(false, 0));
    // The shop's glove and gear are already chosen here but not yet on the body; they go on with
    // the "custom:" build below.
    const auto home = seen(*model);
    const auto shown = visible();
    // The user's clothes replace the opponent's first, then the "custom:" build brings his own
    // look and gear. The result is returned so that two such visits can be compared.
    const auto to_user = [&] {
        team_appearance::apply(model, false);
        character_shape::apply(model, "custom:normal");
        return seen(*model);
    };
    const auto opponent = [&] {
        team_appearance::apply(model, true);
        character_shape::apply(model, "normal");
    };
    opponent();
    const auto first = to_user();
    EXPECT_TRUE(first != home);
    // The choice has to be back at the default before the common build goes on, or the shop's
    // glove would still be wanted on the body.
    shop_catalog::active_glove = "default";
    character_shape::apply(model, "normal");
    EXPECT_TRUE(seen(*model) == home);
    EXPECT_TRUE(visible() == shown);
    opponent();
    shop_catalog::active_glove = "glove_navy_04";
    const auto again = to_user();
    // Compared by address, so the second visit must find the same meshes and materials again and
    // not make equal ones.
    for (const auto& [name, one] : first) {
        EXPECT_TRUE(again.contains(name) && again.at(name) == one) << name;
    }
    shop_catalog::active_glove = "default";
    shop_catalog::activate_gear(shop_catalog::default_gear(), {});
    character_appearance::set_active({});
}

TEST(Looks, TheNavyLeatherCoversABoughtGloveToo) {
    Dressed body;
    Node* model = body.model.get();
    Appearance own;
    own.enabled = true;
    // For each glove the plain look is taken first and the navy one second. The mesh must be the
    // same in both, so the navy skin may change the leather but not the glove's form.
    for (const char* glove : {"default", "glove_navy_04", "kesto"}) {
        shop_catalog::active_glove = glove;
        shop_catalog::apply_glove(model);
        character_appearance::set_active(own);
        character_appearance::apply(model, own);
        const Seen plain = seen(*model).at("Glove_Left");
        character_appearance::set_active(own, character_appearance::NAVY_SKIN);
        character_appearance::apply(model, own);
        const Seen navy = seen(*model).at("Glove_Left");
        EXPECT_EQ(navy.mesh, plain.mesh) << glove;
        EXPECT_NE(navy.materials, plain.materials) << glove;
    }
    shop_catalog::active_glove = "default";
    character_appearance::set_active({});
}

TEST(Looks, OfOneFileShareTheirMaterials) {
    Dressed one, other;
    // Two bodies made separately are equal here only if they use the same mesh, skin and material
    // objects. The same must hold for the opponent's cloth.
    EXPECT_EQ(seen(*one.model), seen(*other.model));
    team_appearance::apply(one.model.get(), true);
    team_appearance::apply(other.model.get(), true);
    EXPECT_EQ(seen(*one.model), seen(*other.model));
    const auto umpire = [] {
        auto model = models::instance("assets/zentrofal/Umpire_Game.glb");
        player_materials::apply(*model);
        return model;
    };
    // Both umpires live until the whole comparison is over, so an equal address cannot come from
    // memory that was freed and used again.
    EXPECT_EQ(seen(*umpire()), seen(*umpire()));
}

TEST(Looks, EachPartHasItsCloth) {
    Dressed body;
    // The table holds two different moments: the shader of each part as first prepared, and the
    // name of its material after the opponent's colours have gone on. The order of the two loops
    // below matters for that reason.
    const struct {
        const char *mesh, *shader, *red;
    } parts[] = {{"Body", "skin", "Skin_warm"},
                 {"Uniform_Shirt", "garment", "Opponent_jersey"},
                 {"Uniform_Pants", "garment", "Uniform_cloth"},
                 {"Uniform_ShirtDetail", "standard", "Opponent_jersey"},
                 {"Sleeve_Trim", "player_surface", "Opponent_trim"},
                 {"Belt", "standard", "Opponent_undershirt"},
                 {"Hair", "hair", "Hair_dark"},
                 {"Head_Cap", "standard", "Opponent_cap"},
                 {"Cleat_Pair", "standard", "Opponent_cleats"},
                 {"Glove_Left", "standard", "body"}};
    for (const auto& part : parts) EXPECT_EQ(body.shader(part.mesh), part.shader) << part.mesh;
    team_appearance::apply(body.model.get(), true);
    for (const auto& part : parts) EXPECT_EQ(body.worn(part.mesh), part.red) << part.mesh;
    // The cap changes its kind of material with the team and not just its colour: it was standard
    // before.
    EXPECT_EQ(body.shader("Head_Cap"), "team_fabric");
}

TEST(Looks, FirstPersonArmsGetTheirOwnTwins) {
    files::set_resource_root(checkout::folder());
    const auto arms = models::instance("assets/player/fp_arms.glb");
    // The second argument asks for the first-person materials. The two parts that must not be
    // found below are ones this view has no use for.
    player_materials::apply(*arms, true);
    const auto material = [&](const char* mesh) { return arms->find_first<MeshInstance>(mesh)->active_material(0); };
    EXPECT_EQ(dynamic_cast<ShaderMaterial&>(*material("FP_Skin")).shader, "fp_skin");
    EXPECT_EQ(dynamic_cast<ShaderMaterial&>(*material("FP_Sleeves")).shader, "fp_garment");
    EXPECT_FALSE(material("Glove_Left")->receives_shadows);
    EXPECT_EQ(arms->find("NaturalNeck"), nullptr);
    EXPECT_EQ(arms->find("Cleat_Detail"), nullptr);
}

TEST(Looks, KeepTheDetailTheyAreShownWith) {
    Dressed body;
    auto& shirt = const_cast<MeshInstance&>(body.mesh("Uniform_Shirt"));
    const auto full = shirt.mesh;
    mesh_lod::lighten(shirt, 0.12);
    const auto light = shirt.mesh;
    // If the lighter mesh were the full one, the counts below could not tell them apart.
    ASSERT_NE(light, full);
    character_shape::apply(body.model.get(), "thin");
    // The thin build makes a new mesh, so the detail is compared by the number of indices: the
    // shown mesh must stay light while the full one behind it keeps all its triangles.
    EXPECT_EQ(shirt.mesh->surfaces[0].indices.size(), light->surfaces[0].indices.size());
    EXPECT_EQ(mesh_lod::full_mesh(shirt)->surfaces[0].indices.size(), full->surfaces[0].indices.size());
    character_shape::apply(body.model.get(), "normal");
    // Back in the common build it must be the earlier light mesh itself, not a copy; asking for
    // full detail then brings back the first mesh.
    EXPECT_EQ(shirt.mesh, light);
    mesh_lod::lighten(shirt, 1);
    EXPECT_EQ(shirt.mesh, full);
}

TEST(OtherBodies, GoAsTheyCame) {
    // Each kind comes with the vertical scale its model must have.
    for (const auto& [kind, height] : {std::pair("female", 1.0f), {"photo_174_90", 0.951568498f}}) {
        Dressed body;
        Node3D* model = body.model.get();
        zentrofal_equipment::set_glove(model, "P");
        const auto home = seen(*model);
        team_appearance::apply(model, true);
        const auto away = seen(*model);
        for (int time = 0; time < 2; ++time) {  // the second changes nothing
            character_shape::apply(model, kind);
            for (const auto& [name, one] : seen(*model)) {
                // The glove and the bat keep their meshes while every other part must get a new
                // one. Comparing with stays demands both: a part that should change and does not
                // fails as well.
                const bool stays = name == "Glove_Left" || name == "FungoBat";
                EXPECT_EQ(one.mesh == away.at(name).mesh, stays) << kind << " " << name;
            }
            // The other body must come dressed in the team's cloth, as it is put on while the
            // opponent's colours are in force.
            EXPECT_EQ(body.worn("Uniform_Shirt"), "Opponent_jersey");
            EXPECT_EQ(body.shader("Head_Cap"), "team_fabric");
            EXPECT_NEAR(model->scale().y, height, 1e-6f);
        }
        character_shape::apply(model, "thin");
        // The scale belongs to the other body, so a build of the common man must undo it.
        EXPECT_EQ(model->scale(), Vec3(1.0f));
        character_shape::apply(model, "normal");
        // Two steps back: the common build returns the body as the opponent had it, and only then
        // does taking the team off give the first look.
        EXPECT_TRUE(seen(*model) == away);
        team_appearance::apply(model, false);
        EXPECT_TRUE(seen(*model) == home);
    }
}

TEST(OtherBodies, ShowPartsApartOnTheSturdyManAlone) {
    Dressed body;
    auto& belt = const_cast<MeshInstance&>(body.mesh("Belt"));
    // Marked by hand so that the belt counts as such a part, whatever its file says.
    belt.marks.set("kov_obsolete", true);  // the common player's clothes have it in them
    // The order covers going to that body from the start and from the common one, and leaving it
    // both for the common one and straight for another body.
    for (const char* kind : {"photo_174_90", "normal", "photo_174_90", "female"}) {
        character_shape::apply(body.model.get(), kind);
        EXPECT_EQ(belt.visible, std::string_view(kind) == "photo_174_90") << kind;
    }
}

TEST(OtherBodies, AreNotThereWithoutTheirFiles) {
    Dressed body;
    character_shape::apply(body.model.get(), "normal");
    const auto common = seen(*body.model);
    const TemporaryFolder empty;
    // The player is loaded before this, so only the files of the other bodies are out of reach.
    // The root is shared by all tests, which is why it is set back at the end.
    files::set_resource_root(empty.path);
    for (const char* kind : {"female", "photo_174_90"}) {
        character_shape::apply(body.model.get(), kind);
        // Without the files the request must leave the common look as it is, and not a
        // half-changed body or a changed scale.
        EXPECT_TRUE(seen(*body.model) == common) << kind;
        EXPECT_EQ(body.model->scale(), Vec3(1.0f));
    }
    files::set_resource_root(checkout::folder());
}

TEST(OtherBodies, AreCutForTheirOwnEyes) {
    files::set_resource_root(checkout::folder());
    Tree tree;
    Node* const actors[] = {&tree.root().make<Player>("Fielder"), &tree.root().make<FpRunner>("Runner"),
                            &tree.root().make<BatterActor>("Batter")};
    int copies = 0;
    for (Node* actor : actors) {
        character_shape::apply(actor, "normal");
        const auto before = seen(*actor);
        character_shape::apply(actor, "female");
        for (const MeshInstance* part : actor->all<MeshInstance>()) {
            const std::string& name = part->name;
            // A part whose shown part is itself is no copy, and the runner's shadow is left out as
            // well. What remains are the copies cut for a first-person view.
            if (look_layers::shown_part(name) == name || name.ends_with("_RunnerShadow")) continue;
            ++copies;
            EXPECT_NE(part->mesh.get(), before.at(name).mesh) << name;
            for (const Vec3& at : part->mesh->surfaces[0].positions) {
                // Copies for the batter's view must be clear of the middle of the body by more
                // than 0.14 on either side; all the others must end below 1.62.
                if (name.ends_with("_BatFP")) ASSERT_GT(std::abs(at.x), 0.14f) << name;  // arms alone
                else ASSERT_LT(at.y, 1.62f) << name;                                     // no face before the eye
            }
        }
        character_shape::apply(actor, "normal");
        EXPECT_TRUE(seen(*actor) == before);
    }
    // Thirteen copies over the three actors. Without this count a loop that skipped every part
    // would pass unnoticed.
    EXPECT_EQ(copies, 4 + 5 + 4);
}

TEST(CharacterShape, MovesTrunkAndLegsOnly) {
    const Vec3 trunk(0.1f, 1.1f, 0.1f);
    // Stocky moves the trunk vertex from x 0.1 to 0.132, that is by 32 percent, and thin to 0.081,
    // by 19 percent less; the depth changes too, the height does not. The "custom:" prefix makes
    // no difference to the shape, pitcher has none of its own, and feet, shins and arms stay as
    // they are.
    const struct {
        const char *kind, *bone;
        Vec3 at, moved;
    } cases[] = {
        {"stocky", "Spine", trunk, {0.132f, 1.1f, 0.1408f}}, {"thin", "Chest", trunk, {0.081f, 1.1f, 0.08555f}},
        {"custom:thin", "Pelvis", trunk, {0.081f, 1.1f, 0.08555f}}, {"pitcher", "Spine", trunk, trunk},
        {"stocky", "Foot.L", {0.2f, 0.7f, 0}, {0.2f, 0.7f, 0}}, {"stocky", "Shin.L", {0.2f, 0.2f, 0}, {0.2f, 0.2f, 0}},
        {"thin", "UpperArm.R", trunk, trunk},
    };
    for (const auto& [kind, bone, at, moved] : cases) {
        EXPECT_LT(glm::distance(shaped(kind, bone, at), moved), 2e-5f) << kind << " " << bone;
    }
    // About the leg's own axis.
    const Vec3 thigh(0.2f, 0.7f, 0.08f), wide = shaped("stocky", "Thigh.L", thigh),
                                         slim = shaped("thin", "Thigh.L", thigh);
    EXPECT_GT(wide.x, thigh.x);
    EXPECT_LT(slim.x, thigh.x);
    // Both builds scale the distance from the leg's axis, so the ratio of the two shifts does not
    // depend on where the axis lies. A vertex 0.1 out moves by 0.029 one way and 0.018 the other,
    // a ratio of about -1.61.
    EXPECT_NEAR((wide.x - thigh.x) / (slim.x - thigh.x), -0.29 / 0.18, 1e-3);
}

TEST(CharacterShape, HoldsTheArmsBesideAWideTrunk) {
    Dressed body;
    Skeleton& skeleton = *body.skeleton;
    ASSERT_TRUE(body.animation->play("Idle"));
    // A fixed moment of the animation, so that the places read before and after differ only by the
    // build.
    body.animation->seek(0.4);
    const int elbow = skeleton.find_bone("Forearm.L"), foot = skeleton.find_bone("Foot.L");
    const Vec3 posed = skeleton.drawn_pose(elbow).origin, standing = skeleton.drawn_pose(foot).origin;
    character_shape::apply(body.model.get(), "stocky");
    // The arm is moved outward in the drawn pose alone. The global pose must stay equal to the
    // last bit, or a wider man would play differently from a thin one.
    EXPECT_GT(skeleton.drawn_pose(elbow).origin.x, posed.x + 0.02f);
    EXPECT_EQ(skeleton.drawn_pose(foot).origin, standing);
    EXPECT_EQ(skeleton.global_pose(elbow).origin, posed);  // what the game reads
    character_shape::apply(body.model.get(), "normal");
    EXPECT_EQ(skeleton.drawn_pose(elbow).origin, posed);
}

TEST(NaturalNeck, IsDrawnShorterAndNeverAddsUp) {
    Dressed body;
    Skeleton& skeleton = *body.skeleton;
    const int head = skeleton.find_bone("Head"), neck = skeleton.find_bone("Neck");
    const float posed = glm::distance(skeleton.global_pose(head).origin, skeleton.global_pose(neck).origin);
    for (int frame = 0; frame < 3; ++frame) {
        // Sets the rotation it already has, which touches the pose in each round as an animation
        // would. If the shortening worked on its own last result, the second round would come out
        // shorter than the first.
        skeleton.set_pose_rotation(neck, skeleton.pose(neck).rotation);
        const float drawn = glm::distance(skeleton.drawn_pose(head).origin, skeleton.drawn_pose(neck).origin);
        // The neck loses 0.055 or 52 percent of its length, whichever is less. At a length of 0.1
        // that is 0.052; from about 0.106 on it is 0.055.
        EXPECT_NEAR(posed - drawn, std::min(0.055f, 0.52f * posed), 1e-5f);
    }
    // Puts the head right on its parent, where the distance is zero and has no direction. Dividing
    // by it would give values that are not finite.
    skeleton.set_pose_position(head, Vec3(0.0f));
    EXPECT_TRUE(is_finite(skeleton.drawn_pose(head).origin));
}
