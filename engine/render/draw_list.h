// What one camera sees of a world, ready to be drawn: found in one walk through the nodes, culled by bounds, sorted by
// material. Knows no OpenGL.
#pragma once

#include <unordered_map>
#include <unordered_set>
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

// An eye that sees its own hands from 3 cm on would leave too few steps of depth to tell a far window from its wall. So
// what stands nearer than this is drawn once more, with a depth range of its own before all the rest.
struct NearRange {
    static constexpr float END = 0.25f;   // m before the eye
    static constexpr float DEPTH = 0.1f;  // share of the depth buffer
    static bool needed(const Camera& camera);
    static glm::mat4 lens(const Camera& camera, float aspect);
    static glm::mat4 lens_beyond(const Camera& camera, float aspect);  // where none is needed: the camera's own
};

// What choosing asks of meshes, found out once for each.
class FormFacts {
public:
    // Whether a wide still form has anything near a place in its frame. A stand's box holds the eye all the time, its
    // steps hardly ever.
    bool any_near(const Mesh& mesh, const Vec3& at);
    // m2 of all its triangles. Buttons and laces vanish long before the box around them does.
    float area(const Mesh& mesh, size_t surface);

private:
    struct Cells {
        uint32_t version = 0;
        bool everywhere = false;
        std::unordered_set<uint64_t> filled;
    };
    struct Areas {
        uint32_t version = 0;
        std::vector<float> surfaces;
    };
    static Cells _fill(const Mesh& mesh);
    std::unordered_map<uint64_t, Cells> _cells;
    std::unordered_map<uint64_t, Areas> _areas;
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
    bool near_by = false;  // reaches into the near range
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
             float shadow_distance, FormFacts& forms);
};

}  // namespace engine
