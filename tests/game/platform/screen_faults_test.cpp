// A sound screen, and one with each fault that the screen check is to find.
#include "support/checkout.h"
#include "support/screen_faults.h"

#include <algorithm>
#include <functional>

#include <gtest/gtest.h>

#include "engine/scene/tree.h"
#include "engine/ui/controls.h"
#include "engine/ui/ui.h"

using namespace engine;

namespace {

// A small screen on which the check finds nothing, so that any fault reported later comes from
// what a test changed. The view is a reference into the tree, so the tree has to be declared
// first.
struct Page {
    Tree tree;
    View& view = tree.root().make<View>("Window");
    Button* play;
    Label* title;

    Page() {
        files::set_resource_root(checkout::folder());
        view.size = {1600, 900};
        view.units = tree.view_size;
        title = &view.make<Label>("Title", "Season");
        title->set_rect({140, 40, 400, 60});
        Panel& card = view.make<Panel>("Card", StyleBox::flat(Color(0, 0, 0), 10));
        card.set_rect({140, 200, 300, 80});
        Label& player = card.make<Label>("Player", "Player");
        // Counted from the card's corner: the text runs from 160 to 420 on the screen, inside a
        // card that ends at 440.
        player.set_rect({20, 0, 260, 80});
        play = &view.make<RoundButton>("Play", "Play");
        play->set_rect({600, 400, 160, 160});
        view.make<Button>("Stop", "Stop").set_rect({800, 400, 160, 160});
    }
    // Runs one frame first, so that changes made since the last call are laid out before the
    // search. The safe part begins at x 100, a button needs 48 units and letters need a size of
    // 10.
    std::vector<ScreenFault> faults() {
        tree.frame(1.0 / 60);
        return find_faults(view, {.safe = {100, 0, 1500, 900}, .finger = 48, .letters = 10, .korean = false});
    }
    Control& card() { return dynamic_cast<Control&>(*view.find_child("Card")); }
};

}  // namespace

TEST(ScreenFaults, EachKindIsFoundAndASoundScreenHasNone) {
    using Kind = ScreenFault::Kind;
    for (const ScreenFault& fault : Page().faults()) ADD_FAILURE() << fault.told();
    struct Planted {
        const char* name;
        Kind kind;
        std::function<void(Page&)> plant;
    };
    // Each plant just crosses one limit. The title at 60 starts left of 100, Play at y 780 ends at
    // 940 of 900, Play at x 700 reaches 860 while Stop starts at 800, a side of 40 is under 48 and
    // a font of 9 is under 10.
    const std::vector<Planted> all = {
        {"text longer than its button", Kind::cut,
         [](Page& page) { page.play->set_text("Play the whole season to its very last match"); }},
        {"text longer than the card below it", Kind::cut, [](Page& page) { page.card().set_size({60, 80}); }},
        {"text ended with dots", Kind::cut,
         [](Page& page) {
             page.title->set_fit(Label::Fit::cut);
             page.title->set_size({50, 60});
         }},
        {"text under the notch", Kind::outside, [](Page& page) { page.title->set_position({60, 40}); }},
        {"button beyond the edge", Kind::outside, [](Page& page) { page.play->set_position({600, 780}); }},
        {"button on a button", Kind::overlap, [](Page& page) { page.play->set_position({700, 400}); }},
        {"text on a text", Kind::overlap, [](Page& page) { page.title->set_position({160, 208}); }},
        {"text under a button", Kind::overlap, [](Page& page) { page.title->set_position({590, 450}); }},
        {"text behind the end of a bar", Kind::overlap,
         [](Page& page) { page.view.make<ColorRect>("Bar", Color(1, 0, 0)).set_rect({180, 30, 300, 60}); }},
        {"button for no thumb", Kind::small, [](Page& page) { page.play->set_size({40, 40}); }},
        {"text that nobody can read", Kind::unreadable, [](Page& page) { page.title->set_font_size(9); }},
        {"Korean", Kind::korean, [](Page& page) { page.title->set_text("시즌"); }},
    };
    for (const Planted& fault : all) {
        // A new page for each plant, so that faults do not add up.
        Page page;
        fault.plant(page);
        const std::vector<ScreenFault> found = page.faults();
        // Only the expected kind has to be among the results, as one change may cause faults of
        // other kinds too.
        EXPECT_TRUE(std::ranges::any_of(found, [&](const ScreenFault& one) { return one.kind == fault.kind; }))
            << fault.name;
    }
}

// A dialog lies over what it interrupts: that is no fault, but its own faults count.
TEST(ScreenFaults, WhatADialogHidesIsNotLookedAt) {
    Page page;
    // Changed before the dialog opens over it: whatever this text does to the button must go
    // unreported. The dialog's own button, cut to 20 against the 48 a finger needs, must be
    // reported.
    page.play->set_text("Play the whole season");
    ConfirmDialog& dialog = page.view.make<ConfirmDialog>("Quit", "Quit?", "Really?", "Yes", "No");
    dialog.open();
    for (const ScreenFault& fault : page.faults()) ADD_FAILURE() << fault.told();
    dialog.confirm_button().set_size({20, 20});
    EXPECT_FALSE(page.faults().empty());
}
