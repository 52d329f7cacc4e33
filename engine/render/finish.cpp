/*
 * Runs the scene's light through full-picture passes until it stands in the caller's framebuffer.
 * Glow is built first, as the tone pass mixes it in; edges are smoothed on the toned picture, and
 * a picture drawn at another size is stretched last. Passes between sheets use upside 1, so a flip
 * happens just once, in the step that writes to the framebuffer.
 */
#include "engine/render/finish.h"

namespace engine {

namespace {

float exposure_of(const Environment& air) {
    return air.exposure * (air.tone == ToneCurve::photographic ? 1.15f : 1.0f);
}

}  // namespace

const Program& Finish::begin(const char* shader, Sheet& from, float upside) {
    const Program& pass = _painter.use(shader);
    _painter.bind_texture(pass.unit("picture"), from.texture());
    pass.set("picture_part", from.part());
    pass.set("texel", Vec4(from.texel(), 0, 0));
    pass.set("upside", upside);
    return pass;
}

// Halves what is bright again and again, then lays each level over the next larger one.
void Finish::draw_glow(const Environment& air) {
    const auto pass = [&](Sheet& from, Sheet& to, const Vec4& bright) {
        to.draw_into(to.used());
        begin("glow", from).set("bright", bright);
        _painter.draw_whole_picture();
    };
    // Sizes round up and never reach 0: 1920 x 1080 gives 960 x 540, while 5 becomes 3.
    IVec2 size = _targets.light.used();
    Sheet* from = &_targets.light;
    Vec4 bright(air.glow_threshold, air.glow_bloom * 0.2f, exposure_of(air), 1);
    for (Sheet& level : _targets.glow) {
        size = glm::max((size + 1) / 2, IVec2(1));
        level.draw_into(size);
        pass(*from, level, bright);
        from = &level;
        // The threshold applies to the first pass only; the others, the way up included, get
        // zeros.
        bright = Vec4(0.0f);
    }
    // Blending starts only now, because the halving passes must overwrite. The sum ends in
    // glow[0], which draw() reads.
    gl::turn(GL_BLEND, true);
    gl::set_blend(GL_ONE, GL_ONE);
    for (size_t i = _targets.glow.size() - 1; i > 0; --i) pass(_targets.glow[i], _targets.glow[i - 1], bright);
    gl::turn(GL_BLEND, false);
}

void Finish::set_tone(const Program& pass, const Environment& air) {
    // c^a / (b c^a + d): middle grey stays, `white` comes out white.
    const float grey = std::pow(0.18f, 1.28f), white = std::pow(std::max(air.white, 1.0f), 1.28f);
    // For white = 1, grey is 0.111 and b 0.429, so 0.18 comes out as 0.111 / 0.619 = 0.18. Holding
    // white to at least 1 keeps the divisor above 0.
    const float b = (white - grey / 0.18f) / (white - grey);
    pass.set("tone", Vec4(float(air.tone), exposure_of(air), b, white * (1 - b)));
    pass.set("adjustment", air.adjust ? Vec4(air.brightness, air.contrast, air.saturation, 0) : Vec4(1, 1, 1, 0));
}

void Finish::draw(const View& view, const Environment& air, GLuint framebuffer, float upside) {
    const auto into_picture = [&] {
        glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
        glViewport(0, 0, view.size.x, view.size.y);
    };
    const bool glow = air.glow && air.glow_strength > 0, smooth = view.smooth_edges;
    if (glow) draw_glow(air);
    if (smooth) _targets.display.draw_into(_targets.light.used());
    else into_picture();
    const Program& pass = begin("finish", _targets.light, smooth ? 1.0f : upside);
    Sheet& haze = _targets.glow[0];
    _painter.bind_texture(pass.unit("glow_picture"), glow ? haze.texture() : _store.white());
    if (glow) pass.set("glow_part", haze.part());
    pass.set("glow", glow ? air.glow_strength : 0.0f);
    pass.set("clear_background", view.transparent ? 1.0f : 0.0f);
    set_tone(pass, air);
    _painter.draw_whole_picture();
    if (!smooth) return;
    const IVec2 drawn = _targets.display.used();
    const bool stretch = drawn != view.size;  // edges are found among the pixels that were drawn
    // The light has been read by now, so its sheet serves as target; afterwards it no longer holds
    // the scene's light.
    if (stretch) _targets.light.draw_into(drawn);
    else into_picture();
    begin("smooth_edges", _targets.display, stretch ? 1.0f : upside);
    _painter.draw_whole_picture();
    if (!stretch) return;
    glBindFramebuffer(GL_READ_FRAMEBUFFER, _targets.light.frame());
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, framebuffer);
    // Swapped rows make the blit flip the picture.
    const int first_row = upside < 0 ? view.size.y : 0;
    glBlitFramebuffer(0, 0, drawn.x, drawn.y, 0, first_row, view.size.x, view.size.y - first_row, GL_COLOR_BUFFER_BIT,
                      GL_LINEAR);
    // The blit left different framebuffers bound for reading and drawing; this binds the caller's
    // for both.
    into_picture();
}

}  // namespace engine
