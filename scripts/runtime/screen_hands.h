// Hands that play a match through its screen, as the system tells of fingers, of mouse and keys. What the player wants
// to press and does not find there is counted. For unattended runs.
#pragma once

#include <array>
#include <map>
#include <string>

#include "engine/scene/input_event.h"
#include "scripts/match/player_hands.h"
#include "scripts/platform/play_controls.h"

class BattingHud;
class MatchHud;

class ScreenHands : public PlayerHands {
public:
    ScreenHands(DemoMatch& match, MatchHud& screen, BattingHud& batting)
        : PlayerHands(match), _screen(screen), _batting(batting) {}
    int presses = 0;
    std::map<std::string, int> missing;               // by the button's name: wanted, and not there

protected:
    const PlayButton* find(Button button) const;      // what shows for it
    bool there(Button button);
    void send(engine::InputEvent event) const;
    static engine::Vec2 middle(const engine::Control& control);
    engine::Vec2 open_spot() const;                   // where nothing but the view lies
    MatchHud& _screen;
    BattingHud& _batting;
};

class TouchHands : public ScreenHands {
public:
    using ScreenHands::ScreenHands;
    bool press(Button button) override;
    void let_go(Button button, bool cancelled) override;
    void walk(const engine::Vec2& stick) override;
    void look(const engine::Vec2& drag) override;
    void dive(const engine::Vec2& way) override;
    void push_mitt(const engine::Vec2& drag) override;
    void reach_home(const std::optional<engine::Vec2>& aim) override;
    void call_pitch(int kind, const engine::DVec2& course) override;
    void guess(int kind) override;
    void choose_base(int base) override;

private:
    enum Finger { THUMB, EYES, MITT, HAND, TAP, FIRST_BUTTON };
    void _tap(const engine::Vec2& at);
    void _down(int finger, const engine::Vec2& at);
    void _drag(int finger, const engine::Vec2& to);
    void _up(int finger, bool cancelled = false);
    std::map<int, engine::Vec2> _fingers;             // that are down, and where
};

class KeyHands : public ScreenHands {
public:
    using ScreenHands::ScreenHands;
    bool press(Button button) override;
    void let_go(Button button, bool cancelled) override;
    void walk(const engine::Vec2& stick) override;
    void look(const engine::Vec2& drag) override;
    void dive(const engine::Vec2& way) override;
    void push_mitt(const engine::Vec2& drag) override;
    void reach_home(const std::optional<engine::Vec2>& aim) override;
    void call_pitch(int kind, const engine::DVec2& course) override;
    void guess(int kind) override;
    void choose_base(int base) override;

private:
    void _key(engine::Key key, bool down);
    void _type(engine::Key key, bool shift = false);
    void _click(const engine::Vec2& at);
    void _hold_mouse(const engine::Control* on, const engine::Vec2& at);  // dragging there; none: lets go
    std::array<bool, size_t(engine::Key::count)> _keys{};
    const engine::Control* _mouse_on = nullptr;
};
