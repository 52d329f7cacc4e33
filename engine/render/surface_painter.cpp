/*
 * Sends forms to OpenGL and leaves out changes of state that are already made. begin() resets what
 * is remembered, send_palettes() uploads the bones that place() picks from, and fetch_pictures()
 * tells the store how finely each texture is seen. draw_solid() and draw_blended() set the item's
 * material and end in draw_form(); a caller with a program of its own takes use() and draw_form()
 * instead. _program and _material say what is set now, and use() clears _program so that the next
 * item sets its material in full.
 */
#include "engine/render/surface_painter.h"

#include <algorithm>

namespace engine {

namespace {

constexpr size_t MOST_BONES = 128;  // as in shaders/lib/frame.glsl
constexpr size_t PALETTE_SIZE = MOST_BONES * 3 * sizeof(Vec4);

// A frame as the shaders read it: three rows.
void put_rows(const Transform& from, Vec4* rows) {
    const Basis& b = from.basis;
    for (int i = 0; i < 3; ++i) rows[i] = Vec4(b[0][i], b[1][i], b[2][i], from.origin[i]);
}

// A flag or a single number goes into all four places, Vec2(3, 4) becomes 3, 4, 0, 0 and a Vec3
// gets 1 as its fourth. A texture, which is no number, gives zeros.
Vec4 numbers_of(const ShaderValue& value) {
    if (const auto* flag = std::get_if<bool>(&value)) return Vec4(*flag ? 1.0f : 0.0f);
    if (const auto* number = std::get_if<float>(&value)) return Vec4(*number);
    if (const auto* two = std::get_if<Vec2>(&value)) return Vec4(*two, 0, 0);
    if (const auto* three = std::get_if<Vec3>(&value)) return Vec4(*three, 1);
    if (const auto* four = std::get_if<Vec4>(&value)) return *four;
    if (const auto* color = std::get_if<Color>(&value)) return Vec4(color->linear(), color->a);
    return Vec4(0.0f);
}

}  // namespace

SurfacePainter::SurfacePainter(ShaderLibrary& shaders, GpuStore& store) : _shaders(shaders), _store(store) {}

void SurfacePainter::begin() {
    draws = triangles = 0;
    _program = nullptr;
    // Vertices without these parts read them here; the values stay while no array gives them.
    glVertexAttrib3f(1, 0, 1, 0);
    glVertexAttrib4f(2, 1, 0, 0, 1);
    glVertexAttrib2f(3, 0, 0);
    glVertexAttrib4f(4, 1, 1, 1, 1);
    for (const GLuint place : {5u, 7u}) glVertexAttribI4ui(place, 0, 0, 0, 0), glVertexAttrib4f(place + 1, 0, 0, 0, 0);
    glVertexAttrib4f(9, 1, 0, 0, 0);
    glVertexAttrib4f(10, 0, 1, 0, 0);
    glVertexAttrib4f(11, 0, 0, 1, 0);
    glVertexAttrib4f(12, 1, 1, 1, 1);
    glVertexAttrib4f(13, 0, 0, 0, 0);
}

void SurfacePainter::send_palettes(const std::vector<BonePalette>& palettes) {
    const size_t step = gl::block_step();
    std::vector<uint8_t> data;
    _palette_offsets.clear();
    for (const BonePalette& from : palettes) {
        const size_t at = data.size(), count = std::min(from.bones.size(), MOST_BONES);
        _palette_offsets.push_back(at);
        // Each palette starts at a multiple of step, as OpenGL asks of a bound range: with a step
        // of 256, ten bones take 480 bytes and the next palette starts 512 further. Bones past
        // MOST_BONES are left out. The resize can move the data, so the pointer is taken after it.
        data.resize(at + (count * 3 * sizeof(Vec4) + step - 1) / step * step);
        auto* rows = reinterpret_cast<Vec4*>(&data[at]);
        for (size_t i = 0; i < count; ++i) put_rows(from.bones[i], rows + i * 3);
    }
    data.resize(data.size() + PALETTE_SIZE);  // the last range reaches beyond its palette
    glBindBuffer(GL_UNIFORM_BUFFER, *_bones);
    glBufferData(GL_UNIFORM_BUFFER, GLsizeiptr(data.size()), data.data(), GL_STREAM_DRAW);
    glBindBufferRange(GL_UNIFORM_BUFFER, blocks::bones, *_bones, 0, GLsizeiptr(PALETTE_SIZE));
    // The offsets are new, so place() has to bind again even for the same index.
    _palette = -1;
}

// --- materials

void SurfacePainter::bind_texture(int unit, GLuint texture) { gl::bind_texture(unit, GL_TEXTURE_2D, texture); }

// draw_form() must get this same program, since its uniforms go to the one in use. The edges of an
// earlier cut-out are turned off here; culling stays as it was.
const Program& SurfacePainter::use(const std::string& shader) {
    const Program& program = _shaders.get(shader);
    program.use();
    gl::turn(GL_SAMPLE_ALPHA_TO_COVERAGE, false);
    _program = nullptr;
    return program;
}

// Walks both lists once, side by side. With parameters glow and tint and uniforms shine and tint,
// glow is passed over, shine finds tint ahead of it and takes its fallback, then tint meets its
// value. A parameter that the program does not know is ignored.
void SurfacePainter::set_parameters(const Program& to, const ShaderMaterial* from) {
    static const decltype(ShaderMaterial::parameters) none;
    const auto& parameters = from ? from->parameters : none;
    auto at = parameters.begin();  // both lists are in the order of names
    for (const Program::Uniform& uniform : to.uniforms()) {
        while (at != parameters.end() && at->first < uniform.name) ++at;
        const ShaderValue* value = at != parameters.end() && at->first == uniform.name ? &at->second : nullptr;
        if (uniform.unit < 0) {
            const auto& f = uniform.fallback;
            Program::put(uniform, value ? numbers_of(*value) : Vec4(f[0], f[1], f[2], f[3]));
            continue;
        }
        const auto* texture = value ? std::get_if<std::shared_ptr<Texture>>(value) : nullptr;
        GLuint bound;
        // A missing texture, an empty pointer and a value that is no texture get the same: a flat
        // normal where the name contains "normal", white elsewhere.
        if (texture && *texture) bound = _store.texture(texture->get(), GpuStore::Use::surface);
        else bound = uniform.name.find("normal") != std::string::npos ? _store.flat_normal() : _store.white();
        bind_texture(uniform.unit, bound);
    }
}

void SurfacePainter::want(const Material& material, float under_a_pixel, int lines) {
    if (const auto* standard = dynamic_cast<const StandardMaterial*>(&material)) {
        // With a uv_scale of 4 by 2, a spread of 0.01 on the form is 0.04 by 0.02 on the picture;
        // the smaller one counts, for the sharper size. The sign only mirrors.
        const Vec2 scale = glm::abs(standard->uv_scale);
        for (const auto* picture : {&standard->albedo_texture, &standard->normal_texture, &standard->roughness_texture,
                                    &standard->emission_texture})
            if (*picture) _store.want(**picture, under_a_pixel * std::min(scale.x, scale.y), lines);
        return;
    }
    const auto* shader = dynamic_cast<const ShaderMaterial*>(&material);
    if (!shader) return;
    for (const Program::Uniform& uniform : _shaders.get(shader->shader).uniforms()) {
        if (uniform.unit < 0) continue;
        const auto at = shader->parameters.find(uniform.name);
        const auto* picture =
            at == shader->parameters.end() ? nullptr : std::get_if<std::shared_ptr<Texture>>(&at->second);
        // A shader may look one size closer than the form would have it.
        if (picture && *picture) _store.want(**picture, uniform.at_uv ? under_a_pixel / 2 : 0, lines);
    }
}

void SurfacePainter::fetch_pictures(const DrawList& list, const Material* sky, int lines, bool at_once) {
    if (sky) want(*sky, 0, lines);
    for (const auto* items : {&list.solid, &list.blended}) {
        const Material* material = nullptr;
        float least = 0;  // of the items in a row that share it
        // Neighbours with one material ask once, with the smallest spread among them: 0.02 and
        // 0.005 for one, then 0.01 for another, ask for 0.005 when the material changes and for
        // 0.01 after the loop. An item without a material does not end the run.
        for (const DrawItem& item : *items) {
            if (!item.material) continue;
            const float spread = _spread.under_a_pixel(item);
            if (item.material != material && material) want(*material, least, lines);
            least = item.material == material ? std::min(least, spread) : spread;
            material = item.material;
        }
        if (material) want(*material, least, lines);
    }
    _store.fetch(at_once);
}

void SurfacePainter::set_standard(const Program& to, const StandardMaterial& from) {
    const auto texture = [&](const char* name, const std::shared_ptr<Texture>& picture, GLuint missing) {
        const int unit = to.unit(name);
        if (unit >= 0) bind_texture(unit, picture ? _store.texture(picture.get(), GpuStore::Use::surface) : missing);
    };
    texture("albedo_texture", from.albedo_texture, _store.white());
    texture("normal_texture", from.normal_texture, _store.flat_normal());
    texture("roughness_texture", from.roughness_texture, _store.white());
    texture("emission_texture", from.emission_texture, _store.white());
    const float relief = from.normal_texture ? from.normal_scale : 0.0f;
    to.set("albedo", Vec4(from.albedo.linear(), from.albedo.a));
    to.set("surface", Vec4(from.roughness, from.metallic, from.specular, relief));
    to.set("emission", Vec4(from.emission.linear(), 0));
    // -1 lies below every alpha, so only a cut-out gets a threshold that can be met.
    to.set("cut_at", from.blend == Blend::cut_out ? from.cut_at : -1.0f);
    to.set("unshaded", from.unshaded ? 1.0f : 0.0f);
    to.set("display_picture", dynamic_cast<const ViewTexture*>(from.albedo_texture.get()) ? 1.0f : 0.0f);
    to.set("uv_place", Vec4(from.uv_scale, from.uv_offset));
    to.set("has_vertex_color", from.vertex_color ? 1.0f : 0.0f);
}

// A cut-out's edge covers a share of a pixel's samples: letters and leaves end without steps.
void SurfacePainter::set_edges(const Material* material) {
    gl::turn(GL_SAMPLE_ALPHA_TO_COVERAGE, material && material->blend == Blend::cut_out);
}

void SurfacePainter::set_cull(const Material* material) {
    const Cull cull = material ? material->cull : Cull::back;
    gl::turn(GL_CULL_FACE, cull != Cull::none);
    gl::set_culled(cull == Cull::front ? GL_FRONT : GL_BACK);
}

void SurfacePainter::use_material(const Material* wanted) {
    // Compares addresses, not contents: items in a row that share a material set it once, but a
    // change to that material between them goes unseen until another material, use() or begin()
    // comes between.
    if (_program && wanted == _material) return;
    const auto* shader = dynamic_cast<const ShaderMaterial*>(wanted);
    const Program& standard = _shaders.get("standard");
    const Program& next = shader ? _shaders.get(shader->shader) : standard;
    // The program must be in use before its uniforms are sent.
    if (&next != _program) next.use();
    _program = &next;
    _material = wanted;
    if (&next == &standard) {
        // Also what stands in for a shader that cannot be built.
        static const StandardMaterial plain;
        const auto* own = dynamic_cast<const StandardMaterial*>(wanted);
        set_standard(next, own ? *own : plain);
    } else {
        set_parameters(next, shader);
    }
    set_cull(wanted);
    set_edges(wanted);
}

// --- forms

void SurfacePainter::place(const DrawItem& item, const Program& with, float opacity) {
    const Transform& frame = item.node->world_transform();
    const Material* m = item.material;
    Vec4 object[4];
    put_rows(frame, object);
    const bool shadowed = !m || m->receives_shadows, two_sided = m && m->cull == Cull::none;
    object[3] = Vec4(opacity, shadowed ? 1 : 0, two_sided ? 1 : 0, m ? int(m->billboard) : 0);
    glUniform4fv(with.object_place(), 4, &object[0].x);
    // A mirrored frame reverses the order of a triangle's corners; without this, culling would
    // take the wrong side.
    gl::set_front(frame.mirrored() ? GL_CW : GL_CCW);
    // Items without bones leave the bound palette alone. send_palettes() must have run with the
    // palettes of this list, for item.palette is an index into its offsets.
    if (item.palette >= 0 && item.palette != _palette) {
        _palette = item.palette;
        const auto offset = GLintptr(_palette_offsets[size_t(_palette)]);
        glBindBufferRange(GL_UNIFORM_BUFFER, blocks::bones, *_bones, offset, GLsizeiptr(PALETTE_SIZE));
    }
}

// The offset counts bytes into the index buffer; a surface without indices starts at its first
// vertex. 300 indices in 10 copies count as 1000 triangles.
void SurfacePainter::draw_surface(const GpuSurface& surface, GLuint array, size_t level, GLsizei copies) {
    const GpuSurface::Level& drawn = surface.levels[level];
    const void* offset = reinterpret_cast<const void*>(drawn.offset);
    glBindVertexArray(array);
    if (surface.index_type) glDrawElementsInstanced(surface.mode, drawn.count, surface.index_type, offset, copies);
    else glDrawArraysInstanced(surface.mode, 0, drawn.count, copies);
    ++draws;
    triangles += drawn.count / 3 * copies;
}

void SurfacePainter::draw_form(const DrawItem& item, const Program& with, float opacity, float blur) {
    place(item, with, opacity);
    const auto part = size_t(item.surface);
    // A batch draws all its instances in one call, with level 0 whatever their size.
    if (item.batch) {
        const GpuBatch& batch = _store.batch(*item.batch);
        const GpuSurface& surface = _store.mesh(*item.mesh).surfaces[part];
        return draw_surface(surface, batch.arrays[part].known(), 0, GLsizei(item.batch->instances().size()));
    }
    const bool shaped = !item.mesh->surfaces[part].shapes.empty();
    const GpuMesh& mesh = shaped ? _store.shaped_mesh(*item.instance) : _store.mesh(*item.mesh);
    const GpuSurface& surface = mesh.surfaces[part];
    // An error is a share of the form's size. With errors of 0.01 and 0.03 for levels 1 and 2, a
    // size of 2 and a blur of 0.04, level 1 is off by 0.02 and passes, level 2 by 0.06 and stops
    // the search.
    size_t level = 0;
    while (level + 1 < surface.levels.size() && surface.levels[level + 1].error * item.size < blur) ++level;
    draw_surface(surface, surface.array.known(), level, 1);
}

void SurfacePainter::draw_body(const DrawList::Body& body, const Program& with) {
    place(body.item, with, 1);
    const GpuSurface& surface = _store.joined(body.key, body.parts);
    draw_surface(surface, surface.array.known(), 0, 1);
}

void SurfacePainter::draw_whole_picture() {
    // Core OpenGL needs a vertex array bound even where no attribute is read from one.
    glBindVertexArray(*_nothing);
    glDrawArrays(GL_TRIANGLES, 0, 3);
    ++draws;
}

// Sets neither blending nor the depth test: both stay as the caller or an earlier draw_blended()
// left them.
void SurfacePainter::draw_solid(const DrawItem& item, float blur) {
    use_material(item.material);
    gl::set_depth_writes(!item.material || item.material->depth_write);
    draw_form(item, *_program, 1, blur);
}

void SurfacePainter::draw_blended(const DrawItem& item, float blur) {
    gl::turn(GL_DEPTH_TEST, !item.material || item.material->depth_test);
    const Blend blend = item.material ? item.material->blend : Blend::opaque;
    if (blend == Blend::alpha || blend == Blend::additive) {
        use_material(item.material);
        gl::set_depth_writes(false);
        gl::turn(GL_BLEND, true);
        // Additive light leaves the target's alpha as it is; for Blend::alpha the second pair adds
        // coverage up: 0.5 over 0.5 gives 0.75.
        if (blend == Blend::additive) gl::set_blend(GL_SRC_ALPHA, GL_ONE, GL_ZERO, GL_ONE);
        else gl::set_blend(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
        return draw_form(item, *_program, item.opacity, blur);
    }
    gl::turn(GL_BLEND, false);
    if (item.opacity >= 1) return draw_solid(item, blur);
    // A solid thing that fades: its nearest faces first, into the depth alone, so that its inside never shows.
    glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
    draw_solid(item, blur);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    gl::turn(GL_BLEND, true);
    // The second pass fades by this constant, not by the shader: at 0.3 the target keeps 0.7 of
    // what it had. It meets its own depths, so the depth test has to let equal ones through.
    glBlendColor(0, 0, 0, item.opacity);
    gl::set_blend(GL_CONSTANT_ALPHA, GL_ONE_MINUS_CONSTANT_ALPHA);
    draw_solid(item, blur);
}

}  // namespace engine
