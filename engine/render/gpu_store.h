// The graphics chip's copies of textures, meshes and batches of instances. Made when first drawn, made anew when their
// version grew, and dropped some time after the original died. Pictures from files lie there only while they are seen,
// and only as large as they are seen.
#pragma once

#include <deque>
#include <memory>
#include <unordered_map>

#include "engine/render/gl.h"
#include "engine/render/picture_reader.h"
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
    size_t bytes = 0;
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
    // Before a view is drawn: each picture on its forms, with the share of its side that one pixel covers where it is
    // nearest (0: not known), and the lines of the view. What is not wanted so comes whole when it is drawn.
    void want(const Texture& texture, float under_a_pixel, int lines);
    // Has them ready. Where the finest detail alone is missing, that follows some frames later; not so with at_once.
    void fetch(bool at_once);
    // No frame waits: what is missing is seen small until it has been unpacked.
    bool live = false;
    bool new_place = true;  // but for its first picture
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

    // Bytes of pictures: from there on more of them come half as large as they are seen, until others have gone.
    size_t picture_room = SIZE_MAX;

    // Bytes on the card, smaller copies for the distance included.
    size_t picture_bytes() const;
    size_t form_bytes() const;

    // Now and then: what died, joined forms and pictures long unseen.
    void drop_dead();
    // All pictures from files, seen or not, and all joined forms.
    void change_place();

private:
    struct GpuTexture {
        Handle<const Texture> original;
        uint32_t version = 0;
        gl::TextureName name;
        IVec2 size{0};
        size_t bytes = 0;
        // Of a picture from a file: how often its sides are halved.
        static constexpr int NONE = 99;
        int halvings = NONE, asked = NONE;  // on the card, on their way there
        int wanted = NONE;                  // by the view that is about to be drawn
        int seen = NONE, seen_before = NONE;  // the least wanted in this while and in the one before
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
        mutable int rounds_unused = 0;  // of drop_dead()
    };
    void upload(GpuTexture& to, const Texture& texture, const Image& image, Use use, IVec2 rows);
    static GLenum format_of(const Texture& texture, Use use);
    void set_reading(const Texture& texture, Use use) const;
    // Unpacked, and so far on the card as there was time.
    struct Coming {
        PictureReader::Done picture;
        gl::TextureName name;
        int rows = 0;
    };
    void ask(GpuTexture& known, const Texture& texture, int halvings);
    void ask_for_glimpses();
    void show_glimpse(GpuTexture& known, const Texture& texture);
    bool leave_glimpse(GpuTexture& known, const Texture& texture, Use use);
    void shrink(GpuTexture& known, const Texture& texture, int halvings);
    // With room for so many bytes. accept(): whether any had come; lay(): whether it is whole now.
    bool accept(std::vector<PictureReader::Done> pictures, size_t room);
    bool lay(GpuTexture& known, const Texture& texture, Coming& coming, size_t& room);
    void fit_to_sight();

    gl::TextureName _white, _clear, _flat_normal;
    float _sharpness = 1;
    std::unordered_map<uint64_t, GpuTexture> _textures[2];
    std::vector<std::pair<const Texture*, GpuTexture*>> _wanted;
    PictureReader _reader;
    std::deque<Coming> _coming;
    std::vector<std::weak_ptr<const Texture>> _unseen;  // of which the card has nothing
    int _rounds = 0;
    std::unordered_map<uint64_t, GpuMesh> _meshes;
    std::unordered_map<uint64_t, Shaped> _shaped;
    std::unordered_map<uint64_t, GpuBatch> _batches;
    std::unordered_map<uint64_t, Joined> _joined;
    std::unordered_map<uint64_t, Picture> _pictures;
};

}  // namespace engine
