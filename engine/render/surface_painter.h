// Draws surfaces into the framebuffer that is bound: their material, their place and their bones. Also the one triangle
// that covers a whole picture. Remembers what it left set, to spare the driver.
#pragma once

#include "engine/render/draw_list.h"
#include "engine/render/gpu_store.h"
#include "engine/render/picture_spread.h"
#include "engine/render/program.h"

namespace engine {

class SurfacePainter {
public:
    SurfacePainter(ShaderLibrary& shaders, GpuStore& store);

    void begin();  // before each picture
    void send_palettes(const std::vector<BonePalette>& palettes);
    // All pictures that the list's materials and the sky show, as large as they are seen; see GpuStore::fetch.
    void fetch_pictures(const DrawList& list, const Material* sky, int lines, bool at_once);

    // With the item's own material. `blur` is a length in m that nobody can see: it chooses the level of detail.
    void draw_solid(const DrawItem& item, float blur);
    void draw_blended(const DrawItem& item, float blur);
    // With a program that use() has set, whatever the material says.
    const Program& use(const std::string& shader);
    void draw_form(const DrawItem& item, const Program& with, float opacity, float blur);
    void draw_body(const DrawList::Body& body, const Program& with);
    void draw_whole_picture();

    void set_parameters(const Program& to,
                        const ShaderMaterial* from);  // what the material leaves out gets its default
    void bind_texture(int unit, GLuint texture);
    void set_cull(const Material* material);
    void set_edges(const Material* material);

    int draws = 0, triangles = 0;  // since begin()

private:
    void want(const Material& material, float under_a_pixel, int lines);
    void use_material(const Material* wanted);
    void set_standard(const Program& to, const StandardMaterial& from);
    void place(const DrawItem& item, const Program& with, float opacity);
    void draw_surface(const GpuSurface& surface, GLuint array, size_t level, GLsizei copies);

    ShaderLibrary& _shaders;
    GpuStore& _store;
    PictureSpread _spread;
    gl::VertexArray _nothing;
    gl::Buffer _bones;
    std::vector<size_t> _palette_offsets;  // bytes
    int _palette = -1;
    const Program* _program = nullptr;  // of the material below; none: another one is in use
    const Material* _material = nullptr;
};

}  // namespace engine
