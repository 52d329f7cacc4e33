/*
 * Checks the shape of the parks and how players and balls behave at their walls. The chosen park
 * is state shared by the whole program: configure_stadium sets it, and the wall, roof and movement
 * queries then answer for that park. A test that names no park relies on "classic" being in force,
 * which is why the fixture puts it back. Walls are described by their distance from home plate in
 * a given direction, and most checks compare a position with that distance.
 */
#include "scripts/ball/stadium_definitions.h"

#include <cmath>
#include <fstream>

#include <gtest/gtest.h>

#include "scripts/ball/ball_physics.h"
#include "scripts/ball/field_boundary.h"
#include "tests/support/temporary_folder.h"

using engine::DVec3;

namespace {

// Zero degrees points from the plate to centre field, along negative z, and positive angles turn
// towards positive x. At 90 degrees the result is (1, 0, 0) times the distance, apart from
// rounding.
DVec3 at_angle(double degrees, double distance = 1.0) {
    const double a = degrees * engine::PI / 180.0;
    return DVec3(std::sin(a), 0.0, -std::cos(a)) * distance;
}

struct ParkTest : testing::Test {
    // Runs after a failed assertion too, so one test can't leave its park behind for the next.
    ~ParkTest() override { ball_physics::configure_stadium("classic"); }
};

TEST_F(ParkTest, TheWallStandsWhereTheParkHasIt) {
    const struct {
        const char* park;
        double angle, radius;
    } cases[] = {
        {"classic", 0, 122},    {"classic", 22.5, 115.556}, {"classic", 45, 100},  {"classic", 90, 30.95},
        {"classic", 135, 20.26}, {"classic", 150, 19.67},   {"classic", 180, 20},  {"community", 0, 110},
        {"community", 90, 22.86}, {"community", 180, 14},   {"dome", 0, 120},      {"urban_night", 90, 30.95},
    };
    for (const auto& c : cases) {
        ball_physics::configure_stadium(c.park);
        for (const double side : {1.0, -1.0}) {
            // The point is 7 m out, not 1 m, to show that radius depends on the direction alone.
            // Both signs of the angle are tried because the walls are symmetric.
            const DVec3 d = at_angle(c.angle * side, 7.0);
            EXPECT_NEAR(stadium_definitions::radius(d.x, d.z), c.radius, 0.006) << c.park << " " << c.angle * side;
            // nearest_wall has to be a lower bound for the radius in the directions tried; the
            // small allowance is for rounding.
            EXPECT_GE(stadium_definitions::radius(d.x, d.z), stadium_definitions::nearest_wall() - 1e-9);
        }
    }
}

TEST_F(ParkTest, TheFoulWallIsLowAndBeginsBeyondTheLine) {
    ball_physics::configure_stadium("dome");
    // x = 50 with z = -50 lies exactly on the foul line and still has the fair wall's height. One
    // centimetre further out the low wall begins.
    EXPECT_EQ(stadium_definitions::wall_height(50, -50), 4.0);
    EXPECT_EQ(stadium_definitions::wall_height(50.01, -50), 1.3);
    EXPECT_EQ(stadium_definitions::wall_height(0, 10), 1.3);
}

TEST_F(ParkTest, OnlyTheDomeHasARoof) {
    EXPECT_TRUE(std::isinf(stadium_definitions::roof_height(0, -45)));
    ball_physics::configure_stadium("dome");
    EXPECT_DOUBLE_EQ(stadium_definitions::roof_height(0, -45), 87.0);
    EXPECT_NEAR(stadium_definitions::roof_height(0, 0), 83.31, 0.005);
    // Where the roof doesn't reach, its height is infinite and its normal points straight up, so a
    // caller still gets a unit vector.
    EXPECT_TRUE(std::isinf(stadium_definitions::roof_height(0, 80)));
    EXPECT_EQ(stadium_definitions::roof_normal(0, 80), DVec3(0, 1, 0));
    const DVec3 leaning = stadium_definitions::roof_normal(80, -45);
    EXPECT_NEAR(glm::length(leaning), 1.0, 1e-12);
    EXPECT_GT(leaning.x, 0.1);
    EXPECT_GT(leaning.y, 0.1);
}

TEST_F(ParkTest, TheSavedParkIsBelievedOnlyWhenThereIsSuchAPark) {
    const TemporaryFolder folder;
    const struct {
        const char *text, *id;
    } cases[] = {
        {R"({"stadium_id": "urban_night"})", "urban_night"}, {R"({"stadium_id": "moon"})", "classic"},
        {R"({"stadium_id": 3})", "classic"},                 {R"(["dome"])", "classic"},
        {"{broken", "classic"},                              {"{}", "classic"},
    };
    for (const auto& c : cases) {
        // The stream is a temporary, so it is flushed and closed at the end of this statement,
        // before saved_id opens the file. Opening it also empties what the previous case wrote.
        std::ofstream(folder.path / "profile.json") << c.text;
        EXPECT_EQ(stadium_definitions::saved_id(folder.path / "profile.json"), c.id) << c.text;
    }
    EXPECT_EQ(stadium_definitions::saved_id(folder.path / "none.json"), "classic");
}

TEST_F(ParkTest, PlayersStayInsideTheWall) {
    for (const std::string_view park : stadium_definitions::IDS) {
        ball_physics::configure_stadium(park);
        for (double angle = -180.0; angle < 180.0; angle += 0.7) {
            const DVec3 direction = at_angle(angle);
            const double wall = stadium_definitions::radius(direction.x, direction.z);
            // Well inside the wall clamping must hand back the very same position, hence the exact
            // comparison.
            const DVec3 open = direction * (wall * 0.6);
            EXPECT_EQ(field_boundary::clamp_position(open), open);
            // From a metre inside, three metres outwards: stopped short of the wall, not far from where he ran into it.
            const DVec3 there = field_boundary::move_position(direction * (wall - 1.0), direction * (wall + 2.0));
            // The gap is measured along the ray from the plate through the place he ended up, as
            // he may have slid to another angle.
            const double gap = stadium_definitions::radius(there.x, there.z) - glm::length(there);
            EXPECT_GT(gap, 0.2) << park << " " << angle;
            EXPECT_LT(glm::distance(there, direction * wall), 2.2) << park << " " << angle;
        }
    }
}

// Wherever one comes to lie, somebody can stand beside it.
TEST_F(ParkTest, ARollingBallStaysInsideTheWall) {
    for (const std::string_view park : stadium_definitions::IDS) {
        ball_physics::configure_stadium(park);
        for (double angle = -180.0; angle < 180.0; angle += 3.0) {
            const DVec3 from = at_angle(angle, stadium_definitions::radius(at_angle(angle).x, at_angle(angle).z) - 3);
            // Eighteen directions from a start 3 m inside the wall, so the ball hits it head on,
            // at a slant and after crossing the field.
            for (double way = 0.0; way < 360.0; way += 20.0) {
                BallState ball = ball_physics::make_state(from + DVec3(0, 0.05, 0), at_angle(way, 25.0));
                double beyond = 0.0;
                // Four seconds of play. At 25 m/s a step covers about 0.21 m, ten times the
                // overshoot allowed below, so even one step through the wall would show. The
                // largest overshoot is kept, because the ball may be back inside by the end.
                for (int i = 0; i < 480; ++i) {
                    ball_physics::step(ball, 1.0 / 120);
                    const double wall = stadium_definitions::radius(ball.p.x, ball.p.z);
                    beyond = std::max(beyond, std::hypot(ball.p.x, ball.p.z) - wall);
                }
                EXPECT_LT(beyond, 0.02) << park << " from " << angle << " to " << way;
            }
        }
    }
}

TEST_F(ParkTest, AMoveIntoTheWallSlidesAlongIt) {
    const DVec3 beyond = field_boundary::clamp_position({0.0, 1.5, -125.0});
    // The wall is at 122 m here, so he is held 0.33 m short of it, while his height is left alone.
    EXPECT_NEAR(beyond.z, -121.67, 0.01);
    EXPECT_EQ(beyond.y, 1.5);
    const DVec3 slid = field_boundary::move_position({0, 0, -121}, {2, 0, -124});
    EXPECT_NEAR(slid.x, 2.0, 0.15);
    // A position that isn't finite becomes the origin instead of spreading through later sums.
    EXPECT_EQ(field_boundary::clamp_position({0, 0, INFINITY}), DVec3(0.0));
    EXPECT_NEAR(field_boundary::pickup_root({}, {0, 5, -17.9832}).y, 0.266, 1e-9);
}

}  // namespace
