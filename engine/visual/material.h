// How a surface looks. Values only: the renderer builds what it needs from them. Materials are shared; copy before
// changing one.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <variant>

#include "engine/visual/texture.h"

namespace engine {

enum class Cull : uint8_t { none, back, front };
enum class Blend : uint8_t { opaque, cut_out, alpha, additive };

class Material : public Object {
public:
    std::string name;
    Cull cull = Cull::back;
    Blend blend = Blend::opaque;
    float cut_at = 0.5f;          // cut_out: alpha below is not there
    bool depth_test = true;
    bool depth_write = true;      // blended surfaces never write
    bool unshaded = false;
    bool receives_shadows = true;
    int priority = 0;             // blended surfaces of higher priority are drawn later
    enum class Billboard : uint8_t { none, full, upright } billboard = Billboard::none;

    virtual std::shared_ptr<Material> copy() const = 0;  // textures stay shared
};

class StandardMaterial : public Material {
public:
    Color albedo{1, 1, 1, 1};
    std::shared_ptr<Texture> albedo_texture, normal_texture, emission_texture;
    std::shared_ptr<Texture> roughness_texture;  // roughness in green, metal in blue; each times its value below
    float normal_scale = 1;
    float roughness = 1, metallic = 0, specular = 0.5f;
    Color emission{0, 0, 0, 1};
    bool vertex_color = false;    // times the albedo; display values like the albedo
    Vec2 uv_scale{1.0f}, uv_offset{0.0f};

    std::shared_ptr<Material> copy() const override { return std::make_shared<StandardMaterial>(*this); }
};

using ShaderValue = std::variant<bool, float, Vec2, Vec3, Vec4, Color, std::shared_ptr<Texture>>;

// A shader of the shaders/ folder with its parameters. A Color reaches the shader as linear RGB, a Vec3 as it is.
class ShaderMaterial : public Material {
public:
    explicit ShaderMaterial(std::string shader_name = {}) : shader(std::move(shader_name)) {}
    std::string shader;           // "garment" = shaders/garment.glsl
    std::map<std::string, ShaderValue, std::less<>> parameters;

    void set(std::string_view parameter, ShaderValue value) {
        parameters.insert_or_assign(std::string(parameter), std::move(value));
    }
    template <class T> T get(std::string_view parameter, T fallback = {}) const {
        const auto at = parameters.find(parameter);
        const T* held = at == parameters.end() ? nullptr : std::get_if<T>(&at->second);
        return held ? *held : fallback;
    }
    std::shared_ptr<Material> copy() const override { return std::make_shared<ShaderMaterial>(*this); }
};

}  // namespace engine
