#include "scripts/practice/award_presentation.h"

using namespace engine;

AwardPresentation::AwardPresentation(BatterActor& body) : Node3D("AwardPresentation"), _body(body) {}

bool AwardPresentation::begin(Kind kind, std::optional<Vec3> touched) {
    if (active) return false;
    reset();
    _scene.kind = kind;
    _scene.touched = touched.value_or(Vec3(0, 1.05f, 0.12f));
    return active = true;
}
void AwardPresentation::advance(double dt) {
    if (!active) return;
    _scene.age += dt;
    completed = _scene.age > 2;
}
void AwardPresentation::finish() { active = false; }
void AwardPresentation::reset() {
    active = completed = false;
    _scene = {};
}
