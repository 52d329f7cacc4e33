/*
 * Builds one column of labels, a code field and buttons, then fits the whole of it to the screen
 * by scale. open() shows or hides it as a modal of the Ui, show_result() turns the same column
 * into a page of results, and place_all() sets scale and position. frame_step() places it again
 * when the keyboard's height is no longer the one it was placed for.
 */
#include "scripts/coop/coop_panel.h"

#include <algorithm>

#include "engine/core/text.h"
#include "engine/os/device.h"
#include "engine/scene/tree.h"
#include "engine/ui/ui.h"
#include "scripts/coop/play_records.h"
#include "scripts/platform/game_ui.h"

using namespace engine;

namespace {

constexpr float WIDTH = 650, LEAST_HEIGHT = 600, ROOM = 24;  // of the panel, and left beside it
constexpr float MARGIN = 24, GAP = 13, BESIDE = 12;
constexpr float BUTTON = 58, ENTRY = 52;                  // their heights
constexpr Color TEXT = ui_kit::rgb(0xf4efe5);

}  // namespace

CoopPanel::CoopPanel() : FittedScreen("CoopPanel") {
    covers = true;
    _panel = &make<MarginBox>("Panel", Sides{MARGIN, MARGIN, MARGIN, MARGIN});
    _panel->set_box(ui_kit::panel(game_ui::SURFACE, 2, game_ui::LINE, 1));
    _rows = &_panel->make<Column>("Rows");
    _rows->set_gap(GAP);
    _line("투수 × 포수", 34);
    _line("친구와 3이닝  2인 협동 베타", 21);
    _line("방장: 투수  /  참가자: 포수\n수비를 함께하고 공격은 AI가 진행합니다", 17);
    code = &_line("", 27);
    entry = &_rows->make<TextField>("Entry");
    entry->accessible_name = "친구의 초대 코드";
    entry->set_placeholder("친구의 초대 코드 12자리");
    entry->set_max_length(14);
    entry->set_min_size({0, ENTRY});
    entry->set_font_size(21);
    _ways_in = &_pair();
    create = &_button(*_ways_in, "방 만들기  투수", "primary");
    join = &_button(*_ways_in, "코드로 참가  포수", "row");
    _room = &_pair();
    copy = &_button(*_room, "초대 코드 복사", "row");
    action = &_button(*_room, "친구를 기다리는 중", "primary");
    action->set_disabled(true);
    status = &_line("두 기기 모두 최신 버전으로 접속해 주세요", 16);
    status->set_fit(Label::Fit::wrap);
    leave = &_button(*_rows, "메인으로", "row");
}

Label& CoopPanel::_line(const char* text, float size) {
    Label& line = _rows->make<Label>("Line", text);
    line.set_font_size(size);
    line.set_text_color(TEXT);
    line.set_align(Align::middle);
    return line;
}

Row& CoopPanel::_pair() {
    Row& row = _rows->make<Row>("Pair");
    row.set_gap(BESIDE);
    return row;
}

Button& CoopPanel::_button(Control& row, const char* text, const char* look) {
    Button& made = row.make<Button>(text, text);
    game_ui::skin(made, look);
    made.set_min_size({0, BUTTON});
    made.set_font_size(21);
    made.set_grow(1);
    return made;
}

void CoopPanel::on_enter_tree() {
    FittedScreen::on_enter_tree();
    set_frame_steps(true);
    open(true);
}

void CoopPanel::frame_step(double) {
    if (_keyboard != device().keyboard_height) place_all();
}

void CoopPanel::open(bool on) {
    entry->release_focus();
    set_visible(on);
    if (!on) return Ui::of(*tree()).close_modal(*this);
    place_all();
    // show_result() opens it again while it may still be open, so the check keeps it from becoming
    // a modal twice. The callback fires leave, so that way out takes the same path as a press on
    // the button.
    if (!Ui::of(*tree()).is_modal(*this)) Ui::of(*tree()).open_modal(*this, [this] { leave->fire(); });
}

void CoopPanel::show_result(const FinishRecord& end) {
    code->set_text("경기 종료  " + end.score);
    status->set_text(format("투구 %d개  포구 %d회  블로킹 %d회\n두 사람의 경기 결과입니다", int(end.pitches), int(end.catches),
                            int(end.blocks)));
    // Nothing in this class shows these three again: from here on the panel stays a page of
    // results.
    for (Control* const gone : std::initializer_list<Control*>{_ways_in, _room, entry}) gone->set_visible(false);
    open(true);
}

void CoopPanel::place_all() {
    const Vec2 view = size();
    _panel->set_rect({0, 0, WIDTH, 0});
    const Vec2 needed = _panel->size();
    // It shrinks but never grows. In a view of 1000 × 512 with rows that need 500, the width would
    // allow 1.5 and the height (512 - 24) / 600 = 0.81, so 0.81 is taken.
    const float scale =
        std::min({1.0f, (view.x - ROOM) / WIDTH, (view.y - ROOM) / std::max(needed.y, LEAST_HEIGHT)});
    _panel->set_scale(Vec2(scale), {0, 0});
    _keyboard = device().keyboard_height;
    const float typed_to = (_rows->position().y + entry->rect().end().y + GAP) * scale;
    // The lowest place for the panel's top at which the entry still ends above the keyboard. With
    // a view 800 high, 350 of keyboard and the entry ending at 500 it is -50: the panel's head
    // leaves the screen so that the typed code stays in sight.
    const float above_keyboard = view.y - float(_keyboard) * pixel() - typed_to;
    const Vec2 middle = (view - needed * scale) * 0.5f;
    _panel->set_position({middle.x, std::min(middle.y, above_keyboard)});
}
