// What surrounds the field in two of the parks: a riverside green with houses beyond, and the hall of the dome, whose
// ceiling is the very surface that a high ball meets. Stateless; builds into the park's architecture.
#pragma once

#include "scripts/ballpark/mesh_builder.h"

class Ballpark;

namespace venue_architecture {

std::shared_ptr<engine::StandardMaterial> material(const engine::Color& color, bool unlit = false);
// The face of a lamp that is lit: brighter than white, so that it may bloom.
std::shared_ptr<engine::StandardMaterial> lamp(const engine::Color& color);
// Adds the venues' own keys for every park and gives shared ones the park's colours.
void add_materials(MaterialTable& materials, const std::string& park_id);

void community_surroundings(Ballpark& root);
void dome_enclosure(Ballpark& root);

// Of the dome's inner surface. radial: 0 crown, 1 rim; angle: rad about the roof's middle, from +x towards +z.
engine::Vec3 roof_point(double radial, double angle);

}  // namespace venue_architecture
