// What the player's own catcher does after the catch, each as a pose at a time: the snap throw to a base and the crouch
// that picks up a loose ball. Stateless; the owner runs the clock, moves the ball and calls these in place of the
// body's own pose().
#pragma once

#include "scripts/characters/practice_catcher.h"

namespace catcher_actions {

// s of throw time: the hand has the ball; the arm is cocked, a held throw waits here; the ball leaves the hand.
inline constexpr double PICKUP = 0.3, COCK = 0.6, RELEASE = 0.94;

// start: where the ball lay in the mitt when the throw began, skeleton space. Times must not run back within one throw.
void throw_pose(PracticeCatcher& catcher, double t, const engine::Vec3& start);
// t: s since he bent for the ball.
void recover_pose(PracticeCatcher& catcher, const engine::Vec3& ball_world, double t);

}  // namespace catcher_actions
