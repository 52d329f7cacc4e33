// Triangles with their arrays kept readable, and the skins that hang them on bones. Fronts are counter-clockwise.
// A mesh that others share is not changed: build a new one from its arrays.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/visual/material.h"

namespace engine {

struct Surface {
    std::string name;
    std::shared_ptr<Material> material;
    // All but positions may be empty; else one entry a vertex.
    std::vector<Vec3> positions, normals;
    std::vector<Vec4> tangents;          // xyz and handedness
    std::vector<Vec2> uvs;
    std::vector<Vec4> colors;            // display values, may be above 1
    int weights_per_vertex = 0;          // 0, 4 or 8
    std::vector<uint16_t> bones;         // places in the skin's list, weights_per_vertex a vertex
    std::vector<float> weights;
    std::vector<uint32_t> indices;       // empty: the vertices in their order
    bool strip = false;                  // a triangle strip, for ribbons
    struct Lod {
        float error;                     // of the form, in shares of the mesh's size
        std::vector<uint32_t> indices;
    };
    std::vector<Lod> lods;               // from the most detailed to the least, over the same vertices
    struct Shape {                       // blend shape: what is added at full weight
        std::string name;
        std::vector<Vec3> positions, normals;
    };
    std::vector<Shape> shapes;

    size_t triangle_count() const;
    Aabb bounds() const;
    void append(const Surface& other, const Transform& by);  // its arrays, moved; missing arrays are filled up
    void generate_normals();   // smooth over shared vertices
    void generate_tangents();  // from normals and uvs
    void weld();               // equal vertices become one
    void generate_lods();      // by the loader for everything that is loaded
};

class Mesh : public Object {
public:
    std::string name, path;
    std::vector<Surface> surfaces;

    const Aabb& bounds() const;          // at rest; worked out once
    void surfaces_changed();             // after changing arrays in place: uploads anew
    uint32_t version() const { return _version; }
    std::shared_ptr<Mesh> copy() const { return std::make_shared<Mesh>(*this); }  // materials stay shared

    static std::shared_ptr<Mesh> of(Surface surface);

private:
    mutable Aabb _bounds = Aabb::empty();
    uint32_t _version = 1;
};

struct Skin : Object {
    struct Bind {
        std::string bone;      // by name first,
        int bone_index = -1;   // then by place
        Transform inverse_rest;
    };
    std::vector<Bind> binds;
    std::shared_ptr<Skin> copy() const { return std::make_shared<Skin>(*this); }
};

// --- simple forms, around their own middle unless said
namespace shapes {
Surface box(const Vec3& size);
Surface sphere(float radius, int segments = 24, int rings = 12);
Surface cylinder(float top_radius, float bottom_radius, float height, int segments = 24, int rings = 1,
                 bool caps = true);
Surface flat_quad(float width, float depth);    // lies on the ground, faces up
Surface upright_quad(float width, float height);  // faces +z
}  // namespace shapes

}  // namespace engine
