// Other measures of body and face: the same however they are worked out, whole at their limits, gone without a trace.
#include <algorithm>
#include <future>
#include <set>
#include <span>

#include "game/characters/player_body.h"
#include "scripts/players/character_shape.h"
#include "scripts/players/look_layers.h"
#include "scripts/players/player_materials.h"

using namespace engine;
using character_appearance::Measures;

namespace {

Measures all(double value) {
    Measures measures;
    measures.fill(value);
    return measures;
}

// Adds to one list for the whole model; the results of build line up with it by index. A mesh that
// the measures leave alone need not add a job.
std::vector<body_sculpt::Job> jobs_of(const Node& model, const Measures& measures) {
    std::vector<body_sculpt::Job> jobs;
    for (const MeshInstance* mesh : model.all<MeshInstance>()) prepare(jobs, body_sculpt::part(*mesh), measures);
    return jobs;
}

// Compares raw bytes and not numbers, so even the last rounding bit or the sign of a zero counts
// as a difference. Lists of unequal length are unequal.
template <class T> bool same_bytes(const std::vector<T>& a, const std::vector<T>& b) {
    return std::ranges::equal(std::as_bytes(std::span(a)), std::as_bytes(std::span(b)));
}

// The size assertions must come before the indexing, which could otherwise run past the shorter
// list. When one fails it ends this function, not the test that called it.
void expect_equal(const std::vector<body_sculpt::Surfaces>& a, const std::vector<body_sculpt::Surfaces>& b) {
    ASSERT_EQ(a.size(), b.size());
    for (size_t mesh = 0; mesh < a.size(); ++mesh) {
        ASSERT_EQ(a[mesh].size(), b[mesh].size());
        for (size_t i = 0; i < a[mesh].size(); ++i) {
            EXPECT_TRUE(same_bytes(a[mesh][i].positions, b[mesh][i].positions));
            EXPECT_TRUE(same_bytes(a[mesh][i].normals, b[mesh][i].normals));
            EXPECT_TRUE(same_bytes(a[mesh][i].tangents, b[mesh][i].tangents));
        }
    }
}

// Takes the normal of each triangle from the old and the new positions with the same three
// indices, so both surfaces must number their vertices alike. A dot product below zero means the
// triangle now faces the other way; one squeezed to no area gives zero and is not counted.
size_t turned_inside_out(const Surface& before, const Surface& now) {  // triangles
    size_t turned = 0;
    for (size_t t = 0; t + 2 < now.indices.size(); t += 3) {
        const uint32_t* corner = &now.indices[t];
        const auto facing = [&](const std::vector<Vec3>& at) {
            return glm::cross(at[corner[1]] - at[corner[0]], at[corner[2]] - at[corner[0]]);
        };
        turned += glm::dot(facing(before.positions), facing(now.positions)) < 0;
    }
    return turned;
}

}  // namespace

TEST(BodySculpt, ThreadSlicesAndAtOnceGiveTheSame) {
    PlayerBody body;
    const auto jobs = jobs_of(*body.model, all(0.7)), other = jobs_of(*body.model, all(-1));
    ASSERT_GT(jobs.size(), 12u);
    auto beside = std::async(std::launch::async, [&] { return body_sculpt::build(jobs); });
    body_sculpt::Slices slices(jobs), others(other);  // two looks in turns do not mix
    int steps = 0;
    // Zero makes each step end after a small piece of work, so the two looks change places often.
    // The loop stops with slices; others may still have work left and is finished further down.
    for (bool done = false; !done; ++steps) {
        done = slices.step(0);
        others.step(0);
    }
    EXPECT_GT(steps, 300);
    const auto at_once = body_sculpt::build(jobs);
    expect_equal(at_once, slices.done);
    expect_equal(at_once, beside.get());
    while (!others.step()) {}
    expect_equal(body_sculpt::build(other), others.done);
}

// Whatever is asked for together: no seam opens, no triangle turns inside out, nothing leaves a man's reach.
TEST(BodySculpt, HoldsTogetherAtItsLimits) {
    PlayerBody body;
    std::vector<Measures> limits = {all(1), all(-1)};
    for (size_t i = 0; i < Measures{}.size(); ++i) {
        for (const double end : {-1.0, 1.0}) {
            // Each measure gives four cases: alone at either end with the rest at their defaults,
            // and at either end with all the rest at the opposite one. Together with the first two
            // that makes 2 + 4n cases for n measures.
            limits.emplace_back()[i] = end;
            Measures& others = limits.emplace_back(all(-end));
            others[i] = end;
        }
    }
    for (const Measures& measures : limits) {
        const auto jobs = jobs_of(*body.model, measures);
        const auto done = body_sculpt::build(jobs);
        size_t turned = 0, triangles = 0;
        for (size_t mesh = 0; mesh < jobs.size(); ++mesh) {
            for (size_t i = 0; i < done[mesh].size(); ++i) {
                const Surface &before = jobs[mesh].surfaces[i], &now = done[mesh][i];
                // Vertices that shared an exact place before the change are the sides of a seam.
                // The first one met sets the new place for that key, and later ones must land
                // within 0.0015 of it. The map starts empty for each surface.
                std::map<std::array<float, 3>, Vec3> places;
                for (size_t v = 0; v < now.positions.size(); ++v) {
                    const Vec3 &was = before.positions[v], &is = now.positions[v];
                    ASSERT_TRUE(is_finite(is) && is_finite(now.normals[v]));
                    ASSERT_LT(glm::distance(was, is), 0.12f);
                    const Vec3& first = places.try_emplace({was.x, was.y, was.z}, is).first->second;
                    ASSERT_LT(glm::distance(first, is), 0.0015f) << jobs[mesh].mesh->name;
                }
                turned += turned_inside_out(before, now);
                triangles += now.triangle_count();
            }
        }
        // Counted over the whole body: of 20000 triangles 19 may turn, but not 20.
        EXPECT_LT(double(turned), 0.001 * double(triangles));
    }
}

TEST(CharacterShape, FoldsNoShirtUnderTheArms) {
    PlayerBody body;
    player_materials::apply(*body.model);
    const MeshInstance& shirt = *body.model->find_first<MeshInstance>("Uniform_Shirt");
    const auto normal = shirt.mesh;
    for (const char* kind : {"thin", "stocky", "five_tool", "power_slugger", "veteran_catcher"}) {
        character_shape::apply(body.model.get(), kind);
        // Without a new mesh the count below would compare a mesh with itself and find nothing
        // turned.
        ASSERT_NE(shirt.mesh, normal) << kind;
        EXPECT_LT(turned_inside_out(normal->surfaces[0], shirt.mesh->surfaces[0]), 20u) << kind;
    }
}

TEST(BodySculpt, LeavesNeutralMeshesAndOldLooksAsTheyWere) {
    PlayerBody body;
    player_materials::apply(*body.model);
    EXPECT_TRUE(jobs_of(*body.model, {}).empty());
    // Lists the addresses of meshes, skins and materials, so two equal lists mean the very same
    // objects and not merely similar ones.
    const auto shown = [&] {
        std::vector<const void*> all;
        for (const MeshInstance* mesh : body.model->all<MeshInstance>()) {
            all.insert(all.end(), {mesh->mesh.get(), mesh->skin.get()});
            for (size_t i = 0; i < mesh->mesh->surfaces.size(); ++i) all.push_back(mesh->active_material(int(i)).get());
        }
        return all;
    };
    character_shape::apply(body.model.get(), "normal");
    const auto before = shown();
    std::set<std::vector<const void*>> looks = {before};
    for (const char* kind : {"five_tool", "power_slugger", "veteran_catcher", "stocky"}) {
        character_shape::apply(body.model.get(), kind);
        EXPECT_TRUE(looks.insert(shown()).second) << kind;
    }
    // Whom nobody knows is the common player.
    for (const char* kind : {"normal", "", "nobody"}) {
        // Another build goes on first, so that the return is the work of the next call and not
        // left from the round before.
        character_shape::apply(body.model.get(), "veteran_catcher");
        character_shape::apply(body.model.get(), kind);
        EXPECT_TRUE(shown() == before) << kind;
    }
}
