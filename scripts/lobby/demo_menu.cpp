/*
 * Runs the lobby as one screen that holds a single written page at a time. Moves between pages end
 * in _turn_to, which sets state.page and asks for a rebuild; rebuild only marks the page stale and
 * defers _write_page, which frees the old paper and has the page's entry write a new one. Profile
 * changes, layout and the shop's box take the same way, so several changes before the write cost
 * one write. What must outlive a page is kept in state or in the menu itself. Showing the lobby
 * also stops the 3D drawing, and hiding it restores what was set before.
 */
#include "scripts/lobby/demo_menu.h"

#include <algorithm>
#include <array>

#include "engine/os/arrival.h"
#include "engine/os/device.h"
#include "engine/scene/tree.h"
#include "engine/ui/text_controls.h"
#include "engine/ui/ui.h"
#include "engine/visual/view.h"
#include "scripts/ball/baseball.h"
#include "scripts/lobby/club_office.h"
#include "scripts/lobby/club_panel.h"
#include "scripts/lobby/page_sheet.h"
#include "scripts/lobby/previews.h"
#include "scripts/match/play_replay.h"
#include "scripts/platform/game_ui.h"

using namespace engine;

static constexpr double DOUBLE_CLICK = 0.5;    // s between its presses
static constexpr float SAME_PLACE = 40;        // view units
static constexpr float BEYOND = 4000;          // a question's shade reaches past every edge
// Pages that do without what a browser brings later.
static constexpr std::array<std::string_view, 6> FIRST_PAGES{"home",      "identity", "modes",
                                                            "positions", "quests",   "attendance"};

DemoMenu::DemoMenu(const LobbyLinks& made_with) : FittedScreen("Lobby"), links(made_with) {
    covers = true;
    run_mode = RunMode::always;
    set_visible(false);
    // Previews and toast are children of the menu and not of the paper, so they survive each new
    // writing of the page.
    previews = &add(std::make_unique<Previews>(links.profile));
    _toast = &make<Panel>("Toast", ui_kit::panel(ui_kit::rgb(0x293944), 2, game_ui::LINE));
    _toast->pointer_use = PointerUse::ignore;
    _toast->set_z(50);
    _toast->set_visible(false);
    _toast_text = &_toast->make<Label>("Text");
    _toast_text->fill_parent(16);
    _toast_text->set_font_size(21);
    _toast_text->set_align(Align::middle);
    _toast_text->set_fit(Label::Fit::cut);
}

void DemoMenu::on_enter_tree() {
    FittedScreen::on_enter_tree();
    set_input(true);
    state.feel = FeelSettings::load();
    Baseball::highlight = links.preferences.values.ball_highlight;
    links.profile.changed.connect(*this, [this] { _profile_changed(); });
    // The signal tells only of later changes, so the first character is entered by hand.
    _profile_changed();
    if (links.replay) links.replay->watching.connect(*this, [this](bool on) { _make_room_for_replay(on); });
}

void DemoMenu::_profile_changed() {
    const std::string now = links.profile.gameplay_character_id();
    // Erased before it is added, so the list has no duplicates and ends with the current
    // character: a, b, c with a chosen again becomes b, c, a.
    std::erase(state.played, now);
    state.played.push_back(now);
    rebuild();
}

// Null when nothing has the focus or something other than a text field has it. The menu must be in
// the tree.
static TextField* typed_into(const DemoMenu& menu) { return dynamic_cast<TextField*>(Ui::of(*menu.tree()).focused()); }

// --- where to

void DemoMenu::_show(bool shown) {
    // Also guards _park_drawn: a second showing would save the false set by the first, and the
    // park would stay undrawn after hiding.
    if (shown == visible()) return;
    set_visible(shown);
    set_frame_steps(shown);
    if (shown) _pressed_page.clear();
    else _toast->set_visible(false);
    if (View* const view = View::of(*this)) {
        if (shown) _park_drawn = std::exchange(view->draws_3d, false);
        else view->draws_3d = _park_drawn;
    }
    rebuild();
}

// Opened from the results page it needs the park; the page waits for its end.
void DemoMenu::_make_room_for_replay(bool on) {
    // The flag is set only when the replay itself hid the lobby, so the end of a replay started
    // elsewhere does not bring the lobby up.
    if (on && visible()) {
        hide();
        _waits_for_replay = true;
    } else if (!on && std::exchange(_waits_for_replay, false)) {
        _show(true);
    }
}

void DemoMenu::_turn_to(std::string_view id) {
    state.page = id;
    // Only the greeting about waiting rewards goes with its page; other toasts stay for their
    // time.
    if (std::exchange(_greets, false)) _toast->set_visible(false);
    _place_toast();
    state.shop.asked.clear();
    rebuild();
}

void DemoMenu::open_page(PageId page) {
    // A page opened from itself adds no step, and a passing page is not returned to. Beyond
    // MOST_HISTORY the oldest step is dropped.
    if (page != state.page && !lobby_page(state.page)->passing) state.history.push_back(state.page);
    if (state.history.size() > MOST_HISTORY) state.history.erase(state.history.begin());
    swap_page(page);
}

void DemoMenu::swap_page(PageId page) {
    // The turn may run later and holds only a view of the id, so the text behind it must outlive
    // the wait.
    const auto turn = [this, id = std::string_view(page)] {
        // Going to a page already in the history cuts it and what follows, so back does not run in
        // circles: home, shop, club with a turn to shop leaves home. A page not found erases
        // nothing.
        state.history.erase(std::ranges::find(state.history, id), state.history.end());
        if (const auto begin = lobby_page(id)->begin) begin(*this);
        _turn_to(id);
    };
    if (std::ranges::find(FIRST_PAGES, std::string_view(page)) != FIRST_PAGES.end()) turn();
    else arrival::wait(*this, turn);
}

void DemoMenu::show_home() {
    state.history.clear();
    // Turned while still hidden, if it was, so that _show writes home and not the page left last.
    _turn_to("home");
    _show(true);
    if (!links.profile.identity_confirmed) open_page("identity");
}

// Rewards that he has earned and not taken, at home and each time there is another.
void DemoMenu::_tell_what_waits() {
    const DemoProfile& profile = links.profile;
    // The ids of what waits, joined, serve as a key. The toast comes when the key differs from the
    // last one told; an empty key is stored too, so a reward that returns later is told again.
    std::string waits = profile.attendance().ready ? "attendance" : "";
    const char* text = "오늘의 출석 보상이 기다리고 있습니다";
    for (const Quest& quest : DemoProfile::QUESTS) {
        if (!profile.quest_state(quest.id)->ready) continue;
        waits += quest.id;
        text = "미션 완료! 로비의 미션에서 보상을 받으세요";
    }
    if (std::exchange(_told, waits) == waits || waits.empty()) return;
    show_toast(text, 4);
    _greets = true;
}

void DemoMenu::show_results(const MatchSummary& summary) {
    show_home();
    // Set after the turn home but before the deferred write, so the page finds its results.
    state.results = summary;
    _turn_to("results");
}

void DemoMenu::show_season() {
    show_home();
    _turn_to("season");
}

bool DemoMenu::stays_here() const { return state.page == "identity" && !links.profile.identity_confirmed; }

// Undoes the innermost thing first, one for each call: panel, open list, shop box, typing, then
// the page.
bool DemoMenu::handle_back() {
    if (ClubPanel* const panel = club_office::shown_panel(*this)) {
        panel->close();
        return true;
    }
    for (OptionButton* const chooser : all<OptionButton>()) {
        if (!chooser->list_open()) continue;
        chooser->close_list();
        return true;
    }
    if (!state.shop.asked.empty()) {
        ask({});
        return true;
    }
    if (TextField* const typing = typed_into(*this)) {
        typing->release_focus();
        return true;
    }
    if (stays_here()) return true;
    if (state.page == "home") return false;
    // A copy, since pop_back destroys the string that _turn_to would otherwise view.
    const std::string before = state.history.empty() ? "home" : state.history.back();
    if (!state.history.empty()) state.history.pop_back();
    _turn_to(before);
    _pressed_page = before;                  // who goes back twice means it
    return true;
}

void DemoMenu::ask(std::string_view id) {
    state.shop.asked = id;
    // An empty value matches no page, so a quick second press in the same place is swallowed and
    // does not hit the box that has just opened.
    _pressed_page.clear();
    rebuild();
}

void DemoMenu::put_question(std::string text, std::string yes, std::string no, std::function<void()> on_yes) {
    if (_question) _question->free_later();
    // Counted before the text is moved away. Each line break adds 60 to the height: two give 340.
    const auto more_lines = float(std::ranges::count(text, '\n'));
    _question = &make<ConfirmDialog>("Question", "달보린", std::move(text), std::move(yes), std::move(no));
    ui_kit::skin(*_question);
    game_ui::skin(_question->cancel_button());
    game_ui::skin(_question->confirm_button(), "primary");
    ColorRect& shade = _question->make<ColorRect>("Shade", Color(0, 0, 0, 0.6f));
    shade.pointer_use = PointerUse::ignore;
    shade.set_behind_parent(true);
    shade.anchor({0, 0, 1, 1}, {-BEYOND, -BEYOND, BEYOND, BEYOND});
    _question->confirmed.connect(std::move(on_yes));
    _question->cancelled.connect([this] { _pressed_page.clear(); });
    _question->open({640, 220 + 60 * more_lines});
}

// The second press of a double click was meant for the page, or the button, that is gone.
void DemoMenu::input(InputEvent& event) {
    const bool left = event.kind == InputEvent::Kind::mouse_button && event.button == MouseButton::left;
    if (!visible() || !event.pressed || (!left && event.kind != InputEvent::Kind::touch)) return;
    const Ui& ui = Ui::of(*tree());
    // Swallowed when the page has changed since the last accepted press and this one is both soon
    // and near: 0.3 s later and 10 units away is dropped, 0.6 s later is taken. A swallowed press
    // leaves _pressed_page alone, so it does not unlock the next.
    event.handled = _pressed_page != state.page && clocks::seconds() - ui.pressed_when() < DOUBLE_CLICK &&
                    glm::distance(ui.pressed_at(), event.position) < SAME_PLACE;
    if (!event.handled) _pressed_page = state.page;
}

void DemoMenu::leave(const Destination& to) {
    // Hidden first, so the 3D drawing is restored before listeners act on the destination.
    hide();
    leaving.emit(to);
}

// --- the page

void DemoMenu::place_all() {
    _place_toast();
    rebuild();
}

// Where nothing is pressed: in the header, and at home, which has more in it, below that.
void DemoMenu::_place_toast() {
    if (state.page == "home") _toast->set_rect({size().x / 2 - 310, 134, 590, 60});
    else _toast->set_rect({std::min(size().x / 2 - 420, size().x - 1220), 24, 660, 60});
}

void DemoMenu::rebuild() {
    // The exchange stands last, so a hidden menu is not marked stale with no write to clear it.
    // Deferring also lets a button's handler finish before its page is freed.
    if (!is_inside_tree() || !visible() || std::exchange(_stale, true)) return;
    deferred([this] { _write_page(); });
}

namespace {

// A button that is pressed while its page is written anew. The new page has it where it does the same.
class PressedButton {
public:
    explicit PressedButton(Ui& ui) : _ui(ui) {
        // The face is copied, because the held button is freed before find_in runs. Without a held
        // button it stays empty and find_in does nothing.
        const auto* const held = dynamic_cast<const Button*>(ui.held());
        if (held) _was = {held->text(), held->accessible_name, held->global_rect()};
    }
    void find_in(const Control& paper) const {
        if (!_was) return;
        for (Button* const button : paper.all<Button>()) {
            // Text, name and place must all agree, so a button whose meaning has changed does not
            // inherit the press.
            if (!(_was == Face{button->text(), button->accessible_name, button->global_rect()})) continue;
            return _ui.hand_press(*button);
        }
    }

private:
    struct Face {
        std::string text, name;
        Rect place;
        bool operator==(const Face&) const = default;
    };
    Ui& _ui;
    std::optional<Face> _was;
};

// What a page says comes up softly, and can be pressed from the first moment.
class Appearing : public Control {
public:
    Appearing() : Control("Page") {
        pointer_use = PointerUse::ignore;
        set_opacity(0);
    }
    void on_enter_tree() override { set_frame_steps(true); }
    void frame_step(double dt) override {
        constexpr double TAKES = 0.14;         // s
        // At 60 frames a second each step adds about 0.12, so the page is full after nine and then
        // asks for no more steps.
        set_opacity(opacity() + float(dt / TAKES));
        if (opacity() >= 1) set_frame_steps(false);
    }
};

}  // namespace

void DemoMenu::_write_page() {
    // Cleared first, so a rebuild asked for during the writing gets a write of its own.
    _stale = false;
    // The held button, the page's name, the field and its caret are all read before the old paper
    // is freed.
    const PressedButton pressed(Ui::of(*tree()));
    const bool same_page = _paper && _paper->name == state.page;
    const TextField* const typing = typed_into(*this);
    const std::string field = typing ? typing->name : "";
    const int caret = typing ? typing->caret() : 0;
    if (_paper) _paper->free();
    _paper = &make<Control>(state.page);
    _paper->pointer_use = PointerUse::ignore;
    _paper->set_rect({{0, 0}, size()});
    PageSheet sheet(*this, *_paper);
    sheet.backdrop();
    const LobbyPage& page = *lobby_page(state.page);
    sheet.header(page.title);
    if (page.footer != NO_FOOTER) sheet.footer(page.footer);
    // Only a different page fades in; a rewrite of the same one would otherwise flicker at each
    // change.
    Control& written = same_page ? _paper->make<Control>("Page") : _paper->add(std::make_unique<Appearing>());
    written.pointer_use = PointerUse::ignore;
    written.set_rect(_paper->rect());
    PageSheet on(*this, written);
    page.write(on);
    previews->page_written();
    if (state.page == "home" && !_toast->visible()) _tell_what_waits();
    if (auto* const again = field.empty() ? nullptr : _paper->find_first<TextField>(field)) {
        again->take_focus();
        again->set_caret(caret);
    }
    // Done last, when the new buttons have their places, and not across pages, where an equal
    // button may do something else.
    if (same_page) pressed.find_in(*_paper);
}

void DemoMenu::show_toast(const std::string& text, double seconds) {
    _toast_text->set_text(text);
    _toast_left = seconds;
    _toast->set_visible(true);
}

bool DemoMenu::transact(const ProfileResult& result) {
    // An empty message leaves a toast that is already up alone.
    if (!result.message.empty()) show_toast(result.message);
    return result.ok;
}

void DemoMenu::change_gear(const ProfileResult& result) {
    _pressed_page.clear();
    transact(result);
}

void DemoMenu::frame_step(double dt) {
    links.profile.refresh_day();             // the lobby may stay open overnight
    // Hides once, on the step that brings the time to 0 or below; after that the first test fails.
    if (_toast_left > 0 && (_toast_left -= dt) <= 0) _toast->set_visible(false);
}
