#include "scripts/practice/batting.h"

#include <gtest/gtest.h>

#include "engine/io/files.h"
#include "engine/scene/tree.h"

using namespace engine;

namespace {

struct Plate : testing::Test {
    Tree tree;
    Batting* rig;
    Plate() {
        files::set_resource_root(SOURCE_DIR);
        rig = &tree.root().make<Batting>("Batting");
        rig->start();
    }
};

}  // namespace

TEST_F(Plate, EndsEveryPitchOfAThousand) {
    Random random(7);
    int balls = 0, strikes = 0, missed = 0, hits = 0, touched = 0, caught = 0;
    rig->pitch_resolved.connect([&](const Batting::Result& r) {
        caught += r.caught;
        if (r.kind == Batting::Result::Kind::ball) ++balls;
        if (r.kind == Batting::Result::Kind::called_strike) ++strikes;
        if (r.kind == Batting::Result::Kind::swinging_strike) ++missed;
    });
    rig->ball_struck.connect([&](const Batting::Struck&) { ++hits; });
    rig->body_pitch_contact.connect([&](const Batting::Touched&) { ++touched; });
    for (int i = 0; i < 1000; ++i) {
        if (i % 9 == 0) rig->next_batter({.right = random.uniform() < 0.65, .timed = false});
        rig->ready();
        ASSERT_TRUE(rig->throw_pitch({int(random.integer(0, 14)), {random.range(-0.4, 0.4), random.range(0.4, 1.4)}, 0.9}));
        const double swing_at = random.uniform() < 0.5 ? random.range(1.8, 2.0) : 99;
        int steps = 0;
        while (rig->phase != Batting::Phase::result && rig->phase != Batting::Phase::batted) {
            if (rig->clock > swing_at) rig->aim = DVec2(rig->pitch.arrival), rig->swing();
            rig->advance(1.0 / 60);
            ASSERT_TRUE(is_finite(rig->ball->world_position()));
            ASSERT_LT(++steps, 400);
        }
    }
    printf("balls %d strikes %d missed %d hits %d touched %d caught %d\n", balls, strikes, missed, hits, touched, caught);
}
