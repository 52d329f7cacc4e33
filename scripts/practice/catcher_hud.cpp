#include "scripts/practice/catcher_hud.h"

#include <algorithm>

#include "engine/core/text.h"
#include "engine/ui/containers.h"
#include "scripts/platform/control_preferences.h"
#include "scripts/platform/performance_profile.h"
#include "scripts/platform/ui_kit.h"
#include "scripts/practice/catching_practice.h"
#include "scripts/practice/title_shade.h"

using namespace engine;
using Drill = CatchingPractice::Drill;
using Phase = Catching::Phase;

namespace {

constexpr Color GOLD = ui_kit::rgb(0xe8bd55), INK = ui_kit::rgb(0x18191c);
constexpr float EDGE = 20, GAP = 8, COLUMN = 250, FINGER = 48;  // units; the last: window pixels

}  // namespace

CatcherHud::CatcherHud(CatchingPractice& practice, const ControlPreferences& preferences, PerformanceProfile& quality)
    : PlayScreen("CatcherHud", {1280, 720}), _practice(practice), _preferences(preferences), _quality(quality) {
    view_pad = &make<DragPad>("Mitt");
    view_pad->wants = [this](const Touch&) { return !_practice.frozen(); };
    view_pad->moved.connect(*this, [this](const Touch& touch) { _practice.drag(_preferences.look_delta(touch.by)); });
    _stick = &make<MoveStick>("Stick");
    _stick->rules = {.radius = 76, .reach = 115};
    _stick->moved.connect(*this, [this](const Vec2& way) { _practice.move_input = way; });

    _title = &add_label("Title", 26, Align::begin, "포수 연습");
    _title->set_font(ui_kit::black());
    shade_behind(*_title);
    _note = &add_label("Note", 18, Align::begin);
    _result = &add_label("Result", 32, Align::middle);
    _result->set_font(ui_kit::black());
    _hint = &add_label("Hint", 20, Align::middle);
    _stats = &add_label("Stats", 18, Align::begin);

    Row& row = make<Row>("Row");
    _row = &row;
    row.set_gap(GAP);
    row.set_align(Align::end);
    const auto in_row = [&](const char* text, std::function<void()> act) {
        return &add_choice(row, text, 18, std::move(act));
    };
    drill = in_row("포구 연습", [this] { _practice.cycle_drill(); });
    base = in_row("2루 저지", [this] { _practice.cycle_base(); });
    style = in_row("오버핸드", [this] { _practice.cycle_style(); });
    view = in_row("시점:1인칭", [this] { _practice.toggle_view(); });
    next_quality = in_row("화질", [this] { _quality.next_quality(); });
    exit = in_row("훈련", [this] { _practice.exit_requested.emit(); });

    next = &add_button("다음 공", "primary");
    next->pressed.connect(*this, [this] { _practice.next_pitch(); });
    block = &add_button("누르고 블로킹", "pill");
    block->down = [this] { return _practice.rig.block_pressed = !_practice.frozen(); };
    block->up = [this](const Touch&) { _practice.rig.block_pressed = false; };
    throw_ball = &add_button("누르고 송구", "primary");
    throw_ball->down = [this] { return _practice.begin_throw(); };
    throw_ball->up = [this](const Touch& touch) {
        touch.cancelled ? _practice.rig.cancel_throw() : _practice.rig.release_throw();
    };
    pick_up = &add_button("공 회수", "primary");
    pick_up->pressed.connect(*this, [this] { _practice.rig.recover(); });
    key_rules = {{GameKey::act, {block}}, {GameKey::catch_ball, {throw_ball, pick_up}},
                 {GameKey::throw_ball, {throw_ball}}, {GameKey::by_hand, {pick_up}}, {GameKey::go_on, {next}}};
}

// --- what it shows

void CatcherHud::refresh() {
    const Catching& rig = _practice.rig;
    _refresh_buttons();
    _note->set_text(_practice.from_outside() ? "드래그로 캐릭터 둘러보기" : "왼쪽 이동 / 오른쪽 미트 / 누르고 블로킹");
    const bool lost = guided() && rig.phase == Phase::loose;  // his guide has the next ball thrown
    _result->set_text(lost ? words_for(PlayResult::missed) : _status());
    _hint->set_text(_practice.frozen() ? "일시 정지" : lost ? "" : rig.hint);
    std::string stats = format("포구 %d   블로킹 %d   도루 저지 %d", rig.caught, rig.blocked_count, _practice.outs);
    if (_practice.drill == Drill::steal && rig.pop_time > 0) stats += format("   팝타임 %.2f초", rig.pop_time);
    _stats->set_text(stats);
}

void CatcherHud::_refresh_buttons() {
    constexpr std::array DRILLS = {"포구 연습", "블로킹 연습", "도루 저지"};
    const Phase phase = _practice.rig.phase;
    const bool ready = _practice.ready(), steals = _practice.drill == Drill::steal, over = _practice.over();
    exit->show({.shown = true, .text = _practice.exit_text});
    next_quality->show({.shown = true, .text = _quality.quality_text()});
    drill->show({.shown = true, .enabled = ready, .text = DRILLS[size_t(_practice.drill)]});
    base->show({.shown = steals, .enabled = ready, .text = _practice.base() == 2 ? "2루 저지" : "3루 저지"});
    style->show({.shown = true, .enabled = ready, .text = _practice.underhand() ? "언더핸드" : "오버핸드"});
    view->show({.shown = true, .text = _practice.from_outside() ? "시점:3인칭" : "", .chosen = _practice.from_outside()});
    next->show({.shown = ready});
    throw_ball->show({.shown = !ready && steals && (phase == Phase::held || phase == Phase::transfer),
                      .enabled = phase == Phase::held || _practice.rig.snap.hold});
    pick_up->show({.shown = !ready && !guided() && (_practice.ball_got_away() || phase == Phase::recover),
                   .enabled = _practice.rig.can_recover()});
    block->show({.shown = !over && phase <= Phase::incoming});
}

std::string CatcherHud::_status() const {
    if (_practice.over()) return words_for(_practice.result);
    switch (_practice.rig.phase) {
        case Phase::ready: return "미트를 준비하세요";
        case Phase::windup: return "투구 준비";
        case Phase::incoming: return "";
        case Phase::held: return "포구";
        case Phase::loose: return _practice.ball_got_away() ? "공 회수" : "송구";
        case Phase::recover: return "공을 줍는 중";
        case Phase::transfer: return "발을 딛고 송구";
        case Phase::throwing: return "송구";
    }
    return "";
}

// --- places

void CatcherHud::place_all() {
    const Rect whole = whole_view();
    const float w = size().x, h = size().y, finger = std::max(50.0f, FINGER * pixel()), left = 0.43f * whole.size.x;
    view_pad->set_rect({whole.position + Vec2(left, 0), whole.size - Vec2(left, 0)});
    _stick->set_rect({whole.position + Vec2(0, 0.35f * whole.size.y), {left, 0.65f * whole.size.y}});
    _stick->rest = {130, h - 160};
    _title->set_rect({EDGE, 12, 240, 36});
    _note->set_rect({EDGE, 50, 400, 26});
    _row->set_rect({EDGE + 400, 12, w - 2 * EDGE - 400, finger});
    for (Control* const one : std::initializer_list<Control*>{_title, _note, _row}) one->set_visible(!guided());
    _stats->set_visible(!guided());
    const float wide = guided() ? w - 2 * (EDGE + COLUMN) : 840;
    const float told = guided() ? h - 92 : finger + 16;  // clear of the pitcher
    _result->set_rect({(w - wide) / 2, told, wide, 46});
    _hint->set_rect({(w - wide) / 2, told + 44, wide, 28});
    _stats->set_rect({EDGE, h - 44, 620, 30});
    const float x = w - EDGE - COLUMN;
    for (PlayButton* button : {next, throw_ball, pick_up}) button->put({x, h - EDGE - 84, COLUMN, 84}, 26);
    block->put({x, h - EDGE - 84 - GAP - 72, COLUMN, 72}, 22);
}

void CatcherHud::draw(Canvas& canvas) {
    const auto share = _practice.gauge();
    if (!share) return;
    const Rect button = throw_ball->rect(), bar(button.position.x, button.position.y - 34, button.size.x, 16);
    canvas.rounded(bar.grown(2), INK, 4);
    const float from = float(CatchingPractice::GOOD_FROM), wide = float(CatchingPractice::GOOD_TO) - from;
    canvas.rect({bar.position + Vec2(bar.size.x * from, 0), {bar.size.x * wide, bar.size.y}}, GOLD);
    const float at = bar.position.x + bar.size.x * float(*share);
    canvas.line({at, bar.position.y - 5}, {at, bar.end().y + 5}, ui_kit::WHITE, 3);
}
