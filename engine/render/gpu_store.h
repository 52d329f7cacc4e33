// The graphics chip's copies of textures, meshes and batches of instances. Made when first drawn, made anew when their
// version grew, and dropped some time after the original died.
#pragma once

#include <memory>
#include <unordered_map>

#include "engine/render/gl.h"
#include "engine/visual/view.h"

namespace engine {

struct GpuSurface {
    gl::VertexArray array;
    gl::Buffer vertices, indices;
    GLenum mode = GL_TRIANGLES;
    GLenum index_type = 0;  // 0: the vertices in their order
    struct Level {
        float error;  // of the form, in shares of the mesh's size
        GLsizei count;
        size_t offset;  // bytes
    };
    std::vector<Level> levels;  // from the full one down
};

struct GpuMesh {
    Handle<const Mesh> original;
    uint32_t version = 0;
    std::vector<GpuSurface> surfaces;
};

struct GpuBatch {
    Handle<const MultiMesh> original;
    uint32_t version = 0;
    uint64_t mesh = 0;
    uint32_t mesh_version = 0;
    gl::Buffer instances;
    std::vector<gl::VertexArray> arrays;  // one a surface
};

class GpuStore {
public:
    explicit GpuStore(bool software);

    // Shaded surfaces want linear light from display colours; a canvas wants them as they stand, multiplied by alpha.
    enum class Use { surface, canvas };
    GLuint texture(const Texture* texture, Use use);  // white where there is none; clear for a view not drawn yet
    GLuint white() { return *_white; }
    GLuint flat_normal() { return *_flat_normal; }
    // The picture that a view's drawing left; the renderer fills it.
    gl::TextureName& view_picture(const View& view, IVec2 size);
    GLuint known_view_picture(const View& view, IVec2& size) const;  // 0: never drawn

    const GpuMesh& mesh(const Mesh& mesh);
    // With the blend shapes of one instance worked in.
    const GpuMesh& shaped_mesh(const MeshInstance& instance);
    const GpuBatch& batch(const MultiMesh& batch);
    // Skinned surfaces as one, without what shadows do not need. The key stands for the parts.
    const GpuSurface& joined(uint64_t key, const std::vector<const Surface*>& parts);

    void drop_dead();  // now and then: what died, and joined forms that were not asked for since the last time

private:
    struct GpuTexture {
        Handle<const Texture> original;
        uint32_t version = 0;
        gl::TextureName name;
    };
    struct Shaped {
        Handle<const MeshInstance> original;
        std::vector<float> weights;
        GpuMesh mesh;
    };
    struct Picture {
        Handle<const View> view;
        IVec2 size{0};
        gl::TextureName name;
    };
    struct Joined {
        GpuSurface surface;
        mutable bool used = true;
    };
    void upload(GpuTexture& to, const Texture& texture, Use use, IVec2 rows);

    gl::TextureName _white, _clear, _flat_normal;
    float _sharpness = 1;
    std::unordered_map<uint64_t, GpuTexture> _textures[2];
    std::unordered_map<uint64_t, GpuMesh> _meshes;
    std::unordered_map<uint64_t, Shaped> _shaped;
    std::unordered_map<uint64_t, GpuBatch> _batches;
    std::unordered_map<uint64_t, Joined> _joined;
    std::unordered_map<uint64_t, Picture> _pictures;
};

}  // namespace engine
