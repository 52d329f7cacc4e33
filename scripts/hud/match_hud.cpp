#include "scripts/hud/match_hud.h"

#include "scripts/match/demo_match.h"
#include "scripts/platform/performance_profile.h"

using namespace engine;

MatchHud::MatchHud(DemoMatch* match, const ControlPreferences& preferences, PerformanceProfile* quality)
    : PlayScreen("MatchHud"), _match(match), _preferences(preferences), _quality(quality) {
    if (match) facts = [match] { return match_view(*match); };
    for (const MatchButtonRow& row : match_buttons()) _buttons[size_t(row.button)] = &add_button(row.text, row.look);
}

void MatchHud::frame_step(double dt) {
    PlayScreen::frame_step(dt);
    _last_throw.follow(_view, dt);
}

void MatchHud::refresh() {
    _view = facts();
    _faces = match_faces(_view, _quality ? PerformanceProfile::NAMES[size_t(_quality->level)] : "");
    for (size_t i = 0; i < _buttons.size(); ++i) _buttons[i]->show(_faces.buttons[i]);
}

void MatchHud::place_all() {
    _layout = MatchLayout::make(size(), pixel(), _preferences);
    for (size_t i = 0; i < _buttons.size(); ++i) _buttons[i]->put(_layout.buttons[i].rect, _layout.buttons[i].font);
}

void MatchHud::input(InputEvent& event) { PlayScreen::input(event); }
bool MatchHud::may_capture() const { return false; }

void MatchHud::draw(Canvas& canvas) {
    if (_view.on) match_graphics::paint({canvas, *this, _view, _layout, _faces, _last_throw, {}, captured(), has_keyboard()});
}
