#include "engine/render/renderer.h"

#include <algorithm>
#include <cstring>

#include "engine/core/log.h"
#include "engine/render/canvas_painter.h"
#include "engine/render/draw_list.h"
#include "engine/render/frame_block.h"
#include "engine/render/sky_light.h"
#include "engine/render/sun_shadows.h"
#include "engine/render/targets.h"
#include "engine/scene/tree.h"

namespace engine {

namespace {

constexpr size_t MOST_BONES = 128;  // as in shaders/lib/frame.glsl
constexpr int SHADOW_LAYERS = 4;

Vec4 light_of(const Color& color, float energy) { return Vec4(color.linear() * energy, 0); }

bool is_software(const std::string& device) { return device.find("llvmpipe") != std::string::npos || device.find("softpipe") != std::string::npos; }

// The lights of a world that count for one eye.
void place_lights(const WorldContents& world, const Vec3& eye, FrameBlock& frame, const Light*& sun) {
    sun = nullptr;
    const Light* fill = nullptr;
    std::vector<std::pair<float, const Light*>> lamps;
    for (const Light* light : world.lights) {
        if (light->energy <= 0) continue;
        if (light->kind == Light::Kind::point) {
            const float distance = glm::length(light->world_position() - eye);
            if (light->fade_from <= 0 || distance < light->fade_from + light->fade_length) lamps.emplace_back(distance, light);
        } else if (!sun || (light->shadows && !sun->shadows) || (light->shadows == sun->shadows && light->energy > sun->energy)) {
            fill = sun;
            sun = light;
        } else if (!fill || light->energy > fill->energy) {
            fill = light;
        }
    }
    const auto towards = [](const Light& light) { return normalized_or(light.world_transform().basis[2], {0, 1, 0}); };
    if (sun) frame.sun_direction = Vec4(towards(*sun), 0), frame.sun_light = light_of(sun->color, sun->energy);
    if (fill) frame.fill_direction = Vec4(towards(*fill), 0), frame.fill_light = light_of(fill->color, fill->energy);
    std::sort(lamps.begin(), lamps.end());
    for (size_t i = 0; i < std::min<size_t>(lamps.size(), 2); ++i) {
        const auto& [distance, lamp] = lamps[i];
        const float seen = lamp->fade_from > 0 && lamp->fade_length > 0 ? 1 - clamp((distance - lamp->fade_from) / lamp->fade_length, 0.0f, 1.0f) : 1.0f;
        frame.lamp_place[i] = Vec4(lamp->world_position(), 1 / std::max(lamp->range, 0.01f));
        frame.lamp_light[i] = light_of(lamp->color, lamp->energy * seen * 4);
    }
}

}  // namespace

struct Renderer::State {
    std::string name;
    bool embedded;
    ShaderLibrary shaders;
    GpuStore store;
    Targets targets;
    CanvasPainter canvas;
    CanvasList canvas_list;
    std::unordered_map<uint64_t, SkyLight> skies;  // by environment
    gl::VertexArray nothing;
    gl::Buffer frames, bones;
    GLint block_step = 256;
    gl::TextureName shadow_map;
    gl::Framebuffer shadow_frame, picture_frame;
    int shadow_size = 0;
    Counts counts;
    uint64_t drawings = 0;

    // What the last draw left set, to spare the driver.
    const Program* program = nullptr;
    const Material* material = nullptr;
    bool material_known = false;
    int palette = -1;

    State(std::string device, bool es) : name(std::move(device)), embedded(es), shaders(es), store(is_software(name)) {
        glGetIntegerv(GL_UNIFORM_BUFFER_OFFSET_ALIGNMENT, &block_step);
        if (!embedded) glEnable(GL_TEXTURE_CUBE_MAP_SEAMLESS);
        glDepthFunc(GL_LEQUAL);
    }

    size_t stepped(size_t size) const { return (size + size_t(block_step) - 1) / size_t(block_step) * size_t(block_step); }

    // --- small things

    void bind_texture(int unit, GLuint texture) {
        glActiveTexture(GLenum(GL_TEXTURE0 + unit));
        glBindTexture(GL_TEXTURE_2D, texture);
    }

    // One triangle over the whole of the bound framebuffer.
    const Program& begin_pass(const char* shader, Sheet& from, float upside = 1) {
        const Program& pass = shaders.get(shader);
        pass.use();
        program = nullptr;
        if (const int unit = pass.unit("picture"); unit >= 0) bind_texture(unit, from.texture());
        pass.set("picture_part", from.part());
        pass.set("texel", Vec4(from.texel(), 0, 0));
        pass.set("upside", upside);
        return pass;
    }
    void run_pass() {
        glBindVertexArray(*nothing);
        glDrawArrays(GL_TRIANGLES, 0, 3);
        ++counts.draws;
    }

    void set_parameters(const Program& to, const ShaderMaterial* from) {
        // Both lists are in the order of names.
        auto at = from ? from->parameters.begin() : decltype(from->parameters.begin())();
        for (const Program::Uniform& uniform : to.uniforms()) {
            const ShaderValue* value = nullptr;
            if (from) {
                while (at != from->parameters.end() && at->first < uniform.name) ++at;
                if (at != from->parameters.end() && at->first == uniform.name) value = &at->second;
            }
            if (uniform.unit >= 0) {
                const auto* texture = value ? std::get_if<std::shared_ptr<Texture>>(value) : nullptr;
                const bool missing = !texture || !*texture;
                bind_texture(uniform.unit, !missing ? store.texture(texture->get(), GpuStore::Use::surface)
                                                    : uniform.name.find("normal") != std::string::npos ? store.flat_normal() : store.white());
                continue;
            }
            Vec4 numbers(uniform.fallback[0], uniform.fallback[1], uniform.fallback[2], uniform.fallback[3]);
            if (value) {
                if (const auto* flag = std::get_if<bool>(value)) numbers = Vec4(*flag ? 1.0f : 0.0f);
                else if (const auto* number = std::get_if<float>(value)) numbers = Vec4(*number);
                else if (const auto* two = std::get_if<Vec2>(value)) numbers = Vec4(*two, 0, 0);
                else if (const auto* three = std::get_if<Vec3>(value)) numbers = Vec4(*three, 1);
                else if (const auto* four = std::get_if<Vec4>(value)) numbers = *four;
                else if (const auto* color = std::get_if<Color>(value)) numbers = Vec4(color->linear(), color->a);
            }
            Program::put(uniform, numbers);
        }
    }

    void set_standard(const Program& to, const StandardMaterial& from) {
        const auto texture = [&](const char* name, const std::shared_ptr<Texture>& picture, GLuint missing) {
            if (const int unit = to.unit(name); unit >= 0) bind_texture(unit, picture ? store.texture(picture.get(), GpuStore::Use::surface) : missing);
        };
        texture("albedo_texture", from.albedo_texture, store.white());
        texture("normal_texture", from.normal_texture, store.flat_normal());
        texture("roughness_texture", from.roughness_texture, store.white());
        texture("emission_texture", from.emission_texture, store.white());
        to.set("albedo", Vec4(from.albedo.linear(), from.albedo.a));
        to.set("surface", Vec4(from.roughness, from.metallic, from.specular, from.normal_texture ? from.normal_scale : 0.0f));
        to.set("emission", Vec4(from.emission.linear(), 0));
        to.set("cut_at", from.blend == Blend::cut_out ? from.cut_at : -1.0f);
        to.set("unshaded", from.unshaded ? 1.0f : 0.0f);
        to.set("display_picture", dynamic_cast<const ViewTexture*>(from.albedo_texture.get()) ? 1.0f : 0.0f);
        to.set("uv_place", Vec4(from.uv_scale, from.uv_offset));
        to.set("has_vertex_color", from.vertex_color ? 1.0f : 0.0f);
    }

    void use_material(const Material* wanted) {
        if (material_known && wanted == material && program) return;
        material = wanted;
        material_known = true;
        const auto* shader = dynamic_cast<const ShaderMaterial*>(wanted);
        const Program& next = shaders.get(shader ? shader->shader : "standard");
        if (&next != program) next.use();
        program = &next;
        if (shader && &next != &shaders.get("standard")) {
            set_parameters(next, shader);
        } else {
            static const StandardMaterial plain;
            const auto* standard = dynamic_cast<const StandardMaterial*>(wanted);
            set_standard(next, standard ? *standard : plain);
        }
        const Cull cull = wanted ? wanted->cull : Cull::back;
        if (cull == Cull::none) {
            glDisable(GL_CULL_FACE);
        } else {
            glEnable(GL_CULL_FACE);
            glCullFace(cull == Cull::back ? GL_BACK : GL_FRONT);
        }
    }

    // Everything that the program in use wants to know of an object, before its surface is drawn.
    void place_object(const DrawItem& item, const Program& with, float opacity) {
        const Transform& place = item.node->world_transform();
        const Basis& b = place.basis;
        const Vec3& o = place.origin;
        const Material* m = item.material;
        const Vec4 object[4] = {{b[0].x, b[1].x, b[2].x, o.x}, {b[0].y, b[1].y, b[2].y, o.y}, {b[0].z, b[1].z, b[2].z, o.z},
                                {opacity, !m || m->receives_shadows ? 1.0f : 0.0f, m && m->cull == Cull::none ? 1.0f : 0.0f, m ? float(m->billboard) : 0.0f}};
        glUniform4fv(with.object_place(), 4, &object[0].x);
        glFrontFace(place.mirrored() ? GL_CW : GL_CCW);
        if (item.palette >= 0 && item.palette != palette) {
            palette = item.palette;
            const size_t size = MOST_BONES * 3 * sizeof(Vec4);
            glBindBufferRange(GL_UNIFORM_BUFFER, blocks::bones, *bones, GLintptr(palette_offsets[size_t(palette)]), GLsizeiptr(size));
        }
    }

    void draw_surface(const GpuSurface& surface, GLuint array, size_t level, GLsizei copies) {
        const GpuSurface::Level& drawn = surface.levels[level];
        const void* offset = reinterpret_cast<const void*>(drawn.offset);
        glBindVertexArray(array);
        if (surface.index_type) glDrawElementsInstanced(surface.mode, drawn.count, surface.index_type, offset, copies);
        else glDrawArraysInstanced(surface.mode, 0, drawn.count, copies);
        ++counts.draws;
        counts.triangles += drawn.count / 3 * copies;
    }

    // `blur` is the length in m that nobody can see: it chooses the level of detail.
    void draw_item(const DrawItem& item, const Program& with, float opacity, float blur) {
        place_object(item, with, opacity);
        const auto part = size_t(item.surface);
        if (item.batch) {
            const GpuBatch& batch = store.batch(*item.batch);
            return draw_surface(store.mesh(*item.mesh).surfaces[part], batch.arrays[part].known(), 0, GLsizei(item.batch->instances().size()));
        }
        const GpuMesh& mesh = item.mesh->surfaces[part].shapes.empty() ? store.mesh(*item.mesh) : store.shaped_mesh(*item.instance);
        const GpuSurface& surface = mesh.surfaces[part];
        size_t level = 0;
        while (level + 1 < surface.levels.size() && surface.levels[level + 1].error * item.size < blur) ++level;
        draw_surface(surface, surface.array.known(), level, 1);
    }

    // --- the parts of a picture

    std::vector<size_t> palette_offsets;
    void send_palettes(const std::vector<BonePalette>& palettes) {
        std::vector<uint8_t> data;
        palette_offsets.clear();
        for (const BonePalette& from : palettes) {
            const size_t at = data.size(), count = std::min(from.bones.size(), MOST_BONES);
            palette_offsets.push_back(at);
            data.resize(at + stepped(count * 3 * sizeof(Vec4)));
            auto* rows = reinterpret_cast<Vec4*>(&data[at]);
            for (size_t i = 0; i < count; ++i) {
                const Transform& t = from.bones[i];
                for (int row = 0; row < 3; ++row) rows[i * 3 + size_t(row)] = Vec4(t.basis[0][row], t.basis[1][row], t.basis[2][row], t.origin[row]);
            }
        }
        data.resize(data.size() + MOST_BONES * 3 * sizeof(Vec4));  // the last range reaches beyond its palette
        glBindBuffer(GL_UNIFORM_BUFFER, *bones);
        glBufferData(GL_UNIFORM_BUFFER, GLsizeiptr(data.size()), data.data(), GL_STREAM_DRAW);
        glBindBufferRange(GL_UNIFORM_BUFFER, blocks::bones, *bones, 0, GLsizeiptr(MOST_BONES * 3 * sizeof(Vec4)));
        palette = -1;
    }

    void use_frame(size_t index) {
        glBindBufferRange(GL_UNIFORM_BUFFER, blocks::frame, *frames, GLintptr(index * stepped(sizeof(FrameBlock))), sizeof(FrameBlock));
    }
    void send_frames(const FrameBlock& frame, const std::vector<ShadowSplit>& splits) {
        const size_t step = stepped(sizeof(FrameBlock));
        std::vector<uint8_t> data(step * (splits.size() + 1));
        std::memcpy(data.data(), &frame, sizeof frame);
        for (size_t i = 0; i < splits.size(); ++i) {
            FrameBlock from_sun = frame;
            from_sun.view_projection = splits[i].view_projection;
            std::memcpy(&data[step * (i + 1)], &from_sun, sizeof from_sun);
        }
        glBindBuffer(GL_UNIFORM_BUFFER, *frames);
        glBufferData(GL_UNIFORM_BUFFER, GLsizeiptr(data.size()), data.data(), GL_STREAM_DRAW);
        use_frame(0);
    }

    void draw_shadows(const DrawList& list, const std::vector<ShadowSplit>& splits, int size) {
        if (shadow_size != size || !shadow_map.made()) {
            shadow_size = size;
            gl::fill_texture(GL_TEXTURE_2D_ARRAY, *shadow_map);
            glTexImage3D(GL_TEXTURE_2D_ARRAY, 0, GL_DEPTH_COMPONENT24, size, size, SHADOW_LAYERS, 0, GL_DEPTH_COMPONENT, GL_UNSIGNED_INT, nullptr);
            glTexParameteri(GL_TEXTURE_2D_ARRAY, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
            glTexParameteri(GL_TEXTURE_2D_ARRAY, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
            glTexParameteri(GL_TEXTURE_2D_ARRAY, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
            glTexParameteri(GL_TEXTURE_2D_ARRAY, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
            glTexParameteri(GL_TEXTURE_2D_ARRAY, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
        }
        if (splits.empty()) return;
        glBindFramebuffer(GL_FRAMEBUFFER, *shadow_frame);
        glViewport(0, 0, size, size);
        glEnable(GL_DEPTH_TEST);
        glDepthMask(GL_TRUE);
        glDisable(GL_BLEND);
        glEnable(GL_POLYGON_OFFSET_FILL);
        glPolygonOffset(1.5f, 2.0f);
        const Program& caster = shaders.get("shadow_caster");
        caster.use();
        program = nullptr;
        for (size_t i = 0; i < splits.size(); ++i) {
            glFramebufferTextureLayer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, *shadow_map, 0, GLint(i));
            const GLenum no_colour = GL_NONE;
            glDrawBuffers(1, &no_colour);
            glClear(GL_DEPTH_BUFFER_BIT);
            use_frame(i + 1);
            // What stands between the sun and the split throws shadows into it, however far away.
            const Frustum frustum(splits[i].casters, false);
            const Material* last = nullptr;
            bool first = true;
            for (const DrawList::Caster& one : list.casters) {
                // Laces and buttons throw no shadow that fills a texel far away.
                if (one.item.size < splits[i].texel * 4 || !frustum.meets(one.bounds)) continue;
                if (first || last != one.item.material) {
                    first = false;
                    last = one.item.material;
                    const bool cut = last && last->blend == Blend::cut_out;
                    caster.set("cut_at", cut ? last->cut_at : -1.0f);
                    if (cut) bind_texture(caster.unit("albedo_texture"), store.texture(shape_texture(*last), GpuStore::Use::surface));
                    if (last && last->cull != Cull::none) glEnable(GL_CULL_FACE), glCullFace(last->cull == Cull::back ? GL_BACK : GL_FRONT);
                    else glDisable(GL_CULL_FACE);
                }
                draw_item(one.item, caster, 1, splits[i].texel);
            }
            caster.set("cut_at", -1.0f);
            glDisable(GL_CULL_FACE);
            for (const DrawList::Body& body : list.bodies) {
                if (!frustum.meets(body.bounds)) continue;
                place_object(body.item, caster, 1);
                const GpuSurface& surface = store.joined(body.key, body.parts);
                draw_surface(surface, surface.array.known(), 0, 1);
            }
        }
        glDisable(GL_POLYGON_OFFSET_FILL);
        use_frame(0);
    }
    static const Texture* shape_texture(const Material& material) {
        if (const auto* standard = dynamic_cast<const StandardMaterial*>(&material)) return standard->albedo_texture.get();
        const auto& shader = static_cast<const ShaderMaterial&>(material);
        return shader.get<std::shared_ptr<Texture>>("albedo_tex").get();
    }

    void draw_sky(const Environment& air, const glm::mat4& rays, bool panorama) {
        const ShaderMaterial* picture = panorama ? air.sky_material.get() : nullptr;
        const Program& sky = shaders.get(picture ? picture->shader : "sky");
        sky.use();
        program = nullptr;
        set_parameters(sky, picture);
        if (!picture) {
            sky.set("top", Vec4(air.sky.top.linear(), 0));
            sky.set("horizon", Vec4(air.sky.horizon.linear(), 0));
            sky.set("ground_bottom", Vec4(air.sky.ground_bottom.linear(), 0));
            sky.set("ground_horizon", Vec4(air.sky.ground_horizon.linear(), 0));
            sky.set("curve", air.sky.curve);
            sky.set("sun_size", glm::radians(air.sky.sun_size));
        }
        sky.set("sky_rays", rays);
        glDisable(GL_CULL_FACE);
        run_pass();
    }

    // Reflections and mean light of the sky, and with them the ambient light and the fog.
    void place_air(const Environment& air, FrameBlock& frame) {
        SkyLight& sky = skies[air.id()];
        const bool panorama = air.sky_material != nullptr;
        const bool plain = !air.sky_reflections || (air.background == Environment::Background::color && !panorama);
        std::vector<float> looks{float(plain), float(panorama), air.sky.curve, air.sky.sun_size};
        const auto add = [&](const Color& c) { looks.insert(looks.end(), {c.r, c.g, c.b}); };
        add(air.ambient_color), add(air.sky.top), add(air.sky.horizon), add(air.sky.ground_bottom), add(air.sky.ground_horizon);
        looks.push_back(air.ambient_energy);
        for (int i = 0; i < 3; ++i) looks.push_back(frame.sun_light[i]), looks.push_back(frame.sun_direction[i]);
        if (panorama) {
            for (const auto& [name, value] : air.sky_material->parameters) {
                const auto* texture = std::get_if<std::shared_ptr<Texture>>(&value);
                if (texture && *texture) looks.push_back(float((*texture)->id())), looks.push_back(float((*texture)->version));
            }
        }
        glDisable(GL_DEPTH_TEST);
        glDisable(GL_BLEND);
        glActiveTexture(GL_TEXTURE0 + units::reflections);
        glBindTexture(GL_TEXTURE_CUBE_MAP, 0);
        sky.refresh(looks, [&](const glm::mat4& rays) {
            if (plain) {
                const Vec3 even = air.ambient_color.linear() * air.ambient_energy;
                glClearColor(even.r, even.g, even.b, 1);
                glClear(GL_COLOR_BUFFER_BIT);
            } else {
                draw_sky(air, rays, panorama);
            }
        });
        const Vec3 even = air.ambient_color.linear() * air.ambient_energy * (1 - air.ambient_sky_share);
        const float from_sky = air.ambient_energy * air.ambient_sky_share;
        // Also an even light comes a little more from above: forms stay readable in the shade.
        frame.sky_light = Vec4(even * 1.08f + sky.above * from_sky, 0);
        frame.ground_light = Vec4(even * 0.86f + sky.below * from_sky, 0);
        const Vec3 haze = lerp(air.fog_color.linear(), sky.horizon, double(air.fog_sky_share));
        frame.fog = Vec4(haze, air.fog ? air.fog_density : 0.0f);
        frame.eye_back.w = float(SkyLight::LEVELS - 1);
        glActiveTexture(GL_TEXTURE0 + units::reflections);
        glBindTexture(GL_TEXTURE_CUBE_MAP, sky.reflections());
    }

    void draw_blended(const DrawItem& item, float blur) {
        use_material(item.material);
        const Blend blend = item.material ? item.material->blend : Blend::opaque;
        const bool own_alpha = blend == Blend::alpha || blend == Blend::additive;
        glEnable(GL_BLEND);
        if (own_alpha) {
            glDepthMask(GL_FALSE);
            if (blend == Blend::additive) glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE, GL_ZERO, GL_ONE);
            else glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
            return draw_item(item, *program, item.opacity, blur);
        }
        glDepthMask(!item.material || item.material->depth_write);
        if (item.opacity >= 1) {
            glDisable(GL_BLEND);
            return draw_item(item, *program, 1, blur);
        }
        // A solid thing that fades: its nearest faces first, into the depth alone, so that its inside never shows.
        glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
        draw_item(item, *program, 1, blur);
        glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
        glBlendColor(0, 0, 0, item.opacity);
        glBlendFunc(GL_CONSTANT_ALPHA, GL_ONE_MINUS_CONSTANT_ALPHA);
        draw_item(item, *program, 1, blur);
    }

    // The 3D part, in light, into targets.light.
    void draw_scene(View& view, const Camera& camera, const WorldContents& world, const Environment& air) {
        const float aspect = float(view.size.x) / float(view.size.y);
        const Transform eye = camera.eye();
        const glm::mat4 lens = camera.projection(aspect);
        FrameBlock frame;
        frame.view_projection = lens * eye.inverse().matrix();
        frame.eye = Vec4(eye.origin, view.tree() ? float(std::fmod(view.tree()->seconds(), 3600.0)) : 0.0f);
        frame.eye_right = Vec4(eye.basis[0], camera.orthographic ? 1 : 0);
        frame.eye_up = Vec4(eye.basis[1], 0);
        frame.eye_back = Vec4(eye.basis[2], 0);
        const Light* sun = nullptr;
        place_lights(world, eye.origin, frame, sun);

        std::vector<ShadowSplit> splits;
        const ShadowSettings& shadows = view.shadow_settings;
        const bool shadowed = sun && sun->shadows;
        if (shadowed) splits = sun_shadow_splits(shadows, camera, aspect, Vec3(frame.sun_direction));
        const IVec2 size = glm::max(IVec2(glm::round(Vec2(view.size) * clamp(view.scale_3d, 0.25f, 1.0f))), IVec2(1));
        const DrawList list(world, camera, size, shadowed, shadowed ? sun->layers : 0, shadows.distance);
        counts.seen += list.seen, counts.culled += list.culled;

        const glm::mat4 to_map(Vec4(0.5, 0, 0, 0), Vec4(0, 0.5, 0, 0), Vec4(0, 0, 0.5, 0), Vec4(0.5, 0.5, 0.5, 1));
        for (size_t i = 0; i < splits.size(); ++i) {
            frame.shadow_matrix[i] = to_map * splits[i].view_projection;
            frame.shadow_ends[int(i)] = splits[i].end;
            frame.shadow_texels[int(i)] = splits[i].texel;
        }
        frame.sun_direction.w = shadowed ? 1 : 0;
        frame.shadow_kind = Vec4(float(splits.size()), shadows.blend_splits ? 0.2f : 0.0f, float(shadows.filter), 1 / float(shadows.map_size));
        frame.shadow_bias = Vec4(shadows.bias * 0.1f, shadows.normal_bias, 0, 0);

        send_palettes(list.palettes);
        send_frames(frame, {});  // the sky's own passes read the sun
        place_air(air, frame);
        send_frames(frame, splits);
        draw_shadows(list, splits, std::max(shadows.map_size, 16));
        glActiveTexture(GL_TEXTURE0 + units::shadow_map);
        glBindTexture(GL_TEXTURE_2D_ARRAY, *shadow_map);

        targets.light.fit(view.size);
        targets.begin_scene(size, view.samples);
        const bool sky_shown = air.background != Environment::Background::color;
        const float alpha = view.transparent ? air.background_color.a : 1.0f;
        const Vec3 ground = air.background_color.linear() * alpha;
        glClearColor(ground.r, ground.g, ground.b, alpha);
        glDepthMask(GL_TRUE);
        glEnable(GL_SCISSOR_TEST);  // only the part in use
        glScissor(0, 0, size.x, size.y);
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        glDisable(GL_SCISSOR_TEST);

        material_known = false;
        const auto blur = [](const DrawItem& item) { return 0.6f * item.pixel; };
        glDisable(GL_BLEND);
        glEnable(GL_DEPTH_TEST);
        for (const DrawItem& item : list.solid) {
            use_material(item.material);
            glDepthMask(!item.material || item.material->depth_write);
            draw_item(item, *program, 1, blur(item));
        }
        glDepthMask(GL_FALSE);
        if (sky_shown) {
            Transform still = eye;
            still.origin = Vec3(0.0f);
            draw_sky(air, glm::inverse(lens * still.inverse().matrix()), air.background == Environment::Background::panorama && air.sky_material);
        }
        material_known = false;
        for (const DrawItem& item : list.blended) {
            const bool test = !item.material || item.material->depth_test;
            test ? glEnable(GL_DEPTH_TEST) : glDisable(GL_DEPTH_TEST);
            draw_blended(item, blur(item));
        }
        glDisable(GL_BLEND);
        glDisable(GL_CULL_FACE);
        glDisable(GL_DEPTH_TEST);
        glDepthMask(GL_TRUE);
        glFrontFace(GL_CCW);
        targets.end_scene();
    }

    float exposure_of(const Environment& air) const { return air.exposure * (air.tone == ToneCurve::agx ? 1.15f : 1.0f); }

    void draw_glow(const Environment& air) {
        const auto pass = [&](Sheet& from, Sheet& to, const Vec4& bright) {
            glBindFramebuffer(GL_FRAMEBUFFER, to.frame());
            glViewport(0, 0, to.used().x, to.used().y);
            begin_pass("glow", from).set("bright", bright);
            run_pass();
        };
        IVec2 size = targets.light.used();
        Sheet* from = &targets.light;
        for (Sheet& level : targets.glow) {
            size = glm::max((size + 1) / 2, IVec2(1));
            level.draw_into(size);
            pass(*from, level, from == &targets.light ? Vec4(air.glow_threshold, air.glow_bloom * 0.2f, exposure_of(air), 1) : Vec4(0.0f));
            from = &level;
        }
        glEnable(GL_BLEND);
        glBlendFunc(GL_ONE, GL_ONE);
        for (size_t i = targets.glow.size() - 1; i > 0; --i) pass(targets.glow[i], targets.glow[i - 1], Vec4(0.0f));
        glDisable(GL_BLEND);
    }

    void finish(const View& view, const Environment& air, GLuint framebuffer, float upside) {
        const bool glow = air.glow && air.glow_strength > 0;
        if (glow) draw_glow(air);
        const bool smooth = view.smooth_edges;
        if (smooth) {
            targets.display.fit(view.size);
            targets.display.draw_into(targets.light.used());
        } else {
            glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
            glViewport(0, 0, view.size.x, view.size.y);
        }
        const Program& pass = begin_pass("finish", targets.light, smooth ? 1.0f : upside);
        if (glow) {
            bind_texture(pass.unit("glow_picture"), targets.glow[0].texture());
            pass.set("glow_part", targets.glow[0].part());
        } else {
            bind_texture(pass.unit("glow_picture"), store.white());
        }
        pass.set("glow", glow ? air.glow_strength : 0.0f);
        // c^a / (b c^a + d): middle grey stays, `white` comes out white.
        const float grey = std::pow(0.18f, 1.28f), white = std::pow(std::max(air.white, 1.0f), 1.28f);
        const float b = (white - grey / 0.18f) / (white - grey);
        pass.set("tone", Vec4(float(air.tone), exposure_of(air), b, white * (1 - b)));
        pass.set("adjustment", air.adjust ? Vec4(air.brightness, air.contrast, air.saturation, 0) : Vec4(1, 1, 1, 0));
        pass.set("clear_background", view.transparent ? 1.0f : 0.0f);
        run_pass();
        if (smooth) {
            glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
            glViewport(0, 0, view.size.x, view.size.y);
            begin_pass("smooth_edges", targets.display, upside);
            run_pass();
        }
    }

    void draw_view(View& view, GLuint framebuffer, float upside) {
        static const Environment plain_air;
        if (view.size.x < 1 || view.size.y < 1) return;
        if (view.update == View::Update::once) view.update = View::Update::never;
        Camera* camera = view.draws_3d ? view.camera() : nullptr;
        if (camera) {
            const WorldContents world = WorldContents::of(view.world());
            const Environment& air = world.environment ? *world.environment : plain_air;
            draw_scene(view, *camera, world, air);
            finish(view, air, framebuffer, upside);
        } else {
            glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
            glViewport(0, 0, view.size.x, view.size.y);
            glClearColor(0, 0, 0, view.transparent ? 0.0f : 1.0f);
            glClear(GL_COLOR_BUFFER_BIT);
        }
        if (view.draw_canvas) {
            canvas_list.clear();
            view.draw_canvas(view, canvas_list);
            counts.draws += canvas.paint(canvas_list, shaders.get("canvas"), store, view.view_units(), view.size, upside);
            program = nullptr;
        }
    }

    void draw_to_texture(View& view) {
        if (view.size.x < 1 || view.size.y < 1) return;
        gl::TextureName& picture = store.view_picture(view, view.size);
        gl::Framebuffer frame;
        glBindFramebuffer(GL_FRAMEBUFFER, *frame);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, *picture, 0);
        draw_view(view, *frame, -1);
        glBindFramebuffer(GL_FRAMEBUFFER, 0);
    }

    void begin() {
        counts = {};
        if (++drawings % 128 == 0) {
            store.drop_dead();
            if (skies.size() > 16) skies.clear();
        }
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
};

Renderer::Renderer(std::unique_ptr<State> state) : _state(std::move(state)) {}
Renderer::~Renderer() = default;

std::unique_ptr<Renderer> Renderer::create() {
    const bool embedded = !epoxy_is_desktop_gl();
    const int version = epoxy_gl_version();
    if (version < (embedded ? 30 : 33)) {
        log_error("No renderer: OpenGL " + std::to_string(version / 10) + "." + std::to_string(version % 10) + " is too old");
        return nullptr;
    }
    if (embedded && !epoxy_has_gl_extension("GL_EXT_color_buffer_float") && !epoxy_has_gl_extension("GL_EXT_color_buffer_half_float")) {
        log_error("No renderer: the device cannot draw light brighter than white");
        return nullptr;
    }
    const auto* device = reinterpret_cast<const char*>(glGetString(GL_RENDERER));
    return std::unique_ptr<Renderer>(new Renderer(std::make_unique<State>(device ? device : "", embedded)));
}

void Renderer::draw_frame(View& window_view, unsigned framebuffer) {
    _state->begin();
    if (Tree* tree = window_view.tree()) {
        // Inner views stand behind outer ones in the tree.
        const std::vector<Node*> views = tree->group("views");
        for (auto at = views.rbegin(); at != views.rend(); ++at) {
            View& view = static_cast<View&>(**at);
            if (&view != &window_view && view.update != View::Update::never) _state->draw_to_texture(view);
        }
    }
    _state->draw_view(window_view, framebuffer, 1);
}

void Renderer::draw(View& view) {
    _state->begin();
    _state->draw_to_texture(view);
}

Image Renderer::read_back(const View& view) {
    IVec2 size(0);
    const GLuint texture = _state->store.known_view_picture(view, size);
    if (!texture) return {};
    gl::Framebuffer frame;
    glBindFramebuffer(GL_FRAMEBUFFER, *frame);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, texture, 0);
    Image image(size.x, size.y);
    glReadPixels(0, 0, size.x, size.y, GL_RGBA, GL_UNSIGNED_BYTE, image.pixels.data());
    glBindFramebuffer(GL_FRAMEBUFFER, 0);
    for (size_t i = 0; i < image.pixels.size(); i += 4) {
        const int alpha = image.pixels[i + 3];
        for (size_t k = 0; k < 3 && alpha > 0 && alpha < 255; ++k) image.pixels[i + k] = uint8_t(std::min(image.pixels[i + k] * 255 / alpha, 255));
    }
    return image;
}

Image Renderer::read_framebuffer(unsigned framebuffer, IVec2 size) {
    Image image(size.x, size.y);
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    glReadPixels(0, 0, size.x, size.y, GL_RGBA, GL_UNSIGNED_BYTE, image.pixels.data());
    const size_t row = size_t(size.x) * 4;
    for (int y = 0; y < size.y / 2; ++y) {
        std::swap_ranges(image.pixels.begin() + ptrdiff_t(size_t(y) * row), image.pixels.begin() + ptrdiff_t(size_t(y + 1) * row),
                         image.pixels.begin() + ptrdiff_t(size_t(size.y - 1 - y) * row));
    }
    for (size_t i = 3; i < image.pixels.size(); i += 4) image.pixels[i] = 255;
    return image;
}

const std::string& Renderer::name() const { return _state->name; }
bool Renderer::embedded() const { return _state->embedded; }
const Renderer::Counts& Renderer::counts() const { return _state->counts; }

}  // namespace engine
