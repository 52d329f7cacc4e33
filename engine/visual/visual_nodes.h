// The nodes that a camera sees: mesh instances, batches of instances, lights, cameras, the environment. They hold
// values; the renderer collects them under a view's world each time it draws.
#pragma once

#include <array>
#include <memory>
#include <vector>

#include "engine/anim/skeleton.h"
#include "engine/visual/mesh.h"

namespace engine {

// Bits of what a thing is and of what a camera sees; drawn when they meet.
namespace layers {
inline constexpr uint32_t world = 1;
inline constexpr uint32_t third_person = 2;  // a player's own body, hidden from his own eye
inline constexpr uint32_t first_person = 4;  // arms and copies made for his own eye
inline constexpr uint32_t screens = 1u << 19;
}  // namespace layers

enum class ShadowMode : uint8_t { on, off, only };  // only: in shadow maps, not in the picture

class VisualNode : public Node3D {
public:
    using Node3D::Node3D;
    uint32_t layers = layers::world;  // 0 hides without touching visible
    ShadowMode shadows = ShadowMode::on;
    float transparency = 0;           // 0..1
    // Seen between these distances from the camera to the node's place; 0: no limit. Fades over the given lengths.
    float near_limit = 0, near_fade = 0, far_limit = 0, far_fade = 0;
    std::optional<Aabb> fixed_bounds; // in the node's frame, instead of the mesh's own
    float cull_margin = 0;            // m
};

class MeshInstance : public VisualNode {
public:
    explicit MeshInstance(std::shared_ptr<Mesh> shown = nullptr) : mesh(std::move(shown)) {}
    std::shared_ptr<Mesh> mesh;
    std::shared_ptr<Skin> skin;

    Skeleton* skeleton() const;            // the one set, else the nearest above; for a skinned mesh
    void set_skeleton(Skeleton* skeleton) { _skeleton = skeleton; }

    // Whole-instance override, then the surface's override, then the mesh's own.
    std::shared_ptr<Material> override_material, overlay_material;
    void set_surface_override(int surface, std::shared_ptr<Material> material);
    std::shared_ptr<Material> surface_override(int surface) const;
    void clear_overrides();                // surfaces', whole and overlay
    std::shared_ptr<Material> active_material(int surface) const;

    void set_shape_weight(int shape, float weight);
    float shape_weight(int shape) const;

    Aabb world_bounds() const;             // of the posed bones' reach for skinned meshes
    // The bone that each bind of the skin hangs on, -1 where the skeleton has none; looked up once.
    const std::vector<int>& bound_bones() const;

private:
    struct Binding {
        uint64_t skin = 0, skeleton = 0, mesh = 0;
        int bone_count = 0;
        uint32_t mesh_version = 0;
        std::vector<int> bones;
        std::vector<float> reach;  // m from each bone to the farthest vertex on it; below 0: none is
    };
    const Binding& binding() const;

    mutable Binding _binding;
    Handle<Skeleton> _skeleton;
    std::vector<std::shared_ptr<Material>> _surface_overrides;
    std::vector<float> _shape_weights;
};

// Many copies of one mesh in one draw.
class MultiMesh : public VisualNode {
public:
    struct Instance {
        Transform transform;
        Vec4 color{1.0f};                  // times the surface's colour, may be above 1
        Vec4 custom{0.0f};                 // for the shader
    };
    std::shared_ptr<Mesh> mesh;
    std::shared_ptr<Material> override_material;
    const std::vector<Instance>& instances() const { return _instances; }
    void set_instances(std::vector<Instance> instances);
    void set_instance(int at, const Instance& instance);
    uint32_t version() const { return _version; }
    const Aabb& bounds() const;            // of all copies, in the node's frame

private:
    std::vector<Instance> _instances;
    uint32_t _version = 1;
    mutable Aabb _bounds = Aabb::empty();
};

class Light : public Node3D {
public:
    using Node3D::Node3D;
    enum class Kind : uint8_t { directional, point } kind = Kind::directional;  // shines along its own -z
    Color color{1, 1, 1};
    float energy = 1;
    float range = 8;                       // m, point
    float fade_from = 0, fade_length = 0;  // distance to the camera at which a point light goes out; 0: never
    bool shadows = false;                  // directional; one light a world throws shadows
    uint32_t layers = ~0u;
};

class Camera : public Node3D {
public:
    using Node3D::Node3D;
    bool orthographic = false;
    float fov = 75;                        // degrees, vertical
    float height = 1;                      // m of an orthographic picture, vertical
    float near_plane = 0.05f, far_plane = 300;
    uint32_t sees = layers::world | layers::third_person;
    Vec2 offset{0.0f};                     // m: moves the eye in its own x and y, not the node
    Vec2 lens_shift{0.0f};                 // off-axis lens: the view moves this way without turning, in half heights

    void make_current();                   // of the view it is in
    bool current() const;
    Transform eye() const;                 // world frame with the offset
    glm::mat4 projection(float aspect) const;

    Vec2 screen_units() const;             // the size of its view, or of the window
    // In view units of the view it is in. A point behind the camera comes out mirrored through the middle.
    Vec2 to_screen(const Vec3& world) const;
    bool is_behind(const Vec3& world) const;
    struct Ray {
        Vec3 origin, direction;
    };
    Ray ray(const Vec2& screen) const;
    bool in_view(const Vec3& world) const;
};

enum class ToneCurve : uint8_t { linear, filmic, photographic };

// Air, sky and the finishing pass of one world. The first one found in a world holds.
class Environment : public Node {
public:
    using Node::Node;
    enum class Background : uint8_t { color, sky, panorama } background = Background::color;
    Color background_color{0, 0, 0, 1};    // alpha 0: the picture is clear where nothing stands
    struct Sky {                           // procedural
        Color top, horizon, ground_bottom, ground_horizon;
        float curve = 0.65f;
        float sun_size = 5;                // degrees over which the disc fades; 0: none
    } sky;
    std::shared_ptr<ShaderMaterial> sky_material;  // panorama
    bool sky_reflections = true;

    Color ambient_color{1, 1, 1};
    float ambient_energy = 0.5f, ambient_sky_share = 0;
    Color ground_color{0, 0, 0};           // lit by the sun it throws light up at walls, roofs and chins; black: none
    struct Floodlight {                    // lamps aimed at a field light what rises above it less and less
        float from = 0, to = 0;            // m up: where their light begins to fade, and where it is down to the spill
        float spill = 1;                   // share of all light; 1: the same everywhere
    } floodlight;

    bool fog = false;
    Color fog_color{0.6f, 0.7f, 0.8f};
    float fog_density = 0, fog_sky_share = 0;

    ToneCurve tone = ToneCurve::photographic;
    float exposure = 1, white = 12;
    bool glow = false;
    float glow_strength = 0.55f, glow_bloom = 0.04f, glow_threshold = 1.15f;
    bool adjust = false;
    float brightness = 1, contrast = 1, saturation = 1;
};

// Sun shadows of a world, set by the quality tiers.
struct ShadowSettings {
    int splits = 4;                        // 2 or 4
    bool blend_splits = true;
    float distance = 42;                   // m
    std::array<float, 3> split_at{0.08f, 0.22f, 0.55f};
    int filter = 1;                        // 0 hard, 1 soft low, 2 soft medium
    float bias = 0.04f, normal_bias = 1.6f;
    int map_size = 2048;
};

}  // namespace engine
