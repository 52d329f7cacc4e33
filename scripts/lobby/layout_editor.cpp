// Where the buttons of a match stand, and how large they are: the player drags them over a picture of his park, and
// sees them as a match will show them. Nothing changes before he saves.
#include <algorithm>
#include <cmath>

#include "engine/core/text.h"
#include "engine/io/json.h"
#include "engine/ui/translation.h"
#include "scripts/ball/stadium_definitions.h"
#include "scripts/hud/match_layout.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/lobby/lobby_pages.h"
#include "scripts/lobby/page_sheet.h"
#include "scripts/practice/batting_hud.h"

using namespace engine;

namespace {

// Widens only the hit test in on_pointer; the drawn rect stays as it is.
constexpr float SLACK = 10;    // round a button, for the finger that grabs it
// From a size of 1.0, three presses reach the lower bound 0.7 and five the upper bound 1.5 that
// _store keeps.
constexpr double STEP = 0.1;   // of the size

// The board edits the draft in the lobby's state, not a copy of its own, so places, selection and
// view outlive the rebuild that replaces the board. The preferences stay untouched until save.
class ButtonBoard : public Control {
public:
    explicit ButtonBoard(DemoMenu& menu) : _menu(menu), _draft(menu.state.button_layout) {}
    // Both must be set before the first select, which uses them unchecked.
    Button *smaller = nullptr, *larger = nullptr;

    void select(std::string_view slot) {
        _draft.selected = slot;
        smaller->set_disabled(slot.empty());
        larger->set_disabled(slot.empty());
        request_redraw();
    }
    // Needs a selected slot: both size buttons are disabled while there is none. The centre is
    // read from the rect as laid out, so a slot that was never dragged gets a place of its own
    // here.
    void resize(double by) {
        const Rect now = _rect(*_selected());
        _store(now.centre(), _place(_draft.selected).s + by);
    }

    void on_pointer(PointerEvent& event) override {
        using Kind = PointerEvent::Kind;
        if (event.kind == Kind::press) {
            // A press beside every button leaves the selection but ends the grab; otherwise the
            // next move would drag the button chosen before.
            _grabbed = false;
            // No break after a hit: where buttons overlap, each later hit replaces selection and
            // grab together, so the topmost wins.
            for (const LayoutSlot& slot : layout_slots()) {  // the last one lies on top
                if (!_shown(slot)) continue;
                const Rect rect = _rect(slot);
                if (!rect.grown(SLACK).contains(event.position)) continue;
                select(slot.id);
                // Keeps the button from jumping to the finger. Pressed at (210, 105) with its
                // centre at (200, 100), the offset is (10, 5); a move to (260, 155) then puts the
                // centre at (250, 150).
                _grab = event.position - rect.centre();
                _grabbed = true;
            }
        } else if (event.kind == Kind::move && event.held && _grabbed) {
            _store(event.position - _grab, _place(_draft.selected).s);
        }
    }
    bool keeps_drag() const override { return true; }

    void draw(Canvas& canvas) override {
        ui_kit::text(canvas, "버튼 배치", {40, 66}, 40, ui_kit::WHITE, Align::begin, ui_kit::black());
        const LayoutSlot* const chosen = _selected();
        std::string hint = "끌어서 옮기기";
        if (chosen) {
            // Rounded, not cut: 0.7 + 0.1 gives 0.7999999999999999 in a double, which would read
            // as 79%.
            const int percent = int(std::lround(_place(chosen->id).s * 100));
            hint = translation::translated(chosen->label) + format("  %d%%", percent);
        }
        ui_kit::text(canvas, hint, {size().x - 40, 66}, 26, chosen ? ui_kit::ACCENT : ui_kit::MUTED, Align::end);
        for (const LayoutSlot& slot : layout_slots()) {
            if (_shown(slot)) _draw_slot(canvas, slot);
        }
    }

private:
    // What no match shows is not offered.
    bool _shown(const LayoutSlot& slot) const {
        const bool batting = slot.id == "swing";
        // The batter's view has the swing button alone, the other view everything else. A slot
        // that is no stick needs at least one button, and _rect relies on that when it takes the
        // front one.
        return batting == _draft.batting && (batting || slot.form == LayoutSlot::Form::stick || !slot.buttons.empty());
    }
    // nullptr when no slot bears the selected id; draw then shows the general hint.
    const LayoutSlot* _selected() const {
        const auto found = std::ranges::find(layout_slots(), _draft.selected, &LayoutSlot::id);
        return found == layout_slots().end() ? nullptr : &*found;
    }
    // Only slots that were moved or resized have an entry; the others get the default place.
    ButtonPlace _place(std::string_view slot) const {
        const auto found = _draft.places.find(slot);
        return found == _draft.places.end() ? ButtonPlace() : found->second;
    }
    // Asks the match's own layout code for the rect, with the draft put into a copy of the
    // preferences. So the board shows what a match would, and the real preferences don't change.
    Rect _rect(const LayoutSlot& slot) const {
        ControlPreferences tried = _menu.links.preferences;
        tried.values.custom_layout = _draft.places;
        if (slot.id == "swing") {
            // The factor is 1.25: a board 1600 wide is passed on as 1280, and the rect that comes
            // back is enlarged by 1.25.
            constexpr float frame = 1600.0f / 1280;  // that screen counts in other units
            const Rect swing = BattingHud::swing_place(size() / frame, tried.values);
            return {swing.position * frame, swing.size * frame};
        }
        const MatchLayout layout = MatchLayout::make(size(), _menu.pixel(), tried);
        if (slot.form != LayoutSlot::Form::stick) return layout.buttons[size_t(slot.buttons.front())].rect;
        // The square round the stick's circle: centre (500, 500) and radius 80 give the corner
        // (420, 420) and a side of 160.
        return {layout.stick - layout.stick_radius, Vec2(2 * layout.stick_radius)};
    }
    // Places are kept as shares of the board, not in its units, so they carry over to another
    // screen size. On a board of 1600 by 800 a centre at (1580, 400) becomes (0.9875, 0.5), and x
    // is then held at 0.96.
    void _store(const Vec2& centre, double scale) {
        const DVec2 share = DVec2(centre) / DVec2(size());
        _draft.places[_draft.selected] = {
            .x = clamp(share.x, 0.04, 0.96), .y = clamp(share.y, 0.06, 0.96), .s = clamp(scale, 0.7, 1.5)};
        request_redraw();
    }
    void _draw_slot(Canvas& canvas, const LayoutSlot& slot) const {
        const Rect rect = _rect(slot);
        const bool chosen = slot.id == _draft.selected;
        const Color fill = chosen ? ui_kit::ACCENT.with_alpha(0.45f) : ui_kit::white(0.14f);
        const Color rim = chosen ? ui_kit::ACCENT : ui_kit::white(0.6f);
        const bool pill = slot.form == LayoutSlot::Form::pill;
        // Half the width as corner radius turns a square rect into a circle.
        ui_kit::rounded(canvas, rect, fill, pill ? 14 : rect.size.x / 2, rim, 3);
        // A width of 125 gives a font of 20; from 187.5 upwards it stays at 30.
        const int font = int(clamp(0.16f * rect.size.x, 15.0f, 30.0f));
        const Vec2 foot = rect.centre() + Vec2(0, 0.36f * float(font));
        ui_kit::text(canvas, slot.label, foot, font, ui_kit::WHITE, Align::middle, nullptr, 4);
    }

    DemoMenu& _menu;
    LobbyState::ButtonLayout& _draft;
    Vec2 _grab{0.0f};
    bool _grabbed = false;
};

// Writes only the slots that have an entry, so after a reset the stored layout is an empty object.
// The page is left whether or not the change succeeded; the toast tells which.
void save(DemoMenu& menu) {
    Json layout = Json::object();
    for (const auto& [slot, place] : menu.state.button_layout.places) {
        layout[slot] = {{"x", place.x}, {"y", place.y}, {"s", place.s}};
    }
    const bool saved = menu.links.preferences.change("custom_layout", layout) == Error::ok;
    menu.show_toast(saved ? "배치 저장!" : "저장 실패");
    menu.handle_back();
}

}  // namespace

// Replaces the whole draft: saved places, nothing selected, the fielding view. A rebuild must not
// come through here, or it would drop what was dragged.
void lobby_pages::begin_button_layout(DemoMenu& menu) {
    menu.state.button_layout = {.places = menu.links.preferences.values.custom_layout};
}

void lobby_pages::button_layout(PageSheet& page) {
    DemoMenu& menu = page.lobby;
    LobbyState::ButtonLayout& draft = menu.state.button_layout;
    page.picture("assets/menu/parks/" + stadium_definitions::active_id() + ".jpg", menu.whole_view());
    page.line(menu.whole_view(), Color(0.02f, 0.04f, 0.08f, 0.6f));
    ButtonBoard& board = page.paper.make<ButtonBoard>("Board", menu);
    board.set_rect({0, 0, page.w, page.h});

    constexpr float width = 150, gap = 12;
    // Half of six buttons and five gaps is 480, so on a page 1600 wide the row runs from 320 to
    // 1280.
    float x = page.w / 2 - 3 * width - 2.5f * gap;
    // Each call moves x on, so the order of the calls is the order on the screen.
    const auto tool = [&](const char* text, PageSheet::Do act, const char* kind = "row") -> Button& {
        Button& made = page.button(text, {x, 110, width, 64}, std::move(act), kind);
        x += width + gap;
        return made;
    };
    // The label names the view it leads to. The selection is cleared because its slot isn't shown
    // there; the places of both views stay in the draft.
    tool(draft.batting ? "수비 화면" : "타석 화면", [&menu, &draft] {
        draft.batting = !draft.batting;
        draft.selected.clear();
        menu.rebuild();
    });
    board.smaller = &tool("−", [&board] { board.resize(-STEP); });
    board.larger = &tool("+", [&board] { board.resize(STEP); });
    tool("초기화", [&board, &draft] {
        draft.places.clear();
        board.select({});
    });
    tool("취소", [&menu] { menu.handle_back(); });
    tool("저장", [&menu] { save(menu); }, "primary");
    // Comes after both size buttons are set, and brings their disabled state in line with a
    // selection that outlived a rebuild. The copy keeps the view from pointing into the very
    // string that select assigns to.
    board.select(std::string(draft.selected));
}
