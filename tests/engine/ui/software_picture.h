// Draws a CanvasList on the processor, as the renderer draws it on the graphics chip: for picture tests on machines
// without one.
#pragma once

#include <algorithm>
#include <cmath>

#include "engine/ui/ui.h"
#include "engine/visual/cover_texture.h"

namespace engine::testing {

// Blends triangles straight into an image, in list order and without a depth test, so later ones
// cover earlier ones. Use of(), or construct, draw() and take the image.
class SoftwarePicture {
public:
    SoftwarePicture(IVec2 size, const Color& ground) : image(size.x, size.y, ground) {}

    void draw(const CanvasList& list, float pixels_a_unit) {
        _unit = pixels_a_unit;
        for (const CanvasBatch& batch : list.batches) {
            // A batch is a run of the index list, three to a triangle; one or two left over at its
            // end are skipped.
            for (uint32_t i = batch.first; i + 2 < batch.first + batch.count; i += 3) {
                triangle(batch, list.vertices[list.indices[i]], list.vertices[list.indices[i + 1]],
                         list.vertices[list.indices[i + 2]]);
            }
        }
    }
    // The view's controls as they stand.
    static Image of(View& view, const Color& ground = {0.12f, 0.14f, 0.17f, 1}) {
        // The size is in pixels, the list in view units. The scale comes from the width alone and
        // serves both directions, so the units need the proportions of the size.
        SoftwarePicture picture(view.size, ground);
        CanvasList list;
        view.draw_canvas(view, list);
        picture.draw(list, float(view.size.x) / view.view_units().x);
        // A member of a local object is not moved by itself; without std::move all the pixels
        // would be copied.
        return std::move(picture.image);
    }

    Image image;

private:
    static Vec4 texel(const Texture& texture, int x, int y) {
        const Image& from = texture.pixels();
        // Clamping repeats the border texel, since sample() asks for one step beyond each side.
        const size_t at =
            size_t(clamp(y, 0, from.height - 1)) * size_t(from.width) + size_t(clamp(x, 0, from.width - 1));
        // A texture without colour pixels must be a CoverTexture, as the cast is not checked. Its
        // single byte fills all four channels.
        if (from.pixels.empty()) return Vec4(float(static_cast<const CoverTexture&>(texture).cover[at]) / 255.0f);
        const uint8_t* pixel = from.pixels.data() + at * 4;
        return Vec4(pixel[0], pixel[1], pixel[2], pixel[3]) / 255.0f;
    }
    static Vec4 sample(const Texture& from, const Vec2& uv) {
        // Texel centres lie at halves. In a texture 4 wide, u = 0.5 gives 1.5: texels 1 and 2 in
        // equal parts.
        const Vec2 at = uv * Vec2(float(from.width()), float(from.height())) - 0.5f;
        // At u = 0 the value is -0.5; floor makes it -1 with a part of 0.5, where a plain cast
        // would give 0 and a negative part.
        const int x = int(std::floor(at.x)), y = int(std::floor(at.y));
        const Vec2 part = at - Vec2(float(x), float(y));
        return glm::mix(glm::mix(texel(from, x, y), texel(from, x + 1, y), part.x),
                        glm::mix(texel(from, x, y + 1), texel(from, x + 1, y + 1), part.x), part.y);
    }
    void triangle(const CanvasBatch& batch, const CanvasVertex& first, const CanvasVertex& b,
                  const CanvasVertex& last) {
        const auto cross = [](const DVec2& u, const DVec2& v) { return u.x * v.y - u.y * v.x; };
        // Pointers, so that the swap below exchanges colours and uvs together with the positions.
        const CanvasVertex *a = &first, *c = &last;
        DVec2 pa = DVec2(a->position) * double(_unit), pb = DVec2(b.position) * double(_unit),
              pc = DVec2(c->position) * double(_unit);
        double area = cross(pb - pa, pc - pa);
        // Twice the area. A triangle without any covers no pixel centre and would divide by zero
        // below.
        if (std::abs(area) < 1e-9) return;
        // Both directions are drawn; turning them all one way lets a single sign test decide what
        // is inside.
        if (area < 0) {
            std::swap(a, c);
            std::swap(pa, pc);
            area = -area;
        }
        // Keeping the box within the image is what keeps the writes below inside its pixels.
        Vec2 low = glm::max(Vec2(glm::min(pa, glm::min(pb, pc))), Vec2(0.0f));
        Vec2 high = glm::min(Vec2(glm::max(pa, glm::max(pb, pc))), Vec2(float(image.width), float(image.height)));
        if (batch.clip) {
            // Clips fall on whole pixels: an edge at 20.6 becomes 21, and the pixel with its
            // centre at 20.5 stays out.
            low = glm::max(low, glm::round(batch.clip->position * _unit));
            high = glm::min(high, glm::round(batch.clip->end() * _unit));
        }
        // An edge that two triangles share belongs to one of them.
        const auto owns = [](const DVec2& from, const DVec2& to) {
            return to.y < from.y || (to.y == from.y && to.x > from.x);
        };
        // Neighbours run along a shared edge in opposite directions, so owns() holds for just one
        // of them. The other needs more than zero, so a centre exactly on the edge is not blended
        // twice.
        const double ea = owns(pb, pc) ? 0 : 1e-12, eb = owns(pc, pa) ? 0 : 1e-12, ec = owns(pa, pb) ? 0 : 1e-12;
        for (int y = int(low.y); y < int(std::ceil(high.y)); ++y) {
            for (int x = int(low.x); x < int(std::ceil(high.x)); ++x) {
                const DVec2 p(x + 0.5, y + 0.5);
                if (p.x < double(low.x) || p.y < double(low.y) || p.x > double(high.x) || p.y > double(high.y))
                    continue;
                // Each weight belongs to the corner opposite its edge, and the three add up to the
                // area, so divided by it they add up to 1.
                const double wa = cross(pc - pb, p - pb), wb = cross(pa - pc, p - pc), wc = cross(pb - pa, p - pa);
                if (wa < ea || wb < eb || wc < ec) continue;
                const auto fa = float(wa / area), fb = float(wb / area), fc = float(wc / area);
                Vec4 color = a->color.vec4() * fa + b.color.vec4() * fb + c->color.vec4() * fc;
                if (batch.texture) {
                    const Vec4 read = sample(*batch.texture, a->uv * fa + b.uv * fb + c->uv * fc);
                    // Coverage scales only the alpha and keeps the vertex colour; other textures
                    // tint all four channels.
                    color =
                        batch.kind == CanvasBatch::Kind::coverage ? Vec4(Vec3(color), color.w * read.x) : color * read;
                }
                // Colours are not premultiplied. White at alpha 0.5 over black gives 127.5,
                // rounded to 128. The image's own alpha stays that of the ground.
                uint8_t* under = image.pixels.data() + (size_t(y) * size_t(image.width) + size_t(x)) * 4;
                for (int k = 0; k < 3; ++k)
                    under[k] = uint8_t(std::lround(
                        glm::mix(float(under[k]), clamp(color[k], 0.0f, 1.0f) * 255.0f, clamp(color.w, 0.0f, 1.0f))));
            }
        }
    }
    // Pixels to a unit, set by draw() before triangle() scales positions and clips with it.
    float _unit = 1;
};

}  // namespace engine::testing
