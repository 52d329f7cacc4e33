#include "scripts/defence/match_field.h"

using namespace engine;

MatchField::MatchField(MatchScene& match, MatchRunners& on_bases, const HandFrames&)
    : Node3D("MatchField"), scene(match), runners(on_bases) {
    for (int slot = 0; slot < 9; ++slot) {
        actors[size_t(slot)] = &make<MatchFielder>(std::string(MatchScene::POSITIONS[size_t(slot)]), slot);
    }
}

void MatchField::take_position(int slot, HumanFielder* person) { actors[size_t(slot)]->person = person; }
void MatchField::reset(bool) {}
bool MatchField::advance_ready(double) { return true; }
void MatchField::advance_pitch(double) {}
void MatchField::start(int) {}
void MatchField::begin_step() {}
void MatchField::advance(double, const Vec3&) {}
void MatchField::stop() {}
void MatchField::receive(int, bool, double) {}
Vec3 MatchField::position(int slot) const { return actors[size_t(slot)]->world_position(); }
Vec3 MatchField::pocket(int slot) const { return actors[size_t(slot)]->pocket_world(); }
