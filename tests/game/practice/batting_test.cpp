// The whole plate without a picture: windup, flight, swing, contact, mitt; and what the batter does when he is hit.
#include "scripts/practice/batting.h"

#include <gtest/gtest.h>

#include "engine/io/files.h"
#include "engine/scene/tree.h"

using namespace engine;
using Phase = Batting::Phase;

namespace {

struct Plate : testing::Test {
    Tree tree;
    Batting* rig;
    std::optional<Batting::Struck> struck;
    std::optional<Batting::Result> result;
    std::optional<Batting::Touched> touched;

    Plate() {
        files::set_resource_root(SOURCE_DIR);
        rig = &tree.root().make<Batting>("Batting");
        rig->pitch_resolved.connect([this](const Batting::Result& now) { ++ends, result = now; });
        rig->ball_struck.connect([this](const Batting::Struck& now) { ++ends, struck = now; });
        rig->body_pitch_contact.connect([this](const Batting::Touched& now) { ++ends, touched = now; });
        rig->start();
    }
    int ends = 0;  // of this pitch
    // Until it is hit, touched, caught or past; swings so long before the ball is at the bat.
    void pitch(const ComputerPitcher::Order& order, double swing_before = 0, double dt = 1.0 / 60) {
        rig->ready();
        struck.reset(), result.reset(), touched.reset();
        ends = 0;
        ASSERT_TRUE(rig->throw_pitch(order));
        for (int i = 0; rig->phase != Phase::result && rig->phase != Phase::batted; ++i) {
            if (swing_before != 0 && rig->clock >= rig->pitch.arrival_clock - swing_before - 1e-9) rig->swing();
            rig->advance(dt);
            ASSERT_TRUE(is_finite(rig->ball->world_position()));
            ASSERT_LT(i * dt, 6) << "a pitch without an end";
        }
        ASSERT_EQ(ends, 1);
    }
};

}  // namespace

TEST_F(Plate, Spread) {
    Random random(3);
    for (const int difficulty : {0, 1, 2}) {
        int hits = 0, fair = 0, n = 0;
        std::array<std::array<double, 3>, 9> rows{};
        std::array<int, 9> count{};
        for (int i = 0; i < 700; ++i) {
            rig->difficulty = difficulty;
            if (i % 10 == 0) rig->next_batter({.right = true, .difficulty = difficulty});
            const DVec2 target(random.range(-0.25, 0.25), random.range(0.5, 1.25));
            const double off = random.range(-0.1, 0.1);
            pitch({0, target, 0.9}, 0.1333 - off);
            ++n;
            if (!struck) continue;
            ++hits;
            const DVec3 v = struck->velocity;
            fair += v.z < 0 && std::abs(v.x) < -v.z;
            const size_t row = size_t(clamp(int((rig->stroke.timing_error + 0.1125) / 0.025), 0, 8));
            ++count[row];
            rows[row][0] += glm::degrees(std::atan2(v.x, -v.z));
            rows[row][1] += struck->launch_angle;
            rows[row][2] += rig->exit_speed;
        }
        printf("difficulty %d: %d swings, %d hits, %d fair\n", difficulty, n, hits, fair);
        for (size_t r = 0; r < 9; ++r)
            if (count[r]) printf("  timing %+.3f  n %3d  spray %+6.1f  launch %5.1f  speed %5.1f\n", -0.1 + 0.025 * r, count[r], rows[r][0] / count[r], rows[r][1] / count[r], rows[r][2] / count[r]);
    }
}

TEST_F(Plate, Alike) {
    for (const bool timed : {true, false})
        for (const double before : {0.1, 0.1333, 0.16}) {
            for (const double rate : {30.0, 60.0, 120.0}) {
                rig->next_batter({.right = true, .timed = timed});
                rig->ready();
                struck.reset();
                rig->aim = {0.05, 0.9};
                rig->throw_pitch({0, {0.05, 0.9}, 0.9});
                for (int i = 0; rig->phase != Phase::result && rig->phase != Phase::batted; ++i) {
                    const double due = std::floor((rig->pitch.arrival_clock - before) * 30) / 30;
                    if (rig->clock >= due - 1e-9) rig->swing();
                    rig->advance(1 / rate);
                }
                while (rig->clock < 3 - 1e-9) rig->advance(1 / rate);
                if (struck) printf("timed %d before %.3f rate %3.0f: point %.6f %.6f %.6f v %.5f %.5f %.5f\n", timed, before, rate, struck->point.x, struck->point.y, struck->point.z, struck->velocity.x, struck->velocity.y, struck->velocity.z);
                else printf("timed %d before %.3f rate %3.0f missed\n", timed, before, rate);
            }
        }
}
