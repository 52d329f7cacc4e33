/*
 * Finds the key of an action, gives the name to show for it, and turns the held movement keys into
 * a direction. All of this reads the changeable table, which starts as a copy of the constant
 * ROWS, so a changed row reaches names, filled texts and steering at the next call. The action's
 * value is the index into the table.
 */
#include "scripts/platform/game_keys.h"

#include "engine/core/rows.h"
#include "engine/scene/tree.h"

using engine::Key;

namespace game_keys {

// Two actions may share a key, as by_hand and grip do with G.
static constexpr std::array<Row, size_t(GameKey::count)> ROWS = {{
    {GameKey::forward, Key::w},
    {GameKey::left, Key::a},
    {GameKey::back, Key::s},
    {GameKey::right, Key::d},
    {GameKey::act, Key::space},
    {GameKey::catch_ball, Key::e},
    {GameKey::throw_ball, Key::f},
    {GameKey::by_hand, Key::g},
    {GameKey::toss, Key::x},
    {GameKey::next_base, Key::tab},
    {GameKey::dive, Key::q},
    {GameKey::slide, Key::c},
    {GameKey::ask, Key::r},
    {GameKey::call_time, Key::t},
    {GameKey::hold_base, Key::v},
    {GameKey::full_effort, Key::z},
    {GameKey::bunt, Key::b},
    {GameKey::grip, Key::g},
    {GameKey::call_ball, Key::left},
    {GameKey::call_strike, Key::right},
    {GameKey::go_on, Key::enter},
    {GameKey::skip, Key::n},
    {GameKey::hide_texts, Key::f1},
    {GameKey::full_screen, Key::f11},
}};
// of() takes the row by its place and never looks at its `what`, so a row out of order would give
// another action's key without any error.
static_assert(engine::one_each(ROWS, &Row::what), "give the new key its row here, in the order of GameKey");
std::array<Row, size_t(GameKey::count)> table = ROWS;

// Only for values below count. GameKey::walk equals count and would read past the end; name()
// handles it before coming here.
Key of(GameKey what) { return table[size_t(what)].key; }

// Counts within runs of keys, so letters, digits and function keys must each stay consecutive in
// Key: f11 lies 10 after f1 and gives "F11".
static std::string name_of(Key key) {
    if (key >= Key::a && key <= Key::z) return {char('A' + int(key) - int(Key::a))};
    if (key >= Key::digit_0 && key <= Key::digit_9) return {char('0' + int(key) - int(Key::digit_0))};
    if (key >= Key::f1 && key <= Key::f12) return "F" + std::to_string(1 + int(key) - int(Key::f1));
    switch (key) {
        case Key::escape: return "Esc";
        case Key::enter: return "Enter";
        case Key::space: return "Space";
        case Key::tab: return "Tab";
        case Key::backspace: return "Backspace";
        case Key::del: return "Del";
        case Key::home: return "Home";
        case Key::end: return "End";
        case Key::page_up: return "PgUp";
        case Key::page_down: return "PgDn";
        case Key::left: return "←";
        case Key::right: return "→";
        case Key::up: return "↑";
        case Key::down: return "↓";
        case Key::shift: return "Shift";
        case Key::control: return "Ctrl";
        case Key::alt: return "Alt";
        default: return "?";
    }
}

// walk has no key of its own: it joins the names of the four that lead, "WASD" with the rows
// above.
std::string name(GameKey what) {
    if (what != GameKey::walk) return name_of(of(what));
    return name(GameKey::forward) + name(GameKey::left) + name(GameKey::back) + name(GameKey::right);
}

// Fills from left to right: "{} / {}" with act and dive becomes "Space / {}", then the search goes
// on from 5 and gives "Space / Q". The text needs a mark for every key, since replace() throws
// when none is found; marks left over stay in the text.
std::string fill(const char* text, const std::vector<GameKey>& keys) {
    constexpr std::string_view MARK = "{}";
    std::string filled = text;
    size_t at = 0;
    for (const GameKey key : keys) {
        at = filled.find(MARK, at);
        const std::string shown = name(key);
        filled.replace(at, MARK.size(), shown);
        at += shown.size();
    }
    return filled;
}

// Opposite keys held together cancel out. Two neighbouring ones give a diagonal such as (1, -1),
// which is longer than 1; the result is not normalised.
engine::Vec2 steering(const engine::Tree& tree) {
    const auto held = [&tree](GameKey what) { return tree.key_held(of(what)) ? 1.0f : 0.0f; };
    using enum GameKey;
    return {held(right) - held(left), held(back) - held(forward)};
}

}  // namespace game_keys
