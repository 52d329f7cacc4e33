/*
 * Uploads a canvas list's vertices and indices at each call that has something to draw, then draws
 * its batches in list order, each with its own texture and optional clip. Nothing is sorted, so
 * later batches cover earlier ones. The caller binds the framebuffer and sets the viewport
 * beforehand, and gets back the number of draws made.
 */
#include "engine/render/canvas_painter.h"

#include <cstddef>

namespace engine {

int CanvasPainter::paint(const CanvasList& list, const Program& program, GpuStore& store, Vec2 view_units, IVec2 pixels,
                         float upside) {
    if (list.batches.empty() || list.indices.empty()) return 0;
    glBindVertexArray(*_array);
    glBindBuffer(GL_ARRAY_BUFFER, *_vertices);
    glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(list.vertices.size() * sizeof(CanvasVertex)), list.vertices.data(),
                 GL_STREAM_DRAW);
    // The vertex array records this binding, so it has to be bound before.
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, *_indices);
    glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(list.indices.size() * sizeof(uint32_t)), list.indices.data(),
                 GL_STREAM_DRAW);
    const auto part = [](GLuint place, GLint count, size_t offset) {
        glEnableVertexAttribArray(place);
        glVertexAttribPointer(place, count, GL_FLOAT, GL_FALSE, sizeof(CanvasVertex),
                              reinterpret_cast<const void*>(offset));
    };
    part(0, 2, offsetof(CanvasVertex, position)), part(1, 2, offsetof(CanvasVertex, uv)),
        part(2, 4, offsetof(CanvasVertex, color));

    program.use();
    // Scale in xy, offset in zw: with upside 1, y = 0 goes to 1 and y = view_units.y to -1; with
    // -1 the two swap.
    program.set("units", Vec4(2 / view_units.x, -2 / view_units.y * upside, -1, upside));
    const int unit = program.unit("picture");
    gl::turn(GL_DEPTH_TEST, false);
    gl::turn(GL_CULL_FACE, false);
    gl::turn(GL_BLEND, true);
    // Colour is added whole and only the ground is dimmed by alpha, which suits premultiplied
    // colour.
    gl::set_blend(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    const Vec2 scale = Vec2(pixels) / view_units;
    int draws = 0;
    for (const CanvasBatch& batch : list.batches) {
        if (batch.count == 0 || size_t(batch.first) + batch.count > list.indices.size()) continue;
        if (batch.clip) {
            const Vec2 low = batch.clip->position * scale, high = batch.clip->end() * scale;
            const IVec2 from(glm::round(low)), to(glm::round(high));
            if (to.x <= from.x || to.y <= from.y) continue;
            gl::turn(GL_SCISSOR_TEST, true);
            // glScissor counts rows from the lower edge: of 600 rows, a clip from 100 to 150
            // starts at 450 when upside is 1.
            glScissor(from.x, upside > 0 ? pixels.y - to.y : from.y, to.x - from.x, to.y - from.y);
        } else {
            gl::turn(GL_SCISSOR_TEST, false);
        }
        gl::bind_texture(unit, GL_TEXTURE_2D, store.texture(batch.texture.get(), GpuStore::Use::canvas));
        program.set("coverage", batch.kind == CanvasBatch::Kind::coverage ? 1.0f : 0.0f);
        glDrawElements(GL_TRIANGLES, GLsizei(batch.count), GL_UNSIGNED_INT,
                       reinterpret_cast<const void*>(size_t(batch.first) * sizeof(uint32_t)));
        ++draws;
    }
    // A scissor left on would cut later clears and blits too.
    gl::turn(GL_SCISSOR_TEST, false);
    gl::turn(GL_BLEND, false);
    glBindVertexArray(0);
    return draws;
}

}  // namespace engine
