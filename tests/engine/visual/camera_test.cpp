/*
 * A camera is checked against its view in both directions: from a screen point to a ray, and from
 * a point in the world back to the screen. Screen points are in view units, with y growing
 * downwards, and not in pixels. The last test follows which world a nested view shows and which
 * camera is current in it.
 */
#include <gtest/gtest.h>

#include "engine/scene/tree.h"
#include "engine/visual/view.h"

using namespace engine;

namespace {

// Members are built in the order they stand: the view needs the tree, and the camera needs the
// view.
struct CameraTest : testing::Test {
    Tree tree;
    View& view = tree.root().make<View>("View");
    Camera& camera = view.make<Camera>("Camera");
    CameraTest() {
        view.size = {2400, 1080};
        // 1.25 pixels to a unit both ways; the middle of the screen is (960, 432).
        view.units = {1920, 864};
        camera.set_position({1, 2, 3});
        camera.look_at({4, 1, -8});
        camera.make_current();
    }
};

TEST_F(CameraTest, RaysGoThroughThePointsThatProjectThere) {
    for (const bool flat : {false, true}) {
        camera.orthographic = flat;
        camera.height = 5;
        // Shift and offset are both set, so ray() must undo everything that to_screen() applies,
        // in either projection.
        camera.lens_shift = {0.3f, -0.42f};
        camera.offset = {0.05f, -0.02f};
        for (const Vec2 at : {Vec2(960, 432), Vec2(10, 20), Vec2(1700, 800)}) {
            const Camera::Ray ray = camera.ray(at);
            const Vec3 point = ray.origin + ray.direction * 7.0f;
            const Vec2 back = camera.to_screen(point);
            EXPECT_NEAR(back.x, at.x, 0.1);
            EXPECT_NEAR(back.y, at.y, 0.1);
            EXPECT_TRUE(camera.in_view(point));
        }
    }
}

TEST_F(CameraTest, WhatIsBehindComesOutMirrored) {
    const Transform eye = camera.eye();
    // The eye looks along its negative z: -4 is ahead, and +4 is as far behind.
    const Vec3 right_ahead = eye * Vec3(1, 0.5f, -4), right_behind = eye * Vec3(1, 0.5f, 4);
    EXPECT_FALSE(camera.is_behind(right_ahead));
    EXPECT_TRUE(camera.is_behind(right_behind));
    const Vec2 middle = view.view_units() * 0.5f;
    const Vec2 ahead = camera.to_screen(right_ahead) - middle, behind = camera.to_screen(right_behind) - middle;
    EXPECT_GT(ahead.x, 0);
    EXPECT_LT(ahead.y, 0);  // up
    EXPECT_NEAR(behind.x, -ahead.x, 0.1);
    EXPECT_NEAR(behind.y, -ahead.y, 0.1);
}

TEST_F(CameraTest, ALensShiftedDownShowsMoreGround) {
    camera.set_rotation(Vec3(0.0f));
    const Vec3 ground(1, 0, -6);
    const float before = camera.to_screen(ground).y;
    camera.lens_shift.y = -0.42f;
    // A shift of 1 is half the view's height, whatever the distance: the ground rises by 0.42 *
    // 432 = 181.44 units.
    EXPECT_NEAR(before - camera.to_screen(ground).y, 0.42f * 864 / 2, 0.1);
}

TEST_F(CameraTest, AViewSeesItsOwnWorldOrTheOneAboveIt) {
    View& inner = view.make<View>("Inner");
    // The search goes from the view itself upwards to the first with own_world, and ends at the
    // tree's root.
    EXPECT_EQ(&inner.world(), &tree.root());
    view.own_world = true;
    EXPECT_EQ(&inner.world(), &view);
    inner.own_world = true;
    EXPECT_EQ(&inner.world(), &inner);
    Camera& other = inner.make<Camera>("Camera");
    other.make_current();
    EXPECT_TRUE(other.current());
    // Being current is a matter of each view: the inner camera does not displace the outer one.
    EXPECT_TRUE(camera.current());
    other.free();
    EXPECT_EQ(inner.camera(), nullptr);
}

}  // namespace
