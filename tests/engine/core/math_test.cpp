/*
 * Checks the engine's turns, frames and scalar helpers, mostly by going there and back or by
 * comparing with turns put together by hand. Special care goes to places where a formula has no
 * single answer: opposite directions, a pitch straight up, the seam of a full turn and numbers too
 * large for an integer.
 */
#include "engine/core/math.h"

#include <gtest/gtest.h>

using namespace engine;

static void expect_near(const Vec3& a, const Vec3& b, float by = 1e-5f) {
    EXPECT_LT(glm::length(a - b), by) << a.x << " " << a.y << " " << a.z << " / " << b.x << " " << b.y << " " << b.z;
}

TEST(Math, YawTurnsForwardToTheLeftAndComesBackFromADirection) {
    // These lie within half a turn either way, so each comes back as itself and not a full turn
    // apart.
    for (const double yaw : {-3.0, -1.2, 0.0, 0.4, 2.9}) {
        const Vec3 forward = turn_y(yaw) * Vec3(0, 0, -1);
        EXPECT_NEAR(yaw_of(forward.x, forward.z), yaw, 1e-6);
    }
    expect_near(turn_y(PI / 2) * Vec3(0, 0, -1), {-1, 0, 0});
}

TEST(Math, EulerAnglesApplyRollThenPitchThenYawAndCanBeReadBack) {
    // The rightmost turn is applied first. Each pitch stays below a quarter turn, where just one
    // set of angles fits.
    for (const Vec3 angles : {Vec3(0.3, 1.2, -0.5), Vec3(-1.1, -2.8, 0.9), Vec3(0, 0, 2.0), Vec3(1.5, 0.1, 0)}) {
        const Basis basis = basis_from_euler(angles);
        EXPECT_LT(glm::length(basis[0] - (turn_y(angles.y) * turn_x(angles.x) * turn_z(angles.z))[0]), 1e-6f);
        expect_near(euler_from_basis(basis), angles, 1e-4f);
    }
    // Looking straight up, yaw and roll turn about the same axis, so other angles may come back.
    // What counts is that they turn a vector the same way.
    const Vec3 up = euler_from_basis(basis_from_euler({float(PI / 2), 0.7f, 0}));  // no yaw and roll apart there
    expect_near(basis_from_euler(up) * Vec3(1, 0, 0), turn_y(0.7) * Vec3(1, 0, 0), 1e-3f);
}

TEST(Math, ArcsAndSlerpsHaveAnAnswerForOppositeDirections) {
    for (const Vec3 v : {Vec3(1, 0, 0), Vec3(0, 1, 0), glm::normalize(Vec3(0.2, -0.7, 0.4))}) {
        // The cross product of v and -v is zero and names no axis, so one at right angles has to
        // be chosen. Halfway round, the direction is then at right angles to v.
        expect_near(shortest_arc(v, -v) * v, -v, 1e-4f);
        expect_near(slerp(v, -v, 1.0), -v, 1e-4f);
        EXPECT_NEAR(glm::dot(slerp(v, -v, 0.5), v), 0.0f, 1e-4f);
    }
}

TEST(Math, SmoothstepAlsoFalls) {
    // The edges run downwards: at -0.7 it is 0 and at -1.2 it is 1. So -0.6 lies before the start
    // and -1.3 beyond the end.
    EXPECT_DOUBLE_EQ(smoothstep(-0.7, -1.2, -0.6), 0.0);
    EXPECT_DOUBLE_EQ(smoothstep(-0.7, -1.2, -1.3), 1.0);
    EXPECT_NEAR(smoothstep(2.0, 1.0, 1.5), 0.5, 1e-12);
}

TEST(Math, AMirroredFrameKeepsItsHandThroughItsInverseAndOrthonormalising) {
    // One negative axis makes the determinant -8. Taking the scale out must leave its sign.
    const Transform mirrored(Basis(Vec3(-2, 0, 0), Vec3(0, 2, 0), Vec3(0, 0, 2)) * turn_y(0.4), {1, 2, 3});
    EXPECT_TRUE(mirrored.mirrored());
    EXPECT_TRUE(mirrored.orthonormalized().mirrored());
    expect_near(mirrored.inverse() * (mirrored * Vec3(0.3, 0.1, -4)), {0.3, 0.1, -4}, 1e-4f);
}

TEST(Math, WrapsIntoTheHalfOpenTurn) {
    EXPECT_DOUBLE_EQ(wrap_angle(PI), -PI);
    EXPECT_DOUBLE_EQ(wrap_angle(-PI), -PI);
    EXPECT_NEAR(wrap_angle(7.0), 7.0 - TAU, 1e-12);
    // Both lie beyond 64 bits, which end at about 9.22e18, and must stop at the same bound. A
    // plain cast would be undefined there, as for NaN.
    EXPECT_EQ(to_int(1e300), to_int(9.3e18));
    EXPECT_EQ(to_int(std::nan("")), 0);
}
