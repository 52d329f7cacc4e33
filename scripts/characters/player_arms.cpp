// What the fielder asks of the arms before his eye, and what follows from whether he has them.
#include "scripts/characters/player.h"

using namespace engine;

void Player::_make_arms() {}
void Player::_show_arms() {}
void Player::_refit_arms() {}
void Player::_show_arm_sleeves(bool) {}
void Player::_pose_arms(double) {}
Vec3 Player::_toss_path(double) const { return {-0.12f, -0.22f, -0.67f}; }

void Player::reset_first_person_pose() {}

Vec3 Player::throw_hand_world() const {
    if (special_throw == "glove_toss") return avatar_skeleton->world_pose(bones.pocket).origin;
    return avatar_skeleton->world_pose(bones.arm.right.end) * Vec3(0, 0.06f, 0);
}
