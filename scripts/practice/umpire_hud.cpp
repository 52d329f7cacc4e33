#include "scripts/practice/umpire_hud.h"

#include "engine/core/text.h"
#include "scripts/platform/ui_kit.h"
#include "scripts/practice/umpire_mode.h"

using namespace engine;
using State = UmpireMode::State;

namespace {

constexpr Color RIGHT = ui_kit::rgb(0x7fd38b), WRONG = ui_kit::rgb(0xe8735f);
constexpr float EDGE = 20, ROUND_BUTTON = 172, FINGER = 48;  // units; the last: window pixels
constexpr Vec2 BAR(520, 52), TIME(300, 10), PANEL(620, 330);

}  // namespace

UmpireHud::UmpireHud(UmpireMode& game) : PlayScreen("UmpireHud", {1280, 720}), _game(game) {
    const auto label = [this](const char* name, float font, int outline) {
        Label& made = make<Label>(name);
        made.set_font(ui_kit::black());
        made.set_font_size(font);
        made.set_align(Align::middle);
        made.set_outline({0, 0, 0, 0.75f}, float(outline));
        return &made;
    };
    _score = label("Score", 21, 0);
    _told = label("Told", 38, 4);
    _truth = label("Truth", 24, 3);
    _grade = label("Grade", 68, 0);
    _line = label("Line", 23, 0);
    _line->set_text_color(ui_kit::MUTED);

    const auto button = [this](const char* text, const char* look, std::function<void()> act) {
        PlayButton& made = add_button(text, look);
        made.pressed.connect(*this, std::move(act));
        return &made;
    };
    ball = button("볼", "action", [this] { _game.call_pitch(false); });
    strike = button("스트라이크", "action", [this] { _game.call_pitch(true); });
    exit = button("훈련", "pill", [this] { _game.exit_requested.emit(); });
    again = button("한 번 더", "primary", [this] { _game.again(); });
    key_rules = {{GameKey::call_ball, {ball}},
                 {GameKey::left, {ball}},
                 {GameKey::call_strike, {strike}},
                 {GameKey::right, {strike}},
                 {GameKey::go_on, {again}}};
}

void UmpireHud::refresh() {
    const UmpireMode::Round& round = _game.round;
    const bool over = _game.state == State::summary, may = _game.can_call();
    exit->show({.shown = true, .text = _game.exit_text});
    ball->show({.shown = !over, .enabled = may});
    strike->show({.shown = !over, .enabled = may});
    again->show({.shown = over});
    _score->set_text(format("판정  %d / %d      정확도  %d%%      연속  %d", round.pitches, UmpireMode::ROUND,
                            _game.accuracy(), round.streak));
    _refresh_told();
    _grade->set_visible(over);
    _line->set_visible(over);
    if (!over) return;
    _grade->set_text(_game.grade());
    _line->set_text(format("정확도 %d%%   ·   %d / %d   ·   최고 연속 %d", _game.accuracy(), round.correct, UmpireMode::ROUND,
                           _game.best));
}

void UmpireHud::_refresh_told() {
    const bool reveals = _game.state == State::reveal;
    _told->set_visible(_game.state != State::summary);
    _truth->set_visible(reveals);
    if (reveals) {
        _told->set_text(_game.last_right ? "정확한 판정!" : "오심");
        _told->set_text_color(_game.last_right ? RIGHT : WRONG);
        _truth->set_text(_game.rig.pitch.strike ? "실제: 스트라이크" : "실제: 볼");
    } else {
        _told->set_text(_game.rig.pitch.crossing ? "스트라이크? 볼?" : "공이 들어오면 판정하세요");
        _told->set_text_color(ui_kit::WHITE);
    }
}

void UmpireHud::place_all() {
    const float w = size().x, h = size().y, finger = std::max(46.0f, FINGER * pixel()), middle = w / 2;
    _score->set_rect({middle - BAR.x / 2, 14, BAR.x, BAR.y});
    _told->set_rect({middle - 330, 76, 660, 48});
    _truth->set_rect({middle - 330, 124, 660, 34});
    exit->put({w - EDGE - 106, 15, 106, finger}, 17);
    ball->put({EDGE + 10, h - EDGE - ROUND_BUTTON - 10, ROUND_BUTTON, ROUND_BUTTON}, 34);
    strike->put({w - EDGE - 10 - ROUND_BUTTON, h - EDGE - ROUND_BUTTON - 10, ROUND_BUTTON, ROUND_BUTTON}, 28);
    const float top = (h - PANEL.y) / 2;
    _grade->set_rect({middle - PANEL.x / 2 + 16, top + 34, PANEL.x - 32, 96});
    _line->set_rect({middle - PANEL.x / 2 + 16, top + 144, PANEL.x - 32, 36});
    again->put({middle - 130, top + PANEL.y - 34 - std::max(72.0f, finger), 260, std::max(72.0f, finger)}, 26);
}

void UmpireHud::draw(Canvas& canvas) {
    const float middle = size().x / 2;
    canvas.rounded({middle - BAR.x / 2, 14, BAR.x, BAR.y}, ui_kit::NAVY_GLASS, 14, ui_kit::LINE, 1);
    if (_game.state == State::summary) {
        canvas.rounded({middle - PANEL.x / 2, (size().y - PANEL.y) / 2, PANEL.x, PANEL.y}, ui_kit::NAVY_GLASS, 22,
                       ui_kit::LINE, 1);
    } else if (_game.state == State::reveal && _game.called) {
        const Rect& call = (*_game.called ? strike : ball)->rect();
        canvas.ring(call.centre(), call.size.x / 2 + 5, _game.last_right ? RIGHT : WRONG, 7);
    } else if (_game.state == State::call) {
        const Rect bar(middle - TIME.x / 2, 132, TIME.x, TIME.y);
        const float left = float(clamp(1 - _game.state_time / UmpireMode::CALL_TIME, 0.0, 1.0));
        canvas.rounded(bar.grown(2), {0, 0, 0, 0.6f}, TIME.y / 2 + 2);
        canvas.rounded({bar.position, {bar.size.x * left, bar.size.y}}, ui_kit::WHITE, TIME.y / 2);
    }
}
