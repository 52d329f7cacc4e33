#include "scripts/practice/batting_hud.h"

#include "engine/core/text.h"
#include "scripts/platform/control_preferences.h"
#include "scripts/platform/i18n.h"
#include "scripts/platform/ui_kit.h"
#include "scripts/platform/ui_safe_area.h"
#include "scripts/practice/batting.h"

using namespace engine;

namespace {

constexpr Color BLUE = ui_kit::rgb(0x8bb8e8), LOCKED(0.48f, 0.55f, 0.62f), PALE(0.78f, 0.81f, 0.85f);
constexpr float EDGE = 20, FINGER = 48;               // units; window pixels
constexpr double SEEN_BEFORE_HOME = -3;               // m: where a batter sees that a pitch will cross
constexpr double DEFAULT_STRENGTH = 0.65;

const char* strength_word(double strength) { return strength < 0.34 ? "컨택" : strength < 0.82 ? "균형" : "강타"; }

}  // namespace

BattingHud::BattingHud(Batting& rig, const ControlPreferences& preferences, std::function<bool()> bats)
    : PlayScreen("BattingHud", {1280, 720}), _rig(rig), _preferences(preferences), _bats(std::move(bats)) {
    strength = &make<DragPad>("Strength");
    strength->began.connect(*this, [this](const Touch& touch) { _set_strength(touch); });
    strength->moved.connect(*this, [this](const Touch& touch) { _set_strength(touch); });

    grip = &add_button("길게 잡기", "pill");
    grip->pressed.connect(*this, [this] { _rig.set_grip_mode(_rig.grip_mode == "long" ? "short" : "long"); });
    bunt = &add_button("번트", "round");
    bunt->pressed.connect(*this, [this] { _rig.bunt(); });
    swing = &add_button("스윙", "action");
    swing->down = [this] { return _rig.swing(); };
    guess = &add_button("구종 예측", "pill");
    guess->pressed.connect(*this, [this] { _guess_open = !_guess_open; });
    for (int kind = 0; kind < int(kinds.size()); ++kind) {
        kinds[size_t(kind)] = &add_button(std::string(pitch_physics::TYPES[size_t(kind)].name), "pill");
        kinds[size_t(kind)]->pressed.connect(*this, [this, kind] {
            _rig.set_guess_kind(kind);
            _guess_open = false;
        });
    }
    _guess_title = &add_label("GuessTitle", 16, Align::begin);
    _strength_title = &add_label("StrengthTitle", 17, Align::middle);
    key_rules = {{GameKey::act, {swing}}, {GameKey::grip, {grip}}, {GameKey::bunt, {bunt}}};
}

void BattingHud::frame_step(double dt) {
    set_visible(_rig.active && !_rig.frozen && _bats());
    PlayScreen::frame_step(dt);
}

void BattingHud::refresh() {
    const bool may_choose = _rig.can_choose();
    _guess_open = _guess_open && may_choose;
    const bool bunts = _rig.bunt_armed || _rig.stroke.bunt_active;
    const bool can_bunt =
        !_rig.stroke.swung && _rig.phase != Batting::Phase::batted && _rig.phase != Batting::Phase::result;
    const bool past = _rig.just_past();
    swing->show({.shown = idle_swing || !may_choose || past, .enabled = _rig.can_swing() || past});
    bunt->show({.shown = true, .enabled = can_bunt, .tint = bunts ? BLUE : Color()});
    grip->show({.shown = may_choose, .text = _rig.grip_mode == "short" ? "짧게 잡기" : ""});

    const int looked_for = _rig.guess_kind;
    const std::string name = looked_for < 0 ? "미선택" : std::string(pitch_physics::TYPES[size_t(looked_for)].name);
    guess->show({.shown = true, .enabled = may_choose, .text = "구종 예측 · " + name});
    for (int kind = 0; kind < int(kinds.size()); ++kind) {
        kinds[size_t(kind)]->show({.shown = _guess_open, .tint = kind == looked_for ? BLUE : Color()});
    }
    const bool pitched = !may_choose && _rig.pitch.launched && _rig.pitch.guess >= 0;
    _guess_title->set_text(!pitched              ? "투구 전에 구종 하나를 선택"
                           : _rig.pitch.guess_hit ? "예측 적중 · 통과 지점 표시"
                                                  : "예측 빗나감 · 기본 판정 유지");
    _guess_title->set_visible(!_guess_open && (may_choose || pitched));
    _strength_title->set_text(
        format("%s  %d%%", strength_word(_rig.swing_strength), int(std::lround(100 * _rig.swing_strength))));
    _strength_title->set_text_color(may_choose ? ui_kit::WHITE : PALE);
}

// --- places

Rect BattingHud::swing_place(const Vec2& screen, const PlayPreferences& preferences) {
    const auto custom = preferences.custom_layout.find("swing");
    if (custom == preferences.custom_layout.end()) return {screen - Vec2(220, 230), Vec2(180)};
    const auto [x, y, s] = custom->second;
    const Vec2 wide(180 * clamp(s, 0.7, 1.5)), middle = screen * Vec2(clamp(x, 0.0, 1.0), clamp(y, 0.0, 1.0));
    return {ui_safe_area::clamp_control(middle - wide / 2.0f, wide, Rect({0, 0}, screen).grown(-EDGE)), wide};
}

void BattingHud::place_all() {
    const float w = size().x, h = size().y, finger = FINGER * pixel();
    const float row = std::max(48.0f, finger);
    swing->put(swing_place(size(), _preferences.values), 32);
    bunt->put({w - 120, h - 326, 80, 80}, 19);

    Rect panel(w - 430, h - 230, 174, 180);
    if (panel.intersected(swing->rect()).has_area())
        panel.position.x = std::max(EDGE, swing->rect().position.x - 20 - panel.size.x);
    strength->set_rect(panel);
    _rail_from = panel.position + Vec2(32, 145);
    _rail_to = panel.position + Vec2(136, 40);
    _strength_title->set_rect({panel.position.x - 8, panel.position.y - 34, 190, 30});
    grip->put({panel.position.x, std::min(h - 326, panel.position.y - 42 - row), 174, row}, 18);

    guess->put({EDGE, h - 84 - std::max(54.0f, finger), 260, std::max(54.0f, finger)}, 18);
    _guess_title->set_rect({EDGE, guess->rect().position.y - 32, 380, 28});
    _place_guesses(guess->rect().position.y - 12);
}

void BattingHud::_place_guesses(float bottom) {
    constexpr float GAP = 4, INSET = 8;
    const bool low = size().y / pixel() < 560;        // window pixels
    const int columns = low ? 4 : 3, rows = (int(kinds.size()) + columns - 1) / columns;
    const float above = 100 + std::max(46.0f, FINGER * pixel());  // a row of choices, or the score
    const Vec2 cell(126, std::max(44.0f, std::min(44 * pixel(), (bottom - above - 2 * INSET) / float(rows) - GAP)));
    const Vec2 whole = Vec2(columns, rows) * (cell + GAP) - GAP + 2 * INSET;
    _guess_panel = {{EDGE, bottom - whole.y}, whole};
    for (int i = 0; i < int(kinds.size()); ++i) {
        const Vec2 at = _guess_panel.position + INSET + Vec2(i % columns, i / columns) * (cell + GAP);
        kinds[size_t(i)]->put({at, cell}, 16);
    }
}

void BattingHud::_set_strength(const Touch& touch) {
    const Vec2 rail = _rail_to - _rail_from;
    _rig.set_swing_strength(clamp(double(glm::dot(touch.at - _rail_from, rail) / glm::dot(rail, rail)), 0.0, 1.0));
}

// --- what it paints

void BattingHud::draw(Canvas& canvas) {
    _draw_strength(canvas);
    if (_guess_open) canvas.box(ui_kit::panel(ui_kit::NAVY_GLASS, 10), _guess_panel);
    if (_rig.prediction_visible()) _draw_crossing(canvas);
}

void BattingHud::_draw_strength(Canvas& canvas) const {
    const bool free = _rig.can_choose();
    const Color color = free ? BLUE : LOCKED;
    const Rect& panel = strength->rect();
    canvas.box(ui_kit::panel(ui_kit::NAVY_GLASS.with_alpha(0.72f), 10, ui_kit::white(0.28f)), panel);
    const auto at = [this](double share) { return lerp(_rail_from, _rail_to, float(share)); };
    const Vec2 knob = at(_rig.swing_strength);
    canvas.line(_rail_from, _rail_to, ui_kit::white(0.2f), 10);
    canvas.line(_rail_from, knob, color, 10);
    for (const double tick : {0.0, DEFAULT_STRENGTH, 1.0}) canvas.circle(at(tick), 6, ui_kit::white(0.75f));
    canvas.circle(knob, 11, ui_kit::WHITE);
    canvas.circle(knob, 6, color);
    const auto write = [&](std::string_view word, const Vec2& place, float room, const Color& tone, Align align) {
        const float size = legible(14), width = ui_kit::bold()->width(i18n::translated(word), size);
        ui_kit::text(canvas, word, place, int(size * std::min(1.0f, room / width)), tone, align);
    };
    write("컨택", _rail_from + Vec2(14, 18), 110, ui_kit::WHITE, Align::begin);
    write("강타", _rail_to + Vec2(0, -16), 66, ui_kit::WHITE, Align::middle);
    write("균형", at(0.5) + Vec2(-16, -6), 62, ui_kit::WHITE, Align::end);
    write(free ? "투구 전" : "고정", panel.position + Vec2(12, 22), 84, ui_kit::MUTED, Align::begin);
}

// Where the pitch that he looked for will cross, seen a little before home.
void BattingHud::_draw_crossing(Canvas& canvas) const {
    const DVec3& point = _rig.pitch.expected;
    const auto spot = seen_at(*_rig.camera, Vec3(point.x, point.y, SEEN_BEFORE_HOME));
    if (!spot || !Rect({0, 0}, size()).contains(*spot)) return;
    canvas.circle(*spot, 13, {0, 0, 0, 0.65f});
    canvas.ring(*spot, 10, ui_kit::WHITE, 2);
    canvas.circle(*spot, 2.4f, BLUE);
}
