#include "scripts/match/batter_role.h"

#include "scripts/practice/batting.h"

using namespace engine;

void BatterRole::begin() {
    _rig.view = Batting::View::own_eye;
    set_view({-0.035f, float(_rig.sight_yaw), 0});
    _rig.update_camera(0);
    _rig.camera->make_current();
}

Camera* BatterRole::camera() const { return _rig.camera; }
void BatterRole::look(const Vec2& delta) { _rig.drag_view(delta); }

void BatterRole::set_view(const Vec3& rotation) {
    _rig.look_yaw = rotation.y;
    _rig.look_pitch = clamp(double(rotation.x), glm::radians(-60.0), glm::radians(65.0));
}
