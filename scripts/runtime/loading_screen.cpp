/*
 * Builds a full-screen cover in code and keeps two progress values apart: the one reported by
 * callers, which can only rise, and the one shown, which moves towards it frame by frame. Reports
 * pick the phase text at once, while the frame step moves the gauge, the percentage and the tips.
 * Once an error is shown, the frame step and progress reports leave the texts alone. Layout
 * depends on the cover's size, so it runs on entering the tree, on each resize and when the back
 * button is added.
 */
#include "scripts/runtime/loading_screen.h"

#include <algorithm>
#include <array>

#include "engine/core/text.h"
#include "scripts/platform/game_ui.h"
#include "scripts/platform/ui_kit.h"

using namespace engine;

namespace {

// At this rate an empty gauge needs about 1.4 s to fill, unless progress reaches 1 first.
constexpr double GAUGE_SPEED = 0.7;  // shares a second
constexpr double TIP_SECONDS = 7;

struct Phase {
    double from;
    const char* text;
};
// Must stay sorted by threshold and begin at 0, because set_progress takes the last entry reached:
// 0.6 gives the third text, 0.95 the fourth.
constexpr std::array<Phase, 5> PHASES{{{0.0, "경기장을 불러오는 중"},
                                       {0.3, "그라운드와 선수를 준비하는 중"},
                                       {0.52, "투구와 수비 동작을 준비하는 중"},
                                       {0.91, "마지막으로 경기장을 점검하는 중"},
                                       {1.0, "플레이 준비 완료"}}};
constexpr std::array TIPS{"구종을 고르고, 포수 앞 표적을 드래그해 코스를 정하세요.",
                          "투구를 시작한 뒤 손에서 공이 떠날 타이밍에 한 번 더 탭하세요.",
                          "체력이 낮을수록 표적이 흔들립니다. 마지막 탭까지 집중하세요.",
                          "우리 팀 공격이 길어지면 투수도 더 오래 쉬며 체력을 회복합니다."};

}  // namespace

LoadingScreen::LoadingScreen() : CanvasLayer(30, "LoadingScreen") {
    run_mode = RunMode::always;
    set_frame_steps(true);
    _cover = &make<Control>("Cover");
    _cover->fill_parent();
    auto& picture =
        _cover->make<Picture>("Picture", Texture::load("assets/menu/stadium_evening.jpg"), Picture::Fit::stand);
    picture.fill_parent();
    auto& tint = _cover->make<ColorRect>("Tint", Color(0.03f, 0.06f, 0.12f, 0.18f));
    tint.fill_parent();
    tint.pointer_use = PointerUse::ignore;
    auto& shade = _cover->make<Picture>(
        "Shade",
        Texture::of(linear_gradient(2, 128, {{0, {0, 0, 0, 0}}, {0.5f, {0, 0, 0, 0.1f}}, {1, {0, 0, 0, 0.75f}}}, true)),
        Picture::Fit::stretch);
    shade.fill_parent();

    const auto label = [&](const char* name, const char* text, const Color& color) {
        auto& made = _cover->make<Label>(name, text);
        made.set_font(ui_kit::regular());
        made.set_text_color(color);
        return &made;
    };
    _eyebrow = label("Eyebrow", "MIRENTHAL", ui_kit::ACCENT);
    _title = label("Title", "달보린", ui_kit::WHITE);
    _title->set_font(ui_kit::black());
    _edition = label("Edition", "DALVORIN", ui_kit::WHITE);
    _phase = label("Phase", "", ui_kit::WHITE);
    _percentage = label("Percentage", "0%", ui_kit::ACCENT);
    _percentage->set_align(Align::end);
    _tip = label("Tip", TIPS[0], ui_kit::MUTED);
    _tip->set_fit(Label::Fit::wrap);
    _tip->set_align(Align::begin, Align::begin);
    _gauge = &_cover->make<ProgressBar>("Gauge");
    _gauge->set_percentage(false);
    _gauge->pointer_use = PointerUse::ignore;
    _gauge->set_box(ControlState::normal, StyleBox::flat(ui_kit::rgb(0x2a333d)));
    _gauge->set_box(ControlState::pressed, StyleBox::flat(ui_kit::ACCENT));
    _cover->resized.connect(*this, [this] { _layout(); });
}

void LoadingScreen::on_enter_tree() {
    join_group(GROUP);
    _layout();
    set_progress(progress);
}

// Sizes are designed for 1600 by 900 and follow the tighter axis. At 1280 by 720 the scale is 0.8,
// the margin 83.2 (6.5% of the width, above the minimum of 28.8) and the room between margins
// 1113.6.
void LoadingScreen::_layout() {
    const float width = _cover->size().x, height = _cover->size().y;
    const float scale = std::max(0.35f, std::min(width / 1600, height / 900));
    const float margin = std::max(36 * scale, 0.065f * width), room = width - 2 * margin;
    const auto place = [&](Label& label, float x, float y, float wide, float size) {
        label.set_font_size(std::round(size));
        label.set_rect({x, y, wide, std::round(size) * 1.3f});
    };
    float y = 0.21f * height;
    place(*_eyebrow, margin, y, room, 19 * scale);
    // On a narrow screen the room limits the title's size rather than the scale.
    place(*_title, margin, y + 40 * scale, room, std::min(88 * scale, room / 8.2f));
    place(*_edition, margin, y + 160 * scale, room, 19 * scale);
    y = height - std::max(170 * scale, 0.17f * height);
    place(*_phase, margin, y, room - 100 * scale, 24 * scale);
    place(*_percentage, width - margin - 100 * scale, y, 100 * scale, 23 * scale);
    _gauge->set_rect({margin, y + 53 * scale, room, 6 * scale});
    place(*_tip, margin, y + 80 * scale, room, 19 * scale);
    // The tip wraps, so its single-line height from place is stretched down to the bottom edge.
    _tip->set_size({room, height - _tip->position().y});
    if (!_back) return;
    _back->set_font_size(std::round(26 * scale));
    _back->set_rect({width - margin - 220 * scale, 0.21f * height, 220 * scale, 80 * scale});
}

void LoadingScreen::set_progress(double value) {
    // A lower report changes nothing: after 0.6, a value of 0.4 leaves 0.6.
    progress = std::max(progress, clamp(value, 0.0, 1.0));
    if (error_visible) return;
    const Phase* phase = PHASES.data();
    for (const Phase& next : PHASES) {
        if (progress >= next.from) phase = &next;
    }
    _phase->set_text(phase->text);
}

void LoadingScreen::show_download(double value, bool interrupted) {
    set_progress(value);
    // Has to follow set_progress, which writes the phase text that this replaces.
    _phase->set_text(interrupted ? "다운로드가 중단됐습니다. 연결을 확인해 주세요." : "게임을 내려받는 중");
}

void LoadingScreen::show_error() {
    // Set for good, this flag keeps later steps from replacing the two messages below.
    error_visible = true;
    _phase->set_text("불러오지 못했습니다");
    _tip->set_text("게임을 닫은 뒤 다시 실행해 주세요.");
}

// The button has no action of its own; the caller connects one to the returned reference.
Button& LoadingScreen::offer_way_back() {
    _back = &_cover->make<Button>("Back", "로비로");
    ui_kit::skin(*_back);
    _layout();
    return *_back;
}

void LoadingScreen::frame_step(double dt) {
    elapsed += dt;
    // Completion fills the gauge at once; before that it moves at most about 0.012 in a frame of
    // 1/60 s.
    displayed_progress = progress >= 1 ? 1 : move_toward(displayed_progress, progress, GAUGE_SPEED * dt);
    _gauge->set_value(displayed_progress);
    // The tiny addition stops truncation from losing a percent: 0.29 * 100 comes out just below 29
    // in binary and would show as 28.
    _percentage->set_text(format("%d%%", int(displayed_progress * 100 + 1e-9)));
    // Tips cycle by time: at 30 s the index is 4 % 4, so the first one is back.
    if (!error_visible) _tip->set_text(TIPS[size_t(elapsed / TIP_SECONDS) % TIPS.size()]);
}
