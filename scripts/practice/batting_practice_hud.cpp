#include "scripts/practice/batting_practice_hud.h"

#include <functional>

#include "engine/core/text.h"
#include "engine/ui/containers.h"
#include "scripts/ball/pitch_physics.h"
#include "scripts/platform/performance_profile.h"
#include "scripts/platform/ui_kit.h"
#include "scripts/practice/batting_practice.h"
#include "scripts/practice/title_shade.h"

using namespace engine;

static constexpr float EDGE = 20, GAP = 8, FINGER = 48;  // units; the last: window pixels

BattingPracticeHud::BattingPracticeHud(BattingPractice& practice, PerformanceProfile& quality)
    : PlayScreen("BattingPracticeHud", {1280, 720}), _practice(practice), _quality(quality) {
    view_pad = &make<DragPad>("View");
    view_pad->moved.connect(*this, [this](const Touch& touch) { _practice.rig.drag_view(touch.by); });
    _title = &add_label("Title", 25, Align::begin, "타격 연습");
    _title->set_font(ui_kit::black());
    shade_behind(*_title);
    _note = &add_label("Note", 17, Align::begin, "구종을 읽고, 타이밍에 맞춰 스윙");
    _status = &add_label("Status", 30, Align::middle);
    _status->set_font(ui_kit::black());
    _hint = &add_label("Hint", 18, Align::middle);
    _stats = &add_label("Stats", 17, Align::begin);

    Row& row = make<Row>("Row");
    _row = &row;
    row.set_gap(GAP);
    const auto in_row = [&](const char* text, void (BattingPractice::*change)()) {
        return &add_choice(row, text, 17, [this, change] { std::invoke(change, _practice); });
    };
    view = in_row("시점:1인칭", &BattingPractice::toggle_view);
    style = in_row("오버핸드", &BattingPractice::cycle_style);
    kind = in_row("직구", &BattingPractice::cycle_kind);
    pace = in_row("구속:연습", &BattingPractice::cycle_pace);
    course = in_row("코스:가운데", &BattingPractice::cycle_course);
    next_quality = &add_choice(row, "화질", 17, [this] { _quality.next_quality(); });
    exit = &add_button("훈련", "pill");
    exit->pressed.connect(*this, [this] { _practice.exit_requested.emit(); });
    next = &add_button("투구 시작", "primary");
    next->pressed.connect(*this, [this] { _practice.next_pitch(); });
    key_rules = {{GameKey::go_on, {next}}, {GameKey::act, {next}}};
}

void BattingPracticeHud::refresh() {
    const Batting& rig = _practice.rig;
    const bool ready = rig.can_choose(), outside = rig.view == Batting::View::orbit;
    exit->show({.shown = !guided(), .text = _practice.exit_text});
    view->show({.shown = true, .text = outside ? "시점:3인칭" : "", .chosen = outside});
    style->show({.shown = true, .enabled = ready, .text = rig.pitcher->delivery_style == 1 ? "언더핸드" : ""});
    const int thrown = _practice.kind_select;
    kind->show({.shown = true,
                .enabled = ready,
                .text = thrown < 0 ? "혼합" : std::string(pitch_physics::TYPES[size_t(thrown)].name)});
    pace->show({.shown = true, .enabled = ready, .text = _practice.game_pace ? "구속:실전" : ""});
    course->show({.shown = true, .enabled = ready, .text = _practice.practice_center ? "" : "코스:혼합"});
    next_quality->show({.shown = true, .text = _quality.quality_text()});
    next->show({.shown = ready && !rig.just_past(), .text = rig.phase == Batting::Phase::ready ? "" : "다음 공"});

    const bool waits = _practice.result == PlayResult::none && ready;
    _status->set_text(waits ? "타석에 들어섰습니다" : words_for(_practice.result));
    _hint->set_text(_practice.frozen() ? "일시 정지" : rig.told_late() ? "스윙이 늦었어요" : _practice.hint);
    _stats->set_text(
        format("%d구   컨택 %d   안타 %d   아웃 %d", _practice.total, _practice.contacts, _practice.hits, _practice.outs));
}

void BattingPracticeHud::place_all() {
    const float w = size().x, h = size().y, finger = std::max(46.0f, FINGER * pixel());
    view_pad->set_rect(whole_view());
    _title->set_rect({EDGE, 14, w - 200, 38});
    _note->set_rect({EDGE, 53, w - 200, 28});
    exit->put({w - EDGE - 106, 15, 106, finger}, 17);
    _row->set_rect({EDGE, 96, w - 2 * EDGE - 220, finger});
    for (Control* const one : std::initializer_list<Control*>{_title, _note, _row}) one->set_visible(!guided());
    const float below = guided() ? 0 : 96 + finger;
    _status->set_rect({0.18f * w, below + 6, 0.64f * w, 40});
    _hint->set_rect({0.18f * w, below + 48, 0.64f * w, 30});
    _stats->set_rect({EDGE, h - 35, 0.58f * w, 25});
    next->put({w - 240, h - 46 - std::max(66.0f, finger), 220, std::max(66.0f, finger)}, 23);
}
