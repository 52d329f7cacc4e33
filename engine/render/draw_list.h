// What one camera sees of a world, ready to be drawn: found in one walk through the nodes, culled by bounds, sorted by material.
// Knows no OpenGL.
#pragma once

#include <vector>

#include "engine/visual/view.h"

namespace engine {

// The six planes of a clip space; a box outside any of them is not seen.
class Frustum {
public:
    explicit Frustum(const glm::mat4& view_projection, bool near_plane = true);
    bool meets(const Aabb& box) const;

private:
    Vec4 _planes[6];
    int _count = 6;
};

// Everything that stands in a world and is shown.
struct WorldContents {
    std::vector<MeshInstance*> instances;
    std::vector<MultiMesh*> batches;
    std::vector<Light*> lights;
    const Environment* environment = nullptr;
    static WorldContents of(Node& world);
};

struct DrawItem {
    const VisualNode* node = nullptr;
    const MeshInstance* instance = nullptr;  // or
    const MultiMesh* batch = nullptr;
    const Mesh* mesh = nullptr;
    const Material* material = nullptr;  // none: the plain one
    int surface = 0;
    int palette = -1;  // of bones
    float opacity = 1;
    float distance = 0;  // m from the eye to the nearest point of its box
    float size = 0;      // m across
    float pixel = 0;     // m that a pixel covers there
    uint64_t order = 0;  // equal materials stand together
};

// The bones' matrices of one skeleton for one skin; several meshes share them.
struct BonePalette {
    uint64_t skeleton, skin;
    std::vector<Transform> bones;
};

struct DrawList {
    std::vector<DrawItem> solid, blended;  // blended: in the order of drawing
    struct Caster {
        DrawItem item;
        Aabb bounds;
    };
    std::vector<Caster> casters;
    // What hangs on one skeleton and is solid throws its shadow in one draw.
    struct Body {
        DrawItem item;  // the first part: its place and palette hold for all
        Aabb bounds;
        std::vector<const Surface*> parts;
        uint64_t key;  // the same for bodies of the same parts
    };
    std::vector<Body> bodies;
    std::vector<BonePalette> palettes;
    int seen = 0, culled = 0;

    DrawList(const WorldContents& world, const Camera& camera, IVec2 picture, bool with_shadows, uint32_t shadow_layers,
             float shadow_distance);
};

}  // namespace engine
