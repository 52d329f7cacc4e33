/*
 * Draws a text into a picture on the CPU and puts that picture on a quad with an unshaded, blended
 * material. The setters store a value and end in rebuild(), which measures and shapes the lines
 * and passes the glyphs from drawn() on to lay(). lay() writes alpha and leaves the colour alone.
 * The glyph cache is shared by the labels; picture, material and mesh are made for one label.
 */
#include "engine/ui/label3d.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <tuple>

#include "engine/core/text.h"

namespace engine {

namespace {

constexpr int LARGEST = 2048;  // pixels of a side

// The picture has the text's colour all over: a glyph makes it seen.
void lay(Image& under, const GlyphPicture& glyph, IVec2 at, float alpha) {
    const IVec2 from = at + IVec2(glyph.left, glyph.top);
    const int opacity = int(std::lround(alpha * 255));
    // Parts of a glyph that stick out of the picture are cut off here, so a text wider than
    // LARGEST loses its ends instead of writing outside the pixels.
    const int right = std::min(glyph.width, under.width - from.x), end = std::min(glyph.height, under.height - from.y);
    for (int y = std::max(0, -from.y); y < end; ++y) {
        for (int x = std::max(0, -from.x); x < right; ++x) {
            const int share = glyph.cover[size_t(y) * size_t(glyph.width) + size_t(x)] * opacity;  // of 255 * 255
            uint8_t& seen = under.pixels[(size_t(from.y + y) * size_t(under.width) + size_t(from.x + x)) * 4 + 3];
            // Covers a share of what is still clear, rounded to nearest: two glyphs of cover 128
            // at full opacity give 128, then 128 + 64 = 192.
            seen = uint8_t(seen + ((255 - seen) * share + 255 * 255 / 2) / (255 * 255));
        }
    }
}

// A board is written anew in the middle of a play, mostly with letters that it had before.
const GlyphPicture& drawn(const ShapedText::Glyph& glyph, float size) {
    static std::map<std::tuple<uint64_t, uint32_t, float>, GlyphPicture> known;
    // Emptying the map ends the life of earlier references: use the result before the next call,
    // as rebuild() does.
    if (known.size() > 500) known.clear();
    const auto [at, fresh] = known.try_emplace({glyph.font->id(), glyph.id, size});
    if (fresh) at->second = glyph.font->draw_glyph(glyph.id, size);
    return at->second;
}

}  // namespace

Label3D::Label3D(std::string text) : _text(std::move(text)) {
    shadows = ShadowMode::off;
    rebuild();
}

void Label3D::set_text(std::string text) {
    if (text == _text) return;
    _text = std::move(text);
    rebuild();
}
void Label3D::set_font(std::shared_ptr<Font> font) {
    _font = std::move(font);
    rebuild();
}
void Label3D::set_font_size(int pixels) {
    _font_size = pixels;
    rebuild();
}
void Label3D::set_pixel_size(float metres) {
    _pixel_size = metres;
    rebuild();
}
void Label3D::set_color(const Color& color) {
    _color = color;
    rebuild();
}

void Label3D::rebuild() {
    // Gone first, so that an empty text or a size of 0 leaves no old card standing.
    mesh = nullptr;
    const Font& font = _font ? *_font : *Font::built_in();
    const auto size = float(_font_size);
    const std::vector<std::string> lines = split(_text, "\n");
    float width = 0;
    for (const std::string& line : lines) width = std::max(width, font.width(line, size));
    if (width <= 0 || size <= 0) return;
    constexpr int edge = 2;
    const float height = font.line_height(size);
    const int wide = std::min(int(std::ceil(width)) + 2 * edge, LARGEST);
    const int high = std::min(int(std::ceil(height * float(lines.size()))) + 2 * edge, LARGEST);

    // Clear pixels have the colour of what lies beside them, so that smaller copies of the picture get no dark edge.
    Image picture(wide, high, _color.with_alpha(0));
    for (size_t i = 0; i < lines.size(); ++i) {
        const auto shaped = font.shape(lines[i]);
        const float left = (float(wide) - shaped->width * size) * 0.5f;
        // Half a line down, then half a capital: with a line height of 40 and capitals of 22 the
        // first baseline is at 2 + 20 + 11 = 33.
        const float baseline = float(edge) + height * (float(i) + 0.5f) + font.cap_height(size) * 0.5f;
        for (const ShapedText::Glyph& glyph : shaped->glyphs) {
            const IVec2 at(glm::round(Vec2(left, baseline) + Vec2(glyph.x, glyph.y) * size));
            lay(picture, drawn(glyph, size), at, _color.a);
        }
    }

    auto material = std::make_shared<StandardMaterial>();
    material->name = "Text";
    material->albedo_texture = Texture::of(std::move(picture));
    material->albedo_texture->repeat = false;
    material->unshaded = true;
    material->blend = Blend::alpha;
    material->cull = Cull::none;
    Surface card = shapes::upright_quad(float(wide) * _pixel_size, float(high) * _pixel_size);
    card.material = std::move(material);
    mesh = Mesh::of(std::move(card));
}

}  // namespace engine
