// The night park in the city: its colours, its lights, and the towers round it. Stateless; builds into the park's
// architecture.
#pragma once

#include "scripts/ballpark/mesh_builder.h"

class Ballpark;

namespace urban_stadium {

void add_materials(MaterialTable& materials);  // after those of the venues
void light_night(Ballpark& root);              // over the day's light
void build_city(Ballpark& root);

}  // namespace urban_stadium
