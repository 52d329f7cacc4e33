// The advertising boards: strips on the outfield wall and the backstop, and two large boards on posts beside centre
// field. Child of the stadium root; built once, then still.
#pragma once

#include "engine/visual/visual_nodes.h"

class Ballpark;

class StadiumAds : public engine::Node3D {
public:
    using engine::Node3D::Node3D;
    void setup(const Ballpark& root);

private:
    void _wing_board(const Ballpark& root, double angle, const char* art);
};
