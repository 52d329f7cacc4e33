/*
 * Keeps copies on the card of textures, meshes, shaped meshes, batches, joined forms and pictures
 * of views, each in a map by the id or key of its source. Where the source has a version, a
 * request compares it with the entry's and uploads only on a difference. Vertex data passes
 * through VertexPacker, which yields both the bytes and the layout that describes them, so the two
 * agree. drop_dead(), called round by round, removes entries whose source is gone and joined forms
 * long unused. Uploads bind objects directly and leave vertex array 0 bound where they touched
 * one.
 */
#include "engine/render/gpu_store.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "engine/visual/cover_texture.h"

namespace engine {

namespace {

constexpr GLuint FIRST_INSTANCE_PLACE = 9;  // as in shaders/lib/frame.glsl

// Alpha is a share and not a colour, so it stays as it is.
std::array<float, 4> linear(const Vec4& c) { return {to_linear(c.x), to_linear(c.y), to_linear(c.z), c.w}; }

// Scaled by 32767 on both sides of zero: 1 gives 32767, -1 gives -32767 and 0 stays exactly 0.
// Clamped first, because a value slightly over 1 would wrap around to a negative number.
int16_t signed_share(float value) { return int16_t(std::lround(clamp(value, -1.0f, 1.0f) * 32767.0f)); }

// Vertices side by side, with only the parts that the surface has.
class VertexPacker {
public:
    // One vertex attribute: its place in the shader, its numbers and its offset in bytes from the
    // start of a vertex.
    struct Part {
        GLuint place;
        GLint count;
        GLenum type;
        bool normalized, whole;
        size_t offset;
    };
    template <class T, size_t N, class Fill>
    void add(GLuint place, GLenum type, bool normalized, bool whole, Fill&& fill) {
        // The offset is the stride so far, so the order of the add() calls is the order in memory.
        // Positions (12 bytes), normals (8) and uvs (8) begin at 0, 12 and 20, and the stride ends
        // at 28.
        _parts.push_back({place, GLint(N), type, normalized, whole, _stride});
        const size_t at = _stride;
        // Rounded up to four bytes, so that each part begins at a multiple of four.
        _stride += (sizeof(T) * N + 3) / 4 * 4;
        // The bytes are written only in pack(): the stride is not final until the last part has
        // been added. The fill functions of packer_for() refer to the surface, which therefore has
        // to outlive the packer.
        _fills.push_back([at, fill](std::vector<uint8_t>& data, size_t stride) {
            for (size_t i = 0, to = at; to < data.size(); ++i, to += stride) {
                const std::array<T, N> value = fill(i);
                std::memcpy(&data[to], value.data(), sizeof value);
            }
        });
    }
    std::vector<uint8_t> pack(size_t count) const {
        std::vector<uint8_t> data(count * _stride);
        for (const auto& fill : _fills) fill(data, _stride);
        return data;
    }
    // Of the vertex array and array buffer that are bound.
    void describe() const {
        for (const Part& part : _parts) {
            glEnableVertexAttribArray(part.place);
            const void* offset = reinterpret_cast<const void*>(part.offset);
            if (part.whole) glVertexAttribIPointer(part.place, part.count, part.type, GLsizei(_stride), offset);
            else glVertexAttribPointer(part.place, part.count, part.type, part.normalized, GLsizei(_stride), offset);
        }
    }

private:
    std::vector<Part> _parts;
    std::vector<std::function<void(std::vector<uint8_t>&, size_t)>> _fills;
    size_t _stride = 0;
};

// Decides the layout of a surface's vertices. Empty lists are left out, so two surfaces may differ
// in stride. upload_surface() and batch() both take the layout from here: a change reaches the
// data and the description alike.
VertexPacker packer_for(const Surface& s) {
    VertexPacker packer;
    packer.add<float, 3>(0, GL_FLOAT, false, false, [&s](size_t i) {
        return std::array{s.positions[i].x, s.positions[i].y, s.positions[i].z};
    });
    if (!s.normals.empty()) {
        packer.add<int16_t, 4>(1, GL_SHORT, true, false, [&s](size_t i) {
            const Vec3& n = s.normals[i];
            return std::array<int16_t, 4>{signed_share(n.x), signed_share(n.y), signed_share(n.z), 0};
        });
    }
    if (!s.tangents.empty()) {
        // The fourth number is packed along with the direction, unlike that of the normals, which
        // is a mere filler to reach eight bytes.
        packer.add<int16_t, 4>(2, GL_SHORT, true, false, [&s](size_t i) {
            const Vec4& t = s.tangents[i];
            return std::array<int16_t, 4>{signed_share(t.x), signed_share(t.y), signed_share(t.z), signed_share(t.w)};
        });
    }
    if (!s.uvs.empty())
        packer.add<float, 2>(3, GL_FLOAT, false, false, [&s](size_t i) { return std::array{s.uvs[i].x, s.uvs[i].y}; });
    if (!s.colors.empty())
        packer.add<float, 4>(4, GL_FLOAT, false, false, [&s](size_t i) { return linear(s.colors[i]); });
    // Each set of four weights takes two places: 5 and 6, then 7 and 8. Eight weights per vertex
    // are the limit, for a third set would begin at 9, where the instances have theirs.
    for (int set = 0; set < s.weights_per_vertex / 4; ++set) {
        const size_t width = size_t(s.weights_per_vertex), first = size_t(set) * 4;
        packer.add<uint8_t, 4>(GLuint(5 + set * 2), GL_UNSIGNED_BYTE, false, true, [&s, width, first](size_t i) {
            std::array<uint8_t, 4> bones;
            // Indices above 127 are held at 127, which also keeps them within a byte.
            for (size_t k = 0; k < 4; ++k) bones[k] = uint8_t(std::min<int>(s.bones[i * width + first + k], 127));
            return bones;
        });
        packer.add<float, 4>(GLuint(6 + set * 2), GL_FLOAT, false, false, [&s, width, first](size_t i) {
            const float* w = &s.weights[i * width + first];
            return std::array{w[0], w[1], w[2], w[3]};
        });
    }
    return packer;
}

void upload_surface(GpuSurface& to, const Surface& surface) {
    const size_t count = surface.positions.size();
    // Bound before the buffers: the array records the attributes and the index buffer bound from
    // here on. It is still bound on return, and the caller has to unbind it.
    glBindVertexArray(*to.array);
    const VertexPacker packer = packer_for(surface);
    const std::vector<uint8_t> data = packer.pack(count);
    glBindBuffer(GL_ARRAY_BUFFER, *to.vertices);
    glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(data.size()), data.data(), GL_STATIC_DRAW);
    packer.describe();
    to.bytes = data.size();

    to.mode = surface.strip ? GL_TRIANGLE_STRIP : GL_TRIANGLES;
    to.levels.clear();
    to.index_type = 0;
    // Neither indices nor coarser levels: the vertices are drawn in their order. index_type stays
    // 0, by which batch() knows that there is no index buffer to bind.
    if (surface.indices.empty() && surface.lods.empty()) {
        to.levels.push_back({0, GLsizei(count), 0});
        return;
    }
    std::vector<uint32_t> all;
    // All levels of detail share one index buffer, one after the other. The offset is counted in
    // indices here and turned into bytes in send().
    const auto add = [&](const std::vector<uint32_t>& list, float error) {
        to.levels.push_back({error, GLsizei(list.size()), all.size()});
        all.insert(all.end(), list.begin(), list.end());
    };
    // Coarser levels have indices, and index_type holds for the whole surface, so the full level
    // gets the plain list 0, 1, 2 and so on.
    if (surface.indices.empty()) {
        std::vector<uint32_t> plain(count);
        for (size_t i = 0; i < count; ++i) plain[i] = uint32_t(i);
        add(plain, 0);
    } else {
        add(surface.indices, 0);
    }
    for (const Surface::Lod& lod : surface.lods) add(lod.indices, lod.error);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, *to.indices);
    const auto send = [&](const auto& list, GLenum type) {
        const size_t size = sizeof(list[0]);
        glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(list.size() * size), list.data(), GL_STATIC_DRAW);
        to.index_type = type;
        to.bytes += list.size() * size;
        // With 300 indices in the full level, the next one begins at 300, which is byte 600 with
        // 16 bits and byte 1200 with 32.
        for (GpuSurface::Level& level : to.levels) level.offset *= size;
    };
    if (count <= 65536) send(std::vector<uint16_t>(all.begin(), all.end()), GL_UNSIGNED_SHORT);
    else send(all, GL_UNSIGNED_INT);
}

void upload_mesh(GpuMesh& to, const std::vector<Surface>& surfaces) {
    // Surfaces that were there before keep their names on the card and are filled anew.
    to.surfaces.resize(surfaces.size());
    for (size_t i = 0; i < surfaces.size(); ++i) upload_surface(to.surfaces[i], surfaces[i]);
    // Otherwise an index buffer bound later would end up in the array of the last surface.
    glBindVertexArray(0);
}

// Looks only at the alpha of each pixel, bytes 3, 7, 11 and so on. No pixels at all count as
// solid.
bool is_solid(const uint8_t* pixels, size_t bytes) {
    for (size_t i = 3; i < bytes; i += 4) {
        if (pixels[i] != 255) return false;
    }
    return true;
}

void fill_one(gl::TextureName& name, std::array<uint8_t, 4> pixel) {
    gl::fill_texture(GL_TEXTURE_2D, *name);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, 1, 1, 0, GL_RGBA, GL_UNSIGNED_BYTE, pixel.data());
    // The default filter reads mipmaps, and with a single level the texture would count as
    // incomplete.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
}

}  // namespace

// Makes the textures of one pixel that stand in where there is no picture, so the context has to
// be current by now. 128, 128, 255 reads as a normal that points straight out of the surface.
GpuStore::GpuStore(bool software) {
    fill_one(_white, {255, 255, 255, 255});
    fill_one(_clear, {0, 0, 0, 0});
    fill_one(_flat_normal, {128, 128, 255, 255});
    if (epoxy_has_gl_extension("GL_EXT_texture_filter_anisotropic")) {
        glGetFloatv(GL_MAX_TEXTURE_MAX_ANISOTROPY_EXT, &_sharpness);
        // Where the processor draws, this filter makes a flat look over the ground forty times as slow.
        _sharpness = std::min(_sharpness, software ? 1.0f : 8.0f);
    }
}

// Sends the rows from rows.x up to but not including rows.y. Fewer rows than the image has go into
// the storage that is already there; all of them make new storage and set size, bytes and filters.
// A cover has one byte a pixel, other textures four.
void GpuStore::upload(GpuTexture& to, const Texture& texture, const Image& image, Use use, IVec2 rows) {
    const auto* cover = dynamic_cast<const CoverTexture*>(&texture);
    const GLenum channels = cover ? GL_RED : GL_RGBA;
    const size_t row = size_t(image.width) * (cover ? 1 : 4);
    const uint8_t* pixels = (cover ? cover->cover : image.pixels).data() + size_t(rows.x) * row;
    std::vector<uint8_t> multiplied;
    // Solid rows come out of the multiplication unchanged, so they are spared the copy.
    if (use == Use::canvas && !cover && !is_solid(pixels, size_t(rows.y - rows.x) * row)) {
        // Multiplied by alpha, clear pixels cannot darken their neighbours.
        multiplied.assign(pixels, pixels + size_t(rows.y - rows.x) * row);
        for (size_t i = 0; i + 3 < multiplied.size(); i += 4) {
            // Adding 127 rounds to the nearest: 200 at alpha 128 gives 25727 / 255 = 100. Alpha
            // itself is not touched.
            for (size_t k = 0; k < 3; ++k)
                multiplied[i + k] = uint8_t((multiplied[i + k] * multiplied[i + 3] + 127) / 255);
        }
        pixels = multiplied.data();
    }
    gl::fill_texture(GL_TEXTURE_2D, *to.name);
    if (rows.y - rows.x < image.height) {
        glTexSubImage2D(GL_TEXTURE_2D, 0, 0, rows.x, image.width, rows.y - rows.x, channels, GL_UNSIGNED_BYTE, pixels);
        // The smaller levels are not updated by glTexSubImage2D and would go on showing the old
        // rows.
        if (texture.mipmaps && texture.smooth) glGenerateMipmap(GL_TEXTURE_2D);
        return;
    }
    glTexImage2D(GL_TEXTURE_2D, 0, GLint(format_of(texture, use)), image.width, image.height, 0, channels,
                 GL_UNSIGNED_BYTE, pixels);
    const bool mipmaps = texture.mipmaps && texture.smooth;
    to.size = {image.width, image.height};
    // The smaller levels together add about a third: 4 / 3 with mipmaps, 3 / 3 without.
    to.bytes = row * size_t(image.height) * (mipmaps ? 4 : 3) / 3;
    if (mipmaps) glGenerateMipmap(GL_TEXTURE_2D);
    set_reading(texture, use);
}

// Surfaces with display colours are stored as sRGB, which the card turns into linear values on
// reading. A canvas reads the stored values as they are.
GLenum GpuStore::format_of(const Texture& texture, Use use) {
    if (dynamic_cast<const CoverTexture*>(&texture)) return GL_R8;
    return use == Use::surface && texture.display_colors ? GL_SRGB8_ALPHA8 : GL_RGBA8;
}

// Of the texture that is being filled.
void GpuStore::set_reading(const Texture& texture, Use use) const {
    // Mipmaps count only together with smoothing: a texture that is not smooth is read by its
    // nearest texel even when it asks for them.
    const bool mipmaps = texture.mipmaps && texture.smooth;
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER,
                    mipmaps          ? GL_LINEAR_MIPMAP_LINEAR
                    : texture.smooth ? GL_LINEAR
                                     : GL_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, texture.smooth ? GL_LINEAR : GL_NEAREST);
    for (const GLenum side : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T}) {
        // A canvas clamps at the edges even if the texture repeats.
        glTexParameteri(GL_TEXTURE_2D, side, texture.repeat && use == Use::surface ? GL_REPEAT : GL_CLAMP_TO_EDGE);
    }
    if (mipmaps && use == Use::surface && _sharpness > 1)
        glTexParameterf(GL_TEXTURE_2D, GL_TEXTURE_MAX_ANISOTROPY_EXT, _sharpness);
}

// Gives the name to bind, and uploads first if the version on the card is not the current one. A
// picture that fetch() has laid carries the current version and passes straight through. No
// texture or an empty image gives white, and a view without a picture gives clear.
GLuint GpuStore::texture(const Texture* texture, Use use) {
    if (!texture) return white();
    if (const auto* picture = dynamic_cast<const ViewTexture*>(texture)) {
        IVec2 size;
        const GLuint known = picture->view() ? known_view_picture(*picture->view(), size) : 0;
        return known ? known : *_clear;
    }
    if (texture->image.empty()) return white();
    GpuTexture& known = _textures[int(use)][texture->id()];
    // Drawn without a wish through want(): it counts as seen in the size it has, so fit_to_sight()
    // neither drops nor shrinks it.
    if (known.seen == GpuTexture::NONE) known.seen = known.halvings == GpuTexture::NONE ? 0 : known.halvings;
    if (known.version != texture->version) {
        const IVec2 rows = texture->changed_rows;
        // The changed rows are enough only when the card is exactly one version behind. After a
        // gap they may leave out what an earlier change touched, so the whole image goes.
        const bool few = known.original && known.version + 1 == texture->version && rows.x < rows.y;
        known.original = texture;
        known.version = texture->version;
        upload(known, *texture, texture->pixels(), use, few ? rows : IVec2(0, texture->image.height));
        // Only after the upload, which reads these pixels.
        texture->let_pixels_go();
        known.halvings = 0;
    }
    return *known.name;
}

gl::TextureName& GpuStore::view_picture(const View& view, IVec2 size) {
    Picture& picture = _pictures[view.id()];
    // Storage is made anew only for another size; the name stays the same. There is a single
    // level, hence a filter without mipmaps.
    if (picture.size != size) {
        picture.view = &view;
        picture.size = size;
        gl::fill_texture(GL_TEXTURE_2D, *picture.name);
        glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, size.x, size.y, 0, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    }
    return picture.name;
}

// Only looks and makes nothing: 0 if the view has no picture yet, and then `size` is left as it
// was.
GLuint GpuStore::known_view_picture(const View& view, IVec2& size) const {
    const auto at = _pictures.find(view.id());
    if (at == _pictures.end()) return 0;
    size = at->second.size;
    return at->second.name.known();
}

const GpuMesh& GpuStore::mesh(const Mesh& mesh) {
    GpuMesh& known = _meshes[mesh.id()];
    if (known.version != mesh.version()) {
        known.original = &mesh;
        known.version = mesh.version();
        upload_mesh(known, mesh.surfaces);
    }
    return known;
}

// Mixes the shapes into the vertices on the processor and keeps the result per instance, since two
// instances of one mesh may have different weights. It is made again only when the weights, the
// mesh or its version change.
const GpuMesh& GpuStore::shaped_mesh(const MeshInstance& instance) {
    const Mesh& mesh = *instance.mesh;
    std::vector<float> weights;
    // As many weights as the surface with the most shapes has; the others use the first of them.
    for (const Surface& surface : mesh.surfaces) {
        while (weights.size() < surface.shapes.size()) weights.push_back(instance.shape_weight(int(weights.size())));
    }
    // Also true when there are no shapes at all: such instances share the plain mesh.
    if (std::all_of(weights.begin(), weights.end(), [](float weight) { return weight == 0; })) return this->mesh(mesh);
    Shaped& known = _shaped[instance.id()];
    if (known.weights != weights || known.mesh.original != &mesh || known.mesh.version != mesh.version()) {
        known.original = &instance;
        known.weights = weights;
        known.mesh.original = &mesh;
        known.mesh.version = mesh.version();
        // A copy, because the mesh itself has to stay unshaped for others and for the next mix.
        std::vector<Surface> surfaces = mesh.surfaces;
        for (Surface& surface : surfaces) {
            for (size_t shape = 0; shape < surface.shapes.size(); ++shape) {
                const Surface::Shape& added = surface.shapes[shape];
                if (weights[shape] == 0) continue;
                for (size_t i = 0; i < added.positions.size(); ++i)
                    surface.positions[i] += added.positions[i] * weights[shape];
                for (size_t i = 0; i < added.normals.size() && i < surface.normals.size(); ++i)
                    surface.normals[i] += added.normals[i] * weights[shape];
            }
            // The sum of weighted normals has lost its length. Where the parts cancel out, the
            // normal points up.
            for (Vec3& normal : surface.normals) normal = normalized_or(normal, {0, 1, 0});
        }
        upload_mesh(known.mesh, surfaces);
    }
    return known.mesh;
}

// Keeps two things apart that change at different times: the buffer of instances follows the
// batch's version, the vertex arrays follow the mesh and its version. Moving the instances refills
// the buffer under the same name, so the arrays remain valid.
const GpuBatch& GpuStore::batch(const MultiMesh& batch) {
    GpuBatch& known = _batches[batch.id()];
    const GpuMesh& form = mesh(*batch.mesh);
    if (known.version != batch.version()) {
        struct Packed {
            // The rows of the transform, each with its part of the origin last: the dot product of
            // x and (position, 1) is the new x. With colour and custom values that makes five
            // groups of four floats, 80 bytes.
            float x[4], y[4], z[4];
            std::array<float, 4> color, custom;
        };
        std::vector<Packed> packed;
        packed.reserve(batch.instances().size());
        for (const MultiMesh::Instance& instance : batch.instances()) {
            const Basis& b = instance.transform.basis;
            const Vec3& o = instance.transform.origin;
            const Vec4& c = instance.custom;
            packed.push_back({{b[0].x, b[1].x, b[2].x, o.x},
                              {b[0].y, b[1].y, b[2].y, o.y},
                              {b[0].z, b[1].z, b[2].z, o.z},
                              linear(instance.color),
                              {c.x, c.y, c.z, c.w}});
        }
        glBindBuffer(GL_ARRAY_BUFFER, *known.instances);
        glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(packed.size() * sizeof(Packed)), packed.data(), GL_DYNAMIC_DRAW);
        known.original = &batch;
        known.version = batch.version();
    }
    if (known.mesh != batch.mesh->id() || known.mesh_version != form.version) {
        known.mesh = batch.mesh->id();
        known.mesh_version = form.version;
        known.arrays.clear();
        for (size_t i = 0; i < form.surfaces.size(); ++i) {
            const GpuSurface& surface = form.surfaces[i];
            gl::VertexArray array;
            glBindVertexArray(*array);
            // An attribute remembers the array buffer bound when it is described. So the vertices
            // are bound for the first parts, and the instances after that for theirs.
            glBindBuffer(GL_ARRAY_BUFFER, surface.vertices.known());
            packer_for(batch.mesh->surfaces[i]).describe();
            // The binding is part of the vertex array, which is why each new array needs its own.
            if (surface.index_type) glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, surface.indices.known());
            glBindBuffer(GL_ARRAY_BUFFER, *known.instances);
            for (GLuint k = 0; k < 5; ++k) {
                const GLuint place = FIRST_INSTANCE_PLACE + k;
                glEnableVertexAttribArray(place);
                // Places 9 to 13, at bytes 0, 16, 32, 48 and 64 of an instance.
                glVertexAttribPointer(place, 4, GL_FLOAT, GL_FALSE, 5 * sizeof(Vec4),
                                      reinterpret_cast<const void*>(k * sizeof(Vec4)));
                // Moves on once per instance instead of once per vertex.
                glVertexAttribDivisor(place, 1);
            }
            known.arrays.push_back(std::move(array));
        }
        glBindVertexArray(0);
    }
    return known;
}

// In the level of detail that a shadow needs, and with no other vertices.
static Surface join(const std::vector<const Surface*>& parts) {
    constexpr float UNSEEN = 0.004f;  // m that a shadow's rim may be off
    constexpr uint32_t NOT_YET = UINT32_MAX;
    // Takes over only positions, bones and weights; normals, uvs and colours are left behind.
    Surface all;
    for (const Surface* part : parts)
        all.weights_per_vertex = std::max(all.weights_per_vertex, part->weights_per_vertex);
    // Where each vertex of the current part went in the joined one, or NOT_YET. A vertex is copied
    // when an index first names it, and later indices reuse that place. For 7, 3, 7 two vertices
    // are copied and the indices are 0, 1, 0.
    std::vector<uint32_t> places;
    for (const Surface* part : parts) {
        const auto width = ptrdiff_t(part->weights_per_vertex);
        const auto add = [&](uint32_t corner) {
            uint32_t& place = places[corner];
            if (place == NOT_YET) {
                place = uint32_t(all.positions.size());
                all.positions.push_back(part->positions[corner]);
                const auto bones = part->bones.begin() + width * corner;
                const auto weights = part->weights.begin() + width * corner;
                all.bones.insert(all.bones.end(), bones, bones + width);
                all.weights.insert(all.weights.end(), weights, weights + width);
                // Every vertex must take up the same width. One with 4 weights in a form of 8 gets
                // four zeros, and the next begins at a multiple of 8 again.
                all.bones.resize(all.positions.size() * size_t(all.weights_per_vertex));
                all.weights.resize(all.bones.size());
            }
            all.indices.push_back(place);
        };
        const float size = glm::length(part->bounds().size());
        const std::vector<uint32_t>* corners = &part->indices;
        // The error is relative to the part's size: 0.001 on a part 2 m across is 0.002 m and
        // passes, 0.003 is 0.006 m and does not. The last level that passes is taken.
        for (const Surface::Lod& lod : part->lods) {
            if (lod.error * size < UNSEEN) corners = &lod.indices;
        }
        // Indices count from 0 in each part, so the table starts afresh.
        places.assign(part->positions.size(), NOT_YET);
        for (const uint32_t corner : *corners) add(corner);
        // A part without indices gives all its vertices in their order.
        for (uint32_t i = 0; corners->empty() && i < places.size(); ++i) add(i);
    }
    return all;
}

// The parts are read only when the key is new. Whoever changes them has to come with another key,
// or the old form is returned. Each call also starts the count of unused rounds again.
const GpuSurface& GpuStore::joined(uint64_t key, const std::vector<const Surface*>& parts) {
    const auto [at, fresh] = _joined.try_emplace(key);
    at->second.rounds_unused = 0;
    if (fresh) {
        upload_surface(at->second.surface, join(parts));
        glBindVertexArray(0);
    }
    return at->second.surface;
}

// What fetch() holds against picture_room. Pictures of views count with four bytes a pixel and no
// mipmaps; pictures still on their way, row by row, are not counted.
size_t GpuStore::picture_bytes() const {
    size_t bytes = 0;
    for (const auto& textures : _textures) {
        for (const auto& [id, texture] : textures) bytes += texture.bytes;
    }
    for (const auto& [id, picture] : _pictures) bytes += size_t(picture.size.x) * size_t(picture.size.y) * 4;
    return bytes;
}

// Vertices and indices of plain, shaped and joined forms. The instance buffers of batches are not
// part of it.
size_t GpuStore::form_bytes() const {
    size_t bytes = 0;
    const auto add = [&bytes](const GpuMesh& mesh) {
        for (const GpuSurface& surface : mesh.surfaces) bytes += surface.bytes;
    };
    for (const auto& [id, mesh] : _meshes) add(mesh);
    for (const auto& [id, shaped] : _shaped) add(shaped.mesh);
    for (const auto& [id, joined] : _joined) bytes += joined.surface.bytes;
    return bytes;
}

// Rounds that the joined form of a body stays unseen: it takes long to make, and who left the field comes back.
static constexpr int KEPT = 60;

// One call is one round. Erasing an entry deletes its objects on the card through their
// destructors, so the context has to be current.
void GpuStore::drop_dead() {
    constexpr int LONG = 4;  // rounds: some ten seconds
    if (++_rounds % LONG == 0) fit_to_sight();
    accept(_reader.take(), SIZE_MAX);  // also where nothing but flat pages is drawn
    // joined() sets the count to 0 and each round adds one, so a form goes in the 61st round in a
    // row without use.
    std::erase_if(_joined, [](const auto& entry) { return ++entry.second.rounds_unused > KEPT; });
    // What was made from a texture, mesh, instance, batch or view goes once that source no longer
    // exists, however recently it was drawn.
    for (auto& textures : _textures) std::erase_if(textures, [](const auto& entry) { return !entry.second.original; });
    std::erase_if(_meshes, [](const auto& entry) { return !entry.second.original; });
    std::erase_if(_shaped, [](const auto& entry) { return !entry.second.original; });
    std::erase_if(_batches, [](const auto& entry) { return !entry.second.original; });
    std::erase_if(_pictures, [](const auto& entry) { return !entry.second.view; });
}

}  // namespace engine
