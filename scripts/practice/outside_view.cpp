#include "scripts/practice/outside_view.h"

using namespace engine;

OutsideView::OutsideView(Node3D& practice, const From& from)
    : _from(from), _camera(&practice.make<Camera>("FromOutside")) {
    _camera->fov = float(from.fov);
}

void OutsideView::begin() {
    _yaw = 0;
    _pitch = _from.start;
    _camera->make_current();
}

void OutsideView::look(const Vec2& drag) {
    _yaw = wrap_angle(_yaw - 0.004 * drag.x);
    _pitch = clamp(_pitch + 0.003 * drag.y, _from.lowest, 0.8);
}

void OutsideView::follow(const Vec3& feet) {
    const Vec3 focus = feet + _from.focus;
    Vec3 aside = turn_y(_yaw) * _from.offset * float(std::cos(_pitch));
    aside.y = float(_from.height * std::sin(_pitch));
    _camera->set_world_position(focus + aside);
    _camera->look_at(focus);
}
