// The paper that lobby pages are written on: the widgets of all pages, each one call. Places are in the page's units:
// 1600 x 900, more on the longer side. A sheet lives for one writing of one page; its controls are dropped with it.
#pragma once

#include <functional>
#include <initializer_list>
#include <string>

#include "engine/ui/text_controls.h"
#include "scripts/lobby/lobby_pages.h"
#include "scripts/platform/game_ui.h"

class DemoMenu;
class Studio;

class PageSheet {
public:
    PageSheet(DemoMenu& menu, engine::Control& sheet)
        : lobby(menu), paper(sheet), w(sheet.size().x), h(sheet.size().y) {}
    DemoMenu& lobby;
    engine::Control& paper;                  // for what no call below makes
    const float w, h;
    using Rect = engine::Rect;
    using Do = std::function<void()>;

    // --- texts. The face goes with the size.
    engine::Label& label(std::string text, const Rect& place, float size = 24,
                         const engine::Color& color = game_ui::TEXT, engine::Align across = engine::Align::begin);
    engine::Label& muted(std::string text, const Rect& place, float size = 24,
                         engine::Align across = engine::Align::begin);
    void title(std::string text, const engine::Vec2& at, float width);                  // with a red bar under it
    void row(std::string caption, std::string value, const engine::Vec2& at, float width);  // with a line under it

    // --- to press
    engine::Button& button(std::string text, const Rect& place, Do act, std::string_view kind = "row",
                           bool selected = false);
    engine::Button& link(std::string text, const Rect& place, PageId page, std::string_view kind = "row");
    engine::Button& choice(std::string text, const Rect& place, bool chosen, Do act);   // red while it holds
    engine::Button& tab(std::string text, const Rect& place, bool chosen, Do act);
    struct Way {
        const char* text;
        PageId page;
    };
    void tabs(std::initializer_list<Way> ways);                                         // of pages that belong together
    void stepper(std::string text, std::string value, const Rect& place, std::function<void(int)> step);  // -1, 1

    // --- grounds and pictures
    engine::Panel& panel(const Rect& place, const engine::Color& fill = game_ui::SURFACE,
                         const engine::Color& border = {0, 0, 0, 0});
    void line(const Rect& place, const engine::Color& color = game_ui::LINE);
    void picture(const std::string& file, const Rect& place, float opacity = 1);        // covers it
    void art(const std::string& file, const Rect& place, float opacity);                // darker to its foot
    void glyph(std::string_view symbol, const Rect& place, const engine::Color& color = game_ui::TEXT);
    void stage(const Rect& place);           // lit floor under what is shown in 3D
    void show(Studio& studio, const Rect& place);  // in 3D: lobby.previews has them

    // --- what all pages have; the shell calls them
    void backdrop();
    void header(std::string_view title);     // back, coins, diamonds, settings
    void footer(std::string_view lit);       // the page whose tab is lit, or none

private:
    void _purse(std::string_view symbol, std::string amount, const Rect& place);
};

std::string grouped(int64_t amount);         // 99,999,999
