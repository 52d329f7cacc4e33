/*
 * Turns views into pictures: the window's view into a framebuffer, the others into textures that
 * the store keeps by view. The public calls wrap their drawing in State::begin and State::end, so
 * that counts, housekeeping and error reports span a whole frame. Between them draw_view sends a
 * view with a camera through draw_scene, which lights it into targets.light, and through finish,
 * which brings it to the framebuffer; the canvas is painted over that. The store, the shaders, the
 * targets and the painter are shared by these steps. The context must be current at each call that
 * draws, reads back or drops something.
 */
#include "engine/render/renderer.h"

#include <algorithm>

#include "engine/core/log.h"
#include "engine/render/air.h"
#include "engine/render/canvas_painter.h"
#include "engine/render/finish.h"
#include "engine/render/shadow_maps.h"
#include "engine/scene/tree.h"

namespace engine {

namespace {

// Looks for a part of the name, as Mesa's software drivers add details behind it; a comparison of
// the whole string would miss them.
bool is_software(const std::string& device) {
    return device.find("llvmpipe") != std::string::npos || device.find("softpipe") != std::string::npos;
}

}  // namespace

// Members are built in the order in which they stand. The name and the two flags come first
// because the store and the shaders are made from them; painter and finish are handed members
// above them. Moving one up would hand out something not yet built.
struct Renderer::State {
    std::string name;
    bool embedded, checked;
    GpuStore store{is_software(name)};  // asks the driver, which would wait for shaders that were begun before
    ShaderLibrary shaders{embedded, checked};
    Targets targets;
    SurfacePainter painter{shaders, store};
    FrameBlocks frames;
    ShadowMaps shadow_maps;
    FormFacts forms;
    Air airs;
    Finish finish{targets, painter, store};
    CanvasPainter canvas;
    CanvasList canvas_list;
    Counts counts;
    uint64_t drawings = 0;

    State(std::string device, bool es, bool check) : name(std::move(device)), embedded(es), checked(check) {
        if (!embedded) glEnable(GL_TEXTURE_CUBE_MAP_SEAMLESS);
        // Equal depth passes too. With OpenGL's default, GL_LESS, a fragment at depth 1 would fail
        // against a buffer cleared to 1.
        glDepthFunc(GL_LEQUAL);
    }

    void begin() {
        counts = {};
        painter.begin();
        // Housekeeping comes with the 128th drawing, the 256th and so on. A drawing is one
        // begin(), so a frame with five inner views counts once.
        if (++drawings % 128 == 0) {
            store.drop_dead();
            targets.fit_to_use();
            shadow_maps.drop_unused();
            airs.drop_dead();
        }
        // The application owns the context and may have changed its state since the last drawing,
        // so nothing remembered from then can be relied on.
        gl::forget_settings();
    }
    void end() {
        // Draws are added, because draw_view has already counted those of the canvas; triangles
        // are taken from the painter alone.
        counts.draws += painter.draws, counts.triangles = painter.triangles;
        tell_refused();
    }
    // Also a picture or a framebuffer that could not be made: who uses it is refused.
    void tell_refused() const {
        // glGetError hands out one error a call, so it is asked until nothing is left. Unchecked,
        // the driver is not asked at all.
        while (const GLenum refused = checked ? glGetError() : GLenum(GL_NO_ERROR)) {
            log_error("OpenGL refuses something: " + std::to_string(refused));
        }
    }

    // The 3D part, in light, into targets.light.
    void draw_scene(const View& view, const Camera& camera, const WorldContents& world, const Environment& air,
                    bool at_once) {
        const float aspect = float(view.size.x) / float(view.size.y);
        // The scale is held between 0.25 and 1: a view of 1280 x 720 at 0.1 is drawn at 320 x 180.
        // One pixel at 0.25 would round to 0, hence the lower bound of 1.
        const IVec2 size = glm::max(IVec2(glm::round(Vec2(view.size) * clamp(view.scale_3d, 0.25f, 1.0f))), IVec2(1));
        FrameBlock frame;
        frame.place_eye(camera, aspect, view.tree() ? view.tree()->seconds() : 0);
        const Light* sun = place_lights(world, frame);

        const ShadowSettings& shadows = view.shadow_settings;
        const bool shadowed = sun && sun->shadows;
        std::vector<ShadowSplit> splits;
        // Without a sun that casts shadows the splits stay empty, and ShadowMaps::draw then merely
        // binds its map.
        if (shadowed) splits = sun_shadow_splits(shadows, camera, aspect, Vec3(frame.sun_direction));
        const DrawList list(world, camera, size, shadowed, shadowed ? sun->layers : 0, shadows.distance, forms);
        counts.seen += list.seen, counts.culled += list.culled;
        painter.fetch_pictures(list, air.sky_material.get(), size.y, at_once);

        painter.send_palettes(list.palettes);
        const glm::mat4 near_range = NearRange::lens(camera, aspect) * camera.eye().inverse().matrix();
        // The frame is sent twice: now for the sky, and again once airs.place and place_shadows
        // have had their turn. The second sending carries the splits that shadow_maps.draw then
        // picks by index.
        frames.send(frame, near_range);  // the sky's own passes read the sun
        airs.place(air, frame, painter);
        frame.place_shadows(shadows, splits);
        frames.send(frame, near_range, splits);
        // Has to precede begin_scene, as it binds a framebuffer and sets a viewport of its own.
        shadow_maps.draw(list, splits, shadows.map_size, painter, store, frames);

        targets.begin_scene(size, view.samples);
        clear(air, size, view.transparent);
        gl::turn(GL_DEPTH_TEST, true);
        gl::turn(GL_BLEND, false);
        const auto blur = [](const DrawItem& item) { return 0.6f * item.pixel; };
        const bool two_ranges = NearRange::needed(camera);
        // The depth buffer is shared out: the ordinary pass gets DEPTH to 1, what is near gets 0
        // to DEPTH through a lens of its own. Whatever the near pass draws thus lies in front of
        // the rest.
        if (two_ranges) set_depth_range(NearRange::DEPTH, 1);
        for (const DrawItem& item : list.solid) painter.draw_solid(item, blur(item));
        if (air.background != Environment::Background::color) {
            Transform still = camera.eye();
            // Without the eye's position the inverse matrix gives directions alone, so the sky
            // turns with the camera but does not shift when it moves.
            still.origin = Vec3(0.0f);
            const bool panorama = air.background == Environment::Background::panorama && air.sky_material;
            gl::set_depth_writes(false);
            Air::draw_sky(air, glm::inverse(camera.projection(aspect) * still.inverse().matrix()), panorama, painter);
        }
        // Draws once more, in the front part of the depth range, then puts the eye's lens and the
        // far range back for what follows. With a single range it does nothing, and near items
        // keep their one drawing from the ordinary pass.
        const auto near_by = [&](const auto& draw) {
            if (!two_ranges) return;
            frames.use_near_range();
            set_depth_range(0, NearRange::DEPTH);
            draw();
            frames.use_eye();
            set_depth_range(NearRange::DEPTH, 1);
        };
        // What is near and solid stands before anything blends: it hides what lies behind it.
        near_by([&] {
            for (const DrawItem& item : list.solid)
                if (item.near_by) painter.draw_solid(item, blur(item));
        });
        for (const DrawItem& item : list.blended) painter.draw_blended(item, blur(item));
        near_by([&] {
            for (const DrawItem& item : list.blended)
                if (item.near_by) painter.draw_blended(item, blur(item));
        });

        // The depth range belongs to the context, and ShadowMaps::draw does not set it: left at
        // DEPTH to 1, it would squeeze the shadow depths of the next view. The other settings go
        // back for the passes that follow, finish and canvas.
        set_depth_range(0, 1);
        gl::turn(GL_BLEND, false);
        gl::turn(GL_CULL_FACE, false);
        gl::turn(GL_DEPTH_TEST, false);
        gl::set_depth_writes(true);
        gl::set_front(GL_CCW);
        targets.end_scene();
    }

    void set_depth_range(float from, float to) const {
        // OpenGL ES has just the float call; desktop OpenGL got that one after 3.3.
        if (embedded) glDepthRangef(from, to);
        else glDepthRange(from, to);
    }

    // The colour is multiplied by alpha after it is made linear: a linear red of 0.8 at alpha 0.5
    // clears to 0.4. An opaque view ignores the background's alpha and takes 1.
    static void clear(const Environment& air, IVec2 size, bool transparent) {
        const float alpha = transparent ? air.background_color.a : 1.0f;
        const Vec3 ground = air.background_color.linear() * alpha;
        glClearColor(ground.r, ground.g, ground.b, alpha);
        // glClear obeys the depth mask; with writes off the old depths would stay. It ignores the
        // viewport, which is why the scissor marks the part.
        gl::set_depth_writes(true);
        gl::turn(GL_SCISSOR_TEST, true);  // only the part in use
        glScissor(0, 0, size.x, size.y);
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        gl::turn(GL_SCISSOR_TEST, false);
    }

    // `upside` is 1 for the window and -1 for a texture, whose first row is then the top of the
    // picture. A view without a pixel returns before its request for one picture is used up, so
    // the request still stands when it gets a size.
    void draw_view(View& view, GLuint framebuffer, float upside) {
        static const Environment plain_air;
        if (view.size.x < 1 || view.size.y < 1) return;
        const bool stays = view.update != View::Update::always;  // no later picture makes it sharper
        if (view.update == View::Update::once) view.update = View::Update::never;
        if (const Camera* camera = view.draws_3d ? view.camera() : nullptr) {
            const WorldContents world = WorldContents::of(view.world());
            const Environment& air = world.environment ? *world.environment : plain_air;
            draw_scene(view, *camera, world, air, stays);
            finish.draw(view, air, framebuffer, upside);
        } else {
            // No camera, or no 3D wanted: the canvas still needs a cleared ground, which is
            // see-through for a transparent view.
            glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
            glViewport(0, 0, view.size.x, view.size.y);
            glClearColor(0, 0, 0, view.transparent ? 0.0f : 1.0f);
            glClear(GL_COLOR_BUFFER_BIT);
        }
        if (view.draw_canvas) {
            canvas_list.clear();
            view.draw_canvas(view, canvas_list);
            const Program& program = painter.use("canvas");
            counts.draws += canvas.paint(canvas_list, program, store, view.view_units(), view.size, upside);
        }
    }

    void draw_to_texture(View& view) {
        if (view.size.x < 1 || view.size.y < 1) return;
        gl::TextureName& picture = store.view_picture(view, view.size);
        // The framebuffer lives for this call alone; the texture stays with the store, where
        // read_back finds it.
        gl::Framebuffer frame;
        glBindFramebuffer(GL_FRAMEBUFFER, *frame);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, *picture, 0);
        draw_view(view, *frame, -1);
        glBindFramebuffer(GL_FRAMEBUFFER, 0);
    }
};

Renderer::Renderer(std::unique_ptr<State> state) : _state(std::move(state)) {}
Renderer::~Renderer() = default;

std::unique_ptr<Renderer> Renderer::create(bool checked) {
    const bool embedded = !epoxy_is_desktop_gl();
    const int version = epoxy_gl_version();
    // Epoxy gives ten times the major version plus the minor one: 33 is 3.3, and 30 is 3.0.
    if (version < (embedded ? 30 : 33)) {
        log_error("No renderer: OpenGL " + std::to_string(version / 10) + "." + std::to_string(version % 10) +
                  " is too old");
        return nullptr;
    }
    // OpenGL ES 3.0 can draw into float textures through an extension only, and SkyLight renders
    // into GL_RGBA16F.
    if (embedded && !epoxy_has_gl_extension("GL_EXT_color_buffer_float") &&
        !epoxy_has_gl_extension("GL_EXT_color_buffer_half_float")) {
        log_error("No renderer: the device cannot draw light brighter than white");
        return nullptr;
    }
    const auto* device = reinterpret_cast<const char*>(glGetString(GL_RENDERER));
    return std::unique_ptr<Renderer>(new Renderer(std::make_unique<State>(device ? device : "", embedded, checked)));
}

void Renderer::draw_frame(View& window_view, unsigned framebuffer) {
    _state->begin();
    if (Tree* tree = window_view.tree()) {
        // Inner views stand behind outer ones in the tree.
        const std::vector<Node*> views = tree->group("views");
        // Walked from the back, so that an inner view's picture is ready when an outer one shows
        // it. The cast below is unchecked: the group "views" may hold View nodes only.
        for (auto at = views.rbegin(); at != views.rend(); ++at) {
            View& view = static_cast<View&>(**at);
            if (&view != &window_view && view.update != View::Update::never) _state->draw_to_texture(view);
        }
    }
    _state->draw_view(window_view, framebuffer, 1);
    // A whole frame ends the new place; draw() leaves the mark as it was.
    _state->store.new_place = false;
    _state->end();
}

void Renderer::draw(View& view) {
    _state->begin();
    _state->draw_to_texture(view);
    _state->end();
}

void Renderer::change_place() {
    _state->store.change_place();
    _state->store.drop_dead();
    _state->airs.drop_dead();
    // Fresh shadow maps have size 0, which makes the next ShadowMaps::draw build them anew.
    _state->targets = {};
    _state->shadow_maps = {};
}

Image Renderer::read_back(const View& view) {
    _state->shaders.tell_undefined();
    IVec2 size(0);
    const GLuint texture = _state->store.known_view_picture(view, size);
    // Never drawn, so there is no texture to attach.
    if (!texture) return {};
    gl::Framebuffer frame;
    glBindFramebuffer(GL_FRAMEBUFFER, *frame);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, texture, 0);
    Image image(size.x, size.y);
    glReadPixels(0, 0, size.x, size.y, GL_RGBA, GL_UNSIGNED_BYTE, image.pixels.data());
    glBindFramebuffer(GL_FRAMEBUFFER, 0);
    for (size_t i = 0; i < image.pixels.size(); i += 4) {
        const int alpha = image.pixels[i + 3];
        // Divides the colour by alpha: 64 at alpha 128 becomes 127. Alpha 0 would divide by zero
        // and 255 changes nothing, so both are passed over; the bound of 255 keeps a colour
        // brighter than its alpha from wrapping round in a byte.
        for (size_t k = 0; k < 3 && alpha > 0 && alpha < 255; ++k)
            image.pixels[i + k] = uint8_t(std::min(image.pixels[i + k] * 255 / alpha, 255));
    }
    return image;
}

Image Renderer::read_framebuffer(unsigned framebuffer, IVec2 size) {
    _state->shaders.tell_undefined();
    Image image(size.x, size.y);
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    glReadPixels(0, 0, size.x, size.y, GL_RGBA, GL_UNSIGNED_BYTE, image.pixels.data());
    const size_t row = size_t(size.x) * 4;
    // OpenGL reads from the bottom row up, so rows are swapped about the middle: of five, 0 with 4
    // and 1 with 3, while 2 stays.
    for (int y = 0; y < size.y / 2; ++y) {
        std::swap_ranges(image.pixels.begin() + ptrdiff_t(size_t(y) * row),
                         image.pixels.begin() + ptrdiff_t(size_t(y + 1) * row),
                         image.pixels.begin() + ptrdiff_t(size_t(size.y - 1 - y) * row));
    }
    // A screenshot is opaque, whatever alpha the framebuffer held.
    for (size_t i = 3; i < image.pixels.size(); i += 4) image.pixels[i] = 255;
    return image;
}

const std::string& Renderer::name() const { return _state->name; }
bool Renderer::embedded() const { return _state->embedded; }
const Renderer::Counts& Renderer::counts() const { return _state->counts; }
size_t Renderer::picture_bytes() const { return _state->store.picture_bytes(); }
void Renderer::set_live(bool live) { _state->store.live = live; }
void Renderer::set_picture_room(size_t bytes) { _state->store.picture_room = bytes; }
size_t Renderer::form_bytes() const { return _state->store.form_bytes(); }
size_t Renderer::target_bytes() const { return _state->targets.bytes() + _state->shadow_maps.bytes(); }

}  // namespace engine
