// The darker look of the menus: buttons with two cut corners, card colours, shades. For the lobby and its pages, pause
// and replay menus, the layout editor and the online panels. Values and functions only.
#pragma once

#include <string_view>

#include "engine/ui/controls.h"
#include "scripts/platform/ui_kit.h"

namespace game_ui {

inline constexpr engine::Color BACK = ui_kit::rgb(0x0c1219);     // of pages; text on the light hero button
inline constexpr engine::Color SURFACE = ui_kit::rgb(0x17212b);  // row buttons and cards
inline constexpr engine::Color TEXT = ui_kit::rgb(0xf1eee5);     // and icons
inline constexpr engine::Color MUTED = ui_kit::rgb(0x9daab5);    // secondary text
inline constexpr engine::Color LINE = ui_kit::rgb(0x3c4b57);     // separators, card borders
inline constexpr engine::Color RED = ui_kit::ACCENT;

// kind: "row", "ghost", "tab", "primary", "hero". Skin the button again to change what is selected. Its frame is a
// child named "GameFrame".
void skin(engine::Button& button, std::string_view kind = "row", bool selected = false);

// The colour for a panel: a light team or item colour gives way to SURFACE.
engine::Color surface(const engine::Color& color);

// Adds a ramp between two colours, top to bottom or left to right, that the pointer does not see.
void gradient(engine::Control& parent, const engine::Rect& rect, const engine::Color& from, const engine::Color& to,
              bool horizontal = false);

}  // namespace game_ui
