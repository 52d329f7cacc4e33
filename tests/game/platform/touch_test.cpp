// The safe part of the screen, and what a browser makes of touches.
#include <gtest/gtest.h>

#include "engine/os/device.h"
#include "engine/scene/tree.h"
#include "scripts/platform/ui_safe_area.h"
#include "scripts/platform/web_touch_guard.h"

namespace {

using namespace engine;

struct Browser : testing::Test {
    Browser() {
        device().build = Device::Build::web;
        at(1000);
    }
    // Both the device and the clock are global, so they are reset for the tests that follow.
    ~Browser() override {
        device() = {};
        clocks::use_system_time();
    }
    static void at(int64_t ms) { clocks::set_test_time(double(ms) / 1000, 0); }
    // Motion that comes through; nothing where the event is dropped.
    std::optional<Vec2> motion(WebTouchGuard& guard, InputEvent event) const {
        // The filter may rewrite the event's motion, so it runs before the motion is read. An
        // event that passes without motion still gives a value, a zero vector, and so counts as
        // true.
        return guard.filter_event(event, view) ? std::optional(event.relative) : std::nullopt;
    }
    Vec2 view{800, 600};
};

}  // namespace

TEST(Safe_area, Counts_in_view_units) {
    const Vec2 view(1920, 864), window(2400, 1080);
    const Rect whole(0, 0, 1920, 864);
    // Both axes shrink by 0.8 (1920 / 2400 and 864 / 1080), so 80 becomes 64 and 2240 becomes
    // 1792. An area that reaches past the window is cut to it, and one that is empty or wholly
    // outside gives the whole view.
    const std::pair<Rect, Rect> cases[] = {{{80, 0, 2240, 1080}, {64, 0, 1792, 864}},
                                           {{-100, 0, 2600, 2000}, whole},
                                           {{80, 0, 0, 0}, whole},
                                           {{3000, 0, 100, 100}, whole}};
    for (const auto& [pixels, units] : cases) EXPECT_EQ(ui_safe_area::from_pixels(view, window, pixels), units);
    // A window without size gives no scale to divide by, so the whole view is the answer.
    EXPECT_EQ(ui_safe_area::from_pixels(view, {0, 0}, {0, 0, 10, 10}), whole);
}

TEST(Safe_area, Is_the_whole_view_on_a_computer) {
    Tree tree;
    tree.view_size = {1920, 864};
    tree.window_size = {2400, 1080};
    const Control& control = tree.root().make<Control>("Any");
    device().safe_area = {80, 0, 2240, 1080};
    EXPECT_EQ(ui_safe_area::rect(control), Rect(0, 0, 1920, 864));
    for (const Device::Build build : {Device::Build::android, Device::Build::web}) {
        device().build = build;
        EXPECT_EQ(ui_safe_area::rect(control), Rect(64, 0, 1792, 864));
    }
    device() = {};
}

TEST(Safe_area, Holds_controls_inside) {
    const Rect safe(64, 10, 1000, 500);
    // The lowest top edge that fits is 10 + 500 - 100 = 410. A control wider than the safe part,
    // below, is held at its left edge. For clamp_center the second argument is half the size: 64 +
    // 100 = 164 and 510 - 50 = 460.
    EXPECT_EQ(ui_safe_area::clamp_control({0, 900}, {200, 100}, safe), Vec2(64, 410));
    EXPECT_EQ(ui_safe_area::clamp_control({500, 50}, {2000, 100}, safe), Vec2(64, 50));
    EXPECT_EQ(ui_safe_area::clamp_center({0, 900}, {100, 50}, safe), Vec2(164, 460));
}

TEST_F(Browser, Drags_are_measured_and_jumps_dropped) {
    WebTouchGuard guard;
    // A motion that the guard must ignore: it measures from the finger's last position instead.
    const Vec2 lie(999, 999);
    EXPECT_EQ(motion(guard, InputEvent::drag(1, {50, 50}, lie)), Vec2(0, 0));  // of a finger never seen
    motion(guard, InputEvent::touch(0, {100, 100}, true));
    EXPECT_EQ(motion(guard, InputEvent::drag(0, {150, 100}, lie)), Vec2(50, 0));
    // A step of 300 is dropped while 240 passes. The dropped position is still remembered, or the
    // next drag would measure 300 sideways as well.
    EXPECT_EQ(motion(guard, InputEvent::drag(0, {450, 100}, lie)), Vec2(0, 0));
    EXPECT_EQ(motion(guard, InputEvent::drag(0, {450, 340}, lie)), Vec2(0, 240));

    guard.reset(0);
    EXPECT_EQ(motion(guard, InputEvent::drag(0, {460, 340}, lie)), Vec2(10, 0));
    view = {600, 800};  // turned round
    // The finger moved 10, but the view changed its size since the last event, so this motion is
    // dropped.
    EXPECT_EQ(motion(guard, InputEvent::drag(0, {470, 340}, lie)), Vec2(0, 0));
}

TEST_F(Browser, Mouse_rests_after_touches) {
    WebTouchGuard guard;
    const InputEvent click = InputEvent::mouse(MouseButton::left, {10, 10}, true);
    EXPECT_TRUE(motion(guard, click));
    motion(guard, InputEvent::touch(0, {10, 10}, true));
    at(5000);
    EXPECT_FALSE(motion(guard, click));  // still down
    motion(guard, InputEvent::touch(0, {10, 10}, false));
    // 300 ms after the finger lifted the mouse still rests, and after 500 ms it is heard again.
    // Keys are never held back, and a click marked as made from a touch is dropped even then.
    at(5300);
    EXPECT_FALSE(motion(guard, click));
    EXPECT_TRUE(motion(guard, InputEvent::key_press(Key::a)));
    at(5500);
    EXPECT_TRUE(motion(guard, click));
    InputEvent made = click;
    made.from_touch = true;
    EXPECT_FALSE(motion(guard, made));
}

TEST_F(Browser, Mouse_rests_after_a_reset_only_where_fingers_play) {
    WebTouchGuard guard;
    const InputEvent click = InputEvent::mouse(MouseButton::left, {10, 10}, true);
    guard.reset();
    EXPECT_TRUE(motion(guard, click));
    motion(guard, InputEvent::touch(0, {10, 10}, true));
    at(5000);
    guard.reset();
    EXPECT_FALSE(motion(guard, click));
    at(5300);
    // The second reset starts the wait anew: at 5600, 600 ms after the first, the click is still
    // dropped, and 400 ms after the second it passes. Finger 0 was never lifted, so the reset also
    // forgets held fingers.
    guard.reset();
    at(5600);
    EXPECT_FALSE(motion(guard, click));
    at(5700);
    EXPECT_TRUE(motion(guard, click));
}

TEST_F(Browser, Elsewhere_nothing_changes) {
    device().build = Device::Build::desktop;
    WebTouchGuard guard;
    // On the desktop the reported motion passes as it is, though in a browser this first drag of
    // an unseen finger would give zero.
    EXPECT_EQ(motion(guard, InputEvent::drag(0, {500, 500}, {400, 0})), Vec2(400, 0));
    EXPECT_TRUE(motion(guard, InputEvent::mouse(MouseButton::left, {10, 10}, true)));
}
