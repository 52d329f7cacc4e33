#include "scripts/practice/field_drill_hud.h"

#include <algorithm>
#include <cmath>

#include "engine/core/text.h"
#include "scripts/characters/first_baseman.h"
#include "scripts/characters/player.h"
#include "scripts/fielding/border_mark.h"
#include "scripts/platform/control_preferences.h"
#include "scripts/platform/ui_kit.h"
#include "scripts/practice/field_practice.h"

using namespace engine;
using Phase = FieldPractice::Phase;

static constexpr Color GOLD = ui_kit::STRIKE, PALE = ui_kit::rgb(0xfff3bd);
static constexpr float EDGE = 16, FINGER = 48;  // units; window pixels

FieldDrillHud::FieldDrillHud(FieldPractice& practice, Player& walker, Fungo& fungo,
                             const ControlPreferences& preferences)
    : PlayScreen("FieldDrillHud", {1280, 720}),
      _practice(practice),
      _walker(walker),
      _fungo(fungo),
      _preferences(preferences) {
    _make_pads();
    _card = &make<Panel>("Card", ui_kit::panel());
    _card->pointer_use = PointerUse::ignore;
    const auto label = [this](const char* name, float font) {
        Label& made = _card->make<Label>(name);
        made.set_font_size(font);
        return &made;
    };
    _title = label("Title", 28);
    _title->set_font(ui_kit::bold());
    _note = label("Note", 21);
    _note->set_fit(Label::Fit::wrap);
    _stats = label("Stats", 18);
    _stats->set_text_color(ui_kit::MUTED);

    exit = &add_button("메인으로", "pill");
    exit->pressed.connect(*this, [this] { _practice.exit_requested.emit(); });
    pause = &add_button("일시 정지", "pill");
    pause->pressed.connect(*this, [this] { _practice.pause(!_practice.paused()); });
    target = &add_button("목표", "pill");
    target->pressed.connect(*this, [this] { _practice.next_target(); });
    skip = &add_button("타구 건너뛰기", "pill");
    skip->pressed.connect(*this, [this] { _practice.skip_ball(); });
    dive = &add_button("다이빙", "action");
    dive->down = [this] { return _practice.dive(false), true; };
    slide = &add_button("슬라이딩", "action");
    slide->down = [this] { return _practice.dive(true), true; };
    main = &add_button("포구", "action");
    main->down = [this] {
        if (_practice.phase != Phase::complete) return _practice.press();
        _practice.again();
        return false;
    };
    main->drag = [this](const Touch& touch) { _walker.look(_preferences.look_delta(touch.by)); };
    main->up = [this](const Touch& touch) { touch.cancelled ? _practice.cancel() : _practice.release(); };
    key_rules = {{GameKey::catch_ball, {main}}, {GameKey::throw_ball, {main}}, {GameKey::act, {main}},
                 {GameKey::dive, {dive}},       {GameKey::slide, {slide}},     {GameKey::ask, {target}},
                 {GameKey::skip, {skip}}};
    left_click = {main};
}

void FieldDrillHud::_make_pads() {
    view_pad = &make<DragPad>("View");
    view_pad->wants = [this](const Touch&) { return !_practice.frozen(); };
    view_pad->moved.connect(*this, [this](const Touch& touch) { _walker.look(_preferences.look_delta(touch.by)); });
    _stick = &make<MoveStick>("Stick");
    _stick->rules = {.radius = 80, .reach = 115, .press_dead = 0.25f, .tap = 0.25, .gap = 0.35, .alike = 0.8f,
                     .least_lean = 0.25f, .most_travel = 22, .on_release = false};
    _stick->moved.connect(*this, [this](const Vec2& way) { _walker.steer(way); });
    _stick->tapped_twice = [this](const Vec2& way) { return _practice.dive(way.y > 0.45f), true; };
}

bool FieldDrillHud::may_capture() const { return !_practice.frozen() && _practice.phase != Phase::complete; }

void FieldDrillHud::place_all() {
    const Rect whole = whole_view();
    const float w = size().x, h = size().y, left = 0.43f * whole.size.x, top = 0.35f * whole.size.y;
    const float pill = std::max(54.0f, FINGER * pixel());
    view_pad->set_rect({whole.position + Vec2(left, 0), whole.size - Vec2(left, 0)});
    _stick->set_rect({whole.position + Vec2(0, top), {left, whole.size.y - top}});
    _stick->rest = {135, h - 150};

    const float card = std::min(660.0f, 0.6f * w - EDGE);
    _card->set_rect({EDGE, EDGE, card, guided() ? 84.0f : 174.0f});
    for (Label* const one : {_title, _stats}) one->set_visible(!guided());
    _title->set_rect({20, 10, card - 40, 40});
    _note->set_rect({20, guided() ? 10.0f : 54.0f, card - 40, 64});
    _stats->set_rect({20, 126, card - 40, 34});
    exit->put({w - EDGE - 155, EDGE, 155, pill}, 21);
    pause->put({w - EDGE - 320, EDGE, 155, pill}, 21);

    // The player may have these three larger, or elsewhere.
    std::array places = {Rect(w - 190, h - 190, 166, 166), Rect(w - 312, h - 126, 104, 104),
                         Rect(w - 312, h - 246, 104, 104)};
    const Vec2 anchor = places[0].centre();
    _preferences.layout_group(places, anchor, 1, {{0, 0}, size()});
    const std::array buttons = {main, dive, slide};
    for (size_t i = 0; i < buttons.size(); ++i) {
        buttons[i]->put(places[i], (i ? 20 : 32) * float(_preferences.values.button_scale));
        buttons[i]->set_opacity(float(_preferences.values.opacity));
    }
    const float above = std::min(places[2].position.y, places[0].position.y) - 16, right = w - EDGE;
    target->put({right - 210, above - pill, 210, pill}, 20);
    const Vec2 next = pill > 90 ? Vec2(220, 0) : Vec2(0, pill + 10);  // beside it where the screen is low
    skip->put({Vec2(right - 210, above - pill) - next, Vec2(210, pill)}, 20);
}

// --- what it shows

std::string FieldDrillHud::_main_text() const {
    if (_practice.phase == Phase::complete) return "다시 도전";
    if (_practice.phase == Phase::prepare) return "다음 공";
    return _practice.throws() ? "송구" : "포구";
}

std::string FieldDrillHud::_tally() const {
    const FieldPractice::Run& run = _practice.run;
    std::string text = format("%d%s구   포구 %d   송구 성공 %d  %d점  연속 %d", run.balls, run.limit ? " / 10" : "", run.caught,
                              run.delivered, run.points(), run.streak);
    if (_practice.phase == Phase::complete) text += format("   포구→송구 %.1f초", run.transfer());
    return text;
}

void FieldDrillHud::refresh() {
    const bool complete = _practice.phase == Phase::complete;
    _title->set_text(std::string(DRILL_POSITIONS[size_t(_practice.choice.position)].name) + "  수비 연습");
    const std::string told = guided() ? _practice.feedback() : _practice.note();  // what to do he hears from his guide
    _note->set_text(_practice.paused() ? "일시 정지" : told);
    _card->set_visible(!guided() || !_note->text().empty());
    _stats->set_text(_tally());
    exit->show({.shown = true});
    pause->show({.shown = !complete, .text = _practice.paused() ? "계속하기" : ""});
    target->show({.shown = !complete && !guided(),
                  .enabled = _practice.can_change_target(),
                  .text = std::string("목표  ") + _practice.target_name()});
    skip->show({.shown = _practice.can_skip(), .enabled = !_practice.frozen()});
    main->show({.shown = true, .enabled = !_practice.frozen(), .text = _main_text()});
    for (PlayButton* button : {dive, slide}) button->show({.shown = !complete, .enabled = !_practice.frozen()});
}

void FieldDrillHud::draw(Canvas& canvas) {
    if (_practice.phase == Phase::complete) return;
    const Vec3 above_receiver = _fungo.first_baseman->catch_point() + Vec3(0, 1, 0);
    if (const Camera* const eye = camera(); eye && guided()) {
        const BorderMark mark = border_mark::of(above_receiver, *eye, *this, 40);
        const Vec2 below_guide(mark.point.x, std::max(mark.point.y, 58.0f));
        if (mark.inside) border_mark::pin(canvas, below_guide, _practice.target_name(), GOLD);
    }
    if (_practice.throws()) {
        const bool on_target = _fungo.aim_on_target();
        const Color color = on_target ? GOLD : PALE;
        const Vec2 middle = whole_view().centre();
        canvas.ring(middle, 15, {0, 0, 0, 0.55f}, 6);
        canvas.ring(middle, 15, color, 3);
        _point_to(canvas, _fungo.first_baseman->catch_point(), _practice.target_name(), color);
        _draw_power(canvas);
    } else if (const auto from = _practice.sent_from()) {
        _point_to(canvas, *from, "공", GOLD);
    } else if (const auto landing = _fungo.ball->marker()) {
        const Vec3 way = *landing - _walker.world_position();
        _point_to(canvas, *landing, format("낙구  %.0f m", std::hypot(way.x, way.z)), GOLD);
    }
}

// On the field: what lies behind him is below, however far up he looks.
void FieldDrillHud::_point_to(Canvas& canvas, const Vec3& place, std::string_view name, const Color& color) const {
    const Camera* const eye = camera();
    if (!eye) return;
    const BorderMark mark = border_mark::of(place, *eye, *this, 80);
    if (mark.inside) return;
    const Vec3 off = place - eye->world_position(), right = eye->world_transform().basis[0];
    const float behind = -glm::dot(off, glm::cross(Vec3(0, 1, 0), right));
    const Vec2 way = behind > 0 ? glm::normalize(Vec2(glm::dot(off, right), behind)) : mark.way;
    const Vec2 tip = whole_view().centre() + way * (0.32f * std::min(size().x, size().y));
    border_mark::arrow(canvas, tip, way, color, 17);
    ui_kit::text(canvas, name, tip - way * Vec2(76, 62) + Vec2(0, 8), 20, color, Align::middle, nullptr, 4);
}

void FieldDrillHud::_draw_power(Canvas& canvas) const {
    const Rect button = main->rect();
    const Rect bar(button.position.x, button.position.y - 28, button.size.x, 13);
    canvas.rounded(bar.grown(3), {0.04f, 0.06f, 0.08f, 0.72f}, 4, ui_kit::white(0.4f), 1);
    canvas.rect({bar.position + Vec2(bar.size.x * float(Fungo::POWER_ZONE_FROM), 0),
                 {bar.size.x * float(Fungo::POWER_ZONE_TO - Fungo::POWER_ZONE_FROM), bar.size.y}},
                GOLD.with_alpha(0.8f));
    const float power = bar.position.x + bar.size.x * (_fungo.charging ? float(_fungo.power()) : 0);
    canvas.line({power, bar.position.y - 5}, {power, bar.end().y + 5}, ui_kit::WHITE, 4);
}
