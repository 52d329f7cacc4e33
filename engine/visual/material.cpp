/*
 * Copies materials field by field. Each copy() makes a new object of its own class, has copy_to
 * fill the fields common to all materials, then adds its own. Textures go over as shared pointers,
 * so both materials hold the same ones. A field left out of these lists would keep its default in
 * the copy.
 */
#include "engine/visual/material.h"

namespace engine {

void Material::copy_to(Material& other) const {
    other.marks = marks;
    other.name = name;
    other.cull = cull;
    other.blend = blend;
    other.cut_at = cut_at;
    other.depth_test = depth_test;
    other.depth_write = depth_write;
    other.unshaded = unshaded;
    other.receives_shadows = receives_shadows;
    other.priority = priority;
    other.billboard = billboard;
}

std::shared_ptr<Material> StandardMaterial::copy() const {
    auto other = std::make_shared<StandardMaterial>();
    copy_to(*other);
    other->albedo = albedo;
    other->albedo_texture = albedo_texture;
    other->normal_texture = normal_texture;
    other->roughness_texture = roughness_texture;
    other->emission_texture = emission_texture;
    other->normal_scale = normal_scale;
    other->roughness = roughness;
    other->metallic = metallic;
    other->specular = specular;
    other->emission = emission;
    other->vertex_color = vertex_color;
    other->uv_scale = uv_scale;
    other->uv_offset = uv_offset;
    return other;
}

std::shared_ptr<Material> ShaderMaterial::copy() const {
    auto other = std::make_shared<ShaderMaterial>(shader);
    copy_to(*other);
    // The map itself is copied: a later set() on one material leaves the other as it was.
    other->parameters = parameters;
    return other;
}

}  // namespace engine
