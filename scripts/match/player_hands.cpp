#include "scripts/match/player_hands.h"

#include "scripts/match/demo_match.h"
#include "scripts/match/match_controls.h"
#include "scripts/practice/batting.h"

using engine::Vec2;

bool PlayerHands::press(Button button) {
    MatchControls& controls = *_match.controls;
    switch (button) {
        case Button::catch_ball: controls.catch_press(CatchKind::plain); return true;
        case Button::jump_catch: controls.catch_press(CatchKind::jump); return true;
        case Button::bare_hand: controls.barehand_begin(); return controls.can_barehand();
        case Button::throw_ball: controls.throw_begin(); return controls.throwing.throw_holding;
        case Button::glove_toss: controls.glove_toss_begin(); return controls.throwing.throw_holding;
        case Button::slide: controls.slide_press(); return true;
        case Button::block: controls.block(true); return true;
        case Button::pitch: controls.pitch_begin(); return true;
        case Button::flip_bat: controls.flip_bat(); return true;
        case Button::hold_base: controls.hold_base(); return true;
        case Button::call_time: controls.call_time(); return true;
        case Button::pick_up_ball: controls.recover(); return true;
        case Button::swing: return _match.stage.batting.swing();
        case Button::bunt: return _match.stage.batting.bunt();
        case Button::pick_off_first: controls.pickoff(1); return true;
        case Button::pick_off_second: controls.pickoff(2); return true;
        case Button::pick_off_third: controls.pickoff(3); return true;
        case Button::count: break;
    }
    return false;
}

void PlayerHands::let_go(Button button, bool cancelled) {
    MatchControls& controls = *_match.controls;
    switch (button) {
        case Button::catch_ball:
        case Button::jump_catch:
        case Button::bare_hand: return controls.catch_release();
        case Button::glove_toss:
        case Button::throw_ball: return cancelled ? controls.throw_cancel() : void(controls.throw_release());
        case Button::slide: return controls.slide_release();
        case Button::block: return controls.block(false);
        case Button::pitch: return controls.pitch_release();
        default: return;
    }
}

void PlayerHands::walk(const Vec2& stick) { _match.controls->set_move(stick); }
void PlayerHands::look(const Vec2& drag) { _match.controls->drag_look(drag); }
void PlayerHands::dive(const Vec2& way) { _match.controls->dive(way); }
void PlayerHands::push_mitt(const Vec2& drag) { _match.controls->drag_mitt(drag); }

void PlayerHands::reach_home(const std::optional<Vec2>& aim) {
    MatchControls& controls = *_match.controls;
    if (!aim) return controls.end_home_control();
    const Vec2 now = controls.home_control;
    controls.begin_home_control();
    controls.home_control = now;
    controls.drag_home_control({110 * (aim->x - now.x), -140 * (aim->y - now.y)});
}

void PlayerHands::call_pitch(int kind, const engine::DVec2& course) {
    _match.controls->call_kind(kind);
    _match.controls->call_course(course);
    _match.controls->send_call();
}

void PlayerHands::choose_base(int base) { _match.controls->select_throw_base(base); }
void PlayerHands::guess(int kind) { _match.stage.batting.set_guess_kind(kind); }
void PlayerHands::choose_strength(double strength) { _match.stage.batting.set_swing_strength(strength); }
