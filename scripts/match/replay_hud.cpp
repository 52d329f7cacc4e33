#include "scripts/match/replay_hud.h"

#include "engine/core/text.h"
#include "scripts/platform/ui_kit.h"

using namespace engine;

ReplayHud::ReplayHud() : FittedScreen("ReplayHud") {
    covers = true;
    set_visible(false);
    const auto label = [this](const char* name, float size, int outline, const Color& color) {
        Label& made = make<Label>(name);
        made.set_font(ui_kit::black());
        made.set_font_size(size);
        made.set_text_color(color);
        made.set_outline({0, 0, 0, 0.8f}, float(outline));
        made.set_align(Align::middle);
        return &made;
    };
    _caption = label("Caption", 72, 12, ui_kit::rgb(0xffffff));
    _hint = label("Hint", 34, 7, ui_kit::WHITE);

    _bar = &make<Slider>("Bar");
    _bar->set_range(0, 1, 0.001);
    _bar->set_font_size(34);
    _bar->own_finger = true;
    _bar->changed.connect(*this, [this](double share) { moved_to.emit(share); });
    const auto button = [this](const char* text, Signal<>& done) {
        Button& made = make<Button>(text, text);
        ui_kit::skin(made, "row");
        made.set_font_size(26);
        made.pressed.connect(*this, [&done] { done.emit(); });
        return &made;
    };
    _view = button("시점 판정", next_camera);
    _restart = button("처음부터", from_start);
    _play = button("일시정지", play_or_pause);
    _speed = button("0.35×", next_speed);
    _close = button("닫기", close);
}

void ReplayHud::place_all() {
    const Vec2 room = size();
    _caption->set_rect({0, 34, room.x, 92});
    _hint->set_rect({0, 124, room.x, 48});

    constexpr float WIDE = 212, HIGH = 68, GAP = 16, EDGE = 30, THUMB = 48;
    const float row = 5 * WIDE + 4 * GAP, top = room.y - EDGE - HIGH;
    float x = (room.x - row) / 2;
    _bar->set_rect({x, top - 18 - THUMB, row, THUMB});
    for (Button* button : {_view, _restart, _play, _speed, _close}) {
        button->set_rect({x, top, WIDE, HIGH});
        x += WIDE + GAP;
    }
}

void ReplayHud::show(const ReplayFace& face) {
    set_visible(true);
    _caption->set_text(face.caption);
    _hint->set_text(face.hint);
    _view->set_text(face.view);
    _play->set_text(face.running ? "일시정지" : "재생");
    _speed->set_text(format("%.2f×", face.rate));
    _close->set_text(face.highlight ? "건너뛰기" : "닫기");
    _bar->set_value(face.progress);
    for (Control* control : std::initializer_list<Control*>{_view, _restart, _play, _speed, _bar}) {
        control->set_visible(!face.highlight);
    }
}
