// Materials of the ballpark: plain ones in code, and the last pass that gives concrete, pads and roofs their own
// shader. Stateless.
#pragma once

#include "scripts/ballpark/mesh_builder.h"

namespace stadium_finish {

// Lit, seen from both sides, tinted by the vertices.
std::shared_ptr<engine::StandardMaterial> material(const engine::Color& color, double roughness = 0.9,
                                                   double metallic = 0.0);
// Other colours for materials that the table has; before apply.
void retint(MaterialTable& materials, std::initializer_list<std::pair<const char*, const char*>> colors);
// A shader that needs the grey grain alone.
std::shared_ptr<engine::ShaderMaterial> grained(const char* shader);
// A picture of plain numbers that covers one place and ends there.
std::shared_ptr<engine::Texture> clamped(const char* resource_name);
void apply(MaterialTable& materials, const std::string& park_id);

}  // namespace stadium_finish
