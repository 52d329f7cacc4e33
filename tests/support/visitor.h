// The whole game as it runs, without a window, from a first start on; and somebody who uses it by pressing what he
// sees, with a finger or the mouse. For tests and the tours.
#pragma once

#include "engine/audio/audio_device.h"
#include "engine/os/device.h"
#include "engine/scene/tree.h"
#include "engine/ui/text_controls.h"
#include "engine/ui/translation.h"
#include "engine/ui/ui.h"
#include "engine/visual/view.h"
#include "scripts/lobby/demo_menu.h"
#include "scripts/runtime/stadium.h"
#include "support/checkout.h"
#include "support/temporary_folder.h"

// Time moves only in step(), 1/60 s at a time and on a test clock, so a run does not depend on how
// fast the machine is. window and stadium point into the tree and are new after each start().
// Members are destroyed from the last to the first, so the tree goes before the audio device and
// the folder.
struct Visitor {
    static constexpr double DT = 1.0 / 60;
    TemporaryFolder folder;
    std::unique_ptr<engine::AudioDevice> audio = engine::AudioDevice::open(engine::AudioDevice::Output::memory);
    engine::Tree tree;
    engine::View* window = nullptr;
    Stadium* stadium = nullptr;
    double now = 0;
    std::vector<int16_t>* heard = nullptr;                // where it is kept; stereo, 44100 Hz
    bool with_mouse = false;

    explicit Visitor(const engine::Vec2& pixels = {1600, 900},
                     engine::Device::Build build = engine::Device::Build::desktop, bool drawn = false) {
        // These settings belong to the whole process, not to this visitor, and are made before
        // start() builds the Stadium.
        engine::files::set_resource_root(checkout::folder());
        engine::device().headless = !drawn;
        engine::device().build = build;
        engine::command_line() = {};
        engine::command_line().game = {"--skip-warmup"};
        engine::Ui::of(tree);
        tree.window_size = pixels;
        // Keeps the window's shape and makes the view at least 1600 by 900 units: 1280 x 720 gives
        // a factor of 0.8 and thus 1600 x 900, 800 x 900 gives 0.5 and thus 1600 x 1800.
        tree.view_size = pixels / std::min(pixels.x / 1600, pixels.y / 900);
        start();
    }
    Visitor(const Visitor&) = delete;
    // step() has set a test time for the whole process; what runs after the visitor needs the real
    // one.
    ~Visitor() { engine::clocks::use_system_time(); }

    void start() {                                        // once more, with what he has: as after a change of park
        if (window) window->free();
        window = &tree.root().make<engine::View>("Window");
        window->size = engine::IVec2(tree.window_size);
        window->units = tree.view_size;
        stadium = &window->make<Stadium>("Stadium");
        // At most 600 steps, 10 s of game time. now is not set back, so the clock runs on over a
        // second start.
        for (int i = 0; i < 600 && !stadium->runtime_ready; ++i) step();
        step();
    }
    void enter_lobby() {                                  // he says who he is, the first time
        write("닉네임", "한결");
        write("팀 이름", "바람골");
        press("선수 등록");
    }
    void skip_course() {                                  // as if he had done its drills
        for (const char* drill : {"drill_field", "drill_bat", "drill_run", "drill_catcher"}) {
            stadium->demo_profile->mark_tutorial_seen(drill);
        }
        step();
    }
    void step(int count = 1) {
        for (int i = 0; i < count; ++i) {
            now += DT;
            // The clock goes first, so that the tick and the frame already read the time of this
            // step.
            engine::clocks::set_test_time(now, now);
            tree.physics_tick(DT);
            tree.frame(DT);
            tree.drawn();
            if (const engine::Camera* eye = window->camera()) audio->set_listener(eye->eye());
            audio->update(DT, heard);
        }
    }
    // Empty while the menu is hidden, which callers take as the sign that play has begun.
    std::string page() const { return stadium->demo_menu->visible() ? stadium->demo_menu->state.page : ""; }

    engine::Button* seen(std::string_view text) {
        for (engine::Button* const button : tree.root().all<engine::Button>()) {
            // Either the text as shown in the present language or the accessible name will do.
            const bool named = engine::translation::translated(button->text()) == text || button->accessible_name == text;
            if (named && button->visible_in_tree()) return button;
        }
        return nullptr;
    }
    void hold(const engine::Vec2& place, bool down) {
        engine::InputEvent event = with_mouse ? engine::InputEvent::mouse(engine::MouseButton::left, place, down)
                                              : engine::InputEvent::touch(0, place, down);
        // Down and up each get a step of their own, so the game sees the button held before it is
        // let go.
        tree.send(event);
        step();
    }
    bool press(std::string_view text) {                   // false: he does not see it
        const engine::Button* const button = seen(text);
        if (!button) return false;
        // Read once: the steps below may change the screen, and the button is not touched after
        // this.
        const engine::Vec2 place = button->global_rect().centre();
        if (glm::distance(place, engine::Ui::of(tree).pressed_at()) < 40) step(31);  // he looks first
        hold(place, true);
        hold(place, false);
        step();
        return true;
    }
    void write(std::string_view field, std::string_view text) {
        for (engine::TextField* const found : tree.root().all<engine::TextField>()) {
            if (found->accessible_name == field) found->take_focus();
        }
        engine::Ui::of(tree).type(text);
    }
};
