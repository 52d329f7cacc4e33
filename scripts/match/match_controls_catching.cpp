// A person's hands behind the plate.
#include "scripts/match/catcher_role.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/match_controls.h"

using namespace engine;

bool MatchControls::_catches() const { return _match.mode == UserMode::catching && !_match.frozen; }

void MatchControls::mitt_stick(const Vec2& stick) {
    if (_catches() && std::isfinite(stick.x + stick.y)) _match.catcher->mitt_stick(stick);
}

void MatchControls::drag_mitt(const Vec2& delta) {
    if (_catches() && std::isfinite(delta.x + delta.y)) _match.catcher->drag_mitt(delta);
}

void MatchControls::block(bool pressed) {
    if (_match.mode == UserMode::catching) _match.catcher->block(pressed && !_match.frozen);
}

void MatchControls::recover() {
    if (!_catches()) return;
    if (_match.coop && !_match.coop->is_host()) _tell_host(MatchPartner::Event::recover);
    else _match.catcher->recover();
}

void MatchControls::_tell_host(MatchPartner::Event event) {
    if (_match.coop && !_match.coop->is_host()) _match.coop->event(event);
}
