#include "scripts/match/pitcher_card.h"

#include <algorithm>
#include <cmath>

#include "engine/core/text.h"
#include "engine/scene/tree.h"
#include "engine/ui/controls.h"
#include "engine/visual/view.h"
#include "scripts/platform/game_keys.h"
#include "scripts/platform/i18n.h"
#include "scripts/platform/ui_kit.h"

using namespace engine;

namespace {

constexpr Vec2 CARD{700, 224};
constexpr float EDGE = 24, PAD = 26, COLUMN = 112;
constexpr float MIX_LEFT = PAD + 3 * COLUMN + 18, LEAST_MIX = 120;
constexpr size_t MOST_KINDS = 3;

float width_of(const std::string& text, float size, const Font& font) { return font.width(text, size); }

}  // namespace

PitcherCard::PitcherCard() : FittedScreen("PitcherCard", {1280, 720}) {
    covers = true;
    set_visible(false);
    set_input(true);
    set_frame_steps(true);
    _skip = &make<Button>("Skip", "건너뛰기  ▶▶");
    ui_kit::skin(*_skip, "pill");
    _skip->set_font_size(19);
    _skip->pressed.connect(*this, [this] { skip(); });
}

bool PitcherCard::play(const Figure& figure, const PitcherIntro& info, double seconds) {
    Node* const world = figure.body ? figure.body->parent() : nullptr;
    View* const view = is_inside_tree() ? View::of(*this) : nullptr;
    if (!world || !view) return false;
    cancel();
    _figure = figure;
    _info = info;
    _elapsed = 0;
    _duration = clamp(seconds, 3.0, 10.0);
    _was_shown = std::exchange(_figure.body->visible, true);
    if (_figure.show_whole) _figure.show_whole(true);
    _before = view->camera();
    Camera& camera = world->make<Camera>("PitcherCardCamera");
    camera.near_plane = 0.08f;
    camera.far_plane = 220;
    camera.fov = 43;
    camera.sees = layers::world;
    _camera = camera;
    set_visible(true);
    place_all();
    _place_camera();
    camera.make_current();
    return true;
}

void PitcherCard::skip() {
    if (!active()) return;
    cancel();
    finished.emit();
}

void PitcherCard::cancel() {
    if (!active()) return;
    set_visible(false);
    if (_camera) _camera->free();
    if (_before && _before->is_inside_tree()) _before->make_current();
    if (_figure.body) {
        _figure.body->visible = _was_shown;
        if (_figure.show_whole) _figure.show_whole(false);
    }
    _figure = {};
}

void PitcherCard::input(InputEvent& event) {
    if (!active() || event.kind != InputEvent::Kind::key || !event.pressed || event.repeat) return;
    const auto is = [&event](GameKey key) { return event.key == game_keys::of(key); };
    if (event.key != Key::escape && !is(GameKey::act) && !is(GameKey::go_on)) return;
    event.handled = true;
    skip();
}

void PitcherCard::frame_step(double dt) {
    if (!active()) return;
    _elapsed += dt;
    if (!_figure.body || !_camera || _elapsed >= _duration) return skip();
    if (_figure.live) _figure.live(dt);
    _place_camera();
    request_redraw();
}

// Round him and nearer, from a third of a right angle off his front to a sixth, on the side to which he turns his
// chest. He stands beside the card.
void PitcherCard::_place_camera() {
    const double t = smoothstep(0, 1, _elapsed / _duration);
    const double angle = lerp(0.58, 0.28, t), distance = lerp(5.0, 4.35, t);
    const double ahead = _figure.faces_ahead ? -1 : 1;
    const Transform& man = _figure.body->world_transform();
    _camera->set_world_transform(Transform::looking_at(
        man * Vec3(DVec3(-ahead * std::sin(angle) * distance, 1.65, ahead * std::cos(angle) * distance)),
        man.origin + Vec3(0, 1.16f, 0)));
    const Rect whole = whole_view();
    const float middle = (_card.end().x + size().x) / 2;
    _camera->lens_shift.x = (whole.centre().x - middle) / (whole.size.y / 2);
}

// --- the picture

float PitcherCard::_band() const { return whole_view().size.y * 0.075f; }

void PitcherCard::place_all() {
    const Rect whole = whole_view();
    const float top = std::max(0.0f, whole.position.y + _band()), bottom = std::min(size().y, whole.end().y - _band());
    const float width = std::min(CARD.x, size().x - 2 * EDGE);
    _card = {EDGE, bottom - EDGE - CARD.y, width, CARD.y};
    const Vec2 button(190, std::max(48.0f, 48 * pixel()));
    _skip->set_rect({{size().x - EDGE - button.x, top + 16}, button});
}

void PitcherCard::draw(Canvas& canvas) {
    const Rect whole = whole_view();
    const Color black(0, 0, 0, 0.78f);
    canvas.rect({whole.position, {whole.size.x, _band()}}, black);
    canvas.rect({{whole.position.x, whole.end().y - _band()}, {whole.size.x, _band()}}, black);
    ui_kit::rounded(canvas, _card, ui_kit::NAVY_GLASS, 10, ui_kit::LINE, 1);
    const float done = _duration > 0 ? float(std::min(1.0, _elapsed / _duration)) : 0;
    canvas.rect({_card.position.x, _card.end().y - 4, _card.size.x * done, 4}, ui_kit::ACCENT);
    _draw_record(canvas);
    _draw_mix(canvas);
}

void PitcherCard::_draw_record(Canvas& canvas) const {
    const Vec2 at = _card.position;
    const std::string tag = i18n::translated("선발투수");
    const Rect pill(at.x + PAD, at.y + 18, width_of(tag, 16, *ui_kit::bold()) + 24, 28);
    ui_kit::rounded(canvas, pill, ui_kit::ACCENT, 5);
    canvas.text({pill.position.x + 12, pill.position.y + 20}, tag, *ui_kit::bold(), 16, ui_kit::ACCENT_DARK);

    const std::string_view kind = _info.signature_name.empty() ? "직구" : _info.signature_name;
    const std::string best = i18n::translated("결정구") + "   " + i18n::translated(kind);
    const float best_width = width_of(best, 17, *ui_kit::bold()) + 28;
    const Rect signature(_card.end().x - PAD - best_width, at.y + 18, best_width, 32);
    ui_kit::rounded(canvas, signature, ui_kit::white(0.08f), 16, ui_kit::STRIKE, 1);
    canvas.text({signature.position.x + 14, signature.position.y + 22}, best, *ui_kit::bold(), 17, ui_kit::STRIKE);

    // A long name is written smaller: it is his.
    const std::string name = i18n::translated(_info.name.empty() ? "투수" : _info.name);
    constexpr float NAME = 40;
    const float room = _card.size.x - 2 * PAD;
    const float font = std::min(NAME, NAME * room / std::max(1.0f, width_of(name, NAME, *ui_kit::black())));
    canvas.text({at.x + PAD, at.y + 92}, name, *ui_kit::black(), font, ui_kit::WHITE);

    const std::array<std::pair<const char*, std::string>, 3> columns = {{
        {"평균자책", _info.era.empty() ? "—" : _info.era},
        {"탈삼진", std::to_string(_info.strikeouts)},
        {"이닝", _info.innings.empty() ? "0.0" : _info.innings},
    }};
    float x = at.x + PAD;
    for (const auto& [caption, value] : columns) {
        ui_kit::text(canvas, caption, {x, at.y + 134}, 16, ui_kit::MUTED);
        canvas.text({x, at.y + 184}, value, *ui_kit::black(), 38, ui_kit::WHITE);
        x += COLUMN;
    }
}

void PitcherCard::_draw_mix(Canvas& canvas) const {
    const Vec2 at = _card.position + Vec2(MIX_LEFT, 0);
    const float room = _card.size.x - PAD - MIX_LEFT;
    if (_info.pitch_mix.empty()) return ui_kit::text(canvas, "첫 등판", at + Vec2(0, 172), 24, ui_kit::MUTED);
    if (room < LEAST_MIX) return;
    constexpr float NAME = 124, PERCENT = 50, ROW = 25;
    ui_kit::text(canvas, "구종 비율", at + Vec2(0, 134), 16, ui_kit::MUTED);
    float y = at.y + 157;
    for (size_t i = 0; i < std::min(MOST_KINDS, _info.pitch_mix.size()); ++i, y += ROW) {
        const PitcherIntro::Mix& kind = _info.pitch_mix[i];
        ui_kit::text(canvas, kind.name, {at.x, y + 6}, 17, ui_kit::WHITE);
        const float full = room - NAME - PERCENT, part = std::max(10.0f, full * float(kind.percent / 100));
        ui_kit::rounded(canvas, {at.x + NAME, y - 5, full, 10}, ui_kit::white(0.1f), 5);
        ui_kit::rounded(canvas, {at.x + NAME, y - 5, part, 10}, i == 0 ? ui_kit::ACCENT : ui_kit::MUTED, 5);
        ui_kit::text(canvas, format("%d%%", int(std::lround(kind.percent))), {at.x + room, y + 6}, 17, ui_kit::WHITE,
                     Align::end);
    }
}
