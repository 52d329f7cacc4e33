// A screen of play under fingers, mouse and keys, as the system sends them.
#include <gtest/gtest.h>

#include "engine/os/device.h"
#include "engine/scene/tree.h"
#include "engine/ui/ui.h"
#include "engine/visual/view.h"
#include "scripts/platform/play_screen.h"

using namespace engine;

namespace {

// Catches, throws, asks for the ball; writes down what is done to it.
class Field : public PlayScreen {
public:
    // The log gets one character for each event: "?" ask, "t" toss, "c" catch, "T" throw, "." a
    // hold let go, "x" a hold taken away. Ask and toss report a finished press, while catch and
    // throw report the down and the up separately.
    Field() : PlayScreen("Field") {
        view_pad = &make<DragPad>("View");
        stick = &make<MoveStick>("Stick");
        ask = &add_button("공 요청", "pill");
        toss = &add_button("토스", "pill");
        catches = &add_button("포구", "hero");
        throws = &add_button("송구", "hero");
        ask->pressed.connect(*this, [this] { log += "?"; });
        toss->pressed.connect(*this, [this] { log += "t"; });
        for (const auto& [button, sign] : {std::pair(catches, 'c'), {throws, 'T'}}) {
            // Returning false refuses the hold: the button is then neither held nor shown as
            // pressed, and no up follows.
            button->down = [this, sign] {
                if (refuses) return false;
                log += sign;
                return true;
            };
            button->drag = [this](const Touch& touch) { looked += touch.by; };
            button->up = [this](const Touch& touch) { log += touch.cancelled ? "x" : "."; };
        }
        view_pad->moved.connect(*this, [this](const Touch& touch) { looked += touch.by; });
        stick->tapped_twice = [this](const Vec2& way) {
            log += std::abs(way.x) > std::abs(way.y) ? ">" : "^";
            return true;
        };
        // Of the buttons listed for a key, the first that can be pressed gets it. With both throw
        // and toss on show the throw key throws, and with only toss on show it tosses.
        key_rules = {{GameKey::throw_ball, {throws, toss}}, {GameKey::catch_ball, {catches}}, {GameKey::ask, {ask}}};
        left_click = {throws, catches};
    }
    // Catch and throw depend on the same flag, so just one of them shows at a time. Ask stays
    // visible and is only disabled. A test that changes a flag runs frame() before it relies on
    // the new state.
    void refresh() override {
        ask->show({.shown = true, .enabled = can_ask});
        toss->show({.shown = can_toss});
        catches->show({.shown = !has_ball});
        throws->show({.shown = has_ball});
    }
    void place_all() override {
        view_pad->set_rect(whole_view());
        stick->set_rect({0, 288, 688, size().y - 288});
        stick->rest = {190, size().y - 200};
        const Vec2 corner = size();
        // Both buttons get the same place, so a thumb finds the throw where the catch was. The
        // centre lies 256 - 98 = 158 from the right edge, a number that the notch test uses again.
        for (PlayButton* button : {catches, throws}) button->put({corner.x - 256, corner.y - 250, 196, 196}, 34);
        ask->put({corner.x - 160, corner.y - 362, 120, 46}, 18);
        toss->put({corner.x - 400, corner.y - 100, 120, 46}, 18);
    }
    bool may_capture() const override { return first_person; }
    using PlayScreen::view_pad;

    MoveStick* stick;
    PlayButton *ask, *toss, *catches, *throws;
    bool has_ball = false, can_ask = true, can_toss = false, refuses = false, first_person = false;
    std::string log;
    Vec2 looked{0.0f};
};

struct Screen : testing::Test {
    // Members are ready before this body runs, so the field already exists. The first frame lays
    // it out, and without that middle() would have no rectangles to work from.
    Screen() {
        device().capture_mouse = [this](bool on) { mouse_caught = on; };
        frame();
    }
    // The capture hook points into this fixture, so it is removed here, before the members are
    // destroyed. The clock is global as well and goes back to system time.
    ~Screen() override {
        device() = {};
        clocks::use_system_time();
    }
    void frame() {
        tree.physics_tick(1.0 / 60);
        tree.frame(1.0 / 60);
        tree.drawn();
    }
    static void at(double seconds) { clocks::set_test_time(seconds, seconds); }
    bool send(InputEvent event) {
        tree.send(event);
        return event.handled;
    }
    bool touch(int finger, Vec2 point, bool down, bool cancelled = false) {
        return send(InputEvent::touch(finger, point, down, cancelled));
    }
    void drag(int finger, Vec2 from, Vec2 to) { send(InputEvent::drag(finger, to, to - from)); }
    void tap(int finger, Vec2 point) {
        touch(finger, point, true);
        touch(finger, point, false);
    }
    // Reading also empties the log, so each check sees only what happened since the one before.
    std::string log() { return std::exchange(field.log, {}); }
    static Vec2 middle(const Control* control) { return control->global_rect().centre(); }

    Tree tree;
    Field& field = tree.root().make<CanvasLayer>("Layer", 1).add(std::make_unique<Field>());
    bool mouse_caught = false;
};
// Right of the stick's area, which ends at x 688, and above it, since it begins at y 288. No
// button lies here either, so a touch goes to the view pad.
constexpr Vec2 OPEN(800, 200);

}  // namespace

TEST_F(Screen, Runs_three_fingers_at_once_and_each_keeps_what_it_holds) {
    const Vec2 hand = middle(field.catches), stick = middle(field.stick);
    // The stick's full reach is 104, so a lean of 52 reads as 0.5.
    touch(0, field.stick->rest + Vec2(52, 0), true);
    EXPECT_EQ(field.stick->value(), Vec2(0.5f, 0));
    touch(1, hand, true);
    touch(2, OPEN, true);
    touch(3, hand + 5.0f, true);  // a second thumb on the same button
    drag(3, hand, hand + 20.0f);
    touch(3, hand, false);
    EXPECT_EQ(log(), "c");
    drag(2, OPEN, OPEN + Vec2(30, 0));
    drag(1, hand, stick);         // the thumb that catches also turns the view, wherever it goes
    // The sum of what fingers 2 and 1 moved. The 20 units of finger 3 are missing because the
    // button already belonged to finger 1.
    EXPECT_EQ(field.looked, Vec2(30, 0) + stick - hand);
    touch(1, stick, false);
    EXPECT_EQ(log(), ".");
    EXPECT_EQ(field.stick->value(), Vec2(0.5f, 0));
    touch(0, stick, false);
    EXPECT_EQ(field.stick->value(), Vec2(0.0f));
}

TEST_F(Screen, A_tap_counts_only_where_it_ends_on_the_button) {
    const Vec2 ask = middle(field.ask);
    touch(0, ask, true);
    drag(0, ask, OPEN);
    EXPECT_FALSE(field.ask->shows_pressed());
    touch(0, OPEN, false);
    touch(0, ask, true);
    touch(0, ask, false, true);
    EXPECT_EQ(log(), "") << "slid off, taken away";
    // Sliding off does not end the press: a finger that comes back before it lifts still counts.
    touch(0, ask, true);
    drag(0, ask, OPEN);
    drag(0, OPEN, ask);
    touch(0, ask, false);
    EXPECT_EQ(log(), "?");
    touch(0, ask, true);
    // Disabled between press and release, and below hidden between the two. In both cases the
    // release falls on the button's place and yet must not count.
    field.can_ask = false;  // while it is held
    frame();
    touch(0, ask, false);
    field.can_ask = true;
    frame();
    touch(0, ask, true);
    field.ask->set_visible(false);
    touch(0, ask, false);
    EXPECT_EQ(log(), "");
}

TEST_F(Screen, What_cannot_be_pressed_is_not_there_for_a_finger) {
    field.can_ask = false;
    frame();
    touch(0, middle(field.ask), true);
    drag(0, {0, 0}, {7, 0});
    EXPECT_EQ(field.looked, Vec2(7, 0)) << "it turns the view instead";
    const Rect hand = field.catches->global_rect();
    // The button is a circle of radius 98 in a square of 196. This point is 88 from the centre
    // both ways, about 124 in all, so it misses although it is inside the rectangle.
    touch(1, hand.position + 10.0f, true);  // beside the circle
    field.refuses = true;
    touch(2, hand.centre(), true);
    EXPECT_FALSE(field.catches->held() || field.catches->shows_pressed());
    touch(2, hand.centre(), false);
    EXPECT_EQ(log(), "");
}

TEST_F(Screen, A_hold_outlives_the_button_that_another_takes_the_place_of) {
    const Vec2 hand = middle(field.catches);
    touch(0, hand, true);
    // The catch button is hidden under a finger that still holds it. The hold goes on turning the
    // view and gets its own up, while a second finger can already press the throw at the same
    // spot. A tap button such as ask differs: hidden while held, it reports nothing.
    field.has_ball = true;  // caught: the throw's button shows there
    frame();
    drag(0, hand, hand + 3.0f);
    EXPECT_EQ(field.looked, Vec2(3.0f));
    touch(1, hand, true);
    touch(0, hand, false);
    EXPECT_EQ(log(), "cT.");
    EXPECT_TRUE(field.throws->held());
    touch(1, hand, false, true);
    EXPECT_EQ(log(), "x");
}

TEST_F(Screen, Keys_press_what_shows) {
    const auto key = [&](Key which, bool down) { return send(InputEvent::key_press(which, down)); };
    EXPECT_FALSE(key(Key::f, true)) << "nothing to throw: the key is for somebody else";
    EXPECT_FALSE(key(Key::f, false));
    field.can_toss = true;
    frame();
    key(Key::f, true);
    key(Key::f, false);
    EXPECT_EQ(log(), "t");
    key(Key::e, true);
    // The third argument marks a repeat of a key that is already down, and it must not log a
    // second "c".
    send(InputEvent::key_press(Key::e, true, true));
    send(InputEvent::motion(OPEN, {4, 0}));
    EXPECT_EQ(field.looked, Vec2(4, 0)) << "the mouse goes with the held key";
    field.has_ball = true;
    frame();
    key(Key::f, true);
    key(Key::e, false);
    key(Key::f, false);
    key(Key::r, true);
    // In order: E catches, F throws while E is still held, each release gives a dot, and R asks on
    // its way down, without waiting for the release as a finger's tap does.
    EXPECT_EQ(log(), "cT..?");
    device().build = Device::Build::android;
    key(Key::f, true);
    EXPECT_EQ(log(), "");
}

TEST_F(Screen, A_key_is_the_one_that_the_table_says) {
    // The table is global, so a copy is kept and put back at the end, because the other tests
    // count on the usual keys.
    const auto table = game_keys::table;
    // With E on both ask and catch, the button that can be pressed decides. Once the ball is held
    // the catch button is hidden, and E reaches ask.
    game_keys::table[size_t(GameKey::ask)].key = Key::e;  // which catches, too, while it can
    game_keys::table[size_t(GameKey::throw_ball)].key = Key::h;
    field.can_toss = true;
    frame();
    EXPECT_FALSE(send(InputEvent::key_press(Key::f)));
    EXPECT_TRUE(send(InputEvent::key_press(Key::h)));
    field.has_ball = true;
    frame();
    EXPECT_TRUE(send(InputEvent::key_press(Key::e)));
    EXPECT_EQ(log(), "t?");
    game_keys::table = table;
}

TEST_F(Screen, Letting_go_of_all_ends_every_hold_once) {
    const Vec2 hand = middle(field.catches);
    // Three ways to end everything: a direct call, the loss of focus and hiding the field. Each
    // must log a single "x" for the catch, whether a finger or a key holds it.
    const std::function<void()> ends[] = {[&] { field.release_all(); },
                                          [&] { tree.focus_lost.emit(); },
                                          [&] {
                                              field.set_visible(false);
                                              frame();
                                              field.set_visible(true);
                                              frame();
                                          }};
    for (const auto& end : ends) {
        touch(0, field.stick->rest + Vec2(50, 0), true);
        touch(1, hand, true);
        touch(2, OPEN, true);
        end();
        EXPECT_EQ(log(), "cx");
        EXPECT_EQ(field.stick->value(), Vec2(0.0f));
        EXPECT_FALSE(field.view_pad->held());
        // These fingers lost their holds above, so lifting them must add nothing. The next log
        // check would show it if they did.
        for (const int finger : {0, 1, 2}) touch(finger, hand, false);
        send(InputEvent::key_press(Key::e, true));
        end();
        EXPECT_EQ(log(), "cx");
        send(InputEvent::key_press(Key::e, false));
        send(InputEvent::key_press(Key::e, true));
        send(InputEvent::key_press(Key::e, false));
        EXPECT_EQ(log(), "c.") << "the next press works";
    }
    touch(1, hand, true);
    touch(2, OPEN, true);
    // With true, the view pad keeps its finger while the other holds end, so the drag below still
    // counts.
    field.release_all(true);
    drag(2, OPEN, OPEN + 5.0f);
    EXPECT_EQ(field.looked, Vec2(5.0f)) << "the view goes on turning";
}

TEST_F(Screen, A_pause_of_everything_takes_a_hold_away) {
    // The pause takes the hold away instead of completing it: a normal lift would have logged "c."
    // here.
    touch(0, middle(field.catches), true);
    tree.paused = true;
    touch(0, middle(field.catches), false);
    EXPECT_EQ(log(), "cx");
}

TEST_F(Screen, The_mouse_is_caught_by_a_click_beside_the_buttons_and_comes_back) {
    const auto click = [&](Vec2 point, bool down) { send(InputEvent::mouse(MouseButton::left, point, down)); };
    click(OPEN, true);
    click(OPEN, false);
    EXPECT_FALSE(mouse_caught);
    field.first_person = true;
    click(middle(field.ask), true);
    click(middle(field.ask), false);
    EXPECT_EQ(log(), "?");
    EXPECT_FALSE(mouse_caught);
    // The stick does not keep a mouse click for itself, so this one captures the pointer. The
    // capturing click is used up by that and does not also catch, hence the empty log.
    click(field.stick->rest, true);
    click(field.stick->rest, false);
    EXPECT_TRUE(mouse_caught);
    EXPECT_EQ(log(), "");
    field.looked = {};
    send(InputEvent::motion(OPEN, {10, -4}));
    EXPECT_EQ(field.looked, Vec2(10, -4));
    // While the mouse is captured, a click goes to the first button of left_click that can be
    // pressed, wherever the pointer is. The point is over ask, yet the catch answers.
    click(middle(field.ask), true);  // where the hidden arrow may lie means nothing
    EXPECT_EQ(log(), "c");

    field.first_person = false;      // a pause, the bench
    frame();
    EXPECT_FALSE(mouse_caught);
    EXPECT_EQ(log(), "x");
    click(OPEN, false);
    // The capture comes back by itself, without a new click, because the screen gave it up and not
    // the player. The same holds after focus returns.
    field.first_person = true;
    frame();
    EXPECT_TRUE(mouse_caught);

    tree.focus_lost.emit();
    device().focused = false;
    frame();
    EXPECT_FALSE(mouse_caught);
    device().focused = true;
    frame();
    EXPECT_TRUE(mouse_caught);
    EXPECT_FALSE(send(InputEvent::key_press(Key::escape))) << "it also goes on to pause the game";
    EXPECT_FALSE(mouse_caught);
    field.first_person = false;
    frame();
    EXPECT_FALSE(mouse_caught);
    field.first_person = true;
    frame();
    EXPECT_TRUE(mouse_caught) << "he goes on where he was";

    field.escape_only_frees = true;
    EXPECT_TRUE(send(InputEvent::key_press(Key::escape)));
    frame();
    EXPECT_FALSE(mouse_caught) << "he wants his pointer";
}

TEST_F(Screen, What_a_captured_mouse_cannot_press_steps_back_and_keeps_the_strength_that_was_chosen) {
    field.catches->set_opacity(0.6f);
    frame();
    EXPECT_FLOAT_EQ(field.catches->opacity(), 0.6f);
    field.first_person = true;
    send(InputEvent::mouse(MouseButton::left, OPEN, true));
    // Several frames show that the dimming does not pile up: 0.6 / 3 = 0.2 stays 0.2, where a
    // third taken in every frame would leave about 0.02.
    for (int i = 0; i < 3; ++i) frame();
    EXPECT_FLOAT_EQ(field.catches->opacity(), 0.2f);
    EXPECT_FLOAT_EQ(field.stick->opacity(), 1.0f / 3);
    // Set while dimmed, this is taken as the new chosen strength: a third of it, 0.3, shows now
    // and the full 0.9 once the capture ends.
    field.catches->set_opacity(0.9f);  // the window got another size
    frame();
    EXPECT_FLOAT_EQ(field.catches->opacity(), 0.3f);
    field.first_person = false;
    frame();
    EXPECT_FLOAT_EQ(field.catches->opacity(), 0.9f);
    EXPECT_FLOAT_EQ(field.stick->opacity(), 1);
}

TEST_F(Screen, Two_flicks_of_the_stick_in_one_direction_are_told) {
    struct Flick {
        Vec2 way;
        double begins, ends;
        bool cancelled = false;
    };
    // The first case is told: its second flick lasts 0.15 s and ends 0.3 s after the first ended.
    // At 0.33 s it is too late, and one that lasts 0.25 s is a push. A lean of 60 out of 104 is
    // enough, 30 is not.
    const std::pair<std::vector<Flick>, const char*> cases[] = {
        {{{{60, 0}, 0, 0.1}, {{60, 10}, 0.25, 0.4}}, ">"},
        {{{{60, 0}, 0, 0.1}, {{60, 10}, 0.25, 0.43}}, ""},                       // too late
        {{{{60, 0}, 0, 0.1}, {{60, 10}, 0.15, 0.4}}, ""},                        // a push, no flick
        {{{{60, 0}, 0, 0.1}, {{0, -60}, 0.2, 0.3}, {{5, -60}, 0.4, 0.5}}, "^"},  // the second pair
        {{{{60, 0}, 0, 0.1}, {{60, 0}, 0.2, 0.3, true}}, ""},
        {{{{30, 0}, 0, 0.1}, {{30, 0}, 0.2, 0.3}}, ""}};                         // hardly leant
    // Each case starts 10 s after the one before, so its first flick cannot pair with the last
    // flick of another case.
    double start = 10;
    for (const auto& [flicks, told] : cases) {
        for (const Flick& flick : flicks) {
            const Vec2 from = field.stick->rest;
            at(start + flick.begins);
            touch(0, from, true);
            drag(0, from, from + flick.way);
            at(start + flick.ends);
            touch(0, from + flick.way, false, flick.cancelled);
        }
        EXPECT_EQ(log(), told) << "case " << start / 10;
        start += 10;
    }
}

TEST_F(Screen, The_stick_stays_at_its_rest_for_a_near_thumb_and_comes_to_a_far_one) {
    const Vec2 rest = field.stick->rest, far = rest + Vec2(208, 0);
    // At 1.2 times the reach the middle stays put and the value is cut to length 1. At 208, twice
    // the reach, the middle jumps to the thumb, so the value starts at zero.
    touch(0, rest + Vec2(0, -1.2f * 104), true);
    EXPECT_EQ(field.stick->middle(), rest);
    EXPECT_EQ(field.stick->value(), Vec2(0, -1));
    touch(0, rest, false);
    touch(0, far, true);
    EXPECT_EQ(field.stick->middle(), far);
    EXPECT_EQ(field.stick->value(), Vec2(0.0f));
    touch(0, far, false);
}

TEST_F(Screen, Counts_in_its_own_units_beside_the_notch) {
    device().build = Device::Build::android;
    device().safe_area = {100, 0, 2300, 1080};
    tree.window_size = {2400, 1080};
    tree.view_size = {2400, 1080};
    // No frame() follows, so the sizes must be right from this signal on. A view 1080 high counts
    // as 900 units, which makes one unit 1.2 and the safe width 2300 / 1.2, about 1917.
    tree.view_resized.emit();
    EXPECT_NEAR(field.size().x, 2300 / 1.2, 0.01);
    EXPECT_NEAR(field.size().y, 900, 0.01);
    EXPECT_FLOAT_EQ(field.pixel(), 1 / 1.2f);
    device().fineness = 3;
    EXPECT_FLOAT_EQ(field.pixel(), 3 / 1.2f);
    const Rect whole = field.whole_view();
    // The whole view reaches beyond the safe part, whose left edge is the field's zero: it starts
    // at -100 / 1.2, about -83, and is 2400 / 1.2 = 2000 wide.
    EXPECT_NEAR(whole.position.x, -100 / 1.2, 0.01);
    EXPECT_NEAR(whole.size.x, 2000, 0.01);
    const Vec2 hand = middle(field.catches);
    EXPECT_NEAR(hand.x, 2400 - 158 * 1.2, 0.01);
    tap(0, hand);
    EXPECT_EQ(log(), "c.");
    // At x 50 this is left of the safe part, which begins at 100, but the view pad covers the
    // whole view. The 12 that follow count as 12, not as 12 / 1.2 = 10.
    touch(0, {50, 300}, true);  // beside the safe part
    drag(0, {50, 300}, {62, 300});
    EXPECT_NEAR(field.looked.x, 12, 0.001) << "eyes turn by the view's units";
}
