#include "scripts/practice/skill_practice.h"

#include "engine/os/device.h"
#include "engine/scene/tree.h"
#include "scripts/platform/play_screen.h"

using namespace engine;

static constexpr int STEPPED = 65;                    // after the fielder's own body, before the ball
static constexpr int SCREEN = 3;                      // layer

SkillPractice::SkillPractice(std::string node_name) : Node3D(std::move(node_name)) { visible = false; }

void SkillPractice::on_enter_tree() {
    set_physics_priority(STEPPED);
    tree()->focus_lost.connect(*this, [this] { _update(); });
    tree()->focus_gained.connect(*this, [this] { _update(); });
}

void SkillPractice::_add_screen(std::unique_ptr<PlayScreen> screen) {
    _screens.push_back(&make<CanvasLayer>("Screen", SCREEN).add(std::move(screen)));
    _screens.back()->escape_only_frees = true;
}

void SkillPractice::leave_room_above(float share) {
    for (PlayScreen* screen : _screens) screen->leave_room_above(share);
}

void SkillPractice::leave_mouse(bool on) {
    for (PlayScreen* screen : _screens) screen->leaves_mouse = on;
}

void SkillPractice::enter() {
    if (_active) return;
    _active = visible = true;
    _paused = _frozen = false;
    open();
    set_physics_steps(true);
    set_input(true);
    _update();
}

void SkillPractice::leave() {
    if (!_active) return;
    for (PlayScreen* screen : _screens) screen->release_all();
    set_physics_steps(false);
    set_input(false);
    close();
    _active = visible = _paused = _frozen = false;
}

void SkillPractice::pause(bool on) {
    _paused = on && _active;
    _update();
}

void SkillPractice::_update() {
    const bool stands = _active && (_paused || !device().focused);
    if (std::exchange(_frozen, stands) == stands || !_active) return;
    for (PlayScreen* screen : _screens) screen->release_all();
    freeze(stands);
}

void SkillPractice::physics_step(double dt) {
    if (_active && !_frozen) advance(dt);
}

void SkillPractice::input(InputEvent& event) {
    if (!escape_leaves || event.kind != InputEvent::Kind::key || event.key != Key::escape || !event.pressed ||
        event.repeat)
        return;
    event.handled = true;
    exit_requested.emit();
}
