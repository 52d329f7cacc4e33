// The table of keys is the only place that says which one it is: all who name a key follow it.
#include "scripts/platform/game_keys.h"

#include "scripts/hud/controls_card.h"
#include "scripts/hud/match_graphics.h"
#include "scripts/lobby/lobby_pages.h"
#include "scripts/platform/fitted_screen.h"
#include "scripts/platform/i18n.h"
#include "support/lobby_visit.h"

using namespace engine;

namespace {

// Joins a visit to the lobby, whose tree and menu it uses, with a bare screen on which the hints
// of a match can be drawn. Tests may change the table of keys, as it is put back afterwards.
struct Keys : testing::Test, LobbyVisit {
    struct Screen : FittedScreen {
        Screen() : FittedScreen("Screen") {}
        void place_all() override {}
    };
    Keys() { i18n::setup(); }
    ~Keys() override {
        i18n::shutdown();
        // The table is global, so a changed key would otherwise reach the tests that run later.
        game_keys::table = table;
    }
    // The bottom line of a match, as shown.
    std::string line(const MatchView& view) {
        // Draws into a list of pieces instead of a window and returns the first one with text.
        // Only the key hint is drawn, so that is the line looked for; an empty result means
        // nothing was written.
        Drawing drawing;
        Canvas canvas(drawing, {1600, 900}, 1);
        match_graphics::key_hint({canvas, screen, view, layout, {}, {}, {}, true, true});
        for (const Drawing::Piece& piece : drawing.pieces) {
            if (piece.text) return piece.text->text;
        }
        return "";
    }
    // A copy made before the test body runs, not a reference, so it keeps the original keys.
    const std::array<game_keys::Row, size_t(GameKey::count)> table = game_keys::table;
    // The tree owns the screen; this is only a reference into it. The bases are made before the
    // members, so the tree with its first View already exists.
    Screen& screen = tree.root().find_first<View>()->add(std::make_unique<Screen>());
    // The same size and scale as the canvas in line(), so that the hint is laid out for the
    // surface it is drawn on.
    const MatchLayout layout = MatchLayout::make({1600, 900}, 1, ControlPreferences());
};

bool has(const std::string& text, std::string_view part) { return text.find(part) != std::string::npos; }

}  // namespace

TEST_F(Keys, One_changed_in_the_table_is_another_in_every_text_and_language) {
    std::optional<HandsSeen> hands = HandsSeen{};
    ControlsCard& card = tree.root().add(std::make_unique<ControlsCard>(profile, [&] { return hands; }));
    // Changed before the card and the page are read, since their texts take the name of the key
    // from the table.
    game_keys::table[size_t(GameKey::throw_ball)].key = Key::h;
    card.begin();
    constexpr int THROW = 5;
    while (card.step() < THROW) card.next();
    const std::string taught = dynamic_cast<Label&>(*card.find_child("Text")).text();
    menu->open_page("pc_keys");
    step();
    int chips = 0;
    // Compares the whole label, so a word that merely contains an H is not counted.
    for (const Label* label : menu->all<Label>()) chips += label->text() == "H";
    EXPECT_EQ(chips, 3) << "on the keyboard, for the fielder and for the catcher";

    for (int language = 0; language < int(i18n::LOCALES.size()); ++language) {
        i18n::set_language(language);
        const std::string_view code = i18n::LOCALES[size_t(language)];
        const std::string fields = line({.mode = UserMode::fielding}), card_text = i18n::translated(taught);
        // The slash before the letter, and the space or colon after it, tell the key from an H
        // within a word.
        EXPECT_TRUE(has(fields, "/H ") || has(fields, "/H:")) << code << ": " << fields;
        // An F left in the text would mean that a translation spells out the old key instead of
        // following the table.
        EXPECT_TRUE(has(card_text, "H") && !has(card_text, "F")) << code << ": " << card_text;
        // The first language is the one the texts are written in, so translating changes nothing
        // there. In the others an unchanged text would mean that the changed key had broken the
        // lookup.
        EXPECT_EQ(language > 0, card_text != taught) << code;
    }
}

TEST_F(Keys, A_match_names_them_in_every_role) {
    // Single letters are given with the space or slash that follows them, so that a letter at the
    // start of a longer word does not pass for the key.
    const std::pair<MatchView, std::vector<const char*>> roles[] = {
        {{.mode = UserMode::batting}, {"Space", "B ", "G "}},
        {{.mode = UserMode::pitching}, {"Space", "Z "}},
        {{.mode = UserMode::catching}, {"WASD", "Space", "F ", "R "}},
        {{.mode = UserMode::running}, {"WASD", "C/", "V "}},
        {{.mode = UserMode::bench}, {"Enter"}}};
    for (const auto& [view, keys] : roles) {
        for (const char* key : keys) EXPECT_TRUE(has(line(view), key)) << key << ": " << line(view);
    }
}

TEST_F(Keys, The_readme_names_the_same) {
    using enum GameKey;
    // A readme that cannot be read becomes an empty text and fails at the first row below.
    const std::string readme = files::read_resource_text("README.md").value_or("");
    const std::pair<const char*, std::vector<GameKey>> rows[] = {
        {"| move;", {forward, left, back, right}}, {"| catch", {catch_ball}},     {"| throw", {throw_ball, catch_ball}},
        {"| dive; jump", {dive, act}},             {"| pitch", {act}},            {"| swing; bunt", {act, bunt}},
        {"| slide", {slide}},                      {"| call a ball", {left, right}}, {"| full screen", {full_screen}}};
    for (const auto& [row, keys] : rows) {
        // at is where the row begins and cell the bar that closes its first column, so the text
        // taken below is the second column, where the keys stand.
        const size_t at = readme.find(row), cell = readme.find('|', at + 1);
        // Must come before the cut: for a missing row, cell would belong to some other row or to
        // none.
        ASSERT_NE(at, std::string::npos) << row;
        const std::string told = readme.substr(cell, readme.find('|', cell + 1) - cell);
        // The space before the name makes it start a word, so a key called F is not found inside
        // another word.
        for (const GameKey key : keys) EXPECT_TRUE(has(told, " " + game_keys::name(key))) << row << told;
    }
}
