#include "scripts/hud/match_hud.h"

#include "scripts/hud/call_card.h"
#include "scripts/hud/pitch_wheel.h"
#include "scripts/match/demo_match.h"
#include "scripts/match/match_controls.h"
#include "scripts/match/play_replay.h"
#include "scripts/platform/game_ui.h"
#include "scripts/platform/performance_profile.h"
#include "scripts/platform/ui_kit.h"

using namespace engine;
using enum MatchButton;

MatchHud::MatchHud(DemoMatch* match, const ControlPreferences& preferences, PerformanceProfile* quality)
    : PlayScreen("MatchHud"), _match(match), _preferences(preferences), _quality(quality) {
    if (match) facts = [match] { return match_view(*match); };
    _make_pads();
    _make_buttons();
    _make_cards();
    _set_keys();
}

void MatchHud::on_enter_tree() {
    PlayScreen::on_enter_tree();
    if (_match) _match->inputs_cleared.connect(*this, [this](bool keep_look) { release_all(keep_look); });
}

// --- what stands on it

void MatchHud::_make_pads() {
    view_pad = &make<DragPad>("View");
    view_pad->wants = [this](const Touch&) { return !_view.paused; };
    view_pad->moved.connect(*this, [this](const Touch& touch) { _look(touch); });

    _aim = &make<PitchAim>("Aim");
    _aim->aimed.connect(*this, [this](const DVec2& course) {
        if (MatchControls* controls = _controls()) controls->pitch_aim(course);
    });

    _mitt = &make<DragPad>("Mitt");
    _mitt->began.connect(*this, [this](const Touch& touch) { _lead_mitt(touch); });
    _mitt->moved.connect(*this, [this](const Touch& touch) { _lead_mitt(touch); });
    _mitt->ended.connect(*this, [this](const Touch&) {
        _mitt_at = Vec2(0.0f);
        if (MatchControls* controls = _controls()) controls->mitt_stick(_mitt_at);
    });

    _stick = &make<MoveStick>("Stick");
    _stick->moved.connect(*this, [this](const Vec2& way) {
        if (MatchControls* controls = _controls()) controls->set_move(way);
    });
    _stick->tapped_twice = [this](const Vec2& way) { return _dive(way); };
}

void MatchHud::_make_buttons() {
    for (const MatchButtonRow& row : match_buttons()) {
        PlayButton& made = add_button(row.text, row.look);
        _buttons[size_t(row.button)] = &made;
        _wire(made, row);
    }
    game_ui::skin(_at(resume_match), "primary");
    for (const MatchButton quiet : {watch_replay, leave_match, next_quality}) game_ui::skin(_at(quiet), "row");

    PlayButton& ask = _at(ask_for_ball);
    ask.set_box(ControlState::normal, ui_kit::panel(ui_kit::ACCENT, 14, ui_kit::rgb(0xffffff)));
    ask.set_box(ControlState::disabled, ui_kit::panel(ui_kit::rgb(0x14301f), 14, ui_kit::rgb(0x8494aa)));
    ask.set_text_color(ControlState::normal, ui_kit::rgb(0xffffff));
    ask.set_text_color(ControlState::disabled, ui_kit::rgb(0xc8d0dc));

    _at(next_quality).pressed.connect(*this, [this] {
        if (_quality) _quality->next_quality();
    });
    PlayButton& kind = _at(pitch_kind);
    kind.down = [this] { return _open_wheel(); };
    kind.drag = [this](const Touch& touch) { _wheel->follow(touch.at); };
    kind.up = [this](const Touch& touch) { _wheel->lift(touch.at, touch.cancelled); };
}

void MatchHud::_wire(PlayButton& made, const MatchButtonRow& row) {
    if (row.tap) {
        made.pressed.connect(*this, [this, &row] {
            if (_controls()) row.tap(*_match, _way());
        });
    }
    if (!row.down) return;
    made.down = [this, &row] {
        const bool hindered = row.not_with != MatchButton::count && _at(row.not_with).held();
        return _controls() && !_match->frozen && !hindered && row.down(*_match);
    };
    made.up = [this, &row](const Touch& touch) {
        if (_controls()) row.up(*_match, touch.cancelled);
    };
    if (row.turns_view) made.drag = [this](const Touch& touch) { _look(touch); };
    if (row.button == reach_home) made.drag = [this](const Touch& touch) { _reach(touch); };
}

void MatchHud::_make_cards() {
    _call = &add(std::make_unique<CallCard>());
    _call->course_chosen.connect(*this, [this](const DVec2& course) {
        if (MatchControls* controls = _controls()) controls->call_course(course);
    });
    _call->kind_chosen.connect(*this, [this](int kind) {
        if (MatchControls* controls = _controls()) controls->call_kind(kind);
    });
    _call->sent.connect(*this, [this] {
        if (MatchControls* controls = _controls()) controls->send_call();
    });
    _wheel = &add(std::make_unique<PitchWheel>());
    _wheel->chosen.connect(*this, [this](int kind) {
        if (MatchControls* controls = _controls()) controls->select_pitch(kind);
    });
}

void MatchHud::_set_keys() {
    const auto rule = [this](GameKey key, std::initializer_list<MatchButton> buttons) {
        KeyRule made{key, {}};
        for (const MatchButton button : buttons) made.buttons.push_back(&_at(button));
        key_rules.push_back(std::move(made));
    };
    rule(GameKey::catch_ball, {catch_ball, throw_ball});
    rule(GameKey::act, {resume_match, jump_catch, pitch, block, fast_forward});
    rule(GameKey::throw_ball, {throw_ball, glove_toss});
    rule(GameKey::slide, {slide_to_base, reach_home, slide_catch});
    rule(GameKey::by_hand, {bare_hand, pick_up_ball});
    rule(GameKey::toss, {glove_toss});
    rule(GameKey::dive, {dive});
    rule(GameKey::ask, {ask_for_ball});
    rule(GameKey::call_time, {call_time});
    rule(GameKey::hold_base, {hold_base});
    rule(GameKey::full_effort, {full_effort});
    rule(GameKey::go_on, {resume_match, fast_forward});
    left_click = {&_at(throw_ball), &_at(glove_toss), &_at(catch_ball), &_at(slide_to_base), &_at(reach_home)};
    right_click = {&_at(dive), &_at(slide_to_base), &_at(reach_home)};
}

// --- each frame

void MatchHud::frame_step(double dt) {
    if (_match) set_visible(_match->active && !_match->stage.replay.playing && !_match->presenting());
    PlayScreen::frame_step(dt);
    _last_throw.follow(_view, dt);
    _captions.follow(_view);
}

void MatchHud::refresh() {
    const UserMode before = _view.mode;
    auto teams = std::move(_view.teams);
    _view = facts();
    if (_view.phase == MatchPhase::finished) _view.teams = std::move(teams);  // the league has gone on to the next
    if (_view.mode != before) _follow_mode(before);
    _faces = match_faces(_view, _quality ? PerformanceProfile::NAMES[size_t(_quality->level)] : "");
    for (size_t i = 0; i < _buttons.size(); ++i) _buttons[i]->show(_faces.buttons[i]);
    for (const MatchButton moved : {ask_for_ball, call_time, throw_ball, reach_home}) _put(moved);

    const bool pitches = _view.mode == UserMode::pitching, catches = _view.mode == UserMode::catching;
    const bool waits = _view.phase == MatchPhase::ready || _view.phase == MatchPhase::pitch;
    _stick->set_visible(_view.can_walk);
    _stick->caption = pitches ? "이동" : catches && waits ? "유도 자세" : "";
    _mitt->set_visible(catches && !_view.plays_ball && !_view.duel && !_view.paused);
    _call->show(_view);
    if (!pitches || _view.paused || _view.phase != MatchPhase::ready) _wheel->close();
    _aim->set_visible(pitches && !_view.paused && !_wheel->is_open());
    _aim->show(_view.pitcher);
    _walk_by_keys();
}

// Fielder and runner read these keys themselves.
void MatchHud::_walk_by_keys() {
    const bool reads =
        _view.mode == UserMode::catching || _view.mode == UserMode::pitching || _view.mode == UserMode::bench;
    const Vec2 keys = reads && _view.can_walk && has_keyboard() ? key_direction() : Vec2(0.0f);
    if (keys == _keys) return;
    _keys = keys;
    if (MatchControls* controls = _controls(); controls && !_stick->held()) controls->set_move(keys);
}

// Who fields goes on with what he holds; in any other role only his eyes do.
void MatchHud::_follow_mode(UserMode before) {
    const auto fields = [](UserMode mode) {
        return mode == UserMode::pitching || mode == UserMode::fielding || mode == UserMode::catching;
    };
    if (!fields(before) || !fields(_view.mode)) release_all(true);
}

void MatchHud::place_all() {
    const Rect whole = whole_view();
    _layout = MatchLayout::make(size(), pixel(), _preferences);
    for (size_t i = 0; i < _buttons.size(); ++i) _put(MatchButton(i));
    view_pad->set_rect(whole);
    _wheel->set_rect(whole);
    _aim->set_rect({{0, 0}, size()});
    _mitt->set_rect(_layout.mitt);
    _call->fit(_layout.call_card, _at(block).rect().position.y - _layout.call_card.y);
    const float top = 0.32f * whole.size.y;
    _stick->set_rect({whole.position.x, whole.position.y + top, 0.43f * whole.size.x, whole.size.y - top});
    _stick->rest = _layout.stick;
    _stick->rules.radius = _layout.stick_radius;
    _stick->rules.reach = 1.4f * _layout.stick_radius;
}

void MatchHud::_put(MatchButton which) {
    const MatchLayout::Place& place = _layout.of(which, _view);
    PlayButton& made = _at(which);
    if (made.rect() == place.rect && made.opacity() == place.opacity) return;
    made.put(place.rect, place.font);
    made.set_opacity(place.opacity);
}

void MatchHud::draw(Canvas& canvas) {
    if (!_view.on) return;
    match_graphics::paint({canvas, *this, _view, _layout, _faces, _last_throw, _mitt_at, captured(), has_keyboard(),
                           _captions.high});
}
