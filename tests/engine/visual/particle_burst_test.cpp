/*
 * Runs one burst through a tree frame by frame: nothing shows before restart, the particles then
 * keep their place in the world while their node moves, and they are gone once their time is over
 * or stop is called.
 */
#include "engine/visual/particle_burst.h"

#include <gtest/gtest.h>

#include "engine/scene/tree.h"

using namespace engine;

TEST(ParticleBurst, FliesOffFadesAndStaysWhereItWasBorn) {
    Tree tree;
    ParticleBurst& dust = tree.root().make<ParticleBurst>("Dust");
    dust.mesh = Mesh::of(shapes::upright_quad(0.2f, 0.2f));
    dust.gravity = {0, -0.35f, 0};
    dust.set_position({5, 0, 0});
    tree.frame(0.1);
    EXPECT_TRUE(dust.instances().empty());

    dust.restart();
    tree.frame(0.3);
    ASSERT_EQ(dust.instances().size(), 12u);
    dust.set_position({50, 0, 0});
    tree.frame(0.1);
    for (const MultiMesh::Instance& particle : dust.instances()) {
        // The node has moved 45 units since the birth, and instances are relative to it, so they
        // are brought back to the world before they are compared.
        const Vec3 place = dust.to_world(particle.transform.origin);
        EXPECT_LT(glm::length(place - Vec3(5, 0, 0)), 0.3f);
        EXPECT_GT(place.y, 0);
        EXPECT_LT(particle.color.w, 0.5f);
    }
    tree.frame(0.3);
    EXPECT_FALSE(dust.active());
    EXPECT_TRUE(dust.instances().empty());

    dust.restart();
    dust.stop();
    tree.frame(0.1);
    EXPECT_TRUE(dust.instances().empty());
}
