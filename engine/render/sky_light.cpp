/*
 * Draws the sky into the six faces of a small cube map and reads each face back to sum up its
 * light. refresh compares the values in `looks` with those of the last time and returns early when
 * they are equal. Otherwise the caller's `draw` fills face after face, the means are formed, and
 * the smaller mip levels are made last, from the finished faces.
 */
#include "engine/render/sky_light.h"

#include <glm/gtc/matrix_transform.hpp>

namespace engine {

namespace {

struct Face {
    Vec3 right, up, ahead;  // as the cube's pictures lie: first row first
};
// In OpenGL's order of faces: +X, -X, +Y, -Y, +Z, -Z. On the four side faces `up` points down in
// the world, because a cube map's rows run from the top.
constexpr Face FACES[6] = {{{0, 0, -1}, {0, -1, 0}, {1, 0, 0}}, {{0, 0, 1}, {0, -1, 0}, {-1, 0, 0}},
                           {{1, 0, 0}, {0, 0, 1}, {0, 1, 0}},   {{1, 0, 0}, {0, 0, -1}, {0, -1, 0}},
                           {{1, 0, 0}, {0, -1, 0}, {0, 0, 1}},  {{-1, 0, 0}, {0, -1, 0}, {0, 0, -1}}};

}  // namespace

void SkyLight::refresh(const std::vector<float>& looks, const Draw& draw) {
    if (_cube.made() && looks == _looks) return;
    _looks = looks;
    if (!_cube.made()) {
        gl::fill_texture(GL_TEXTURE_CUBE_MAP, *_cube);
        for (GLenum face = 0; face < 6; ++face) {
            glTexImage2D(GL_TEXTURE_CUBE_MAP_POSITIVE_X + face, 0, GL_RGBA16F, SIZE, SIZE, 0, GL_RGBA, GL_HALF_FLOAT,
                         nullptr);
        }
        glTexParameteri(GL_TEXTURE_CUBE_MAP, GL_TEXTURE_MIN_FILTER, GL_LINEAR_MIPMAP_LINEAR);
    }
    glBindFramebuffer(GL_FRAMEBUFFER, *_frame);
    glViewport(0, 0, SIZE, SIZE);
    above = below = horizon = Vec3(0.0f);
    float above_share = 0, below_share = 0, horizon_share = 0;
    std::vector<float> pixels(size_t(SIZE * SIZE * 4));
    for (GLenum i = 0; i < 6; ++i) {
        const Face& face = FACES[i];
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_CUBE_MAP_POSITIVE_X + i, *_cube, 0);
        // Corner (x, y) at depth 1 looks along right x + up y + ahead.
        draw(glm::mat4(Vec4(face.right, 0), Vec4(face.up, 0), Vec4(0, 0, 0, 0), Vec4(face.ahead, 1)));
        glReadPixels(0, 0, SIZE, SIZE, GL_RGBA, GL_FLOAT, pixels.data());
        // Every second pixel both ways is enough for a mean: 1024 of a face's 4096.
        for (int y = 0; y < SIZE; y += 2) {
            for (int x = 0; x < SIZE; x += 2) {
                const Vec2 at((float(x) + 0.5f) / SIZE * 2 - 1, (float(y) + 0.5f) / SIZE * 2 - 1);
                const Vec3 ray = face.right * at.x + face.up * at.y + face.ahead;
                // A pixel near a corner covers less of the sky: its weight nears 1 / 5.2 = 0.19,
                // against 1 in the middle. `high` is the sine of the height above the horizon.
                const float length = glm::length(ray), area = 1 / (length * length * length), high = ray.y / length;
                const float* p = &pixels[size_t(y * SIZE + x) * 4];
                // The sun's disc shines by itself.
                const Vec3 light = glm::min(Vec3(p[0], p[1], p[2]), Vec3(1.5f)) * area;
                // Weighted by height, as a level surface receives light. Below the horizon `high`
                // is negative or zero, so subtracting keeps both sums positive.
                if (high > 0) above += light * high, above_share += area * high;
                else below -= light * high, below_share -= area * high;
                // About 7 degrees to either side of the horizon.
                if (std::abs(high) < 0.12f) horizon += light, horizon_share += area;
            }
        }
    }
    above /= above_share, below /= below_share, horizon /= horizon_share;
    gl::fill_texture(GL_TEXTURE_CUBE_MAP, *_cube);
    // Drawing changed the largest level alone; the smaller ones would still show the old sky.
    glGenerateMipmap(GL_TEXTURE_CUBE_MAP);
}

}  // namespace engine
