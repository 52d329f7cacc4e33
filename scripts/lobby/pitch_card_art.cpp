/*
 * Lays out one card in fixed units and scales the whole to fit the canvas, centred, so shapes and
 * texts keep their proportions. Name, spin and the basic flag are looked up by the kind at each
 * draw; the two constructor values are all that the card itself keeps.
 */
#include "scripts/lobby/pitch_card_art.h"

#include <algorithm>
#include <array>

#include "scripts/ball/pitch_physics.h"
#include "scripts/platform/fitted_screen.h"
#include "scripts/platform/game_ui.h"

using namespace engine;

static constexpr Vec2 CARD(460, 500);  // it is drawn as if this large

PitchCardArt::PitchCardArt(int kind, bool owned) : _kind(kind), _owned(owned) { pointer_use = PointerUse::ignore; }

void PitchCardArt::draw(Canvas& canvas) {
    const float scale = std::min(canvas.size().x / CARD.x, canvas.size().y / CARD.y);
    const Vec2 corner = (canvas.size() - CARD * scale) / 2.0f;
    const auto at = [&](float x, float y) { return corner + Vec2(x, y) * scale; };
    const float readable = FittedScreen::legible_on(*this, 0);  // what is smaller is left out
    const auto write = [&](std::string_view text, const Vec2& place, float size, const Color& color) {
        // A text that would come out smaller than the readable size is dropped whole, not
        // enlarged, since larger letters would run out of the layout.
        if (size * scale >= readable) ui_kit::text(canvas, text, place, int(size * scale + 0.5f), color);
    };
    const PitchKind& pitch = pitch_physics::TYPES[size_t(_kind)];
    const Rect card(at(20, 0), Vec2(420, 500) * scale);
    canvas.rect(card, ui_kit::rgb(0x1a2834));
    canvas.rect_outline(card, game_ui::LINE);
    canvas.rect({card.position, {6 * scale, card.size.y}}, game_ui::RED);
    write("PITCH COLLECTION", at(52, 54), 19, game_ui::MUTED);
    write(pitch.name, at(52, 119), 42, game_ui::TEXT);

    std::array<Vec2, 41> path;
    // The bend grows with t squared, so the path starts almost straight and breaks late. A spin of
    // (1, 1) moves its end from (150, 369) to (159, 363), right and up.
    const Vec2 bend = Vec2(pitch.spin.x * 9, -pitch.spin.y * 6);
    for (size_t i = 0; i < path.size(); ++i) {
        const float t = float(i) / float(path.size() - 1);
        path[i] = at(150 + bend.x * t * t, 173 + 196 * t + bend.y * t * t);
    }
    // The floors keep path and ball visible on a small card: below a scale of 0.625 the line stays
    // 2.5 thick.
    canvas.polyline(path, ui_kit::rgb(0xd9ded9), std::max(2.5f, 4 * scale));
    canvas.circle(path.back(), std::max(5.0f, 10 * scale), game_ui::RED);

    canvas.line(at(50, 411), at(406, 411), game_ui::LINE);
    write(pitch_physics::basic(_kind) ? "기본 구종" : "영구 해금", at(52, 449), 23, game_ui::TEXT);
    write(_owned ? "보유 중" : "구매 후 4구종 슬롯에 편성", at(52, 480), 18, game_ui::MUTED);
}
