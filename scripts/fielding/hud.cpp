#include "scripts/fielding/hud.h"

#include <algorithm>

#include "engine/core/text.h"
#include "engine/os/device.h"
#include "engine/scene/tree.h"
#include "engine/ui/containers.h"
#include "engine/ui/ui.h"
#include "scripts/ball/ball_locator.h"
#include "scripts/fielding/fielder_ai.h"
#include "scripts/platform/haptics.h"
#include "scripts/platform/performance_profile.h"
#include "scripts/platform/ui_kit.h"
#include "scripts/platform/ui_safe_area.h"

using namespace engine;

static constexpr Color GOLD = ui_kit::STRIKE, PALE = ui_kit::rgb(0xfff3bd), ORANGE = ui_kit::rgb(0xff9a45),
                       RED = ui_kit::OUT;
static constexpr Vec2 SMALL{110, 54}, CATCH{206, 0};
static constexpr float EDGE = 16, GAP = 10;   // view units
static constexpr float STATUS_FONT = 22, HINT_FONT = 19;  // view units
static constexpr float LEAST_TEXT = 15, MOST_GROWTH = 1.4f;  // pixels that a hint's letters keep in a small window
static constexpr double LONG_PRESS = 0.65;    // s

Hud::Hud() : Control("Hud") {
    pointer_use = PointerUse::ignore;
    set_frame_steps(true);
    set_input(true);
}

void Hud::on_enter_tree() {
    if (label) return;
    set_theme(ui_kit::theme());
    label = &_label("데모 버전", STATUS_FONT, Align::begin);
    hint = &_label(_desktop() ? "WASD 이동  마우스 시선(클릭)  Q 다이빙\nE 포구  G 낮게  스페이스 점프  송구: 1루 보고 E 눌렀다 떼기"
                              : "공을 보고 포구  오른쪽 드래그 = 시선\n다이빙: 방향키 두 번 탭  송구: 1루 조준, 눌렀다 떼기",
                   HINT_FONT, Align::begin);
    score_label = &_label("", 24, Align::middle);
    popup = &_label("", 46, Align::middle);
    popup_sub = &_label("", 26, Align::middle);
    popup->set_font(ui_kit::black());
    for (Label* line : {popup, popup_sub}) line->set_opacity(0);
    dive_tip = &_label("", 30, Align::end);
    dive_tip->set_text_color(GOLD);
    dive_tip->set_visible(false);

    location_button = &_button(*this, "위치", SMALL, 21);
    quality_button = &_button(*this, "화질", SMALL, 21);
    screen_button = &_button(*this, "화면", SMALL, 21);
    fungo_button = &_button(*this, "펑고:끔", SMALL, 21);
    for (CatchButton& entry : catch_buttons) {
        entry.button = &_button(*this, entry.text, {CATCH.x, entry.height}, entry.height > 100 ? 30 : 25);
        controls.push_back(entry.button);
        entry.button->button_down.connect(*this, [this, &entry] { _catch_down(entry); });
        entry.button->button_up.connect(*this, [this] { _catch_up(); });
    }
    assist_button = &_button(*this, "이동보조:끔", SMALL, 21);
    for (Button* button : {location_button, quality_button, screen_button, fungo_button, assist_button})
        controls.push_back(button);
    location_button->pressed.connect(*this, [this] { _show_panel(true); });
    quality_button->pressed.connect(*this, [this] { _next_quality(); });
    screen_button->pressed.connect(*this, [this] { _toggle_ui(); });
    fungo_button->pressed.connect(*this, [this] {
        if (fungo) fungo->toggle();
        _update_score();
    });
    assist_button->pressed.connect(*this, [this] {
        if (assist) assist_wanted.emit(!assist->move_assist);
        _update_score();
    });
    _make_panel();
    tree()->focus_lost.connect(*this, [this] { _release_all(); });
    fill_parent();
    _layout();
}

Button& Hud::_button(Control& parent, const char* text, const Vec2& least, float font_size) {
    Button& button = parent.make<Button>(text, text);
    button.set_min_size(least);
    ui_kit::skin(button, "pill", 14);
    button.set_font_size(font_size);
    return button;
}

Label& Hud::_label(const char* text, float font_size, Align across) {
    Label& line = make<Label>(text, text);
    line.set_font_size(font_size);
    line.set_align(across);
    line.set_outline({0, 0, 0, 0.7f}, 3);
    return line;
}

void Hud::_make_panel() {
    constexpr std::array<const char*, 5> PLACES{"유격수", "타석 뒤", "외야", "관중석 조망", "선수 전신 보기"};
    panel = &make<Panel>("Locations", ui_kit::panel());
    panel->anchor({0.5f, 0.5f, 0.5f, 0.5f}, {-190, -255, 190, 255});
    panel->set_visible(false);
    Column& column = panel->make<Column>("Column");
    column.fill_parent(22);
    column.set_gap(12);
    Label& title = column.make<Label>("Title", "구장 위치 이동");
    title.set_font_size(28);
    title.set_align(Align::middle);
    title.set_min_size({0, 52});
    for (int place = 0; place < int(PLACES.size()); ++place) {
        _button(column, PLACES[size_t(place)], SMALL, 21).pressed.connect(*this, [this, place] {
            place_wanted.emit(place);
            _show_panel(false);
        });
    }
    _button(column, "돌아가기", SMALL, 21).pressed.connect(*this, [this] { _show_panel(false); });
}

void Hud::_layout() {
    if (!panel) return;
    _safe = is_inside_tree() ? ui_safe_area::rect(*this) : Rect(Vec2(0.0f), size());
    const Vec2 low = _safe.position + EDGE, high = _safe.end() - EDGE;
    const float middle = _safe.centre().x, width = _safe.size.x;
    const float pixels = is_inside_tree() ? tree()->window_size.y / std::max(tree()->view_size.y, 1.0f) : 1.0f;
    const float grown = clamp(LEAST_TEXT / (HINT_FONT * std::max(pixels, 0.01f)), 1.0f, MOST_GROWTH);
    label->set_font_size(STATUS_FONT * grown);
    hint->set_font_size(HINT_FONT * grown);
    label->set_rect({low, Vec2(300, 32) * grown});
    hint->set_rect({low + Vec2(0, 36) * grown, Vec2(600, 54) * grown});
    Vec2 at(high.x, low.y);
    for (Button* button : {assist_button, fungo_button, screen_button, quality_button, location_button}) {
        const Vec2 wanted = button->wanted_size();
        at.x -= wanted.x;
        button->set_rect({at, wanted});
        at.x -= GAP;
    }
    // Under the help, which may reach the middle, and under the arrow to a ball above the view.
    score_label->set_rect({middle - width / 4, hint->rect().end().y + GAP, width / 2, 34});
    popup->set_rect({middle - width / 2, _safe.centre().y - 190, width, 60});
    popup_sub->set_rect({middle - width / 2, _safe.centre().y - 130, width, 38});
    at = high;
    for (const CatchButton& entry : {catch_buttons[2], catch_buttons[1], catch_buttons[0]}) {
        at.y -= entry.height;
        entry.button->set_rect({at.x - CATCH.x, at.y, CATCH.x, entry.height});
        at.y -= GAP;
    }
    dive_tip->set_rect({high.x - 620, at.y - 44, 620, 40});
}

// --- what the session tells

void Hud::bind_fungo(Fungo& session) {
    fungo = &session;
    session.ball->find_first<BallLocator>()->set_visible(false);  // this screen marks the ball itself
    fungo->batted.connect(*this, [this](const char* type) { _show_popup(type, PALE, 0.9); });
    fungo->judged.connect(
        *this, [this](const std::string& outcome, const std::string& message) { _on_judged(outcome, message); });
    fungo->stats_changed.connect(*this, [this](const Fungo::Stats&) { _update_score(); });
    fungo->relayed.connect(
        *this, [this](const std::string& result, const std::string& message) { _on_relayed(result, message); });
    _update_score();
}

void Hud::_update_score() {
    if (!fungo) return;
    fungo_button->set_text(fungo->running ? "펑고:켬" : "펑고:끔");
    assist_button->set_text(assist && assist->move_assist ? "이동보조:켬" : "이동보조:끔");
    _layout();
    const Fungo::Stats& stats = fungo->stats;
    if (stats.total == 0) {
        score_label->set_text(fungo->running ? "펑고 연습  코치가 곧 타구를 보냅니다" : "");
    } else {
        score_label->set_text(format("포구 %d / %d    1루 아웃 %d    연속 %d    최고 %d", stats.caught, stats.total,
                                     fungo->stats_throw.outs, stats.streak, stats.best));
    }
}

void Hud::_show_popup(const std::string& text, const Color& color, double length) {
    const size_t cut = text.find(" · ");
    popup->set_text(text.substr(0, cut));
    popup->set_text_color(color);
    popup_sub->set_text(cut == std::string::npos ? "" : text.substr(cut + std::string_view(" · ").size()));
    popup_time = 0;
    popup_length = length;
}

void Hud::_on_judged(const std::string& outcome, const std::string& message) {
    if (outcome == "caught") haptics::pulse(35, 0.7);
    if (outcome == "bobble") haptics::pulse(80, 1.0);
    _show_popup(message, outcome == "caught" ? GOLD : outcome == "bobble" ? ORANGE : RED, 1.5);
}

void Hud::_on_relayed(const std::string& result, const std::string& message) {
    if (result == "out") haptics::pulse(60, 0.9);
    if (!message.empty()) _show_popup(message, result == "out" ? GOLD : result == "back" ? ui_kit::WHITE : RED, 1.6);
    _update_score();
}

// --- its own buttons

void Hud::_show_panel(bool shown) {
    _release_all();
    panel->set_visible(shown);
    walker->paused = shown;
    if (shown) _capture_mouse(false);
}

void Hud::_toggle_ui() {
    ui_visible = !ui_visible;
    for (Label* line : {label, hint}) line->set_visible(ui_visible);
}

void Hud::show_quality(const char* tier) {
    quality_button->set_text(std::string("화질:") + tier);
    _layout();
}

void Hud::_next_quality() {
    if (performance_profile) performance_profile->select_quality((performance_profile->level + 1) % 4);
}

void Hud::_show_performance() {
    _release_all();
    walker->paused = true;
    tree()->paused = true;
    if (!performance_dialog) {
        Panel& dialog = make<Panel>("Performance", ui_kit::panel(ui_kit::NAVY));
        dialog.run_mode = RunMode::always;
        dialog.anchor({0.5f, 0.5f, 0.5f, 0.5f}, {-280, -175, 280, 175});
        Label& title = dialog.make<Label>("Title", "성능 기록");
        title.set_rect({24, 14, 512, 40});
        title.set_font(ui_kit::black());
        Label& text = dialog.make<Label>("Text");
        text.set_rect({24, 60, 512, 210});
        text.set_font_size(18);
        text.set_align(Align::begin, Align::begin);
        text.set_fit(Label::Fit::wrap);
        Button& copy = _button(dialog, "기록 복사", SMALL, 21);
        copy.set_rect({24, 280, 250, 54});
        copy.pressed.connect(*this, [this] {
            if (device().set_clipboard) device().set_clipboard(performance_profile->readable_report());
        });
        Button& close = _button(dialog, "닫기", SMALL, 21);
        close.set_rect({286, 280, 250, 54});
        close.pressed.connect(*this, [this] { _close_performance(); });
        performance_dialog = &dialog;
    }
    dynamic_cast<Label&>(*performance_dialog->find_child("Text"))
        .set_text(performance_profile->readable_report());
    performance_dialog->set_visible(true);
    Ui::of(*tree()).open_modal(*performance_dialog, [this] { _close_performance(); });
}

void Hud::_close_performance() {
    Ui::of(*tree()).close_modal(*performance_dialog);
    performance_dialog->set_visible(false);
    tree()->paused = false;
    walker->paused = false;
}

bool Hud::handle_back() {
    const bool reports = performance_dialog && performance_dialog->visible(), places = panel->visible();
    if (reports) _close_performance();
    else if (places) _show_panel(false);
    return reports || places;
}

// --- each frame

void Hud::frame_step(double dt) {
    if (_quality_press_time >= 0 && clocks::seconds() - _quality_press_time >= LONG_PRESS) {
        _quality_press_time = -1;
        _quality_long_press = true;
        _show_performance();
    }
    popup_time += dt;
    const double shown =
        (1 - smoothstep(0.7 * popup_length, popup_length, popup_time)) * smoothstep(0, 0.08, popup_time);
    for (Label* line : {popup, popup_sub}) line->set_opacity(float(shown));

    _status_elapsed += dt;
    if (_status_elapsed >= 0.4) {
        _status_elapsed = 0;
        _update_score();  // others start and stop the session, too
    }

    const bool throwing = _throwing();
    Button& main = *catch_buttons[0].button;
    main.set_text(throwing ? "송구" : "포구");
    main.set_tint(throwing ? Color(1.25f, 1.12f, 0.62f) : Color());
    main.set_scale(throwing ? float(1 + 0.05 * std::sin(0.012 * double(clocks::milliseconds()))) : 1.0f);

    const bool advised = fungo && !throwing && fungo->ball_live() && !fungo->dive_soon.empty() && !walker->is_diving();
    dive_tip->set_visible(advised && ui_visible);
    if (advised) {
        dive_tip->set_text(_desktop() ? format("다이빙! %s + Q", dive_keys().c_str())
                                      : format("다이빙! %s 두 번 탭", dive_direction_label()));
    }
    request_redraw();
}
