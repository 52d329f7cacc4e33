/*
 * Draws the depth of what stands in the sun's way into a texture array, one layer for each split,
 * and binds that array for the surface shaders. ShadowMaps::draw sizes the array, picks each
 * split's matrices through FrameBlocks and lets draw_split choose and draw the casters. The splits
 * must have been sent to the same FrameBlocks before. drop_unused gives the memory back when
 * shadows have not been drawn for a while.
 */
#include "engine/render/shadow_maps.h"

#include <algorithm>
#include <utility>

namespace engine {

namespace {

// The picture whose alpha cuts a material's form.
const Texture* form_of(const Material& material) {
    if (const auto* standard = dynamic_cast<const StandardMaterial*>(&material)) return standard->albedo_texture.get();
    const auto* shader = dynamic_cast<const ShaderMaterial*>(&material);
    return shader ? shader->get<std::shared_ptr<Texture>>("albedo_tex").get() : nullptr;
}

}  // namespace

void ShadowMaps::fit(int size, int layers) {
    // Layers are kept when fewer are asked for: with 4 there, 3 at the same size changes nothing.
    // A new size, larger or smaller, makes the array anew with just the layers asked for.
    if (_size == size && _layers >= layers) return;
    _size = size, _layers = layers;
    gl::fill_texture(GL_TEXTURE_2D_ARRAY, *_map);
    glTexImage3D(GL_TEXTURE_2D_ARRAY, 0, GL_DEPTH_COMPONENT24, size, size, layers, 0, GL_DEPTH_COMPONENT,
                 GL_UNSIGNED_INT, nullptr);
    // There is one mip level, so the default minifying filter would leave the texture incomplete.
    // The compare mode makes a shadow sampler return the result of a depth test instead of the
    // depth.
    for (const auto& [name, value] : {std::pair(GL_TEXTURE_MIN_FILTER, GL_LINEAR),
                                      {GL_TEXTURE_MAG_FILTER, GL_LINEAR},
                                      {GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE},
                                      {GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE},
                                      {GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE}}) {
        glTexParameteri(GL_TEXTURE_2D_ARRAY, GLenum(name), value);
    }
}

void ShadowMaps::draw(const DrawList& list, const std::vector<ShadowSplit>& splits, int size, SurfacePainter& painter,
                      GpuStore& store, FrameBlocks& frames) {
    // Even a world without shadows binds a real texture, of one texel.
    if (_size == 0) fit(1, 1);
    if (!splits.empty()) {
        fit(std::max(size, 16), int(splits.size()));
        _used = true;
        glBindFramebuffer(GL_FRAMEBUFFER, *_frame);
        glViewport(0, 0, _size, _size);
        gl::turn(GL_DEPTH_TEST, true);
        gl::set_depth_writes(true);
        gl::turn(GL_BLEND, false);
        gl::turn(GL_POLYGON_OFFSET_FILL, true);
        // Pushes the stored depths a little away from the sun, so that a lit surface does not
        // shade itself.
        glPolygonOffset(1.5f, 2.0f);
        for (size_t i = 0; i < splits.size(); ++i) {
            glFramebufferTextureLayer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, *_map, 0, GLint(i));
            const GLenum no_colour = GL_NONE;
            // The framebuffer has a depth layer and no colour to draw into.
            glDrawBuffers(1, &no_colour);
            glClear(GL_DEPTH_BUFFER_BIT);
            frames.use_split(i);
            draw_split(list, splits[i], painter, store);
        }
        gl::turn(GL_POLYGON_OFFSET_FILL, false);
        // Back to the eye's matrices, or the scene would be drawn as the last split sees it.
        frames.use_eye();
    }
    gl::bind_texture(units::shadow_map, GL_TEXTURE_2D_ARRAY, *_map);
}

void ShadowMaps::drop_unused() {
    // Reads the mark and clears it in one step. Shadows last drawn between two calls survive the
    // next call and shrink to one texel at the one after it.
    if (!std::exchange(_used, false)) fit(1, 1);
}

void ShadowMaps::draw_split(const DrawList& list, const ShadowSplit& split, SurfacePainter& painter, GpuStore& store) {
    // What stands between the sun and the split throws shadows into it, however far away.
    const Frustum frustum(split.casters, false);
    const Program& caster = painter.use("shadow_caster");
    // -1 stands for no cutting. This and the culling below also serve casters without a material
    // at the head of the list, since `last` starts as null and they change nothing.
    caster.set("cut_at", -1.0f);
    gl::turn(GL_CULL_FACE, false);
    for (const DrawList::Body& body : list.bodies) {
        if (frustum.meets(body.bounds)) painter.draw_body(body, caster);
    }
    const Material* last = nullptr;
    for (const DrawList::Caster& one : list.casters) {
        // Laces and buttons throw no shadow that fills a texel far away.
        if (one.item.size < split.texel * 4 || !frustum.meets(one.bounds)) continue;
        // Settings change only where the material does, so neighbours that share one cost nothing
        // more. Each change sets cut_at again, or a solid form would be cut like the one before
        // it.
        if (const Material* material = one.item.material; material != last) {
            last = material;
            const bool cut = material && material->blend == Blend::cut_out;
            caster.set("cut_at", cut ? material->cut_at : -1.0f);
            if (cut) {
                const GLuint form = store.texture(form_of(*material), GpuStore::Use::surface);
                painter.bind_texture(caster.unit("albedo_texture"), form);
            }
            painter.set_cull(material);
        }
        painter.draw_form(one.item, caster, 1, split.texel);
    }
}

}  // namespace engine
