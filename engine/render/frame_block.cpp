/*
 * Fills the uniform values of a frame and puts one copy per viewpoint into a single buffer. The
 * copies differ only in view_projection: first the eye, then the near range, then one for each
 * shadow split. The frame has to be filled before send(), which copies it, and send() has to run
 * before use_near_range() or use_split(), since it sets the step between the copies.
 */
#include "engine/render/frame_block.h"

#include <cstring>

#include "engine/render/draw_list.h"
#include "engine/render/program.h"

namespace engine {

void FrameBlock::place_eye(const Camera& camera, float aspect, double seconds) {
    const Transform place = camera.eye();
    view_projection = NearRange::lens_beyond(camera, aspect) * place.inverse().matrix();
    // Wrapped each hour: a float below 3600 still tells times about 0.00024 s apart.
    eye = Vec4(place.origin, float(std::fmod(seconds, 3600.0)));
    eye_right = Vec4(place.basis[0], camera.orthographic ? 1 : 0);
    eye_up = Vec4(place.basis[1], 0);
    eye_back = Vec4(place.basis[2], 0);
}

void FrameBlock::place_shadows(const ShadowSettings& settings, const std::vector<ShadowSplit>& splits) {
    // Maps -1..1 to 0..1 on all three axes: -1 * 0.5 + 0.5 = 0.
    const glm::mat4 to_map(Vec4(0.5, 0, 0, 0), Vec4(0, 0.5, 0, 0), Vec4(0, 0, 0.5, 0), Vec4(0.5, 0.5, 0.5, 1));
    // The block has room for four splits at most.
    for (size_t i = 0; i < splits.size(); ++i) {
        shadow_matrix[i] = to_map * splits[i].view_projection;
        shadow_ends[int(i)] = splits[i].end;
        shadow_texels[int(i)] = splits[i].texel;
    }
    sun_direction.w = splits.empty() ? 0 : 1;
    shadow_kind =
        Vec4(splits.size(), settings.blend_splits ? 0.2f : 0.0f, settings.filter, 1 / float(settings.map_size));
    shadow_bias = Vec4(settings.bias * 0.1f, settings.normal_bias, 0, 0);
}

void FrameBlocks::send(const FrameBlock& frame, const glm::mat4& near_range, const std::vector<ShadowSplit>& splits) {
    const size_t step = gl::block_step();
    // Rounded up to the driver's alignment: 640 bytes at a step of 256 take 768.
    _step = (sizeof(FrameBlock) + step - 1) / step * step;
    std::vector<uint8_t> data(_step * (splits.size() + 2));
    FrameBlock written = frame;
    const auto write = [&](size_t block, const glm::mat4& view_projection) {
        written.view_projection = view_projection;
        std::memcpy(&data[_step * block], &written, sizeof written);
    };
    write(0, frame.view_projection);
    write(1, near_range);
    for (size_t i = 0; i < splits.size(); ++i) write(i + 2, splits[i].view_projection);
    glBindBuffer(GL_UNIFORM_BUFFER, *_buffer);
    glBufferData(GL_UNIFORM_BUFFER, GLsizeiptr(data.size()), data.data(), GL_STREAM_DRAW);
    use_eye();
}

void FrameBlocks::use(size_t block) {
    glBindBufferRange(GL_UNIFORM_BUFFER, blocks::frame, *_buffer, GLintptr(block * _step), sizeof(FrameBlock));
}

}  // namespace engine
