// Takes a new player's course as a person does, on what he sees of it: by fingers, or by mouse and keys.
#pragma once

#include <map>
#include <optional>

#include "engine/scene/tree.h"
#include "scripts/ball/bags.h"
#include "scripts/ball/pitch_physics.h"
#include "scripts/characters/fp_runner.h"
#include "scripts/hud/onboarding_drills.h"
#include "scripts/practice/batting_hud.h"
#include "scripts/practice/batting_practice.h"
#include "scripts/practice/catcher_hud.h"
#include "scripts/practice/catching_practice.h"
#include "scripts/practice/field_drill_hud.h"
#include "scripts/runtime/stadium.h"
#include "support/drill_player.h"

// Two thumbs and a finger, or the mouse and a keyboard.
class CourseHands {
public:
    // Remembers which fingers, keys and mouse button are down, so that rest() can lift them all.
    CourseHands(engine::Tree& tree, bool keys) : _tree(tree), _keys(keys) {}

    // Not entered in _fingers, so PRESS should be up before: go_on() and run_again() call rest()
    // first.
    void tap(const engine::Control& button) {
        const engine::Vec2 at = button.global_rect().centre();
        for (const bool down : {true, false}) {
            _send(_keys ? InputEvent::mouse(engine::MouseButton::left, at, down) : InputEvent::touch(PRESS, at, down));
        }
    }
    void hold(const PlayButton& button, engine::Key key) {
        if (_keys) _key(key, true);
        else _touch(PRESS, button.global_rect().centre());
    }
    void let_go(engine::Key key) {
        if (_keys) _key(key, false);
        else _lift(PRESS);
    }
    // The way is to the right in x and backwards in y, with length 1 at most for a full lean.
    void walk(const MoveStick& stick, const engine::Vec2& way) {
        using engine::Key;
        if (_keys) {
            constexpr float LEANS = 0.3f;
            // All four keys are set on each call, so a change of direction also lets go of the old
            // ones. {0.5, -1} holds D and W, {0.2, -1} only W.
            _key(Key::d, way.x > LEANS), _key(Key::a, way.x < -LEANS);
            _key(Key::s, way.y > LEANS), _key(Key::w, way.y < -LEANS);
            return;
        }
        const auto& screen = dynamic_cast<const engine::Control&>(*stick.parent());
        // The thumb lands on the stick's rest first and is then dragged out, by the difference
        // between where it should be and where it is. The same way twice gives a drag of zero.
        if (!_fingers.contains(WALK)) _touch(WALK, screen.to_view(stick.rest));
        _drag(WALK, screen.to_view(stick.rest + way * stick.rules.radius) - _fingers[WALK]);
    }
    void drag(const PlayScreen& screen, const engine::Control& pad, const engine::Vec2& by) {
        const engine::Vec2 at = pad.global_rect().centre();
        if (!_keys) {
            if (!_fingers.contains(DRAG)) _touch(DRAG, at);
            return _drag(DRAG, by);
        }
        // A mouse that is not captured presses once and stays down; later calls only move it,
        // until rest() lets it go.
        if (!screen.captured() && !std::exchange(_mouse_down, true)) {
            _send(InputEvent::mouse(engine::MouseButton::left, at, true));
        }
        _send(InputEvent::motion(at, by, screen.captured() ? 0 : 1));
    }
    void rest() {
        for (const int finger : {WALK, DRAG, PRESS}) _lift(finger);
        // The map is emptied as it is read, so that the next _key() starts from all keys up.
        for (const auto& [key, held] : std::exchange(_held, {})) {
            if (held) _send(InputEvent::key_press(key, false));
        }
        if (std::exchange(_mouse_down, false)) _send(InputEvent::mouse(engine::MouseButton::left, {0, 0}, false));
    }

private:
    using InputEvent = engine::InputEvent;
    enum { WALK, DRAG, PRESS };
    void _send(InputEvent event) { _tree.send(event); }
    void _key(engine::Key key, bool down) {
        // A key not seen before counts as up: holding it twice sends one press, and letting go of
        // one that is up sends nothing.
        if (std::exchange(_held[key], down) != down) _send(InputEvent::key_press(key, down));
    }
    void _touch(int finger, const engine::Vec2& at) {
        _fingers[finger] = at;
        _send(InputEvent::touch(finger, at, true));
    }
    // The finger's record moves along with the event, so the finger has to be touched down first.
    void _drag(int finger, const engine::Vec2& by) { _send(InputEvent::drag(finger, _fingers[finger] += by, by)); }
    void _lift(int finger) {
        // Taking the entry out tells whether the finger was down; lifting one that is up does
        // nothing.
        const auto down = _fingers.extract(finger);
        if (down) _send(InputEvent::touch(finger, down.mapped(), false));
    }
    engine::Tree& _tree;
    bool _keys, _mouse_down = false;
    std::map<int, engine::Vec2> _fingers;
    std::map<engine::Key, bool> _held;
};

// Of one drill: the next one has another.
class CoursePlayer {
public:
    CoursePlayer(Stadium& stadium, bool keys)
        : _stadium(stadium), _course(*stadium.drill_course), _hands(*stadium.tree(), keys) {}
    bool clumsy = false;  // does it as a beginner might: too early, or not at all

    // Once the drill is passed everything is let go, so no held key or finger runs on into the
    // next one.
    void act() {          // before each step
        if (_course.passed) return _hands.rest();
        switch (_course.stage) {
            case 0:
                // Made at the first step of this stage, since its constructor needs the field
                // practice and its screen to be there.
                if (!_field) _field.emplace(*this);
                return _field->play(!clumsy);
            case 1: return _bat();
            case 2: return _run();
            default: return _catch();
        }
    }
    void go_on() {        // to the next drill
        _hands.rest();
        _hands.tap(*_course.next);
    }
    void run_again() {
        _hands.rest();
        _hands.tap(*_course.again);
    }

private:
    using Key = engine::Key;
    // Throws std::bad_cast when another practice is open, rather than playing the wrong one.
    template <class Practice> Practice& _practice() { return dynamic_cast<Practice&>(*_stadium.practice()); }

    // DrillPlayer decides what to do and when; these overrides turn it into fingers or keys on the
    // drill's screen.
    struct Fielding : DrillPlayer {
        explicit Fielding(CoursePlayer& who)
            : DrillPlayer(*who._stadium.field_practice, *who._stadium.walker, *who._stadium.fungo), hands(who._hands),
              screen(*who._stadium.field_practice->find_first<FieldDrillHud>()) {}
        void play(bool well) {
            catches = well;
            DrillPlayer::act();
        }
        // Reports a press as held in any case; DrillPlayer then lets go of it later by its own
        // rules.
        bool press() override { return hands.hold(*screen.main, Key::e), true; }
        void release() override { hands.let_go(Key::e); }
        void walk(const engine::Vec2& way) override { hands.walk(*screen.find_first<MoveStick>(), way); }
        void look(const engine::Vec2& by) override { hands.drag(screen, *screen.find_first<DragPad>(), by); }
        CourseHands& hands;
        FieldDrillHud& screen;
    };

    void _bat() {
        constexpr double TOO_EARLY = 0.3, IN_TIME = 0.13;  // s before the ball is there
        const Batting& rig = _practice<BattingPractice>().rig;
        const double left = rig.pitch.arrival_clock - rig.clock;
        // With arrival at 0.45 s, a good player swings once the clock has passed 0.32 s, a clumsy
        // one after 0.15 s.
        const bool now = rig.phase == Batting::Phase::incoming && left < (clumsy ? TOO_EARLY : IN_TIME);
        if (now && !rig.stroke.swung) _hands.hold(*_stadium.practice()->find_first<BattingHud>()->swing, Key::space);
        else _hands.let_go(Key::space);
    }
    void _run() {  // who is clumsy lets go at once
        constexpr float SLIDES = 4;                        // m before the bag
        const FpRunner& runner = *_stadium.find_first<FpRunner>("CourseRunner");
        // He runs towards smaller z: for a bag at z = -20 he is near below -16.
        const bool near = runner.world_position().z < float(BAGS[2].z) + SLIDES;
        _hands.walk(*_course.stick, {0, -1});
        // Pressed on the first near step only. A clumsy runner lets go on the step after; falling
        // back out of reach arms the slide again.
        if (near && !std::exchange(_slides, true)) _hands.hold(*_course.slide, Key::space);
        else if (near && clumsy) _hands.let_go(Key::space);
        if (!near) _slides = false;
    }
    void _catch() {
        const Catching& rig = _practice<CatchingPractice>().rig;
        if (rig.phase != Catching::Phase::incoming) return;
        const engine::Vec3 pocket = rig.body->pocket_world();
        // Where the ball will cross the depth of the pocket, not where it is now. Its x is taken
        // from the body, as the aim is, and its height from the ground.
        const engine::DVec3 ball = pitch_physics::crossing_state(_stadium.batting->ball->state, pocket.z).point;
        engine::Vec2 way = engine::Vec2(ball.x - rig.body->world_position().x, ball.y) - rig.aim;
        if (clumsy) way = {1, 1};
        const CatcherHud& screen = *_stadium.practice()->find_first<CatcherHud>();
        _hands.drag(screen, *screen.find_first<DragPad>(),
                    engine::limit_length(engine::Vec2(way.x, -way.y) * 300.0f, 40));
    }

    Stadium& _stadium;
    OnboardingDrills& _course;
    CourseHands _hands;
    std::optional<Fielding> _field;
    bool _slides = false;
};
