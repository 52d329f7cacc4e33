#include "scripts/hud/match_graphics.h"

#include <algorithm>

#include "scripts/platform/fitted_screen.h"
#include "scripts/practice/batting_hud.h"

using namespace engine;

namespace match_graphics {

void paint(const MatchPicture& picture) {
    scoreboard(picture);
    if (picture.view.paused) return pause_panel(picture);
    situation_line(picture);
    batter_countdown(picture);
    crosshair(picture);
    landing_guide(picture);
    catch_timing(picture);
    throw_gauge(picture);
    call_reminder(picture);
    message_band(picture);  // over the rings: it must be read
    caster_line(picture);
    key_hint(picture);
    sign_card(picture);
    pitcher_line(picture);
    way_card(picture);
    swing_word(picture);
    on_base_tag(picture);
    mitt_pad(picture);
    thumb_arc(picture);
    stamina_card(picture);
    rest_card(picture);
}

}  // namespace match_graphics

void ThrowMemory::follow(const MatchView& view, double dt) {
    const bool defends = view.mode == UserMode::fielding || view.mode == UserMode::catching;
    if (!view.on || view.phase != MatchPhase::live || !defends) {
        *this = {};
        return;
    }
    const bool let_go = view.throwing.committed && !committed;
    committed = view.throwing.committed;
    if (let_go) {
        thrown = view.throwing;
        left = SECONDS;
    } else {
        left = view.throwing.loading ? 0 : std::max(0.0, left - dt);
    }
}

Vec2 MatchPicture::free_row(float top, float bottom) const {
    constexpr float GAP = 16;
    const float middle = screen.size().x / 2;
    Vec2 free(GAP, screen.size().x - GAP);
    const auto keep_off = [&](const Rect& taken) {
        if (taken.position.y >= bottom || taken.end().y <= top) return;
        if (taken.end().x < middle) free.x = std::max(free.x, taken.end().x + GAP);
        else if (taken.position.x > middle) free.y = std::min(free.y, taken.position.x - GAP);
    };
    for (size_t i = 0; i < faces.buttons.size(); ++i) {
        if (faces.buttons[i].shown) keep_off(layout.of(MatchButton(i), view).rect);
    }
    if (view.can_walk) keep_off({layout.stick - layout.stick_radius, Vec2(2 * layout.stick_radius)});
    if (view.mode == UserMode::catching && !view.plays_ball) keep_off(layout.mitt);
    if (view.mode == UserMode::batting) keep_off({screen.size() - BattingHud::CONTROLS, BattingHud::CONTROLS});
    return free;
}
