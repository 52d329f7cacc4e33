/*
 * Models are read from .glb bytes, some put together here in memory and some from a real player
 * file. The small ones start from one sound triangle of which a test replaces a part, so each case
 * differs from a working file in one place. The player file shows skeleton, skin, clips and
 * tangents working together. Reading gives a tree of nodes, or null and a line in the log when the
 * file is damaged.
 */
#include "engine/visual/model.h"

#include <gtest/gtest.h>

#include <cstring>
#include <set>

#include "engine/core/log.h"
#include "support/checkout.h"

using namespace engine;

namespace {

constexpr const char* FIELDER = "assets/player/fielder.glb";

// A .glb of its text and the numbers behind it.
Bytes glb(std::string text, const std::vector<float>& numbers) {
    while (text.size() % 4) text += ' ';
    Bytes file;
    const auto add = [&](uint32_t value) {
        // Appends the four bytes as they lie in memory.
        file.insert(file.end(), reinterpret_cast<uint8_t*>(&value), reinterpret_cast<uint8_t*>(&value) + 4);
    };
    const uint32_t data = uint32_t(numbers.size() * 4);
    // The total counts seven numbers of four bytes, five here and two before the data: 28. The
    // text was filled up to a multiple of four first, so its length here includes the spaces.
    add(0x46546c67), add(2), add(uint32_t(28 + text.size()) + data), add(uint32_t(text.size())), add(0x4e4f534a);
    file.insert(file.end(), text.begin(), text.end());
    add(data), add(0x004e4942);
    file.resize(file.size() + data);
    // An empty vector may have a null pointer, which memcpy must not be given even for no bytes.
    if (data) std::memcpy(file.data() + file.size() - data, numbers.data(), data);
    return file;
}

// One triangle under two nodes; `nodes`, `accessor` and `view` replace the sound parts.
Bytes triangle(const char* nodes = R"({"name":"Shin.L","children":[1]},{"name":"Pad","mesh":0,"translation":[0,1,0]})",
               const char* accessor = R"("count":3,"type":"VEC3","componentType":5126)",
               const char* view = R"("byteLength":36)", const char* extra = "") {
    // The sound file holds 3 corners of 3 floats, 36 bytes, in view 0. View 1 reaches far beyond
    // them, which does no harm until a picture refers to it. The primitive names material 0, which
    // the text lists only if `extra` brings it.
    const std::string text =
        std::string(R"({"asset":{"version":"2.0"},"scene":0,"scenes":[{"nodes":[0]}],"nodes":[)") + nodes +
        R"(],"meshes":[{"name":"M","primitives":[{"attributes":{"POSITION":0},"material":0}]}],)" +
        R"("accessors":[{"bufferView":0,)" +
        accessor + R"(}],"bufferViews":[{"buffer":0,)" + view +
        R"(},{"buffer":0,"byteOffset":30,"byteLength":4000000}],"buffers":[{"byteLength":36}])" + extra + "}";
    // Counter-clockwise as seen from +z, so normals made from it are (0, 0, 1).
    return glb(text, {0, 0, 0, 1, 0, 0, 0, 1, 0});
}

// Paths are found from the checkout's folder, and forget_all() runs after each test, failed or
// not, so that loaded models do not carry over.
struct Models : testing::Test {
    Models() { files::set_resource_root(checkout::folder()); }
    ~Models() override { models::forget_all(); }
};

TEST_F(Models, KeepNamesPlacesAndFamily) {
    // The default nodes: Pad hangs under Shin.L, and the dot in that name has to survive.
    const auto model = models::read(triangle(), "small.glb");
    ASSERT_TRUE(model);
    const Node* shin = model->find_child("Shin.L");
    ASSERT_TRUE(shin);
    const auto* pad = dynamic_cast<const MeshInstance*>(shin->find_child("Pad"));
    ASSERT_TRUE(pad);
    EXPECT_EQ(pad->position(), Vec3(0, 1, 0));
    EXPECT_EQ(pad->mesh->surfaces[0].normals[0], Vec3(0, 0, 1));  // made: the file has none
}

TEST_F(Models, WhatAFileHidesWaitsForWhoAsks) {
    // Only a plain false hides a node. An empty extension or a value of the wrong type counts as
    // visible and does not make the file fail.
    const std::pair<const char*, bool> cases[] = {{"", true},
                                                  {R"(,"extensions":{"KHR_node_visibility":{"visible":false}})", false},
                                                  {R"(,"extensions":{"KHR_node_visibility":{"visible":true}})", true},
                                                  {R"(,"extensions":{"KHR_node_visibility":{"visible":"no"}})", true},
                                                  {R"(,"extensions":{"KHR_node_visibility":{}})", true}};
    for (const auto& [says, shown] : cases) {
        const auto model = models::read(triangle((std::string(R"({"name":"Pad","mesh":0)") + says + "}").c_str()), "");
        ASSERT_TRUE(model) << says;
        EXPECT_EQ(model->find_first<MeshInstance>("Pad")->visible, shown) << says;
    }
    const auto fielder = models::instance(FIELDER);
    // A set, so the order of the parts in the file does not matter; a part that is hidden
    // unexpectedly fails as well as one that is missing.
    std::set<std::string> spare;
    for (const MeshInstance* part : fielder->all<MeshInstance>()) {
        if (!part->visible) spare.insert(part->name);
    }
    EXPECT_EQ(spare, (std::set<std::string>{"FungoBat", "Hand_Left"}));
}

TEST_F(Models, DamagedFilesGiveNothingAndOneLine) {
    const Bytes whole = triangle();
    // Each entry breaks one rule. Four entries of 12 bytes need 48 where 36 are present; a view of
    // 36 bytes from offset 12 also ends at 48. The endless list would need some 51 gigabytes, so
    // its count must be held against the data before memory is taken for it. The ring and the
    // shared child would make a walk through the tree endless or give a node two parents.
    const std::pair<const char*, Bytes> cases[] = {
        {"empty", {}},
        {"cut off", Bytes(whole.begin(), whole.end() - 20)},
        {"no text", glb("{", {})},
        {"a ring of nodes", triangle(R"({"children":[1]},{"children":[0]})")},
        {"two parents", triangle(R"({"children":[2]},{"children":[2]},{"mesh":0})")},
        {"a child that is not there", triangle(R"({"children":[7]})")},
        {"a mesh that is not there", triangle(R"({"mesh":7})")},
        {"more entries than data", triangle(R"({"mesh":0})", R"("count":4,"type":"VEC3","componentType":5126)")},
        {"entries of another kind", triangle(R"({"mesh":0})", R"("count":3,"type":"VEC2","componentType":5126)")},
        {"an endless list", triangle(R"({"mesh":0})", R"("count":4294967295,"type":"VEC3","componentType":5126)")},
        {"a view beyond its buffer", triangle(R"({"mesh":0})", R"("count":3,"type":"VEC3","componentType":5126)",
                                              R"("byteLength":36,"byteOffset":12)")},
        {"a picture beyond its buffer",
         triangle(
             R"({"mesh":0})", R"("count":3,"type":"VEC3","componentType":5126)", R"("byteLength":36)",
             R"(,"images":[{"bufferView":1,"mimeType":"image/png"}],"textures":[{"source":0}],)"
             R"("materials":[{"normalTexture":{"index":0}}])")},
        {"a skin without bones", triangle(R"({"mesh":0,"skin":0})", R"("count":3,"type":"VEC3","componentType":5126)",
                                          R"("byteLength":36)", R"(,"skins":[{"joints":[]}])")},
    };
    for (const auto& [what, file] : cases) {
        // New for each case, so the count covers this file alone: a silent failure and a second
        // message both fail.
        LogCapture log;
        EXPECT_EQ(models::read(file, "damaged.glb"), nullptr) << what;
        EXPECT_EQ(log.lines.size(), 1u) << what;
    }
}

TEST_F(Models, PlayersStandOnOneSkeletonWithTheirClips) {
    const auto fielder = models::instance(FIELDER);
    ASSERT_TRUE(fielder);
    const Skeleton* skeleton = fielder->find_first<Skeleton>();
    ASSERT_TRUE(skeleton);
    EXPECT_EQ(skeleton->find_bone("Pelvis"), 0);
    EXPECT_GT(skeleton->find_bone("PalmLong.L"), 0);
    const MeshInstance* body = fielder->find_first<MeshInstance>("Body");
    ASSERT_TRUE(body);
    EXPECT_EQ(body->parent(), skeleton);
    // The body sits directly on the skeleton without a transform of its own, so bones and vertices
    // share one space.
    EXPECT_EQ(body->transform(), Transform());
    ASSERT_TRUE(body->skin);
    // One skeleton bone for each bind of the skin, in the same order.
    const std::vector<int>& bones = body->bound_bones();
    for (size_t i = 0; i < bones.size(); ++i) {
        // Checked first, because the index is used to read from the skeleton right below.
        ASSERT_GE(bones[i], 0);
        EXPECT_EQ(skeleton->bone_name(bones[i]), body->skin->binds[i].bone);
        // At rest every skin matrix is the identity.
        const Transform rest = skeleton->global_rest(bones[i]) * body->skin->binds[i].inverse_rest;
        // Only the origin is compared, with a millesimal tolerance for rounding in the product.
        EXPECT_LT(glm::length(rest.origin), 1e-3f) << body->skin->binds[i].bone;
    }
    AnimationPlayer* player = fielder->find_first<AnimationPlayer>();
    ASSERT_TRUE(player);
    ASSERT_TRUE(player->play("Run"));
    EXPECT_GT(player->current_length(), 0.2);
    // seek() has to pose the skeleton at once: no frame passes before the hand is read. The middle
    // of the clip is used because its start may lie near the rest pose.
    player->seek(player->current_length() / 2);
    EXPECT_NE(skeleton->global_pose(skeleton->find_bone("Hand.R")).origin,
              skeleton->global_rest(skeleton->find_bone("Hand.R")).origin);
    // The posed body stays within the bounds that it is culled by.
    EXPECT_GT(body->world_bounds().high.y, 1.7f);
}

TEST_F(Models, CopiesShareMeshesButNotPoses) {
    const auto one = models::instance(FIELDER), two = models::instance(FIELDER);
    ASSERT_TRUE(one && two);
    Skeleton* posed = one->find_first<Skeleton>();
    // Pose and mark are changed before duplicate() and after both instances were made: the
    // duplicate must carry them, while the second instance stays at rest.
    posed->set_pose_position(0, {0, 5, 0});
    one->marks.set("character_id", std::string("kim"));
    const auto three = models::duplicate(*one);
    EXPECT_EQ(two->find_first<Skeleton>()->pose(0).position, posed->rest(0).origin);
    EXPECT_EQ(three->find_first<Skeleton>()->pose(0).position, Vec3(0, 5, 0));
    EXPECT_EQ(three->marks.get<std::string>("character_id"), "kim");
    // The same pointer, not just equal contents: geometry is held once for all copies.
    EXPECT_EQ(three->find_first<MeshInstance>("Body")->mesh, two->find_first<MeshInstance>("Body")->mesh);
    // The links inside a copy must lead to its own skeleton; one still tied to the original would
    // move with the wrong player.
    EXPECT_EQ(three->find_first<MeshInstance>("Body")->skeleton(), three->find_first<Skeleton>());
    EXPECT_EQ(three->find_first<AnimationPlayer>()->skeleton(), three->find_first<Skeleton>());
}

// The light on a normal map falls from the side that its author saw.
TEST_F(Models, MadeTangentsAgreeWithTheFilesOwn) {
    const auto fielder = models::instance(FIELDER);
    ASSERT_TRUE(fielder);
    size_t agree = 0, all = 0;
    for (const MeshInstance* instance : fielder->all<MeshInstance>()) {
        // Taken by value: generate_tangents() writes into the surface, and the mesh is shared by
        // all instances.
        for (Surface surface : instance->mesh->surfaces) {
            const auto* material = dynamic_cast<const StandardMaterial*>(surface.material.get());
            if (!material || !material->normal_texture) continue;
            // Kept before the next line replaces them.
            const std::vector<Vec4> stored = surface.tangents;
            surface.generate_tangents();
            for (size_t i = 0; i < stored.size(); ++i) {
                ++all;
                // A vertex agrees when the sign in w, which sets the direction of the bitangent,
                // is equal and the tangents lie within about 37 degrees, whose cosine is 0.8.
                agree +=
                    stored[i].w == surface.tangents[i].w && glm::dot(Vec3(stored[i]), Vec3(surface.tangents[i])) > 0.8f;
            }
        }
    }
    // Without this a model that has no normal maps would leave nothing to compare, and the share
    // below would be 0 / 0.
    EXPECT_GT(all, 1000u);
    // A share and not all, since two ways of averaging tangents may differ at seams.
    EXPECT_GT(double(agree) / double(all), 0.75);
}

}  // namespace
