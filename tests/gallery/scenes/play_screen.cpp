// The controls of play on a phone with a notch: every look of a button, one chosen, one that cannot be pressed, and the
// stick under a thumb.
#include "engine/os/device.h"
#include "gallery/gallery.h"
#include "scripts/platform/play_screen.h"
#include "scripts/platform/ui_kit.h"

using namespace gallery;

namespace {

// Lays out a play screen with each button look twice, a pair of base buttons and a stick, then
// saves one picture of it with two fingers down. The constructor creates the controls, refresh
// sets their states, place_all gives them their rectangles and draw paints the ground. The scene
// sets the screen size and the global device first, since the layout depends on them, then sends
// the touches and runs one frame before saving.
class Sampler : public PlayScreen {
public:
    Sampler() : PlayScreen("Sampler") {
        stick = &make<MoveStick>("Stick");
        stick->caption = "이동";
        const std::pair<const char*, const char*> looks[] = {{"포구", "hero"}, {"블로킹", "action"}, {"다이빙", "round"},
                                                             {"공 요청", "pill"}, {"내 차례까지", "primary"}, {"Ⅱ", "ghost"}};
        for (const auto& [text, look] : looks) {
            buttons.push_back(&add_button(text, look));
            buttons.push_back(&add_button(text, look));
        }
        bases = {&add_button("1루", "pill"), &add_button("2루", "pill")};
    }
    void refresh() override {
        // Each look was added twice in a row, so odd indices are the second copies: these are
        // disabled, the even ones stay pressable.
        for (size_t i = 1; i < buttons.size(); i += 2) buttons[i]->show({.shown = true, .enabled = false});
        bases[1]->show({.shown = true, .chosen = true});
    }
    void place_all() override {
        stick->rest = {190, size().y - 200};
        stick->set_rect({0, size().y * 0.32f, size().x * 0.43f, size().y * 0.68f});
        for (size_t i = 0; i < buttons.size(); ++i) {
            // Indices 0 to 5 are the first three looks, 150 square; their last row ends at 350 +
            // 150 = 500. The extra 230 starts the flat ones at 20 + 3 * 95 + 230 = 535, clear of
            // them.
            const bool round = i < 6;
            const float x = size().x - 620 + 310.0f * float(i % 2), y = 20 + (round ? 165.0f : 95.0f) * float(i / 2);
            buttons[i]->put({x, round ? y : y + 230, round ? 150.0f : 280.0f, round ? 150.0f : 70.0f}, 26);
        }
        for (size_t i = 0; i < 2; ++i)
            bases[i]->put({size().x / 2 - 212 + 108 * float(i), size().y - 142, 100, 64}, 24);
    }
    void draw(Canvas& canvas) override {
        const Rect whole = whole_view();
        canvas.rect(whole, ui_kit::rgb(0x5d7a3c));
        canvas.rect({whole.position, {-whole.position.x, whole.size.y}}, ui_kit::rgb(0x3c4b57));  // beside the notch
    }
    MoveStick* stick;
    std::vector<PlayButton*> buttons, bases;
};

}  // namespace

SCENE(play_screen) {
    stage.view.size = {1800, 810};
    stage.view.units = stage.tree.view_size = {2000, 900};
    stage.tree.window_size = {1800, 810};
    device().build = Device::Build::android;
    device().safe_area = {90, 0, 1710, 810};
    Sampler& screen = stage.view.make<CanvasLayer>("Layer", 1).add(std::make_unique<Sampler>());
    const Vec2 thumb = screen.to_view(screen.stick->rest + Vec2(60, -40));
    for (InputEvent event : {InputEvent::touch(0, thumb, true),
                             InputEvent::touch(1, screen.buttons[0]->global_rect().centre(), true)}) {
        stage.tree.send(event);
    }
    stage.tree.frame(1.0 / 60);
    stage.save();
    // The device is global, so it is put back for whatever scene runs next.
    device().build = Device::Build::desktop;
    device().safe_area = {};
}
