#include "scripts/match/match_controls.h"

#include <cmath>

#include "scripts/match/catcher_role.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/fielder_role.h"
#include "scripts/match/match_pickoff.h"
#include "scripts/platform/control_preferences.h"

using namespace engine;

MatchControls::MatchControls(DemoMatch& match) : throwing(*match.field), _match(match) {}

void MatchControls::advance(double dt) {
    if (UserRole* body = _match.role()) body->move(body->can_walk() ? _stick : Vec2(0.0f));
    if (_home_held && !can_home_control()) end_home_control();
    if (_home_held) _match.role()->reach_home(home_control, true);
    throwing.advance(dt, _match.stage.preferences.values.throw_lock && !_match.pickoff->holds_throw());
    // Where another device throws for him it goes by his look alone.
    if (throwing.from_afar && throwing.manual_throw_base > 0) _match.catcher->turn_to(throwing.aim_state().target, dt);
}

// --- anywhere

void MatchControls::set_move(const Vec2& stick) {
    if (!_match.frozen && std::isfinite(stick.x + stick.y)) _stick = limit_length(stick, 1.0f);
}

void MatchControls::drag_look(const Vec2& delta) {
    UserRole* body = _match.role();
    if (body && !_match.frozen && std::isfinite(delta.x + delta.y))
        body->look(_match.stage.preferences.look_delta(delta));
}

void MatchControls::clear(bool keep_look) {
    end_home_control();
    throwing.cancel();
    _stick = Vec2(0.0f);
    if (UserRole* body = _match.role()) body->clear_input();
    _match.inputs_cleared.emit(keep_look);
}

// --- in the field

void MatchControls::catch_press(CatchKind kind) { _match.fielder->catch_press(kind); }
void MatchControls::catch_release() { _match.fielder->catch_release(); }
void MatchControls::dive(const Vec2& stick) { _match.fielder->dive(stick); }
void MatchControls::slide_catch(const Vec2& stick) { _match.fielder->slide_catch(stick); }
bool MatchControls::can_barehand() const { return _match.fielder->can_barehand(); }
void MatchControls::barehand_begin() { _match.fielder->barehand_begin(); }
bool MatchControls::wall_jump_available() const { return _match.fielder->wall_jump_available(); }

bool MatchControls::can_request_ball() const { return _match.field->throws.can_request_ball(); }
void MatchControls::request_ball() { _match.field->throws.request_ball(); }

bool MatchControls::ball_request_pending() const {
    const FieldPlay& defence = _match.field->play;
    const bool coming = defence.throwing && defence.receiver == _match.user_position && _match.fielder->fields();
    return _match.field->throws.requested() || coming;
}

bool MatchControls::can_call_time() const {
    const bool defends = _match.mode == UserMode::fielding || _match.mode == UserMode::catching;
    return defends && _match.phase == MatchPhase::live && _match.batted() && _match.ordinary() && !_match.coop &&
           _match.user_position != 0 && throwing.can_throw() && !_match.facts.danger() &&
           (_match.play.fair || _match.play.fly_caught);
}

void MatchControls::call_time() {
    if (!can_call_time()) return;
    _match.play.time_called = true;
    _match.say("타임!", 1.0);
}

// --- with the ball

void MatchControls::select_throw_base(int base) { throwing.select_throw_base(base); }
void MatchControls::toggle_throw_base() { throwing.select_throw_base(throwing.throw_base % 4 + 1); }
void MatchControls::throw_begin() {
    if (!_match.pickoff->holds_throw() && throwing.begin()) _tell_host(MatchPartner::Event::throw_begin);
}

bool MatchControls::throw_release() {
    const bool thrown = throwing.release();
    if (thrown) _tell_host(MatchPartner::Event::throw_release);
    return thrown;
}

void MatchControls::throw_cancel() {
    if (throwing.throw_holding) _tell_host(MatchPartner::Event::throw_cancel);
    throwing.cancel();
}
int MatchControls::nearest_toss_base() const { return _match.fielder->nearest_toss_base(); }

void MatchControls::glove_toss_begin() {
    const int base = nearest_toss_base();
    if (base > 0 && throwing.can_throw() && _match.fielder->toss(base)) throwing.begin_toss(base);
}

// --- a close play at home

bool MatchControls::can_home_control() const {
    const UserRole* body = _match.role();
    return _match.phase == MatchPhase::live && !_match.frozen && body && body->can_reach_home();
}

void MatchControls::begin_home_control() {
    if (!can_home_control()) return;
    home_control = {_match.mode == UserMode::running ? 0.65f : 0.0f, 0.8f};
    _home_held = true;
    _match.role()->reach_home(home_control, true);
}

void MatchControls::drag_home_control(const Vec2& delta) {
    if (!can_home_control() || !std::isfinite(delta.x + delta.y)) return;
    home_control = {clamp(home_control.x + delta.x / 110, -1.0f, 1.0f),
                    clamp(home_control.y - delta.y / 140, 0.0f, 1.0f)};
    _home_held = true;
    _match.role()->reach_home(home_control, true);
}

void MatchControls::end_home_control() {
    if (!_home_held) return;
    _home_held = false;
    if (UserRole* body = _match.role()) body->reach_home(home_control, false);
}
