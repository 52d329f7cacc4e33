// Where everything of the match screen stands: from the reference places, through the player's size, shift and opacity,
// to the places he has chosen himself. A value worked out from values; the layout editor shows the same ones. The
// screen's units.
#pragma once

#include "scripts/hud/match_buttons.h"
#include "scripts/platform/control_preferences.h"

struct MatchLayout {
    struct Place {
        engine::Rect rect;
        float font = 22;
        float opacity = 1;
    };
    std::array<Place, size_t(MatchButton::count)> buttons;
    engine::Vec2 stick{190, 700};                     // its middle
    float stick_radius = 104;

    Place ask_catching, throw_catching, tag;          // where these buttons stand in other roles
    const Place& of(MatchButton button, const MatchView& view) const;  // now

    engine::Rect score, pitcher_line, pause_panel, on_base, pitcher_card, mitt, throw_panel, throw_panel_catching;
    engine::Rect status;
    engine::Vec2 call_card;                           // its corner

    // size: of the screen. pixel: units a window pixel, for what must stay legible and be hit by a thumb.
    static MatchLayout make(const engine::Vec2& size, float pixel, const ControlPreferences& preferences);
};

// What the player may move and resize, by the names it is saved under.
struct LayoutSlot {
    std::string_view id, label;
    enum class Form : uint8_t { round, pill, stick } form;
    float width;                                      // at size 1
    std::vector<MatchButton> buttons;                 // that share the place; none for stick, swing and sprint
};
std::span<const LayoutSlot> layout_slots();
